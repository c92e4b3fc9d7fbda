#include "controls/popup.h"
#include "controls/recordheader.h"
#include "modules/lab/order/order_overview.h"
#include "modules/lab/quick/quickresult_edit.h"
#include "tests/support/labdesk.h"
#include "tests/support/run/run.h"

using namespace lab;

namespace {
enum { colName, colValue, colTime, colUnit, colRange, colPathological };
const char newResult[] = "miLab;mcNew;vsNew:-1:Results|True", stored[] = "miLab;mcEdit;vsEdit:1002:Results|True:Simple|True";

TZVTreeList &Grid(QWidget &edit) { return List(edit, "AdvStringGrid1"); }

// "2024-06-15 Plasma: P-Glucose 7,2 mmol/l 4001", a text for each sample.
QStringList Values(const LabResult &result)
{
    QStringList samples;
    for (const TSampleResultRec &sample : result.samples) {
        QStringList values;
        for (const TAnaResultRec &one : sample.analyses)
            values << JoinFilled({one.analysis, one.result, one.unit, one.externalCode}, " ");
        samples << sample.Text() + ": " + values.join("; ");
    }
    return samples;
}
}

class TestQuickResults : public QObject {
    Q_OBJECT

private slots:
    void initTestCase() { RegisterModuleDataClass<TZVLabData>(); }

    void answersTheSelectedOrder()
    {
        CaseBooks desk;
        auto &list = *desk.Open<TfrmLabOrderOverView>("miLab;mcOverView;-1:");
        list.TreeList->SetSelectedRow(2);
        QVERIFY(Trigger(list, "mitSimple"));
        auto &edit = *desk.Open<TfrmQuickResultEdit>("");
        QCOMPARE(Lines(Grid(edit), {colName, colUnit}), QStringList({"Blod|", "B-Hb|g/l", "Plasma|", "P-Glucose|mmol/l"}));
        QVERIFY(edit.HasUnsavedChanges());
        QVERIFY(Enter(Grid(edit), 1, colPathological, "Not stated") && Enter(Grid(edit), 3, colPathological, "Yes") && Enter(Grid(edit), 2, colTime, "0730"));
        QVERIFY(Enter(Grid(edit), 3, colValue, "7,2"));
        QCOMPARE(Lines(Grid(edit), {colPathological}), QStringList({"", "N/S", "", "*"}));
        QCOMPARE(Grid(edit).GetRow(3)->GetFont().color, Look().warning);
        QVERIFY(Type(edit, "cmbStatus", "Order results completed") && Type(edit, "edtLID", " N24-1 ") && Trigger(edit, "btnSign"));
        const LabResult result = Result(Newest(desk));
        QCOMPARE(Values(result), QStringList({"2024-06-15 Blod: B-Hb g/l 4005", "2024-06-15 07:30 Plasma: P-Glucose 7,2 mmol/l 4001"}));
        QVERIFY(!result.samples[0].analyses[0].pathological && result.samples[1].analyses[0].IsPathological());
        QCOMPARE(QStringList({result.lab->name, result.status, result.lid}), QStringList({"North Lab", "CO", "N24-1"}));
        QVERIFY(result.orderID == DataRowID(1001) && result.signedBy && result.referredBy == UserDataID(100012));
    }

    void valuesTypedDownTheColumnReachTheirAnalyses()
    {
        for (const Qt::Key next : {Qt::Key_Return, Qt::Key_Down}) {
            CaseBooks desk;
            auto &edit = *desk.Open<TfrmQuickResultEdit>("miLab;mcNew;vsNew:-1:Results|True:DataRowId|1001:Simple|True");
            QVERIFY(Grid(edit).EditCell(Grid(edit).GetRow(1), colValue));
            for (const char *const value : {"131", "6,4", "7"}) {
                for (const QChar c : QString(value))                    // the first opens the cell
                    QTest::keyClick(QApplication::focusWidget(), c.toLatin1());
                QTest::keyClick(QApplication::focusWidget(), next);
                QApplication::processEvents();
            }
            QCOMPARE(Lines(Grid(edit), {colName, colValue}), QStringList({"Blod|2024-06-15", "B-Hb|131", "Plasma|2024-06-15", "P-Glucose|6,4"}));
            QTest::keyClick(QApplication::focusWidget(), Qt::Key_Up);
            QCOMPARE(Grid(edit).GetSelectedRow(), 1);
        }
    }

