#pragma once
#include "core/base/recordset.h"
#include "core/session/person.h"
#include "framework/module.h"

class TFrmZvResourceSelect;
class TfrmPreViewRich;
class TSPBasePlanner;
class TSPPlanItem;
class TSPPlannerResource;
class TZVDataRowLinkList;
class TZVPlannerSource;
class TzvDragObject;
class TzvPlannerResource;
class TzvStoredPlannerView;
class TzvTemplatePeriod;
class TzvUnitsCache;
struct TZVPlannerSettings;
struct TzvSlotCode;

// What the links of a preview ask of the frame in front: the appointment book and the reception derive from it too.
class IPlannerFrame {
public:
    struct Selected {
        QString itemID, linkID;         // no item id: nothing is selected
        bool expected = false;          // today, and not marked as arrived: only then opening the casebook marks it
    };
    virtual ~IPlannerFrame() = default;
    virtual Selected GetSelectedAppointment() = 0;
    virtual void FocusPlanItem(TSPPlanItem *item) {}        // shows and selects it
};

// What the table of a series offers in a preview. In a patient's own list it is plain, too, and nothing tells what was noted for a whole group.
enum PreviewMode { pmFocusIcons = 1, pmMarkShown = 2, pmPlain = 5, pmOfPatient };

// The appointment book and the waiting lists. What is static is shared by the modules of all containers and lives as long as one of them.
class TZVplannerData : public TZVdaModule {
    Q_OBJECT

public:
    using Exchange = ModuleDataExchange::TXMLZRKModuleDataExchange;
    static constexpr ModuleInfo module{miPlanner, mfMini | mfSettings | mfMyWork | mfCaseBook | mfPatAdmin};
    static constexpr int bookingsChanged = -4;              // private update: at another desk, perhaps
    static constexpr char temporaryViewName[] = "Temporary_Created_User_View";
    static constexpr char templateFormat[] = "application/x-CF_TPlannerTemplate";

    explicit TZVplannerData(QObject *container);
    ~TZVplannerData() override;

    QAction *act0FNewAppointment, *act0FNewWaiting, *actOwnPlanner;     // off where the user cannot book

    // Shared objects (planner_services.cpp)
    static TZVPlannerSource *GetPlannerSource();
    static TZVPlannerSettings GetPlannerSettings();         // as they are now
    static TzvUnitsCache *GetUnitsCache();
    static bool HasUsableUnit();

    static int GetSlotCodeCount();
    static const TzvSlotCode *GetSlotCodeByIndex(int index);
    static const TzvSlotCode *GetSlotCode(int code);
    static void FillSlotCodeColors(QComboBox *combo);       // data: the TmCodeID, -1 for "<No type>"; the colour under slotColorRole
    static void AddSlotCodeColor(QComboBox *combo, const TzvSlotCode &code);
    static constexpr int slotColorRole = Qt::UserRole + 1;

    struct WaitList {
        int id = 0;
        QString name;
    };
    static const QList<WaitList> &GetWaitLists();           // of the session's unit
    static QString GetWaitListName(int list);
    static bool HasWaitLists() { return !GetWaitLists().isEmpty(); }

    static bool CanReceiveAppointment(const Exchange &document, const TSPPlannerResource *column = nullptr);
    static void AddPlannerResource(TSPBasePlanner *planner, UnitID unit, int key);
    static void AssignPlannerResource(TSPPlannerResource *column, const TzvPlannerResource *resource);
    static void FillResourceSelect(TFrmZvResourceSelect *select);
    static void FillUnitCombo(QComboBox *combo);            // data: the number of the unit

    // What the sources call
    static void GetItemUnitName(const TSPPlanItem *item, QString &text);
    static void FillPlanItemTexts(TSPPlanItem *item, const Recordset &row);
    static QString GetPatientText(const TZVPatient &patient);       // name, and what the settings show behind it
    static void SetPlanItemPatientText(TSPPlanItem *item, const TZVPatient &patient);
    static void SaveChangedItem(TSPPlanItem *item);

    static bool CopyTemplateToClipboard(const TzvTemplatePeriod *cycle, quint8 flag);
    static bool GetTemplateFromClipboard(TzvTemplatePeriod *&cycle, quint8 &flag, TZVPlannerSource *source = nullptr);
    static bool CanPasteTemplate();                         // the caller knows whether its list of cycles has the focus

    // Stored views (planner_views.cpp), as the user's settings have them. After changing them: RebuildStoredViewMenu.
    static QList<TzvStoredPlannerView> GetStoredViews();
    static std::optional<TzvStoredPlannerView> FindStoredView(const QString &name, Qt::CaseSensitivity sensitivity = Qt::CaseSensitive);
    static void SaveStoredView(const TzvStoredPlannerView &view);
    static QString RenameStoredView(const QString &formerName, const QString &name);        // answers the name of the view that has it already
    static void DeleteStoredView(const QString &name);
    static void WriteView(const TzvStoredPlannerView &view, const class TZVCustomSettings &settings);
    static void RebuildStoredViewMenu();                    // of "My work", also when a casebook is in front
    static void InitOwnPlannerView(TzvStoredPlannerView *view);
    static TzvStoredPlannerView *TemporaryView();

