#include "controls/fields/monthcalendar.h"
#include "controls/fields/timepicker.h"
#include "controls/lists/treelist.h"
#include "controls/richtext/richpreview.h"
#include "core/facade/errors.h"
#include "frames/imageframe.h"
#include "modules/lab/result/result_edit.h"
#include "modules/lab/result/result_view.h"
#include "tests/support/casebooks.h"
#include "tests/support/fax.h"
#include "tests/support/print/testprinter.h"
#include "tests/support/run/answers.h"
#include "tests/support/run/run.h"
#include "tests/support/window/window.h"

namespace {
constexpr DataRowID glucoseOrder(1001), glucoseResult(1002), westResult(1006);
enum { tabSample, tabAnalysis, tabText, tabImage };

struct Desk : CaseBooks {
    QWidget &New(const QString &parameters) { return *(editor = Open<TfrmLabResultEdit>(OpenFrameText(miLab, mcNew, vsNew, DataRowID(-1), "Results|True:" + parameters))); }
    QWidget &Edit(DataRowID id) { return *(editor = Open<TfrmLabResultEdit>(OpenFrameText(miLab, mcEdit, vsEdit, id, "Results|True"))); }
    TZVTreeList &Tree() const { return *editor->findChild<TZVTreeList *>("cxTlSample"); }
    QWidget &At(int node, int tab) const
    {
        Tree().SetSelectedRow(node);
        editor->findChild<QTabWidget *>("pgcSample")->setCurrentIndex(tab);
        return *editor;
    }
    bool Pick(const QString &analysis) const { return Type(*editor, "edtFind", analysis) && Trigger(*editor, "btnAddAna"); }
    LabResult Stored() const { return LabResult::Read(FromLabRows(Ask(&ILab::GetLabResultById, editor->dataRowID))); }
    TfrmLabResultEdit *editor = nullptr;
};

QStringList Values(const LabResult &result)
{
    QStringList values;
    for (const TSampleResultRec &sample : result.samples)
        for (const TAnaResultRec &one : sample.analyses)
            values << JoinFilled({sample.specimen, sample.location, one.analysis, one.result, one.unit}, " ");
    return values;
}

QByteArray Jpeg(int width, int height)
{
    QImage picture(width, height, QImage::Format_RGB32);
    picture.fill(Qt::darkCyan);
    return WriteImageFile({.image = picture, .format = ImageFile::Jpeg, .quality = 40});
}
}

class TestLabResultEdit : public QObject {
    Q_OBJECT

private slots:
    void initTestCase() { RegisterModuleDataClass<TZVLabData>(); }

    void eachValueStaysWithItsAnalysis()
    {
        Desk desk;
        Answers answers;
        QWidget &form = desk.New("FromOverView|True");
        QVERIFY(Type(form, "memComment", "Per telefon") && !desk.editor->Save());
        QCOMPARE(answers.texts, QStringList{"Analysis required"});
        for (const char *const analysis : {"B-Hb", "eGFR", "U-Sticka", "P-Kreatinin", "P-Calcium"})
            QVERIFY(desk.Pick(analysis));
        QVERIFY(Type(form, "cmbLab", "West Lab"));
        QCOMPARE(form.findChild<QComboBox *>("cmbLab")->currentText(), "North Lab - Clinical");

        QVERIFY(Trigger(form, "btnCatalog") && Type(desk.At(1, tabAnalysis), "edtResult", "140") && Type(form, "cmbPathological", "Not stated"));
        QVERIFY(Type(desk.At(1, tabSample), "cmbLocation", "Finger"));
        form.findChild<TZVTimePicker *>("tpSampleTime")->SetTime({8, 15});
        QVERIFY(Type(desk.At(3, tabAnalysis), "edtResult", "75") && Type(desk.At(5, tabAnalysis), "edtResult", "1,2"));
        QVERIFY(Type(desk.At(4, tabAnalysis), "edtResult", "fel") && Trigger(form, "btnDelete"));
        QVERIFY(Trigger(desk.At(6, tabAnalysis), "btnDelete"));

        desk.clinic.Run("CREATE TRIGGER Fails BEFORE INSERT ON LabResultAnalysis BEGIN SELECT RAISE(ABORT, 'full'); END");
        desk.At(0, tabSample);
        QVERIFY_THROWS_EXCEPTION(FacadeError, Trigger(form, "btnHeader") && desk.editor->Save());
        desk.clinic.Run("DROP TRIGGER Fails");
        QVERIFY(desk.editor->Save());
        const LabResult result = desk.Stored();
        QCOMPARE(Values(result), QStringList({"Blod Finger B-Hb 140 g/l", "Plasma eGFR 75 ml/min", "Plasma P-Calcium, joniserat 1,2 mmol/l"}));
        QVERIFY(result.samples[0].sampleTime == DateTime(Today().ToQDate(), {8, 15}) && !result.samples[0].analyses[0].pathological);
        QCOMPARE(result.lab->name + ' ' + FrameData()->GetUser(result.referredBy).initial, "North Lab AB");

        const QString culture = "Växt av E. coli över 100000 CFU/ml";
        QVERIFY(Type(desk.At(1, tabAnalysis), "edtResult", culture) && desk.editor->Save());
        QCOMPARE(desk.Stored().id, result.id);
        QCOMPARE(desk.Stored().samples[0].analyses[0].result, culture);
    }

