#include "controls/addresscards.h"
#include "controls/fields/monthcalendar.h"
#include "core/facade/attestation.h"
#include "core/session/ask.h"
#include "frames/attatchments.h"
#include "frames/docwatch.h"
#include "framework/customsettings.h"
#include "modules/diagnoses/warning/warning_data.h"
#include "modules/documents/document_data.h"
#include "modules/journal/bookmemo_data.h"
#include "modules/worklists/attestation/attestation_data.h"
#include "modules/worklists/attestation/attestation_overview.h"
#include "modules/worklists/drafts/draft_data.h"
#include "modules/worklists/todo/todo_edit.h"
#include "modules/worklists/todo/todo_overview.h"
#include "modules/worklists/tracking/docwatch_data.h"
#include "modules/worklists/tracking/docwatch_overview.h"
#include "server/datarows.h"
#include "server/server.h"
#include "tests/support/copylinks.h"
#include "tests/support/print/testprinter.h"
#include "tests/support/recordlistener.h"
#include "tests/support/run/run.h"
#include "tests/support/window/mainwindow.h"

namespace {
// A row a line, indented by its level; the texts of the given columns.
QStringList Lines(const ListFrame &frame, const QList<int> &columns)
{
    QStringList lines;
    for (const TZVTreeListRow *row = frame.TreeList->GetRow(0); row; row = row->GetNext()) {
        QStringList texts;
        for (const int column : row->GetRowKind() == rkGroup ? QList{0} : columns)
            texts << row->GetText(column);
        lines << QString(row->GetLevel(), ' ') + texts.join('|');
    }
    return lines;
}

template<class Frame> Frame *Open(MainWindow &client, const QString &command)
{
    client->GetActiveContainer()->ExecuteCommand(command);
    QApplication::processEvents();
    auto *const frame = qobject_cast<Frame *>(client->GetActiveContainer()->GetActiveFrame());
    if (frame)
        frame->ZVSlidePanel->SetPanelState(spFixed);
    return frame;
}

TZVTreeListRow *Select(ListFrame &frame, int column, const QString &text)
{
    frame.TreeList->SetSelectedRow(frame.TreeList->FindRow(column, text));
    return frame.TreeList->GetFocusedRow();
}

QString Preview(ListFrame &frame)
{
    frame.ZVPreViewSlide1->PreViewButton->SetMiniMized(false);
    QApplication::processEvents();
    QString text;
    for (const TRichView *const view : frame.ZVPreViewSlide1->findChildren<TRichView *>())
        text += view->document()->toPlainText();
    return text;
}

int SignState(MainWindow &client, DataRowID id)
{
    return client.clinic.Value("SELECT SignState FROM DataRow WHERE DataRowID = ?", {id}).toInt();
}
}

void CorrectAsSiv(SampleClinic &clinic, int recordClass, DataRowID id, const char *field, const QString &text)
{
    const RecordClass &type = clinic.server.Class(recordClass);
    Call call(clinic.store, clinic.Open(15), type.Module(), Call::Write);
    Recordset record = DataRows(call).Get(type, id);
    record.Set(field, text);
    record.Post();
    DataRows(call).Save(type, record);
    call.Commit();
}

class TestWorkLists : public QObject {
    Q_OBJECT

private slots:
    void initTestCase()
    {
        QLocale::setDefault(QLocale(QLocale::Swedish));
        RegisterModuleDataClass<TZVWarningData>();
        RegisterModuleDataClass<TZVBookMemoData>();
        RegisterModuleDataClass<TZVDocumentData>();
        RegisterModuleDataClass<TZVToDoData>();
        RegisterModuleDataClass<TZVAttestationData>();
        RegisterModuleDataClass<TZVDraftData>();
        RegisterModuleDataClass<TZVDocWatchData>();
    }

