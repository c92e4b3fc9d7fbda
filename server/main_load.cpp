#include "server/loader.h"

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

int main(int argc, char **argv)
{
    QCoreApplication app(argc, argv);
    const QStringList arguments = app.arguments();
    Server server;
    if (arguments.size() < 3) {
        printf("zrk-load SITE FILE... fills the store of a clinic before its first start, or adds to it.\n"
               "SITE is \"localhost\" or the host of a PostgreSQL server. The files hold rows of these tables, and records:\n\n");
        PrintTables(server.Tables());
        return 2;
    }
    try {
        const std::unique_ptr<Store> store = server.OpenStore(arguments[1]);
        LoadFiles(server, *store, arguments.mid(2));
    } catch (const std::exception &e) {
        fprintf(stderr, "zrk-load: %s. Nothing was changed.\n", e.what());
        return 1;
    }
    return 0;
}
