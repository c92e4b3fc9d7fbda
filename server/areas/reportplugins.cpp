#include "core/base/moduleid.h"
#include "core/facade/reportplugin.h"
#include "server/people.h"
#include "server/server.h"

namespace {
constexpr Table tables[] = {
    {"PluginReport",
     {Key(Guid("PluginReportID")), Text("Name", 100), Memo("Description"), Int("RunParam"), Blob("DLL"), Memo("ExecSQL"), Memo("Settings"),
      Memo("CustomSettings")}},
    {"PluginReportTemplate", {Key(Ref(Guid("PluginReportID"), "PluginReport")), Key(Text("TemplateName", 100)), Time("Modified"), Blob("Template")}},
    {"TestPatient", {Key(Ref(Int("PatientID"), "Patient"))}},
};

// The query that stands under "[name]" among those of a report.
QString FindQuery(const QString &queries, const QString &name)
{
    static const QRegularExpression heading(R"(^\s*\[(.*)\]\s*$)");
    QString query;
    bool found = false;
    for (const QString &line : queries.split('\n'))
        if (const auto match = heading.match(line); match.hasMatch())
            found = match.captured(1).trimmed().compare(name, Qt::CaseInsensitive) == 0;
        else if (found)
            query += line + '\n';
    return query.trimmed();
}

class ReportPluginServer : public ServerOf<IReportPlugin> {
public:
    using ServerOf::ServerOf;

    Recordset GetReports(const Ticket &ticket) override
    {
        Call call(store, ticket, miReport);
        return Alphabetical(store.Read("SELECT PluginReportID, Name, Description FROM PluginReport"), "Name");
    }
    Recordset GetReport(const Ticket &ticket, const QString &pluginReport) override
    {
        Call call(store, ticket, miReport);
        return store.Read("SELECT PluginReportID, Name, RunParam, DLL FROM PluginReport WHERE PluginReportID = ?", {pluginReport.toUpper()});
    }

    // The queries come from makers of reports. Each is a single SELECT in a call that cannot write, with the rights of the session.
    Recordset ExecuteQuery(const Ticket &ticket, const QString &pluginReport, const QString &query, const QString &parameters) override
    {
        Call call(store, ticket, miReport);
        const QString text = FindQuery(store.Value("SELECT ExecSQL FROM PluginReport WHERE PluginReportID = ?", {pluginReport.toUpper()}).toString(), query);
        if (text.isEmpty())
            throw ServerError(erNoAccessToReport);
        QHash<QString, QString> given;
        for (const QString &line : parameters.split('\n'))
            given[line.section('=', 0, 0).trimmed().toLower()] = line.section('=', 1).trimmed();

        // A colon behind a word gives a computed field its type.
        static const QRegularExpression parts(R"('[^']*'|(?<![\w:]):(\w+)|;)");
        QString select;
        SqlValues values;
        qsizetype end = 0;
        for (auto part = parts.globalMatch(text); part.hasNext();) {
            const auto match = part.next();
            if (match.captured() == ";")
                throw ServerError(erNoAccessToReport);
            if (!match.hasCaptured(1))
                continue;
            select += text.mid(end, match.capturedStart() - end) + '?';
            end = match.capturedEnd();
            const QString name = match.captured(1).toLower();
            if (name == "unitid")
                values << call.unit;
            else if (name == "userid")
                values << call.user;
            else if (const QString value = given.value(name); !value.isEmpty())
                values << value;
            else
                throw ServerError(erNotEnoughParameters);
        }
        return store.ReadLimited(select + text.mid(end) + Store::allRows, values);      // statistics are about everybody
    }

    Recordset GetTestPatients(const Ticket &ticket) override
    {
        Call call(store, ticket, miReport);
        return store.Read(QString("SELECT p.PatientID, p.Name, p.Sex, p.CodeNumberType, p.CodeNumber, p.BirthDate FROM TestPatient t "
                                  "JOIN Patient p ON p.PatientID = t.PatientID") + Store::allRows);
    }
    int AddTestPatient(const Ticket &ticket, PatientID patient) override
    {
        return ChangeTestPatients(ticket, "INSERT INTO TestPatient (PatientID) VALUES (?) ON CONFLICT DO NOTHING", patient);
    }
    int DeleteTestPatient(const Ticket &ticket, PatientID patient) override
    {
        return ChangeTestPatients(ticket, "DELETE FROM TestPatient WHERE PatientID = ?", patient);
    }
    void SaveCustomSetting(const Ticket &ticket, const QString &pluginReport, const QVariant &setting) override
    {
        Call call(store, ticket, miReport, Call::Write);
        if (!store.Run("UPDATE PluginReport SET CustomSettings = ? WHERE PluginReportID = ?", {setting.toString(), pluginReport.toUpper()}))
            throw ServerError(erNoAccessToReport);
        call.Commit();
    }

private:
    int ChangeTestPatients(const Ticket &ticket, const char *statement, PatientID patient)
    {
        Call call(store, ticket, miReport, Call::Write);
        call.NeedAdminLevel(adLocal);
        const int count = store.Run(statement, {patient});
        call.Commit();
        return count;
    }
};
}

void AddReportPlugins(Server &server)
{
    server.Add(tables).Provide<CoReportPlugin, IReportPlugin, ReportPluginServer>();
}
