#pragma once
#include "core/base/ids.h"
#include "core/base/moduleid.h"
#include "core/session/links.h"
#include "formats/messages/moduledataexchange.h"
#include "framework/paramlist.h"

// What a module command tells the module: "vsEdit:4711:graph:Caption|Blood". Only the row id and its ":" are always written.
class TZVModuleParamCommand {
public:
    TZVModuleParamCommand() = default;
    explicit TZVModuleParamCommand(const QString &text) { SetText(text); }

    TZVParamList params;

    void SetViewState(TViewState state) { viewState_ = state; }         // vsNone too is then written
    TViewState GetViewState() const { return viewState_.value_or(vsNone); }
    void SetDataRowID(DataRowID id) { dataRowID_ = id; }
    DataRowID GetDataRowID() const { return dataRowID_; }               // -1 for none
    void SetParamText(const QString &text) { params.SetText(text); }
    QString GetParamText() const { return params.GetText(); }
    TZVDataRowLinkList GetLinks() const;            // those that "Send to" gave along; "PasteLink" alone means what the user copied last

    // A text that was read and not changed since comes back as it was: mini frames have a number or a web address there.
    QString GetText() const;
    void SetText(const QString &text);

protected:
    QString Compose() const;

    QString exchangeXML_;
    QString read_, readAs_;             // the text that was read, and what it is when written anew

private:
    std::optional<TViewState> viewState_;
    DataRowID dataRowID_{-1};
};

// A parameter text that carries a data-exchange document beside the parameters.
class TZVModuleParamCmdExchange : public TZVModuleParamCommand {
public:
    TZVModuleParamCmdExchange() = default;
    explicit TZVModuleParamCmdExchange(const QString &text) { SetText(text); }

    void SetExchangeXML(const QString &xml) { exchangeXML_ = xml; }
    void SetExchangeXML(const ModuleDataExchange::TXMLZRKModuleDataExchange &document) { exchangeXML_ = document.OwnerDocument().XML(); }
    ModuleDataExchange::TXMLZRKModuleDataExchange GetExchangeDocument() const;      // none when there is none; throws for a damaged one
    void SetText(const QString &text);
};

// Opens a frame of a module, or brings an open one to the front: "miDiagnose;mcNew;vsNew:-1:".
class TZVOpenModuleCommand {
public:
    explicit TZVOpenModuleCommand(const TZVModuleParamCommand &param = {}) : param(param) {}
    explicit TZVOpenModuleCommand(const QString &text) { SetText(text); }
    explicit TZVOpenModuleCommand(TModuleID module, TModuleClass kind, const TZVModuleParamCommand &param = {})
        : param(param), module_(module), kind_(kind) {}

    TZVModuleParamCommand param;

    void Reset() { *this = TZVOpenModuleCommand(); }
    void SetModuleID(TModuleID module) { module_ = module; }
    TModuleID GetModuleID() const { return module_; }
    void SetFrameKind(TModuleClass kind) { kind_ = kind; }
    TModuleClass GetFrameKind() const { return kind_; }

    QString GetText() const;            // empty without a module
    void SetText(const QString &text);

private:
    TModuleID module_ = miNone;
    TModuleClass kind_ = mcNone;
};

// What a module offers to macros, to the command chooser and to the case plan.
class TZVOpenModuleCommandList {
public:
    struct Item {
        QString caption;
        TZVOpenModuleCommand command;
    };

    int Count() const { return int(items_.size()); }
    Item &GetItem(int index) { return items_.at(size_t(index)); }       // stays where it is when others are added
    const Item &GetItem(int index) const { return items_.at(size_t(index)); }

private:
    friend int AddModuleMenuCommand(TZVOpenModuleCommandList &list, const QString &caption, TModuleClass kind, TViewState state);
    std::deque<Item> items_;
};

// The caller completes the command of the new entry, whose index is the answer.
int AddModuleMenuCommand(TZVOpenModuleCommandList &list, const QString &caption, TModuleClass kind, TViewState state = vsNone);
