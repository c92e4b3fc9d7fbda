#include "server/loader.h"
#include "core/base/compress.h"
#include "core/facade/answerlost.h"
#include "server/session.h"
#include "server/storecheck.h"

// What a file can hold: each table with its columns.
static void PrintTables(const Schema &schema)
{
    for (const TableInfo &table : schema.Tables()) {
        QStringList columns;
        for (const TableColumn &column : table.columns)
            columns << column.name;
        printf("%s: %s\n", qPrintable(table.name), qPrintable(columns.join(", ")));
    }
}

// Reads the file without opening it as a Store, which would change its tables. A file that cannot be read is no sample.
static bool IsSample(const QString &file)
{
    QSqlDatabase db = QSqlDatabase::addDatabase("QSQLITE");
    db.setDatabaseName(file);
    db.setConnectOptions("QSQLITE_OPEN_READONLY");
    if (!db.open())
        return false;
    QSqlQuery setting("SELECT Setting FROM SystemSetting WHERE Name = 'Server'", db);
    return setting.next() && QString::fromUtf8(Inflate(setting.value(0).toByteArray())).remove(' ').remove('\r').split('\n').contains("Sample=1");
}

int main(int argc, char **argv)
{
    QCoreApplication app(argc, argv);
    const QStringList arguments = app.arguments();
    Server server;
    if (arguments.size() < 3) {
        printf("zrk-load SITE FILE... fills the store of a clinic before its first start, or adds to it.\n"
               "zrk-load --is-sample STOREFILE ends with 0 when that file holds the sample clinic.\n"
               "zrk-load --is-damaged STOREFILE looks through that file, and ends with 1 when it is damaged.\n"
               "SITE is \"localhost\" or the host of a PostgreSQL server. The files hold rows of these tables, and records:\n\n");
        PrintTables(server.Tables());
        return 2;
    }
    try {
        if (arguments[1] == "--is-sample")
            return IsSample(arguments[2]) ? 0 : 1;
        if (arguments[1] == "--is-damaged")
            return IsDamaged(arguments[2]) ? 1 : 0;
        const std::unique_ptr<Store> store = server.OpenStore(arguments[1]);
        UseClinicZone(*store);
        printf("%d rows and records are loaded.\n", LoadFiles(server, *store, arguments.mid(2)));
    } catch (const AnswerLost &e) {
        fprintf(stderr, "zrk-load: %s\n", e.what());
        return 1;
    } catch (const std::exception &e) {
        fprintf(stderr, "zrk-load: %s\nNothing was changed.\n", e.what());
        return 1;
    }
    return 0;
}
