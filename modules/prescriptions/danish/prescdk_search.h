#pragma once
#include "modules/prescriptions/danish/drugdb.h"
#include "modules/prescriptions/drugsearch.h"
#include "modules/prescriptions/interactionpage.h"

class Recordset;
class WebView;

// The pages of the Danish form on which the prescriber finds a drug and reads about it.

class TZVPrescriptionDkSearch : public DrugServiceSearch {
    Q_OBJECT

public:
    explicit TZVPrescriptionDkSearch(const DrugDatabase &database);
    QString FocusedDrugID() const override;

signals:
    void DrugChosen(const QString &drugID, const QString &articleNo);       // without a package when the drug's own row was chosen

private:
    bool HasAlternatives() const override;
    QString FocusedAtcCode() const override;
    void PrescribeDrug() override;
    void FindDrugs(FindBy by, const QString &key) override;
    void ShowDrugs(const QList<qvr::Drug> &drugs);
    void ShowArticles(const QString &tradeName);
    void cxTreeListExpanding(TZVTreeListRow *row) override;
    void ShowPreview() override;

    const DrugDatabase database_;
};

class TZVPrescriptionDkInteraction : public InteractionPage {
    Q_OBJECT

public:
    TZVPrescriptionDkInteraction(const DrugDatabase &database, std::function<TZVInteractionList()> drugList);

    void Check(const QString &drugID, bool againstList);        // else against all drugs
    bool CheckLineInteractions(const QString &drugID) const;

private:
    QList<TZVInteractionItem> Describe(const QString &drugID, const QList<qvr::DrugInteraction> &interactions) const;

    const DrugDatabase database_;
    QString checkedAgainstAll_;
};

class TZVPrescriptionDkFass : public QWidget {
    Q_OBJECT

public:
    explicit TZVPrescriptionDkFass(const DrugDatabase &database);
    bool Load(const QString &drugID, const QString &anchor);    // false: the user has chosen none of its texts

private:
    int Choose(const QList<qvr::FassText> &texts);

    const DrugDatabase database_;
    QLabel *const lblTradeName, *const lblFacts, *const lblCodes;
    WebView *const WebBrowser1;
    QStringList shown_;                 // drug and text
};
