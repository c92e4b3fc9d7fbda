#include "tests/support/clinic/storecopy.h"
#include "core/base/resources.h"
#include "tests/support/clinic/scans.h"

namespace {
bool IsPostgres()
{
    return qgetenv("ZRK_TEST_STORE") == "postgres";
}

// Answers whether the statement gives a row.
bool OnServer(const QString &statement)
{
    bool row = false;
    {
        QSqlDatabase db = QSqlDatabase::addDatabase("QPSQL", "copies");
        db.setHostName(qEnvironmentVariable("PGHOST"));
        db.setDatabaseName("postgres");
        const bool open = db.open();
        QSqlQuery query(db);
        if (!open || !query.exec(statement))
            qFatal("%s: %s", qPrintable(statement), qPrintable(db.lastError().text() + query.lastError().text()));
        row = query.next();
    }
    QSqlDatabase::removeDatabase("copies");
    return row;
}

// Another program or another sample fills another store.
QString Fingerprint()
{
    QCryptographicHash hash(QCryptographicHash::Sha1);
    QFileInfoList files{QFileInfo(QCoreApplication::applicationFilePath()), QFileInfo(QCoreApplication::applicationDirPath() + "/plugins.sha256")};
    files += QDir(ResourceFile("sample")).entryInfoList(QDir::Files);
    for (const QFileInfo &area : QDir(ResourceFile("reports")).entryInfoList(QDir::Dirs | QDir::NoDotAndDotDot))
        files += QDir(area.filePath()).entryInfoList(QDir::Files);
    for (const QFileInfo &file : files)
        hash.addData((file.fileName() + file.lastModified().toString(Qt::ISODateWithMs)).toUtf8());
    return hash.result().toHex().left(12);
}

// The filled store; whoever comes first makes it, the others wait.
QString Original(const Schema &schema, const std::function<void(Store &store)> &fill)
{
    const QDir folder(QCoreApplication::applicationDirPath() + "/../stores");
    folder.mkpath(".");
    const QString program = QFileInfo(QCoreApplication::applicationFilePath()).fileName();
    const QString name = program + '_' + Fingerprint();
    QLockFile lock(folder.filePath(program + (IsPostgres() ? "-pg.lock" : ".lock")));
    lock.setStaleLockTime(0);
    lock.lock();
    if (IsPostgres()) {
        if (OnServer("SELECT 1 FROM pg_database WHERE datistemplate AND datname = '" + name + "'"))
            return name;
        if (OnServer("SELECT 1 FROM pg_database WHERE datname = '" + name + "'"))       // left half filled
            OnServer("DROP DATABASE " + name + " WITH (FORCE)");
        OnServer("CREATE DATABASE " + name);
        fill(*OpenTestStore(name, schema));
        OnServer("ALTER DATABASE " + name + " WITH IS_TEMPLATE true");
        return name;
    }
    const QString file = folder.filePath(name + ".db");
    if (!QFile::exists(file)) {
        for (const QString &old : folder.entryList({program + "_*"}))
            QFile::remove(folder.filePath(old));
        const QString unfinished = folder.filePath(program + "_new");
        fill(*OpenTestStore(unfinished, schema));
        QFile::rename(unfinished, file);
    }
    return file;
}
}

std::unique_ptr<Store> OpenTestStore(const QString &name, const Schema &schema)
{
    if (IsPostgres())
        return Store::OpenServer(qEnvironmentVariable("PGHOST"), name, schema);
    std::unique_ptr<Store> store = Store::OpenFile(name, schema);
    FailOnScans(*store);
    return store;
}

StoreCopy::StoreCopy(const Schema &schema, const std::function<void(Store &store)> &fill) : schema_(schema)
{
    static int count = 0;
    const QString left = qEnvironmentVariable("ZRK_TEST_CLINIC");       // by another program
    const QString original = !fill ? QString() : left.isEmpty() ? Original(schema, fill) : left;
    const QString own = QString("%1_%2").arg(QCoreApplication::applicationPid()).arg(++count);
    if (IsPostgres()) {
        name_ = "test_" + own;
        OnServer("CREATE DATABASE " + name_ + (fill ? " TEMPLATE " + original + " STRATEGY FILE_COPY" : QString()));
    } else {
        name_ = QStandardPaths::writableLocation(QStandardPaths::GenericDataLocation) + "/test_" + own + ".db";
        if (fill && !QFile::copy(original, name_))
            qFatal("Cannot copy %s", qPrintable(original));
    }
}

StoreCopy::~StoreCopy()
{
    if (IsPostgres())
        OnServer("DROP DATABASE " + name_ + " WITH (FORCE)");
}
