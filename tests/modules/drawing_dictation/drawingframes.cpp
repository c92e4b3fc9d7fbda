#include "controls/imagefile.h"
#include "controls/richtext/richpreview.h"
#include "core/facade/draw.h"
#include "modules/drawing_dictation/drawing/draw_overview.h"
#include "modules/drawing_dictation/drawing/draw_settings.h"
#include "modules/drawing_dictation/drawing/draw_view.h"
#include "modules/record/previews.h"
#include "tests/modules/planner/chooseversion.h"
#include "tests/support/drawdesk.h"
#include "tests/support/print/testprinter.h"
#include "tests/support/run/answers.h"
#include "tests/support/run/run.h"
#include "tests/support/run/questions.h"

namespace {
const QString overviewCommand = "miDraw;mcOverView;-1:", viewCommand = "miDraw;mcView;vsView:2101:";

QStringList Lines(const TZVTreeList &list)
{
    QStringList lines;
    for (int i = 0; i < list.GetRowCount(); ++i) {
        const TZVTreeListRow &row = *list.GetRow(i);
        lines << (row.GetLevel() == 1 ? row.GetText(0) : (row.GetText(1) + ' ' + row.GetText(2)).trimmed());
    }
    return lines;
}

void Choose(QWidget &editor, const char *shape)
{
    editor.findChild<QAction *>(shape)->trigger();
}

void ShowTab(QWidget &frame, const char *tabs, int index)
{
    frame.findChild<QTabWidget *>(tabs)->setCurrentIndex(index);
}

// What a version has stored below it, but for thumbnails.
QStringList StoredItems(int id, int version, int image)
{
    QStringList rows;
    for (Recordset items = Ask(&IDraw::GetDrawingVersion, DataRowID(id), version)[2]; !items.Eof(); items.Next())
        if (items.Int("ImageID") == image)
            rows << QStringList{items.Text("SortOrder"), items.Text("ItemXML"), items.Text("DisplayStr"), items.Text("Comment"),
                                items.Text("SymbolID")}.join('|');
    return rows;
}
}

class TestDrawingFrames : public QObject {
    Q_OBJECT

private slots:
    void aDrawingIsMadeAndChanged()
    {
        DrawDesk desk;
        auto *const overview = desk.Open<TfrmDrawOverView>(overviewCommand);
        TfrmDrawEdit *editor = desk.New();
        QCOMPARE(editor->focusWidget()->objectName(), "cxTextDrawName");
        QVERIFY(Type(*editor, "cxTextDrawName", "Knä"));
        QVERIFY(!Trigger(*editor, "btnSave") && !editor->Save() && !Trigger(*editor, "btnAdd"));
        editor->findChild<QListWidget *>("lstImages")->setCurrentRow(0);
        QVERIFY(Trigger(*editor, "btnAdd"));
        Choose(*editor, "penarrow");
        QVERIFY(Type(*editor, "cxColor", "Red") && Type(*editor, "cxComboPenSize", "24 px"));
        Stroke(*editor->Canvas(), {{20, 560}, {250, 560}});
        QVERIFY(editor->Save() && editor->Save());          // as when the casebook closes, and then does not
        QCOMPARE(desk.clinic.Value("SELECT COUNT(DISTINCT DataRowID) FROM Drawing WHERE Name = 'Knä'").toInt(), 1);
        editor->CloseFrame();
        QTRY_COMPARE(Lines(*overview->TreeList).mid(0, 3), QStringList({"Knä", "Kropp framifrån", "Rygg och arm"}));
        const DataRowID id(desk.NewestID());
        const QColor arrow = ThumbnailOf(Ask(&IDraw::GetDrawingPreview, id)).pixelColor(22, 63);
        QVERIFY(arrow.red() > 180 && arrow.green() < 110);
        const std::unique_ptr<TfrmPreViewRich> preview(PreviewOf(overview->GetDataModule(), id));
        QVERIFY(preview && preview->RichView1->toPlainText().contains("Kropp framifrån"));

        editor = desk.Edit(id.value);
        QCOMPARE(editor->findChild<QComboBox *>("cxColor")->currentText(), "Red");      // remembered
        QVERIFY(!Trigger(*editor, "btnProperties") && Trigger(*editor, "ButtonToolArea"));
        Stroke(*editor->Canvas(), {{240, 540}, {280, 540}, {260, 600}});
        AnswerDialog([](QWidget &dialog) {
            QCOMPARE(dialog.windowTitle(), "Properties of Area");
            Trigger(dialog, "cxCheckPainMax");
            dialog.findChild<QSlider *>("cxTrackBar2")->setValue(7);
            Type(dialog, "cxComboPainType", "Burning");
            Trigger(dialog, "btnOK");
        });
        QVERIFY(Trigger(*editor, "btnProperties"));
        QTest::keyClick(editor->findChild<QComboBox *>("cxFontName"), Qt::Key_Delete);  // not meant for the object
        QVERIFY(Trigger(*editor, "btnSave"));
        QTRY_COMPARE(Lines(*overview->TreeList).value(2), "Area VAS1: -1, VAS2: 7, Burning");
    }

