#pragma once
#include "core/session/container.h"
#include "core/session/person.h"
#include "core/session/settings.h"
#include "core/session/terms.h"

namespace ModuleDataExchange { class TXMLZRKModuleDataExchange; }
class CodeNumberRule;
class TZVFramesetColor;

// What a session holds of the automatic text corrections; the controls do the work.
class IAutoCorrection {
public:
    virtual ~IAutoCorrection() = default;
    virtual void LoadFromDataSet(Recordset entries) = 0;        // KeySequence, Substitute
};

constexpr int noReadAccess = 2;         // a flag of GetCaseBookAccess

// What the whole client knows about the login. There is one from login to logout; before it, FrameData() is nullptr.
class TZVFrameData {
public:
    TZVFrameData();
    ~TZVFrameData();
    TZVFrameData(const TZVFrameData &) = delete;
    TZVFrameData &operator=(const TZVFrameData &) = delete;

    // Set by the shell
    Ticket ticket;                                      // empty: not logged in
    QString host;
    UnitID unitID;
    QString unitName;
    TZVPerson user;
    QString sessionText;
    int adminLevel = 0;                                 // 1 of the unit, 2 of the system
    bool debug = false;
    bool logCommands = false;
    QPointer<QMenu> popupMenu;
    std::unique_ptr<TRegItem> settings;
    std::unique_ptr<IAutoCorrection> autoCorrection;
    std::function<void(const QString &text, const QString &command)> onNotification;
    std::shared_ptr<std::vector<CodeNumberRule>> codeNumberRules;       // filled by the first code number

    TZVFramesetColor &Colors() { return *colors_; }
    void FillUserRec(TUserRec &record) const;
    void LoadAutoCorrection();                          // reads the user's entries from the server

    // Containers and modules; "My work" is the first container and has every module that the user may use
    void SetOnGetContainers(std::function<QList<IFramesetContainer *>()> handler) { onGetContainers_ = std::move(handler); }
    void SetOnGetActiveContainer(std::function<int()> handler) { onGetActive_ = std::move(handler); }
    void SetOnGetDefaultContainer(std::function<int()> handler) { onGetDefault_ = std::move(handler); }
    QList<IFramesetContainer *> GetContainers() const;
    int GetActiveContainerIndex() const;                // -1 when there is none
    int GetDefaultContainerIndex() const;               // of the casebook that was active last
    IFramesetContainer *GetActiveContainer() const;
    CaseBookID GetActiveCaseBookID() const;
    QList<TZVdaModule *> GetActiveModules() const;
    QList<TZVdaModule *> GetFirstContainerModules() const;
    TZVdaModule *FindModule(int module, bool inMyWork = false) const;
    QString GetModuleCaption(int module) const;
    int GetModuleFlags(int module) const;
    QString GetCommandCaption(const QString &command) const;
    void ExecuteCommand(const QString &text) const;     // in the active container
    QList<TZVPerson> GetOpenPatients() const;           // each once

    // Read from the server once. What is not found is empty and can be tested: if (const TZVUnit &unit = ...)
    const TZVPerson &GetUser(UserDataID id);            // with the name and title of that version
    const TZVPerson &GetUserByUserID(UserID id);        // with the present name and title
    UserDataID GetCurrentUserDataID(UserDataID id);
    const TZVUnit &GetUnit(UnitID id);
    const TzvTerm &GetTerm(TermID id);
    void LoadModuleTerms(int termType, int module);
    QString GetCaseBookName(CaseBookID id);
    bool GetCaseBookUseTime(CaseBookID id);
    bool GetCaseBookUnitPrivate(CaseBookID id);
    int GetCaseBookAccess(CaseBookID id);               // of the session's unit; an unknown casebook may not be read

    // A copy that is read from the server at each call, so that the next call does not change what a frame shows. Empty when not found.
    TZVPerson LoadPerson(PatientID id) const;
    TZVPatient LoadPatient(PatientID id) const;

    static void BeginWait();                            // better: const WaitCursor wait;
    static void EndWait();
    static void ResetWait();                            // after an error nobody has caught

    void ShowNotification(const QString &text, const QString &command = {}) const;

    // What one module gives another through the clipboard, beside whatever else lies there
    static QString GetExchangeClipboardFormat();
    static void CopyExchangeToClipboard(const ModuleDataExchange::TXMLZRKModuleDataExchange &document);
    static bool HasExchangeOnClipboard();
    static ModuleDataExchange::TXMLZRKModuleDataExchange GetExchangeFromClipboard();     // throws for another document

private:
    struct CaseBook {
        QString name;
        bool useTime = false, unitPrivate = false;
    };
    const CaseBook &GetCaseBook(CaseBookID id);
    void AddTerms(Recordset rows);
    IFramesetContainer *GetMyWork() const;

    std::unique_ptr<TZVFramesetColor> colors_;
    std::function<QList<IFramesetContainer *>()> onGetContainers_;
    std::function<int()> onGetActive_, onGetDefault_;
    std::map<UserDataID, TZVPerson> users_;
    std::map<UserID, UserDataID> newest_;
    std::map<UnitID, TZVUnit> units_;
    std::map<TermID, TzvTerm> terms_;
    std::set<int> loadedTermTypes_, loadedTermModules_;
    std::map<CaseBookID, CaseBook> caseBooks_;
    std::map<UnitID, std::map<CaseBookID, int>> access_;
};

TZVFrameData *FrameData();

// The hourglass for as long as it lives.
class WaitCursor {
public:
    WaitCursor() { TZVFrameData::BeginWait(); }
    ~WaitCursor() { TZVFrameData::EndWait(); }
    Q_DISABLE_COPY_MOVE(WaitCursor)
};
