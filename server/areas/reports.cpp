#include "server/areas/reports.h"
#include "core/base/resources.h"
#include "core/base/templatefile.h"
#include "core/facade/report.h"
#include "server/areas/school/schools.h"
#include "server/people.h"
#include "server/server.h"
#include "server/terms.h"

namespace {
constexpr Table tables[] = {
    {"ReportItem",
     {Key(Int("ReportItemID")), Text("ReportName", 100), Text("ReportNameFold", 100), Bool("PatientPipe"), Bool("CareliablePipe"), Bool("UserPipe"),
      Bool("UnitPipe")},
     {"unique ReportNameFold"}},
    {"ReportDef",
     {Key(Int("ReportDefID")), Ref(Int("ReportItemID"), "ReportItem"), Text("Name", 100), Bool("Active"), Time("Modified"),
      Blob("Template"), Int("RowVersion")},
     {"ReportItemID"}},
    // A template that was replaced, but that documents still use, is a row of its own. CurrentFormID is the form to which it belonged.
    {"DocForm", {Key(Int("DocFormID")), Text("FormName", 100), Bool("Active"), Time("Modified"), Blob("Form"), Int("RowVersion"),
                 OrNull(Int("CurrentFormID"))}},
};

// A copy of the rows in which the changed ones have "now" as Modified.
Recordset Modified(const Recordset &rows, DateTime now)
{
    Recordset own = rows.Clone();
    own.SetFiltered(false);
    for (own.First(); !own.Eof(); own.Next())
        if (own.State() != RowState::Untouched) {
            own.Set("Modified", now);
            own.Post();
        }
    return own;
}

class ReportServer : public ReadingServer<0, IReport> {
public:
    ReportServer(Store &store, const Server &server) : ReadingServer(store), server_(server) {}

    Recordset GetReportItem(const Ticket &ticket, const QString &reportName) override
    {
        return Rows(ticket, "SELECT ReportName, PatientPipe, CareliablePipe, UserPipe, UnitPipe FROM ReportItem WHERE ReportNameFold = ?",
                    {Store::Fold(reportName)});
    }
    Recordset GetReportDefs(const Ticket &ticket, const QString &reportName) override
    {
        return Alphabetical(Rows(ticket, "SELECT d.ReportDefID, d.Name, d.Active, d.Modified FROM ReportDef d JOIN ReportItem i ON i.ReportItemID = d.ReportItemID "
                                         "WHERE i.ReportNameFold = ?", {Store::Fold(reportName)}), "Name");
    }
    Recordset GetReportDef(const Ticket &ticket, int reportDef) override
    {
        return Rows(ticket,
                    "SELECT d.ReportDefID, i.ReportName, d.Name, d.Active, d.Modified, d.Template, d.RowVersion FROM ReportDef d "
                    "JOIN ReportItem i ON i.ReportItemID = d.ReportItemID "
                            "WHERE d.ReportDefID = ?", {reportDef});
    }
    Recordset NewReportDef(const Ticket &ticket) override { return GetReportDef(ticket, 0); }
    void SaveReportDef(const Ticket &ticket, const Recordset &definition) override
    {
        Call call(store, ticket, 0, Call::Write);
        call.NeedAdminLevel(adSystem);
        const QVariant item = store.Value("SELECT ReportItemID FROM ReportItem WHERE ReportNameFold = ?", {Store::Fold(OneText(definition, u"ReportName"))});
        if (!item.isValid())
            throw ServerError(erNoAccessToReport);
        call.Apply("ReportDef", Modified(definition, call.now), {{"ReportItemID", item.toInt()}});
        call.Commit();
    }

    Recordset GetReportDefByGUID(const Ticket &ticket, const QString &pluginReport, const QString &templateName) override
    {
        return Rows(ticket, "SELECT p.PluginReportID, CAST(? AS TEXT) AS TemplateName:text100, t.Template, t.Modified FROM PluginReport p "
                            "LEFT JOIN PluginReportTemplate t ON t.PluginReportID = p.PluginReportID AND t.TemplateName = ? WHERE p.PluginReportID = ?",
                    {templateName, templateName, pluginReport.toUpper()});
    }
    void SaveReportDefByGUID(const Ticket &ticket, const Recordset &definition) override
    {
        Call call(store, ticket, 0, Call::Write);
        call.NeedAdminLevel(adLocal);
        call.Alone("PluginReportTemplate");
        for (Recordset rows = definition; !rows.Eof(); rows.Next()) {
            const Recordset now = store.Read("SELECT Modified FROM PluginReportTemplate WHERE PluginReportID = ? AND TemplateName = ?",
                                             {rows.Text("PluginReportID"), rows.Text("TemplateName")});
            if (now.Date("Modified") != rows.Date("Modified"))
                throw FacadeError::RowChanged(QCoreApplication::translate("ReportServer", "Somebody else has changed this template since you opened it, "
                                                                          "so yours was not saved. If you save it again, it replaces theirs."));
            store.Put("PluginReportTemplate", {{"PluginReportID", rows.Text("PluginReportID")}, {"TemplateName", rows.Text("TemplateName")},
                                               {"Modified", call.now},
                                               {"Template", rows.Bytes("Template")}});
        }
        call.Commit();
    }

