#include "controls/lists/treelist.h"
#include "modules/economy/module/economy_data.h"
#include "tests/screens/screens.h"
#include <QTest>

namespace {
void CollectTwo(QWidget &frame)
{
    auto *const list = frame.findChild<TZVTreeList *>("cxGridArticle");
    for (const int row : {0, 2}) {
        list->SetSelectedRow(row);
        QTest::keyClick(list->SubTreeList, Qt::Key_Insert);
    }
}

const Screen cashRegister("cash-register",
                          FrameOf<TZVEconomyData>(0, "miEconomy;mcOverView;-1:Name|CashRegister:EcModuleID|1:EcModuleName|Kassan:EcCashRegID|1:"
                                                     "EcCashRegName|Kassa1:EcPatientID|516", CollectTwo),
                          {1024, 640});
}
