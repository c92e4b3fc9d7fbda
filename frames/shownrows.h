#pragma once
#include "core/base/recordset.h"
#include "core/facade/types.h"

// Rows without a version that would tell what a colleague has changed since they were shown. A page that writes all its fields would take
// his back, and half of his address and half of this one is nobody's.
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