    void tasksAreGroupedPreviewedAndPrinted()
    {
        MainWindow client;
        auto &list = *Open<TfrmToDoOverView>(client, "miToDo;mcOverView;-1:");
        const QString later = list.TreeList->GetRow(4)->GetText(3);
        QCOMPARE(Lines(list, {3, 4}),
                 (QStringList{"Current", " 19510630-T055 Persson, Karl - Ring lab|-1", " Beställ vaccin|0", "Future",
                              ' ' + later + "|76"}));
        QVERIFY(Trigger(list, "chkShowDone"));
        QCOMPARE(Lines(list, {3}).mid(5), (QStringList{"Completed", " Läs vårdprogram"}));
        Select(list, 3, later);
        QVERIFY(Preview(list).contains("No read access"));
        QVERIFY(!Preview(list).contains("Sover"));

        TestPrinter printer;
        TestPrinter::Confirm();
        list.Print();
        QVERIFY(printer.words.contains("Läs vårdprogram") && printer.words.contains("19510630-T055"));
        for (const int row : {1, 2})
            list.TreeList->GetRow(row)->SetChecked(true);
        TestPrinter::Confirm();
        list.Print();
        QCOMPARE(printer.jobs, 3);
    }

    void aTaskKeepsToItsPatient()
    {
        MainWindow client;
        SetNow(QDate(2024, 1, 31));
        client.Open("Journal:7:4711#");
        auto &edit = *Open<TfrmToDoEdit>(client, "miToDo;mcEdit;vsNew:-1:");
        QCOMPARE(edit.findChild<TZVDropDownMonthCalendar *>("edtDueDate")->GetDate(), DateTime(QDate(2024, 2, 29)));
        const auto send = [&](const QString &subject, DataRowID row, int patient) {
            CopyLinks({{.caseBookID = myWork, .patientID = PatientID(patient)}, {CaseBookID(7), row, PatientID(patient), miWarning}}, subject);
            QCOMPARE(Open<TfrmToDoEdit>(client, "miToDo;mcEdit;vsNew:-1:PasteLink"), &edit);
        };
        const DataRowID own = client.clinic.Add(rcWarning, {{"Text", "Latex"}});
        send("Om Karl", client.clinic.Add(rcWarning, {{"Text", "Jod"}}, 516), 516);
        send("Om Per", own, 4711);
        QVERIFY(Trigger(edit, "rdoPrioHigh") && Trigger(edit, "btnSave"));
        auto &list = *Open<TfrmToDoOverView>(client, "miToDo;mcOverView;-1:");
        QCOMPARE(Lines(list, {3, 4}), (QStringList{"Current", " Om Per|29", "Future"}));
        QVERIFY(!list.findChild<QComboBox *>("cmbPatientSelect")->isEnabled());
        TestPrinter printer;
        TestPrinter::Confirm();
        list.Print();
        QVERIFY(printer.words.contains("Om Per") && !printer.words.contains("Persson, Karl"));
        const auto [task, links] = Ask(&IToDo::GetToDo, client.clinic.Value("SELECT MAX(ToDoID) FROM ToDo").toInt());
        QCOMPARE((QStringList{task.Text("PatientID"), task.Text("Priority"), task.Text("DoneDate")}), (QStringList{"4711", "H", ""}));
        QCOMPARE((QList{links.RecordCount(), links.Int("DataRowID")}), (QList{1, own.value}));

        // "My work" has no patient of its own: each gets his task.
        client->SwitchToContainer(0);
        QVERIFY(Type(*Open<TfrmToDoEdit>(client, "miToDo;mcEdit;vsNew:-1:"), "edtSubject", "Ring Maria"));
        QStringList patients;
        for (const int patient : {516, 4711, 516}) {
            CopyLinks({{.caseBookID = myWork, .patientID = PatientID(patient)}});
            patients << Open<TfrmToDoEdit>(client, "miToDo;mcEdit;vsNew:-1:PasteLink")->findChild<TZVPatientAddressCard *>()->GetPatientName();
        }
        QCOMPARE(patients, (QStringList{"Persson, Karl", "Holm, Per", "Persson, Karl"}));
        QCOMPARE(client->GetActiveContainer()->findChildren<TfrmToDoEdit *>().size(), 3);
    }

