#include "allmodules.h"
#include "core/base/clinicclock.h"
#include "core/base/dates.h"
#include "core/base/numbertext.h"
#include "framework/module.h"
#include "modules/journal/keywordedit.h"
#include "server/areas/casebooktext.h"
#include "server/session.h"
#include "tests/support/mailing.h"
#include "tests/support/run/run.h"
#include "tests/support/samplesil.h"
#include "tests/support/window/cells.h"
#include "tests/support/window/mainwindow.h"

namespace {
constexpr char folderOfDesk[] = "ZRK_TEST_DESK", newestNote[] = "SELECT MAX(DataRowID) FROM CaseBookMemo";
constexpr int karl = 516, wristOrder = 1011;

// A client on the store that the desk before has left, or at first on the sample clinic.
class Desk {
public:
    Desk()
    {
        QObject::connect(&closer_, &QTimer::timeout, &closer_, [] {
            if (auto *const dialog = qobject_cast<QDialog *>(QApplication::activeModalWidget()))
                dialog->reject();
        });
        closer_.start(20);
        UseClinicZone(clinic.store);
    }

    TZVFrame *Open(int patient, int casebook, const QString &command)
    {
        client_.Open(QString("Journal:%1:%2#").arg(casebook).arg(patient));
        TZVFramesetContainer &container = *client_->GetActiveContainer();
        container.CloseAllPages();
        guarded(nullptr, [&] { container.ExecuteCommand(command); });
        QApplication::processEvents();
        TZVFrame *const frame = container.GetActiveFrame();
        if (auto *const attachments = frame ? frame->findChild<TZVTreeList *>("cxTLDoc") : nullptr)
            attachments->SetSelectedRow(1);
        return frame;
    }
    TZVFrame *Edit(TModuleID module, const char *newest)
    {
        return Open(karl, 7, OpenFrameText(module, mcEdit, vsEdit, DataRowID(clinic.Value(newest).toInt())));
    }

private:
    MainWindow client_;
    const SampleSil sil_{client_.clinic};
    const Answers answers_;
    QTimer closer_;

public:
    SampleClinic &clinic = client_.clinic;
};

void Type(TZVKeyWordRVEdit &note, const QString &text)
{
    for (const QChar sign : text) {
        QKeyEvent key(QEvent::KeyPress, sign == '\t' ? Qt::Key_Tab : sign == '\r' ? Qt::Key_Return : Qt::Key_unknown, Qt::NoModifier, QString(sign));
        QCoreApplication::sendEvent(note.RichViewEdit, &key);
    }
}
}

// What was written at a desk of one country is read, changed, saved and sent at desks of five others. Formats and zone are read once, so each
// desk is a program of its own.
class TestDesks : public QObject {
    Q_OBJECT

    const QString date_ = DateToDisplayString(false, DateTime(QDate(2024, 7, 5)));         // nobody may take it for the 7th of May

