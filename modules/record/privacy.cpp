#include "modules/record/privacy.h"
#include "core/base/msgdialogs.h"
#include "core/session/party.h"

// New records take their mark from the casebook, and the padlock beside the name shows it.
void OfferPrivate(TZVdaModule &module, bool isSourcePrivate)
{
    TZVParty &party = *module.GetParty();
    if (!isSourcePrivate || party.isPrivate
        || MessageDlgDefault(QCoreApplication::translate("OfferPrivate", "What you go on from is private to the patient.\r\n"
                                                                         "Do you want what you write now in this casebook to be private, too?"),
                             mtConfirmation, mbYes | mbNo) != mrYes)
        return;
    party.isPrivate = true;
    module.NotifyContainer(nfMainWindow, nkCaption);
}
