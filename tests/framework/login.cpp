#include "framework/login.h"
#include "core/session/framedata.h"
#include "tests/support/clinic/sampleclinic.h"
#include "tests/support/run/run.h"
#include "tests/support/window/window.h"

namespace {
QString Message(const TfrmLogin &login)
{
    const auto *label = login.findChild<QLabel *>("lblMessage");
    return label->isVisibleTo(&login) ? label->text() : QString();
}

int OpenSessions(SampleClinic &clinic)
{
    return clinic.Value("SELECT COUNT(*) FROM Session WHERE Ended IS NULL").toInt();
}

bool LogIn(TfrmLogin &login, const QString &user, const QString &password)
{
    return Type(login, "edtUser", user) && Type(login, "edtPassword", password) && Trigger(login, "btnOK");
}
}

class TestLogin : public QObject {
    Q_OBJECT

private slots:
    void aClickTriesASampleUser()
    {
        SampleClinic clinic;
        TfrmLogin login;
        login.show();
        auto *users = login.findChild<QTreeWidget *>("lvSampleUsers");
        QCOMPARE(users->topLevelItemCount(), 8);
        const auto *anna = users->findItems("anna", Qt::MatchExactly).value(0);
        QTest::mouseClick(users->viewport(), Qt::LeftButton, {}, users->visualItemRect(anna).center());
        QVERIFY(Trigger(login, "btnOK"));
        QCOMPARE(login.result(), int(QDialog::Accepted));
        QCOMPARE(login.GetUserName() + login.GetUnitName() + login.GetHost(), "annaNorra enhetenlocalhost");
        int level = -1;
        TZVPerson person;
        LoadLoginUser(login.GetHost(), login.GetTicket(), login.GetUnitID(), level, person);
        QCOMPARE(person.name, "Anna Berg");
        QCOMPARE(level, 0);
    }

    void enterInTheListLogsInWhomTheFieldsShow()
    {
        SampleClinic clinic;
        const auto enter = [](const char *user, const QList<Qt::Key> &keys) {
            TfrmLogin login;
            login.show();
            login.activateWindow();
            auto *users = login.findChild<QTreeWidget *>("lvSampleUsers");
            if (!QTest::qWaitForWindowActive(&login) || !Type(login, "edtUser", user) || !Type(login, "edtPassword", "prova"))
                return QString("not typed");
            login.findChild<QLineEdit *>("edtPassword")->setFocus();
            for (int i = 0; i < 5 && !users->hasFocus(); ++i)
                QTest::keyClick(login.focusWidget(), Qt::Key_Tab);
            if (!users->hasFocus())
                return QString("not in the list");
            for (const Qt::Key key : keys)
                QTest::keyClick(users, key);
            const QString shown = login.GetUserName();
            QTest::keyClick(users, Qt::Key_Return);
            return login.result() == QDialog::Accepted && login.GetUserName() == shown ? shown : QString("nobody");
        };
        QCOMPARE(enter("karin", {}), "karin");
        QCOMPARE(enter("nobody", {}), "nobody");
        QCOMPARE(enter("karin", {Qt::Key_A, Qt::Key_N}), "anna");

        TfrmLogin login;
        login.show();
        QVERIFY(Type(login, "edtUser", "karin") && Type(login, "edtPassword", "wrong"));
        auto *users = login.findChild<QTreeWidget *>("lvSampleUsers");
        const QPoint anna = users->visualItemRect(users->findItems("anna", Qt::MatchExactly).value(0)).center();
        QTest::mouseClick(users->viewport(), Qt::LeftButton, {}, anna);
        QTest::mouseDClick(users->viewport(), Qt::LeftButton, {}, anna);
        QCOMPARE(login.result(), int(QDialog::Accepted));
        QCOMPARE(login.GetUserName(), "anna");
    }

    void whoWorksAtSeveralUnitsChoosesOnce()
    {
        SampleClinic clinic;
        const auto end = [&](const TfrmLogin &login) {
            Ticket ticket = login.GetTicket();
            LogoutSession(login.GetHost(), ticket);
        };
        {
            TfrmLogin login;
            login.show();
            QVERIFY(LogIn(login, "bo", "prova"));
            QVERIFY(login.isVisible());
            QVERIFY(!Message(login).isEmpty());
            QVERIFY(Type(login, "cmbUnit", "Södra enheten") && Trigger(login, "btnOK"));
            QCOMPARE(login.GetUnitID(), UnitID(4));
            end(login);
        }
        TfrmLogin again;
        again.show();
        QVERIFY(Type(again, "edtPassword", "prova") && Trigger(again, "btnOK"));
        QCOMPARE(again.GetUserName() + again.GetUnitName(), "boSödra enheten");
        end(again);
        QCOMPARE(OpenSessions(clinic), 0);

        QDirIterator files(QStandardPaths::writableLocation(QStandardPaths::GenericConfigLocation), QDir::Files, QDirIterator::Subdirectories);
        QVERIFY(files.hasNext());
        while (files.hasNext()) {
            QFile file(files.next());
            QVERIFY(file.open(QFile::ReadOnly) && !file.readAll().contains("prova"));
        }
        TfrmLogin other;        // Anna is not offered the unit of Bo
        other.show();
        QVERIFY(LogIn(other, "anna", "prova"));
        QCOMPARE(other.GetUnitName(), "Norra enheten");
    }

