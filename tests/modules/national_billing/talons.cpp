#include "core/base/storedtext.h"
#include "core/base/text.h"
#include "formats/messages/modulemessage.h"
#include "formats/messages/zrkmessage.h"
#include "framework/errors.h"
#include "modules/national_billing/talon/talon_edit.h"
#include "modules/national_billing/talon/talon_overview.h"
#include "modules/national_billing/talon/talon_settings.h"
#include "tests/support/casebooks.h"
#include "tests/support/messagefolders.h"
#include "tests/support/run/answers.h"
#include "tests/support/run/run.h"
#include "tests/support/window/window.h"
#include "tests/support/run/questions.h"

namespace {
constexpr int janis = 517;
const char overview[] = "miTalon;mcOverView;-1:";
QString Sample(int number) { return QString("{0000001A-0000-4000-8000-00000000000%1}").arg(number); }

void Settle()
{
    for (int turn = 0; turn < 3; ++turn)
        QApplication::processEvents();
    QCoreApplication::sendPostedEvents(nullptr, QEvent::DeferredDelete);
}

TZVTreeList &ListIn(QWidget &frame, const char *name = "TreeList") { return *frame.findChild<TZVTreeList *>(name); }
TZVTreeListRow &RowOf(QWidget &frame, const QString &start) { return *ListIn(frame).GetRow(ListIn(frame).FindRow(2, ShownDate(start))); }
QString GroupOf(QWidget &frame, const QString &start) { return RowOf(frame, start).GetParent()->GetText(0); }
void Select(QWidget &frame, const QString &start) { ListIn(frame).SetSelectedRow(RowOf(frame, start).GetIndex()); }
bool IsLive(QWidget &frame, const char *tool) { return frame.findChild<QAction *>(tool)->isEnabled(); }
QString Shown(QWidget &frame, const char *name) { return ui::FieldText(frame.findChild<QWidget *>(name)); }

struct TalonDesk : CaseBooks {
    explicit TalonDesk(const QString &login = "anna") : CaseBooks({}, login) {}
    void GiveAttributes(int patient = janis)
    {
        clinic.Run("INSERT INTO TalonPatientData (PatientID, PayerCode, InsurerCode, DistrictCode, PatientGroup) "
                   "VALUES (?, '0', ' ', '12', '11, ')", {patient});
        TZVTalonSettings{.careReason = 1, .careType = 1, .unitType = 1}.Save();
    }
    TfrmTalonEdit *Editor() { return Settle(), qobject_cast<TfrmTalonEdit *>(active->GetActiveFrame()); }
    TfrmTalonEdit *New() { return Open<TfrmTalonEdit>("miTalon;mcNew;vsNew:-1:ContactType|0:Emergency|0"); }
    std::unique_ptr<QWidget> Page(TModuleClass kind)
    {
        return std::unique_ptr<QWidget>(active->GetParty()->FindModule(miTalon)->CreateModuleFrame(nullptr, TZVOpenModuleCommand(miTalon, kind)));
    }
    // As the editor of diagnoses tells of what it has stored in the shown casebook.
    void WriteDiagnosis(const QString &code, bool chronicToo = false)
    {
        const auto message = active->GetParty()->WriteModuleMessageHeader();
        for (const bool chronic : chronicToo ? QList{true, false} : QList{false}) {
            const auto entry = message.Module().Diagnose().Add();
            entry.SetCode(code);
            entry.SetChronicDiagnose(chronic);
            entry.SetContactDiagnose(true);
            entry.SetDiagnoseType(chronic ? "" : "M");
        }
        TZVFrame sender;
        sender.SetModuleID(miDiagnose);
        sender.SetParty(active->GetParty());
        sender.Events().PostNewWithData(message.OwnerDocument().XML());
        Settle();
    }
};

void AnswerSerial(const QString &text)
{
    AnswerDialog([=](QWidget &dialog) {
        static_cast<QInputDialog &>(dialog).setTextValue(text);
        static_cast<QInputDialog &>(dialog).accept();
    });
}
}

class TestTalons : public QObject {
    Q_OBJECT

private slots:
    void initTestCase()
    {
        InstallErrorHandler();
        RegisterModuleDataClass<TZVTalonData>();
    }

