#include "modules/record/wrongpatient.h"
#include "core/base/moduleid.h"
#include "core/base/msgdialogs.h"
#include "core/facade/communication.h"
#include "core/session/ask.h"
#include "core/session/together.h"
#include "framework/messagehub.h"

std::optional<bool> AskWhetherItIsAnothers(DataRowID row, const QString &caption)
{
    const QString sender = Ask(&ICommunication::GetSender, row);
    if (sender.isEmpty())
        return false;
    const QString question = QCoreApplication::translate("WrongPatient", "This came by message from %1. Did it stand at the wrong patient?\r\n"
                                                                         "With \"Yes\" the message waits in the inbox again.").arg(sender);
    const TModalResult answer = MessageDlgHelp(question + "\r\n\r\n" + caption, mtConfirmation, mbYes | mbNo | mbCancel, {}, mbCancel);
    return answer == mrYes || answer == mrNo ? std::optional(answer == mrYes) : std::nullopt;
}

void DeleteOf(DataRowID row, bool isAnothers, const std::function<void()> &deletes)
{
    if (!isAnothers)
        return deletes();
    Together together;
    deletes();
    Ask(&ICommunication::ReturnMessage, row);
    together.Commit();
    PostAppMessage({.number = amPrivateUpdate, .sender = miCommunication});
}
