#include "tests/support/clinic/scans.h"
#include <QtTest/qtestcase.h>

bool Grows(const Schema &schema, const TableInfo &table, QSet<QString> seen)
{
    seen << table.name;
    return table.grows || table.Find("PatientID") || table.Find("DataRowID")
           || std::ranges::any_of(table.columns, [&](const TableColumn &column) {
                  return column.table && !seen.contains(column.table) && Grows(schema, schema.Get(column.table), seen);
              });
}

QStringList ScannedTables(Store &store, const QString &statement, const SqlValues &values)
{
    // An index that is made for one statement is made by reading the whole table.
    static const QRegularExpression scan(R"(^(?:SCAN (\w+)|SEARCH (\w+) USING AUTOMATIC))");
    static const QRegularExpression source(R"((?:\bFROM|\bJOIN|\bUPDATE|,)\s+(?=(\w+)(?:\s+(?:AS\s+)?(\w+))?))", QRegularExpression::CaseInsensitiveOption);
    QStringList tables;
    if (statement.contains(Store::allRows) || (statement.startsWith("INSERT") && !statement.contains("SELECT")))
        return tables;
    for (const QString &step : store.Plan(statement, values)) {
        const QRegularExpressionMatch scanned = scan.match(step);
        if (!scanned.hasMatch())
            continue;
        // The plan calls a table as the statement does. Those that it does not name are only looked at for their references.
        const QString name = scanned.captured(1) + scanned.captured(2);
        for (const QRegularExpressionMatch &named : source.globalMatch(statement))
            if (!name.compare(named.captured(1), Qt::CaseInsensitive) || !name.compare(named.captured(2), Qt::CaseInsensitive))
                if (const TableInfo *table = store.Tables().Find(named.captured(1)); table && Grows(store.Tables(), *table))
                    tables << table->name;
    }
    tables.removeDuplicates();
    return tables;
}

void FailOnScans(Store &store)
{
    store.onNewStatement = [](Store &store, const QString &statement, const SqlValues &values, const Store::Origin &origin) {
        static QSet<QString> looked;        // each test function has a store of its own
        static QMutex mutex;
        const QMutexLocker lock(&mutex);
        if (QString(origin.file_name()).contains(QRegularExpression("(^|/)tests/")) || looked.contains(statement))
            return;
        looked << statement;
        if (const QStringList tables = ScannedTables(store, statement, values); !tables.isEmpty())
            QTest::qFail(qPrintable(QString("All of %1 is read; add an index, or Store::allRows where that is meant: %2").arg(tables.join(", "), statement)),
                         origin.file_name(), int(origin.line()));
    };
}
