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
    bool writesWhenNecessary = true;    // into the field, when it is ticked; else Dosage() adds it
    bool removesEveryMention = false;   // of "when necessary", when the tick goes; else the first

    void Show(const QString &shortDosage, const QString &dosage, bool whenNecessary);
    bool Commit();                      // before saving: a tool button leaves the focus in the short dosage. False: told as unknown
    QString Dosage() const;
    static bool SaysWhenNecessary(const QString &dosage);
    QString ShortDosage() const;        // empty when the dosage has become another than it stands for

signals:
    void Changed();

protected:
    bool eventFilter(QObject *object, QEvent *event) override;

private:
    bool HasWords() const { return !singular_.isEmpty() && !plural_.isEmpty(); }
    void Expand();
    void cbNecessaryClick();

    QString singular_, plural_;
    Recordset dosageCodes_;
    QString meaning_;                   // the dosage that the short one stands for
    bool dosageEdited_ = false, isUnknown_ = false, showing_ = false;
};

QPlainTextEdit *ShortMemo(const char *name);        // two lines high