    void anotherSpecimenIsOfTheSameTime()
    {
        Desk desk;
        QWidget &form = desk.New("FromOverView|True");
        QVERIFY(desk.Pick("P-Kreatinin") && Trigger(form, "btnCatalog"));
        desk.At(0, tabSample);
        form.findChild<TZVDropDownMonthCalendar *>("ddcSampleDate")->SetDate(Today().AddDays(-2));
        form.findChild<TZVTimePicker *>("tpSampleTime")->SetTime({8, 15});
        QVERIFY(Trigger(form, "btnCatalog") && desk.Pick("B-Hb") && desk.Pick("P-Glucose") && desk.editor->Save());
        QCOMPARE(Values(desk.Stored()), QStringList({"Plasma P-Kreatinin µmol/l", "Plasma P-Glucose mmol/l", "Blod B-Hb g/l"}));
        for (const TSampleResultRec &sample : desk.Stored().samples)
            QCOMPARE(sample.sampleTime, DateTime(Today().AddDays(-2).ToQDate(), {8, 15}));
    }

    void whoWritesValuesHasLeftTheRegister()
    {
        Desk desk;
        QWidget &form = desk.New("FromOverView|True");
        QVERIFY(desk.Pick("B-Hb") && Type(form, "edtFind", "kraet"));
        const Answers no{mrNo};
        QVERIFY(!desk.editor->Save());
        QCOMPARE(no.texts, QStringList("Nothing was chosen in the search.\r\nDo you want to save all the same?"));
        QVERIFY(Trigger(form, "btnCatalog") && desk.editor->Save());
        QCOMPARE(no.texts.size(), 1);
    }

    void aMistypedSampleDateIsNotLeftBehind()
    {
        Desk desk;
        Answers answers;
        QWidget &form = desk.New("DataRowId|1001");
        auto &tree = *form.findChild<TZVTreeList *>("cxTlSample");
        desk.At(0, tabSample);
        auto *const date = form.findChild<QLineEdit *>("ddcSampleDate");
        date->setText("2024-05-45");
        QTest::keyClick(tree.SubTreeList, Qt::Key_End);
        QVERIFY(answers.texts.size() == 1 && tree.GetSelectedRow() == 0);
        QVERIFY(Trigger(form, "btnCatalog") && answers.texts.size() == 2 && date->isVisible() && date->text() == "2024-05-45");
        date->setText("2024-05-15");
        QTest::keyClick(tree.SubTreeList, Qt::Key_Down);
        QVERIFY(tree.GetSelectedRow() == 1 && desk.editor->Save());
        QCOMPARE(desk.Stored().samples[0].sampleTime.ToQDate(), QDate(2024, 5, 15));

        QVERIFY(Trigger(form, "btnCatalog") && desk.Pick("P-Kreatinin") && desk.Pick("P-Calcium") && Trigger(form, "btnCatalog"));
        desk.At(tree.GetRowCount() - 1, tabSample);
        date->setText("2024-05-45");
        QVERIFY(Trigger(form, "btnDelete") && answers.texts.size() == 3 && date->text() == "2024-05-45");
        desk.At(0, tabSample);
        date->setText("2024-05-45");
        QVERIFY(Trigger(form, "btnDelete") && answers.texts.size() == 3);           // it goes with its sample
        QCOMPARE(tree.GetRowCount(), 5);
    }

