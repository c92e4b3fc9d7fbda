#include "core/facade/draw.h"
#include "core/base/moduleid.h"
#include "server/server.h"

namespace {
constexpr TableColumn symbolColumn = CarriedPicture(OrNull(Int("SymbolID")), "DrawSymbol"), sortOrder = Key(Int("SortOrder"), 0);
constexpr TableColumn imageKey = Key(Ref(Int("ImageID"), "DrawImage"), 0), templateKey = Key(Ref(Int("TemplateID"), "DrawTemplate"), 0);
constexpr Table tables[] = {
    // Drawings hold only the number of an image: when it gets another picture, zrk-load gives the former one a number of its own.
    {"DrawImage", {Key(Int("ImageID")), Text("Name", 50), Blob("Image"), Int("ImageType"), Memo("ImageData"), Memo("Description")}},
    {"JournalTypeDrawImage", {Key(Ref(Int("JournalTypeID"), "JournalType"), 0), imageKey, Int("SortOrder")}},
    {"DrawSymbol", {Key(Int("SymbolID")), Text("Name", 50), Int("SymbolType"), Bool("Active"), Blob("Symbol"), Memo("Description")}},
    {"DrawTemplate", {Key(Int("TemplateID")), Ref(Int("JournalTypeID"), "JournalType"), Text("Name", 100), Memo("Comment"), Int("CreatedBy"), Day("Created")}},
    {"DrawTemplateImage", {templateKey, imageKey, Blob("ThumbNail")}},
    {"DrawTemplateItem", {templateKey, imageKey, sortOrder, Memo("ItemXML"), symbolColumn}},
};

// Throws unless every item of the drawing or template with these keys stands on one of its images.
void NeedImages(Store &store, const QString &images, const QString &items, const QStringList &keys, const SqlValues &values)
{
    const auto of = [&](const QString &alias) { return alias + '.' + keys.join(" = ? AND " + alias + '.') + " = ?"; };
    if (!store.Value("SELECT 1 FROM " + images + " i WHERE " + of("i"), values).isValid())
        throw ServerError(erNoBackgroundImage);
    if (store.Value("SELECT 1 FROM " + images + " i WHERE " + of("i") + " AND i.ImageID NOT IN (SELECT d.ImageID FROM DrawImage d) UNION ALL "
                    "SELECT 1 FROM " + items + " t WHERE " + of("t") + " AND t.ImageID NOT IN (SELECT i.ImageID FROM " + images + " i WHERE " + of("i") + ")",
                    values + values + values).isValid())
        throw ServerError(erDrawImageRequired);
}

void CheckDrawing(Call &call, DataRowID id, int version)
{
    NeedImages(call.store, "DrawingImage", "DrawingItem", {"DataRowID", "Version"}, {id, version});
}

void NeedNoDocuments(Call &call, DataRowID id)
{
    if (call.store.Value("SELECT 1 FROM Document c JOIN DataRow r ON r.DataRowID = c.DataRowID AND r.LastVersion = c.Version "
                         "WHERE c.ParentDataRowID = ? AND r.Deleted = 0", {id}).isValid())
        throw ServerError(erHasLinkedDocuments);
}

constexpr TableColumn drawingColumns[] = {Text("Name", 100), Memo("Comment")};
constexpr TableColumn imageColumns[] = {Blob("ThumbNail")};
constexpr TableColumn itemColumns[] = {sortOrder, Memo("ItemXML"), Memo("DisplayStr"), Memo("Comment"), symbolColumn};
constexpr ChildTable below[] = {{.name = "DrawingImage", .key = "ImageID", .columns = imageColumns, .firstID = 0, .keyPicture = "DrawImage"},
                                {.name = "DrawingItem", .key = "ImageID", .columns = itemColumns, .firstID = 0, .keyPicture = "DrawImage"}};
constexpr RecordClass drawing{.number = rcDrawing, .table = "Drawing", .columns = drawingColumns, .children = below,
                              .mayDelete = NeedNoDocuments, .maySave = CheckDrawing};

const QString symbols = "SELECT SymbolID, SymbolType, Name, Active, Symbol, Description FROM DrawSymbol ";

class DrawServer : public ServerOf<IDraw> {
public:
    using ServerOf::ServerOf;

    Sets NewDrawing(const Ticket &ticket) override { return GetDrawing(ticket, {}); }
    Sets GetDrawing(const Ticket &ticket, DataRowID row) override { return GetDrawingVersion(ticket, row, -1); }
    Sets GetDrawingVersion(const Ticket &ticket, DataRowID row, int version) override { return Read(ticket, row, version, ", i.ThumbNail", "t.*"); }
    Sets GetDrawingContents(const Ticket &ticket, DataRowID row) override
    {
        return Read(ticket, row, -1, "", "t.DataRowID, t.ImageID, t.Version, t.DisplayStr, t.Comment");
    }
    Recordset GetDrawings(const Ticket &ticket, PatientID patient, CaseBookID caseBook) override
    {
        Call call(store, ticket, miDraw);
        return DataRows(call).List(drawing, patient, caseBook);
    }
    Recordset GetDrawingPreview(const Ticket &ticket, DataRowID row) override
    {
        Call call(store, ticket, miDraw);
        Recordset rows = DataRows(call).Get(drawing, row, {.fields = "di.ImageID, dm.Name AS ImageName, di.ThumbNail",
                                                           .joins = "JOIN DrawingImage di ON di.DataRowID = c.DataRowID AND di.Version = c.Version "
                                                                    "JOIN DrawImage dm ON dm.ImageID = di.ImageID"});
        rows.SetSort("ImageID");
        return rows;
    }
    DataRowID SaveDrawing(const Ticket &ticket, const Recordset &row, const Recordset &images, const Recordset &items) override
    {
        return SaveRecords(store, ticket, drawing, row, {images, items});
    }
    void SignDrawing(const Ticket &ticket, DataRowID row, int version) override { SignRecord(store, ticket, drawing, row, version); }

