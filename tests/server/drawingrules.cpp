#include "core/facade/draw.h"
#include "core/facade/journalexport.h"
#include "tests/support/clinic/operations.h"
#include "tests/support/clinic/rows.h"
#include "tests/support/run/run.h"
#include "tests/support/sentcasebook.h"

namespace {
Operations Drawings()
{
    Operations all;
    all.Add<IDraw>(miDraw, &IDraw::NewDrawing, &IDraw::GetDrawing, &IDraw::GetDrawingVersion, &IDraw::GetDrawings, &IDraw::SaveDrawing, &IDraw::SignDrawing,
                   &IDraw::GetImages, &IDraw::GetSymbols, &IDraw::GetImage, &IDraw::GetTemplates, &IDraw::GetTemplate, &IDraw::NewTemplate,
                   &IDraw::DeleteTemplate,
                   &IDraw::SaveTemplate, &IDraw::GetDrawingPreview, &IDraw::GetSymbol, &IDraw::GetDrawingContents, &IDraw::RenameTemplate);
    return all;
}

// Two of Per Holm at the southern unit: one in a casebook type that the northern may not read, and a private one.
QList<DataRowID> HiddenDrawings(SampleClinic &clinic)
{
    const int closed = clinic.Value("SELECT MIN(JournalTypeID) FROM JournalType WHERE JournalTypeID > 1 AND JournalTypeID NOT IN "
                                    "(SELECT JournalTypeID FROM UnitJournalType WHERE UnitID = 3 AND AccessType > 0)").toInt();
    clinic.Run("UPDATE DataRow SET PatientID = 4711, UnitID = 4, OwnerID = 18, JournalTypeID = ? WHERE DataRowID = 2101", {closed});
    clinic.Run("UPDATE DataRow SET PatientID = 4711, UnitID = 4, OwnerID = 18, Private = 1 WHERE DataRowID = 2102");
    return {DataRowID(2101), DataRowID(2102)};
}
}

class TestDrawingRules : public QObject {
    Q_OBJECT

private slots:
    void operationsAreGuarded() { QCOMPARE(UnguardedOperations(Drawings), ""); }

    void hiddenDrawingsAreNotRead()
    {
        SampleClinic clinic;
        const auto server = CoDraw::CreateRemote("localhost");
        const Ticket anna = clinic.Login("anna");
        for (const DataRowID id : HiddenDrawings(clinic)) {
            QCOMPARE(ErrorOf([&] { server->GetDrawing(anna, id); }), erNoReadAccess);
            QCOMPARE(ErrorOf([&] { server->GetDrawingVersion(anna, id, 1); }), erNoReadAccess);
            QCOMPARE(ErrorOf([&] { server->GetDrawingPreview(anna, id); }), erNoReadAccess);
            QCOMPARE(ErrorOf([&] { server->GetDrawingContents(anna, id); }), erNoReadAccess);
            QCOMPARE(ErrorOf([&] { server->SignDrawing(anna, id, 1); }), erMayNotSign);
        }
        QVERIFY(server->GetDrawings(anna, PatientID(4711), CaseBookID(7)).IsEmpty());
    }

    void theSlowerWorkstationTakesNoObjectsAway()
    {
        SampleClinic clinic;
        const auto server = CoDraw::CreateRemote("localhost");
        const Ticket anna = clinic.Login("anna"), karin = clinic.Login("karin");
        IDraw::Sets first = server->GetDrawing(anna, DataRowID(2101)), second = server->GetDrawing(karin, DataRowID(2101));
        AddRow(first[2], {{"ImageID", 3}, {"SortOrder", 3}, {"ItemXML", "<DrawItem/>"}});
        second[2].Delete();
        server->SaveDrawing(anna, first[0], first[1], first[2]);
        QCOMPARE(ErrorOf([&] { server->SaveDrawing(karin, second[0], second[1], second[2]); }), erModifyNotLastVersion);
        QCOMPARE(server->GetDrawing(anna, DataRowID(2101))[2].RecordCount(), 8);
        QCOMPARE(server->GetDrawingVersion(anna, DataRowID(2101), 1)[2].RecordCount(), 7);
    }