    Recordset GetForms(const Ticket &ticket) override
    {
        return Alphabetical(Rows(ticket, "SELECT DocFormID, FormName, Active, Modified FROM DocForm WHERE CurrentFormID IS NULL"), "FormName");
    }
    Recordset GetForm(const Ticket &ticket, int form) override { return Rows(ticket, "SELECT f.* FROM DocForm f WHERE f.DocFormID = ?", {form}); }
    Recordset NewForm(const Ticket &ticket) override { return GetForm(ticket, 0); }
    void SaveForm(const Ticket &ticket, const Recordset &form) override
    {
        Call call(store, ticket, 0, Call::Write);
        call.NeedAdminLevel(adSystem);
        for (int row = 0; row < form.RowCount(); ++row)
            if (form.State(row) == RowState::Changed)
                KeepFormerForm(store, form.ValueAt(row, form.Field(u"DocFormID")).toInt(), form.ValueAt(row, form.Field(u"Form")).toByteArray());
        call.Apply("DocForm", Modified(form, call.now));
        for (int row = 0; row < form.RowCount(); ++row)     // a form that documents use is only put out of use
            if (form.State(row) == RowState::Deleted && store.Value("SELECT 1 FROM DocForm WHERE DocFormID = ?",
                                                                    {form.ValueAt(row, form.Field(u"DocFormID")).toInt()}).isValid())
                throw ServerError(erNoRecordAffected, "DocForm");
        call.Commit();
    }

    Recordset GetPatient(const Ticket &ticket, PatientID patient) override
    {
        Call call(store, ticket, 0);
        return PatientSummary(store, patient,
                              "ms.TermName AS MartialStatus, na.TermName AS Nationality, la.TermName AS Language, '' AS FirstName:text50, "
                              "'' AS SurName:text50, '' AS DisplayCodeNumber:text20, '' AS Identity:text60",
                              "LEFT JOIN Term ms ON ms.TermID = p.MartialStatusID LEFT JOIN Term na ON na.TermID = p.NationalityID LEFT "
                              "JOIN Term la ON la.TermID = p.LanguageID");
    }
    Recordset GetPatientAddress(const Ticket &ticket, PatientID patient) override
    {
        return Rows(ticket, "SELECT AddressType, CareOf, Address1, Address2, ZipCode, City, District, State, Country, CityCode, DistrictCode, StateCode, PhoneNumber AS AddressPhone "
                            "FROM PatientAddress WHERE PatientID = ? AND Active = 1", {patient});
    }
    Recordset GetPatientWarnings(const Ticket &ticket, PatientID patient, CaseBookID caseBook) override { return InForce(ticket, patient, caseBook, rcWarning, {}); }
    Recordset GetPatientAttentions(const Ticket &ticket, PatientID patient, CaseBookID caseBook) override
    {
        return InForce(ticket, patient, caseBook, rcAttention, {{"Category", FieldType::String, 1}});
    }
    Recordset GetPatientSchoolAttendance(const Ticket &ticket, PatientID patient) override
    {
        Call call(store, ticket, 0);
        return AttendancesOfPupil(store, patient);
    }
    Recordset GetUser(const Ticket &ticket, AnyUserID user) override
    {
        Call call(store, ticket, 0);
        return FindUser(store, user, QString("%1, d.PhoneNumber, d.MobilePhone, d.Pager, d.Email").arg(fields::user));
    }
    Recordset GetUnit(const Ticket &ticket, UnitID unit) override
    {
        Call call(store, ticket, 0);
        return FindUnit(store, unit);
    }

