#pragma once
#include "core/base/ids.h"
#include "core/base/moduleid.h"

class TZVdaModule;
class TZVParty;

// What session and party ask of a container and of a record header. The framework and the controls implement them.
class IFramesetContainer {
public:
    virtual ~IFramesetContainer() = default;

    virtual int GetKind() const = 0;                                        // 1 My work, 2 casebook, 3 patient without casebook
    virtual TZVParty *GetParty() const = 0;
    virtual const QList<TZVdaModule *> &GetDataModules() = 0;               // in the order of registration
    virtual TZVdaModule *FindModule(int module) = 0;
    virtual QString GetModuleCaption(int module) = 0;                       // empty without that module
    virtual int GetModuleFlags(int module) = 0;
    virtual QString GetCommandCaption(const QString &command) = 0;          // the module's caption for the frame that the command opens
    virtual void ExecuteCommand(const QString &text) = 0;
    virtual bool HasUnsavedChanges() const = 0;                             // in any of its frames
    virtual void ChooseDate() = 0;                                          // lets the user choose the documentation date
};

class IRecordHeader {
public:
    virtual ~IRecordHeader() = default;

    virtual void SetEditMode(bool on) = 0;
    virtual bool IsLatestVersion() const = 0;
    virtual bool IsDeleted() const = 0;
    virtual CaseBookID GetCaseBookID() const = 0;
    virtual UserDataID GetLiableID() const = 0;
};
