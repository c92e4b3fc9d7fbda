#pragma once

class TRichView;

// The drugs that a new one is checked against: those the patient takes and those on the form.
struct InteractionDrug {
    QString drugID, name, atcCode;      // without an ID the drug service does not know it: of such a drug only the ATC code is compared
};

class TZVInteractionList : public QList<InteractionDrug> {
public:
    void Add(const QString &drugID, const QString &name, const QString &atcCode) { append({drugID, name, atcCode}); }
    QStringList DrugIDs() const;
};

struct TZVInteractionItem {
    QString severity;                   // "A" to "D", the worst
    int docClassification = 0;
    QString name, form, text;           // of the other drug

    QString Class() const { return severity + QString::number(docClassification); }
};

// Shows the interactions of one drug, by the other drug or by their class.
class InteractionPage : public QWidget {
    Q_OBJECT

public:
    explicit InteractionPage(std::function<TZVInteractionList()> drugList);

    const std::function<TZVInteractionList()> DrugList;

protected:
    void SetSortOrder(int order);                       // 0 by drug, 1 by classification
    void ShowInteractions(const QString &drug, const QStringList &atcLines, const QList<TZVInteractionItem> &items);

private:
    void Display();

    TRichView *const rvDrug, *const rvInter;
    QRadioButton *const rb1, *const rb2;
    QList<TZVInteractionItem> items_;
};