    void whoDoesNotGetInStaysOut()
    {
        SampleClinic clinic;
        TfrmLogin login;
        login.show();
        QVERIFY(LogIn(login, "anna", "wrong"));
        QVERIFY(login.isVisible() && login.GetTicket().IsEmpty());
        QCOMPARE(Message(login), "Wrong Username/Password");
        QVERIFY(LogIn(login, "bo", "prova"));           // has to choose his unit
        QCOMPARE(OpenSessions(clinic), 1);
        QVERIFY(Type(login, "edtUser", "anna"));        // somebody else sits down
        QCOMPARE(OpenSessions(clinic), 0);
        QVERIFY(LogIn(login, "bo", "prova"));
        QVERIFY(Trigger(login, "btnCancel"));
        QCOMPARE(login.result(), int(QDialog::Rejected));
        QCOMPARE(OpenSessions(clinic), 0);
    }

    void anExpiredPasswordIsChangedOnTheWay()
    {
        SampleClinic clinic;
        clinic.Run("UPDATE UserAccount SET MustChange = 1 WHERE UserID = 12");
        TfrmLogin login;
        login.show();
        QStringList reasons;
        const auto answer = [&](const char *first, const char *second) {
            return [&reasons, first, second](QWidget &dialog) {
                reasons << dialog.findChild<QLabel *>("lblReason")->text();
                QVERIFY(Type(dialog, "edtNew", first) && Type(dialog, "edtRepeat", second) && Trigger(dialog, "btnOK"));
            };
        };
        AnswerDialog([&](QWidget &dialog) {
            answer("long enough", "long enouhg")(dialog);
            QVERIFY(dialog.isVisible());
            AnswerDialog(answer("long enough", "long enough"));         // the server refuses the short one
            answer("short", "short")(dialog);
        });
        QVERIFY(LogIn(login, "anna", "prova"));
        QCOMPARE(login.result(), int(QDialog::Accepted));
        QCOMPARE(reasons.size(), 3);
        QCOMPARE(reasons[0], "User must change password");
        QVERIFY(reasons[2].startsWith("The password provided does not meet"));
        QVERIFY(ErrorOf([] { CoSessionFacade::CreateRemote("localhost")->Login("anna", "long enough", "ZRKClient", "1.0"); }) == -1);
    }

    void openCasebooksWaitForTheSameUser()
    {
        SampleClinic clinic;
        TZVFrameData session;
        int level = 0;
        session.host = "localhost";
        session.unitID = UnitID(3);
        session.unitName = "Norra enheten";
        LoadLoginUser("localhost", clinic.Login("anna"), UnitID(3), level, session.user);
        TfrmLogin other;                                // somebody else has logged in at this workstation meanwhile
        other.show();
        QVERIFY(LogIn(other, "karin", "prova"));
        TfrmLogin login;
        login.SetMessage("Ticket has expired. Try logging in again.");
        login.SetReLogin("anna");
        login.show();
        QCOMPARE(Message(login), "Ticket has expired. Try logging in again.");
        QCOMPARE(login.findChild<QPushButton *>("btnCancel")->text(), "Exit ZRK");
        QVERIFY(!Type(login, "cmbUnit", "Södra enheten") && !Type(login, "edtSite", "elsewhere"));
        QCOMPARE(login.GetUserName(), "anna");
        login.findChild<QLineEdit *>("edtUser")->setText("karin");
        QVERIFY(Type(login, "edtPassword", "prova") && Trigger(login, "btnOK"));
        QVERIFY(login.isVisible() && login.GetTicket().IsEmpty());
        login.findChild<QLineEdit *>("edtUser")->setText("anna");
        QVERIFY(Type(login, "edtPassword", "prova") && Trigger(login, "btnOK"));
        QCOMPARE(login.result(), int(QDialog::Accepted));
    }
};

TEST_CLASS(TestLogin)
#include "login.moc"
