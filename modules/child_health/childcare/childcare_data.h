#pragma once
#include "core/facade/childcare.h"
#include "core/session/ask.h"
#include "frames/rowcommand.h"
#include "framework/ofmodule.h"

class TfrmPreViewRich;

inline const RowCommand childCareCommand{"CCGUID"};

// What tells the three kinds of child care record apart.
struct ChildCareKind {
    const char *key, *comment;                          // field names
    TModuleClass editKind, viewKind;
    Recordset (IChildCare::*create)(const Ticket &);
    Recordset (IChildCare::*get)(const Ticket &, const QString &);
    Recordset (IChildCare::*getVersion)(const Ticket &, const QString &, int);
    Recordset (IChildCare::*versions)(const Ticket &, const QString &);
    Recordset (IChildCare::*ofPatient)(const Ticket &, PatientID);
    QString (IChildCare::*save)(const Ticket &, const Recordset &);
    void (IChildCare::*remove)(const Ticket &, const QString &, int);

    Recordset Read(const QString &id, int version = -1) const { return version == -1 ? Ask(get, id) : Ask(getVersion, id, version); }
    QString PlaceOf(const Recordset &row) const;        // the name of the centre, or of where the child is cared for
    QString Command(TViewState state, const RowKey &id = {}) const;
};
extern const ChildCareKind centreRegistrationKind, admissionKind, carePeriodKind;

// A child's centre, its registration to child health care, and where it is cared for.
class TZVChildCareData : public TZVdaModule {
    Q_OBJECT

public:
    static constexpr ModuleInfo module{miChildCare, mfMini | mfSettings | mfGetPatient | mfMyWork | mfCaseBook | mfPatAdmin};
    explicit TZVChildCareData(QObject *container);

    QWidget *CreateFrame(QWidget *parent, const TZVOpenModuleCommand &command, QObject *target) override;
    QString GetCaption(const QString &commandText = {}) const override;
    QIcon GetImage(const QString &parameters = {}) const override;
    void GetMiniOptions(int containerKind, TMiniInfo &info) override;
    QList<QAction *> GetActionManager(int containerKind) override;
    ModuleMenu *GetMainMenu(int containerKind) override;
    void AddNavigatorNode(TZVCustomTreeNavigator &navigator) override;
    QMenu *GetNavigatorPopupMenu(const TZVNavigatorItem &node, bool &useDefault) override;
    void GetModuleCommands(int containerKind, CaseBookID caseBook, TZVOpenModuleCommandList &commands) override;

    QMenu *NewMenu();                                   // the three kinds, as far as they can be written now

    // Fills the preview and answers the row. In "My work" a registration can tell whose it is.
    Recordset ShowRecord(TfrmPreViewRich &preview, const ChildCareKind &kind, const QString &id, bool withChild, int version = -1);
    void PrintCentreRegistration(const QString &id, int version);
    void PrintChildList(Recordset children, const QString &selection);
    void PrintPatientChildCare(PatientID patient);

private:
    void UpdateNewActions();
    void NewHealthCare();
    void ShowCentreRegistration(TfrmPreViewRich &preview, const Recordset &row);
    void ShowAdmission(TfrmPreViewRich &preview, const Recordset &row);
    void ShowChildCarePeriod(TfrmPreViewRich &preview, const Recordset &row);

    ModuleMenu *const MainMenuJournal;
    const std::unique_ptr<QMenu> PopupNavigatorMenu;
    QAction *viewChildCare_, *viewCentre_, *newCentre_, *popUpHealthCare_;
    QList<QAction *> ofPatient_;
};
