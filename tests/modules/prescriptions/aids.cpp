#include "modules/prescriptions/aids/aid_edit.h"
#include "modules/prescriptions/aids/aid_overview.h"
#include "modules/prescriptions/swedish/prescription_settings.h"
#include "tests/support/casebooks.h"
#include "tests/support/paintedtexts.h"
#include "tests/support/print/testprinter.h"
#include "tests/support/run/answers.h"
#include "tests/support/run/run.h"
#include "tests/support/samplesil.h"
#include "tests/support/treelines.h"
#include "tests/support/window/window.h"

namespace {
const char newAid[] = "miAidProvisions;mcNew;vsNew:-1:A", overview[] = "miAidProvisions;mcOverView;-1:";

bool Prescribe(QWidget &edit, const char *text)
{
    Trigger(edit, "btnSearch");
    return Type(edit, "edtSearch", text) && Trigger(edit, "btnSearchDrug") && Trigger(edit, "btnPrescribe");
}

QWidget &Line(QWidget &edit)
{
    return *edit.findChild<TZVAid *>()->parentWidget()->findChildren<TZVAid *>().last();
}

// Says OK to every dialog: printers, print, password, pharmacy.
class Agreeing : QTimer {
public:
    Agreeing()
    {
        connect(this, &QTimer::timeout, this, [] {
            if (QWidget *const dialog = QApplication::activeModalWidget()) {
                Type(*dialog, "EditPassword", "prova");
                QApplication::postEvent(dialog, new QKeyEvent(QEvent::KeyPress, Qt::Key_Return, {}));       // it may open another
            }
        });
        start(10);
    }
};

DataRowID Newest(SampleClinic &clinic)
{
    return DataRowID(clinic.Value("SELECT MAX(DataRowID) FROM AidProv").toInt());
}
}

class TestAids : public QObject {
    Q_OBJECT

private slots:
    void initTestCase() { RegisterModuleDataClass<TZVAidData>(); }

    void oneRegisterOrFreeLines()
    {
        CaseBooks desk;
        SampleSil sil(desk.clinic);
        auto *const edit = desk.Open<TfrmAidEdit>(newAid);
        const auto *const output = edit->findChild<QComboBox *>("cmbOutput");
        QCOMPARE(edit->findChild<QComboBox *>("cmbRegisterCx")->currentText(), "SIL Hjälpmedel");
        QVERIFY(!Prescribe(*edit, "näring"));
        QVERIFY(Prescribe(*edit, "komp") && !Trigger(*edit, "btnFree"));
        QCOMPARE(output->count(), 4);
        QVERIFY(Type(*edit, "cmbOutput", "e-Prescription") && Trigger(*edit, "btnSearch"));
        QTest::keyClicks(edit->focusWidget(), "stomi");                     // the next one takes the place of the former text
        QCOMPARE(edit->findChild<QLineEdit *>("edtSearch")->text(), "stomi");
        QVERIFY(Trigger(*edit, "btnDelete") && !edit->HasUnsavedChanges() && Trigger(*edit, "btnFree") && !Trigger(*edit, "btnSearch"));
        QCOMPARE(output->count(), 3);
        QCOMPARE(output->currentText(), "Printer");                         // not the telephone, which nobody would use
        Answers answers;
        QVERIFY(!edit->Save());
        QCOMPARE(answers.texts, QStringList("Name missing"));
        QVERIFY(Type(*edit, "EditInfo", "Ring innan"));
        static_cast<TZVFrame *>(edit)->PrivateUpdate(puPatientInfo);        // the patient's page was saved meanwhile
        QVERIFY(Type(*edit, "edtArticle", "Käpp") && Type(*edit, "cmbOutput", "Telephone prescription") && Trigger(*edit, "btnSign"));
        const Recordset head = desk.clinic.Load(280, Newest(desk.clinic));
        QCOMPARE(std::tuple(head.Text("DeliveryType"), head.Int("AddressID"), head.Bool("SIL"), head.Int("SignedBy")), std::tuple("T", 7, false, 100012));
        QCOMPARE(head.Text("Comment"), "Ring innan");
    }