    Recordset GetImages(const Ticket &ticket, CaseBookID caseBook) override
    {
        Call call(store, ticket, miDraw);
        call.NeedRead(caseBook);
        return store.Read("SELECT d.ImageID, d.Name FROM JournalTypeDrawImage j JOIN DrawImage d ON d.ImageID = j.ImageID WHERE j.JournalTypeID = ? "
                          "ORDER BY j.SortOrder, d.ImageID", {caseBook});
    }
    Recordset GetImage(const Ticket &ticket, int image) override
    {
        Call call(store, ticket, miDraw);
        return store.Read("SELECT ImageID, Name, Image, ImageType, ImageData FROM DrawImage WHERE ImageID = ?", {image});
    }
    Recordset GetSymbols(const Ticket &ticket) override
    {
        Call call(store, ticket, miDraw);
        return store.Read(symbols + "ORDER BY SymbolID");
    }
    Recordset GetSymbol(const Ticket &ticket, int symbol) override
    {
        Call call(store, ticket, miDraw);
        return store.Read(symbols + "WHERE SymbolID = ?", {symbol});
    }

    Recordset GetTemplates(const Ticket &ticket, CaseBookID caseBook) override
    {
        Call call(store, ticket, miDraw);
        call.NeedRead(caseBook);
        return Alphabetical(store.Read("SELECT TemplateID, Name, Comment, CreatedBy, Created FROM DrawTemplate WHERE JournalTypeID = ?", {caseBook}), "Name");
    }
    Sets NewTemplate(const Ticket &ticket) override { return GetTemplate(ticket, 0); }
    Sets GetTemplate(const Ticket &ticket, int id) override
    {
        Call call(store, ticket, miDraw);
        return {Template(call, id), store.Read("SELECT i.* FROM DrawTemplateImage i WHERE i.TemplateID = ? ORDER BY i.ImageID", {id}),
                store.Read("SELECT t.* FROM DrawTemplateItem t WHERE t.TemplateID = ? ORDER BY t.ImageID, t.SortOrder", {id})};
    }
    int SaveTemplate(const Ticket &ticket, const Recordset &head, const Recordset &images, const Recordset &items) override
    {
        Call call(store, ticket, miDraw, Call::Write);
        call.NeedAdminLevel(adLocal);
        const auto caseBook = head.Get<CaseBookID>("JournalTypeID");
        call.NeedRead(caseBook);
        const int id = store.NextID("TemplateID");
        store.Insert("DrawTemplate", {{"TemplateID", id}, {"JournalTypeID", caseBook}, {"Name", head.Text("Name")},
                                      {"Comment", head.IsNull("Comment") ? SqlValue(nullptr) : SqlValue(head.Text("Comment"))},
                                      {"CreatedBy", call.userData}, {"Created", SqlValue::Of(Day("Created"), QVariant::fromValue(call.now.Day()))}});
        store.Apply("DrawTemplateImage", images, {{"TemplateID", id}});
        store.Apply("DrawTemplateItem", items, {{"TemplateID", id}});
        NeedImages(store, "DrawTemplateImage", "DrawTemplateItem", {"TemplateID"}, {id});
        call.Commit();
        return id;
    }
    void RenameTemplate(const Ticket &ticket, int id, const QString &name, const QString &comment) override
    {
        Call call(store, ticket, miDraw, Call::Write);
        call.NeedAdminLevel(adLocal);
        if (Template(call, id).IsEmpty())
            throw ServerError(erNoRecordAffected, "DrawTemplate");
        store.Run("UPDATE DrawTemplate SET Name = ?, Comment = ? WHERE TemplateID = ?", {name, comment, id});
        call.Commit();
    }
    void DeleteTemplate(const Ticket &ticket, int id) override
    {
        Call call(store, ticket, miDraw, Call::Write);
        call.NeedAdminLevel(adLocal);
        Template(call, id);
        for (const char *const table : {"DrawTemplateItem", "DrawTemplateImage", "DrawTemplate"})
            store.Run(QString("DELETE FROM %1 WHERE TemplateID = ?").arg(table), {id});
        call.Commit();
    }

private:
    Sets Read(const Ticket &ticket, DataRowID row, int version, const QString &imageFields, const QString &itemFields)
    {
        Call call(store, ticket, miDraw);
        const Recordset head = DataRows(call).GetVersion(drawing, row, version);
        const SqlValues key{head.Int("DataRowID"), head.Int("Version")};
        return {head,
                store.Read("SELECT i.DataRowID, i.Version, i.ImageID, d.Name AS ImageName" + imageFields + " FROM DrawingImage i "
                           "JOIN DrawImage d ON d.ImageID = i.ImageID WHERE i.DataRowID = ? AND i.Version = ? ORDER BY i.ImageID", key),
                store.Read("SELECT " + itemFields + " FROM DrawingItem t WHERE t.DataRowID = ? AND t.Version = ? ORDER BY t.ImageID, t.SortOrder", key)};
    }
    // The template; throws unless the unit may read its casebook type.
    Recordset Template(Call &call, int id)
    {
        const Recordset head = store.Read("SELECT t.* FROM DrawTemplate t WHERE t.TemplateID = ?", {id});
        if (!head.IsEmpty())
            call.NeedRead(head.Get<CaseBookID>("JournalTypeID"));
        return head;
    }
};
}

void AddDraw(Server &server)
{
    server.Add(tables).Add(drawing).Provide<CoDraw, IDraw, DrawServer>();
}