    Recordset GetPatientCodeTerms(const Ticket &ticket) override { return Systems(ticket, tuPatientCodeSystems); }
    Recordset GetUserCodeTerms(const Ticket &ticket) override { return Systems(ticket, tuUserCodeSystems); }
    Recordset GetUnitCodeTerms(const Ticket &ticket) override { return Systems(ticket, tuUnitCodeSystems); }
    Recordset GetAddressCodeTerms(const Ticket &ticket) override { return Systems(ticket, tuAddressCodeSystems); }
    Recordset GetPatientCodes(const Ticket &ticket, PatientID patient) override { return Codes(ticket, "P", patient); }
    Recordset GetUserCodes(const Ticket &ticket, AnyUserID user) override
    {
        Call call(store, ticket, 0);
        return Codes("U", call.User(user));
    }
    Recordset GetUnitCodes(const Ticket &ticket, UnitID unit) override { return Codes(ticket, "N", unit); }
    Recordset GetAddressCodes(const Ticket &ticket, AddressID address) override { return Codes(ticket, "A", address); }

private:
    Recordset Systems(const Ticket &ticket, TermUsage usage)
    {
        Call call(store, ticket, 0);
        return OfferedTerms(store, usage);
    }
    Recordset Codes(const char *kind, SqlValue owner)
    {
        return store.Read("SELECT TermID, Code FROM Code WHERE OwnerKind = ? AND OwnerID = ? ORDER BY TermID", {kind, owner});
    }
    Recordset Codes(const Ticket &ticket, const char *kind, SqlValue owner)
    {
        Call call(store, ticket, 0);
        return Codes(kind, owner);
    }

    // The text in the row that was saved or deleted.
    static QString OneText(const Recordset &rows, QStringView field)
    {
        for (int row = 0; row < rows.RowCount(); ++row)
            if (rows.State(row) != RowState::Untouched)
                return rows.ValueAt(row, rows.Field(field)).toString();
        return {};
    }

    // Printouts warn of what holds for the patient now; a clinic without that kind of record has none.
    Recordset InForce(const Ticket &ticket, PatientID patient, CaseBookID caseBook, RecordClassNumber recordClass, const QList<FieldDef> &more)
    {
        Recordset current(QList<FieldDef>{{"DataRowID", FieldType::Integer}, {"DataDate", FieldType::DateTime}, {"Text", FieldType::String, 40},
                                          {"ATCCode", FieldType::String, 8}, {"ATCCodeDesc", FieldType::String, 100}, {"Comment", FieldType::Memo}} + more);
        if (!server_.HasClass(recordClass))
            return current;
        Call call(store, ticket, 0);
        for (Recordset rows = DataRows(call).List(server_.Class(recordClass), patient, caseBook, {.where = "r.CancelDataRowID IS NULL"});
             !rows.Eof(); rows.Next()) {
            QVariantList values;
            for (const FieldDef &field : current.Fields())
                values << rows.Value(field.name);
            current.AddRow(values);
        }
        current.First();
        return current;
    }

    const Server &server_;
};

// "Warning_List1.2.rpt" is the second printout of "Warning_List1"; "forms/Referral.rpt" a form.
QMap<QString, QStringList> ShippedFiles()
{
    QMap<QString, QStringList> files;
    const QDir folder(ResourceFile("reports"));
    for (const QString &area : folder.entryList(QDir::Dirs | QDir::NoDotAndDotDot))
        for (const QFileInfo &file : QDir(folder.filePath(area)).entryInfoList({"*.rpt"}, QDir::Files, QDir::Name))
            files[(area == "forms" ? "forms/" : "") + file.baseName()] << file.filePath();
    return files;
}

struct Shipped {
    QStringList pipes;
    QList<std::pair<QString, QByteArray>> printouts;        // name and template
};
std::optional<Shipped> ReadShipped(const QStringList &files)
{
    Shipped shipped;
    for (const QString &fileName : files)
        try {
            QFile file(fileName);
            const QByteArray text = file.open(QIODevice::ReadOnly) ? file.readAll() : QByteArray();
            const TemplateObject report = ReadTemplate(text);
            for (const QVariant &pipe : report.Value(u"Pipes").toList())
                shipped.pipes << pipe.value<TemplateWord>().text;
            shipped.printouts << std::pair(report.Value(u"UserName").toString(), text);
        } catch (const TemplateError &error) {      // a clinic must not stand still for want of a list
            qWarning("%s: %s", qPrintable(fileName), error.what());
            return {};
        }
    return shipped;
}

void Ship(Store &store, const QString &name, const QStringList &files)
{
    const std::optional<Shipped> shipped = ReadShipped(files);
    if (!shipped)
        return;
    const QVariant known = store.Value("SELECT ReportItemID FROM ReportItem WHERE ReportNameFold = ?", {Store::Fold(name)});
    const int item = known.isValid() ? known.toInt() : store.NextID("ReportItemID");
    for (const auto &[caption, text] : shipped->printouts)
        if (name.startsWith("forms/"))
            store.Insert("DocForm", {{"DocFormID", store.NextID("DocFormID")}, {"FormName", caption}, {"Active", true}, {"Modified", Now()}, {"Form", text}});
        else
            store.Insert("ReportDef", {{"ReportDefID", store.NextID("ReportDefID")}, {"ReportItemID", item}, {"Name", caption},
                                       {"Active", true}, {"Modified", Now()}, {"Template", text}});
    if (known.isValid())
        return;
    const QStringList &pipes = shipped->pipes;
    store.Insert("ReportItem", {{"ReportItemID", item}, {"ReportName", name}, {"PatientPipe", pipes.contains("Patient")},
                                {"CareliablePipe", pipes.contains("Careliable")},
                                {"UserPipe", pipes.contains("User")}, {"UnitPipe", pipes.contains("Unit")}});
}
}

