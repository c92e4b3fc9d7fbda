#include "modules/prescriptions/password.h"
#include "tests/support/run/run.h"

class TestPassword : public QObject {
    Q_OBJECT

private slots:
    void oneWhoMayNotLogInConfirmsNothing()
    {
#if defined(__has_feature) && __has_feature(address_sanitizer)
        QSKIP("PAM cannot be loaded beside the sanitizer");
#endif
        QTemporaryDir accounts;
        QFile file(accounts.filePath("zrk"));
        QVERIFY(file.open(QIODevice::WriteOnly)
                && file.write("auth required pam_succeed_if.so quiet user != mistyped\naccount required pam_succeed_if.so quiet user != expired\n") > 0);
        file.close();
        qputenv("PAM_WRAPPER", "1");
        qputenv("PAM_WRAPPER_SERVICE_DIR", accounts.path().toLocal8Bit());
        QVERIFY(ValidateLoginPassword("CLINIC\\anna", "secret"));
        QVERIFY(!ValidateLoginPassword("mistyped", "secret"));
        QVERIFY(!ValidateLoginPassword("expired", "secret"));
    }
};

TEST_CLASS(TestPassword)
#include "password.moc"
