#include "modules/worklists/todo/todo_overview.h"
#include "controls/imagelists.h"
#include "controls/layout.h"
#include "frames/storedlinks.h"
#include "framework/modulesettings.h"

namespace {
enum { colPriority, colPatient, colClip, colSubject, colDaysLeft };
}

QList<Column<ListedTask>> TfrmToDoOverView::Columns(bool isMyWork)
{
    using T = ListedTask;
    const auto none = [](const T &) { return QString(); };
    const ImageList *const images = &ImageModule2().Common_Images16;
    return {Column<T>("Priority", tr("Priority"), 60, &T::priorityOrder, none).Images(images, [](const T &task) { return UrgencyImage(task.priority); }),
            Column<T>("PatientID", {}, 30, &T::patientID, none).Images(images, [](const T &task) { return task.patientID ? 0 : -1; }),
            Column<T>("AttachmentCount", {}, 30, &T::attachmentCount, none).Images(images, [](const T &task) { return task.attachmentCount ? 1 : -1; }),
            Column<T>("Subject", tr("Subject"), 100, &T::subject, [isMyWork](const T &task) {
                return isMyWork && task.patientID ? task.NumberText() + ' ' + task.patientName + " - " + task.subject : task.subject;
            }).ByText().AutoWidth(),
            Column<T>("DueDate", tr("Days left"), 80, &T::dueDate, [](const T &task) { return QString::number(DaysLeft(task.dueDate)); })};
}

TfrmToDoOverView::TfrmToDoOverView(QWidget *parent, bool isMyWork)
    : OfModule(parent, tr("To do"), Columns(isMyWork), &ListedTask::id),
      cmbPriority(MakeFilterBox("cmbPriority", {tr("All"), tr("High"), tr("Normal"), tr("Low")})), cmbCategory(MakeFilterBox("cmbCategory")),
      cmbPatientSelect(MakeFilterBox("cmbPatientSelect")), chkShowDone(ui::MakeField<QCheckBox>("chkShowDone", tr("View completed tasks"))),
      rdoPriority(ui::MakeField<QRadioButton>("rdoPriority", tr("Priority"))), rdoDoneDate(ui::MakeField<QRadioButton>("rdoDoneDate", tr("Due")))
{
    using namespace ui;
    helpContext = 103001;
    SetCanPrint(true);
    if (isMyWork)
        SetMessageFlags(hfAnyParty);
    ReloadAlsoOn(amPrivateUpdate);
    AddTool(ttNew, [this] { OpenFrame(mcEdit, vsNew); });
    AddTool(ttEdit, WithCurrent([this](const ListedTask &task) { OpenRow(mcEdit, vsEdit, task); }));
    AddTool(ttView, WithCurrent([this](const ListedTask &task) { OpenRow(mcEdit, vsView, task); }));
    AddTool(ttDelete, [this] { Delete(); });
    AddSettingsTool();

    TreeList->GetColumn(colPriority)->SetAlignment(0);
    TreeList->GetColumn(colPatient)->SetVisible(isMyWork);
    TreeList->GetColumn(colDaysLeft)->SetAlignment(1);
    TreeList->SetOnCopy([this] { ClipboardCopy(); });
    Rows.group = [](const ListedTask &task) { return !task.doneDate.IsEmpty() ? tr("Completed") : task.startDate.Day() > Today() ? tr("Future") : tr("Current"); };
    Rows.look = [](const ListedTask &task, TZVTreeListRow &row) {
        if (DaysLeft(task.dueDate) < 0)
            row.GetCell(colDaysLeft)->GetFont().color = OverdueColor();
    };

    SetHidesRows(chkShowDone, false);
    rdoPriority->setChecked(true);
    ShowSlidePanel(column(group(tr("Selection"), above(tr("Priority:"), cmbPriority), above(tr("Category:"), cmbCategory),
                                above(tr("Patient:"), cmbPatientSelect),
                                chkShowDone),
                          group(tr("Sort order"), rdoPriority, rdoDoneDate), stretch()));
    for (QComboBox *const box : {cmbPriority, cmbCategory, cmbPatientSelect})
        on(box, &QComboBox::currentIndexChanged, this, [this] { Refresh(); });
    for (QAbstractButton *const button : QList<QAbstractButton *>{chkShowDone, rdoPriority})
        on(button, &QAbstractButton::toggled, this, [this] { Refresh(); });
}

void TfrmToDoOverView::InitFrame()
{
    Module().FillCategoryList(cmbCategory, tr("All"));
    FillPatientFilter(cmbPatientSelect, Module().IsMyWork());
    OfModule::InitFrame();
}