void KeepFormerForm(Store &store, int form, const QByteArray &next)
{
    const Recordset now = store.Read("SELECT FormName, Modified, Form FROM DocForm WHERE DocFormID = ?", {form});
    if (now.IsEmpty() || now.Bytes("Form") == next
        || !store.Value(QString("SELECT 1 FROM DocumentAttachment WHERE DocFormID = ? LIMIT 1") + Store::allRows, {form}).isValid())
        return;
    const int former = store.NextID("DocFormID");
    store.Insert("DocForm", {{"DocFormID", former}, {"FormName", now.Text("FormName")}, {"Active", false},
                             {"Modified", now.Date("Modified")}, {"Form", now.Bytes("Form")},
                             {"CurrentFormID", form}});
    store.Run(QString("UPDATE DocumentAttachment SET DocFormID = ? WHERE DocFormID = ?") + Store::allRows, {former, form});
}

void RenewReports(Store &store)
{
    // The designer saves templates without "include", so one that still has it was never changed there, whatever its name is.
    static const QRegularExpression include(R"(^\s*include ')", QRegularExpression::MultilineOption), caption("UserName = '([^']*)'");
    const QMap<QString, QStringList> files = ShippedFiles();
    for (auto file = files.cbegin(); file != files.cend(); ++file) {
        // forms stay as they are, since documents were written in them
        const std::optional<Shipped> shipped = file.key().startsWith("forms/") ? std::nullopt : ReadShipped(file.value());
        if (!shipped)
            continue;
        const QString item = Store::Fold(file.key());
        for (Recordset rows = store.Read("SELECT d.ReportDefID, d.Name, d.Template FROM ReportDef d "
                                         "JOIN ReportItem i ON i.ReportItemID = d.ReportItemID WHERE i.ReportNameFold = ?", {item});
             !rows.Eof(); rows.Next()) {
            const QString old = QString::fromUtf8(rows.Bytes("Template")), called = caption.match(old).captured(1);
            for (const auto &[name, text] : shipped->printouts)
                // The name may have changed between versions. Where the item has a single printout, there is no doubt which one it is.
                if (old.contains(include) && (called == name || shipped->printouts.size() == 1) && rows.Bytes("Template") != text) {
                    store.Run("UPDATE ReportDef SET Name = ?, Template = ?, Modified = ?, RowVersion = RowVersion + 1 WHERE ReportDefID = ?",
                              {rows.Text("Name") == called ? name : rows.Text("Name"), text, Now(), rows.Int("ReportDefID")});
                    for (const QString &pipe : shipped->pipes)
                        store.Run(QString("UPDATE ReportItem SET %1Pipe = 1 WHERE ReportNameFold = ?").arg(pipe), {item});
                }
        }
    }
}

void ShipReports(Store &store)
{
    QMap<QString, QStringList> missing = ShippedFiles();
    const auto removeKnown = [&] {
        // A form never has rows in ReportDef.
        for (Recordset items = store.Read("SELECT i.ReportNameFold FROM ReportItem i WHERE i.ReportName LIKE 'forms/%' "
                                          "OR EXISTS (SELECT 1 FROM ReportDef d WHERE d.ReportItemID = i.ReportItemID)"); !items.Eof(); items.Next())
            erase_if(missing, [&](const auto &file) { return Store::Fold(file.key()) == items.Text(0); });
    };
    store.Begin(false);
    removeKnown();
    store.Rollback();
    if (missing.isEmpty())
        return;
    store.Begin(true);
    try {
        store.Alone("Reports");             // a client that starts at the same time waits here
        removeKnown();
        for (auto file = missing.cbegin(); file != missing.cend(); ++file)
            Ship(store, file.key(), file.value());
        store.Commit();
    } catch (...) {
        store.Rollback();
        throw;
    }
}

void AddReports(Server &server)
{
    server.Add(tables);
    CoReport::Provide([&server](const QString &host) { return std::make_shared<ReportServer>(server.StoreOf(host), server); });
}