    void categoriesAndCompletion()
    {
        MainWindow client;
        auto *edit = Open<TfrmToDoEdit>(client, "miToDo;mcEdit;vsEdit:1:");
        {
            const std::unique_ptr<QWidget> page(edit->GetDataModule()->CreateModuleFrame(nullptr, TZVOpenModuleCommand(miToDo, mcSettings)));
            auto &settings = static_cast<TZVSettingsFrame &>(*page);
            settings.show();
            settings.LoadSettings();
            AnswerDialog([](QWidget &dialog) {
                static_cast<QInputDialog &>(dialog).setTextValue("Ambulans");
                static_cast<QDialog &>(dialog).accept();
            });
            QVERIFY(Trigger(settings, "btnNew") && Trigger(settings, "chkAutoDelete"));
            settings.SaveSettings();
        }
        const auto *const category = edit->findChild<QComboBox *>("cmbCategory");
        QTRY_COMPARE(category->itemText(1), "Ambulans");
        QCOMPARE(category->currentText(), "Lab");
        QVERIFY(!edit->HasUnsavedChanges());

        Answers answers{mrCancel, mrOk, mrOk};
        for (const char *const command : {"vsEdit:1:", "vsEdit:2:", "vsNew:-1:"}) {
            edit = Open<TfrmToDoEdit>(client, QString("miToDo;mcEdit;") + command);
            QVERIFY(Trigger(*edit, "chkDon") && Trigger(*edit, "btnSave"));
        }
        QCOMPARE(answers.texts, QStringList(3, "Do you want to delete this completed ToDo?"));
        QCOMPARE(Ask(&IToDo::GetToDo, 1)[0].Date("DoneDate"), Today());
        QCOMPARE(Ask(&IToDo::GetToDo, 1)[0].Int("CategoryID"), 1);
        QCOMPARE(client.clinic.Value("SELECT COUNT(*) FROM ToDo").toInt(), 3);
    }

