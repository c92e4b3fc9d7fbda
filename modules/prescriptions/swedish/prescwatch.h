#pragma once
#include "frames/listframe.h"
#include "frames/minis.h"
#include "framework/module.h"

// The unit's prescriptions of drugs and aids that are still to be telephoned to a pharmacy.
class TZVPrescWatchData : public TZVdaModule {
    Q_OBJECT

public:
    static constexpr ModuleInfo module{miPrescWatch, mfMini | mfMyWork};
    explicit TZVPrescWatchData(QObject *container);

    QWidget *CreateFrame(QWidget *parent, const TZVOpenModuleCommand &command, QObject *target) override;
    void AddNavigatorNode(TZVCustomTreeNavigator &navigator) override;
    void GetModuleCommands(int containerKind, CaseBookID caseBook, TZVOpenModuleCommandList &commands) override;

private:
    TZVAction *act0BViewPrescWatch;
};

// Pharmacies or patients, below them a heading for each prescription, below that its lines.
class TfrmPrescWatchOverView : public ListFrame {
    Q_OBJECT

public:
    explicit TfrmPrescWatchOverView(QWidget *parent, QWidget *previews = new QWidget);

    void Notify(int message, TModuleID sender, int value) override;
    void GetDataRowLinks(TZVDataRowLinkList &links) override;

private:
    struct Waiting {
        DataRowID id;
        int version = 0;
        bool wasSigned = false;
        PatientID patient;
        CaseBookID caseBook;
        TModuleID module = miNone;
        QString notes = {};             // on its drugs, when they were listed
    };

    void Fill() override;
    void AddLines(TZVTreeListRow &heading, Waiting &waiting);
    void UpdateButtons() override;
    void UpdatePreView() override;
    void View() override;
    RowKey KeyOf(const TZVTreeListRow &row) const override;
    void Ready();
    std::optional<Waiting> Current() const;
    QList<Waiting> Chosen() const;

    QList<Waiting> waiting_;            // a row's data is its place here
    QRadioButton *rdoPharmacy;
    QWidget *const previews_;
    QPointer<QWidget> preview_;
};

class TfrmPrescWatchMini : public GridMini {
    Q_OBJECT

public:
    explicit TfrmPrescWatchMini(QWidget *parent);
    void Notify(int message, TModuleID sender, int value) override;

private:
    QList<MiniGroup> Load(int limit) override;
};
