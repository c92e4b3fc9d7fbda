#include "allmodules.h"
#include "controls/richtext/richview.h"
#include "core/facade/document.h"
#include "core/facade/editpatient.h"
#include "core/facade/journalexport.h"
#include "core/facade/lab.h"
#include "frames/casebookprintout.h"
#include "frames/listframe.h"
#include "frames/patientpropertyframe.h"
#include "modules/economy/claims/claimdiagnose.h"
#include "modules/economy/module/economy_data.h"
#include "modules/measurements/timeseries/timeserie_overview.h"
#include "modules/national_billing/talon/talon_data.h"
#include "server/numbers.h"
#include "tests/support/casebookpaper.h"
#include "tests/support/clinic/cashier.h"
#include "tests/support/prescribing.h"
#include "tests/support/run/run.h"
#include "tests/support/samplesil.h"
#include "tests/support/sentcasebook.h"
#include "tests/support/treelines.h"
#include "tests/support/window/mainwindow.h"

namespace {
const PatientID karl(516), janis(517);
}

// Karl Persson comes unconscious, and nobody knows who he is.
class TestRegisteredTwice : public QObject {
    Q_OBJECT

    std::unique_ptr<MainWindow> client_;

    // In his casebook, which is opened anew
    TZVFrame &Open(const QString &command, PatientID patient = karl)
    {
        const Answers withoutSaving{mrNo};
        if (const int open = (*client_)->GetActiveIndex())
            (*client_)->containers->CloseContainer(open);
        client_->Open(QString("Journal:7:%1#").arg(patient.value));
        (*client_)->GetActiveContainer()->ExecuteCommand(command);
        QApplication::processEvents();
        TZVFrame *const frame = (*client_)->GetActiveContainer()->GetActiveFrame();
        if (!frame || frame->GetModuleID() != TZVOpenModuleCommand(command).GetModuleID())
            throw Error("Nothing opens for " + command);
        return *frame;
    }
    QStringList Attentions() { return Texts(static_cast<ListFrame &>(Open("miAttention;mcOverView;-1:")).TreeList, 1); }
    bool IsMarked()
    {
        return Prescribe(Open(newPrescription), "penprov") && IsStillMarked();
    }
    // The form that stands open, which page "Double registered" tells of a change as every other
    bool IsStillMarked()
    {
        PostAppMessage({.number = amDataRowsChanged, .sender = miAll});
        QApplication::processEvents();
        return PageInFront(*(*client_)->GetActiveContainer()->GetActiveFrame()).findChild<QWidget *>("sbAttention")->isVisible();
    }
    // Whether whoever reads, prints or sends his casebook is told that it is not all.
    QString ToldBy()
    {
        QStringList told;
        if (Open("miPatAttribContainer;mcOverView;-1:").findChild<TRichView *>("RichView1")->toPlainText().contains("Okänd, Man"))
            told << "preview";
        TZVFrame &view = Open("miJournal;mcOverView;-1:");
        if (QTest::qWaitFor([&] { return view.CanClose(); }) && view.findChild<QWidget *>("ImageFilter")->isVisible())
            told << "reading view";
        const CaseBookPaper paper;
        if (CaseBookPrintout(tpPatient).Run({.patients = {karl}, .caseBook = CaseBookID(7), .receiver = "Ortopeden", .modules = everything_})
            && paper.Text().contains("Some records are filtered out"))
            told << "paper";
        if (SentCaseBook(client_->clinic, Ask(&IJournalExport::SendCaseBook, CaseBookID(7), karl, everything_, AddressID(5), -1, UnitID(3), QString(), false))
                .contains("Some records are filtered out"))
            told << "copy";
        return told.join(", ");
    }

    void Separate() { client_->clinic.Run("UPDATE Patient SET MasterPatientID = NULL WHERE PatientID = 517"); }

    QString everything_;

private slots:
    void initTestCase()
    {
        RegisterModules();
        for (int module = miPrescription; module <= miNutrition; ++module)
            everything_ += QString("<i>%1</i>").arg(module);
    }
    void cleanup() { client_.reset(); }

