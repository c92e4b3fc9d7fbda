#include "controls/lists/treelist.h"
#include "controls/richtext/copiedtext.h"
#include "modules/prescriptions/dosagefields.h"
#include "modules/prescriptions/international/presc_dosech.h"
#include "modules/prescriptions/swedish/prescription_dosech.h"
#include "tests/support/prescint.h"
#include "tests/support/prescriber.h"
#include "tests/support/prescribingdk.h"
#include "tests/support/print/testprinter.h"
#include "tests/support/run/run.h"

namespace {
const std::map<QString, QString> wordsOfCode{{"1x3", "1 tablett 3 gånger om dagen"}, {"2x2", "2 tabletter 2 gånger om dagen"},
                                             {"1+0+2", "1 tablett morgon 2 tabletter kväll"}, {"7?", ""}, {"0+0+0", ""}};

QString Told(QString dosage) { return dosage.remove("when necessary").simplified(); }

// A prescriber who works the fields of a dosage in any order, and keeps his own account of what he has written there.
class Writer {
public:
    Writer(QWidget &page, int seed) : random_(uint(seed)), page_(page)
    {
        given_ = dosage = Told(Memo().toPlainText());
        codeOfGiven_ = code = Field<QLineEdit>("edtDosage").text();
        isNeeded = Field<QCheckBox>("cbNecessary").isChecked();
        before_ = SetAnswerer([this](const Question &question) { return Answer(question); });
    }
    ~Writer() { SetAnswerer(before_); }

    void Work()
    {
        for (int steps = Any(5) + 1; steps > 0; --steps)
            switch (Any(7)) {
            case 0: case 1: WriteCode(std::next(wordsOfCode.begin(), Any(int(wordsOfCode.size())))->first); break;
            case 2: WriteWords(std::array{"max 4", "2 till natten", "till maten"}[size_t(Any(3))], false); break;
            case 3: WriteWords(std::array{"En om dagen", "3 tabletter morgon"}[size_t(Any(2))], true); break;
            case 4: Tick(); break;
            case 6: WriteWords({}, true); break;
            case 5: log << "comment"; Go<QPlainTextEdit>("memComment"); break;
            }
        QTest::keyClicks(&Go<QPlainTextEdit>("memComment"), "x");       // else there may be nothing to save
        if (Any(2))
            Go<QPlainTextEdit>("memDosage");
    }
    bool Save(const std::function<bool()> &save)
    {
        for (int attempt = 0; attempt < 8; ++attempt) {
            log << "save";
            if (save())
                return true;
            if (std::exchange(hasToClear_, false)) {
                WriteCode({});
                open_.clear();
            } else if (Any(2)) {
                WriteWords("till natten", false);
            }
        }
        return false;
    }
    QString Account() const { return QString("%1|%2|%3").arg(dosage, code, isNeeded ? "needed" : ""); }

    QString dosage, code;               // as he understands it: without "when necessary"
    bool isNeeded = false;
    QStringList log;

private:
    int Any(int count) { return int(random_() % uint(count)); }
    template<class W> W &Field(const char *name) { return *page_.findChild<W *>(name); }
    QPlainTextEdit &Memo() { return Field<QPlainTextEdit>("memDosage"); }
    template<class W> W &Go(const char *name)
    {
        // The user may have looked at the beginning of the dosage before he goes on.
        if (auto &field = Field<W>(name); Memo().hasFocus() && static_cast<QWidget *>(&field) != &Memo() && Any(2))
            QTest::keyClick(&Memo(), Qt::Key_Home, Qt::ControlModifier);
        Field<W>(name).setFocus(Qt::TabFocusReason);
        return Field<W>(name);
    }