    void whetherItIsPathologicalIsTypedAsTheGridShowsIt()
    {
        CaseBooks desk;
        auto &edit = *desk.Open<TfrmQuickResultEdit>("miLab;mcNew;vsNew:-1:Results|True:DataRowId|1001:Simple|True");
        for (const auto &[typed, mark] : {std::pair("*", "*"), {"no", ""}, {"y", "*"}, {"n/s", "N/S"}}) {
            QVERIFY(Grid(edit).EditCell(Grid(edit).GetRow(1), colPathological));
            for (const char *letter = typed; *letter; ++letter)
                QTest::keyClick(QApplication::focusWidget(), *letter);
            QTest::keyClick(QApplication::focusWidget(), Qt::Key_Return);
            QApplication::processEvents();
            QCOMPARE(Grid(edit).GetRow(1)->GetText(colPathological), mark);
        }
    }

    // A value typed after the name of its analysis was refused with a beep, and the analysis was saved without it.
    void aValueTypedAfterItsAnalysisIsStored()
    {
        for (const auto &[isListOpen, before, name] : {std::tuple(false, "", "B-Hb"), {true, "", "B-Hb"}, {true, "B-Hb", ""}}) {       // taken again
            CaseBooks desk;
            auto &edit = *desk.Open<TfrmQuickResultEdit>(newResult);
            QVERIFY((!*before || Enter(Grid(edit), 1, colName, before)) && Grid(edit).EditCell(Grid(edit).GetRow(1), colName));
            if (isListOpen)
                QTest::keyClick(QApplication::focusWidget(), Qt::Key_F4);
            QTRY_COMPARE(bool(qobject_cast<QListView *>(QApplication::focusWidget())), isListOpen);
            for (const char *const text : {name, "131"}) {
                for (const QChar c : QString(text))
                    QTest::keyClick(QApplication::focusWidget(), c.toLatin1());
                QTest::keyClick(QApplication::focusWidget(), Qt::Key_Return);
                edit.activateWindow();                  // no window manager does it when the list closes
                QTRY_VERIFY(Grid(edit).SubTreeList->hasFocus());
            }
            QVERIFY(edit.Save());
            QCOMPARE(Values(Result(Newest(desk))), QStringList{"2024-06-15: B-Hb 131 g/l 4005"});
        }
    }

    void losesNoValueThatHasNoAnalysisYet()
    {
        CaseBooks desk;
        auto &edit = *desk.Open<TfrmQuickResultEdit>(newResult);
        const DataRowID before = Newest(desk);
        Answers answers;
        QVERIFY(Enter(Grid(edit), 1, colValue, "131") && Enter(Grid(edit), 1, colPathological, "Yes") && Type(edit, "memComment", "Per telefon"));
        AnswerDialog([](QWidget &groups) { Trigger(groups, "btnOK"); });
        QVERIFY(Trigger(edit, "btnGroups") && Trigger(edit, "btnAddSample") && Trigger(edit, "btnSign"));
        QCOMPARE(answers.texts, QStringList{"Analysis required"});
        QCOMPARE(Newest(desk), before);
        QCOMPARE(desk.active->GetActiveFrame(), &edit);
        // Code and unit follow the analysis, but for a unit that was typed.
        QVERIFY(Enter(Grid(edit), 1, colName, "eGFR") && Enter(Grid(edit), 1, colName, "B-Hb") && Enter(Grid(edit), 0, colName, "Blod") && edit.Save());
        const DataRowID id = Newest(desk);
        QVERIFY(Grid(edit).EditCell(Grid(edit).GetRow(1), colName));
        QTest::keyClicks(Grid(edit).SubTreeList->indexWidget(Grid(edit).SubTreeList->currentIndex()), "b-lpk");     // the catalogue has none
        QVERIFY(!Enter(Grid(edit), 1, colValue, "131"));
        Grid(edit).CancelCell();
        QVERIFY(Enter(Grid(edit), 1, colValue, "131") && Enter(Grid(edit), 1, colName, "P-Glucose") && Enter(Grid(edit), 1, colValue, "131"));
        QCOMPARE(Lines(Grid(edit), {colName, colUnit})[1], "P-Glucose|mmol/l");
        QVERIFY(Enter(Grid(edit), 1, colName, "B-Hb"));
        QCOMPARE(Values(Result(id)),
                 QStringList({"2024-06-15 Blod: B-Hb 131 g/l 4005", "2024-06-15 Plasma: P-Glucose mmol/l 4001",
                              "2024-06-15 Urin: U-Sticka"}));
        QVERIFY(!Result(id).signedBy);
        QVERIFY(Enter(Grid(edit), 1, colUnit, "g/dl") && Enter(Grid(edit), 1, colName, "eGFR") && Enter(Grid(edit), 1, colValue, "mer än 90, osäkert: 100000"));
        QVERIFY(Trigger(edit, "btnSave"));
        QCOMPARE(Newest(desk), id);
        QVERIFY(Values(Result(id)).first().contains("eGFR mer än 90, osäkert: 100000 g/dl"));
        QCOMPARE(Result(id).version, 2);
    }