// Back to "All"; the list follows with the reload that the same message starts.
void TfrmToDoOverView::FillCategories()
{
    Module().FillCategoryList(cmbCategory, tr("All"));
}

std::vector<ListedTask> TfrmToDoOverView::Load()
{
    const PatientID patient = Module().IsMyWork() ? PatientID(ChosenNumber(cmbPatientSelect)) : Module().Patient();
    const int priority = cmbPriority->currentIndex(), category = ChosenNumber(cmbCategory);
    std::vector<ListedTask> tasks = FromRows<ListedTask>(Ask(&IToDo::GetToDoList, FrameData()->user.userID));
    std::erase_if(tasks, [&](const ListedTask &task) {
        return (priority > 0 && task.priorityOrder != priority) || (category && task.category != category)
            || ((patient || !Module().IsMyWork()) && task.patientID != patient) || (!task.doneDate.IsEmpty() && !chkShowDone->isChecked());
    });
    if (rdoPriority->isChecked())
        std::ranges::stable_sort(tasks, {}, [](const ListedTask &task) { return std::pair(task.priorityOrder, task.dueDate); });
    else
        std::ranges::stable_sort(tasks, {}, [](const ListedTask &task) { return std::pair(task.dueDate, task.priorityOrder); });
    Rows.headings = {{tr("Current"), true, true}, {tr("Future"), false, true}, {tr("Completed"), false, chkShowDone->isChecked()}};
    return tasks;
}

void TfrmToDoOverView::UpdateButtons()
{
    OfModule::UpdateButtons();
    SetCanCopyLink(Current());
}

void TfrmToDoOverView::DeleteRows(const std::vector<ListedTask> &tasks)
{
    for (const ListedTask &task : tasks) {
        Module().DeleteToDo(task.id);
        PostDataRowDeleted(DataRowID(task.id));
    }
}

// All tasks, whatever the list shows. A printout from a casebook is about its patient alone.
void TfrmToDoOverView::PrintList()
{
    Recordset tasks = Ask(&IToDo::GetToDoList, FrameData()->user.userID);
    if (!Module().IsMyWork()) {
        tasks.SetFilter("PatientID = " + QString::number(Module().Patient().value));
        tasks.SetFiltered(true);
    }
    Module().PrintToDo("ToDo_List1", false, tasks);
}

void TfrmToDoOverView::GetDataRowLinks(TZVDataRowLinkList &links)
{
    if (!Current())
        return;
    auto [task, linked] = Ask(&IToDo::GetToDo, Current()->id);
    links.subject = task.Text("Subject");
    links.description = task.Text("Description");
    AddStoredLinks(links, task.Get<PatientID>("PatientID"), linked);
}

void TfrmToDoOverView::FillTransferData(const Exchange &records)
{
    if (!Current())
        return;
    auto [task, linked] = Ask(&IToDo::GetToDo, Current()->id);
    if (!task.IsNull("PatientID"))
        records.Party().Patient().SetID(task.Int("PatientID"));
    for (; !linked.Eof(); linked.Next()) {
        const auto copied = records.Datarow().Add();
        copied.SetPatientID(task.Int("PatientID"));
        copied.SetModuleID(linked.Int("ModuleID"));
        copied.SetCaption(TreeList->GetFocusedRow()->GetText(colSubject));
        copied.SetJournalID(linked.Int("JournalTypeID"));
        copied.SetRowID(linked.IsNull("DataRowID") ? -1 : linked.Int("DataRowID"));
    }
}

TfrmToDoMini::TfrmToDoMini(QWidget *parent) : OfModule(parent, tr("To do"))
{
    SetAllowsNew(true);
}

void TfrmToDoMini::LoadData()
{
    if (Module().IsMyWork())
        SetMessageFlags(hfAnyParty);
    OfModule::LoadData();
}

QList<MiniGroup> TfrmToDoMini::Load(int limit)
{
    Recordset tasks = Ask(&IToDo::GetMiniToDoList, FrameData()->user.userID, Module().Patient());
    if (MiniOption() == "1" || MiniOption() == "2")
        tasks.SetSort(MiniOption() == "1" ? "PriorityOrder ASC, DueDate DESC" : "PriorityOrder ASC, DueDate ASC");
    MiniGroup group{.widths = {28, std::clamp(width() - 140, 60, 250), 40, 100}, .alignments = {0, 0, 1, 0}, .images = &ImageModule2().Common_Images16};
    for (; !tasks.Eof() && group.rows.size() <= limit; tasks.Next()) {
        const int days = DaysLeft(tasks.Date("DueDate")), order = tasks.Int("PriorityOrder");
        group.rows << QStringList{{}, tasks.Text("Subject"), QString::number(days), group.rows.isEmpty() ? tr(" days left") : QString()};
        group.Cell(0).image = UrgencyImage(order == 1 ? "H" : order == 3 ? "L" : "M");
        if (days < 0)
            group.Cell(2).font.color = OverdueColor();
    }
    return {group};
}