    void WriteCode(const QString &typed)
    {
        log << "code " + typed;
        auto &field = Go<QLineEdit>("edtDosage");
        field.selectAll();
        QTest::keyClick(&field, Qt::Key_Delete);
        QTest::keyClicks(&field, typed);
        if (Any(3) == 0)
            QTest::keyClick(&field, Qt::Key_Return);
        open_ = code = {};
        if (typed.isEmpty())
            return;
        const QString words = wordsOfCode.at(typed);
        if (words.isEmpty() || isOwn_)
            open_ = typed;
        else
            Take(typed);
    }
    void Take(const QString &typed)
    {
        given_ = dosage = wordsOfCode.at(typed);
        codeOfGiven_ = code = typed;
        isOwn_ = false;
    }
    void WriteWords(const QString &typed, bool isAnew)
    {
        log << (isAnew ? "anew " : "behind ") + typed;
        static const QRegularExpression words("^(behind|anew)");
        const bool goesOn = log.value(log.size() - 2).contains(words) && !isAnew;           // a sentence of several words
        auto &memo = Go<QPlainTextEdit>("memDosage");
        if (!isAnew && !dosage.isEmpty() && dosage[0].isDigit() && memo.toPlainText().startsWith(dosage[0]) && Any(3) == 0) {
            log.last() += ", the first figure 5";
            for (const char *const key : {"Ctrl+Home", "Delete", "5", "Ctrl+End"})
                QTest::keySequence(&memo, QKeySequence(key));
            dosage[0] = '5';
        }
        if (isAnew)
            memo.selectAll();
        else if (!dosage.isEmpty() && memo.toPlainText().back().isDigit() && Any(2)) {
            log.last() += ", in place of the last figure";
            QTest::keyClick(&memo, Qt::Key_Backspace);
            dosage.chop(1);
        }
        QTest::keyClicks(&memo, (goesOn ? " " : "") + typed);
        if (typed.isEmpty())
            QTest::keyClick(&memo, Qt::Key_Delete);
        dosage = (isAnew ? typed : dosage + ' ' + typed).simplified();
        code.clear();
        isOwn_ = !dosage.isEmpty() && dosage != given_;
        if (!dosage.isEmpty() && !isOwn_)
            code = codeOfGiven_;
        if (!dosage.isEmpty() && !open_.isEmpty() && !wordsOfCode.at(open_).isEmpty())
            open_.clear();
    }
    void Tick()
    {
        auto &box = Field<QCheckBox>("cbNecessary");
        const int way = Any(3);
        log << QString("tick %1").arg(way);
        if (way == 0)
            box.click();                // by its letter, which leaves the focus where it is
        else if (way == 1)
            QTest::keyClick(&Go<QCheckBox>("cbNecessary"), Qt::Key_Space);
        else
            QTest::mouseClick(&box, Qt::LeftButton, {}, {8, box.height() / 2});
        isNeeded = !isNeeded;
    }

    TModalResult Answer(const Question &question)
    {
        log << "? " + question.text;
        if (question.text.contains("has no words")) {
            hasToClear_ = true;
            return mrOk;
        }
        const bool agrees = Any(2);
        if (question.text.contains("stands for this dosage")) {
            if (agrees)
                Take(open_);
            open_.clear();
        } else if (question.text.contains("only when necessary")) {
            const int answer = Any(3);
            isNeeded &= answer != 1;
            return answer == 0 ? mrCancel : answer == 1 ? mrNo : mrYes;
        } else {
            return mrYes;               // the pharmacy may go on with the former dosage
        }
        return agrees ? mrYes : mrNo;
    }

    std::mt19937 random_;
    QWidget &page_;
    QString given_, codeOfGiven_;       // that he has found there, or got for a short dosage
    QString open_;                      // a short dosage that has not become the dose
    bool isOwn_ = false, hasToClear_ = false;
    Answerer before_;
};

// The Danish fields have the database's dosages to choose from, and no short ones.
class DanishWriter {
public:
    DanishWriter(QWidget &page, int seed)
        : random_(uint(seed)), page_(page), box_(page.findChild<PatternBox *>("cmbDosage")), line_(*(box_ ? box_->lineEdit() : page.findChild<QLineEdit *>("edtDosage"))),
          former_(line_.text().trimmed())
    {
        dosage = former_;
        code = box_ ? box_->currentData() : QVariant();
    }