    void whatWasWrittenBeforeHisNameWasKnownCountsForHim()
    {
        client_ = std::make_unique<MainWindow>("anna");
        SampleClinic &clinic = client_->clinic;
        const SampleSil drugs(clinic);
        Cashier siv(clinic, "siv", 1), karin(clinic, "karin", 3);
        siv.Open();
        QVERIFY(!IsMarked());
        const QStringList before = Attentions();
        QCOMPARE(ToldBy(), "");

        Recordset unknown = Ask(&IEditPatient::GetPatient, PatientID());
        AddRow(unknown, {{"Name", "Okänd, Man"}, {"Sex", "M"}, {"CodeNumberType", "B"}, {"BirthDate", QVariant::fromValue(DateTime(QDate(1950, 1, 1)))}});
        const PatientID man = Ask(&IEditPatient::SavePatient, unknown);
        clinic.Add(rcAttention, {{"Category", "A"}, {"Text", "Penicillin"}, {"ATCCode", "J01CE"}}, man.value);
        clinic.Add(rcPrescSV, {{"Name", "Warprov"}, {"DataDate", QVariant::fromValue(Today())}}, man.value);
        LabRows result = Ask(&ILab::GetLabResult);
        AddRow(result[0], {{"PatientID", man.value}, {"JournalTypeID", 7}, {"UnitID", 3}, {"DataDate", QVariant::fromValue(Now())}});
        AddRow(result[1], {{"Specimen", "Blod"}});
        AddRow(result[2], {{"GroupID", 1}, {"Analysis", "P-Kreatinin"}, {"Result", "450"}});
        Ask(&ILab::SaveLabResult, result);
        const auto creatinine = [] { return Ask(&IDocument::GetLatestPatientValue, karl, CaseBookID(7), Today(), IDocument::pvCreatinine).Text("Value"); };
        clinic.Add(rcCaseBookMemo, {{"Title", "Akut"}}, man.value);
        const int fee = siv.Line(man, 300), visit = std::get<0>(karin.Claim(man, 0, 800));
        karin.Open();
        karin.Pay({visit}, man);
        const auto isClaimed = [&] { return karin.ec->GetPatientTrArticleClaims(karin.ticket, UserID(14), karl).Locate("TrArticleID", visit); };
        QCOMPARE(Attentions(), before);

        QVERIFY(!IsMarked());
        Ask(&IEditPatient::SetDoubleRegistration, karl, man);
        QVERIFY(IsStillMarked());
        QVERIFY2(Attentions().contains("Penicillin"), qPrintable(Attentions().join('|')));
        QVERIFY(IsMarked());
        QCOMPARE(creatinine(), "450");
        QCOMPARE(ToldBy(), "preview, reading view, paper, copy");
        QVERIFY(Texts(static_cast<ListFrame &>(Open("miPrescription;mcOverView;-1:")).TreeList, 1).contains("Warprov "));
        TZVFrame &cash = Open(EconomyCommand("CashRegister", {{"EcModuleID", "1"}, {"EcCashRegID", "1"}, {"EcPatientID", QString::number(karl.value)}}));
        auto *const owed = cash.findChild<TZVTreeList *>("ZVTreeListPendingArticle");
        for (QWidget *page = owed; page; page = page->parentWidget())
            if (auto *const pages = qobject_cast<QTabWidget *>(page->parentWidget() ? page->parentWidget()->parentWidget() : nullptr))
                pages->setCurrentWidget(page);
        QCOMPARE(Texts(owed, 1), QStringList{"101 Läkarbesök"});
        siv.Pay({fee}, karl);
        QVERIFY(isClaimed());

        QVERIFY(IsMarked());
        Ask(&IEditPatient::RemoveDoubleRegistration, man);       // he was somebody else after all
        QVERIFY(!IsStillMarked());
        QCOMPARE(Attentions(), before);
        QVERIFY(!IsMarked() && !isClaimed());
        QCOMPARE(ToldBy(), "");
    }