    void codeLists()
    {
        QCOMPARE(CoTalonCodes::SpecialityCodes().GetNames().size(), 117);
        QCOMPARE(CoTalonCodes::SpecialityCodes().GetNames()[TZVTalonSettings().specCode], "A157 - Bernu nefrologs");
        const QString text = "1\tā = b \r\n2\tā = b\nalone\n";
        for (const auto encoding : {QStringConverter::Utf8, QStringConverter::Utf16LE, QStringConverter::Utf16BE})
            QCOMPARE(ReadTalonResourceText(QStringEncoder(encoding, QStringConverter::Flag::WriteBom)(text)).GetLines(),
                     QStringList({"ā = b=1", "ā = b=2", "alone="}));
        QCOMPARE(ReadTalonResourceText("12\tab").GetNameOfValue("12"), "ab");
        Answers answers;
        QVERIFY(CoTalonCodes::LoadResource("/nowhere/", "ZRKTalonManipulations", "Failed").GetNames().isEmpty());
        QCOMPARE(answers.texts, QStringList({"Function LoadLibrary failed: Zrkresource.dll", "Failed\r\nGet the latest ZRKResource.dll"}));
    }

    void thePatientsPageFillsHisOpenEditorAlone()
    {
        TalonDesk desk;
        desk.GiveAttributes(516);
        TZVFramesetContainer &karl = desk.Show(516);
        TfrmTalonEdit *const other = desk.New();
        other->findChild<QComboBox *>("ComboPayer")->setCurrentIndex(2);
        desk.Show(janis);
        Answers answers{mrYes, mrNo};
        QVERIFY(Trigger(*desk.Open<TfrmTalonOverView>(overview), "btnNew"));
        TfrmTalonEdit *const editor = desk.Editor();
        QCOMPARE(answers.texts, QStringList({"Patient already has 2 open talons. Do you want to continue?",
                                             "Patientinfo missing. Do you want to enter patient information now?"}));
        const auto made = desk.Page(mcPatAttributes);
        auto &page = static_cast<TZVPatientPropertyFrame &>(*made);
        page.SetPatientID(PatientID(janis));
        page.show();
        page.Activate();
        QVERIFY(!page.IsModified() && Type(page, "ComboPayer", "Valsts") && Type(page, "ComboTerritory", "Rîgas"));
        page.findChild<QListWidget *>("ListPatientGroups")->item(10)->setCheckState(Qt::Checked);
        page.Save();
        Settle();
        QCOMPARE(desk.clinic.Value("SELECT PatientGroup || InsurerCode FROM TalonPatientData WHERE PatientID = 517").toString(), "11,  ");
        QCOMPARE(ChosenCode(editor->findChild<QComboBox *>("ComboTerritory")), "12");
        QCOMPARE(editor->findChild<QLabel *>("lblPatientGroups")->text(), CoTalonCodes::PatientGroupCodes().GetNameOfValue("11"));
        editor->findChild<QComboBox *>("ComboPayer")->setCurrentIndex(2);          // he pays for this visit himself
        page.findChild<QListWidget *>("ListPatientGroups")->item(10)->setCheckState(Qt::Unchecked);
        page.Save();
        Settle();
        QCOMPARE(Shown(*editor, "lblPatientGroups") + ChosenCode(editor->findChild<QComboBox *>("ComboPayer")), "1");
        desk.GoTo(karl);
        Settle();
        QCOMPARE(other->findChild<QComboBox *>("ComboPayer")->currentText(), "Pacients");
    }

