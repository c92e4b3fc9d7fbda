#pragma once
#include "core/facade/economy/talonlv.h"
#include "core/session/ask.h"
#include "frames/rowcommand.h"
#include "frames/rowfilters.h"
#include "framework/module.h"
#include "modules/national_billing/talon/talon_codes.h"

class TfrmPreViewRich;

// A Latvian outpatient coupon, as lists show it: one episode of care of a patient at a unit.
struct ListedTalon : PatientOfRow {
    QString id;
    int version = 0;
    DateTime created, start, end;
    UserDataID createdBy, ownedBy;
    QString diagnoseCode, comment, status, sex;
    PatientID patientID;

    bool IsOpen() const { return end.IsEmpty(); }
    bool IsReported() const { return status == "R"; }
    bool IsOverdue() const { return start < Today().AddDays(-longestTalonDays); }
    static constexpr auto CommonFields() { return PatientFields(); }
    static constexpr auto Fields()
    {
        using T = ListedTalon;
        return std::tuple{Field{"TalonID", &T::id}, Field{"Version", &T::version}, Field{"Created", &T::created}, Field{"StartDate", &T::start},
                          Field{"EndDate", &T::end}, Field{"CreatedBy", &T::createdBy}, Field{"OwnedBy", &T::ownedBy},
                          Field{"DiagnoseCode", &T::diagnoseCode}, Field{"Comment", &T::comment}, Field{"Status", &T::status},
                          Field{"PatientID", &T::patientID}, Field{"Sex", &T::sex}};
    }
};

inline const RowCommand talonCommand{"TALONGUID"};

enum TalonUpdate { tuPatientAttributes = 21, tuSettings, tuTalons };    // private updates of the module

// The visit that a new or continued Talon counts.
struct TalonContact {
    int type = tctInstitution;
    bool emergency = false;
};

// Whether the health agency has been told of a Talon. Made before it is changed or deleted, it tells what has become of its reports.
class ToldAgency {
public:
    explicit ToldAgency(const QString &talon) : talon_(talon), before_(Ask(&ITalonLv::GetTalonReports, talon)) {}
    void Tell() const;

private:
    QString talon_;
    Recordset before_;
};

class TZVTalonData : public TZVdaModule {
    Q_OBJECT

public:
    static constexpr ModuleInfo module{miTalon, mfMini | mfSettings | mfMyWork | mfCaseBook | mfPatAttributes};
    explicit TZVTalonData(QObject *container);

    static std::vector<ListedTalon> TalonsOf(PatientID patient);
    // Answers the Talon's own row, of that version; -1 is the newest.
    static Recordset BuildTalonPreview(TfrmPreViewRich &preview, const QString &talon, int version = -1, bool namesPatient = false);
    static bool ConfirmAnother(int openTalons);         // before a new one
    static void AnnounceChange();                       // to the lists and modules of "My work" and of all casebooks
    static QString EditCommand(const QString &talon);
    // False, after a plain message, when the server refuses for a reason that the user can do something about.
    static bool Unrefused(const std::function<void()> &work);

    void NewTalon();
    void OpenTalonEditor(TalonContact contact, const ListedTalon *continued = nullptr);
    void OpenPatientInfo(PatientID patient);
    // New diagnoses belong to the Talon on which the user worked last; another one may be open.
    void WorkOn(QWidget *editor) { editor_ = editor; }
    bool WorksOn(const QWidget *editor) const { return !editor_ || editor_ == editor; }

    QWidget *CreateFrame(QWidget *parent, const TZVOpenModuleCommand &command, QObject *target) override;
    QList<QAction *> GetActionManager(int containerKind) override;
    ModuleMenu *GetMainMenu(int containerKind) override;
    void AddNavigatorNode(TZVCustomTreeNavigator &navigator) override;
    void AttachModuleBar(TZVImageViewList *bar) override;
    void Activate() override;
    void PrivateUpdate(int value) override;
    void DataRowNew(TModuleID sender) override;
    void DataRowUpdated(TModuleID sender, DataRowID id) override;
    void DataRowDeleted(TModuleID sender, DataRowID id) override { DataRowUpdated(sender, id); }

private:
    int Kind() const { return GetParty() ? GetParty()->GetContainerKind() : 0; }
    bool HasPatient() const { return Kind() == ckCaseBook || Kind() == ckPatAdmin; }
    int CountOpenTalons() const;
    int DefaultContactType() const { return TZVTalonSettings::Of(GetParty()->workFor.userID).contactType; }
    void ReadAutoPopup() { dialogPending_ = TZVTalonSettings::Load().autoPopup; }

    TZVAction *newAction_, *viewAction_;
    int openEditors_ = 0;
    QPointer<QWidget> editor_;
    bool dialogPending_ = false;
};
