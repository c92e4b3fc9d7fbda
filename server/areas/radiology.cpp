#include "server/areas/radiology.h"
#include "server/areas/lab.h"
#include "server/areas/warnings.h"
#include "server/server.h"

namespace {
constexpr int radiologyUsage = 5;

constexpr Table tables[] = {
    {"RadiologyCatalogue", {Key(Int("CatID")), Ref(Int("AddressID"), "Address"), Text("Name", 50), Bool("Active"), Bool("ReadOnlyItems")}, {"AddressID"}},
    {"RadiologyItem",
     {Key(Int("ItemID")), Ref(Int("CatID"), "RadiologyCatalogue"), OrNull(Int("ParentItemID")), Bool("Folder"), Text("Name", 100), Text("Code", 20),
      OrNull(Money("Price")), Text("Location", 1), Memo("Description"), Text("InfoURL", 250), Bool("RequiredLocation"), Bool("RequiredCreatinin"),
      Bool("RequiredLengthWeight"), Int("MaxCreatininAge")},
     {"CatID"}},
};

// The newest record of growth that has this column: many have only the length, or only the weight.
Recordset LatestMeasure(Call &call, PatientID patient, CaseBookID caseBook, DateTime from, const QString &column)
{
    SqlValues values{patient, from};
    const QString visible = DataRows(call).Visible(caseBook, values);
    return call.store.Read("SELECT c." + column + " AS Value, v.DataDate AS ItemDate FROM DataRow r "
                           "JOIN DataRowVersion v ON v.DataRowID = r.DataRowID AND v.Version = r.LastVersion "
                           "JOIN Growth c ON c.DataRowID = v.DataRowID AND c.Version = v.Version "
                           "WHERE r.PatientID = ? AND v.DataDate >= ? AND r.Deleted = 0 AND c." + column + " > 0 AND " + visible
                           + " ORDER BY " + fields::newestFirst + " LIMIT 1", values);
}
}

Recordset RadiologyAddresses(Store &store)
{
    return store.Read("SELECT a.AddressID FROM AddressUsage u JOIN Address a ON a.AddressID = u.AddressID WHERE u.AddressUsageID = ? AND a.Active = 1 "
                      "ORDER BY a.AddressID", {radiologyUsage});
}

Recordset RadiologyCatalogues(Store &store, AddressID address)
{
    return store.Read("SELECT CatID, Name, ReadOnlyItems FROM RadiologyCatalogue WHERE AddressID = ? AND Active = 1 ORDER BY CatID", {address});
}

Recordset RadiologyItems(Store &store, int catalogue)
{
    return store.Read("SELECT ItemID, ParentItemID, Folder, Name, Code, Price, Location, Description, InfoURL, RequiredLocation, RequiredCreatinin, "
                      "RequiredLengthWeight, MaxCreatininAge FROM RadiologyItem WHERE CatID = ? ORDER BY ItemID", {catalogue});
}

Recordset LatestPatientValue(Call &call, PatientID patient, CaseBookID caseBook, DateTime from, IDocument::PatientValue kind)
{
    if (kind == IDocument::pvPregnancy)
        return CurrentAttentions(call, patient, caseBook, "P");
    if (kind != IDocument::pvCreatinine)
        return LatestMeasure(call, patient, caseBook, from, kind == IDocument::pvLength ? "Length" : "Weight");
    QStringList analyses;
    for (const QString &name : SystemSetting(call.store, "Server").value("CreatininAnalyses").split(';'))
        if (!name.trimmed().isEmpty())
            analyses << name.trimmed();
    return NewestLabValue(call, patient, caseBook, analyses, from);
}

void AddRadiology(Server &server)
{
    server.Add(tables);
}