    void aNewTalonIsCheckedAndNumbered()
    {
        TalonDesk desk;
        desk.GiveAttributes();
        desk.Show(janis);
        TfrmTalonEdit *editor = desk.New();
        QVERIFY(!IsLive(*editor, "btnSave"));
        const auto refusal = [&] {
            Answers answers;
            return editor->Save() ? "saved" : answers.texts.join('|');
        };
        QCOMPARE(refusal(), "Mandatory field Diagnois is missing");
        desk.WriteDiagnosis("E11", true);
        QCOMPARE(ListIn(*editor, "cxTLDia").GetRowCount(), 1);
        desk.WriteDiagnosis("I10");
        QCOMPARE(refusal(), "Only one Main Diagnois allowed");
        ListIn(*editor, "cxTLDia").GetRow(1)->SetTicked(0, false);
        for (int twice = 0; twice < 2; ++twice) {
            QString first;
            AnswerDialog([&](QWidget &dialog) {
                Type(dialog, "EditCode", "0600");
                ListIn(dialog, "lvManipulations").GetRow(1)->SetChecked(true);
                Type(dialog, "EditCode", "07");
                first = ListIn(dialog, "lvManipulations").GetRow(0)->GetText(0);
                Type(dialog, "EditCode", "99999");          // there is none
                ListIn(dialog, "lvManipulations").SubTreeList->setFocus();
                QTest::keyClick(ListIn(dialog, "lvManipulations").SubTreeList, Qt::Key_Space);
                Trigger(dialog, "btnOK");
            });
            QVERIFY(Trigger(*editor, "ButtonAddManiList") && first.startsWith("07"));
        }
        QVERIFY(Type(*editor, "DateTalonStart", "2024-03-01") && Type(*editor, "DateTalonEnd", "2024-03-03") && Type(*editor, "cxSpinContactType1", "3"));
        QCOMPARE(refusal(), "Too many contacts. Only one per day allowed");
        QVERIFY(Type(*editor, "DateTalonEnd", "2024-02-29"));
        QCOMPARE(refusal(), "The Talon ends before it begins.");
        QVERIFY(Type(*editor, "DateTalonEnd", "2024-03-03"));
        QVERIFY(Type(*editor, "cxSpinContactType1", "2"));
        QVERIFY(!editor->findChild<QWidget *>("EditCodeSender")->isEnabled());         // without a kind of referral it would not be stored
        editor->findChild<QRadioButton *>("RadioHospital")->setChecked(true);
        QCOMPARE(refusal(), "Senders person code not valid. Must be 11 characters.");
        QVERIFY(Type(*editor, "EditCodeSender", "11111111111") && Trigger(*editor, "RadioNone") && Type(*editor, "ComboPayer", "Apdroðinâtâjs"));
        QCOMPARE(refusal(), "Mandatory field Insurance is missing");
        QVERIFY(Type(*editor, "ComboInsurance", "Ergo Latvija") && Type(*editor, "ComboPayer", "Valsts") && Type(*editor, "ComboPayer", "Apdroðinâtâjs"));
        QCOMPARE(editor->findChild<QComboBox *>("ComboInsurance")->currentText(), "Ergo Latvija");
        QVERIFY(Type(*editor, "ComboPayer", "Valsts"));
        AnswerSerial("abc");
        QCOMPARE(refusal(), "Only numbers allowed.");
        AnswerSerial("100");
        QCOMPARE(refusal(), "saved");
        QCOMPARE(refusal(), "saved");
        const QString id = desk.clinic.Value("SELECT TalonID FROM Talon WHERE Serie = '01' AND Number = 100 AND Version = 2").toString();
        const auto [talon, manipulations, groups, diagnoses] = Ask(&ITalonLv::GetTalon, id, UnitID(3));
        QCOMPARE(QStringList({talon.Text("DiagnoseCode"), talon.Text("VisitAll"), manipulations.Text("Code"), manipulations.Text("Count"), groups.Text("Code"),
                              diagnoses.Text("Code")}), QStringList({"E11", "1", "06004", "2", "11", "I10"}));
        QCOMPARE(manipulations.RecordCount() + groups.RecordCount() + diagnoses.RecordCount(), 3);
        QVERIFY(talon.IsNull("SubstituteCode") && talon.IsNull("InsurerCode"));

        editor->CloseFrame();
        Settle();
        desk.clinic.Add(rcDiagnosis, {{"Code", "J11"}, {"MainDia", true}, {"DataDate", QDate(2024, 6, 15)}}, janis);
        editor = desk.New();
        QVERIFY(Trigger(*editor, "ButtonAddDiagnose"));
        QCOMPARE(refusal(), "Diagnose required.");
        QVERIFY(Trigger(*editor, "ButtonDelDiagnose"));
        QCOMPARE(refusal(), "saved");
        QCOMPARE(desk.clinic.Value("SELECT Number FROM Talon WHERE DiagnoseCode = 'J11'").toInt(), 101);
    }

    void aDiagnosisGoesToTheTalonInFrontAlone()
    {
        TalonDesk desk;
        desk.GiveAttributes();
        desk.Show(janis);
        QWidget *const made = desk.New();
        const auto edit = [&](int talon) { return desk.Open<TfrmTalonEdit>(TZVTalonData::EditCommand(Sample(talon))); };
        const auto codes = [](QWidget &editor) {
            QStringList codes;
            for (int i = 0; const TZVTreeListRow *const row = ListIn(editor, "cxTLDia").GetRow(i); ++i)
                codes << row->GetText(2);
            return codes.join(' ');
        };
        TfrmTalonEdit *const older = edit(2);
        desk.WriteDiagnosis("R05");
        QCOMPARE(codes(*made) + '|' + codes(*older), "|I10 R05");
        older->DataSaved();
        older->CloseFrame();
        Settle();
        desk.WriteDiagnosis("R51");
        QCOMPARE(codes(*made), "R51");
    }

