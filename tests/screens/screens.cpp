#include "tests/screens/screens.h"
#include "controls/style.h"
#include "framework/miniframe.h"
#include "tests/support/casebooks.h"
#include "tests/support/run/run.h"
#include "tests/support/window/window.h"

namespace {
struct Entry {
    std::function<QWidget *()> make;
    QSize size;
};
std::map<QString, Entry> &Entries()
{
    static std::map<QString, Entry> entries;
    return entries;
}

void Save(QWidget &widget, const QString &name, int scale = 1)
{
    QPixmap picture(widget.size() * scale);
    picture.setDevicePixelRatio(scale);
    widget.render(&picture);
    QDir().mkpath(QCoreApplication::applicationDirPath() + "/../screens");
    picture.save(QCoreApplication::applicationDirPath() + "/../screens/" + name + ".png");
}
}

Screen::Screen(const char *name, std::function<QWidget *()> make, QSize size, const char *file)
{
    const QString wanted = qEnvironmentVariable("ZRK_SCREENS");
    if (wanted.isEmpty() || wanted == QFileInfo(QString::fromUtf8(file)).baseName())
        Entries()[name] = {std::move(make), size};
}

std::function<QWidget *()> InCaseBook(std::function<QWidget *(OpenCaseBook &casebook)> make)
{
    struct Keeper : QObject { OpenCaseBook casebook; };
    return [make = std::move(make)] {
        auto *keeper = new Keeper;
        QWidget *frame = make(keeper->casebook);
        keeper->setParent(frame);
        return frame;
    };
}

std::function<QWidget *()> ModuleFrame(TModuleID module, int patient, const QString &command, std::function<void(QWidget &frame)> use, const QString &login)
{
    struct Holder : QWidget {
        explicit Holder(const QString &login) : desk({}, login) {}
        CaseBooks desk;
    };
    return [=] {
        auto *holder = new Holder(login);
        auto *box = new QVBoxLayout(holder);
        box->setContentsMargins(0, 0, 0, 0);
        holder->desk.Show(patient, patient ? 7 : 0);
        QWidget *frame = holder->desk.Open<TZVFrame>(command);
        if (frame) {
            box->addWidget(&holder->desk.window);
        } else {                                // a mini stands on no page
            frame = holder->desk.active->FindModule(module)->CreateModuleFrame(holder, TZVOpenModuleCommand(command));
            box->addWidget(frame);
            static_cast<TZVMiniFrame *>(frame)->LoadData();
            holder->desk.window.hide();
        }
        if (use)
            use(*frame);
        return holder;
    };
}

class TestScreens : public QObject {
    Q_OBJECT

private slots:
    void initTestCase() { QCursor::setPos(5000, 5000); }        // nothing lies under the mouse

    void opens_data()
    {
        QVERIFY2(!Entries().empty(), "this file has no picture");
        QTest::addColumn<QString>("name");
        for (const auto &[name, entry] : Entries())
            QTest::newRow(qPrintable(name)) << name;
    }
    void opens()
    {
        QFETCH(QString, name);
        SetLook(MakeScheme(csZRK, {}));
        const Entry &entry = Entries()[name];
        auto show = [&] {
            std::unique_ptr<QWidget> widget(entry.make());
            widget->resize(entry.size.isValid() ? entry.size : widget->sizeHint());
            widget->show();
            widget->activateWindow();
            QTest::qWait(20);
            return widget;
        };
        if (const auto widget = show()) {               // gone before the next: each may have a session of its own
            Save(*widget, name);
            Save(*widget, name + "-200", 2);
        }
        const LongTexts texts;
        const auto longer = show();
        Save(*longer, name + "-long");
        const QSize least = longer->minimumSizeHint();
        QVERIFY2(least.width() <= 1024 && least.height() <= 700, qPrintable(QString("needs %1 x %2").arg(least.width()).arg(least.height())));
    }
};

TEST_CLASS(TestScreens)
#include "screens.moc"