    void itemsNeedTheirImages()
    {
        SampleClinic clinic;
        const auto server = CoDraw::CreateRemote("localhost");
        const Ticket anna = clinic.Login("anna"), nils = clinic.Login("nils");
        const auto save = [&](const Ticket &ticket, bool asTemplate, int image, int itemsImage) {
            auto [head, images, items] = asTemplate ? server->NewTemplate(ticket) : server->NewDrawing(ticket);
            AddRow(head, asTemplate ? QVariantMap{{"JournalTypeID", 7}, {"Name", "Ny"}, {"CreatedBy", 100012}}
                   : QVariantMap{{"JournalTypeID", 7}, {"PatientID", 516}, {"UnitID", 3}});
            if (image)
                AddRow(images, {{"ImageID", image}});
            if (itemsImage)
                AddRow(items, {{"ImageID", itemsImage}, {"SortOrder", 0}, {"ItemXML", "<DrawItem/>"}});
            return ErrorOf([&] { asTemplate ? void(server->SaveTemplate(ticket, head, images, items)) : void(server->SaveDrawing(ticket, head, images, items)); });
        };
        for (const bool asTemplate : {false, true}) {
            QCOMPARE(save(nils, asTemplate, 0, 0), erNoBackgroundImage);
            QCOMPARE(save(nils, asTemplate, 1, 2), erDrawImageRequired);
            QCOMPARE(save(nils, asTemplate, 1, 1), -1);
        }
        QCOMPARE(save(anna, false, 99, 0), erDrawImageRequired);
        QCOMPARE(clinic.Value("SELECT SUM(CreatedBy) FROM DrawTemplate WHERE Name = 'Ny'").toInt(), 100016);
        QCOMPARE(save(anna, true, 1, 1), erAdminRightsRequired);
        QCOMPARE(ErrorOf([&] { server->RenameTemplate(anna, 1, "Min", {}); }), erAdminRightsRequired);
        QCOMPARE(ErrorOf([&] { server->DeleteTemplate(anna, 1); }), erAdminRightsRequired);
    }

    void aCopyOfTheCaseBookBringsItsOwnPictures()
    {
        const auto pictures = [](const Ticket &ticket, DataRowID id) {
            const auto server = CoDraw::CreateRemote("localhost");
            QStringList all;
            for (Recordset items = server->GetDrawing(ticket, id)[2]; !items.Eof(); items.Next()) {
                const Recordset image = server->GetImage(ticket, items.Int("ImageID"));
                all << items.Text("SortOrder") + items.Text("ItemXML") + items.Text("Comment") + image.Text("Name")
                    + image.Text("ImageType") + image.Text("ImageData")
                           + image.Bytes("Image").toHex() + server->GetSymbol(ticket, items.Int("SymbolID")).Bytes("Symbol").toHex();
            }
            all.sort();
            return all;
        };
        QString copy;
        QStringList sent;
        {
            SampleClinic here;
            const Ticket anna = here.Login("anna");
            sent = pictures(anna, DataRowID(2101));
            copy = SentCaseBook(here,
                                CoJournalExport::CreateRemote("localhost")->SendCaseBook(anna, CaseBookID(7), PatientID(516), "<i>17</i>",
                                                                                         AddressID(5), -1, UnitID(3), {}));
        }
        SampleClinic there;
        const Ticket anna = there.Login("anna");
        there.Run("UPDATE DrawImage SET Image = ?, Name = 'Fot'", {QByteArray("another")});
        there.Run("UPDATE DrawSymbol SET Symbol = ?", {QByteArray("another")});
        CoJournalExport::CreateRemote("localhost")->ImportCasebook(anna, copy, UnitID(3), CaseBookID(9), PatientID(516), "City Clinic");
        QCOMPARE(sent.size(), 7);
        QVERIFY(pictures(anna, DataRowID(there.Value("SELECT MAX(DataRowID) FROM Drawing WHERE Name = 'Rygg och arm'").toInt())) == sent);
        QCOMPARE(CoDraw::CreateRemote("localhost")->GetImages(anna, CaseBookID(7)).RecordCount(), 3);
    }
};

TEST_CLASS(TestDrawingRules)
#include "drawingrules.moc"