    void anEndDateAloneClosesItAndTheDialogContinuesTheOther()
    {
        TalonDesk desk;
        desk.GiveAttributes();
        auto settings = TZVTalonSettings::Load();
        settings.autoPopup = true;
        settings.Save();
        desk.clinic.Run("UPDATE Talon SET StartDate = '2024-05-16' WHERE TalonID = ?", {Sample(2)});
        desk.clinic.Run("UPDATE Talon SET StartDate = '2024-05-15', EndDate = NULL WHERE TalonID = ?", {Sample(3)});        // is overdue
        desk.Show(janis);
        auto *const list = desk.Open<TfrmTalonOverView>(overview);
        Select(*list, "2024-06-10");
        QVERIFY(Trigger(*list, "btnEdit"));
        desk.WriteDiagnosis("R05");     // is the editor's, and brings no dialog
        ListIn(*desk.Editor(), "cxTLDia").DeleteRow(1);
        desk.Editor()->DataSaved();
        QVERIFY(Type(*desk.Editor(), "DateTalonEnd", "2024-06-12") && Trigger(*desk.Editor(), "btnSave"));
        Settle();
        QCOMPARE(GroupOf(*list, "2024-06-10"), "Closed");

        QString offered;
        AnswerDialog([&](QWidget &dialog) {
            offered = dialog.windowTitle() + ' ' + QString::number(ListIn(dialog).GetRowCount()) + ' ' + ListIn(dialog).GetRow(0)->GetText(0) + ' ' + ListIn(dialog).GetRow(0)->GetText(1);
            Trigger(dialog, "rdoHomeCall");
            Trigger(dialog, "btnContinue");
        });
        desk.WriteDiagnosis("R51");
        QCOMPARE(offered, "Talon   Ozols, Jānis  R000517 1 2024-05-16 AB");
        QVERIFY(Trigger(*desk.Editor(), "btnSave"));
        QCOMPARE(desk.clinic.Value("SELECT VisitAll * 10 + VisitPatientAll FROM Talon WHERE TalonID = ?", {Sample(2)}).toInt(), 11);
    }

    void enterContinuesTheDoctorsOwnTalonNotTheColleaguesNewerOne()
    {
        TalonDesk desk;
        desk.GiveAttributes();
        desk.clinic.Run("UPDATE Talon SET OwnedBy = 100014 WHERE TalonID = ?", {Sample(1)});
        desk.clinic.Run("UPDATE Talon SET StartDate = '2024-05-16' WHERE TalonID = ?", {Sample(2)});
        auto settings = TZVTalonSettings::Load();
        settings.autoPopup = true;
        settings.Save();
        desk.Show(janis);
        AnswerDialog([](QWidget &dialog) { Trigger(dialog, "btnContinue"); });
        desk.WriteDiagnosis("R51");
        QVERIFY(desk.Editor());
        QCOMPARE(Shown(*desk.Editor(), "DateTalonStart"), "2024-05-16");
    }

    void twoWhoContinueItOnOneDayCountOneVisit()
    {
        TalonDesk desk;
        desk.GiveAttributes();
        desk.Show(janis);
        const auto visits = [&] {
            auto *const editor = desk.Open<TfrmTalonEdit>("miTalon;mcEdit;vsEdit:-1:TALONGUID|" + Sample(2)
                                                          + ":Continue|Continue:StartDate|2024-05-06:ContactType|0:Emergency|0");
            editor->Save();
            editor->CloseFrame();
            Settle();
            return desk.clinic.Value("SELECT VisitAll FROM Talon WHERE TalonID = ?", {Sample(2)}).toInt();
        };
        QCOMPARE(QList<int>({visits(), visits()}), QList<int>({2, 2}));
        desk.clinic.Run("UPDATE Talon SET Created = '2024-06-14T09:00:00.000'");     // the next day
        QCOMPARE(QList<int>({visits(), visits()}), QList<int>({3, 3}));
    }