    void Work()
    {
        for (int steps = Any(5) + 1; steps > 0 || dosage == former_; --steps)
            switch (Any(4)) {
            case 0: Choose(); break;
            case 1: Write("2 tabletter", true); break;
            case 2: Write(std::array{"2", "max 4", "ved smerter"}[size_t(Any(3))], false); break;
            case 3: Look(); break;
            }
    }

    QString dosage;
    QVariant code;
    QStringList log;

private:
    int Any(int count) { return int(random_() % uint(count)); }
    void Look()                         // the user clicks into the dosage and goes on
    {
        line_.setFocus(Qt::MouseFocusReason);
        line_.setCursorPosition(Any(2));
        page_.findChild<QWidget *>("memComment")->setFocus(Qt::TabFocusReason);
    }
    void Choose()
    {
        if (!box_)
            return;
        const int index = Any(box_->count());
        if (Any(2))
            return Write(box_->itemText(index), true);
        box_->setCurrentIndex(index);
        box_->setEditText(box_->itemText(index));
        log << "choose " + (dosage = box_->itemText(index));
        code = box_->itemData(index);
    }
    void Write(const QString &typed, bool isAnew)
    {
        log << (isAnew ? "anew " : "behind ") + typed;
        page_.findChild<QWidget *>("memComment")->setFocus(Qt::TabFocusReason);
        line_.setFocus(isAnew ? Qt::TabFocusReason : Qt::OtherFocusReason);            // the second as after a question
        if (!isAnew && Any(2))
            QTest::keyClick(&line_, Qt::Key_End);
        if (!isAnew && !dosage.isEmpty() && dosage.back().isDigit() && Any(2)) {
            log.last() += ", in place of the last figure";
            QTest::keyClick(QApplication::focusWidget(), Qt::Key_Backspace);
            dosage.chop(1);
        }
        QTest::keyClicks(&line_, typed);
        dosage = isAnew ? typed : (dosage + ' ' + typed).simplified();
        code = box_ ? box_->itemData(box_->findText(dosage)) : QVariant();      // whether he chooses or types it, it is that dosage
    }

    std::mt19937 random_;
    QWidget &page_;
    PatternBox *const box_;
    QLineEdit &line_;
    const QString former_;
};

// The answer of every dialog is OK.
struct Confirming : QTimer {
    Confirming()
    {
        connect(this, &QTimer::timeout, this, [] {
            if (QWidget *const dialog = QApplication::activeModalWidget())
                Trigger(*dialog, "btnOk") || Trigger(*dialog, "btnOK");
        });
        start(5);
    }
};
}

class TestTypedDoses : public QObject {
    Q_OBJECT

private slots:
    void initTestCase()
    {
        RegisterModuleDataClass<TZVPrescriptionData>();
        RegisterModuleDataClass<TZVPrescData>();
        RegisterModuleDataClass<TZVPrescriptionDkData>();
    }

