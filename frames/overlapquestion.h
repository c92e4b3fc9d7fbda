#pragma once
#include "core/base/recordset.h"
#include "core/facade/errors.h"

// Every way to a time of the appointment book asks before it is given twice, by what the server holds at that moment. "accepted" has what the
// user knows of: appointments, series, his own reservation.
struct OverlapQuestion {
    std::function<Recordset(const Recordset &items, const QStringList &accepted)> find;         // as ITmClient::GetOverlaps
    std::function<QString(const Recordset &item)> nameOf;       // the user or room of the current one; the frame behind the question shows him now

    // Answers with those that he accepts now, an empty one where two of the items overlap each other; none: it shall not be saved.
    // "staying" has the rows, from 1, that stood at their time before.
    std::optional<QStringList> Confirm(Recordset items, QStringList accepted, const QList<int> &staying = {}) const;

    // Somebody may take the time while the question stands: then it is asked about him. Answers nothing when the user said no.
    template<class F> auto Save(const Recordset &items, QStringList accepted, const F &save) const -> std::optional<decltype(save(accepted))>
    {
        for (;;)
            try {
                return save(accepted);
            } catch (const FacadeError &error) {
                const qsizetype known = accepted.size();
                const std::optional<QStringList> more = error.IsRowChanged() ? Confirm(items, accepted) : accepted;
                if (!more)
                    return {};
                if (more->size() == known)
                    throw;
                accepted = *more;
            }
    }
};