    void Write(Desk &desk) const
    {
        TZVFrame *frame = desk.Open(karl, 7, "miBookMemo;mcNew;vsNew:-1:");
        Type(*frame->findChild<TZVKeyWordRVEdit *>(), "Temperatur\t" + PlainNumber(38.5) + "\rÅterbesök\t" + date_ + "\rPlan\tVila");
        QVERIFY(frame->Save());

        desk.clinic.Run("INSERT INTO StatusTemplateItem (TemplateID, SortOrder, TermID) VALUES (16001, 5, 16107)");
        frame = desk.Open(karl, 7, "miStatus;mcNew;vsNew:-1:");
        QVERIFY(Type(*frame, "cmbTemplateList", "Inskrivning"));
        TZVTreeList &items = *frame->findChild<TZVTreeList *>("StatusGrid");
        QVERIFY(Enter(items, 2, 1, PlainNumber(88.5)) && Enter(items, 4, 1, date_) && frame->Save());

        desk.clinic.Run("INSERT INTO LabInfoType (InfoTypeID, CatID, Name, Code, InfoType) VALUES (91, 1, 'Dos', 'A', 'V'), (92, 1, 'Senast', 'B', 'D')");
        desk.clinic.Run("INSERT INTO LabAnalysisInfoType (CatID, Analysis, InfoTypeID) VALUES (1, 'fP-Glucose', 91), (1, 'fP-Glucose', 92)");
        frame = desk.Open(karl, 7, "miLab;mcNew;vsNew:-1:");
        TZVTreeList &offered = *frame->findChild<TZVTreeList *>("dbgAnalysis");
        offered.SetSelectedRow(offered.FindRow(0, "fP-Glucose"));
        QVERIFY(Trigger(*frame, "btnAddAna"));
        TZVTreeList &info = *frame->findChild<TZVTreeList *>("StrGrAddInfo");
        for (const auto &[name, answer] : {std::pair("Fasting", QString("Yes")), {"Dos", PlainNumber(2.125)}, {"Senast", date_}})
            QVERIFY2(Enter(info, info.FindRow(0, name), 1, answer), name);
        QVERIFY(frame->Save());

        frame = desk.Open(karl, 7, OpenFrameText(miDocument, mcEdit, vsEdit, DataRowID(wristOrder)));
        frame->findChild<QDoubleSpinBox *>("cxSpinWeight")->setValue(3.375);
        QVERIFY(frame->Save());
    }
    void Read(Desk &desk) const
    {
        const auto &note = *desk.Edit(miBookMemo, newestNote)->findChild<TZVKeyWordRVEdit *>();
        QCOMPARE(note.GetValidValueText(0) + ' ' + note.GetValidValueText(1), PlainNumber(38.5) + " 2024-07-05");         // he may write on behind it
        const auto &items = *desk.Edit(miStatus, "SELECT MAX(DataRowID) FROM StatusCheck")->findChild<TZVTreeList *>("StatusGrid");
        QCOMPARE(items.GetRow(2)->GetText(1) + ' ' + items.GetRow(4)->GetText(1), PlainNumber(88.5) + ' ' + date_);
        const auto &info = *desk.Edit(miLab, "SELECT MAX(DataRowID) FROM LabOrder")->findChild<TZVTreeList *>("StrGrAddInfo");
        QCOMPARE(info.GetRow(info.FindRow(0, "Dos"))->GetText(1) + ' ' + info.GetRow(info.FindRow(0, "Senast"))->GetText(1), PlainNumber(2.125) + ' ' + date_);
        const TZVFrame *const order = desk.Open(karl, 7, OpenFrameText(miDocument, mcEdit, vsEdit, DataRowID(wristOrder)));
        QCOMPARE(order->findChild<QDoubleSpinBox *>("cxSpinWeight")->value(), 3.375);
    }