    void whatIsTypedBehindADosageStandsBehindIt()
    {
        Prescriber desk;
        const auto typedBehind = [](QWidget &page, const char *text) {
            auto &memo = *page.findChild<QPlainTextEdit *>("memDosage");
            page.findChild<QWidget *>("memComment")->setFocus(Qt::TabFocusReason);
            memo.setFocus(Qt::TabFocusReason);
            QTest::keyClicks(&memo, text);
            return memo.toPlainText();
        };
        QWidget &form = *desk.New();
        QVERIFY(Prescribe(form, "dol") && TypeInLine(form, "edtDosage", "1x3") && Trigger(PageInFront(form), "cbNecessary"));
        QCOMPARE(typedBehind(PageInFront(form), "max 4"), "1 tablett 3 gånger om dagen when necessary max 4");
        QCOMPARE(typedBehind(PageInFront(form), "5"), "1 tablett 3 gånger om dagen when necessary max 4 5");
        // A question sends the user to the dosage before the window is active again. It does not matter that he has looked at its beginning.
        auto &memo = *PageInFront(form).findChild<QPlainTextEdit *>("memDosage");
        memo.moveCursor(QTextCursor::Start);
        {
            const Answers answers{mrNo};
            QVERIFY(TypeInLine(form, "edtDosage", "2x2") && Trigger(form, "btnSave") && answers.texts.size() == 1 && memo.hasFocus());
        }
        QTest::keyClicks(&memo, "6");
        QCOMPARE(memo.toPlainText(), "1 tablett 3 gånger om dagen when necessary max 4 5 6");
        // Another one sends him away, which the field does not hear.
        memo.moveCursor(QTextCursor::Start);
        {
            QWidget question;
            question.show();
            question.activateWindow();
            QVERIFY(QTest::qWaitForWindowActive(&question));
            PageInFront(form).findChild<QWidget *>("edtDosage")->setFocus();
        }
        desk.window.activateWindow();
        QVERIFY(QTest::qWaitForWindowActive(&desk.window));
        memo.setFocus(Qt::TabFocusReason);
        QTest::keyClicks(&memo, "7");
        QCOMPARE(memo.toPlainText(), "1 tablett 3 gånger om dagen when necessary max 4 5 6 7");
        // What is pasted from a menu takes the place of what is selected.
        memo.moveCursor(QTextCursor::Start);
        memo.moveCursor(QTextCursor::NextWord, QTextCursor::KeepAnchor);
        QMenuBar(&desk.window).setFocus(Qt::MenuBarFocusReason);
        memo.setFocus(Qt::MenuBarFocusReason);
        QTest::keyClicks(&memo, "2 ");
        QVERIFY2(memo.toPlainText().startsWith("2 tablett 3"), qPrintable(memo.toPlainText()));
        QCOMPARE(typedBehind(*desk.Open<QWidget>("miPrescription;mcEdit;vsNew:1102:DoseCh"), "2"), "1 tablett 3 gånger om dagen when necessary 2");
        desk.Show(517);
        QCOMPARE(typedBehind(*desk.Open<QWidget>("miPresc;mcEdit;vsNew:1253:DoseCh"), "2"), "1 tablett 3 gånger om dagen when necessary 2");
    }