    // What was found out about him before his name was known
    void whatIsSeenFirstStandsInBothCasebooks()
    {
        client_ = std::make_unique<MainWindow>("anna");
        client_->clinic.Add(rcSymbol, {{"Name", "Pacemaker"}}, 519);
        client_->clinic.Add(rcHealthIssue, {{"Name", "Epilepsi"}}, 519);
        client_->clinic.Run("UPDATE DataRow SET Deleted = 1 WHERE RecordClass = 100 AND PatientID = 516");
        client_->clinic.Add(rcSummary, {{"Text", "Jehovas vittne"}}, 519);
        for (const auto &[list, column, text] : {std::tuple("miSymbol;mcOverView;-1:", 2, "Pacemaker"), {"miHealthIssue;mcOverView;-1:", 2, "Epilepsi"},
                                                 {"miSummary;mcOverView;-1:", 2, "Allmän"}}) {
            const QStringList shown = Texts(static_cast<ListFrame &>(Open(list)).TreeList, column);
            QVERIFY2(shown.indexOf(text) > shown.indexOf("Double registered"), qPrintable(shown.join('|')));
        }
        const Answers none;
        TZVFrame &own = Open("miSummary;mcNew;vsNew:-1:");                      // he has none here yet
        QVERIFY(Type(own, "EdtText", "Waran") && Trigger(own, "btnSave"));
        QCOMPARE(none.texts, QStringList());
    }

    // Both casebooks are open, as the notes of that night stand in one of them only.
    void whatIsPrescribedInOneStandsInTheOpenListOfTheOther()
    {
        client_ = std::make_unique<MainWindow>("anna");
        const SampleSil drugs(client_->clinic);
        const auto &list = static_cast<ListFrame &>(Open("miPrescription;mcOverView;-1:"));
        client_->Open("Journal:7:516#miJournal;mcOverView;-1:");
        TZVFrame &text = *(*client_)->GetActiveContainer()->GetActiveFrame();
        QTRY_VERIFY(text.CanClose());
        client_->Open(QString("Journal:7:519#") + newPrescription);
        TZVFrame &form = *(*client_)->GetActiveContainer()->GetActiveFrame();
        QVERIFY(Type(form, "cmbOutput", "None") && Prescribe(form, "lipiprov") && Type(PageInFront(form), "edtDosage", "1x3"));
        const Answers answers{mrYes};
        (*client_)->containers->CloseActiveCasebook();
        client_->Open("Journal:7:516#");
        QTRY_VERIFY(text.findChild<TRichView *>("RVJournal")->toPlainText().contains("Lipiprov"));
        (*client_)->GetActiveContainer()->ExecuteCommand("miPrescription;mcOverView;-1:");
        QTRY_VERIFY2(Texts(list.TreeList, 1).join('|').contains("Lipiprov"), qPrintable(Texts(list.TreeList, 1).join('|')));
    }

