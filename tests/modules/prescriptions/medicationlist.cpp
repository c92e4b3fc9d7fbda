#include "controls/richtext/richpreview.h"
#include "frames/drugnews.h"
#include "modules/prescriptions/swedish/prescription_overview.h"
#include "modules/prescriptions/swedish/prescription_pages.h"
#include "modules/prescriptions/swedish/prescription_send.h"
#include "modules/prescriptions/swedish/prescwatch.h"
#include "reports/printdialog.h"
#include "server/datarows.h"
#include "tests/support/casebooks.h"
#include "tests/support/paintedtexts.h"
#include "tests/support/print/testprinter.h"
#include "tests/support/run/answers.h"
#include "tests/support/run/run.h"
#include "tests/support/samplesil.h"
#include "tests/support/window/window.h"
#include "tests/support/run/questions.h"

namespace {
const char overview[] = "miPrescription;mcOverView;-1:";

// Headings and the names below them.
QString Listed(const TZVTreeList &list)
{
    QStringList texts;
    for (int i = 0; i < list.GetRowCount(); ++i)
        texts << list.GetRow(i)->GetText(list.GetRow(i)->GetRowKind() == rkGroup ? 0 : 1);
    return texts.join('|');
}

void Choose(const std::function<void(TZVPrescriptionSettings &)> &change)
{
    auto settings = TZVPrescriptionSettings::Load();
    change(settings);
    settings.Save();
}

QString LastMessage(SampleClinic &clinic)
{
    return clinic.Value("SELECT Msg FROM MessageOut WHERE MsgType = 'ZRKPrescriptionSv' "
                        "ORDER BY MsgOutID DESC").toString().remove(QRegularExpression("(?<=>)\\s+(?=<)"));
}

// One after the other.
void AnswerDialogs(std::function<void(QWidget &)> first, std::function<void(QWidget &)> second)
{
    AnswerDialog([=](QWidget &dialog) {
        first(dialog);
        AnswerDialog(second);
    });
}
}

class TestMedicationList : public QObject {
    Q_OBJECT

private slots:
    void initTestCase()
    {
        RegisterModuleDataClass<TZVPrescriptionData>();
        RegisterModuleDataClass<TZVPrescWatchData>();
    }

    // Karl Persson (516) is registered twice (519).
    void drugsOfTheOtherRegistrationAreListedToo()
    {
        CaseBooks desk;
        desk.clinic.Add(10, {{"Name", "Sovprov"}, {"DataDate", QVariant::fromValue(Today())}}, 519);
        auto *const list = desk.Open<TfrmPrescriptionOverView>(overview);
        TZVTreeList &rows = *list->TreeList;
        QVERIFY2(Listed(rows).contains("|Double registered|Sovprov |Expired|"), qPrintable(Listed(rows)));
        rows.SetSelectedRow(rows.FindRow(1, "Sovprov "));
        for (const char *const button : {"btnEdit", "btnDelete", "btnNewForm", "btnDoseCh"})
            QVERIFY2(!list->findChild<QAction *>(button)->isEnabled(), button);
        const auto link = [&](const SqlValue &master) { desk.clinic.Run("UPDATE Patient SET MasterPatientID = ? WHERE PatientID = 519", {master}); };
        int refused = 0;
        SetErrorHandler([&](QObject *, std::exception_ptr) { ++refused; });
        const auto end = qScopeGuard([] { SetErrorHandler({}); });
        AnswerDialog([&](QWidget &dialog) {
            link(nullptr);                      // a colleague finds that they are two men
            Trigger(dialog, "btnOK");
            AnswerDialog([&](QWidget &again) {
                link(516);
                Trigger(again, "btnOK");
            });
        });
        QVERIFY(Trigger(*list, "btnDiscont"));
        QCOMPARE(refused, 1);
        QVERIFY2(!Listed(rows).contains("Double registered") && rows.FindRow(1, "Sovprov ") >= 0, qPrintable(Listed(rows)));
    }

    // The former dosage stands in the list as long as he may not read the new one.
    void aDosageThatHeMayNotReadIsNotChangedNorHidden()
    {
        CaseBooks desk;
        const DataRowID next = desk.clinic.Add(10, {{"Name", "Dolprov"}, {"Dosage", "2x2"}, {"ChangesDataRowID", 1102}, {"OriginDataRowID", 1102},
                                                    {"DataDate", QVariant::fromValue(Today())}}, 516);
        desk.clinic.Run("UPDATE DataRow SET UnitID = 4, OwnerID = 15, Private = ? WHERE DataRowID = ?", {true, next});
        auto *const list = desk.Open<TfrmPrescriptionOverView>(overview);
        QStringList told;
        SetErrorHandler([&](QObject *, std::exception_ptr error) {
            try {
                std::rethrow_exception(error);
            } catch (const Error &refusal) {
                told << refusal.Text();
            }
        });
        const auto end = qScopeGuard([] { SetErrorHandler({}); });
        for (const char *const button : {"btnDoseCh", "btnDiscont", "btnDelete"}) {           // without it the list would not show that he takes the drug
            list->TreeList->SetSelectedRow(list->TreeList->FindRow(1, "Dolprov 500 mg"));
            QVERIFY(Trigger(*list, button));
            QCOMPARE(std::exchange(told, {}), QStringList("Dolprov 500 mg has another dosage now, which you may not read. Ask Anna Berg."));
        }
        // A colleague was faster, and this list still shows it.
        for (const bool isDeleted : {false, true}) {
            list->TreeList->SetSelectedRow(list->TreeList->FindRow(1, "Warprov 2,5 mg"));
            if (isDeleted)
                desk.clinic.Run("UPDATE DataRow SET Deleted = 1, CancelDataRowID = NULL WHERE DataRowID = 1101");
            else
                Ask(&IPrescSV::DiscontinuePrescription, DataRowID(1101), 1, UserID(12), Now(), "INR 6");
            const Answers answers{mrCancel};
            QVERIFY(Trigger(*list, "btnDelete"));
            QCOMPARE(std::exchange(told, {}), QStringList(isDeleted ? "This dosage of Warprov 2,5 mg has been deleted since the list was read."
                                                                    : "Warprov 2,5 mg has been discontinued since the list was read."));
            desk.clinic.Run("UPDATE DataRow SET CancelDataRowID = NULL, Deleted = 0 WHERE DataRowID = 1101");
            list->Refresh();
        }
    }

