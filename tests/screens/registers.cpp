#include "controls/lists/treelist.h"
#include "shell/settings/autocorrectionsettings.h"
#include "shell/settings/registerimport.h"
#include "tests/screens/screens.h"

namespace {
const Screen registerImport("registerimport", [] {
    auto *dialog = new TZVRegImport;
    auto *list = dialog->findChild<QListWidget *>("lbRegister");
    dialog->findChild<QLineEdit *>("EditFile")->setText("/home/anna/Documents/Auto corrections.xml");
    for (const char *line : {"Auto correction register: Auto corrections", "Auto correction register: Reception", "RegMeasure"}) {
        auto *item = new QListWidgetItem(QCoreApplication::translate("screens", line), list);
        item->setCheckState(list->count() == 1 ? Qt::Checked : Qt::Unchecked);
        if (list->count() == 3)
            item->setFlags(Qt::NoItemFlags);
    }
    return dialog;
});

const Screen autoCorrection("autocorrection", [] {
    auto *page = new TZVAutoCorrectionSettingsFrame;
    auto *list = page->findChild<TZVTreeList *>();
    list->AddRow(0, false, "mvh")->GetCell(1)->SetText("Med vänlig hälsning\r\nAnna Berg");
    list->AddRow(0, false, "ua")->GetCell(1)->SetText("utan anmärkning");
    page->findChild<QPlainTextEdit *>("xDBMemo1")->setPlainText("Med vänlig hälsning\nAnna Berg");
    return page;
}, QSize(700, 500));

const Screen autoCorrectionEntry("autocorrection-entry", [] {
    auto *dialog = new TZVAutoCorrEdit(nullptr);
    dialog->SetEntry({"mvh", "Med vänlig hälsning\r\nAnna Berg"});
    return dialog;
});
}