    // As words and in one line. "Away" goes to another field and comes back, as by a click on the tab of the form; "Click" is where the cursor stands.
    void whatIsTypedIsWhatStandsThere_data()
    {
        QTest::addColumn<QString>("keys");
        QTest::addColumn<QString>("stands");
        QTest::newRow("behind") << "2" << "1 tablett kl 1 2";
        QTest::newRow("behind, again") << "2 Away 3 4" << "1 tablett kl 1 2 34";
        QTest::newRow("last figure taken away") << "Backspace 2" << "1 tablett kl 2";
        QTest::newRow("last figure selected") << "Shift+Left 2" << "1 tablett kl 2";
        QTest::newRow("first and last figure") << "Home Delete 2 End Backspace 3" << "2 tablett kl 3";
        QTest::newRow("first figure, then behind") << "Home Delete 2 End 2" << "2 tablett kl 1 2";
        QTest::newRow("blank taken away, which is seen") << "2 Backspace Backspace 2" << "1 tablett kl 12";
        QTest::newRow("behind a click on the last figure") << "End Left Right Click 2" << "1 tablett kl 1 2";
        QTest::newRow("own blank taken away") << "2 Space Backspace 3" << "1 tablett kl 1 23";
        QTest::newRow("same figure in front of the last one") << "Ctrl+Left 1" << "1 tablett kl 11";
        QTest::newRow("last figure anew") << "Ctrl+Shift+Left 1 2" << "1 tablett kl 12";
        QTest::newRow("last figure pasted anew") << "Ctrl+Shift+Left Ctrl+V" << "1 tablett kl 12";
        QTest::newRow("pasted behind") << "Ctrl+V" << "1 tablett kl 1 12";
        QTest::newRow("taken back") << "2 Away Ctrl+Z 3" << "1 tablett kl 1 3";
        QTest::newRow("taken back with its blank") << "2 Ctrl+Z Ctrl+Z 3" << "1 tablett kl 1 3";
        QTest::newRow("nothing to take back") << "Ctrl+Z 2" << "1 tablett kl 1 2";
        QTest::newRow("correction taken back") << "Ctrl+Shift+Left 1 2 Backspace Away Ctrl+Z" << "1 tablett kl 12";
        QTest::newRow("emptied") << "Ctrl+A Delete Away 2" << "2";
    }
    void whatIsTypedIsWhatStandsThere()
    {
        QFETCH(const QString, keys);
        QWidget form;
        DosageFields fields(&form);
        PlainLine line;
        QLineEdit other;
        QPushButton tab;
        tab.setFocusPolicy(Qt::NoFocus);
        new DosageLine(&line);
        auto *const page = new QVBoxLayout(&form);
        for (QWidget *const field : QWidgetList{fields.edtDosage, fields.memDosage, fields.cbNecessary, &line, &other, &tab})
            page->addWidget(field);
        fields.Show({.words = "1 tablett kl 1"});
        line.setText("1 tablett kl 1");
        form.show();
        QVERIFY(QTest::qWaitForWindowActive(&form));
        for (QWidget *const field : QWidgetList{fields.memDosage, &line}) {
            QApplication::clipboard()->setText("12");
            field->setFocus();
            const auto back = connect(&tab, &QPushButton::pressed, field, [field] { field->setFocus(); });
            for (const QString &key : keys.split(' '))
                if (key == "Away") {
                    other.setFocus();
                    QTest::mouseClick(form.windowHandle(), Qt::LeftButton, {}, tab.geometry().center());
                } else if (key == "Click") {
                    const QPoint cursor = field->inputMethodQuery(Qt::ImCursorRectangle).toRect().center();
                    QTest::mouseClick(form.windowHandle(), Qt::LeftButton, {}, field->mapTo(&form, cursor));
                } else {
                    QTest::keySequence(field, QKeySequence(key));
                }
            disconnect(back);
        }
        QTEST(fields.Value().words, "stands");
        QTEST(line.text().trimmed(), "stands");
    }

    void theOpenListGoesOnFromTheChosenDosage()
    {
        QWidget form;
        PatternBox box("cmbDosage");
        new DosageLine(box.lineEdit());
        box.addItems({"1 tablet", "2 tabletter", "3 tabletter"});
        (new QVBoxLayout(&form))->addWidget(&box);
        box.setCurrentIndex(1);
        form.show();
        QVERIFY(QTest::qWaitForWindowActive(&form));
        box.setFocus();
        box.showPopup();
        QTest::keyClick(box.view(), Qt::Key_Down);
        QTest::keyClick(box.view(), Qt::Key_Return);
        QTest::keyClicks(&box, "2");
        QCOMPARE(box.currentText().trimmed(), "3 tabletter 2");
    }

