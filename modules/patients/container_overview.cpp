#include "modules/patients/container_overview.h"
#include "controls/layout.h"
#include "controls/richtext/richview.h"
#include "controls/style.h"
#include "controls/uihelpers.h"
#include "core/base/msgdialogs.h"
#include "core/facade/levels.h"
#include "core/session/party.h"
#include "frames/casebookcommands.h"
#include "frames/patientstyles.h"
#include "framework/customsettings.h"
#include "modules/patients/container_data.h"

namespace {
const QString sortingBranch = "dbCommonPatAttrib", sortingItem = "ViewSorting";

QStringList NamesIn(const QListWidget *list)
{
    QStringList names;
    for (int i = 0; i < list->count(); ++i)
        names << list->item(i)->data(Qt::UserRole).toString();
    return names;
}
}

TfrmPatientPropertyOverView::TfrmPatientPropertyOverView(QWidget *parent)
    : OfModule(parent), RichView1(new TRichView(nullptr, &PatientStyleSheet())), lstSortedModules(new QListWidget), btnMoveUp(ui::button("btnMoveUp", {})),
      btnMoveDown(ui::button("btnMoveDown", {})), btnReload(ui::button("btnReload", tr("Reload"))), btnSaveSortList(ui::button("btnSaveSortList", tr("Save")))
{
    using namespace ui;
    setWindowTitle(tr("Patient attributes"));
    helpContext = 126001;
    SetCanPrint(true);
    SetCanRefresh(true);
    RichView1->setObjectName("RichView1");
    lstSortedModules->setObjectName("lstSortedModules");
    QAction *const btnCancel = action("btnCancel", tr("Close"), "close"), *const btnEdit = action("btnEdit", tr("&Edit"), "edit"),
                  *const btnCaseBookEntries = action("btnCaseBookEntries", tr("Casebook entries"), "journal");
    SetWorkSpace(toolBar({btnCancel, btnEdit, nullptr, btnCaseBookEntries}), RichView1);
    on(btnCancel, &QAction::triggered, this, &TfrmPatientPropertyOverView::CloseFrame);
    on(btnEdit, &QAction::triggered, this, [this] { OpenFrame(mcEdit, vsEdit); });
    on(btnCaseBookEntries, &QAction::triggered, this, [this] { ExecuteCommand(OpenFrameText(miJournal, mcCustom1)); });
    on(RichView1, &TRichView::Jump, this, &TfrmPatientPropertyOverView::Jump);

    SetHidesRows(lstSortedModules, false);
    btnMoveUp->setIcon(Icon("moveup"));
    btnMoveUp->setAccessibleName(tr("Up"));
    btnMoveDown->setIcon(Icon("movedown"));
    btnMoveDown->setAccessibleName(tr("Down"));
    on(btnMoveUp, &QPushButton::clicked, this, [this] { MoveModule(-1); });
    on(btnMoveDown, &QPushButton::clicked, this, [this] { MoveModule(1); });
    on(btnReload, &QPushButton::clicked, this, [this] { ReadAndTell([this] { BuildPreview(NamesIn(lstSortedModules)); }); });
    on(btnSaveSortList, &QPushButton::clicked, this, &TfrmPatientPropertyOverView::SaveSortOrder);
    on(lstSortedModules, &QListWidget::currentRowChanged, this, &TfrmPatientPropertyOverView::UpdateSortButtons);
}

void TfrmPatientPropertyOverView::InitFrame()
{
    TZVSlideFrame::InitFrame();
    QLayout *const order = ui::column(tr("Sort order of attributes"), lstSortedModules, ui::row(btnMoveUp, btnMoveDown), ui::row(btnReload, btnSaveSortList));
    if (FrameData()->adminLevel == adSystem) {
        ShowSlidePanel(order);
    } else {
        auto *const unseen = new QWidget(this);         // the list is filled for everybody, and has to go with the frame
        unseen->hide();
        unseen->setLayout(order);
    }
    Tool("btnCaseBookEntries")->setVisible(GetParty()->GetContainerKind() == ckCaseBook);
    Refresh();
}

