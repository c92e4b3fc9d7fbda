#include "modules/planner/editor/repeatdialog.h"
#include "modules/planner/planner_data.h"
#include "tests/screens/screens.h"
#include "tests/support/window/window.h"

namespace {
std::function<QWidget *()> Editor(std::function<void(QWidget &frame)> use)
{
    const auto document = NewZRKModuleDataExchange();
    document.Appointment().SetPrimaryAppointmentID("{0000000A-0000-4000-8000-000000000003}");
    TZVModuleParamCmdExchange param("vsEdit:-1:EditType|ePlannerItem");
    param.SetExchangeXML(document);
    return FrameOf<TZVplannerData>(0, TZVOpenModuleCommand(miPlanner, mcEdit, param).GetText(), std::move(use));
}

void ShowSeriesAndReminders(QWidget &editor)
{
    Trigger(editor, "CheckBox2");
    editor.findChild<QTabWidget *>("PageControl1")->setCurrentIndex(2);
    editor.findChild<QListWidget *>("lbPatients")->setCurrentRow(0);
}

QWidget *Repeats()
{
    auto *const dialog = new TRepeatDialog(nullptr);
    Type(*dialog, "cxComboBox1", dialog->findChild<QComboBox *>("cxComboBox1")->itemText(RepeatRule::Weekly));
    dialog->findChild<QListWidget *>("cxCheckListBox1")->item(3)->setCheckState(Qt::Checked);
    return dialog;
}

const Screen edit("appointment-edit", [] { return Editor({})(); }, {1160, 620});
const Screen series("appointment-series", [] { return Editor(ShowSeriesAndReminders)(); }, {1160, 620});
const Screen repeats("appointment-repeats", Repeats, {700, 520});
}
