#include "tests/support/clinic/operations.h"
#include "core/base/moduleid.h"
#include "core/facade/drfacade.h"

namespace {
QString Refusal(int error)
{
    return QString("error %1").arg(error);
}

QString Answer(const Operation &operation, const Ticket &ticket, const Operation::Given &given = {})
{
    try {
        return operation.work(ticket, given);
    } catch (const FacadeError &error) {
        return Refusal(error.Number());
    } catch (const std::exception &) {
        return "fault";
    }
}

void Fill(Recordset &row, const QVariantMap &fields)
{
    for (auto field = fields.begin(); field != fields.end(); ++field)
        if (row.HasField(field.key()))
            row.Set(field.key(), field.value());
    row.Post();
}
}

QString Operations::Shown(const Recordset &rows)
{
    QStringList texts;
    for (int row = 0; row < rows.RowCount(); ++row)
        for (int field = 0; field < rows.FieldCount(); ++field) {
            const QVariant value = rows.ValueAt(row, field);
            texts << (value.metaType() == QMetaType::fromType<DateTime>() ? Shown(value.value<DateTime>()) : value.toString());
        }
    return texts.join('|');
}

void Operations::AddDataRows(int module, const char *classID)
{
    AddOf(CreateDataRowFacade(classID, "localhost"), ModuleIDIntToName(module), module, &IDRFacade::NewDataRow, &IDRFacade::SaveDataRows,
          &IDRFacade::GetDataRows, &IDRFacade::GetDataRow, &IDRFacade::SignDataRow, &IDRFacade::GetDataRowVersion);
}

QString UnguardedOperations(const ListOperations &list)
{
    SampleClinic clinic;
    const Ticket nowhere = OpenSession(clinic.store, UserID(12)), olof = clinic.Open(18, 4);
    QStringList open;
    for (const Operation &operation : list()) {
        if (Answer(operation, Ticket("x")) != Refusal(erInvalidTicket))
            open << operation.name + " needs no ticket";
        if (operation.module == Call::session)
            continue;
        if (Answer(operation, nowhere) != Refusal(erNoAccessToUnit))
            open << operation.name + " needs no unit";
        // With its module alone, and with another one alone.
        for (const bool may : {true, false}) {
            clinic.Run("DELETE FROM UserModule WHERE UserID = 18");
            clinic.Run("INSERT INTO UserModule (UserID, ModuleID) VALUES (18, ?)", {may && operation.module ? operation.module : int(miTest)});
            if ((Answer(operation, olof) == Refusal(erInsufficientRights)) == may)
                open << operation.name + (may ? " is refused" : " needs no right to the module");
            if (!operation.module)
                break;
        }
    }
    return open.join('\n');
}

QString LeakingOperations(const ListOperations &list, const std::function<QList<DataRowID>(SampleClinic &clinic)> &hide)
{
    QList<DataRowID> hidden;
    const auto answers = [&](bool withHidden) {
        SampleClinic clinic;
        if (withHidden)
            hidden = hide(clinic);
        const Ticket anna = clinic.Open();
        QList<std::pair<QString, QString>> all;
        for (const Operation &operation : list()) {
            if (operation.module == Call::session)
                continue;
            if (operation.ofRecord)
                for (const DataRowID row : hidden)
                    all.emplace_back(operation.name, Answer(operation, anna, {.row = row, .number = 1}));
            else
                for (const int caseBook : {7, 11, 0})
                    all.emplace_back(operation.name, Answer(operation, anna, {.caseBook = CaseBookID(caseBook)}));
        }
        return all;
    };
    const auto with = answers(true), without = answers(false);
    const QStringList refusals{Refusal(erMayNotSign), Refusal(erNoReadAccess), Refusal(erNoWriteAccess)};
    QStringList leaks;
    for (int i = 0; i < with.size(); ++i)
        if (with[i].second != without[i].second && !refusals.contains(with[i].second))
            leaks << with[i].first + ": " + with[i].second.left(200) + " instead of " + without[i].second.left(200);
    leaks.removeDuplicates();
    return leaks.join('\n');
}

QList<DataRowID> AddHiddenRecords(SampleClinic &clinic, const QList<int> &classes, const QVariantMap &fields, bool withChildren)
{
    QList<DataRowID> hidden;
    for (const int number : classes)
        for (const int caseBook : {7, 11}) {
            const RecordClass &type = clinic.server.Class(number);
            Call call(clinic.store, clinic.Open(18, 4), 0, Call::Write);
            DataRows rows(call);
            Recordset row = rows.New(type, PatientID(4711), CaseBookID(caseBook), call.unit);
            row.Set("DataDate", Now());
            row.Set("Private", caseBook == 7);
            Fill(row, fields);
            QList<Recordset> children = withChildren ? rows.Children(type, row) : QList<Recordset>();
            for (Recordset &child : children) {
                child.Append();
                Fill(child, fields);
            }
            hidden << rows.Save(type, row, children);
            call.Commit();
        }
    return hidden;
}