    void whatCannotBeShownIsKept()
    {
        DrawDesk desk;
        desk.clinic.Run("UPDATE DrawImage SET Image = ? WHERE ImageID = 2", {QByteArray("torn")});
        desk.clinic.Run("UPDATE DrawingItem SET ItemXML = '<DrawItem' WHERE DataRowID = 2101 AND ImageID = 3 AND SortOrder = 0");
        desk.clinic.Run("UPDATE DrawingItem SET ItemXML = '<DrawItem ItemType=\"9\"/>' WHERE DataRowID = 2101 AND ImageID = 3 AND SortOrder = 2");
        Answers answers;
        TfrmDrawEdit *const editor = desk.Edit(2101);
        QCOMPARE(answers.texts.size(), 2);
        QCOMPARE(answers.texts[0], "ERROR: could not load image");
        QVERIFY(Trigger(*editor, "ButtonToolPen"));
        Stroke(*editor->Canvas(), {{10, 10}, {50, 50}});
        desk.clinic.Run("UPDATE DataRow SET Deleted = 1 WHERE DataRowID = 2101");
        QVERIFY(ErrorOf([&] { editor->Save(); }) > 0);
        desk.clinic.Run("UPDATE DataRow SET Deleted = 0 WHERE DataRowID = 2101");
        QVERIFY(Trigger(*editor, "btnSave"));
        QCOMPARE(StoredItems(2101, 2, 2), StoredItems(2101, 1, 2));
        const QStringList before = StoredItems(2101, 1, 3), after = StoredItems(2101, 2, 3);
        QVERIFY(after.size() == 4 && after[0] == before[0] && after[2] == before[2]);

        auto *const view = desk.Open<TfrmDrawView>(viewCommand);
        QCOMPARE(answers.texts.value(2), "Error loading image: could not load image");
        emit view->findChild<TRichView *>()->Jump(2, {});
        QCOMPARE(view->Canvas()->imageName, "Underarm");
    }

    void aTypedCommentIsAskedForAlsoWithoutAnImage()
    {
        DrawDesk desk;
        desk.clinic.Run("DELETE FROM DrawingItem WHERE DataRowID = 2102");
        for (const bool typed : {false, true}) {
            TfrmDrawEdit *const editor = desk.Edit(2102);
            auto *const tabs = editor->findChild<QTabWidget *>("cxPageContainer");
            tabs->setCurrentIndex(0);
            if (typed)
                QVERIFY(Type(*editor, "cxMemoDrawComment", "Bättre"));
            tabs->setCurrentIndex(1);
            QVERIFY(Trigger(*editor, "btnCloseImage"));
            QCOMPARE(editor->HasUnsavedChanges(), typed);
            QVERIFY(!editor->findChild<QAction *>("btnSave")->isEnabled());
            editor->DataSaved();
            editor->CloseFrame();
        }
    }

