#pragma once
#include "core/base/recordset.h"
#include "core/facade/types.h"

// For rows without a version, which does not tell whether a colleague has changed them since they were shown. Writing all fields would undo
// the colleague's change, and writing some of them would mix two addresses.
class ShownRows {
public:
    ShownRows() = default;
    ShownRows(const Recordset &stored) : shown_(stored.Save()) {}
    void NeedUnchanged(const Recordset &now) const
    {
        if (now.Save() != shown_)
            throw FacadeError::RowChanged(QCoreApplication::translate("ShownRows", "Somebody else has changed this since you opened it, so nothing was saved. "
                                                                                   "Copy what you have written, close this and open it again."));
    }

private:
    QByteArray shown_;
};