    // Jānis Ozols came unknown, and has been identified as Karl Persson since.
    void whoIsRegisteredTwiceHasAllHisTalonsInEachCasebook()
    {
        TalonDesk desk;
        desk.GiveAttributes();
        desk.GiveAttributes(516);
        desk.clinic.Run("UPDATE TalonPatientData SET DistrictCode = '1', PatientGroup = '' WHERE PatientID = 516");
        const auto link = [&](const SqlValue &master) { desk.clinic.Run("UPDATE Patient SET MasterPatientID = ? WHERE PatientID = 517", {master}); };
        link(516);
        desk.Show(516);
        auto *const list = desk.Open<TfrmTalonOverView>(overview);
        QCOMPARE(GroupOf(*list, "2024-06-10") + RowOf(*list, "2024-06-10").GetParent()->GetParent()->GetText(0), "OpenDouble registered");
        Answers answers{mrNo};
        QVERIFY(Trigger(*list, "btnNew"));
        QCOMPARE(answers.texts, QStringList{"Patient already has 2 open talons. Do you want to continue?"});

        // It is edited here, and keeps what belongs to its own registration, also without a page.
        Select(*list, "2024-06-10");
        QVERIFY(Trigger(*list, "btnView"));
        Settle();
        QVERIFY(qobject_cast<TfrmTalonView *>(desk.active->GetActiveFrame()));
        for (const char *const visits : {"2", "3"}) {
            QVERIFY(Trigger(*list, "btnEdit"));
            TfrmTalonEdit *const editor = desk.Editor();
            QVERIFY(editor && Type(*editor, "cxSpinContactType0", visits) && Trigger(*editor, "btnSave"));
            Settle();
            QCOMPARE(desk.clinic.Value("SELECT t.PatientID || ' ' || t.TerritoryCode || ' ' || g.Code || ' ' || t.VisitAll FROM Talon t JOIN TalonPatientGroup g "
                                       "ON g.TalonID = t.TalonID AND g.Version = t.Version WHERE t.TalonID = ?", {Sample(1)}).toString(),
                     QString("517 12 11 ") + visits);
            desk.clinic.Run("DELETE FROM TalonPatientData WHERE PatientID = 517");
        }
        TZVFramesetContainer &karl = *desk.active;
        desk.Show(janis);
        Answers missing{mrNo};
        TfrmTalonEdit *const begun = desk.New();
        QCOMPARE(missing.texts, QStringList{"Patientinfo missing. Do you want to enter patient information now?"});
        QCOMPARE((ChosenCode(begun->findChild<QComboBox *>("ComboTerritory")) + Shown(*begun, "lblPatientGroups")).trimmed(), "");
        desk.GoTo(karl);

        // A colleague finds that they are two people while the list stands there.
        for (const bool isSame : {false, true}) {
            Select(*list, "2024-06-10");
            link(isSame ? SqlValue(516) : SqlValue(nullptr));
            Answers deleting{mrOk};
            QVERIFY(Trigger(*list, "btnDelete"));
            Settle();
            QCOMPARE(deleting.texts.mid(1).join('|'), isSame ? "" : "This record belongs to another patient.");
            QCOMPARE(desk.clinic.Value("SELECT Deleted FROM Talon WHERE TalonID = ?", {Sample(1)}).toInt(), isSame);
            link(516);
            list->Refresh();
        }
    }

    void myWorkClosesViewsAndDeletes()
    {
        TalonDesk desk("siv");
        desk.clinic.Run("UPDATE Talon SET StartDate = ? WHERE TalonID = ?", {DateTime(QDate(2024, 5, 16)), Sample(1)});
        desk.Show(0, 0);
        auto *const list = desk.Open<TfrmTalonOverViewUser>(overview);
        QCOMPARE(GroupOf(*list, "2024-05-16") + GroupOf(*list, "2024-05-06"), "OpenPassed 30 days");
        const auto mini = desk.Page(mcMini);
        mini->resize(300, 100);
        static_cast<TZVMiniFrame &>(*mini).LoadData();
        auto &counts = *mini->findChild<TZVMiniStringGrid *>();
        QCOMPARE(counts.GetCell(1, 0)->GetText() + counts.GetCell(1, 1)->GetText() + counts.GetCell(1, 2)->GetText(), "111");
        Select(*list, "2024-05-06");
        QVERIFY(Trigger(*list, "btnMarkAll") && !IsLive(*list, "btnSend"));
        bool allow = true;
        list->TreeList->SubTreeList->OnCanCheck(&RowOf(*list, "2024-05-20"), allow);
        QVERIFY(!allow);
        Answers answers{mrOk, mrOk};
        QVERIFY(Trigger(*list, "btnCloseSelected"));
        Settle();
        QCOMPARE(RowOf(*list, "2024-05-06").GetText(3), "2024-06-05");
        QVERIFY(Trigger(*list, "btnDelete"));
        QCOMPARE(Questions(answers), QStringList({"Do you want to close 1 registrations?", "Do you want to delete selected registration?",
                                             "Talon can only be deleted by owner."}));
        QVERIFY(Trigger(*list, "btnView"));
        Settle();
        const auto &preview = *desk.active->GetActiveFrame()->findChild<TfrmPreViewRich *>();
        QVERIFY(preview.RichView1->toPlainText().contains("I10, Primāra hipertensija"));
        QVERIFY(preview.Head->GetColumn(2)->GetCaption().startsWith("Ozols, Jānis  "));
    }