void TfrmPatientPropertyOverView::Refresh()
{
    TZVSlideFrame::Refresh();
    ReadAndTell([this] { BuildPreview(GetModuleOrder()); });
}

void TfrmPatientPropertyOverView::DataRowUpdated(TModuleID, DataRowID)
{
    if (Events().GetLastMessage().patient == GetParty()->GetPatient().patientID)
        Refresh();
}

void TfrmPatientPropertyOverView::UpdateRichView(TModuleID sender)
{
    TZVSlideFrame::UpdateRichView(sender);
    PatientStyleSheet();
    RichView1->Format();
}

void TfrmPatientPropertyOverView::Print()
{
    Module().PrintPatientCard();
}

QStringList TfrmPatientPropertyOverView::GetModuleOrder() const
{
    const std::unique_ptr<TRegItem> common = LoadDbSettings(sortingBranch);
    const TRegItem *const stored = common->FindItem(sortingItem);
    return stored ? stored->GetValueAsString().split(',', Qt::SkipEmptyParts) : QStringList();
}

// The named modules first, then those that have come later, as the container has them.
void TfrmPatientPropertyOverView::BuildPreview(const QStringList &order)
{
    const Busy busy(this);
    const auto place = [&](const TZVdaModule *module) {
        const qsizetype index = order.indexOf(ModuleIDToName(module->GetModuleID()));
        return index < 0 ? order.size() : index;
    };
    QList<TZVdaModule *> modules = GetParty()->GetModules();
    modules.removeIf([](const TZVdaModule *module) { return !(module->GetModuleFlags() & mfPatAttributes); });
    std::stable_sort(modules.begin(), modules.end(), [&](const TZVdaModule *a, const TZVdaModule *b) { return place(a) < place(b); });
    const int top = RichView1->verticalScrollBar()->value();
    RichView1->Clear();
    lstSortedModules->clear();
    for (TZVdaModule *const module : modules) {
        module->CreateModuleFrame(this, TZVOpenModuleCommand(module->GetModuleID(), mcPatientPreView), RichView1);
        auto *const line = new QListWidgetItem(module->GetCaption(), lstSortedModules);
        line->setData(Qt::UserRole, ModuleIDToName(module->GetModuleID()));
    }
    RichView1->moveCursor(QTextCursor::Start);
    RichView1->verticalScrollBar()->setValue(top);
    sortChanged_ = false;
    UpdateSortButtons();
}

void TfrmPatientPropertyOverView::SaveSortOrder()
{
    const std::unique_ptr<TRegItem> common = LoadDbSettings(sortingBranch);
    common->GetItem(sortingItem)->SetValue(NamesIn(lstSortedModules).join(',') + ',');
    SaveDbSettings(*common);
}

void TfrmPatientPropertyOverView::MoveModule(int by)
{
    const int row = lstSortedModules->currentRow();
    lstSortedModules->insertItem(row + by, lstSortedModules->takeItem(row));
    sortChanged_ = true;
    lstSortedModules->setCurrentRow(row + by);
    UpdateSortButtons();
}

void TfrmPatientPropertyOverView::UpdateSortButtons()
{
    const int row = lstSortedModules->currentRow();
    btnReload->setEnabled(sortChanged_);
    btnMoveUp->setEnabled(row > 0);
    btnMoveDown->setEnabled(row >= 0 && row < lstSortedModules->count() - 1);
}

void TfrmPatientPropertyOverView::Jump(int tag, const QString &jumpText)
{
    if (tag == mailTag)
        return SendMailTo(jumpText);
    if (tag <= 0 || (!jumpText.isEmpty() && MessageDlgHelp(jumpText, mtConfirmation, mbYes | mbNo, {}, mbNo) != mrYes))
        return;
    ExecuteCommand(OpenCaseBookCommand(PatientID(tag)));
}

#include "moc_container_overview.cpp"
