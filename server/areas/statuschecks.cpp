#include "core/base/moduleid.h"
#include "core/facade/nutrition.h"
#include "core/facade/statuscheck.h"
#include "server/people.h"
#include "server/server.h"

namespace {
constexpr Table tables[] = {
    {"JournalTypeStatusTemplate", {Key(Ref(Int("JournalTypeID"), "JournalType")), Key(Ref(Int("TermID"), "Term")), Int("SortOrder")}},
    {"StatusTemplateItem",
     {Key(Ref(Int("TemplateID"), "Term")), Key(Int("SortOrder"), 0), Ref(Int("TermID"), "Term"), Ref(OrNull(Int("DefaultValue")), "Term"),
      Ref(OrNull(Int("RemarkValue")), "Term")}},
};

// An imported status check may have a template that is missing here; then the record has only its name.
void NeedTemplate(Call &call, DataRowID id, int version)
{
    if (version == 1 && !call.store.Value("SELECT 1 FROM StatusCheck WHERE DataRowID = ? AND Version = 1 AND (SectionID > 0 "
                                          "OR SectionName <> '')", {id}).toInt())
        throw ServerError(erTermMissing);
}

constexpr TableColumn checkColumns[] = {Ref(OrNull(Int("SectionID")), "Term"), Text("SectionName", 100), Memo("Comment")};
constexpr TableColumn itemColumns[] = {Ref(OrNull(Int("ItemID")), "Term"), Text("ItemName", 100), Text("ItemValue", 250), Memo("Comment"), Bool("Remark")};
constexpr ChildTable items[] = {{"StatusCheckItem", "SortOrder", itemColumns, 0}};
constexpr RecordClass statusCheck{.number = rcStatusCheck, .table = "StatusCheck", .columns = checkColumns, .children = items, .maySave = NeedTemplate};

constexpr TableColumn nutritionColumns[] = {Day("FromDate"), Day("ToDate"), Text("Occasion", 3), Bool("BreastMilk"),
                                            Bool("MothersMilkSubstitute"), Bool("NormalDiet"),
                                            Bool("SpecialDiet"), Bool("ADVitamines"), Bool("Other"), Text("OtherText", 100), Memo("Comment")};
constexpr RecordClass nutrition{.number = rcNutrition, .table = "Nutrition", .classID = "{13C34F45-385A-40A1-9A14-F1762C2499D4}", .columns = nutritionColumns};

class StatusCheckServer : public ServerOf<IStatusCheck> {
public:
    using ServerOf::ServerOf;

    Recordset GetTemplates(const Ticket &ticket, CaseBookID caseBook) override
    {
        Call call(store, ticket, miStatus);
        return store.Read("SELECT t.TermID, t.TermName FROM JournalTypeStatusTemplate j JOIN Term t ON t.TermID = j.TermID WHERE j.JournalTypeID = ? "
                          "ORDER BY j.SortOrder, t.TermID", {caseBook});
    }
    Recordset GetTemplateItems(const Ticket &ticket, TermID form) override
    {
        Call call(store, ticket, miStatus);
        return store.Read("SELECT t.TermID, t.TermName, i.SortOrder, i.DefaultValue, i.RemarkValue FROM StatusTemplateItem i JOIN Term t ON t.TermID = i.TermID "
                          "WHERE i.TemplateID = ? ORDER BY i.SortOrder", {form});
    }
    Recordset GetCaseBookTypes(const Ticket &ticket, UnitID unit) override
    {
        Call call(store, ticket, miStatus);
        call.NeedUnit(unit);
        return ReadableJournalTypes(store, unit);
    }

    Check NewStatusCheck(const Ticket &ticket) override { return GetStatusCheck(ticket, {}); }
    Check GetStatusCheck(const Ticket &ticket, DataRowID row) override { return GetStatusCheckVersion(ticket, row, -1); }
    Check GetStatusCheckVersion(const Ticket &ticket, DataRowID row, int version) override
    {
        return ReadRecord<Check>(store, ticket, statusCheck, row, version);
    }
    Recordset GetStatusChecks(const Ticket &ticket, PatientID patient, CaseBookID caseBook) override
    {
        Call call(store, ticket, miStatus);
        return DataRows(call).List(statusCheck, patient, caseBook, {.fields = "c.Comment AS SectionComment"});
    }
    Recordset GetPatientItemValues(const Ticket &ticket, PatientID patient, CaseBookID caseBook) override
    {
        Call call(store, ticket, miStatus);
        return DataRows(call).List(statusCheck, patient, caseBook,
            {.fields = "c.Comment AS SectionComment, i.ItemID, i.ItemName, i.ItemValue, i.SortOrder, i.Remark, i.Comment AS ItemComment",
             .joins = "JOIN StatusCheckItem i ON i.DataRowID = c.DataRowID AND i.Version = c.Version", .order = fields::oldestFirst + ", i.SortOrder"});
    }

    DataRowID SaveStatusCheck(const Ticket &ticket, const Recordset &check, const Recordset &values) override
    {
        DataRows::RefuseMultiple(check, erMultipleStatusChecks);
        return SaveRecords(store, ticket, statusCheck, check, {values});
    }
    void SignStatusCheck(const Ticket &ticket, DataRowID row, int version) override { SignRecord(store, ticket, statusCheck, row, version); }
};

class NutritionServer : public ServerOf<INutrition> {
public:
    using ServerOf::ServerOf;

    Recordset GetPatientNutrition(const Ticket &ticket, PatientID patient, CaseBookID caseBook) override
    {
        Call call(store, ticket, miNutrition);
        return DataRows(call).List(nutrition, patient, caseBook);
    }
};
}

void AddStatusChecks(Server &server)
{
    server.Add(tables).Add(statusCheck).Provide<CoStatusCheck, IStatusCheck, StatusCheckServer>();
}

void AddNutrition(Server &server)
{
    server.Add(nutrition).Provide<CoNutrition, INutrition, NutritionServer>();
}