    // Namesakes without a number, a record whose module is missing, and one that is changed behind the list.
    void signingTakesWhatIsShownAndNoMore()
    {
        MainWindow client;
        SampleClinic &clinic = client.clinic;
        clinic.Run("UPDATE DataRow SET SignState = 3 WHERE SignState = 1");
        clinic.Run("UPDATE Patient SET Name = 'Okänd', CodeNumber = NULL, CodeNumberType = '', BirthDate = NULL WHERE PatientID IN (516, 620)");
        const auto add = [&](int type, int patient, int day) {
            return clinic.Add(type, {{type == rcWarning ? "Text" : "Comment", "Latex"}, {"DataDate", QDate(2024, 6, day)}}, patient);
        };
        const QList<DataRowID> rows{add(rcWarning, 516, 1), add(rcWarning, 516, 2), add(rcWarning, 516, 3), add(rcHeredity, 516, 4), add(rcWarning, 620, 3)};
        auto &list = *Open<TfrmAttestationOverView>(client, "miAttestation;mcOverView;-1:");
        QCOMPARE(list.TreeList->GetRowCount(), 7);
        QVERIFY(Preview(list).contains("Latex"));
        Select(list, 0, "2024-06-01")->SetChecked(true);
        Select(list, 0, "2024-06-02")->SetChecked(true);
        list.Refresh();
        QCOMPARE(list.TreeList->GetFocusedRow()->GetText(0), "2024-06-02");         // "Sign" must not meet the first one unread
        CorrectAsSiv(clinic, rcWarning, rows[1], "Text", "Jod");            // the first that is signed: it keeps the other not back
        {
            Answers refusal;
            QVERIFY(Trigger(list, "btnSign"));
            QTRY_COMPARE(refusal.texts.size(), 1);
            QVERIFY2(refusal.texts[0].contains("Okänd") && refusal.texts[0].contains("2024-06-02"), qPrintable(refusal.texts[0]));
        }
        QCOMPARE((QList{SignState(client, rows[0]), SignState(client, rows[1]), list.TreeList->GetRowCount()}), (QList<int>{ssSigned, ssWaiting, 6}));
        QVERIFY(!list.TreeList->GetCheckedCount() && Preview(list).isEmpty());      // it is read as it is now, and then signed

        list.TreeList->SetSelectedRow(Select(list, 0, "2024-06-02")->GetParent()->GetIndex());
        list.TreeList->GetFocusedRow()->SetExpanded(false);
        list.Refresh();
        QVERIFY(!list.TreeList->GetFocusedRow()->GetExpanded());
        QVERIFY(!Trigger(list, "btnSign"));
        QVERIFY(Trigger(list, "btnSignAll"));
        QList<int> states;
        for (const DataRowID id : rows)
            states << SignState(client, id);
        QCOMPARE(states, (QList<int>{ssSigned, ssSigned, ssSigned, ssWaiting, ssWaiting}));
        QCOMPARE(list.TreeList->GetRowCount(), 4);
        QCOMPARE(list.findChild<QComboBox *>("cmbJournalSelect")->itemText(0), "All  (2)");
        QVERIFY(!Select(list, 1, "Module 26:miHeredity is not available")->GetEnabled());

        QVERIFY(Trigger(list, "rdoDescending"));
        QCOMPARE(Lines(list, {1}), (QStringList{"2024-06-04", " Okänd", "  Allmän", "2024-06-03", " Okänd", "  Allmän"}));
        list.TreeList->SetSelectedRow(5);
        QVERIFY(Trigger(list, "btnSign"));
        QCOMPARE(list.TreeList->GetRowCount(), 3);
    }

    void whoHasSignedInTheCasebookDoesNotSignTheNextOneUnread()
    {
        MainWindow client;
        const auto add = [&](int day) { return client.clinic.Add(rcWarning, {{"Text", "Latex"}, {"DataDate", QDate(2024, 6, day)}}, 516); };
        const DataRowID read = add(1), next = add(2);
        auto &list = *Open<TfrmAttestationOverView>(client, "miAttestation;mcOverView;-1:");
        Select(list, 0, "2024-06-01");
        PostAppMessage({.number = amDataRowSigned, .sender = miWarning, .value = read.value});
        QTRY_COMPARE(list.TreeList->FindRow(0, "2024-06-01"), -1);
        Trigger(list, "btnSign");
        QCOMPARE(SignState(client, next), int(ssWaiting));
    }

    void whatAColleagueHasCorrectedIsReadBeforeItIsSigned()
    {
        MainWindow client;
        client.clinic.Run("UPDATE DataRow SET SignState = 3 WHERE SignState = 1 AND DataRowID <> 904");
        const DataRowID allergy = client.clinic.Add(rcWarning, {{"Text", "Influensavaccin"}, {"DataDate", QDate(2024, 6, 1)}}, 516);
        auto &list = *Open<TfrmAttestationOverView>(client, "miAttestation;mcOverView;-1:");
        TZVTreeList &rows = *list.TreeList;
        for (const char *const chosen : {"ticked", "selected", "heading"}) {
            Select(list, 0, "2024-06-01")->SetChecked(chosen == QString("ticked"));
            if (chosen == QString("heading"))
                rows.SetSelectedRow(rows.GetFocusedRow()->GetParent()->GetIndex());
            CorrectAsSiv(client.clinic, rcWarning, allergy, "Text", QString("Latex, ") + chosen);
            list.Refresh();
            QVERIFY2(!Trigger(list, "btnSign") && !Trigger(list, "btnSignAll"), chosen);
        }
        Select(list, 0, "2024-06-01");
        CorrectAsSiv(client.clinic, rcWarning, allergy, "Text", "Latex");
        list.Refresh();
        QTest::keyClick(rows.SubTreeList, Qt::Key_Down);        // leads on from where the user was
        QVERIFY(rows.GetFocusedRow() && Preview(list).contains("Latex") && Trigger(list, "btnSign"));
        QCOMPARE(SignState(client, allergy), int(ssSigned));

        auto &documents = *Open<TfrmDocWatchOverView>(client, "miDocWatch;mcOverView;-1:");
        QVERIFY(Trigger(documents, "rdoSignV"));
        for (const bool isTicked : {true, false}) {
            Select(documents, 2, "Remiss")->SetChecked(isTicked);
            CorrectAsSiv(client.clinic, rcDocument, DataRowID(904), "Comment", isTicked ? "Fel patient" : "Rätt patient");
            documents.Refresh();
            QVERIFY(!documents.TreeList->GetCheckedCount() && !Trigger(documents, "btnSign"));
        }
    }