    // 14,2 of the 13th must not be stored as of today.
    void aGroupKeepsTheSampleThatWasTyped()
    {
        CaseBooks desk;
        auto &edit = *desk.Open<TfrmQuickResultEdit>(newResult);
        const auto addGroup = [&] {
            AnswerDialog([](QWidget &groups) { Trigger(groups, "btnOK"); });
            return Trigger(edit, "btnGroups");
        };
        QVERIFY(Enter(Grid(edit), 0, colValue, "2024-06-45") && Enter(Grid(edit), 0, colTime, "0730") && addGroup());
        QCOMPARE(Lines(Grid(edit), {colValue, colTime}), QStringList({"2024-06-45|07:30", "|", "2024-06-45|07:30", "|"}));
        QVERIFY(Enter(Grid(edit), 0, colValue, "2024-06-13") && Enter(Grid(edit), 2, colValue, "2024-06-13"));
        Grid(edit).CommitCell();
        QCOMPARE(Lines(Grid(edit), {colName, colValue, colTime}),
                 QStringList({"Plasma|2024-06-13|07:30", "P-Glucose||", "Urin|2024-06-13|07:30", "U-Sticka||"}));
        QVERIFY(Enter(Grid(edit), 2, colTime, "0900") && addGroup() && edit.Save());
        QCOMPARE(Values(Result(Newest(desk))),
                 QStringList({"2024-06-13 07:30 Plasma: P-Glucose mmol/l 4001", "2024-06-13 09:00 Urin: U-Sticka; U-Sticka",
                              "2024-06-13 09:00 Plasma: P-Glucose mmol/l 4001"}));
    }

    void aLetterAfterACommandRenamesNoValue()
    {
        CaseBooks desk;
        auto &edit = *desk.Open<TfrmQuickResultEdit>("miLab;mcNew;vsNew:-1:Results|True:DataRowId|1001:Simple|True");
        QVERIFY(Trigger(edit, "btnAddAnalysis") && Enter(Grid(edit), 2, colName, "P-Kreatinin") && Trigger(edit, "btnDelete"));
        const QStringList left{"Blod", "B-Hb", "Plasma", "P-Glucose"};
        QCOMPARE(Lines(Grid(edit), {colName}), left);
        QTest::keyClicks(Grid(edit).SubTreeList, "u");
        Grid(edit).CommitCell();
        QCOMPARE(Lines(Grid(edit), {colName}), left);
        AnswerDialog([](QWidget &groups) { Trigger(groups, "btnOK"); });
        QVERIFY(Trigger(edit, "btnGroups"));
        QTest::keyClicks(Grid(edit).SubTreeList, "e");
        Grid(edit).CommitCell();
        QCOMPARE(Lines(Grid(edit), {colName, colValue}).mid(4), QStringList({"P-Glucose|e", "Urin|2024-06-15", "U-Sticka|"}));
    }

    void anotherLaboratoryTakesTheValuesOnlyAfterAYes()
    {
        CaseBooks desk;
        auto &edit = *desk.Open<TfrmQuickResultEdit>(newResult);
        Answers answers{mrNo, mrYes};
        QVERIFY(Enter(Grid(edit), 1, colValue, "5") && Type(edit, "cmbLab", "West Lab"));
        QCOMPARE(edit.findChild<QComboBox *>("cmbLab")->currentText() + Lines(Grid(edit), {colValue})[1], "North Lab - Clinical5");
        QVERIFY(Type(edit, "cmbLab", "West Lab"));
        QCOMPARE(Lines(Grid(edit), {colName, colValue}), QStringList({"|2024-06-15", "|"}));
        QVERIFY(Trigger(edit, "btnAvbryt"));
        QCOMPARE(answers.texts.size(), 2);                  // nothing was left to ask about
    }