    void aFormTellsDrugsOfOneNameApart()
    {
        CaseBooks desk;
        desk.clinic.Run("UPDATE PrescSV SET Name = 'Warprov', Strength = '2,5 mg', Form = 'Depottablett' WHERE Name = 'Dolprov'");
        const auto *const list = desk.Open<TfrmPrescriptionOverView>(overview);
        QVERIFY(Listed(*list->TreeList).startsWith("Continuous|Warprov 2,5 mg, Tablett|When necessary|Warprov 2,5 mg, Depottablett|"));
        QString panel;
        for (const QStringList &row : MiniRows(AskOfPatient(*list->GetParty(), &IPrescSV::GetCurrentPrescriptions)))
            panel += row.last() + '|';
        QVERIFY2(panel.contains("Warprov 2,5 mg, Tablett, ") && panel.contains("Warprov 2,5 mg, Depottablett, "), qPrintable(panel));
    }

    void changedAndDiscontinuedDrugsExpire()
    {
        CaseBooks desk;
        auto *const list = desk.Open<TfrmPrescriptionOverView>(overview);
        TZVTreeList &rows = *list->TreeList;
        QCOMPARE(Listed(rows), "Continuous|Warprov 2,5 mg|When necessary|Dolprov 500 mg|Temporary - time limited|Expired|Continuous|When necessary|"
                               "Temporary - time limited|Penprov 800 mg|Prescription forms|Warprov 2,5 mg, 100 st|Dolprov 500 mg, 2x20 st");
        rows.SetSelectedRow(3);
        AnswerDialog([](QWidget &dialog) {
            QTest::keyClicks(dialog.findChild<QPlainTextEdit *>("memCancelComm"), "Frisk");
            Trigger(dialog, "btnOK");
        });
        const Answers answers;
        QVERIFY(Trigger(*list, "btnDiscont"));
        QCOMPARE(answers.texts, QStringList("Former prescriptions on paper can still be dispensed: Dolprov 500 mg Tablett (2024-05-06, 1x3)."));
        QCOMPARE(desk.clinic.Load(10, DataRowID(1102)).Text("Comment"), "Mot ryggvärk.\r\nHögst 6 tabletter per dygn.\r\n\r\nDiscontinue comment:\r\nFrisk");

        const DataRowID next = desk.clinic.Add(10, {{"Name", "Warprov"}, {"Dosage", "2 tabletter"}, {"ChangesDataRowID", 1101}, {"OriginDataRowID", 1101},
                                                    {"DataDate", QVariant::fromValue(Today())}}, 516);
        desk.clinic.Run("UPDATE PrescSVFormLine SET Dosage = Dosage || ' when necessary' WHERE Name = 'Dolprov'");
        list->Refresh();
        for (const char *const name : {"Dolprov 500 mg", "Dolprov 500 mg, 2x20 st"})        // no heading tells it among the forms, and in a letter
            QCOMPARE(rows.GetRow(rows.FindRow(1, name))->GetText(2), "1x3 when necessary");
        const QString words = "1 tablett varannan dag, men 2 på måndagar och aldrig mer än 8 i veckan";
        const auto heightWith = [&](const QString &shortDosage, const QString &comment) {
            desk.clinic.Run("UPDATE PrescSV SET Dosage = ?, ShortDosage = ?, Comment = ? WHERE Name = 'Dolprov'", {words, shortDosage, comment});
            list->Refresh();
            rows.SetSelectedRow(rows.FindRow(1, "Dolprov 500 mg"));
            return rows.SubTreeList->visualRect(rows.SubTreeList->currentIndex()).height();
        };
        QVERIFY(heightWith({}, {}) > heightWith("1x3", {}));                    // the last words can say the opposite
        QCOMPARE(heightWith("1x3", words.repeated(9)), heightWith("1x3", words.repeated(3)));
        TZVTreeListRow *const old = rows.GetRow(rows.FindRow(1, "Warprov 2,5 mg"));
        QCOMPARE(old->GetParent()->GetParent()->GetText(0), "Expired");
        QVERIFY(old->GetCell(2)->GetFont().strikeOut && rows.FindRow(2, "2 tabletter") >= 0);       // it has no short dosage
        rows.SetSelectedRow(old->GetIndex());
        rows.SubTreeList->Copy();                               // in a letter the former dosage must not pass for the present one
        QVERIFY(QApplication::clipboard()->text().contains("\t[crossed out: " + old->GetText(2) + ']'));
        QCOMPARE(old->GetText(8), "Dosage changed " + ShownText(Today().ToQDate()) + " by AB/ ");
        rows.FullExpand();
        rows.SetSelectedRow(old->GetIndex());
        QVERIFY(!Trigger(*list, "btnDoseCh") && !Trigger(*list, "btnDiscont"));

        TestPrinter printer;
        TestPrinter::Confirm();
        list->Print();
        QVERIFY(printer.words.contains("Expired: When necessary") && printer.words.contains("Dosage changed"));
        list->findChild<QComboBox *>("cbxPrints")->setCurrentIndex(1);
        const auto print = [&] {
            AnswerDialog([](QWidget &dialog) {
                QVERIFY(Type(dialog, "memComment", "Ta med listan") && Trigger(dialog, "btnOk"));
                TestPrinter::Confirm();
            });
            list->Print();
        };
        print();
        QVERIFY(printer.words.contains("2 tabletter") && printer.words.contains("Ta med listan") && !printer.words.contains("Dolprov"));

        const QString view = desk.Open<TfrmPrescriptionView>(QString("miPrescription;mcView;vsView:%1:").arg(next.value))->findChild<TRichView *>()->toPlainText();
        QVERIFY2(view.contains(QRegularExpression("Dosage history\\W+[-\\d/]+ AB 1 tablett morgon"))
                 && view.contains("Dispenses: 3, interval 3 M"), qPrintable(view));

        const auto &bars = desk.Open<TfrmPrescriptionGraphView>(overview + QString("graph"))->findChild<MedicationChart *>()->Bars();
        QCOMPARE(bars.size(), 4);
        QVERIFY(bars[0].hint.endsWith("discontinued " + ShownText(Today().ToQDate())) && !bars[0].arrow);
        QVERIFY(bars[2].arrow && bars[2].color == Qt::blue && bars[2].place.top() == bars[3].place.top());

        // The patient does not go back to the former dosage when whoever prints may not read the new one.
        desk.clinic.Run("UPDATE DataRow SET UnitID = 4, OwnerID = 18, Private = ? WHERE DataRowID = ?",
                        {true, desk.clinic.Add(10, {{"Name", "Warprov"}, {"Dosage", "3 tabletter"}, {"ChangesDataRowID", next.value},
                                                       {"DataDate", QVariant::fromValue(Today())}}, 516)});
        list->Refresh();
        print();
        QVERIFY(printer.words.contains("Warprov") && !printer.words.contains("tabletter"));
        desk.Open<TfrmPrescriptionGraphView>(overview + QString("graph"))->Refresh();
        QVERIFY2(bars[2].arrow && bars[2].hint.contains("dosage changed"), qPrintable(bars[2].hint));       // it is still taken, as the list says
    }

