#include "allmodules.h"
#include "controls/lists/treelist.h"
#include "modules/diagnoses/diagnosis/diagnosis_data.h"
#include "modules/diagnoses/warning/warning_edit.h"
#include "modules/drawing_dictation/dictation/dictate_overview.h"
#include "modules/drawing_dictation/dictation/dictate_view.h"
#include "modules/economy/claims/claimdiagnose.h"
#include "tests/support/run/run.h"
#include "tests/support/window/mainwindow.h"

namespace {
template<class Frame> Frame *Show(MainWindow &client, const QString &command)
{
    client->GetActiveContainer()->ExecuteCommand(command);
    Frame *frame = nullptr;
    (void)QTest::qWaitFor([&] { return (frame = qobject_cast<Frame *>(client->GetActiveContainer()->GetActiveFrame())) != nullptr; });
    return frame;
}
}

// What one record says of another holds only as long as that other one stands.
class TestTakenBack : public QObject {
    Q_OBJECT

private slots:
    void initTestCase() { RegisterModules(); }

    void aTranscriptionEndsWithItsNoteAndCanBeTakenUpAgain()
    {
        MainWindow client("siv");
        const auto status = [&] { return client.clinic.Load(rcDictation, DataRowID(2111)).Text("Status"); };
        const auto takeUp = [&] {       // of the casebook
            auto *const list = Show<TfrmDictateOverView>(client, "miDictate;mcOverView;-1:");
            list->findChild<QCheckBox *>("chkbxShowAll")->setChecked(true);
            list->TreeList->SetSelectedRow(list->TreeList->FindRow(3, "00:35"));
            emit list->TreeList->SubTreeList->SelectRow();
            AnswerDialog([](QWidget &dialog) { QTest::keyClick(&dialog, Qt::Key_Return); });        // for whom and when
            return Trigger(*list, "btnUse") && QTest::qWaitFor([&] { return status() == "T"; });
        };
        client.Open("Journal:7:516#");
        QVERIFY(takeUp());
        TfrmDictateView *view = nullptr;
        QTRY_VERIFY((view = qobject_cast<TfrmDictateView *>(client->GetActiveContainer()->GetActiveFrame())));
        auto *const note = Show<TfrmWarningEdit>(client, "miWarning;mcNew;vsNew:-1:");
        QVERIFY(note && Type(*note, "edtText", "Latex"));

        client.clinic.Run("UPDATE UnitJournalType SET AccessType = 2 WHERE UnitID = 3");        // she writes only for colleagues
        const QString question = "The module: Warning is editing on patient Persson, Karl.\r\nDo you want to save?";
        const QString notYet = "The dictation is not completed yet, because what you have written is not saved.";
        for (const auto &[answer, told, after] : {std::tuple(mrCancel, QStringList{question}, "T"), {mrNo, {question, notYet}, "T"}, {mrYes, {question}, "X"}}) {
            client->GetActiveContainer()->ShowFrame(view);
            const Answers answers{answer, mrOk};
            QVERIFY(Trigger(*view, "btnEndTranscription"));
            QCOMPARE(answers.texts, told);
            QCOMPARE(status(), after);
        }
        QCOMPARE(client.clinic.Value("SELECT COUNT(*) FROM Warning WHERE Text = 'Latex'").toInt(), 1);
        const TZVParty &party = *client->GetActiveContainer()->GetParty();
        QVERIFY(party.workFor.name == "Anna Berg" && party.canNew && party.GetDate().Day() == Today());
        QVERIFY(takeUp());
    }