TZVToDoSettingsFrame::TZVToDoSettingsFrame(QWidget *parent)
    : OfModule(parent), lstCategory(new QListWidget), btnDelete(ui::button("btnDelete", tr("&Delete"))),
      chkAutoDelete(ui::MakeField<QCheckBox>("chkAutoDelete", tr("Delete when completed"))), rdoAlways(ui::MakeField<QRadioButton>("rdoAlways", tr("Always"))),
      rdoQuestion(ui::MakeField<QRadioButton>("rdoQuestion", tr("Ask")))
{
    using namespace ui;
    setWindowTitle(tr("To do"));
    helpContext = 103006;
    lstCategory->setObjectName("lstCategory");
    rdoQuestion->setChecked(true);
    QPushButton *const btnNew = button("btnNew", tr("&New"));
    setLayout(column(above(tr("Categories:"), lstCategory), row(btnNew, btnDelete), group(tr("Delete"), chkAutoDelete, rdoAlways, rdoQuestion)));
    on(btnNew, &QPushButton::clicked, this, [this] {
        bool isAccepted = false;
        const QString name = QInputDialog::getText(this, tr("New category"), tr("Enter the new category"), QLineEdit::Normal, {}, &isAccepted);
        if (!isAccepted)
            return;
        Recordset category = Ask(&IToDo::NewCategory);
        category.Append();
        category.Set("Owner", FrameData()->user.userID);
        category.Set("CategoryName", name);
        category.Post();
        Ask(&IToDo::SaveCategory, category);
        categoriesChanged_ = true;
        FillCategories();
    });
    on(btnDelete, &QPushButton::clicked, this, [this] {
        Recordset category = Ask(&IToDo::GetCategory, lstCategory->selectedItems().first()->data(Qt::UserRole).toInt());
        DeleteAllRecords(category);
        Ask(&IToDo::SaveCategory, category);
        categoriesChanged_ = true;
        FillCategories();
    });
    on(lstCategory, &QListWidget::itemSelectionChanged, this, [this] { UpdateControls(); });
    for (QAbstractButton *const button : QList<QAbstractButton *>{chkAutoDelete, rdoQuestion})
        on(button, &QAbstractButton::toggled, this, [this] {
            SetModified();
            UpdateControls();
        });
    UpdateControls();
}

TZVToDoSettingsFrame::~TZVToDoSettingsFrame()
{
    lstCategory->disconnect(this);
    if (categoriesChanged_)
        PostPrivateUpdate(-1);
}

void TZVToDoSettingsFrame::FillCategories()
{
    Recordset categories = Ask(&IToDo::GetCategories);
    lstCategory->clear();
    for (; !categories.Eof(); categories.Next())
        (new QListWidgetItem(categories.Text("CategoryName"), lstCategory))->setData(Qt::UserRole, categories.Int("CategoryID"));
    UpdateControls();
}

void TZVToDoSettingsFrame::UpdateControls()
{
    btnDelete->setEnabled(!lstCategory->selectedItems().isEmpty());
    rdoAlways->setEnabled(chkAutoDelete->isChecked());
    rdoQuestion->setEnabled(chkAutoDelete->isChecked());
}

void TZVToDoSettingsFrame::LoadSettings()
{
    if (!IsLoaded()) {
        FillCategories();
        const TZVCustomSettings stored = ModuleSettings(miToDo);
        chkAutoDelete->setChecked(stored.ReadBool("AutoDelete", false));
        (stored.ReadBool("AutoQuest", true) ? rdoQuestion : rdoAlways)->setChecked(true);
    }
    OfModule::LoadSettings();
}

void TZVToDoSettingsFrame::SaveSettings()
{
    if (!IsModified())
        return;
    const TZVCustomSettings stored = ModuleSettings(miToDo);
    stored.WriteString("AutoDelete", chkAutoDelete->isChecked() ? "-1" : "0");
    stored.WriteString("AutoQuest", rdoQuestion->isChecked() ? "-1" : "0");
    SetModified(false);
}

#include "moc_todo_overview.cpp"
