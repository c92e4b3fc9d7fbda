#pragma once
#include "modules/prescriptions/danish/drugdb.h"
#include "modules/prescriptions/drugsearch.h"
#include "modules/prescriptions/interactionpage.h"

class Recordset;
class TRegItem;
class WebView;

// The pages of the Danish form on which the prescriber finds a drug and reads about it.

class TZVPrescriptionDkSearch : public QWidget, public DrugSearch {
    Q_OBJECT

public:
    explicit TZVPrescriptionDkSearch(const DrugDatabase &database);

    QString FocusedDrugID() const override;
    void Prescribe() override;
    void LoadLocalSettings(TRegItem *node);
    void SaveLocalSettings(TRegItem *node) const;

signals:
    void DrugChosen(const QString &drugID, const QString &articleNo);       // without a package when the drug's own row was chosen
    void SelectionChanged();

private:
    void Search(const QString &interchangeDrugID) override;
    void ShowDrugs(const QList<qvr::Drug> &drugs);
    void ShowArticles(const QString &tradeName);
    void btnSameAtcDrugClick() override;
    void cxTreeListExpanding(TZVTreeListRow *row) override;
    void FocusMoved() override;
    void ShowInfo();

    const DrugDatabase database_;
    QTimer TimerNodeChange;
};

class TZVPrescriptionDkInteraction : public InteractionPage {
    Q_OBJECT

public:
    TZVPrescriptionDkInteraction(const DrugDatabase &database, const Recordset &currentPrescriptions);

    TZVInteractionList DrugList;        // what the patient takes, and what stands on the form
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