    // Jānis Ozols was identified as Karl Persson after his blood had been taken.
    void hisResultsStandAmongTheOthersAndAreSignedWhereTheyBelong()
    {
        client_ = std::make_unique<MainWindow>("anna");
        client_->clinic.Run("UPDATE Patient SET MasterPatientID = 516 WHERE PatientID = 517");
        client_->clinic.Run("UPDATE DataRow SET Deleted = 1 WHERE ModuleID = 4");
        DataRowID filed;
        for (const auto &[patient, hour, value] : {std::tuple(karl, 6, "70"), {karl, 8, "80"}, {janis, 7, "450"}}) {
            LabRows result = Ask(&ILab::GetLabResult);
            AddRow(result[0], {{"PatientID", patient.value}, {"JournalTypeID", 7}, {"UnitID", 3}, {"DataDate", QVariant::fromValue(Today())}});
            AddRow(result[1], {{"Specimen", value}, {"SampleTime", QVariant::fromValue(Today().AddMinutes(60 * hour))}});
            AddRow(result[2], {{"GroupID", 1}, {"Analysis", "P-Kreatinin"}, {"Result", value}});
            filed = Ask(&ILab::SaveLabResult, result);
        }
        Answers answers;
        const QString told = "Double registered: " + FrameData()->LoadPerson(janis).GetCodeNumberText() + " Ozols, Jānis";
        auto &series = static_cast<TfrmTimeSerieOverView &>(Open("miTimeSerie;mcOverView;-1:FromLab|<a>P-Kreatinin</a>"));
        Type(series, "cmbColMode", "All");
        QVERIFY(series.StrGrid->Table().At(1, 1)->text == "450" && series.StrGrid->Table().At(1, 1)->ofOtherCaseBook);
        series.StrGrid->setCurrentIndex(series.StrGrid->model()->index(1, 1));
        QVERIFY(Trigger(series, "btnView"));
        QCOMPARE(answers.texts.join('|'), told);

        auto &list = static_cast<ListFrame &>(Open("miLab;mcOverView;vsNone:-1:Results|True"));
        list.findChild<QRadioButton *>("rdoSample")->setChecked(true);
        QStringList samples;
        for (TZVTreeListRow *row = list.TreeList->GetRow(0); row; row = row->GetNext())
            if (!row->GetParent())
                samples << row->GetText(2) + (row->GetEnabled() ? "" : " grey");
        QCOMPARE(samples, QStringList({"80", "450 grey", "70"}));
        QVERIFY(Pick(list.TreeList, "450"));
        for (const char *const tool : {"btnEditSimple", "btnDelete", "btnLinc", "btnUnLink"})
            QVERIFY2(!Trigger(list, tool), tool);
        QVERIFY(Trigger(list, "btnView"));
        QCOMPARE(answers.texts.join('|'), told + '|' + told);
        QVERIFY(Trigger(list, "btnSign"));
        QCOMPARE(client_->clinic.Value("SELECT r.PatientID || ' ' || r.SignState FROM DataRow r WHERE r.DataRowID = ?", {filed}).toString(), QString("517 %1").arg(ssSigned));
    }

    // Jānis Ozols was identified as Karl Persson. What his Talon lacks stands on the page of the registration under which it was begun.
    void thePageOfATalonIsEditedWhereverItIsOpened()
    {
        client_ = std::make_unique<MainWindow>("anna");
        client_->clinic.Run("UPDATE Patient SET MasterPatientID = 516 WHERE PatientID = 517");
        const QString talon = client_->clinic.Value("SELECT TalonID FROM Talon WHERE PatientID = 517").toString();
        const Answers answers;
        // Which of the other casebook's frames is in front after the button was pressed in Karl's
        const auto pageFrom = [&](TZVFrame &frame) -> TZVFrame * {
            if (!Trigger(frame, "btnPatInfo")
                || !QTest::qWaitFor([&] { return (*client_)->GetActiveContainer()->GetParty()->GetPatient().patientID == janis; })
                || !QTest::qWaitFor([&] { return (*client_)->GetActiveContainer()->GetActiveFrame(); }))
                return nullptr;
            QApplication::processEvents();
            return (*client_)->GetActiveContainer()->GetActiveFrame();
        };
        const auto shownTab = [](const TZVFrame &page) {
            const auto *const tabs = page.findChild<QTabBar *>("tabPropertyes");
            return tabs ? tabs->tabText(tabs->currentIndex()) : QString();
        };
        const auto payer = [this] { return client_->clinic.Value("SELECT PayerCode FROM TalonPatientData WHERE PatientID = 517").toString(); };

        TZVFrame *page = pageFrom(Open(TZVTalonData::EditCommand(talon)));
        QVERIFY(page && shownTab(*page) == "Talon" && Type(*page, "ComboPayer", "Pacients") && Trigger(*page, "btnSave"));
        QCOMPARE(payer(), "1");

        // From the list, while the page "Patient" stands open with something typed
        TZVFrame &open = Open("miPatAttribContainer;mcEdit;vsEdit:-1:", janis);
        QVERIFY(shownTab(open) == "Patient" && Trigger(open, "chkPrivate"));
        client_->Open("Journal:7:516#miTalon;mcOverView;-1:#");
        TZVFrame &list = *(*client_)->GetActiveContainer()->GetActiveFrame();
        QVERIFY(Pick(static_cast<ListFrame &>(list).TreeList, "J06.9"));
        page = pageFrom(list);
        QCOMPARE(page, &open);
        QCOMPARE(shownTab(*page), "Talon");
        QVERIFY(Type(*page, "ComboPayer", "Valsts") && Trigger(*page, "btnSave"));
        QCOMPARE(payer(), "0");
        QVERIFY(FrameData()->LoadPatient(janis).isPrivate);
    }

