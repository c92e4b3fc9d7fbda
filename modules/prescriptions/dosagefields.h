#pragma once
#include "core/base/recordset.h"

// Short dosage, dosage and "When necessary" of a form, which places them itself. Leaving the short dosage writes the dosage.
class DosageFields : public QObject {
    Q_OBJECT

public:
    explicit DosageFields(QWidget *form);

    QLineEdit *const edtDosage;
    QPlainTextEdit *const memDosage;
    QCheckBox *const cbNecessary;

    // Without the words for one and several of the drug's form, the short dosage itself stands in the dosage.
    void SetWords(const QString &singular, const QString &plural, const Recordset &dosageCodes);
    bool repeatsWhenNecessary = true;   // when it is ticked: also where the dosage says it already
    bool removesEveryMention = false;   // of "when necessary", when the tick goes; else the first

    void Show(const QString &shortDosage, const QString &dosage, bool whenNecessary);
    void Reword(const QString &dosage); // by the program: the short dosage goes on standing for it
    bool Commit();                      // before saving: a tool button leaves the focus in the short dosage. False: the user has been told why
    QString ShortDosage() const { return edtDosage->text(); }
    QString Dosage() const;             // as it stands there: nothing is added that the user has not seen
    // Pharmacy, label and copies know the dosage by its words alone.
    static QString TellWhenNecessary(const QString &dosage, bool isWhenNecessary);
    static bool SaysWhenNecessary(const QString &dosage);       // as the box writes it
    // Many write it themselves, "vid behov", "efter behov". No sign of the box: "1 om dagen, vid behov ytterligare 1" is taken every day.
    static bool MentionsNeed(const QString &dosage);

signals:
    void Changed();

protected:
    bool eventFilter(QObject *object, QEvent *event) override;

private:
    bool HasWords() const { return !singular_.isEmpty() && !plural_.isEmpty(); }
    bool IsReworded() const;
    bool Settle();                      // false: the short dosage has no words
    void cbNecessaryClick();

    QString singular_, plural_;
    Recordset dosageCodes_;
    QString code_, dosage_;             // that say the same, when they were last left
    bool isOwn_ = false;                // the user has written the dosage here; one that was stored he means to replace
    QString replaced_;                  // by a short dosage: the user's own words, until he has seen it
};

QPlainTextEdit *ShortMemo(const char *name);        // two lines high
