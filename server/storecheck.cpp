#include "server/storecheck.h"
#include "core/base/dates.h"
#include "core/base/files.h"
#include "core/base/guarded.h"

StoreCheck::~StoreCheck()
{
    program_.disconnect();
    program_.kill();
    program_.waitForFinished();
}

void StoreCheck::Begin(std::function<void()> isDamaged)
{
    const QString store = GetUserDataFolder() + "localhost.db", done = store + ".checked";
    if (QFileInfo(done).lastModified().date() == Today().ToQDate())
        return;
    on(&program_, &QProcess::finished, &program_, [=](int code, QProcess::ExitStatus status) {
        if (status == QProcess::NormalExit && code == 1)
            isDamaged();
        else if (QFile file(done); status == QProcess::NormalExit && !code && file.open(QFile::WriteOnly))
            file.write("\n");
    });
    program_.start(QCoreApplication::applicationDirPath() + "/zrk-load", {"--is-damaged", store});
}

bool IsDamaged(const QString &storeFile)
{
    QSqlDatabase db = QSqlDatabase::addDatabase("QSQLITE", "check");
    db.setDatabaseName(storeFile);
    db.setConnectOptions("QSQLITE_OPEN_READONLY");
    if (!db.open())
        return false;           // the client says so itself
    QSqlQuery query("PRAGMA quick_check(1)", db);
    return !query.next() || query.value(0) != "ok";
}