    void closedTalonsAreReported()
    {
        TalonDesk desk;
        SetNow(DateTime(QDate(2024, 6, 15), QTime(9, 3, 5)));
        desk.Show(0, 0);
        auto *const list = desk.Open<TfrmTalonOverViewUser>(overview);
        const QTemporaryDir folder;
        const QString file = folder.filePath("report.xml");
        QString proposed;
        const auto send = [&](std::function<void(QWidget &)> fill) {
            Answers answers{mrOk};
            AnswerDialog(fill);
            Trigger(*list, "btnSend");
            Settle();
            return answers.texts.mid(1).join('|');
        };
        const auto toFile = [&](const QString &name) {
            return [&, name](QWidget &dialog) { proposed = Shown(dialog, "EditPath"), Type(dialog, "EditPath", name), Trigger(dialog, "ButtonOK"); };
        };
        RowOf(*list, "2024-06-10").SetChecked(true);
        Select(*list, "2024-05-20");
        QCOMPARE(send(toFile(file)), "EndDate requird.");
        QCOMPARE(proposed, QDir::homePath() + "/apans_15062024_090305.xml");
        QVERIFY(!QFile::exists(file) && Trigger(*list, "btnUnmarkAll"));
        QVERIFY(!send(toFile(folder.filePath("missing/report.xml"))).isEmpty());
        QVERIFY(list->TreeList->FindRow(2, "2024-05-20") >= 0);
        // A colleague has sent it while this list stood open.
        desk.clinic.Run("UPDATE Talon SET Status = 'R', Reported = ? WHERE TalonID = ?", {Today(), Sample(3)});
        QCOMPARE(send(toFile(file)), "A colleague has reported or changed Talons of this list meanwhile. Nothing was sent.");
        QVERIFY(!QFile::exists(file) && list->TreeList->FindRow(2, "2024-05-20") < 0);
        desk.clinic.Run("UPDATE Talon SET Status = 'C', Reported = NULL WHERE TalonID = ?", {Sample(3)});
        list->Refresh();
        Select(*list, "2024-05-20");
        QCOMPARE(send(toFile(file)), "");
        QCOMPARE(list->TreeList->FindRow(2, "2024-05-20"), -1);
        QFile written(file);
        QVERIFY(written.open(QIODevice::ReadOnly));
        const QByteArray report = written.readAll();
        const TXMLNode root = LoadXMLBytes(report).DocumentElement(), document = root.Child("accounting_document");
        QCOMPARE(root.Attribute("xsi:schemaLocation"), "http://localhost/apans_import/apans_import.xsd");
        QStringList order;
        for (const TXMLNode element : document.ChildNodes())
            order << element.NodeName();
        QCOMPARE(order.join(' '), "talon_series talon_number start_date end_date payer_code episode_type assistance_type forward_type visits "
                                  "provider_data patient_data diagnosis manipulations_list");
        for (const char *part : {"<patient_name> Jānis</patient_name><patient_surname>Ozols<", "<provider_doctor_person_code>12345678901<",
                                 "<diagnosis_code type=\"2\" complication=\"true\">L03.0<", "<manipulation_code count=\"2\">29001<"})
            QVERIFY2(report.contains(part), report);

        const auto outbox =
            [&] { return desk.clinic.Value("SELECT Msg FROM MessageOut WHERE MsgType = 'ZRKTalonLvReport' "
                                           "AND ToAddressID = 2603").toString(); };
        const auto toCentre = [](QWidget &dialog) { Trigger(dialog, "RadioToOutbox"), Type(dialog, "ComboAddress", "Talonu centrs"), Trigger(dialog, "ButtonOK"); };
        const auto takeBack = [&] {
            desk.clinic.Run("UPDATE Talon SET Status = 'C', Reported = NULL WHERE TalonID = ?", {Sample(3)});
            list->Refresh();
            Select(*list, "2024-05-20");
        };
        takeBack();
        QCOMPARE(send([](QWidget &dialog) { Trigger(dialog, "RadioToOutbox"), Trigger(dialog, "ButtonOK"), Trigger(dialog, "ButtonCancel"); }), "No address selected.");
        QCOMPARE(outbox(), "");
        // A colleague reports it, corrects it, or opens it again, while the report is made.
        const char *const isOutdated = "A colleague has reported or changed Talons of this list meanwhile. Nothing was sent.";
        for (const auto &[change, told] : {std::pair("Status = 'R'", isOutdated), {"Version = Version + 1", isOutdated}, {"EndDate = NULL", "EndDate requird."}}) {
            takeBack();
            desk.clinic.Run(QString("CREATE TRIGGER Faster BEFORE INSERT ON MessageOut BEGIN UPDATE Talon SET %1; END").arg(change));
            QCOMPARE(send(toCentre), told);
            QCOMPARE(outbox(), "");
            desk.clinic.Run("DROP TRIGGER Faster");
        }
        desk.clinic.Run("UPDATE Talon SET Status = 'R', Reported = ? WHERE TalonID = ?", {Today(), Sample(3)});

        list->findChild<QRadioButton *>("rdoViewSent")->setChecked(true);
        Select(*list, "2024-05-20");
        QCOMPARE(list->findChild<QAction *>("btnSend")->text(), "Resend selected");
        desk.clinic.Run("CREATE TRIGGER Fails BEFORE INSERT ON TalonReport BEGIN SELECT RAISE(ABORT, 'full'); END");
        QVERIFY(!send(toCentre).isEmpty() && outbox().isEmpty());
        desk.clinic.Run("DROP TRIGGER Fails");
        send(toCentre);
        const auto message = LoadXMLText(outbox()).DocumentElement().As<ZRKMessage::TXMLZRKMessage>();
        QCOMPARE(Base64DecodeAnsi(message.Body().ZRKTalonLvReport().Data().toLatin1()), report);
    }