    void noArticleIsTakenWhenAnotherNameIsTyped()
    {
        CaseBooks desk;
        const SampleSil sil(desk.clinic);
        auto *const edit = desk.Open<TfrmAidEdit>(newAid);
        QVERIFY(Type(*edit, "edtSearch", "komp") && Trigger(*edit, "btnSearchDrug"));
        auto *const found = edit->findChild<TZVTreeList *>("cxTreeList")->SubTreeList;
        QTest::keyClicks(found, "stomi");
        for (int press = 0; press < 2; ++press)
            QTest::keyClick(found, Qt::Key_Return);
        QVERIFY(Type(*edit, "edtSearch", "komp") && Trigger(*edit, "btnSearchDrug") && Type(*edit, "edtSearch", "stomi") && !Trigger(*edit, "btnPrescribe"));
        QCOMPARE(edit->findChild<TZVTreeList *>("TreeListArt")->GetRowCount(), 0);
    }

    void theSideAtTheEndOfANameIsReadAndChosen()
    {
        CaseBooks desk;
        desk.window.resize(600, 700);               // beside the navigator, on a small screen
        desk.clinic.Run("UPDATE AidProvRegisterArticle SET Name = 'Stomi och handledsortos med tumstöd, vänster' WHERE ArticleNo = '300003'");
        desk.clinic.Run("UPDATE AidProvRegisterArticle SET Name = 'Stomi och handledsortos, höger', NameFold = 'stomi' WHERE ArticleNo = '300001'");
        auto *const edit = desk.Open<TfrmAidEdit>(newAid);
        QVERIFY(Type(*edit, "cmbRegisterCx", "Hjälpmedel Norr") && Type(*edit, "edtSearch", "stomi") && Trigger(*edit, "btnSearchDrug"));
        QWidget &found = *edit->findChild<TZVTreeList *>("cxTreeList")->SubTreeList->viewport();
        QTRY_VERIFY2(PaintedTexts(found).texts.join(' ').contains("vänster"), qPrintable(PaintedTexts(found).texts.join('|')));
        QVERIFY2(!Trigger(*edit, "btnPrescribe"), "the first of them is taken");
    }

    void spiritHasItsOwnFormsAndOutlivesSil()
    {
        CaseBooks desk;
        SampleSil sil(desk.clinic);
        auto *edit = desk.Open<TfrmAidEdit>(newAid);
        QVERIFY(Prescribe(*edit, "komp") && Prescribe(*edit, "provspritg") && Prescribe(*edit, "200003") && Type(*edit, "cmbOutput", "Printer"));
        Line(*edit).findChild<QSpinBox *>("SpinEditQuantity")->setValue(2);
        QCOMPARE(edit->findChild<QLineEdit *>("cxCurrencyAmount")->text(), MoneyText(Amount(45 + 75 + 2 * 150)));
        Answers answers;
        QVERIFY(Trigger(*edit, "btnSign"));
        QCOMPARE(answers.texts, QStringList({"Amount not specified.", "Strength not specified."}));
        QVERIFY(Type(Line(*edit), "edtAntStr", "två liter") && Type(Line(*edit), "edtStrengthStr", "sjuttio") && Trigger(Line(*edit), "cbExchange"));
        TestPrinter printer;
        const Agreeing agreeing;
        QVERIFY(Trigger(*edit, "btnSave"));
        QCOMPARE(printer.jobs, 3);
        QVERIFY(printer.words.contains("2x1000 ml") && printer.words.contains("två liter"));
        const DataRowID id = Newest(desk.clinic);
        QVERIFY(desk.clinic.Load(280, id).IsNull("SignedBy"));

        static_cast<TZVAidData *>(edit->GetDataModule())->CopyList = {{id, 0, "A"}};
        edit = desk.Open<TfrmAidEdit>("miAidProvisions;mcNew;vsNew:-1:NewCopyAid");
        QCOMPARE(edit->findChild<QLineEdit *>("cxCurrencyAmount")->text(), MoneyText(Amount(45 + 75 + 2 * 150)));
        {
            const Answers unsaved{mrNo};
            edit->CloseFrame();
        }

        sil.Stop();
        edit = desk.Open<TfrmAidEdit>(QString("miAidProvisions;mcEdit;vsEdit:%1:A").arg(id.value));
        QVERIFY(!edit->HasUnsavedChanges() && Type(*edit, "EditInfo", "Hämtas") && Trigger(*edit, "btnSave"));
        const auto kept = FromRows<TZVArticle>(Ask(&IAidProv::GetAid, id)[1]).back();
        QCOMPARE(std::tuple(kept.version, kept.quantityText, kept.substitute, kept.validPeriod), std::tuple(2, "två liter", true, QDate(2025, 6, 15)));
        const TZVCustomSettings chosen(FrameData()->settings.get(), ModuleSettingsPath(miAidProvisions));
        chosen.WriteInteger("AidRegister", -1);
        edit = desk.Open<TfrmAidEdit>(newAid);
        QCOMPARE(edit->findChild<QComboBox *>("cmbRegisterCx")->currentText(), "Hjälpmedel Norr");
        edit->StoreSettings();
        QCOMPARE(chosen.ReadInteger("AidRegister", 0), -1);
    }

