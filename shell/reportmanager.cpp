#include "shell/reportmanager.h"
#include "core/base/dates.h"
#include "core/base/msgdialogs.h"

TZVReportManager::TZVReportManager(TZVParty *party, const QString &reportName) : party(party), reportName(reportName) {}

TZVReportManager::~TZVReportManager() = default;

namespace {
void CheckName(const QString &name, const char *operation)
{
    if (name.isEmpty())
        MessageDlgDefault(QString("%1: \"DataSet.Name\" not assigned").arg(operation), mtError, mbOK);
}
}

void TZVReportManager::AddMainDataSet(const QString &name, const Recordset &rows)
{
    CheckName(name, "AddMainDataSet");
    main_ = {name, &rows};
}

void TZVReportManager::AddRelaDataset(const QString &name, const Recordset &rows)
{
    CheckName(name, "AddRelaDataset");
    related_ = {name, &rows};
}

void TZVReportManager::AddXDataset(const QString &name, const Recordset &rows)
{
    CheckName(name, "AddXDataset");
    extra_ << DataSet{name, &rows};
}

void TZVReportManager::AddJournalFieldDefs(Recordset &rows)
{
    for (const FieldDef &field : QList<FieldDef>{
             {"JournalTypeName", FieldType::String, 50}, {"OwnedByName", FieldType::String, 50}, {"SignedByName", FieldType::String, 50},
             {"OwnedByInit", FieldType::String, 5}, {"SignedByInit", FieldType::String, 5}, {"UnitName", FieldType::String, 50},
             {"DataDate", FieldType::DateTime}, {"SignedDate", FieldType::DateTime}, {"OwnedBy", FieldType::Integer},
             {"SignedBy", FieldType::Integer}, {"DataRowId", FieldType::Integer}, {"Version", FieldType::Integer}, {"Private", FieldType::Boolean},
             {"UseTime", FieldType::Boolean}, {"DateTimeString", FieldType::String, 20}})
        rows.AddField(field);
}

void TZVReportManager::FillJournalFields(Recordset &row, const Recordset &source) const
{
    TZVFrameData &session = *party->GetFrameData();
    const auto nameOf = [](const TZVPerson &person) {
        const QString title = person.title.trimmed();
        return title.isEmpty() ? person.name : person.name + ", " + title;
    };
    const TZVPerson &owner = session.GetUser(source.Get<UserDataID>("OwnedBy")), &signer = session.GetUser(source.Get<UserDataID>("SignedBy"));
    row.Edit();
    row.Set("JournalTypeName", session.GetCaseBookName(source.Get<CaseBookID>("JournalTypeID")));
    row.Set("UnitName", session.GetUnit(source.Get<UnitID>("UnitID")).name);
    row.Set("OwnedByName", nameOf(owner));
    row.Set("SignedByName", nameOf(signer));
    row.Set("OwnedByInit", owner.initial.trimmed());
    row.Set("SignedByInit", signer.initial.trimmed());
    CopyFieldValues(row, source, {"DataDate", "SignedDate", "OwnedBy", "SignedBy", "DataRowId", "Version", "Private", "UseTime"});
    row.Set("DateTimeString", DateToDisplayString(source.Bool("UseTime"), source.Date("DataDate")));
    row.Post();
}