    // What a colleague has changed is signed by whoever has opened it since, by "Edit" as well. An editor that was open before shows what it was.
    void whoeverEditsADrugHasReadIt()
    {
        CaseBooks desk;
        const SampleSil sil(desk.clinic);
        auto *const list = desk.Open<TfrmPrescriptionOverView>(overview);
        for (const auto &[before, since] : {std::pair{false, false}, {false, true}, {true, true}}) {
            const DataRowID id = desk.clinic.Add(10, {{"Name", "Sovprov"}, {"DataDate", QVariant::fromValue(Today())}}, 516);
            list->Refresh();
            list->TreeList->SetSelectedRow(list->TreeList->FindRow(1, "Sovprov "));
            if (before) {
                QVERIFY(Trigger(*list, "btnEdit"));
                desk.active->ShowFrame(list);
            }
            {
                const RecordClass &type = desk.clinic.server.Class(10);
                Call call(desk.clinic.store, desk.clinic.Login("bo", 3), type.Module(), Call::Write);
                Recordset drug = DataRows(call).Get(type, id);
                drug.Set("Comment", "Till natten");
                drug.Post();
                DataRows(call).Save(type, drug);
                call.Commit();
            }
            list->Refresh();
            if (since) {
                QVERIFY(Trigger(*list, "btnEdit"));
                QApplication::processEvents();
                QVERIFY(desk.active->GetActiveFrame() != list);
                desk.active->GetActiveFrame()->CloseFrame();
            }
            bool isRefused = false;
            SetErrorHandler([&](QObject *, std::exception_ptr) { isRefused = true; });
            const bool triggered = Trigger(*list, "btnSign");
            SetErrorHandler({});
            QVERIFY(triggered && isRefused == (before || !since));
        }
    }

    void aFormIsDeletedOnceForAllItsLines()
    {
        CaseBooks desk;
        auto *const list = desk.Open<TfrmPrescriptionOverView>(overview);
        list->TreeList->FullExpand();
        for (const int row : {11, 12})
            list->TreeList->GetRow(row)->SetChecked(true);
        Answers answers{mrOk};
        QVERIFY(Trigger(*list, "btnDelete"));
        QCOMPARE(Questions(answers), (QStringList{"Do you want to delete 2 registrations?", "If the prescription of Warprov 2,5 mg Tablett, Dolprov 500 mg Tablett was printed, the paper can still be dispensed.\r\n"
                                                                    "No valid prescription of Warprov 2,5 mg Tablett, Dolprov 500 mg Tablett in the present dosage is known."}));
        QVERIFY(answers.texts[0].contains("\r\nDolprov 500 mg, 2x20 st"));
        QVERIFY(Listed(*list->TreeList).endsWith("Penprov 800 mg|Prescription forms"));
    }

    void whoeverDeletesADrugHearsWhatBecomesOfItsPrescription()
    {
        for (const bool hasLeft : {false, true}) {
            CaseBooks desk;
            desk.clinic.Run("UPDATE PrescSVForm SET AddressID = 1101");
            desk.clinic.Run("UPDATE PrescSetting SET PasswordRequired = ?", {false});
            Choose([](auto &settings) { settings.prescriberType = "LAK"; });
            QVERIFY(desk.Show(516).GetParty()->FindModule(miPrescription)->ProcessDataRow(DataRowID(1104)));
            if (hasLeft)
                desk.clinic.Run("UPDATE MessageOut SET AckRecv = Created");
            auto *const list = desk.Open<TfrmPrescriptionOverView>(overview);
            list->TreeList->FullExpand();
            QList<TZVTreeListRow *> drugAndForm;
            for (int i = 0; i < list->TreeList->GetRowCount(); ++i)
                if (list->TreeList->GetRow(i)->GetText(1).startsWith("Dolprov 500 mg"))
                    drugAndForm << list->TreeList->GetRow(i);
            for (TZVTreeListRow *const row : drugAndForm)
                row->SetChecked(true);
            {
                const Answers both{mrOk, mrCancel};
                QVERIFY(Trigger(*list, "btnDelete"));
                QCOMPARE(Questions(both), QStringList({"This has been sent. Deleting withdraws it only if the receiver has not fetched it yet; "
                                                       "otherwise somebody must call there.",
                                                       "Do you want to delete 2 registrations?"}));
            }
            drugAndForm[1]->SetChecked(false);
            const Answers answers{mrOk};
            QVERIFY(Trigger(*list, "btnDelete"));
            const QString told = hasLeft ? "Former prescriptions can still be dispensed: Dolprov 500 mg Tablett (2024-06-15, Apoteksombudet, 1x3). A call"
                                         : "Former prescriptions on paper can still be dispensed: Dolprov 500 mg Tablett (2024-05-06, 1x3).\r\n"
                                           "The prescription of Dolprov 500 mg Tablett that waited does not leave any more.\r\nYou still have to send: Warprov";
            QVERIFY2(answers.texts.size() == 2 && answers.texts[1].startsWith(told), qPrintable(answers.texts.join('|')));
        }
    }