    // Jānis Ozols is taken for Karl Persson, until a colleague ends the link.
    void ofAWrongLinkNothingStays_data()
    {
        using Work = std::function<void()>;
        QTest::addColumn<Work>("work");
        QTest::addColumn<QString>("select");
        QTest::addColumn<QString>("left");
        QTest::newRow("the insurance group of a Danish bill") << Work([this] {
            TZVFrame &bill = Open("miEconomyDk;mcNew;vsNew:-1:Module|PatientBill", janis);
            AnswerDialog([](QWidget &dialog) {
                QVERIFY(Type(dialog, "cbxPatientGroup", "Bosat i regionen") && Type(dialog, "cbxHealthInsuranceGroup", "Sikringsgruppe 1"));
                Trigger(dialog, "btnOK");
            });
            QVERIFY(Trigger(bill, "btnPatientData"));
        }) << "SELECT PatientID || ' ' || HealthInsuranceGroup FROM EDkPatientData WHERE PatientID IN (516, 517)" << "517 1";
        QTest::newRow("the groups on the page of a Latvian patient") << Work([this] {
            Open("miTalon;mcOverView;-1:", janis);
            const std::unique_ptr<QWidget> made((*client_)->GetActiveContainer()->GetParty()->FindModule(miTalon)
                                                    ->CreateModuleFrame(nullptr, TZVOpenModuleCommand(miTalon, mcPatAttributes)));
            auto &page = static_cast<TZVPatientPropertyFrame &>(*made);
            page.SetPatientID(janis);
            page.show();
            page.Activate();
            QVERIFY(Type(page, "ComboPayer", "Pacients"));
            page.Save();
        }) << "SELECT TRIM(DistrictCode) || '/' || PatientGroup FROM TalonPatientData WHERE PatientID = 517" << "/";
        QTest::newRow("the diagnosis of a Swedish claim") << Work([this] {
            client_->clinic.Run("UPDATE TrArticle SET OwnedBy = ? WHERE TrArticleID = 5", {FrameData()->user.userDataID.value});
            AnswerDialog([this](QWidget &dialog) {
                Separate();
                static_cast<TZVStoredPosForm &>(dialog).OKButton()->click();
            });
            const Answers refused{mrOk};
            guarded(&client_->window, [] { TFormClaimDiagnoseAndConfirm::Offer(janis, {{"I10", "Hypertoni"}}, DateTime(QDate(2024, 6, 13))); });
            QCOMPARE(refused.texts, QStringList{"This record belongs to another patient."});
        }) << "SELECT COALESCE(DiagnoseCode, '') FROM TrArticle WHERE TrArticleID = 5" << "";
    }
    void ofAWrongLinkNothingStays()
    {
        QFETCH(std::function<void()>, work);
        QFETCH(QString, select);
        client_ = std::make_unique<MainWindow>("anna");
        client_->clinic.Run("INSERT INTO TalonPatientData (PatientID, PayerCode, DistrictCode, PatientGroup) VALUES (516, '0', '12', '11, ')");
        client_->clinic.Run("UPDATE Patient SET MasterPatientID = 516 WHERE PatientID = 517");
        const Answers answers;
        work();
        Separate();
        QTEST(client_->clinic.Value(select).toString(), "left");
    }
};

TEST_CLASS(TestRegisteredTwice)
#include "registeredtwice.moc"