    void whatIsMistypedIsRefusedAlsoOnALineBehind()
    {
        CaseBooks desk;
        SampleSil sil(desk.clinic);
        auto *const edit = desk.Open<TfrmAidEdit>(newAid);
        QVERIFY(Prescribe(*edit, "provspritg"));
        auto *const date = Line(*edit).findChild<QWidget *>("CalendarDispense");
        QTest::keyClicks(date->focusProxy() ? date->focusProxy() : date, "2024-13-45");
        QVERIFY(Prescribe(*edit, "komp"));
        QTest::keyClicks(edit->focusWidget(), "3");
        QCOMPARE(Line(*edit).findChild<QSpinBox *>("SpinEditQuantity")->value(), 3);
        auto *const dispenses = Line(*edit).findChild<QSpinBox *>("SpinEditRepeat");
        Answers answers;
        QVERIFY(!edit->Save());
        QVERIFY(answers.texts.size() == 1 && date->isVisible() && Trigger(*edit, "btnDelete"));
        dispenses->selectAll();
        QTest::keyClicks(dispenses, "12");
        QVERIFY(!edit->Save());
        QCOMPARE(answers.texts.last(), "Max 4 dispenses.");
    }

    void aFailedSendingStoresNothingTwice()
    {
        CaseBooks desk;
        SampleSil sil(desk.clinic);
        auto settings = TZVPrescriptionSettings::Load();
        settings.prescriberType = "HJM";
        settings.msgReceiver = AddressID(7);
        settings.msgReminder = true;
        settings.Save();
        auto *const edit = desk.Open<TfrmAidEdit>(newAid);
        QVERIFY(Prescribe(*edit, "komp") && Type(*edit, "cmbOutput", "e-Prescription"));
        TestPrinter printer;
        std::optional<Agreeing> agreeing(std::in_place);
        desk.clinic.Run("UPDATE Unit SET Eid = '' WHERE UnitID = 3");
        QVERIFY(ErrorOf([&] { edit->Save(); }) > 0);
        QVERIFY(edit->HasUnsavedChanges() && printer.words.contains("Kompress"));
        desk.clinic.Run("UPDATE Unit SET Eid = '31' WHERE UnitID = 3");
        QVERIFY(edit->Save());
        QCOMPARE(desk.clinic.Value("SELECT COUNT(DISTINCT DataRowID) FROM AidProv").toInt(), 3);
        const QString message = desk.clinic.Value("SELECT Msg FROM MessageOut WHERE MsgType = 'ZRKPrescriptionSv'").toString();
        QVERIFY2(message.contains("<InstructionForUse>.<") && message.contains("<ProductID>200001<"), qPrintable(message));

        // The pharmacy refuses it: signed again, it is sent again.
        edit->CloseFrame();
        desk.clinic.Run("UPDATE MessageOut SET AppAckError = 1");
        desk.clinic.Run("INSERT INTO ToSend (DataRowID, Description, Created, CreatedBy) VALUES (?, '', ?, 100012)", {Newest(desk.clinic), Now()});
        auto *const again = desk.Open<TfrmAidEdit>(QString("miAidProvisions;mcEdit;vsEdit:%1:A").arg(Newest(desk.clinic).value));
        agreeing.reset();
        {
            const Answers answers{mrYes};
            AnswerDialog([](QWidget &dialog) { Trigger(dialog, "btnCancel"); });
            QVERIFY(Trigger(*again, "btnSign") && !again->HasUnsavedChanges());
        }
        agreeing.emplace();
        QVERIFY(Trigger(*again, "btnSign"));
        QCOMPARE(desk.clinic.Value("SELECT COUNT(*) FROM MessageOut WHERE MsgType = 'ZRKPrescriptionSv'").toInt(), 2);
    }