    void whoCorrectsATalonHearsWhatBecomesOfItsReport()
    {
        TalonDesk desk;
        const MessageFolders network(desk.clinic);
        desk.GiveAttributes();
        desk.Show(janis);
        const auto report = [] {
            Ask(&ITalonLv::MarkTalonsReported, QStringList{Sample(3)}, Ask(&ITalonLv::SendReport, "PGEvPg==", AddressID(2603), UserID(12)));
        };
        const auto correct = [&](const std::function<void()> &meanwhile = [] {}) {
            auto *const editor = desk.Open<TfrmTalonEdit>(TZVTalonData::EditCommand(Sample(3)));
            const int visits = Shown(*editor, "cxSpinContactType0").toInt();
            meanwhile();
            Answers answers;
            const bool isSaved = Type(*editor, "cxSpinContactType0", QString::number(visits % 5 + 1)) && Trigger(*editor, "btnSave");
            Settle();
            return isSaved ? answers.texts.join('|') : "not saved";
        };
        const QString isCalledBack = "The report with this Talon had not left yet, and is called back. "
                                     "\"My work\" lists the Talons that are to be reported.";
        const QString isKnown = "This Talon has been reported to the health agency before.";
        QCOMPARE(correct(), "");
        report();
        QCOMPARE(correct(), isCalledBack);
        QCOMPARE(correct(), "");
        QCOMPARE(correct(report), isCalledBack);        // by a colleague
        report();
        QVERIFY(!network.Fetch().isEmpty());
        QCOMPARE(correct(), isKnown);
        QCOMPARE(GroupOf(*desk.Open<TfrmTalonOverView>(overview), "2024-05-20"), "Sent");
        for (int i = 0; i < 2; ++i) {
            report();
            QCOMPARE(correct(), isCalledBack + "\r\n" + isKnown);
        }
        desk.clinic.Run("DELETE FROM TalonReport");
        Ask(&ITalonLv::MarkTalonsReported, QStringList{Sample(3)}, 0);
        QCOMPARE(correct(), isKnown);           // from a file
    }

