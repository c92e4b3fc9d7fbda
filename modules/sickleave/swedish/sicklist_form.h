#pragma once
#include "controls/fields/monthcalendar.h"
#include "modules/sickleave/choices.h"
#include "modules/sickleave/swedish/certificate.h"

// The three pages of a certificate, with the limits of the paper form and the rules between its fields.
class CertificateForm : public QTabWidget {
    Q_OBJECT

public:
    CertificateForm();

    std::function<DateTime()> documentationDate;        // where an empty calendar opens
    QLabel *const imageFK = new QLabel;

    void Show(const Certificate &certificate, const QString &comment);
    Certificate Get() const;
    QString GetComment() const;
    QString SmlCaption() const { return chkSmL->text(); }
    void FocusFirst();
    // False when something is missing: the user was told, and the field is in front.
    bool ValidateCertificate(const CertificateFlags &mandatory, bool sending);

signals:
    void Changed();

protected:
    bool focusNextPrevChild(bool next) override;
    bool eventFilter(QObject *object, QEvent *event) override;

private:
    struct Memo {
        QPlainTextEdit *field;
        int lines, characters;
        int before = 0;                                 // its length before this change
    };
    struct Level {
        QCheckBox *box;
        TZVDropDownMonthCalendar *from, *to;
    };

    QWidget *MakeFirstPage();
    QWidget *MakeSecondPage();
    QPlainTextEdit *MakeMemo(const char *name, const QString &hint, int lines, int characters);
    QLineEdit *MakeEdit(const char *name, const QString &hint, int characters, ui::Wide width = ui::Wide::Usual);
    QCheckBox *MakeBox(const char *name, const QString &caption);
    TZVDropDownMonthCalendar *MakeDate(const QString &name);
    ui::Item MakeSource(int index, const QString &caption);
    ui::Item MakeMeasure(int index, const QString &caption, int characters = 0);
    ui::Item MakeLevel(int index, const QString &caption);
    NumberedChoices *MakeChoices();

    void ChangedData();
    void ChangedMemo(Memo &memo);
    bool ChangedPeriod(const Level &level, TZVDropDownMonthCalendar *field);       // false: the day was refused
    bool CheckMemoLimits(Memo &memo);
    static QString FullText(const QString &field, int characters);
    void EnableFields();
    void Focus(QWidget *field);
    bool Refuse(QWidget *field, const QString &why);

    bool busy_ = false;                                 // the form itself is writing
    std::deque<Memo> memos_;
    QCheckBox *chkSmL, *chkRehabCompHC;
    QLineEdit *edDiagnos;
    QPlainTextEdit *memDiagnos, *memAnamnes, *memStatus, *memBegransning, *memWorkingWith, *memWorkCapacity, *memOtherInfo, *memComment;
    std::array<std::pair<QCheckBox *, TZVDropDownMonthCalendar *>, 4> sources_;
    std::array<std::pair<QCheckBox *, QLineEdit *>, 7> measures_;       // two have no text
    std::array<Level, 4> levels_;
    NumberedChoices *const rehab_ = MakeChoices(), *const work_ = MakeChoices(), *const prognosis_ = MakeChoices();
    NumberedChoices *const travel_ = MakeChoices(), *const contact_ = MakeChoices();
};