    void aDrugThatIsNotDeletedSilencesNothing()
    {
        CaseBooks desk;
        auto *const list = desk.Open<TfrmPrescriptionOverView>(overview);
        for (const char *const drug : {"Warprov 2,5 mg", "Dolprov 500 mg"})
            list->TreeList->GetRow(list->TreeList->FindRow(1, drug))->SetChecked(true);
        {
            Call call(desk.clinic.store, desk.clinic.Login("bo", 3), miPrescription, Call::Write);
            Recordset drug = DataRows(call).Get(desk.clinic.server.Class(10), DataRowID(1101));
            drug.Set("Comment", "Till natten");
            drug.Post();
            DataRows(call).Save(desk.clinic.server.Class(10), drug);
            call.Commit();
        }
        int refused = 0;
        SetErrorHandler([&](QObject *, std::exception_ptr) { ++refused; });
        const auto end = qScopeGuard([] { SetErrorHandler({}); });
        const Answers answers{mrOk};
        QVERIFY(Trigger(*list, "btnDelete") && refused == 1);
        QVERIFY2(answers.texts.size() == 2 && answers.texts[1].contains("Dolprov") && !answers.texts[1].contains("Warprov"), qPrintable(answers.texts.join('|')));
    }

    void thePatientsPageReachesTheOpenList()
    {
        CaseBooks desk;
        auto *const list = desk.Open<TfrmPrescriptionOverView>(overview);
        const QWidget *const mark = list->findChild<QWidget *>("ImageApoDos");
        QVERIFY(!mark->isVisible());
        TfrmPrescriptionPatientAttributes page(nullptr);
        page.SetModuleID(miPrescription);
        page.SetPatientID(PatientID(516));
        page.Activate();
        page.show();
        QVERIFY(!page.IsModified());
        QVERIFY(Trigger(page, "cbApoDos") && Type(page, "cmbLanguage", "finska") && Type(page, "edtDelivery", "Hemsjukvården"));
        page.Save();
        QTRY_VERIFY(mark->isVisible());
        QCOMPARE(desk.clinic.Value("SELECT Language || PharmacyID FROM PrescSVPatient WHERE PatientID = 516").toString(), "FI7");
        TRichView shown;
        desk.active->FindModule(miPrescription)->CreateModuleFrame(nullptr, TZVOpenModuleCommand(miPrescription, mcPatientPreView), &shown);
        QCOMPARE(shown.toPlainText().remove(QChar::ObjectReplacementCharacter).simplified(), "Prescription info (SV) APODOS Delivery location: "
                 "Hemsjukvården Language: finska Local pharmacy: Apoteket Norr Norra torget 2 111 11 Norrstad");
        QVERIFY(Type(page, "edtDelivery", ""));
        QVERIFY(Trigger(page, "cbApoDos") && Trigger(page, "btnClear"));
        page.findChild<QComboBox *>("cmbLanguage")->setCurrentIndex(0);
        page.Save();
        QVERIFY(!desk.clinic.Value("SELECT 1 FROM PrescSVPatient WHERE PatientID = 516").isValid());

        // What a colleague has entered since is not taken back.
        desk.clinic.Run("INSERT INTO PrescSVPatient (PatientID, ApoDos) VALUES (516, 1)");
        QVERIFY(Type(page, "edtInfo", "Tål inte laktos"));
        QVERIFY_THROWS_EXCEPTION(FacadeError, page.Save());
        QVERIFY(page.IsModified() && desk.clinic.Value("SELECT ApoDos FROM PrescSVPatient WHERE PatientID = 516").toInt());
    }

    void settingsKeepTheRegionWithoutSil()
    {
        CaseBooks desk;
        SampleSil sil(desk.clinic);
        sil.Stop();
        Choose([](auto &settings) { settings.regionID = 4; });
        TZVPrescriptionSettingsFrame page(nullptr);
        page.SetModuleID(miPrescription);
        Answers answers;
        page.LoadSettings();
        page.show();
        page.ShowPage(2);
        QCOMPARE(answers.texts.size(), 1);
        const QString why = "SIL server connection failed.\r\nThe drug service at " + sil.address + " does not answer: ";
        QVERIFY2(answers.texts[0].startsWith(why), qPrintable(answers.texts[0]));
        QVERIFY(Type(page, "cmbPrescriberType", "Leg läkare") && Trigger(page, "rbPlusGiro"));
        page.findChild<QSpinBox *>("edFee")->setValue(1200);
        QVERIFY(!page.ValidateSettings());
        page.findChild<QSpinBox *>("edFee")->setValue(120);
        page.SaveSettings();
        const auto stored = TZVPrescriptionSettings::Load();
        QCOMPARE(std::tuple(stored.regionID, stored.prescriberType, stored.accountType, stored.prescriberFee), std::tuple(4, "LAK", 2, 120));

        desk.clinic.Run("UPDATE PrescSetting SET PlusGiroCode = NULL");
        TZVPrescriptionSettingsFrame next(nullptr);
        next.SetModuleID(miPrescription);
        next.LoadSettings();
        QVERIFY(next.findChild<QRadioButton *>("rbNone")->isChecked() && !next.IsModified() && !Trigger(next, "rbPlusGiro"));
        next.findChild<QCheckBox *>("cbReminder")->click();
        next.SaveSettings();
        QCOMPARE(TZVPrescriptionSettings::Load().accountType, int(atNoAccount));
    }

    void linesAreCutIntoForms()
    {
        CaseBooks desk;
        desk.clinic.Run("UPDATE Term SET TermName = 'Kod ' || TermID WHERE TermID IN (801, 902)");        // each clinic words them as it likes
        desk.clinic.Run("UPDATE PatientAddress SET CareOf = 'Fam. Ek' WHERE PatientID = 516");
        desk.clinic.Run("UPDATE Unit SET Address1 = '', ZipCode = '', City = '' WHERE UnitID = 3");
        TZVParty party;
        desk.session.Open(party, 516);
        TestPrinter printer;
        QStringList printed;
        const auto print = Printers().print;
        Printers().print = [&](const auto &setup, const auto &pages) {
            print(setup, pages);
            printed << setup.printerName + ':' + printer.words.split(' ').filter("Prov").join("");
        };
        TZVFormPrescPrint dialog(nullptr, miPrescription);
        dialog.party = &party;
        dialog.header = PrescPrintHeader(party.workFor, "Hämtas av dottern", "FI");
        dialog.lines = PrescPrintRows();
        for (const int type : {0, 1, 7, 0, 0}) {
            dialog.lines.Append();
            dialog.lines.Set("Name", QString("Prov%1").arg(dialog.lines.RecordCount()));
            dialog.lines.Set("PrescriptionType", type);
            dialog.lines.Post();
        }
        const Recordset lines = dialog.lines.Clone();
        QTimer confirming;
        connect(&confirming, &QTimer::timeout, this, [&] {
            if (QWidget *const modal = QApplication::activeModalWidget(); modal == &dialog)
                Type(dialog, "cmbDrugX", "Label printer") && Trigger(dialog, "btnOk");
            else if (auto *const other = qobject_cast<QDialog *>(modal))
                QTest::keyClick(other, Qt::Key_Return);
        });
        confirming.start(10);
        TZVppPrintDialog::SetLastPrinterName("Label printer");
        QVERIFY(dialog.Execute());
        QCOMPARE(printed, QStringList({"Laser:Prov1Prov4", "Label printer:Prov2", "Laser:Prov5"}));
        QCOMPARE(TZVppPrintDialog::GetLastPrinterName(), "Label printer");      // of all other papers
        for (const char *const text : {"Hämtas av dottern", "finska", "9000012", "900003", "C/O Fam. Ek, Hamngatan", "Norra enheten Phone"})
            QVERIFY2(printer.words.contains(text), text);
        QVERIFY(PrintReminder(&party, {}, "Prescription_Reminder", lines));
    }