    void aTalonHasTheCodeOfItsOwner()
    {
        TalonDesk desk("siv");              // has no code herself
        desk.clinic.Run("INSERT INTO Code (OwnerKind, OwnerID, TermID, Code) VALUES ('U', 13, 802, '10987654321')");
        for (const auto &[talon, owner] : {std::pair(1, 100013), {2, 100101}})
            desk.clinic.Run("UPDATE Talon SET OwnedBy = ?, EndDate = StartDate WHERE TalonID = ?", {owner, Sample(talon)});
        desk.Show(0, 0);
        auto *const list = desk.Open<TfrmTalonOverViewUser>(overview);
        const QTemporaryDir folder;
        Select(*list, "2024-05-20");
        Trigger(*list, "btnMarkAll");
        Answers answers{mrOk, mrOk};
        AnswerDialog([&](QWidget &dialog) { Type(dialog, "EditPath", folder.filePath("report.xml")), Trigger(dialog, "ButtonOK"); });
        QVERIFY(Trigger(*list, "btnSend"));
        Settle();
        const QString left = "These colleagues have no care provider usercode of 11 digits, so their Talons are not sent:\r\nKarin Ek";
        QCOMPARE(answers.texts, QStringList({left, "Do you want to send 2 registrations?"}));
        QFile written(folder.filePath("report.xml"));
        QVERIFY(written.open(QIODevice::ReadOnly));
        QStringList codes;
        static const QRegularExpression told("<talon_number>(\\d+)<.*?<provider_doctor_person_code>(\\d*)<");
        for (const QRegularExpressionMatch &talon : told.globalMatch(QString::fromUtf8(written.readAll())))
            codes << talon.captured(1) + ' ' + talon.captured(2);
        codes.sort();
        QCOMPARE(codes, QStringList({"1 10987654321", "3 12345678901"}));
        QCOMPARE(GroupOf(*list, "2024-05-06"), "Closed");
        Select(*list, "2024-05-06");
        QVERIFY(Trigger(*list, "btnSend"));
        QCOMPARE(answers.texts.mid(2), QStringList{left});
    }

    void whoIsNeitherMaleNorFemaleIsNotReported()
    {
        TalonDesk desk;
        desk.clinic.Run("UPDATE Patient SET Sex = NULL");
        desk.clinic.Run("UPDATE Talon SET EndDate = StartDate");
        desk.Show(0, 0);
        auto *const list = desk.Open<TfrmTalonOverViewUser>(overview);
        Trigger(*list, "btnMarkAll");
        Answers answers{mrOk};
        QVERIFY(Trigger(*list, "btnSend"));
        QCOMPARE(answers.texts.size(), 1);
        QVERIFY2(answers.texts[0].startsWith("Neither male nor female is ticked"), qPrintable(answers.texts[0]));
    }

    void whoHasNoCodeClearsNothing_data()
    {
        QTest::addColumn<QString>("login");
        QTest::newRow("user") << "karin";
        QTest::newRow("administrator") << "admin";
    }
    void whoHasNoCodeClearsNothing()
    {
        QFETCH(QString, login);
        TalonDesk desk(login);
        desk.Show(0, 0);
        Answers answers;
        const auto made = desk.Page(mcSettings);
        auto &page = static_cast<TZVSettingsFrame &>(*made);
        page.show();
        page.LoadSettings();
        page.ShowPage(2);
        for (const char *alias : {"Dr. A; Rīga", " Dr. A; Rīga "})
            QVERIFY(Trigger(page, "ButtonNewReferral") && Type(page, "EditAlias", alias) && Type(page, "EditReferralCode", "11111111111")
                    && Type(page, "EditReferralUnit", "222222222") && Type(page, "ComboReferralSpeciality", "P02") && Trigger(page, "ButtonSaveReferral"));
        page.SaveSettings();
        QCOMPARE(answers.texts, QStringList({"Name  Dr. A; Rīga  already exist", "Usercode is missing. Contact your administrator."}));
        QCOMPARE(desk.clinic.Value("SELECT ReportUserCodeSys FROM TalonReportSetting").toInt(), 802);
        const QList<TTalonReferral> stored = TTalonReferral::Load(*TZVTalonSettings::OwnNode());
        QCOMPARE(stored.size(), 1);
        QCOMPARE(stored[0].alias + stored[0].specialityCode + stored[0].unitCode, "Dr. A; RīgaP02222222222");
    }
};

TEST_CLASS(TestTalons)
#include "talons.moc"