    void imagesComeAndGo()
    {
        DrawDesk desk;
        TfrmDrawEdit *const editor = desk.Edit(2101);
        {
            const Answers answers{mrNo, mrYes};
            const TFrameDrawImage *const drawn = editor->Canvas();
            QVERIFY(Trigger(*editor, "btnCloseImage"));
            QCOMPARE(editor->Canvas(), drawn);
            QVERIFY(Trigger(*editor, "btnCloseImage"));
        }
        AnswerDialog([](QWidget &dialog) {
            auto *const list = dialog.findChild<QListWidget *>("lstImages");
            QCOMPARE(list->count(), 2);
            list->setCurrentRow(0);
            Trigger(dialog, "btnOK");
        });
        QVERIFY(Trigger(*editor, "btnAddImage"));
        QCOMPARE(editor->Canvas()->imageID, 1);
        QVERIFY(Trigger(*editor, "btnSign"));
        QCOMPARE(desk.clinic.Value("SELECT SUM(ImageID) FROM DrawingImage WHERE DataRowID = 2101 AND Version = 2").toInt(), 1 + 2);
        QCOMPARE(desk.clinic.Value("SELECT FirstSignedVersion FROM DataRow WHERE DataRowID = 2101").toInt(), 2);
        QVERIFY(StoredItems(2101, 2, 3).isEmpty());
        QVERIFY(StoredItems(2101, 2, 2)[2].endsWith("Aching|Värst på morgonen|") && StoredItems(2101, 2, 2)[3].endsWith("|1"));
    }

    void needlesAreAddedFromTheLists()
    {
        DrawDesk desk;
        TfrmDrawEdit *const editor = desk.Edit(2101);
        TFrameDrawImage &arm = *editor->Canvas();
        ShowTab(*editor, "cxPageObjects", 2);
        QVERIFY(Trigger(*editor, "sbtnNeedle"));
        MouseOn(arm, QEvent::MouseMove, {520, 150});
        QCOMPARE(editor->findChild<QComboBox *>("ComboPoint")->currentText(), "4");
        QVERIFY(Type(*editor, "ComboPoint", "11") && !Trigger(*editor, "ButtonAddNeedle"));         // one sits there
        QVERIFY(Type(*editor, "ComboMeridian", "PC") && !Trigger(*editor, "ButtonAddNeedle"));
        QVERIFY(Type(*editor, "ComboPoint", "6") && Trigger(*editor, "ButtonAddNeedle"));
        MouseOn(arm, QEvent::MouseMove, {520, 150});
        QVERIFY(Type(*editor, "ComboNeedleArrowDirection", "Up") && Trigger(*editor, "ButtonUpdateNeedle"));
        QCOMPARE(dynamic_cast<TDrawNeedle &>(*arm.Current()).Label(), "PC 6");                      // not where the mouse has passed
        QVERIFY(Type(*editor, "ComboPoint", "7") && Trigger(*editor, "ButtonUpdateNeedle"));
        AnswerDialog([](QWidget &dialog) {
            QCOMPARE(dialog.windowTitle(), "Properties of Needle PC 7");
            Type(dialog, "ComboStimuli", "Electric");
            QTRY_VERIFY(dialog.findChild<QWidget *>("SpinHertzLow")->isVisible() && !dialog.findChild<QWidget *>("SpinManualCount")->isVisible());
            Trigger(dialog, "btnOK");
        });
        QVERIFY(Trigger(*editor, "btnProperties"));
        Stroke(arm, {{520, 150}});
        QCOMPARE(arm.Items()[3]->SaveToXML().displayStr, "Needle#DRAW#PC 7, Electric, 30 min.");
        QCOMPARE(arm.Items()[4]->SaveToXML().displayStr, "Needle#DRAW#LI 4, Manual, 30 min.");

        ShowTab(*editor, "cxPageContainer", 1);
        Stroke(*editor->Canvas(), {{20, 20}});
        QVERIFY(editor->findChild<QToolButton *>("ButtonToolSelect")->isChecked());
        QCOMPARE(editor->Canvas()->Items().size(), 4);
    }

    void aTypedDoseReplacesTheProposedOne()
    {
        DrawDesk desk;
        TfrmDrawEdit *const editor = desk.New("Underarm");
        ShowTab(*editor, "cxPageObjects", 1);
        QVERIFY(Trigger(*editor, "sbtnTens"));
        Stroke(*editor->Canvas(), {{100, 100}});
        AnswerDialog([](QWidget &dialog) {
            QTest::qWait(10);
            QTest::keyClicks(dialog.focusWidget(), "95");
            Trigger(dialog, "btnOK");
        });
        QVERIFY(Trigger(*editor, "btnProperties"));
        QCOMPARE(dynamic_cast<TDrawTens &>(*editor->Canvas()->Current()).frequency, 95);
    }

