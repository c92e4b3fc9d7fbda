#pragma once
#include "core/base/moduleid.h"
#include "framework/messagehub.h"

// Tells that there are warnings or attentions, or marks drugs by them. A patient can have several casebooks open, also by being registered twice: what is
// written in one of them warns in the others too.
template<class Listener> class WarnsInBoth : public Listener {
public:
    bool AcceptsParty(const AppMessage &message) const override
    {
        switch (message.number) {
        case amDataRowNew: case amDataRowNewWithData: case amDataRowUpdated: case amDataRowSigned: case amDataRowDeleted:
            if (message.sender == miWarning || message.sender == miAttention)
                return true;
        }
        return Listener::AcceptsParty(message);
    }

protected:
    using Listener::Listener;
};