    void theChosenArticleIsEdited()
    {
        CaseBooks desk;
        SampleSil sil(desk.clinic);
        auto *const edit = desk.Open<TfrmAidEdit>(newAid);
        for (const char *const name : {"Käpp", "Rullator", "Sits"})
            QVERIFY(Trigger(*edit, "btnFree") && Type(Line(*edit), "edtArticle", name));
        QVERIFY(Type(*edit, "cmbOutput", "Telephone prescription") && Trigger(*edit, "btnSave"));
        for (const char *const name : {"Rullator", "Käpp", "Sits"}) {          // after the first time the form is open
            auto *const list = desk.Open<TfrmAidOverView>(overview);
            QTRY_VERIFY(Pick(list->TreeList, name));
            QVERIFY(Trigger(*list, "btnEdit"));
            QApplication::processEvents();
            const auto *const stored = qobject_cast<TfrmAidEdit *>(desk.active->GetActiveFrame());
            QVERIFY(stored);
            QCOMPARE(stored->findChild<TZVTreeList *>("TreeListArt")->GetFocusedRow()->GetText(0), name);
        }
        auto *const list = desk.Open<TfrmAidOverView>(overview);
        for (const char *const order : {"rdoAscending", "rdoDescending"}) {
            list->findChild<QAbstractButton *>(order)->click();
            QCOMPARE_LT(list->TreeList->FindRow(1, "Käpp"), list->TreeList->FindRow(1, "Sits"));          // as they were written
        }
    }

    void theListCopiesAidsAndProvisionsApart()
    {
        CaseBooks desk;
        SampleSil sil(desk.clinic);
        auto *const list = desk.Open<TfrmAidOverView>(overview);
        TZVTreeList &rows = *list->TreeList;
        for (const auto &[days, group] : {std::pair(366, "Previous aid (Older than 1 year)"), {365, "Current aid"}}) {
            desk.clinic.Run("UPDATE DataRowVersion SET DataDate = ? WHERE DataRowID = 1105", {Today().AddDays(-days)});
            list->Refresh();
            QCOMPARE(rows.GetRow(rows.FindRow(4, "Hjälpmedel Norr"))->GetParent()->GetText(0), group);
        }
        TestPrinter printer;
        const Agreeing agreeing;
        for (const int current : {0, 1}) {
            list->findChild<QComboBox *>("cbxPrints")->setCurrentIndex(current);
            list->Print();
            QVERIFY(printer.words.contains("Teststicka") && printer.words.contains("Glutenfritt") != bool(current));
        }
        const TZVOpenModuleCommand aids(QString("miAidProvisions;mcMini;1"));
        const std::unique_ptr<QWidget> panel(desk.active->FindModule(miAidProvisions)->CreateModuleFrame(nullptr, aids));
        panel->resize(400, 64);
        static_cast<TZVMiniFrame &>(*panel).LoadData();
        QCOMPARE(panel->findChild<TZVMiniStringGrid *>()->GetText(1, 0), "Teststicka glukos, För blod 50 st");

        const QPointer stored = desk.Open<TfrmAidEdit>("miAidProvisions;mcEdit;vsEdit:1105:A");
        desk.Open<TfrmAidOverView>(overview);
        rows.FullExpand();
        for (const char *const name : {"Teststicka glukos", "Glutenfritt mjöl"})
            rows.GetRow(rows.FindRow(1, name))->SetChecked(true);
        rows.SelectFirstRow();
        desk.clinic.Run("UPDATE DataRow SET Private = 1 WHERE DataRowID = 1105");      // by a colleague, behind the list
        {
            const Answers alsoPrivate{mrYes};
            QVERIFY(Trigger(*list, "btnCopy"));
            QTRY_COMPARE(desk.window.findChildren<TfrmAidEdit *>().size(), 3);
        }
        QVERIFY(!stored->HasUnsavedChanges());
        QCOMPARE(desk.window.findChildren<QLineEdit *>("edtConsumption").size(), 2);
        auto *const provisions = qobject_cast<TfrmAidEdit *>(desk.active->GetActiveFrame());
        QCOMPARE(provisions->findChild<QLineEdit *>("cxCurrencyAmount")->text(), MoneyText(Amount(6 * 48)));
        QCOMPARE(provisions->findChild<QLabel *>("lblDescription")->text(), "Påse");
        provisions->findChild<QSpinBox *>("SpinEditRepeat")->setValue(3);
        provisions->findChild<QSpinBox *>("SpinEditRepeatInter")->setValue(7);
        QVERIFY(Type(*provisions, "cmbInterval", "months") && Type(*provisions, "cmbOutput", "Printer"));
        Answers answers;
        QVERIFY(!provisions->Save());
        QCOMPARE(answers.texts, QStringList("Dispense-interval exceeds one year."));
        provisions->findChild<QSpinBox *>("SpinEditRepeatInter")->setValue(6);
        QVERIFY(provisions->Save());
        QVERIFY(printer.words.contains("Three") && printer.words.contains("6 months"));
        QCOMPARE(desk.clinic.Load(280, Newest(desk.clinic)).Int("AidProvRegID"), 2);
        const auto isPrivate = [&] {
            return desk.clinic.Value("SELECT Private FROM DataRow WHERE DataRowID = ?", {Newest(desk.clinic)}).toBool();
        };
        QVERIFY(!isPrivate());                          // only the aid was
        provisions->CloseFrame();
        auto *const aid = qobject_cast<TfrmAidEdit *>(desk.active->GetActiveFrame());
        QVERIFY(aid && aid->Save());
        QVERIFY(isPrivate());
    }