    // What a desk reads is as if it had written it itself; what it writes into texts for others begins with the year.
    void ReadTexts(Desk &desk) const
    {
        TZVFrame *const casebook = desk.Open(karl, 7, "miJournal;mcOverView;-1:");
        const auto text = [&] {
            for (int i = 0; i < 3000 && !casebook->CanClose(); ++i)
                QTest::qWait(1);
            return casebook->findChild<TRichView *>("RVJournal")->toPlainText();
        };
        const QString read = text();
        casebook->Refresh();
        QCOMPARE(read, text());
        QVERIFY(read.contains(date_));

        auto &note = *desk.Open(karl, 7, "miBookMemo;mcNew;vsNew:-1:")->findChild<TZVKeyWordRVEdit *>();
        Type(note, "Återbesök\t");
        QTest::keyClick(note.RichViewEdit, Qt::Key_Space, Qt::ControlModifier);
        QTest::qWait(1);
        QTest::keyClick(QApplication::focusWidget(), Qt::Key_Return);
        QTest::qWait(1);
        QCOMPARE(note.RichViewEdit->toPlainText(), "Återbesök\t2024-06-15");
        QVERIFY(desk.Open(karl, 7, "miYellowNote;mcNew;vsNew:-1:")->findChild<QPlainTextEdit *>("memText")->toPlainText().startsWith("2024-06-15 "));
        TZVFrame &sms = *desk.Open(519, 7, "miSMS;mcNew;vsNew:-1:");        // a patient without a number
        QVERIFY(Trigger(sms, "CheckBoxInclude"));
        QCOMPARE(sms.findChild<QPlainTextEdit *>("MemoMessage")->toPlainText(), "Regarding: 1951-06-30 Persson, Karl. ");
        TZVFrame &issue = *desk.Open(karl, 7, "miHealthIssue;mcNew;vsNew:-1:");
        QVERIFY(Type(issue, "cmbRegisters", "Barn och ungdom"));
        issue.findChild<TZVTreeList *>("TreeList")->SetSelectedRow(0);
        QVERIFY(Trigger(issue, "btnAdd"));
        QCOMPARE(issue.findChild<QLineEdit *>("edtDebut")->text(), "2024-06-15");
        TZVDataRowLinkList sentOn;
        desk.Open(karl, 7, "miPlanner;mcView;-1:ViewType|vWaitingItem:TmWaitingID|{0000000C-0000-4000-8000-000000000001}")->GetDataRowLinks(sentOn);
        QCOMPARE(sentOn.description, "Knä Book before  2024-06-14");
        TZVFrame *const booked = desk.Open(karl, 7, "miPlanner;mcOverView;-1:");
        TZVTreeList &bookings = *booked->findChild<TZVTreeList *>("ZVTreeList1");
        bookings.SetSelectedRow(bookings.FindRow(1, "Sjukgymnastik"));
        booked->GetDataRowLinks(sentOn);
        QCOMPARE(sentOn.subject, "Knä, Book before 2024-06-14");
        SendMailAs(desk.clinic.Login("bo"), {12}, {{"PatientID", karl}, {"ReturnReceipt", true}});
        TZVFrame *const mails = desk.Open(karl, 7, "miMail;mcOverView;-1:");
        mails->TogglePreView();
        QTRY_VERIFY(desk.clinic.Value("SELECT Body FROM Mail ORDER BY MailID DESC LIMIT 1").toString().startsWith("Read:2024-06-15 "));
        const DataRowID mail(desk.clinic.Value("SELECT MAX(MailID) FROM Mail WHERE Owner = 12").toInt());
        const TZVFrame *const forwarded = desk.Open(karl, 7, OpenFrameText(miMail, mcEdit, vsEdit, mail, "reForward"));
        QVERIFY(forwarded->findChild<QPlainTextEdit *>("memText")->toPlainText().contains("\nDate:2024-06-15 "));
    }