    void keepsWhatItCannotEdit()
    {
        CaseBooks desk;
        desk.clinic.Run("UPDATE LabResult SET Status = 'ZZ', Anamnesis = 'Törstig' WHERE DataRowID = 1002");
        desk.clinic.Run("UPDATE LabResultSample SET SampleTime = NULL WHERE DataRowID = 1002 AND GroupID = 2");
        desk.clinic.Run("UPDATE LabResultAnalysis SET ResultImage = ? WHERE Result = '142'", {QByteArray("picture")});
        desk.clinic.Run("INSERT INTO LabResultMedication (DataRowID, Version, MedicationNo, Medication, SortOrder) VALUES (1002, 1, 1, 'Warprov', 1)");
        auto &edit = *desk.Open<TfrmQuickResultEdit>(stored);
        QVERIFY(!edit.HasUnsavedChanges());
        Answers answers;
        QVERIFY(Enter(Grid(edit), 0, colValue, "igår") && Enter(Grid(edit), 1, colValue, "7,9") && !edit.Save());
        QCOMPARE(answers.texts, QStringList{"'igår' is not a valid date"});
        QVERIFY(Enter(Grid(edit), 0, colValue, "2024-05-20") && Enter(Grid(edit), 2, colTime, "09:00") && Trigger(edit, "btnSave"));
        const LabResult result = Result(DataRowID(1002));
        QCOMPARE(Values(result), QStringList({"2024-05-20 08:10 Plasma: P-Glucose 7,9 mmol/l 4001", "Blod: B-Hb 142 g/l 4005"}));
        const TAnaResultRec &glucose = result.samples[0].analyses[0];
        QVERIFY(glucose.resultText.startsWith("Förhöjt") && glucose.resultExtID && glucose.status == "F");
        QCOMPARE(result.samples[1].analyses[0].resultImage, "picture");
        QCOMPARE(QStringList({result.status, result.anamnesis, MedicationText(result.medication)}), QStringList({"ZZ", "Törstig", "Warprov"}));
        QVERIFY(result.orderID == DataRowID(1001) && !result.signedBy);
    }

    void answersAnOrderOfALaboratoryThatIsGone()
    {
        CaseBooks desk;
        desk.clinic.Run("UPDATE Address SET Active = 0 WHERE AddressID = 3");
        desk.clinic.Run("UPDATE LabOrder SET ReferredBy = NULL WHERE DataRowID = 1005");
        Answers answers;
        auto &edit = *desk.Open<TfrmQuickResultEdit>("miLab;mcNew;vsNew:-1:Results|True:DataRowId|1005:Simple|True");
        QVERIFY(!Trigger(edit, "btnAddSample") && !Enter(Grid(edit), 1, colName, "P-Glucose"));
        QVERIFY(Enter(Grid(edit), 0, colUnit, "Öra") && Enter(Grid(edit), 1, colValue, "120") && Trigger(edit, "btnSave"));
        QCOMPARE(answers.texts, QStringList{"No analysis-register"});
        const LabResult result = Result(Newest(desk));
        QCOMPARE(Values(result), QStringList{"2024-06-15 Blod, Öra: B-Hb 120 4005"});
        QCOMPARE(result.lab->Text(), "West Lab, Västra allén 6");
        QVERIFY(!result.referredBy);
    }

    void deletesASampleOnlyAfterAYes()
    {
        CaseBooks desk;
        auto &edit = *desk.Open<TfrmQuickResultEdit>(stored);
        Answers answers{mrNo, mrYes};
        QVERIFY(Trigger(edit, "btnDelete") && !edit.HasUnsavedChanges() && Trigger(edit, "btnDelete") && Trigger(edit, "btnSave"));
        QCOMPARE(Values(Result(DataRowID(1002))), QStringList{"2024-05-21 08:10 Blod: B-Hb 142 g/l 4005"});
    }

    void aNewDateKeepsAnotherReferrer()
    {
        CaseBooks desk;
        desk.clinic.Run("UPDATE LabResult SET ReferredBy = 100101 WHERE DataRowID = 1002");
        auto &edit = *desk.Open<TfrmQuickResultEdit>(stored);
        auto *const date = edit.findChild<TfrmNotatInfo *>()->findChild<TZVDropFormLabel *>("lblDate");
        date->DropDown();
        QVERIFY(Type(*date->GetPopUp(), "edtDate", "2024-05-23") && Trigger(*date->GetPopUp(), "btnOk") && Trigger(edit, "btnSave"));
        QCOMPARE(Result(DataRowID(1002)).dataDate, DateTime(QDate(2024, 5, 23)));
        QCOMPARE(Result(DataRowID(1002)).referredBy, UserDataID(100101));
    }
};

TEST_CLASS(TestQuickResults)
#include "quickresults.moc"
