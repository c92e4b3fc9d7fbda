#include "frames/overlapquestion.h"
#include "core/base/msgdialogs.h"

std::optional<QStringList> OverlapQuestion::Confirm(Recordset items, QStringList accepted, const QList<int> &staying) const
{
    int asked = 0;
    for (Recordset overlap = find(items, accepted); !overlap.Eof(); overlap.Next()) {
        const int row = overlap.Int("Row");
        const QString id = overlap.Text("TmItemID");
        items.MoveTo(row);
        // Of two that stood there before, it was asked when the second was booked.
        if ((id.isEmpty() || !staying.contains(row)) && std::exchange(asked, row) != row
            && MessageDlgDefault(QCoreApplication::translate("Planner", "This appointment is overlapping with another appointment for user/resource %1. "
                                                                        "Save anyway?").arg(nameOf(items)), mtWarning, mbOK | mbCancel) != mrOk)
            return std::nullopt;
        if (!accepted.contains(id))
            accepted << id;
    }
    return accepted;
}