    void aPrintingThatIsBrokenOffNamesTheFormsThatAreOut()
    {
        CaseBooks desk;
        TZVParty party;
        desk.session.Open(party, 516);
        TestPrinter printer;
        int asked = 0;
        TZVFormPrescPrint dialog(nullptr, miPrescription);
        dialog.party = &party;
        dialog.header = PrescPrintHeader(party.workFor, {}, {});
        dialog.lines = PrescPrintRows();
        dialog.mayPrint = [&] { return ++asked; };
        for (const char *const name : {"Prov1", "Prov2", "Prov3"}) {
            dialog.lines.Append();
            dialog.lines.Set("Name", name);
            dialog.lines.Set("PrescriptionType", 0);
            dialog.lines.Post();
        }
        AnswerDialogs([](QWidget &printers) { Trigger(printers, "btnOk"); }, [](QWidget &first) {
            AnswerDialog([](QWidget &second) { second.close(); });
            Trigger(first, "btnOK");
        });
        const Answers answers;
        QVERIFY(!dialog.Execute());
        QCOMPARE(std::tuple(printer.jobs, asked), std::tuple(1, 1));
        QVERIFY2(answers.texts.value(0).endsWith("Prov1\r\nProv2") && answers.texts.size() == 1, qPrintable(answers.texts.join('|')));
    }

    void theSendDialogWaitsForWhatIsMissing()
    {
        CaseBooks desk;
        TZVParty party;
        desk.session.Open(party, 516);
        Choose([](auto &settings) { settings.prescriberType = "LAK", settings.prescriberFee = 120; });
        Answers answers;
        AnswerDialogs([](QWidget &dialog) {
            QVERIFY(!Trigger(dialog, "btnOK") && Type(dialog, "EditPassword", "fel") && Trigger(dialog, "btnOK") && dialog.isVisible());
            QVERIFY(Type(dialog, "EditPassword", "prova") && Trigger(dialog, "btnOK"));
        }, [](QWidget &dialog) {
            const auto close = qScopeGuard([&] { dialog.isVisible() && dialog.close(); });
            const auto faults = [&] { return dialog.findChild<QPlainTextEdit *>("MemoError")->toPlainText(); };
            QCOMPARE(faults(), "");
            QVERIFY(Trigger(dialog, "cbPrescFee"));
            QCOMPARE(faults(), "Setting for PlusGiro or Bankgiro missing.");
            QVERIFY(Trigger(dialog, "cbPrescFee") && Type(dialog, "cmbReciver", "Apoteket Söder"));
            QCOMPARE(faults(), "Patient: Codenumber is invalid.");
            QVERIFY(!Trigger(dialog, "btnOK") && Trigger(dialog, "cbDeliveryLoc"));
            QCOMPARE(dialog.findChild<QComboBox *>("cmbReciver")->count(), 1);
            QVERIFY(Type(dialog, "cmbReciver", "Apoteksombudet") && !Trigger(dialog, "btnOK") && Type(dialog, "edtDeliveryLoc", "Lanthandeln") && Trigger(dialog, "btnOK"));
        });
        const auto choice = TZVPrescSvSend::Execute(nullptr, party, {.names = {"Dolprov"}});
        QCOMPARE(answers.texts, QStringList("The password is incorrect. Please retype your password."));
        QVERIFY(choice);
        QCOMPARE(std::tuple(choice->receiver.value, choice->deliveryLocation, choice->fee), std::tuple(1101, "Lanthandeln", 0));

        // A correction goes where the prescription went, whoever got the last one. A new one (0) goes to nobody unasked when who got the last one is closed.
        desk.clinic.Run("UPDATE PrescSetting SET PasswordRequired = ?", {false});
        desk.clinic.Run("UPDATE Address SET Active = 0 WHERE AddressID = 7");
        Choose([](auto &settings) { settings.msgReceiver = AddressID(7); });
        for (const auto &[receiver, name] : {std::pair(8, "Apoteket Söder"), {1101, "Apoteksombudet"}, {1, ""}, {0, ""}}) {
            QString proposed = "none";
            AnswerDialog([&](QWidget &dialog) { proposed = dialog.findChild<QComboBox *>("cmbReciver")->currentText(), dialog.close(); });
            TZVPrescSvSend::Execute(nullptr, party, {.receiver = AddressID(receiver)});
            QCOMPARE(proposed, name);
        }
    }

