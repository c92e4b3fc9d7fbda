#include "core/base/guarded.h"
#include "tests/support/run/run.h"

class TestGuarded : public QObject {
    Q_OBJECT

    QStringList caught_;
    void Fail(const QString &text) { throw std::runtime_error(text.toStdString()); }
    void Take() { caught_ << "taken"; }

private slots:
    void handlersMayThrow()
    {
        SetErrorHandler([this](QObject *, std::exception_ptr error) {
            try {
                std::rethrow_exception(error);
            } catch (const std::exception &e) {
                caught_ << e.what();
            }
        });
        QLineEdit edit;
        on(&edit, &QLineEdit::textChanged, this, &TestGuarded::Fail);
        on(&edit, &QLineEdit::textChanged, this, &TestGuarded::Take);
        on(&edit, &QLineEdit::textChanged, this, [this](const QString &text) { caught_ << text.toUpper(); });
        edit.setText("a");
        QCOMPARE(caught_, QStringList({"a", "taken", "A"}));
        SetErrorHandler({});
    }

    void timersHaveNoArguments()
    {
        QTimer timer;
        timer.setSingleShot(true);
        bool rung = false;
        on(&timer, &QTimer::timeout, this, [&] { rung = true; });
        timer.start(0);
        QTRY_VERIFY(rung);
    }
};

TEST_CLASS(TestGuarded)
#include "guarded.moc"