    void whoeverOnlyLooksChangesNothing()
    {
        Prescriber desk;
        for (const auto &[patient, command] : {std::pair(516, "miPrescription;mcEdit;vsEdit:1102:Edit"), {516, "miPrescription;mcEdit;vsNew:1102:DoseCh"},
                                               {517, "miPresc;mcEdit;vsEdit:1253:Edit"}, {517, "miPresc;mcEdit;vsNew:1253:DoseCh"},
                                               {4712, "miPrescriptionDk;mcEdit;vsEdit:1204:Edit"}, {4712, "miPrescriptionDk;mcEdit;vsNew:1204:DoseCh"}}) {
            desk.Show(patient);
            auto *const frame = desk.Open<TZVFrame>(command);
            QVERIFY2(frame, command);
            auto *dosage = frame->findChild<QWidget *>("memDosage");
            if (!dosage)
                dosage = frame->findChild<QComboBox *>("cmbDosage")->lineEdit();
            for (int visits = 0; visits < 2; ++visits) {
                dosage->setFocus(Qt::TabFocusReason);
                QTest::keyClick(dosage, Qt::Key_Home);
                frame->findChild<QWidget *>("memComment")->setFocus(Qt::TabFocusReason);
            }
            QVERIFY2(!frame->HasUnsavedChanges(), command);
        }
    }

    // A shortcut saves while the keyboard is still in the field, and the next message takes it away from there.
    void whoeverLeavesAFieldAfterSavingChangesNothing()
    {
        Prescriber desk;
        const auto restore = qScopeGuard([before = SetAnswerer([](const Question &) { return mrOk; })] { SetAnswerer(before); });
        auto settings = TZVPrescSettings::Load();
        settings.remindNoDiagnosis = false;
        settings.Save();
        for (const auto &[patient, command, field, typed] :
             {std::tuple(4712, "miPrescriptionDk;mcEdit;vsEdit:1203:Edit", "cmbDosage", "1 tablet 2 gange daglig"),
              {517, "miPresc;mcEdit;vsEdit:1259:Edit", "CalendarFrom", ""}, {517, "miPresc;mcEdit;vsNew:1254:DoseCh", "CalendarFrom", ""}}) {
            desk.Show(patient);
            auto *const frame = desk.Open<TZVFrame>(command);
            QVERIFY2(frame && Type(*frame, field, typed) && frame->HasUnsavedChanges() && frame->Save(), command);
            frame->findChild<QWidget *>("memComment")->setFocus(Qt::TabFocusReason);
            QVERIFY2(!frame->HasUnsavedChanges(), command);
        }
    }