    void magnifierAndFiles()
    {
        DrawDesk desk;
        TfrmDrawEdit *const editor = desk.Edit(2102);
        QVERIFY(Trigger(*editor, "btnMagnify"));
        const QPointer magnifier = editor->findChild<TZVDrawMagnifier *>();
        const QRectF part = magnifier->ShownPart();
        QCOMPARE(part.size(), QSizeF(70, 70));
        magnifier->findChild<QAction *>("mnuSize280")->trigger();
        QTRY_COMPARE(magnifier->ShownPart(), part.adjusted(-35, -35, 35, 35));

        const QTemporaryDir folder;
        Answers answers;
        for (const char *const name : {"x.jpg", "x.png", "x.bmp", "x.tiff", "x.gif"}) {
            editor->SaveImageAs(folder.filePath(name));
            QFile file(folder.filePath(name));
            QVERIFY(file.open(QIODevice::ReadOnly));
            const ImageFile read = ReadImageFile(file.readAll());
            QVERIFY(QString(name).contains(read.Extension()));
            QVERIFY2(read.image.pixelColor(222, 187).green() < 130 && read.image.pixelColor(300, 300).green() > 200, name);
        }
        editor->SaveImageAs(folder.filePath("x.doc"));
        QCOMPARE(answers.texts, QStringList{"Unknown imageformat [doc]"});
        QVERIFY(!QFile::exists(folder.filePath("x.doc")));

        desk.Show(515);
        QVERIFY(!magnifier);
    }

    void templatesCarryTheirSymbols()
    {
        DrawDesk desk("nils");
        TfrmDrawEdit *editor = desk.New("Kropp framifrån");
        QVERIFY(Type(*editor, "cxComboSymbol", "Injektion") && Trigger(*editor, "ImageSymbol"));
        Stroke(*editor->Canvas(), {{250, 560}});
        QVERIFY(Type(*editor, "cxComboSymbol", "Ärr"));
        Answers answers{mrOk, mrOk, mrYes};
        AnswerDialog([](QWidget &dialog) {
            const auto close = qScopeGuard([&] { dialog.close(); });
            QVERIFY(Trigger(dialog, "btnAdd") && Type(dialog, "cxTextName", "Ryggstatus") && Trigger(dialog, "btnSave"));
            QVERIFY(Type(dialog, "cxTextName", "Knä") && Type(dialog, "cxMemoComment", "Båda knäna") && Trigger(dialog, "btnSave"));
            auto *const list = dialog.findChild<TZVTreeList *>();
            list->SetSelectedRow(list->FindRow(0, "Knä"));
            QVERIFY(Trigger(dialog, "btnRename") && Type(dialog, "cxTextName", "Knästatus") && Trigger(dialog, "btnSave"));
            list->SetSelectedRow(list->FindRow(0, "Ryggstatus"));
            QVERIFY(Trigger(dialog, "btnDelete"));
        });
        QVERIFY(Trigger(*editor, "btnTemplates"));
        QCOMPARE(answers.texts,
                 QStringList({"Template with that name already exists. Please enter a different name",
                              "Do you want to delete template Ryggstatus?"}));
        editor->CloseFrame();

        desk.session.adminLevel = 0;
        editor = desk.New();
        ShowTab(*editor, "cxPageSelectImages", 1);
        QVERIFY(Type(*editor, "cxTextDrawName", "Höger knä") && Trigger(*editor, "btnAdd") && !Trigger(*editor, "btnTemplates") && Trigger(*editor, "btnSave"));
        QCOMPARE(desk.clinic.Value("SELECT Name || ', ' || Comment FROM Drawing WHERE DataRowID = ?", {desk.NewestID()}).toString(), "Höger knä, Båda knäna");
        QVERIFY(StoredItems(desk.NewestID(), 1, 1).value(0).endsWith("|2"));
    }