    void aStoredFormBecomesItsMessage()
    {
        CaseBooks desk;
        TZVdaModule *const module = desk.Show(516).GetParty()->FindModule(miPrescription);
        desk.clinic.Run("UPDATE PrescSVForm SET AddressID = 1101, Fee = 120, DeliveryLocation = 'Lanthandeln'");
        desk.clinic.Run("UPDATE PrescSVFormLine SET Iteration = 2, IterationInterval = 2, IterationIntervalPeriod = 'W', Substitute = 1, StartPackage = 1, "
                        "Dosage = ? WHERE SortOrder = 2", {"<Ma on fr> 2\r\n1 övriga dagar"});
        desk.clinic.Run("UPDATE PrescSV SET Dosage = ? WHERE DataRowID = 1102", {"<Ma on fr> 2\r\n1 övriga dagar"});
        Answers answers;
        QVERIFY(!module->ProcessDataRow(DataRowID(1104)));
        QCOMPARE(answers.texts, QStringList("Setting for PlusGiro or Bankgiro missing.\r\nSetting for prescriber type missing.\r\n"));
        Choose([](auto &settings) { settings.prescriberType = "LAK", settings.accountType = atPlusGiro; });
        AnswerDialog([](QWidget &password) { Trigger(password, "btnCancel"); });
        QVERIFY(!module->ProcessDataRow(DataRowID(1104)));
        desk.clinic.Run("UPDATE PrescSetting SET PasswordRequired = ?", {false});
        QVERIFY(module->ProcessDataRow(DataRowID(1104)));
        const QString message = LastMessage(desk.clinic), plusGiro = desk.clinic.Value("SELECT PlusGiroCode FROM PrescSetting").toString();
        for (const QString &part : QStringList{
                 "<DeliveryLocationType>MAI</DeliveryLocationType><Fee><PaymentAccount><Type>PGI</Type><Value>" + plusGiro
                     + "</Value></PaymentAccount><Amount>120</Amount><AmountUnit>SEK</AmountUnit><Type>ARV</Type></Fee>"
                       "<Prescriber><WorkPlaceCode>900003</WorkPlaceCode><Code>9000012</Code><Type>LAK</Type></Prescriber>",
                 "<InstructionForUse>&lt;Ma on fr&gt; 2; 1 övriga dagar</InstructionForUse><Package><Benefit>R</Benefit><ProductID>100011</ProductID><ProductIdType>NVN</ProductIdType>"
                 "<Quantity>2</Quantity></Package><Iteration><DispensingRepeat>2</DispensingRepeat><TimeInterval>2</TimeInterval><TimeUnit>V</TimeUnit></Iteration>"
                 "<SubstitutionType>EBY</SubstitutionType><SubstitutionType>PRO</SubstitutionType><ValidPeriod>2025-05-06</ValidPeriod></Item>"})
            QVERIFY2(message.contains(part), qPrintable(message));
        desk.clinic.Run("UPDATE PrescSVForm SET Fee = 0");
        for (const char *const table : {"PrescSV", "PrescSVFormLine"})          // older ones have the short dosage alone
            desk.clinic.Run(QString("UPDATE %1 SET Dosage = NULL").arg(table));
        QVERIFY(module->ProcessDataRow(DataRowID(1104)) && !LastMessage(desk.clinic).contains("<Fee>"));
        QVERIFY2(LastMessage(desk.clinic).contains("<InstructionForUse>1x3</InstructionForUse>"), qPrintable(LastMessage(desk.clinic)));
        desk.clinic.Run("DELETE FROM PrescSVFormPackage");
        QVERIFY(!module->ProcessDataRow(DataRowID(1104)));
        QCOMPARE(answers.texts.last(), "No article found");
        desk.clinic.Run("UPDATE DataRow SET Deleted = 1 WHERE DataRowID = 1104");
        QVERIFY(!module->ProcessDataRow(DataRowID(1104)));
        QCOMPARE(answers.texts.last(), "The prescription has been deleted.");
    }

    void telephonedPrescriptionsLeaveTheList_data()
    {
        QTest::addColumn<QString>("login");
        QTest::addColumn<bool>("signs");
        QTest::newRow("prescriber") << "anna" << true;
        QTest::newRow("secretary") << "siv" << false;
    }
    void telephonedPrescriptionsLeaveTheList()
    {
        QFETCH(QString, login);
        QFETCH(bool, signs);
        CaseBooks desk({}, login);
        const DataRowID aid = desk.clinic.Add(280, {{"DeliveryType", "T"}}, 514);
        desk.clinic.Run("UPDATE PrescSVForm SET DeliveryType = 'T', AddressID = 7");
        desk.clinic.Run("UPDATE PrescSVFormLine SET ShortDosage = NULL WHERE Name = 'Dolprov'");
        desk.clinic.Run("UPDATE PrescSVFormLine SET Dosage = Dosage || 'when necessary' WHERE Name = 'Warprov'");
        desk.clinic.Run("UPDATE PrescSV SET WhenNecessary = 1 WHERE Name = 'Warprov'");
        desk.clinic.Run("UPDATE DataRow SET SignState = 1, FirstSignedVersion = 0 WHERE DataRowID = 1104");
        desk.clinic.Run("UPDATE DataRowVersion SET SignedBy = NULL WHERE DataRowID = 1104");
        desk.clinic.Run("DELETE FROM DataRowSignature WHERE DataRowID = 1104");
        desk.Show(0, 0);
        auto *const list = desk.Open<TfrmPrescWatchOverView>("miPrescWatch;mcOverView;-1:");
        const QString listed = Listed(*list->TreeList);
        QVERIFY2(listed.contains(QRegularExpression("^No pharmacy choosen\\|Berg, Anna [^|]+\\|Apoteket Norr, Phone: 08-465 004 77\\|Persson, Karl [^|]+\\|"
                                                    "Warprov, Tablett, 2,5 mg\\|Dolprov, Tablett, 500 mg$")), qPrintable(listed));
        QCOMPARE(list->TreeList->GetRow(4)->GetText(2) + '|' + list->TreeList->GetRow(5)->GetText(2), "1+0+0 when necessary|1 tablett 3 gånger om dagen");
        const DataRowID next = desk.clinic.Add(10, {{"Name", "Warprov"}, {"Dosage", "2 tabletter"}, {"ChangesDataRowID", 1101},
                                                    {"OriginDataRowID", 1101}}, 516);
        list->Refresh();
        QCOMPARE(list->TreeList->GetRow(4)->GetText(2) + '|' + list->TreeList->GetRow(5)->GetText(2),
                 "Discontinued, or another dosage now|1 tablett 3 gånger om dagen");
        desk.clinic.Run("UPDATE DataRow SET Deleted = 1 WHERE DataRowID = ?", {next});
        const DataRowID paper = desk.clinic.Add(11, {{"DeliveryType", "P"}}, 516);
        desk.clinic.Run("INSERT INTO PrescSVFormLine (DataRowID, Version, SortOrder, Name, Strength, Form, Dosage, PrescDataRowID) "
                        "SELECT ?, 1, 1, Name, Strength, Form, Dosage, PrescDataRowID FROM PrescSVFormLine WHERE Name = 'Dolprov'", {paper});
        list->Refresh();
        QVERIFY(list->TreeList->GetRow(4)->GetText(2).startsWith("1+0+0"));
        QCOMPARE(list->TreeList->GetRow(5)->GetText(2), "In another prescription now");
        list->TreeList->SetSelectedRow(5);
        list->TogglePreView();
        QVERIFY(list->findChild<TRichView *>()->toPlainText().contains("2x20 st"));
        QTest::keyClick(list->TreeList->SubTreeList, Qt::Key_Space);
        QCOMPARE(list->TreeList->GetCheckedCount(), 2);         // the whole prescription leaves the list
        QVERIFY(Trigger(*list, "btnEdit"));
        QCOMPARE(list->TreeList->GetRowCount(), 2);
        QCOMPARE(desk.clinic.Load(11, DataRowID(1104)).Int("SignedBy") > 0, signs);
        QVERIFY(!desk.clinic.Load(280, aid).Bool("Done"));
        desk.clinic.Run("UPDATE Patient SET MasterPatientID = 516 WHERE PatientID = 514");         // who he is was found out later
        list->Refresh();
        QVERIFY2(Listed(*list->TreeList).contains("Persson, Karl"), qPrintable(Listed(*list->TreeList)));
    }