    // Whatever he does, what he has written is stored, printed and sent.
    void theDoseIsWhatWasTyped_data()
    {
        QTest::addColumn<QString>("form");
        for (const char *const form : {"Swedish form", "Swedish renewal", "Swedish change", "Swedish entry", "international", "international renewal",
                                     "international change", "international entry"})
            QTest::newRow(form) << form;
    }
    void theDoseIsWhatWasTyped()
    {
        QFETCH(const QString, form);
        const int rounds = qEnvironmentVariableIntValue("ZRK_ROUNDS") ? qEnvironmentVariableIntValue("ZRK_ROUNDS") : 6;
        const bool isSwedish = form.startsWith("Swedish"), isNew = form == "Swedish form" || form == "international" || form.endsWith("renewal");
        Prescriber desk;
        desk.Show(isSwedish ? 516 : 517);
        TestPrinter printer;
        Confirming dialogs;
        auto settings = TZVPrescSettings::Load();
        settings.remindNoDiagnosis = false;
        settings.Save();
        // Dolprov of the Swedish list, in the dosage in which it is taken now
        const auto renewed = [&] { return DataRowID(desk.clinic.Value("SELECT MAX(DataRowID) FROM PrescSV WHERE OriginDataRowID = 1102").toInt()); };
        for (int seed = 1; seed <= rounds; ++seed) {
            desk.Set(&TZVPrescriptionSettings::lastPrescriptionPatID, PatientID(-1));
            QWidget *frame = nullptr;
            if (form == "Swedish form")
                QVERIFY((frame = desk.New("Printer")) && Prescribe(*frame, "dol"));
            else if (form == "international")
                QVERIFY((frame = desk.Open<TfrmPrescEdit>(newPrescInt)) && PrescribeArticle(*frame, "Kardprov")
                        && Type(*frame, "ComboAddress", "Apoteket Norr") && (frame->findChild<QCheckBox *>("cbSend")->isChecked() || Trigger(*frame, "cbSend")));
            else if (form == "Swedish renewal")
                QVERIFY((frame = desk.Copy({{renewed(), -1, "A"}})) && Type(*frame, "cmbOutput", "Printer") && TypeQuantity(*frame, 0, "1"));
            else if (form == "international renewal") {
                static_cast<TZVPrescData *>(desk.active->GetParty()->FindModule(miPresc))->CopyList = {{DataRowID(desk.Newest("Presc"))}};
                QVERIFY((frame = desk.Open<TfrmPrescEdit>("miPresc;mcNew;vsNew:-1:Renew")) && Type(*frame, "ComboAddress", "Apoteket Norr")
                        && (frame->findChild<QCheckBox *>("cbSend")->isChecked() || Trigger(*frame, "cbSend")));
            } else
                frame = desk.Open<QWidget>(QString("%1:%2:%3").arg(isSwedish ? "miPrescription;mcEdit" : "miPresc;mcEdit")
                                               .arg(QString::number(isSwedish ? desk.Newest("PrescSV") : desk.Newest("Presc")),
                                                    form.endsWith("change") ? "DoseCh" : "Edit")
                                               .replace("mcEdit:", form.endsWith("change") ? "mcEdit;vsNew:" : "mcEdit;vsEdit:"));
            QVERIFY(frame);
            desk.window.activateWindow();           // a dialog of the round before has taken the focus
            QVERIFY(QTest::qWaitForWindowActive(&desk.window));
            auto *const pages = frame->findChild<QStackedWidget *>("pnlContainer");
            const QPointer<QWidget> open(frame);
            Writer anna(pages ? *pages->currentWidget() : *frame, seed);
            anna.Work();
            const QByteArray log = QString("seed %1: %2").arg(seed).arg(anna.log.join(" / ")).toUtf8();
            QVERIFY2(anna.Save([&] { return Trigger(*frame, Seed(seed) ? "btnSave" : "btnSign") && !IsOpen(desk, open); }), log);

            const Recordset stored = form == "Swedish renewal" ? Ask(&IPrescSV::GetPrescription, renewed())
                                     : isSwedish ? desk.Entry() : Ask(&IPresc::GetPrescription, DataRowID(desk.Newest("Presc")));
            const auto account = [](const Recordset &row, const QString &code, bool isNeeded) {
                return QString("%1|%2|%3").arg(Told(row.Text("Dosage")), code, isNeeded ? "needed" : "");
            };
            // A user who takes away or adds the short dosage alone changes no dose, and the list stays as it is.
            const auto either = wordsOfCode.find(anna.code + stored.Text("ShortDosage"));
            const bool isSame = form == "Swedish renewal" && either != wordsOfCode.end() && either->second == anna.dosage;
            const QString now = account(stored, isSame ? anna.code : stored.Text("ShortDosage"), stored.Bool("WhenNecessary"));
            const QByteArray what = (anna.log.join(" / ") + " -> " + now).toUtf8();
            QVERIFY2(now == anna.Account(), what);
            const QString told = TellWhenNecessary(stored.Text("Dosage"), stored.Bool("WhenNecessary"));        // older entries have the tick alone
            QVERIFY2(anna.dosage.isEmpty() || told.contains("when necessary") == anna.isNeeded, what);
            if (!isNew)
                continue;
            if (isSwedish)
                QVERIFY2(account(desk.Form()[1], desk.Form()[1].Text("ShortDosage"), anna.isNeeded) == anna.Account() && printer.words.contains(told.simplified()), what);
            else
                QVERIFY2(desk.clinic.Value("SELECT Msg FROM MessageOut ORDER BY MsgOutID DESC").toString()
                             .contains("<Dosage>" + DosageInOneLine(stored.Text("Dosage")) + "</Dosage>")
                             || anna.dosage.isEmpty(), what);
        }
    }

