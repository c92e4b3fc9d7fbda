#include "modules/record/privacy.h"
#include "core/base/msgdialogs.h"
#include "core/session/party.h"

// New records take their mark from the casebook, and the padlock beside the name shows it.
void OfferPrivate(TZVdaModule &module, bool isSourcePrivate)
{
    TZVParty &party = *module.GetParty();
    if (!isSourcePrivate || party.isPrivate)
        return;
    const QString question = QCoreApplication::translate("OfferPrivate",
        "What you go on from is private to the patient.\r\nDo you want what you write now in this casebook to be private, too?\r\n\r\n"
        "Other units then see none of your new entries, not even a warning, until you untick \"Private to the patient\" under "
        "\"Select date/care provider...\".");
    if (MessageDlgDefault(question, mtConfirmation, mbYes | mbNo) != mrYes)
        return;
    party.isPrivate = true;
    module.NotifyContainer(nfMainWindow, nkCaption);
}