    // Documents (planner_transfer.cpp)
    Exchange FillAppointmentRequest(const TSPPlanItem *item, const QString &type = {}) const;       // none: the appointment is gone
    static bool FillAppointmentTransfer(const QString &id, const Exchange &document);
    static bool FillWaitingTransfer(const QString &id, const Exchange &document);
    static void FillNewAppointmentDetail(TSPBasePlanner *planner, int column, int row, const Exchange &document);
    static void GetAppointmentLinks(const QString &id, TZVDataRowLinkList &links, bool isWaitingItem = false);
    static bool SaveTransferAppointments(const Exchange &document);     // the details get the ids that were stored; false: the user said no

    // Commands (planner_commands.cpp). The frame is the sender of the command.
    void NewAppointment(TSPBasePlanner *planner = nullptr);             // what act0FNewAppointment does
    void NewAppointmentAt(QObject *frame, TSPBasePlanner *planner, const TzvDragObject *dropped = nullptr, QPoint at = {});
    void EditAppointment(QObject *frame, const QString &id);
    void EditSelectedAppointment(QObject *frame, TSPBasePlanner *planner);
    void EditPlanItem(QObject *frame, const TSPPlanItem *item, int resolution);
    void ShowAppointment(QObject *frame, const QString &id);
    static bool MayUseGroups();                                         // if not, the user was told: a meeting is changed by its group
    static QString AppointmentViewText(const QString &id);              // the command that opens its view
    void ViewPlanItem(QObject *frame, const TSPPlanItem *item);
    static void DeleteAppointment(const QString &id);                   // with all of its link
    static QString WhenAndWhom(const TSPPlanItem *item);                // for the question before it is cancelled or deleted
    void ToggleCancelAppointment(QWidget *frame, TSPBasePlanner *planner);
    static void ToggleArrived(TSPBasePlanner *planner);
    static void SetItemArrived(const QString &id, bool arrived);
    static void SetLinkedItemsArrived(const QString &link, bool arrived);
    static void ReloadRows(const Recordset &items);                     // the days of these appointments, in the shared source
    // None: it is another one now, and the user was told. Who marks an arrival need not know that a colleague was faster.
    static Recordset GetAsShown(const QString &id, int version, int key, DateTime start, bool marksArrival = false);
    static void TellChanged(const Recordset &items, int key, DateTime start);   // as it is now; where it was shown
    void NewWaitingItem(const QString &extra = {});
    void OpenPatientJournal(const QString &id, int version);            // of the patient that is shown; a colleague may have given the time to another
    void RunAppointmentMacro(const QString &id, int version);
    void RunWaitingItemMacro(const QString &id, int version);

    // Previews and printing (planner_previews.cpp, planner_print.cpp). They answer the row for the version line; a closed one when it
    // cannot be read. Both set the preview's OnJump.
    Recordset ShowAppointmentPreview(TfrmPreViewRich &preview, const QString &id, PreviewMode mode = pmPlain, int version = -1);
    Recordset ShowWaitingItemPreview(TfrmPreViewRich &preview, const QString &id, bool withLinks, int version = -1);
    void PrintAppointmentCard(const QString &id, int version = -1);
    bool PrintWaitingItems(const QString &reportName, const Recordset &places, const Recordset &patients = {});

    QWidget *CreateFrame(QWidget *parent, const TZVOpenModuleCommand &command, QObject *target) override;       // planner_frames.cpp
    QString GetCaption(const QString &commandText = {}) const override;
    QIcon GetImage(const QString &parameters = {}) const override;
    void GetMiniOptions(int containerKind, TMiniInfo &info) override;
    QSize GetMiniSize(const QString &) const override { return {350, 135}; }
    QList<QAction *> GetActionManager(int containerKind) override;
    ModuleMenu *GetMainMenu(int containerKind) override;
    void AddNavigatorNode(TZVCustomTreeNavigator &navigator) override;
    QMenu *GetNavigatorPopupMenu(const TZVNavigatorItem &node, bool &useDefault) override;
    void GetModuleCommands(int containerKind, CaseBookID caseBook, TZVOpenModuleCommandList &commands) override;
    bool ReceiveSendTo(const Exchange &records, const QString &actionName) override;
    void Activate() override;
    void TimerTick() override;

signals:
    void OnViewRenamed(const QString &formerName, const QString &name);

private:
    struct Shared;
    static Shared &Globals();
    bool IsMyWork() const;
    void BuildWaitListMenu();
    void BuildStoredViewMenu();
    void SendToPlanner();
    void OpenEditor(QObject *sender, TModuleClass kind, const Exchange &document, const TZVParamList &more, bool closeFirst = false);
    void OpenInMyWork(const TZVOpenModuleCommand &command);
    void MarkNotified(const Recordset &printed, Recordset patients, const Exchange &document);
    void NewWithDataReceived(TModuleID sender, const QString &text);
    void StringReceived(TModuleID sender, const QString &text);
    void BuildSequenceTable(TfrmPreViewRich &preview, const Recordset &shown, PreviewMode mode);
    void PreviewLinkClicked(TfrmPreViewRich &preview, int tag, const QString &jumpText);

    const std::shared_ptr<Shared> shared_;
    QString bookings_;                                      // their state when the small views were told last
    ModuleMenu *const MenuMyWork;
    QMenu *WaitList1, *Planner1;
    const std::unique_ptr<QMenu> PopupNavigatorMenu;
    QAction *act0BReception, *act0BTemplates, *act0BWaitingList, *act0BViewPlanner, *act07Appointments;
    QList<QAction *> userActions_, caseBookActions_, viewActions_;
};