    void signingForOthersAndByAFormerName()
    {
        MainWindow client("karin");
        const DataRowID own = client.clinic.Add(rcWarning, {{"Text", "Latex"}, {"DataDate", QDate(2023, 1, 2)}});
        client.clinic.Run("UPDATE DataRow SET OwnerID = 14 WHERE DataRowID = ?", {own});
        client.clinic.Run("UPDATE DataRowVersion SET CreatedBy = 100014, OwnedBy = 100014 WHERE DataRowID = ?", {own});
        auto &list = *Open<TfrmAttestationOverView>(client, "miAttestation;mcOverView;-1:");
        // What he has just written waits too.
        const int listed = list.TreeList->GetRowCount();
        const DataRowID written = client.clinic.Add(rcWarning, {{"Text", "Jod"}, {"DataDate", QDate(2023, 1, 3)}});
        client.clinic.Run("UPDATE DataRow SET OwnerID = 14 WHERE DataRowID = ?", {written});
        client->GetActiveContainer()->FindModule(miWarning)->PostDataRowNew(written);
        QTRY_COMPARE(list.TreeList->GetRowCount(), listed + 1);
        QVERIFY(Type(list, "cmbCreatedBy", "Other"));
        QCOMPARE(list.TreeList->FindRow(0, "2023-01-02"), -1);
        QVERIFY(Type(list, "cmbCreatedBy", "Me"));
        QVERIFY(list.TreeList->FindRow(0, "2023-01-02") > 0);
        QVERIFY(Type(list, "cmbCreatedBy", "All") && Type(list, "cmbSignFor", "Contrasign for") && Type(list, "cmbSignForName", "Bo Strand"));
        QVERIFY(Select(list, 0, "2024-06-12") && Preview(list).contains("Såret läker"));
        QVERIFY(Trigger(list, "btnSign"));
        QCOMPARE(client.clinic.Value("SELECT Countersigned FROM DataRow WHERE DataRowID = 2051").toInt(), 1);
    }

    void theListsOfAnOpenCaseBookHearWhatIsSigned()
    {
        MainWindow client;
        client.clinic.Run("UPDATE DataRow SET SignState = CASE WHEN DataRowID = 903 THEN 1 ELSE 3 END WHERE SignState IN (1, 3)");
        client.clinic.Run("DELETE FROM DocWatch");
        client.clinic.Run("INSERT INTO DocWatch (DataRowID, WatchFrom) VALUES (903, ?)", {Today()});
        const DataRowID warning = client.clinic.Add(rcWarning, {{"Text", "Latex"}}, 515);
        client.Open("Journal:7:515#");
        TZVParty *const maria = client->GetActiveContainer()->GetParty();
        const RecordListener documents(maria, miDocument), warnings(maria, miWarning);
        client->SwitchToContainer(0);
        for (const char *const command : {"miDocWatch;mcOverView;-1:", "miAttestation;mcOverView;-1:"}) {
            auto &list = *Open<ListFrame>(client, command);
            Type(list, "cmbUser", "All");
            for (TZVTreeListRow *row = list.TreeList->GetRow(0); row; row = row->GetNext())
                row->SetChecked(row->GetRowKind() != rkGroup);
            QVERIFY(Trigger(list, "btnSign"));
        }
        QTRY_VERIFY(documents.heard.contains(QString("%1 903").arg(amDataRowSigned)));
        QTRY_VERIFY(warnings.heard.contains(QString("%1 %2").arg(amDataRowSigned).arg(warning.value)));
    }

