#pragma once
#include "framework/actions.h"
#include "framework/messagehub.h"
#include "framework/modulecommand.h"
#include "framework/moduleframe.h"

class TRichView;
namespace ModuleDataExchange { class TXMLZRKModuleDataExchange; }
class TZVCustomTreeNavigator;
class TZVImageViewList;
class TZVNavigatorItem;

// In which containers a module lives and takes part: in menus, module bar, first activation, questions before closing, timer ticks.
enum ModuleFlag {
    mfMini = 0x02,
    mfSettings = 0x04,
    mfGetPatient = 0x08,            // has a patient-search page
    mfMyWork = 0x10,
    mfCaseBook = 0x20,              // without it the module exists in "My work" only
    mfPatAdmin = 0x40,              // takes part where a patient is open without casebook
    mfSendQueue = 0x80,             // its records may wait to be sent
    mfPatAttributes = 0x100,
};

enum ContainerKind { ckMyWork = 1, ckCaseBook, ckPatAdmin };

// What is known of a module before an instance exists.
struct ModuleInfo {
    TModuleID id = miNone;
    int flags = 0;
};

// Where a module writes the entry of one of its records in the casebook that is read.
class IDataRow {
public:
    virtual ~IDataRow() = default;
    virtual DataRowID GetDataRowID() const = 0;
    // A heading entry, or a line under it; the caption may be empty.
    virtual void AddText(const QString &caption, bool subEntry, const QString &text) = 0;
    virtual void AddRichText(const QString &caption, bool subEntry, const TRichView &text) = 0;
};

// One of the mini frames that a module offers: caption, and the key by which it is made.
struct TMiniModuleParam {
    QString caption, parameters;
};

struct TMiniInfo {
    QString caption;
    QStringList options;            // key, ";", caption
    bool visible = true;
};

// The menus of a module. Their entries appear under "New" and "Overviews" of the main menu.
class ModuleMenu : public QObject {
    Q_OBJECT

public:
    explicit ModuleMenu(QObject *parent);
    ~ModuleMenu() override;
    QMenu *const mnuCreate;
    QMenu *const mnuVisa;
};

// What a module is to its container: identity, actions, menus, frames, reactions. One instance for each container.
// An override of a hook calls the inherited one first, where that does something.
class TZVdaModule : public QObject, public ModuleListener {
    Q_OBJECT

public:
    TZVdaModule(QObject *container, const ModuleInfo &info);
    ~TZVdaModule() override;

    ModuleOwner owner;
    ModuleMenu *const MainMenu;

    TModuleID GetModuleID() const { return info_.id; }
    int GetModuleFlags() const { return info_.flags; }
    bool TakesPart() const;                             // in a container of this kind
    void SetParty(TZVParty *party) { party_ = party; }
    TZVParty *GetParty() const { return party_; }
    void SetCaption(const QString &caption) { caption_ = caption; }
    virtual QString GetCaption(const QString &commandText = {}) const { return caption_; }
    virtual QIcon GetImage(const QString &parameters = {}) const { return image_; }

    // Frames
    // The new frame, or none. For mcPatientPreView and mcPatAttribPrint the module fills the target, a text view or a report manager,
    // and for mcPopUp it may show a dialog of its own.
    virtual QWidget *CreateFrame(QWidget *parent, const TZVOpenModuleCommand &command, QObject *target) { return nullptr; }
    QWidget *CreateModuleFrame(QWidget *parent, const TZVOpenModuleCommand &command, QObject *target = nullptr);    // ready for InitFrame
    virtual void GetMiniOptions(int containerKind, TMiniInfo &info) {}
    TMiniInfo GetMiniInfo(int containerKind);
    virtual TMiniModuleParam GetMiniModuleParams(int containerKind, const TMiniModuleParam &chosen) { return chosen; }
    virtual QSize GetMiniSize(const QString &parameters) const { return {300, 100}; }
    virtual void GetDataRowPreview(IDataRow &row) {}

    // Menus, navigator, module bar
    virtual QList<QAction *> GetActionManager(int containerKind) { return actions_; }
    QList<QAction *> GetPermittedActionManager(int containerKind);      // none when the rights do not allow the module here
    virtual ModuleMenu *GetMainMenu(int containerKind) { return MainMenu; }
    virtual void AddNavigatorNode(TZVCustomTreeNavigator &navigator) {}
    virtual QMenu *GetNavigatorPopupMenu(const TZVNavigatorItem &node, bool &useDefault) { return nullptr; }
    virtual void AttachModuleBar(TZVImageViewList *bar) { moduleBar_ = bar; }       // before AddNavigatorNode
    virtual void GetModuleCommands(int containerKind, CaseBookID caseBook, TZVOpenModuleCommandList &commands);

    // Does the module take the records of a "Send to" of this name; without an override it does when the action is its own.
    virtual bool ReceiveSendTo(const ModuleDataExchange::TXMLZRKModuleDataExchange &records, const QString &actionName);

    // Life of the container
    virtual void Activate() { active_ = true; }         // once, when the container is shown for the first time
    virtual void Deactivate(bool popUpsAllowed) {}      // despite its name: called once, when all modules were activated
    virtual bool CanChangeContainer() { return true; }  // may the user go to another container
    virtual bool CanCloseContainer() { return true; }
    virtual void TimerTick() {}                         // each minute
    virtual bool ProcessDataRow(DataRowID id) { return false; }         // sends a stored record; true when it was handled

    // What the module asks of its container
    void ExecuteCommand(QObject *sender, const QString &text);
    void ExecuteCommand(const QString &text) { ExecuteCommand(this, text); }
    void OpenFrame(TModuleClass kind, TViewState state = vsNone, DataRowID id = DataRowID(-1), const QString &parameters = {});
    void NotifyContainer(int flags, NotifyKind kind);
    QString SentLinks() const;                          // "Send to": the parameters of a page that opens with what is selected on the one in front

    bool IsActive() const override;                     // activated, and its container is the shown one

protected:
    // An action of the module: "act07NewWarning" in the category "catNew" or "catOverView".
    TZVAction *AddAction(const QString &name, const QString &category, const QString &caption, const QString &hint, const QIcon &image,
                         std::function<void()> execute);
    void SetImage(const QIcon &image) { image_ = image; }
    TZVImageViewList *ModuleBar() const { return moduleBar_; }
    TZVParty *OwnParty() const override { return party_; }

private:
    const ModuleInfo info_;
    TZVParty *party_ = nullptr;
    TZVImageViewList *moduleBar_ = nullptr;
    QList<QAction *> actions_;
    QString caption_ = QStringLiteral("NoName");
    QIcon image_;
    bool active_ = false;
};

// The modules of the program, in the order in which allmodules.cpp names them: RegisterModuleDataClass<TZVWarningData>();
// A module says what it is: static constexpr ModuleInfo module{miWarning, mfMini | mfCaseBook};
struct ModuleDataClass {
    ModuleInfo info;
    TZVdaModule *(*make)(QObject *container);
};

const QList<ModuleDataClass> &ModuleDataClasses();
void RegisterModuleDataClass(const ModuleDataClass &module);        // once is enough
template<class T> void RegisterModuleDataClass()
{
    RegisterModuleDataClass({T::module, [](QObject *container) -> TZVdaModule * { return new T(container); }});
}
