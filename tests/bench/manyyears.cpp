#include "allmodules.h"
#include "framework/miniframe.h"
#include "framework/module.h"
#include "tests/support/clinic/scans.h"
#include "tests/support/run/run.h"
#include "tests/support/window/mainwindow.h"

namespace {
// Every record 3,000 times more, for other patients, in the ten years before.
void AddTenYears(const Schema &schema, const QString &file)
{
    // A connection of its own: it does not look up each reference.
    QSqlDatabase db = QSqlDatabase::addDatabase("QSQLITE", "years");
    db.setDatabaseName(file);
    QVERIFY(db.open() && db.transaction());
    // Old work is done, or taken from its list.
    const char *const then = "'2020-01-01T00:00:00.000'";
    const QHash<QString, const char *> done{
        {"DataRow.SignState", "3"}, {"DataRow.Countersigned", "1"}, {"Dictation.Status", "'X'"}, {"HealthIssue.EndDate", "'2020-01-01'"},
        {"LabOrder.ToBeWatched", "0"}, {"DataRow.Unfinished", "0"},
        {"MessageIn.Status", "'P'"}, {"Document.Validated", "'V'"}, {"Document.Confirmed", "1"}, {"Document.Answered", "1"}, {"Talon.Reported", then},
        {"EDkBill.Closed", then}, {"EDkBill.EDkCollectiveBillID", "1"}, {"EDkPatientArticle.PatientFee", "0"},
        {"EDkPatientArticle.AlternativeFee", "0"}, {"Mail.ReadDate", then}, {"TrSession.Stop", then}, {"CentreRegistration.EndDate", then}};
    const QStringList lists{"ToDo", "ToSend", "DocWatch", "UnitView", "TmReservation", "TmWItem", "TmWItemHistory", "TmWItemPatient", "GrGroupPatient",
                            "JournalCache"};
    const QString otherKey = "SUBSTR(t.%1, 1, 10) || PRINTF('%04X', k) || SUBSTR(t.%1, 15)";
    for (const TableInfo &table : schema.Tables()) {
        if (!Grows(schema, table) || lists.contains(table.name))
            continue;
        QStringList names, values;
        for (const TableColumn &column : table.columns) {
            const QString name = column.name;
            const bool own = names.isEmpty() && column.key && !column.table && (table.columns.size() < 2 || !table.columns[1].key);
            const bool refers = column.table && Grows(schema, schema.Get(column.table));
            const bool unique = column.type == ColumnType::Text && table.indexes.join(';').contains("unique " + name);
            names << name;
            if (const char *const value = done.value(table.name + '.' + name))
                values << value;
            else if (column.type == ColumnType::Int && (own || refers))
                values << QString("CASE WHEN t.%1 > 0 THEN t.%1 + k * 1000000 ELSE t.%1 END").arg(name);
            else if (column.type == ColumnType::Guid)
                values << otherKey.arg(name);
            else if (name == "OwnerKey")
                values << "CASE WHEN t.OwnerKey LIKE '{%' THEN " + otherKey.arg(name) + " ELSE CAST(t.OwnerKey + k * 1000000 AS TEXT) END";
            else if (column.type == ColumnType::Time || column.type == ColumnType::Day)
                values << QString("STRFTIME('%Y-%m-%dT%H:%M:%f', t.%1, '-' || (60 + k) || ' days')").arg(name);
            else if (unique || name == "CodeNumber" || name == "CodeNumberKey")
                values << QString("t.%1 || k").arg(name);
            else
                values << (column.type == ColumnType::Blob ? "NULL" : "t." + name);
        }
        QSqlQuery query(db);
        QVERIFY2(query.exec(QString("INSERT OR IGNORE INTO %1 (%2) WITH RECURSIVE n(k) AS (SELECT 1 UNION ALL SELECT k + 1 FROM n WHERE k < 3000) "
                                    "SELECT %3 FROM n, %1 t").arg(table.name, names.join(", "), values.join(", "))), qPrintable(query.lastError().text()));
    }
    QVERIFY(db.commit());
}
}

// What a user opens must not take longer because others have had more patients, for more years. Tells what does.
class BenchManyYears : public QObject {
    Q_OBJECT

    std::unique_ptr<MainWindow> client_;

    QMap<QString, double> Times(int patient)
    {
        QMap<QString, double> times;
        if (patient)
            client_->Open(QString("Journal:7:%1#").arg(patient));
        else
            client_->window.SwitchToContainer(0);
        TZVFramesetContainer &container = *client_->window.GetActiveContainer();
        const auto measure = [&](const QString &what, const std::function<void()> &open) {
            for (int round = 0; round < 2; ++round) {
                container.CloseAllPages();
                QCoreApplication::sendPostedEvents(nullptr, QEvent::DeferredDelete);
                const clock_t start = clock();
                guarded(nullptr, open);
                QApplication::processEvents();
                const double ms = double(clock() - start) * 1000 / CLOCKS_PER_SEC;
                times[what] = round ? std::min(ms, times[what]) : ms;
            }
        };
        for (TZVdaModule *const module : container.GetDataModules()) {
            if (!module->TakesPart())
                continue;
            const QString name = ModuleIDToName(module->GetModuleID()) + ' ';
            TZVOpenModuleCommandList commands;
            module->GetModuleCommands(container.GetKind(), container.GetParty()->GetCaseBookID(), commands);
            for (int i = 0; i < commands.Count(); ++i) {
                TZVOpenModuleCommand command = commands.GetItem(i).command;
                if (command.GetModuleID() == miNone)
                    command.SetModuleID(module->GetModuleID());
                measure(command.GetText(), [&] { container.ExecuteCommand(command.GetText()); });
            }
            if (const TMiniInfo minis = module->GetMiniInfo(container.GetKind()); module->GetModuleFlags() & mfMini && minis.visible)
                for (const QString &option : minis.options.isEmpty() ? QStringList("") : minis.options)
                    measure(name + "mini " + option, [&] {
                        const TZVOpenModuleCommand command(module->GetModuleID(), mcMini, TZVModuleParamCommand(option.section(';', 0, 0)));
                        const std::unique_ptr<QWidget> made(module->CreateModuleFrame(nullptr, command));
                        if (auto *const mini = qobject_cast<TZVMiniFrame *>(made.get()))
                            mini->LoadData();
                    });
        }
        return times;
    }

private slots:
    void opensAsBefore()
    {
        RegisterModules();
        client_ = std::make_unique<MainWindow>();
        QTimer closer;
        connect(&closer, &QTimer::timeout, [] {
            if (auto *const dialog = qobject_cast<QDialog *>(QApplication::activeModalWidget()))
                dialog->done(QDialog::Rejected);
        });
        closer.start(5);
        const Answers answers;
        const QMap<QString, double> mine = Times(0), casebook = Times(516);
        AddTenYears(client_->clinic.store.Tables(), client_->clinic.copy.Name());
        for (const auto &[before, after] : {std::pair{mine, Times(0)}, {casebook, Times(516)}})
            for (auto frame = after.begin(); frame != after.end(); ++frame)
                if (frame.value() > before[frame.key()] + 10)
                    qInfo("%s: %.0f ms, was %.0f", qPrintable(frame.key()), frame.value(), before[frame.key()]);
        client_.reset();
    }
};

TEST_CLASS(BenchManyYears)
#include "manyyears.moc"
