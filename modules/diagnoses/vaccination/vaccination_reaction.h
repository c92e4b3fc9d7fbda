#pragma once
#include "controls/layout.h"
#include "framework/storedposform.h"
#include "modules/diagnoses/vaccination/vaccination_data.h"

// Asks whether the patient has reacted to a vaccine, and what was reported.
class TfrmReaction : public TZVStoredPosForm {
    Q_OBJECT

public:
    TfrmReaction(QWidget *owner, const Vaccination &vaccination);

    struct Reaction {
        bool isActive = true;                   // else there is none, whatever was written
        DateTime reported = Today();
        QString comment;
    };
    Reaction GetReaction();

private:
    Reaction reaction_;
    Bind<Reaction> bind_;
};
