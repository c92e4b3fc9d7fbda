#include "controls/lists/rowmodel.h"
#include "controls/style.h"
#include "core/base/ids.h"
#include "tests/support/run/run.h"

namespace {
struct Visit {
    DataRowID id;
    QString name, code, text, comment;
    DateTime date;
    int group = 0;
    bool chronic = false;
};
}

// 10,000 records in 30 groups: the longest overview.
class BenchTreeList : public QObject {
    Q_OBJECT

    std::vector<Visit> visits_;
    TZVTreeList list_;
    std::unique_ptr<RowModel<Visit>> model_;

private slots:
    void initTestCase()
    {
        SetLook(MakeScheme(csZRK, {}));
        const char *names[] = {"Åberg", "Ärlig", "Öst", "Berg", "Persson", "Karl", "anna", "Zorn", "Ek", "Nilsson"};
        for (int i = 0; i < 10000; ++i)
            visits_.push_back({DataRowID(i + 1), QString("%1, %2 %3").arg(names[i * 7 % 10], names[i * 3 % 10]).arg(i * 7919 % 1000),
                               QString::number(i), "Text", "Comment", DateTime(40000 + i * 7919 % 10000), i * 31 % 30, i % 3 == 0});
        model_ = std::make_unique<RowModel<Visit>>(&list_, QList<Column<Visit>>{{"date", "Date", 90, &Visit::date}, {"name", "Name", 200, &Visit::name}, {"code", "Code", 60, &Visit::code}, {"text", "Text", 100, &Visit::text}, {"comment", "Comment", 100, &Visit::comment}, {"chronic", "Chronic", 50, &Visit::chronic}}, &Visit::id);
        model_->group = [](const Visit &visit) { return QString("Group %1").arg(visit.group); };
        list_.SetOptions(tgoChecked);
        list_.resize(900, 600);
        list_.show();
        model_->Load(visits_);
        list_.SetSelectedRow(5000);
    }
    void reload() { QBENCHMARK { model_->Load(visits_); list_.grab(); } }
    void sortByText() { QBENCHMARK { list_.SortBy(1, Qt::AscendingOrder); list_.SortBy(1, Qt::DescendingOrder); } }
    void sortByDate() { QBENCHMARK { list_.SortBy(0, Qt::AscendingOrder); list_.SortBy(0, Qt::DescendingOrder); } }
    void fillByHand()
    {
        TZVTreeList list;
        for (int i = 0; i < 10; ++i)
            list.AddColumn("Column", 80);
        QBENCHMARK {
            const UpdateLock lock(&list);
            list.Clear();
            for (int i = 0; i < 10000; ++i) {
                TZVTreeListRow *row = list.AddRow(0, false, "Name");
                for (int column = 1; column < 10; ++column)
                    list.GetCell(column, list.GetRowCount() - 1)->SetText("Text");
                row->SetData(i);
            }
        }
    }
};

TEST_CLASS(BenchTreeList)
#include "treelist.moc"