    void aDosageIsReadOutWhole()
    {
        CaseBooks desk;
        desk.clinic.Run("UPDATE PrescSVForm SET DeliveryType = 'T', AddressID = 7");
        for (const char *const table : {"PrescSV", "PrescSVFormLine"})
            desk.clinic.Run(QString("UPDATE %1 SET ShortDosage = NULL, Dosage = ? WHERE Name = 'Dolprov'").arg(table),
                            {QString("1 tablett morgon, ").repeated(12) + "when necessary"});
        desk.Show(0, 0);
        QWidget *const list = desk.Open<TfrmPrescWatchOverView>("miPrescWatch;mcOverView;-1:")->TreeList->SubTreeList->viewport();
        QTRY_VERIFY2(PaintedTexts(*list).texts.join(' ').endsWith("when necessary"), qPrintable(PaintedTexts(*list).texts.join('|')));
    }

    void aPrescriptionChangedMeanwhileStaysOnTheTelephoneList()
    {
        CaseBooks desk;
        desk.clinic.Run("UPDATE PrescSVForm SET DeliveryType = 'T', AddressID = 7");
        desk.Show(0, 0);
        auto *const list = desk.Open<TfrmPrescWatchOverView>("miPrescWatch;mcOverView;-1:");
        list->TreeList->SetSelectedRow(2);
        auto [head, lines, packages] = Ask(&IPrescSV::GetPrescriptionForm, DataRowID(1104));
        lines.Set("QuantityText", "2 askar");
        lines.Post();
        Ask(&IPrescSV::SavePrescriptionForm, head, lines, packages);
        Answers answers;
        QVERIFY(Trigger(*list, "btnEdit"));
        QVERIFY(answers.texts.value(0).contains("Persson, Karl") && !Trigger(*list, "btnEdit"));       // once more, untold
        QVERIFY(!desk.clinic.Load(11, DataRowID(1104)).Bool("Done"));
        // Who has not read that the pharmacy has got a drug otherwise has not told it to stop that.
        QStringList sentSo;
        for (const QString dosage : {"2 till natten", "3 till natten"}) {
            sentSo.prepend("Dolprov 500 mg Tablett (2024-06-15, " + dosage + ')');
            const DataRowID sent = desk.clinic.Add(11, {{"DeliveryType", "E"}}, 516);
            desk.clinic.Run("INSERT INTO PrescSVFormLine (DataRowID, Version, SortOrder, Name, Strength, Form, Dosage, PrescDataRowID) "
                            "SELECT ?, 1, 1, Name, Strength, Form, ?, PrescDataRowID FROM PrescSVFormLine "
                            "WHERE DataRowID = 1104 AND Version = 1 AND SortOrder = 2", {sent, dosage});
            list->TreeList->SetSelectedRow(2);
            QVERIFY(Trigger(*list, "btnEdit") && list->TreeList->GetRowCount() == 5);
            QCOMPARE(list->TreeList->GetRow(3)->GetText(2), "1x3");
            QCOMPARE(list->TreeList->GetRow(4)->GetText(0), "The pharmacy still has " + sentSo.join(", "));
        }
        TZVCustomcxTreeList *const rows = list->TreeList->SubTreeList;
        const QSignalSpy opened(rows, &TZVCustomcxTreeList::RowDblClick);
        list->TreeList->SetSelectedRow(4);          // this belongs to its drug, and opens the prescription as well
        list->Refresh();
        QCOMPARE(list->TreeList->GetSelectedRow(), 4);
        QTest::mouseDClick(rows->viewport(), Qt::LeftButton, {}, rows->visualRect(rows->currentIndex()).center());
        QCOMPARE(opened.size(), 1);
        Ask(&IPrescSV::DiscontinuePrescription, DataRowID(1102), 1, UserID(12), Now(), "Utslag");
        list->TreeList->SetSelectedRow(2);
        QVERIFY(Trigger(*list, "btnEdit"));
        QVERIFY(answers.texts.size() == 4 && !Trigger(*list, "btnEdit") && !desk.clinic.Load(11, DataRowID(1104)).Bool("Done"));
        // What was told before is not chosen any more when the list is read again, and "Ready" does not take what stands there now.
        list->TreeList->SetSelectedRow(2);
        auto [newest, drugs, boxes] = Ask(&IPrescSV::GetPrescriptionForm, DataRowID(1104));
        drugs.Set("QuantityText", "3 askar");
        drugs.Post();
        Ask(&IPrescSV::SavePrescriptionForm, newest, drugs, boxes);
        list->Refresh();
        QVERIFY(!Trigger(*list, "btnEdit"));
        list->TreeList->SetSelectedRow(3);
        list->TreeList->GetRow(3)->SetChecked(true);
        Ask(&IPrescSV::DiscontinuePrescription, DataRowID(1101), 1, UserID(12), Now(), "INR 6");
        list->Refresh();
        QCOMPARE(list->TreeList->GetCheckedCount(), 0);
        QVERIFY(!Trigger(*list, "btnEdit"));
        list->TreeList->SetSelectedRow(2);
        QVERIFY(Trigger(*list, "btnEdit"));
        QCOMPARE(list->TreeList->GetRowCount(), 0);
    }