    // A record of each kind gets another letter; the rest of it is written anew.
    QString Change(Desk &desk) const
    {
        desk.clinic.store.Begin(false);
        Recordset rows = desk.clinic.store.Read("SELECT DataRowID, RecordClass, PatientID, JournalTypeID FROM DataRow WHERE Deleted = 0 AND JournalTypeID IN (7, 9) "
                                                "ORDER BY CASE WHEN DataRowID = ? THEN 0 ELSE 1 END, DataRowID DESC" + QString(Store::allRows), {wristOrder});
        desk.clinic.store.Rollback();
        QMap<int, int> attempts;
        QList<int> modules;
        std::set<std::pair<int, int>> casebooks;
        constexpr int most = 4;
        for (; !rows.Eof(); rows.Next()) {
            const int kind = rows.Int("RecordClass"), module = kind / 10;
            if (attempts[kind]++ >= most)
                continue;
            const bool isOfDrugs = module == miPrescription || module == miPresc || module == miPrescriptionDk;
            TZVFrame *const frame = desk.Open(rows.Int("PatientID"), rows.Int("JournalTypeID"),
                                              OpenFrameText(IntToModuleID(module), mcEdit, vsEdit, rows.Get<DataRowID>("DataRowID"),
                                                            isOfDrugs ? "Edit" : module == miAidProvisions ? "A" : QString()));
            if (!frame || frame->GetModuleID() != module)
                continue;
            if (auto *const drawing = frame->findChild<QTabWidget *>("cxPageContainer"))
                drawing->setCurrentIndex(0);            // name and comment
            bool isChanged = false;
            if (auto *const title = frame->findChild<QLineEdit *>("edtTitle"); title && frame->findChild<TZVKeyWordRVEdit *>()) {
                title->setText(title->text() + '~');
                isChanged = true;
            }
            for (QPlainTextEdit *const memo : frame->findChildren<QPlainTextEdit *>())
                if (memo->isVisibleTo(frame) && memo->isEnabled() && !memo->isReadOnly() && memo->objectName() != "memDosage") {         // a new one is a new record
                    memo->moveCursor(QTextCursor::End);
                    memo->insertPlainText("~");
                    isChanged = true;
                }
            const Answers withoutEmployerOrDiagnosis = module == miSickLeaveLv ? Answers{mrYes} : module == miPresc ? Answers{mrNo} : Answers();
            guarded(nullptr, [&] { isChanged = isChanged && frame->Save(); });
            if (!isChanged)
                continue;
            attempts[kind] = most;
            modules << module;
            casebooks.insert({rows.Int("PatientID"), rows.Int("JournalTypeID")});
        }
        // As another clinic gets it. Files have other numbers and sizes when they were written again.
        QString sent = QString("%1 kinds\n").arg(modules.size());
        for (const auto &[patient, casebook] : casebooks) {
            Call call(desk.clinic.store, desk.clinic.Open(), 0, Call::Write);
            sent += WriteCaseBook(desk.clinic.server, call, {PatientID(patient), CaseBookID(casebook), modules, true});
        }
        static const QRegularExpression changing("(?<=<Content) Table=\"[^>]*| (Version|Store)=\"[^\"]*\"|<(AttSize|ContentID)>\\d+|~"), file("(?<=<Attachment>)[^<]+");
        for (auto found = file.match(sent); found.hasMatch(); found = file.match(sent, found.capturedStart() + 1))
            sent.replace(found.capturedStart(), found.capturedLength(), QString::fromUtf8(QByteArray::fromBase64(found.captured().toLatin1())));
        return sent.remove(changing).replace("><", ">\n<");
    }

private slots:
    void valuesAreTheSameAtEach()
    {
        if (qEnvironmentVariableIsSet(folderOfDesk))
            return WorkHere();
        const QTemporaryDir folder;
        QStringList first;
        for (const auto &[country, zone] : {std::pair("sv_SE", "Europe/Stockholm"), {"en_US", "America/New_York"}, {"da_DK", "Europe/Copenhagen"}, {"en_GB", "UTC"},
                                            {"de_DE", "Europe/Berlin"}, {"lv_LV", "Europe/Riga"}}) {
            QProcessEnvironment settings = QProcessEnvironment::systemEnvironment();
            settings.insert("ZRK_TEST_LOCALE", country);
            settings.insert("ZRK_TEST_ZONE", zone);
            settings.insert(folderOfDesk, folder.path());
            if (!first.isEmpty())
                settings.insert("ZRK_TEST_CLINIC", folder.filePath("clinic.db"));
            QProcess program;
            program.setProcessEnvironment(settings);
            program.setProcessChannelMode(QProcess::ForwardedChannels);
            program.start(QCoreApplication::applicationFilePath(), {"desks", "-silent"});
            QVERIFY(program.waitForFinished(300000));
            QCOMPARE(program.exitCode(), 0);
            QFile sent(folder.filePath("sent"));
            QVERIFY(sent.open(QFile::ReadOnly));
            const QStringList lines = QString::fromUtf8(sent.readAll()).split('\n');
            if (first.isEmpty())
                first = lines;
            QCOMPARE(lines, first);
        }
        QVERIFY2(first[0].section(' ', 0, 0).toInt() >= 26, qPrintable(first[0]));
    }

private:
    void WorkHere()
    {
        RegisterModules();
        ConnectDialogs();
        Desk desk;
        QCOMPARE(ClinicZone().id(), "Europe/Stockholm");
        if (!qEnvironmentVariableIsSet("ZRK_TEST_CLINIC"))
            Write(desk);
        Read(desk);
        ReadTexts(desk);
        const QDir folder(qEnvironmentVariable(folderOfDesk));
        QFile sent(folder.filePath("sent"));
        QVERIFY(sent.open(QFile::WriteOnly) && sent.write(Change(desk).toUtf8()) > 0);
        QFile::remove(folder.filePath("clinic.db"));
        QCOMPARE(QProcess::execute("sqlite3", {desk.clinic.copy.Name(), "VACUUM INTO '" + folder.filePath("clinic.db") + "'"}), 0);
    }
};

TEST_CLASS(TestDesks)
#include "desks.moc"