    void aClaimDoesNotKeepADiagnosis_data()
    {
        QTest::addColumn<QString>("code");          // to which it is corrected; none when it is deleted
        QTest::addColumn<QString>("other");         // of another diagnosis of the visit
        QTest::addColumn<QString>("offered");
        QTest::addColumn<QString>("stored");
        QTest::newRow("that was corrected") << "I11" << "" << "I11 Prov|[No diagnosis]" << "I11";
        QTest::newRow("that was deleted") << "" << "" << "[No diagnosis]" << "";
        QTest::newRow("but it does while the patient has another like it") << "" << "Z03" << "" << "Z03";
        QTest::newRow("nor is it asked about when only the text has changed") << "Z03" << "" << "" << "Z03";
    }
    void aClaimDoesNotKeepADiagnosis()
    {
        QFETCH(QString, code);
        QFETCH(QString, other);
        MainWindow client("karin");
        client.clinic.Run("UPDATE TrArticle SET DiagnoseCode = 'Z03', DiagnoseName = 'Observation' WHERE TrArticleID = 5");
        client.Open("Journal:7:516#");
        auto &diagnoses = static_cast<TZVDiagnoseData &>(*client->GetActiveContainer()->FindModule(miDiagnose));
        const auto diagnose = [&](const QString &as) {
            RecordRows row = diagnoses.NewRow();
            for (const auto &[field, value] : {std::pair("Code", as), {"Name", QString("Prov")}})
                row.Set(field, value);
            row.Set("DataDate", DateTime(QDate(2024, 6, 13)));
            row.Post();
            return diagnoses.SaveRows(row);
        };
        const DataRowID wrong = diagnose("Z03");
        if (!other.isEmpty())
            diagnose(other);
        RecordRows row = diagnoses.GetRow(wrong);
        if (code.isEmpty()) {
            row.Delete();
        } else {
            row.Set("Code", code);
            row.Post();
        }
        diagnoses.SaveRows(row);
        const Answers answers;
        QStringList choices;
        QTimer user;
        connect(&user, &QTimer::timeout, &user, [&] {
            if (auto *const dialog = dynamic_cast<TFormClaimDiagnoseAndConfirm *>(QApplication::activeModalWidget())) {
                const auto &list = *dialog->findChild<QComboBox *>("cxComboBoxDiagnoses");
                for (int i = 0; i < list.count(); ++i)
                    choices << list.itemText(i);
                dialog->OKButton()->click();
            }
        });
        user.start(10);
        code.isEmpty() ? diagnoses.PostDataRowDeleted(wrong) : diagnoses.PostDataRowUpdated(wrong);
        QTest::qWait(100);
        QFETCH(QString, offered);
        QTRY_COMPARE(choices.join('|'), offered);
        QCOMPARE(answers.texts, QStringList());
        QTEST(client.clinic.Value("SELECT DiagnoseCode FROM TrArticle WHERE TrArticleID = 5").toString(), "stored");
    }

    void aTalonIsNamedThatKeepsADeletedDiagnosis()
    {
        MainWindow client("anna");
        client.Open("Journal:7:517#");
        auto &diagnoses = static_cast<TZVDiagnoseData &>(*client->GetActiveContainer()->FindModule(miDiagnose));
        const QString code = client.clinic.Value("SELECT DiagnoseCode FROM Talon WHERE PatientID = 517 AND EndDate IS NULL AND Deleted = 0").toString();
        QList<DataRowID> saved;
        for (int i = 0; i < 2; ++i) {
            RecordRows row = diagnoses.NewRow();
            row.Set("Code", code);
            row.Set("Name", "Prov");
            row.Post();
            saved << diagnoses.SaveRows(row);
        }
        const Answers answers;
        for (const DataRowID wrong : saved) {
            QCOMPARE(answers.texts, QStringList());         // while the patient has another like it
            RecordRows row = diagnoses.GetRow(wrong);
            row.Delete();
            diagnoses.SaveRows(row);
            diagnoses.PostDataRowDeleted(wrong);
            QTest::qWait(50);
        }
        QVERIFY2(answers.texts.size() == 1 && answers.texts[0].endsWith(", " + code), qPrintable(answers.texts.join('|')));
    }
};

TEST_CLASS(TestTakenBack)
#include "takenback.moc"
