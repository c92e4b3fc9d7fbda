#pragma once
#include "core/base/recordset.h"
#include "core/facade/prescriptions/dose.h"

// Short dosage, dosage and "When necessary" of a form, which places them itself. They always show one dose: that which is saved.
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

    void Show(const Dose &stored);
    void Adapt(const QString &words);   // to another form of the drug
    bool Commit();                      // before saving: asks what only the user knows. False: he has been told why
    const Dose &Value() const { return dose_; }

signals:
    void Changed();

private:
    QString WordsOf(const QString &code) const;
    QString Words() const;              // that stand there
    void Put(const DoseInWork &dose);
    void EndTyping();
    bool eventFilter(QObject *, QEvent *event) override;
    bool SettleCode();

    QString singular_, plural_;
    Recordset dosageCodes_;
    DoseInWork dose_;
};

// A dosage in one line. What is typed behind one that stands there is kept apart, as in DosageFields.
class DosageLine : public QObject {
    Q_OBJECT

public:
    explicit DosageLine(QLineEdit *dosage);
    static void EndTyping(QWidget *form);               // before saving: after a question he begins anew

private:
    void EndTyping();
    bool eventFilter(QObject *, QEvent *event) override;

    QLineEdit *const dosage_;
};

QPlainTextEdit *ShortMemo(const char *name);        // two lines high
void ForgetFaults(const QWidgetList &fields);       // what made them wrong has changed in another field
