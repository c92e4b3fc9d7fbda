#pragma once
#include "tests/support/clinic/sampleclinic.h"

// What somebody with a valid login, few rights and a client of his own gets from the server. server/README.md shows an area's test.

// An operation of the server, called with made-up arguments about Per Holm and the northern unit.
struct Operation {
    struct Given {
        CaseBookID caseBook{7};
        DataRowID row{1};
        int number = 0;         // a limit, or the version of a record
    };
    QString name;
    int module;
    bool ofRecord;              // takes the id of one
    std::function<QString(const Ticket &ticket, const Given &given)> work;      // all of its answer as a text
};

class Operations : public QList<Operation> {
public:
    // Add<IWarning>(miWarning, &IWarning::GetWarningCount, ...); module 0 for those that are open to everybody.
    template<class I, class... Work> void Add(int module, Work... work) { AddOf(Remote<I>::CreateRemote("localhost"), I::remoteName, module, work...); }
    void AddDataRows(int module, const char *classID);      // those of IDRFacade

private:
    using Given = Operation::Given;

    template<class I, class... Work> void AddOf(std::shared_ptr<I> server, const QString &name, int module, Work... work)
    {
        int number = 0;
        (AddOne(server, QString("%1, operation %2").arg(name).arg(++number), module, work), ...);
    }
    template<class I, class Of, class R, class... A> void AddOne(std::shared_ptr<I> server, const QString &name, int module, R (Of::*work)(const Ticket &, A...))
    {
        constexpr bool ofRecord = (false || ... || (std::is_same_v<A, DataRowID> || std::is_same_v<std::decay_t<A>, QList<DataRowID>>));
        *this << Operation{name, module, ofRecord, [server, work](const Ticket &ticket, const Given &given) {
            Of &object = dynamic_cast<Of &>(*server);       // also what the object answers beside its own interface: IDRMsgOut
            if constexpr (std::is_void_v<R>) {
                (object.*work)(ticket, Argument<std::decay_t<A>>(given)...);
                return QString("done");
            } else {
                return Shown((object.*work)(ticket, Argument<std::decay_t<A>>(given)...));
            }
        }};
    }

    template<class T> static T Argument(const Given &given)
    {
        if constexpr (std::is_same_v<T, PatientID>)
            return PatientID(4711);
        else if constexpr (std::is_same_v<T, CaseBookID>)
            return given.caseBook;
        else if constexpr (std::is_same_v<T, DataRowID>)
            return given.row;
        else if constexpr (std::is_same_v<T, QList<DataRowID>>)
            return {given.row};
        else if constexpr (std::is_same_v<T, UnitID>)
            return UnitID(3);
        else if constexpr (std::is_same_v<T, AnyUserID>)
            return UserID(12);
        else if constexpr (std::is_same_v<T, QString>)
            return "P";
        else if constexpr (std::is_same_v<T, DateTime>)
            return Now();
        else if constexpr (std::is_same_v<T, bool>)
            return true;
        else if constexpr (std::is_same_v<T, int>)
            return given.number;
        else
            return T();
    }

    static QString Shown(const Recordset &rows);
    static QString Shown(const QString &text) { return text; }
    static QString Shown(DateTime date) { return date.ToQDate().toString(Qt::ISODate) + date.ToQTime().toString(Qt::ISODate); }
    template<class Tag> static QString Shown(Id<Tag> id) { return QString::number(id.value); }
    template<class T> static QString Shown(const T &result)
    {
        QString text;
        if constexpr (std::is_constructible_v<QVariant, T>)
            text = QVariant(result).toString();
        else if constexpr (requires { result.begin(); })
            for (const auto &one : result)
                text += '#' + Shown(one);
        else
            std::apply([&](const auto &...one) { ((text += '#' + Shown(one)), ...); }, result);
        return text;
    }
};

using ListOperations = std::function<Operations()>;     // asked when the clinic stands

// A line for each operation that works without a ticket, a unit or the right to its module, or that refuses who has that right.
QString UnguardedOperations(const ListOperations &list);

// A line for each operation whose answer to Anna is neither a refusal nor that of a clinic without the hidden records.
QString LeakingOperations(const ListOperations &list, const std::function<QList<DataRowID>(SampleClinic &clinic)> &hide);

// Records of Per Holm at the southern unit, two of each class: one in a casebook type that the northern unit may not read, and a private
// one. Each gets those of the fields that it has, and so does one row in each of its child tables where "withChildren" asks for that.
QList<DataRowID> AddHiddenRecords(SampleClinic &clinic, const QList<int> &classes, const QVariantMap &fields, bool withChildren = false);