    void theDanishDoseIsWhatWasTyped_data()
    {
        QTest::addColumn<QString>("form");
        for (const char *const form : {"new", "free text", "renewal", "change", "entry"})
            QTest::newRow(form) << form;
    }
    void theDanishDoseIsWhatWasTyped()
    {
        QFETCH(const QString, form);
        const int rounds = qEnvironmentVariableIntValue("ZRK_ROUNDS") ? qEnvironmentVariableIntValue("ZRK_ROUNDS") : 6;
        CaseBooks desk;
        desk.Show(4712);
        TestPrinter printer;
        Confirming dialogs;
        const auto restore = qScopeGuard([before = SetAnswerer([](const Question &) { return mrYes; })] { SetAnswerer(before); });      // the user means what he has typed
        const QString drug = form == "free text" ? "Salve" : "Dolprov";
        const auto newest = [&] { return DataRowID(desk.clinic.Value("SELECT MAX(DataRowID) FROM PrescDk WHERE Name = ?", {drug}).toInt()); };
        for (int seed = 1; seed <= rounds; ++seed) {
            if (form == "renewal")
                static_cast<TZVPrescriptionDkData *>(desk.active->GetParty()->FindModule(miPrescriptionDk))->CopyList = {{newest(), -1, "A"}};
            QWidget *const frame = desk.Open<QWidget>(form == "renewal"  ? "miPrescriptionDk;mcNew;vsNew:-1:NewFormCopy"
                                                      : form == "change" ? QString("miPrescriptionDk;mcEdit;vsNew:%1:DoseCh").arg(newest().value)
                                                      : form == "entry"  ? QString("miPrescriptionDk;mcEdit;vsEdit:%1:Edit").arg(newest().value)
                                                                         : QString(newPrescriptionDk));
            const bool isForm = form != "change" && form != "entry";
            QVERIFY(frame && (!isForm || Type(*frame, "cmbOutput", "Printer")));
            if (form == "free text")
                QVERIFY(Trigger(*frame, "btnFree") && TypeInLine(*frame, "edtName", drug));
            else if (isForm)
                QVERIFY((form == "renewal" || PrescribeDk(*frame, "dol")) && TypeQuantity(*frame, 0, "1"));
            desk.window.activateWindow();
            QVERIFY(QTest::qWaitForWindowActive(&desk.window));
            const QPointer<QWidget> open(frame);
            DanishWriter anna(form == "change" ? *frame : PageInFront(*frame), seed);
            anna.Work();
            QVERIFY2(Trigger(*frame, "btnSave") && !IsOpen(desk, open), qPrintable(anna.log.join(" / ")));
            const auto account = [](const Recordset &row) { return row.Text("Dosage") + '|' + row.Text("DosageCode"); };
            const Recordset stored = Ask(&IPrescDk::GetPrescription, newest());
            const QString own = anna.dosage + '|' + anna.code.toString();
            const QByteArray what = (anna.log.join(" / ") + " -> " + account(stored)).toUtf8();
            QVERIFY2(account(stored) == own, what);
            if (!isForm)
                continue;
            const auto set = Ask(&IPrescDk::GetPrescriptionSet, DataRowID(desk.clinic.Value("SELECT MAX(DataRowID) FROM PrescDkSet").toInt()));
            QVERIFY2(account(set[1]) == own && printer.words.contains(anna.dosage.simplified()), what);
        }
    }

private:
    static bool Seed(int seed) { return seed % 2; }
    // A frame that was saved closes itself.
    static bool IsOpen(CaseBooks &desk, const QPointer<QWidget> &frame)
    {
        QApplication::processEvents();
        return frame && desk.active->GetActiveFrame() == frame;
    }
};

TEST_CLASS(TestTypedDoses)
#include "typeddoses.moc"
