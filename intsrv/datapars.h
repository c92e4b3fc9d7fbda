#pragma once
#include "formats/messages/clientstate.h"
#include "intsrv/intsrvfacade.h"

// Fills the data tags of one template from the client's state, which tells who is logged in and whose casebook is in front:
// "<#P_NAME>", "<#UNIT_CODESYS.EAN>".
class TdaDataPars {
public:
    std::function<void(const QString &text)> CommandHandler;        // hears why a state is refused
    QString IntSrvVersion = "No version";

    bool LoadState(const QString &text);                // false for none and for one of another version; throws for a damaged one
    Ticket GetTicket() const { return Ticket(state_.HEAD().TICKET().toUtf8()); }
    QString GetFacadeHost() const { return state_.HEAD().FACADE(); }
    // The values are guarded; file names are not, because programs and paths are made of them.
    QString Parse(QString text);

private:
    QString ResolveTag(const QString &name, const QString &argument);
    QString GetTempFileName(const QString &extension, bool withFolder);

    ZRKDeInsXML::TXMLZRKINSCOMDOC state_;
    std::optional<TZVIntSrvFacade> server_;
    QString lastExtension_, lastName_;
};
