#include "controls/lists/minigrids.h"
#include "framework/miniframe.h"
#include "shell/overviews/overviewlayout.h"
#include "shell/overviews/overviewmodule.h"
#include "tests/support/run/run.h"
#include "tests/support/window/mainwindow.h"

namespace {
// A small view as most are, without a server.
class Rows : public TZVMiniFrame {
public:
    explicit Rows(QWidget *parent) : TZVMiniFrame(parent), grid_(new TZVMiniStringGrid)
    {
        setWindowTitle("Rows");
        setLayout(new QVBoxLayout);
        layout()->addWidget(grid_);
    }
    void LoadData() override
    {
        grid_->SetColWidths({60, 60, 60});
        grid_->SetRowCount(grid_->GetVisibleRowCount());
        for (int row = 0; row < grid_->GetRowCount(); ++row)
            for (int column = 0; column < 3; ++column)
                grid_->SetText(column, row, QString("%1.%2").arg(row).arg(column));
    }

private:
    TZVMiniStringGrid *const grid_;
};

struct RowsModule : TZVdaModule {
    static constexpr ModuleInfo module{miToDo, mfMini | mfMyWork};
    explicit RowsModule(QObject *container) : TZVdaModule(container, module) {}
    QWidget *CreateFrame(QWidget *parent, const TZVOpenModuleCommand &, QObject *) override { return new Rows(parent); }
};
}

class BenchOverviews : public QObject {
    Q_OBJECT

private slots:
    void twentyPanels()
    {
        RegisterModuleDataClass<TZVOverWiev>();
        RegisterModuleDataClass<RowsModule>();
        MainWindow client;
        OverviewLayout layout{.size = {1000, 800}, .borders = true, .autoSize = true, .icons = true};
        for (int i = 0; i < 20; ++i)
            layout.panels << OverviewPanel{.place = {20 + i % 5 * 195, 20 + i / 5 * 195, 170, 170}, .module = miToDo};
        layout.Sort();
        const int number = SaveUserOverview(ovMyWork, "Large", -1, layout.GetText(), "ovMyWork");
        TZVFramesetContainer &work = *client->GetMyWorkContainer();
        QBENCHMARK {
            work.CloseAllPages();
            work.ExecuteCommand(QString("miOverView;mcOverView;-1:user:ovMyWork:%1").arg(number));
            QApplication::processEvents();
        }
        QCOMPARE(work.GetActiveFrame()->findChildren<Rows *>().size(), 20);
    }
};

TEST_CLASS(BenchOverviews)
#include "overviews.moc"