    void aResultBeginsWithItsOrder()
    {
        Desk desk;
        desk.clinic.Run("UPDATE DataRow SET Private = 1 WHERE DataRowID = 1001");
        Answers answers{mrYes};
        QWidget &form = desk.New("DataRowId|1001");
        QVERIFY(desk.editor->HasUnsavedChanges() && answers.texts.value(0).contains("private"));
        auto &medication = *form.findChild<TZVTreeList *>("AdvGrMedi");
        for (const auto &[column, text] : {std::pair(0, "Metformin"), {2, "2024-06-10"}, {3, "2024-06-01"}})
            medication.GetCell(column, 0)->SetText(text);
        QVERIFY(Trigger(form, "btnSign") && medication.isVisible());
        medication.GetCell(3, 0)->SetText({});
        QVERIFY(desk.editor->Save());
        const LabResult result = desk.Stored();
        QCOMPARE(Values(result), QStringList({"Blod B-Hb g/l", "Plasma P-Glucose mmol/l"}));
        QVERIFY(result.orderID == glucoseOrder && result.anamnesis.startsWith("Trött") && result.medication.size() == 1 && !result.signedBy);
        QVERIFY(result.isPrivate);          // or other units would read what was ordered
    }

    void lookingChangesNothing()
    {
        Desk desk;
        Answers answers;
        const QByteArray scan = Jpeg(1800, 2400);
        desk.clinic.Run("UPDATE LabResultAnalysis SET ResultImage = ?, Status = 'Z' WHERE DataRowID = ? AND GroupID = 1", {scan, glucoseResult});
        desk.clinic.Run("UPDATE LabResult SET Status = 'ZZ', Priority = 'Q' WHERE DataRowID = ?", {glucoseResult});
        QWidget &form = desk.Edit(glucoseResult);
        for (const int node : {1, 3, 0, 2, 1})
            desk.At(node, node % 2 ? tabImage : tabSample);
        QVERIFY(!desk.editor->HasUnsavedChanges() && form.findChild<QAction *>("btnDelImage")->isVisible());
        QVERIFY(Type(desk.At(1, tabAnalysis), "edtRange", "4-6") && desk.editor->Save());
        const LabResult result = desk.Stored();
        QVERIFY(result.samples[0].analyses[0].resultImage == scan && result.samples[1].analyses[0].resultImage.isEmpty());
        QCOMPARE(result.status + result.priority + result.samples[0].analyses[0].status, "ZZQZ");

        TestPrinter printer;
        TestPrinter::Confirm();
        TViewResult view(desk.active->GetParty(), glucoseResult);
        QVERIFY(view.Print(false) && view.minimumSizeHint().width() > 1800);

        QVERIFY(Trigger(desk.At(1, tabImage), "btnRotateLeft") && desk.editor->Save());
        QCOMPARE(ReadImageFile(desk.Stored().samples[0].analyses[0].resultImage).image.size(), QSize(2400, 1800));
        QVERIFY(Trigger(desk.At(1, tabImage), "btnDelImage") && Type(desk.At(1, tabText), "memResultText", "") && desk.editor->Save());
        QCOMPARE(desk.Stored().samples[0].analyses[0].resultExtID, 0);
    }

    void eachPageOfAFaxShowsInTheView()
    {
        Desk desk;
        desk.Edit(glucoseResult);
        const QByteArray page = WriteImageFile({.image = QImage(200, 100, QImage::Format_Grayscale8), .format = ImageFile::Tiff});
        const auto pictures = [&](const QByteArray &image) {
            desk.clinic.Run("UPDATE LabResultAnalysis SET ResultImage = ? WHERE DataRowID = ? AND GroupID = 1", {image, glucoseResult});
            return TViewResult(desk.active->GetParty(), glucoseResult).PreView->RichView1->toPlainText().count(QChar::ObjectReplacementCharacter);
        };
        QCOMPARE(pictures(Fax(page, 100)), pictures(page) + 1);
    }

    void aTextShowsInTheView()
    {
        Desk desk;
        Answers answers;
        desk.Edit(westResult);
        QVERIFY(Type(desk.At(1, tabText), "memResultText", "Anemi <ny>") && desk.editor->Save());
        QVERIFY(TViewResult(desk.active->GetParty(), westResult).PreView->RichView1->toPlainText().contains("Less..\nAnemi <ny>"));

        TViewResult narrow(desk.active->GetParty(), westResult);        // (134-170) would be read as (134-17
        narrow.resize(450, 300);
        narrow.show();
        QCOMPARE(narrow.PreView->RichView1->horizontalScrollBar()->maximum(), 0);
    }
};

TEST_CLASS(TestLabResultEdit)
#include "labresultedit.moc"