    void whoOpensTheAttestationsAgainKeepsWhatHeHasChosen()
    {
        MainWindow client;
        client.clinic.Run("UPDATE DataRow SET SignState = 3 WHERE SignState = 1 AND RecordClass <> 80");
        const auto add = [&](int day) { client.clinic.Add(rcWarning, {{"Text", "Latex"}, {"DataDate", QDate(2024, 6, day)}}, 516); };
        add(1);
        auto &list = *Open<TfrmAttestationOverView>(client, "miAttestation;mcOverView;-1:");
        QVERIFY(Type(list, "cmbInfoType", "Warning"));
        Select(list, 0, "2024-06-01")->SetChecked(true);
        add(2);
        QCOMPARE(Open<TfrmAttestationOverView>(client, "miAttestation;mcOverView;-1:"), &list);
        QTRY_COMPARE(Lines(list, {0}).mid(1), (QStringList{" 2024-06-01", " 2024-06-02"}));
        QCOMPARE(list.TreeList->GetCheckedCount(), 1);
    }

    void draftsFollowTheCaseBooks()
    {
        MainWindow client;
        client.clinic.Run("UPDATE DataRow SET SignState = 1 WHERE SignState = 2");
        client.clinic.Run("UPDATE JournalType SET Active = 0 WHERE JournalTypeID = 7");         // no longer used, but its drafts wait
        TZVFramesetContainer *const myWork = client->GetActiveContainer();
        auto &list = *Open<TfrmDraftOverView>(client, "miDraft;mcOverView;-1:");
        DataRowID draft;
        for (const int hour : {9, 14})
            draft = client.clinic.Add(rcWarning,
                                      {{"Text", "Latex"}, {"Draft", true},
                                       {"DataDate", QVariant::fromValue(DateTime(QDate(2024, 6, 14), QTime(hour, 0)))}});
        myWork->FindModule(miWarning)->PostDataRowNew(draft);
        QTRY_COMPARE(list.TreeList->GetRowCount(), 3);
        QCOMPARE(list.findChild<QComboBox *>("cmbJournalSelect")->itemText(0), "All  (2)");
        QVERIFY(Trigger(list, "rdoDescending"));
        QCOMPARE(Lines(list, {1}).count("2024-06-14"), 2);
        list.TreeList->SetSelectedRow(2);
        QVERIFY(Trigger(list, "btnView"));
        QTRY_VERIFY(client->GetActiveContainer() != myWork && client->GetActiveContainer()->GetActiveFrame());
        QCOMPARE(client->GetActiveContainer()->GetParty()->GetPatient().patientID, PatientID(4711));
        QTRY_COMPARE(client->GetActiveContainer()->GetActiveFrame()->dataRowID, draft);
    }