    // Who has it open reads out what stands there.
    void theOpenTelephoneListFollowsADosageThatIsDeleted()
    {
        CaseBooks desk;
        desk.clinic.Run("UPDATE PrescSVForm SET DeliveryType = 'T'");
        desk.clinic.Add(10, {{"Name", "Warprov"}, {"Dosage", "2 tabletter"}, {"ChangesDataRowID", 1101}, {"OriginDataRowID", 1101}}, 516);
        TZVFramesetContainer &work = desk.Show(0, 0);
        auto *const telephone = desk.Open<TfrmPrescWatchOverView>("miPrescWatch;mcOverView;-1:");
        const auto dosage = [&] { return telephone->TreeList->GetRow(2)->GetText(2); };
        QCOMPARE(dosage(), "Discontinued, or another dosage now");
        desk.Show(516);
        auto *const list = desk.Open<TfrmPrescriptionOverView>(overview);
        list->TreeList->SetSelectedRow(1);
        const Answers answers{mrOk};
        QVERIFY(Trigger(*list, "btnDelete"));
        desk.GoTo(work);
        QTRY_COMPARE(dosage(), "1+0+0");
    }

    void noOtherPrescriptionTakesThePlaceOfADeletedOne()
    {
        CaseBooks desk;
        desk.clinic.Run("UPDATE AidProv SET DeliveryType = 'T'");
        desk.Show(0, 0);
        auto *const list = desk.Open<TfrmPrescWatchOverView>("miPrescWatch;mcOverView;-1:");
        QVERIFY(Listed(*list->TreeList).contains(QRegularExpression("\\|Teststicka [^|]+\\|Persson, Karl [^|]+\\|Glutenfritt [^|]+$")));
        list->TreeList->SetSelectedRow(2);
        desk.clinic.Run("UPDATE DataRow SET Deleted = 1 WHERE DataRowID = 1105");
        Answers answers;
        QVERIFY(Trigger(*list, "btnEdit"));
        QVERIFY2(answers.texts.value(0).endsWith("Tell the pharmacy what has changed."), qPrintable(answers.texts.join('|')));
        QVERIFY(list->TreeList->GetRowCount() == 3 && !Trigger(*list, "btnEdit"));
        QVERIFY(!desk.clinic.Load(280, DataRowID(1106)).Bool("Done"));
    }

    void aSecretarysFormWaitsForThePrescriber()
    {
        CaseBooks desk({}, "siv");
        TZVdaModule *const module = desk.Show(516).GetParty()->FindModule(miPrescription);
        desk.clinic.Run("UPDATE PrescSVForm SET AddressID = 7, PrescribersComment = 'Vid smärta, dock högst per dygn 1000 mg'");
        Answers answers;
        QVERIFY(!module->ProcessDataRow(DataRowID(1104)));
        QCOMPARE(answers.texts, QStringList("Field Information missing or exceeds maximum length(35).\r\n"      // the pharmacy would read 100
                                            "Setting for prescriber type missing.\r\n"));                       // Anna's settings count
        QVERIFY(SendPrescriptionMessage(DataRowID(1104)) && LastMessage(desk.clinic).isEmpty());
        QVERIFY(!MaySendFor(UserDataID(100012)) && MaySendFor(UserDataID(100015)));        // no reminder says that Anna has prescribed it
        QCOMPARE(desk.clinic.Value("SELECT Description FROM ToSend WHERE DataRowID = 1104").toString(), "Prescription form");
        // Who has corrected it hears who is to send it.
        desk.clinic.Run("UPDATE DataRowVersion SET Version = 2 WHERE DataRowID = 1104");
        for (const char *const table : {"PrescSVForm", "PrescSVFormLine", "PrescSVFormPackage"})
            desk.clinic.Run(QString("UPDATE %1 SET Version = 2 WHERE DataRowID = 1104").arg(table));
        desk.clinic.Run("UPDATE DataRow SET LastVersion = 2 WHERE DataRowID = 1104");
        QVERIFY(SendPrescriptionMessage(DataRowID(1104)) && answers.texts.last().contains("on the \"To send\" list of "));
        // Also when it cannot leave as it stands: she may not send the new form either.
        desk.clinic.Run("UPDATE PrescSV SET Dosage = '1 tablett' WHERE DataRowID = 1102");
        QCOMPARE(DrugNews::WhoSends(GetSent(DataRowID(1104))), "Still to be sent, on the \"To send\" list of Anna Berg: Dolprov 500 mg Tablett, Warprov 2,5 mg Tablett. "
                                                      "\"New form/Copy\" sends what you tick on the medication list.");
    }

    void numbersAndIntervals()
    {
        for (const auto &[number, valid] : {std::pair("191212121212", true), {"191212121213", false}, {"1212121212", false}, {"191212721219", false},
                                            {"19121212-1212", false}, {"19510630T055", false}})
            QVERIFY2(CheckPersonalIdentityNumber(number) == valid, number);
        QVERIFY(!CheckMod10Number("0") && !CheckMod10Number("000") && !CheckMod10Number("1 8") && CheckMod10Number("18"));
        const QDate first(2024, 3, 15);
        QVERIFY(CheckDispenseWithinYear(3, 6, perMonth, first) && !CheckDispenseWithinYear(3, 7, perMonth, first));
        QVERIFY(CheckDispenseWithinYear(14, 4, perWeek, first) && !CheckDispenseWithinYear(15, 4, perWeek, first)
                && CheckDispenseWithinYear(99, 1, perMonth, first));
        const DateTime grown = Today().AddDays(-30 * 365), old = Today().AddDays(-60 * 365);
        QVERIFY(IsFertileAgeWoman("F", grown) && IsFertileAgeWoman("", grown) && IsFertileAgeWoman("", EmptyDate));
        QVERIFY(!IsFertileAgeWoman("M", grown) && !IsFertileAgeWoman("M", EmptyDate) && !IsFertileAgeWoman("", old));
        QVERIFY(TextsStartAlike("J01", "J01CE02") && TextsStartAlike("J01CE02", "J01 ") && !TextsStartAlike(" ", " ") && !TextsStartAlike("J01CE02", "J01CE01"));
    }
};

TEST_CLASS(TestMedicationList)
#include "medicationlist.moc"
