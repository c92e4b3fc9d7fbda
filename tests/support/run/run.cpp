#include "tests/support/run/run.h"

namespace {
std::map<QString, std::function<QObject *()>> &Classes()
{
    static std::map<QString, std::function<QObject *()>> classes;
    return classes;
}
}

void AddTestClass(const char *file, std::function<QObject *()> make)
{
    Classes()[QFileInfo(QString::fromUtf8(file)).baseName()] = std::move(make);
}

// main [NAME [Qt Test's own arguments]]. Each run has its settings and data in a folder of its own.
int main(int argc, char **argv)
{
    const QTemporaryDir home;
    qputenv("HOME", QFile::encodeName(home.path()));
    qputenv("XDG_DATA_HOME", QFile::encodeName(home.filePath("data")));
    qputenv("XDG_CONFIG_HOME", QFile::encodeName(home.filePath("config")));
    QDir(home.path()).mkpath("data");
    QDir(home.path()).mkpath("config");
    qputenv("TZ", qEnvironmentVariable("ZRK_TEST_ZONE", "Europe/Stockholm").toLatin1());
    QLocale::setDefault(QLocale(qEnvironmentVariable("ZRK_TEST_LOCALE", "sv_SE")));
    QApplication app(argc, argv);
    app.setQuitOnLastWindowClosed(false);
    QStringList arguments = app.arguments();
    const QString wanted = arguments.size() > 1 ? arguments.takeAt(1) : QString();
    if (!wanted.isEmpty() && !Classes().contains(wanted)) {
        for (const auto &[name, make] : Classes())
            printf("%s\n", qPrintable(name));
        return 2;
    }
    int failures = 0;
    for (const auto &[name, make] : Classes())
        if (wanted.isEmpty() || name == wanted)
            failures += QTest::qExec(std::unique_ptr<QObject>(make()).get(), arguments);
    return failures;
}