    void documentsAreTrackedAndSigned()
    {
        MainWindow client;
        client.clinic.Run("UPDATE DataRow SET SignState = 3 WHERE RecordClass = 80 AND PatientID <> 515");
        client.clinic.Run("DELETE FROM DocWatch WHERE DataRowID <> 904");
        auto &waiting = *Open<TfrmAttestationOverView>(client, "miAttestation;mcOverView;-1:");
        const qsizetype waitingBefore = Lines(waiting, {1}).size();
        QPointer list = Open<TfrmDocWatchOverView>(client, "miDocWatch;mcOverView;-1:");
        QVERIFY(Type(*list, "cmbUser", "All"));
        QCOMPARE(Lines(*list, {2, 5, 6}), (QStringList{"Outgoing", " Remiss|-8|BS"}));
        QVERIFY(Preview(*list).contains("Name in list:") && Preview(*list).contains("by Bo Strand from 2024-06-03 due 2024-06-07"));
        list->findChild<QSpinBox *>("spinHits")->setValue(1);
        QVERIFY(Trigger(*list, "btnUpdate") && list->findChild<QLabel *>("lblSelection")->text().endsWith("All rows are not displayed!"));
        list->findChild<QSpinBox *>("spinHits")->clear();
        client.clinic.Run("INSERT INTO DocWatch (DataRowID, WatchFrom, DoneBefore) VALUES (902, ?, ?), (903, ?, NULL)",
                          {Today(), Today().AddDays(-1), Today().AddDays(1)});
        client->GetActiveContainer()->FindModule(miDocument)->PostNotifyCode(ncDocWatchChanged);
        QTRY_COMPARE(Lines(*list, {2, 5}), (QStringList{"Incoming", " Fråga om EKG|-1", "Outgoing", " Remiss|-8", "Future", " Outgoing", "  Svar om EKG|"}));

        QVERIFY(Trigger(*list, "rdoSignV"));
        for (const char *name : {"Fråga om EKG", "Svar om EKG", "Remiss"})
            Select(*list, 2, name)->SetChecked(true);
        QString about;
        AnswerDialog([&](QWidget &first) {
            about = first.findChild<QLabel *>("lblDocument")->text();
            AnswerDialog([](QWidget &second) { Trigger(second, "btnCancel"); });
            Trigger(first, "btnOK");
        });
        QVERIFY(Trigger(*list, "btnSign"));
        QCOMPARE((QList{SignState(client, DataRowID(902)), SignState(client, DataRowID(903)), SignState(client, DataRowID(904))}),
                 (QList<int>{ssSigned, ssWaiting, ssWaiting}));
        QVERIFY2(about.contains("Nilsson, Maria") && about.contains("Fråga om EKG"), qPrintable(about));

        // The signed document leaves the attestations too; a deleted task that has the number of another takes nothing with it.
        client->GetActiveContainer()->FindModule(miToDo)->PostDataRowDeleted(DataRowID(903));
        QCOMPARE(Open<TfrmAttestationOverView>(client, "miAttestation;mcOverView;-1:"), &waiting);
        QTRY_COMPARE(Lines(waiting, {1}).size(), waitingBefore - 1);

        // The view that a mini asks for is not the user's choice for the next time.
        QCOMPARE(Open<TfrmDocWatchOverView>(client, "miDocWatch;mcOverView;-1:Status|True"), list.data());
        QCOMPARE(list->TreeList->GetCheckedCount(), 0);
        QCOMPARE(Select(*list, 2, "Fråga om EKG")->GetParent()->GetText(0), "To confirm");
        client.clinic.Run("UPDATE Document SET Confirmed = 1 WHERE DataRowID = 902");       // as an answer does that comes as a message
        PostAppMessage({.number = amDataRowsChanged, .sender = miAll});
        QTRY_COMPARE(Select(*list, 2, "Fråga om EKG")->GetParent()->GetText(0), "To Answer");
        list->CloseFrame();
        list = Open<TfrmDocWatchOverView>(client, "miDocWatch;mcOverView;-1:");
        QVERIFY(list->findChild<QRadioButton *>("rdoWatchV")->isChecked());
        QVERIFY(Trigger(*list, "rdoSignV"));
        list->CloseFrame();
        QVERIFY(Open<TfrmDocWatchOverView>(client, "miDocWatch;mcOverView;-1:")->findChild<QRadioButton *>("rdoSignV")->isChecked());
    }
};

TEST_CLASS(TestWorkLists)
#include "worklists.moc"
