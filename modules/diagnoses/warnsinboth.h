#pragma once
#include "framework/messagehub.h"

// A list, mini or data class of records that warn. Who is registered twice has two casebooks: what is written in one of them warns in the other too.
template<class Listener> class WarnsInBoth : public Listener {
public:
    bool AcceptsParty(const AppMessage &message) const override
    {
        switch (message.number) {
        case amDataRowNew: case amDataRowNewWithData: case amDataRowUpdated: case amDataRowSigned: case amDataRowDeleted:
            if (message.sender == this->Events().GetModuleID())
                return true;
        }
        return Listener::AcceptsParty(message);
    }

protected:
    using Listener::Listener;
};