    void whatWasCopiedBeforeAFailureIsPrivateToo()
    {
        CaseBooks desk;
        SampleSil sil(desk.clinic);
        for (const char *const name : {"Käpp", "Rullator"}) {
            auto *const edit = desk.Open<TfrmAidEdit>(newAid);
            QVERIFY(Trigger(*edit, "btnFree") && Type(Line(*edit), "edtArticle", name));
            QVERIFY(Type(*edit, "cmbOutput", "Telephone prescription") && Trigger(*edit, "btnSave"));
            edit->CloseFrame();
        }
        const DataRowID last = Newest(desk.clinic), first(last.value - 1);
        desk.clinic.Run("UPDATE DataRow SET Private = 1 WHERE DataRowID IN (?, ?)", {first, last});
        auto *const edit = desk.Open<TfrmAidEdit>(newAid);
        TCopyPrescList &copies = static_cast<TZVAidData *>(desk.active->FindModule(miAidProvisions))->CopyList;
        const auto copy = [&] { return desk.Open<TfrmAidEdit>("miAidProvisions;mcNew;vsNew:-1:NewCopyAid"); };
        const Answers alsoPrivate{mrYes, mrYes};

        desk.clinic.Run("UPDATE DataRow SET UnitID = 4, OwnerID = 18 WHERE DataRowID = ?", {last});       // another unit's by now
        copies = {{first, 1, "A"}, {last, 1, "A"}};
        QVERIFY_THROWS_EXCEPTION(FacadeError, copy());
        QVERIFY(edit->findChildren<TZVAid *>().isEmpty() && !edit->HasUnsavedChanges());        // all or none
        copies = {{first, 1, "A"}};
        QVERIFY(copy() == edit && edit->findChildren<TZVAid *>().size() == 1);
        QVERIFY(Type(*edit, "cmbOutput", "Telephone prescription") && edit->Save());
        QVERIFY(Newest(desk.clinic) != last);
        QVERIFY(desk.clinic.Value("SELECT Private FROM DataRow WHERE DataRowID = ?", {Newest(desk.clinic)}).toBool());
    }
};

TEST_CLASS(TestAids)
#include "aids.moc"