    void versionsAreViewedAndPrinted()
    {
        DrawDesk desk;
        TfrmDrawEdit *const editor = desk.Edit(2101);
        ShowTab(*editor, "cxPageContainer", 0);
        QVERIFY(Type(*editor, "cxMemoDrawComment", "Bättre nu") && Trigger(*editor, "btnSave"));
        auto *const view = desk.Open<TfrmDrawView>(viewCommand);
        const auto *const summary = view->findChild<TRichView *>();
        QVERIFY(summary->toPlainText().contains("Bättre nu") && view->CanCopyLink() && !Trigger(*view, "btnMagnify"));
        TestPrinter printer;
        TestPrinter::Confirm();
        view->Print();
        for (const char *const text : {"Bättre nu", "LI 11, Manual, 20 min.", "VAS1: 3, VAS2: 6, Aching (Värst på morgonen)",
                                       "Ärr efter operation 2019", "80 Hz, 150 µs", "1 MHz, Pulsating"})
            QVERIFY2(printer.words.contains(text), text);

        ChooseVersion(*view, 1);
        QVERIFY(summary->toPlainText().contains("tennisarmbåge") && !view->CanCopyLink() && !Trigger(*view, "btnEdit"));
    }

    void aRowStandsForItsDrawing()
    {
        DrawDesk desk;
        auto *const overview = desk.Open<TfrmDrawOverView>(overviewCommand);
        TZVTreeList &list = *overview->TreeList;
        TestPrinter printer;
        TestPrinter::Confirm();
        overview->Print();
        QVERIFY(printer.words.contains("Aching (Värst på morgonen)") && printer.words.contains("Stabbing"));
        const auto tick = [&](std::initializer_list<const char *> names) {
            for (const char *const name : names)
                list.GetRow(list.FindRow(1, name))->SetChecked(true);
        };
        tick({"Rygg och arm", "Symbol", "Tens"});
        TestPrinter::Confirm();
        overview->Print();
        QVERIFY(printer.jobs == 2 && printer.words.contains("Rygg och arm") && !printer.words.contains("Stabbing"));

        const DataRowID letter = desk.clinic.Add(rcDocument, {{"ParentDataRowID", 2101}}, 516);
        Answers answers{mrOk, mrOk, mrOk};
        QVERIFY(Trigger(*overview, "btnDelete"));
        QCOMPARE(Questions(answers), QStringList({"Do you want to delete 3 registrations?", "Cannot delete documentet ,\r\nthere are linked documents."}));
        desk.clinic.Run("UPDATE DataRow SET Deleted = 1 WHERE DataRowID = ?", {letter});
        tick({"Rygg och arm", "Symbol", "Tens"});
        QVERIFY(Trigger(*overview, "btnDelete"));
        QCOMPARE(answers.texts.size(), 3);
        QCOMPARE(Lines(list), QStringList({"Axel", "Kropp framifrån", "Area VAS1: 2, VAS2: 8, Stabbing"}));
    }

    void settingsReachNewObjects()
    {
        DrawDesk desk;
        TZVDrawSettingsFrame page(nullptr);
        page.SetModuleID(miDraw);
        page.show();
        page.LoadSettings();
        QVERIFY(!page.IsModified() && !Type(page, "cxColorCombo", "Blue"));
        QVERIFY(Trigger(page, "RadioUseSettings") && Type(page, "cxColorCombo", "Blue"));
        page.findChild<QSpinBox *>("spExpand")->setValue(0);
        page.findChild<QDoubleSpinBox *>("SpinAcuCun")->setValue(1.5);
        page.SaveSettings();
        QCOMPARE(desk.Open<TfrmDrawOverView>(overviewCommand)->TreeList->GetRowCount(), 2);
        TfrmDrawEdit *const editor = desk.New("Underarm");
        ShowTab(*editor, "cxPageObjects", 2);
        QVERIFY(Trigger(*editor, "sbtnNeedle"));
        Stroke(*editor->Canvas(), {{520, 150}});
        const auto &needle = dynamic_cast<TDrawNeedle &>(*editor->Canvas()->Current());
        QVERIFY(needle.cun == 1.5 && needle.color == 0xFF0000FF);
        QVERIFY(Type(*editor, "cxColor", "Red") && Trigger(*editor, "btnSave"));
        QCOMPARE(TZVDrawSettings::Load().color, Qt::blue);
    }
};

TEST_CLASS(TestDrawingFrames)
#include "drawingframes.moc"
