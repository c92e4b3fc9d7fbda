#include "modules/worklists/todo/todo_data.h"
#include "controls/imagelists.h"
#include "controls/modulebar.h"
#include "controls/sethead.h"
#include "core/base/dates.h"
#include "core/session/ask.h"
#include "modules/record/previews.h"
#include "modules/worklists/todo/todo_edit.h"
#include "modules/worklists/todo/todo_overview.h"
#include "shell/printing/reportmanager.h"

TZVToDoData::TZVToDoData(QObject *container) : PersonalModule(container, module, ngAdministration)
{
    SetCaption(tr("To do"));
    SetImage(Icon("todo"));
    newAction = AddAction("act0FNewToDo", "catNew", tr("To do"), tr("New to do"), Icon("todo", "newoverlay"), [this] { OpenFrame(mcEdit, vsNew); });
    viewAction = AddAction("act0FViewToDo", "catOverView", tr("To do"), tr("To do overview"), Icon("todo"), [this] { OpenFrame(mcOverView); });
    AddAction("act4CSendTo_ToDo", {}, tr("New to do"), {}, Icon("todo"), [this] { OpenFrame(mcEdit, vsNew, DataRowID(-1), SentLinks()); });
}

bool TZVToDoData::HasToDos() const
{
    return Ask(&IToDo::HasToDos, FrameData()->user.userID, Patient());
}

void TZVToDoData::DeleteToDo(int id)
{
    Recordset task = Ask(&IToDo::GetToDo, id)[0];
    DeleteAllRecords(task);
    Ask(&IToDo::DeleteToDo, task);
}

void TZVToDoData::FillCategoryList(QComboBox *box, const QString &firstItem) const
{
    Recordset categories = Ask(&IToDo::GetCategories);
    const QSignalBlocker quiet(box);
    box->clear();
    box->addItem(firstItem);
    for (; !categories.Eof(); categories.Next())
        box->addItem(categories.Text("CategoryName"), categories.Int("CategoryID"));
}

void TZVToDoData::FillToDoPreview(TfrmPreViewRich &preview, int id) const
{
    const WaitCursor wait;
    const auto [task, links] = Ask(&IToDo::GetToDo, id);
    if (task.IsEmpty())
        return preview.ClearPreview();
    preview.BeginUpdate();
    const auto end = qScopeGuard([&] { preview.EndUpdate(); });
    SetHead(*preview.Head, Icon("todo"), {tr("To do"), task.Text("CreatedDate"), FrameData()->GetUserByUserID(task.Get<UserID>("Owner")).initial});
    preview.AddTextRow(tr("Subject:"), task.Text("Subject"));
    preview.AddTextRow(tr("Description:"), task.Text("Description"));
    if (const auto patient = task.Get<PatientID>("PatientID"); patient && IsMyWork())
        AddPersonLine(preview, patient, true);
    if (!task.IsNull("DoneDate"))
        preview.AddTextRow(tr("Completed:"), task.Text("DoneDate"));
    AddAttachmentLinks(preview, ImageModule2().Common_Images16.Get(1), links, GetParty()->GetModules(), true, task);
}

bool TZVToDoData::PrintToDo(const QString &reportName, bool direct, Recordset tasks) const
{
    const bool isCard = reportName == "ToDo_Card1";
    const QStringList copied{"Subject", "Description", "CreatedDate", "StartDate", "DueDate", "DoneDate", "Priority"};
    Recordset printed, categories = Ask(&IToDo::GetCategories);
    CopyFieldDefs(printed, tasks, copied);
    for (const char *name : {"PatientName", "PatientID", "Owner", "CategoryName"})
        if (isCard || qstrcmp(name, "Owner"))
            printed.AddField({name, FieldType::String, 50});
    printed.AddField({"DayLeft", FieldType::Integer});
    for (tasks.First(); !tasks.Eof(); tasks.Next()) {
        printed.Append();
        CopyFieldValues(printed, tasks, copied);
        if (const auto id = tasks.Get<PatientID>("PatientID")) {
            const TZVPerson patient = FrameData()->LoadPerson(id);
            printed.Set("PatientName", patient.name);
            printed.Set("PatientID", patient.GetCodeNumberText());
        }
        if (isCard)
            printed.Set("Owner", FrameData()->GetUserByUserID(tasks.Get<UserID>("Owner")).name);
        if (categories.Locate("CategoryID", tasks.Int("CategoryID")))
            printed.Set("CategoryName", categories.Text("CategoryName"));
        printed.Set("DayLeft", DaysLeft(tasks.Date("DueDate")));
        const qsizetype order = QStringList{"H", "M", "L"}.indexOf(tasks.Text("Priority")) + 1;
        printed.Set("Priority", order ? QString::number(order) : QString());
        printed.Post();
    }
    printed.First();
    TZVReportManager manager(GetParty(), reportName);
    manager.AddMainDataSet("Todo", printed);
    manager.SetDirectPrint(direct);
    manager.SetKeepLastReport(isCard);
    return manager.Execute();
}

QWidget *TZVToDoData::CreateFrame(QWidget *parent, const TZVOpenModuleCommand &command, QObject *)
{
    switch (command.GetFrameKind()) {
    case mcMini: return new TfrmToDoMini(parent);
    case mcSettings: return new TZVToDoSettingsFrame(parent);
    case mcOverView: return new TfrmToDoOverView(parent, IsMyWork());
    case mcNew: case mcEdit: return new TfrmToDoEdit(parent);
    default: return nullptr;
    }
}

void TZVToDoData::GetMiniOptions(int, TMiniInfo &info)
{
    info.options = {"1;" + tr("Priority"), "2;" + tr("Days left")};
}

void TZVToDoData::AttachModuleBar(TZVImageViewList *bar)
{
    TZVdaModule::AttachModuleBar(bar);
    if (IsMyWork())
        SetMessageFlags(hfAnyParty);
    if (!bar)
        return;
    bar->AddActionButton(GetModuleID(), true, viewAction);          // when they cannot be read now, there may be some
    bar->SetButtonVisible(GetModuleID(), HasToDos());
}

void TZVToDoData::Notify(int message, TModuleID sender, int value)
{
    TZVdaModule::Notify(message, sender, value);
    if (!ModuleBar())
        return;
    if (message == amDataRowNew)
        ModuleBar()->SetButtonVisible(GetModuleID(), true);
    else if (message == amDataRowUpdated || message == amDataRowDeleted || message == amDataRowsChanged)
        ModuleBar()->SetButtonVisible(GetModuleID(), HasToDos());
}

#include "moc_todo_data.cpp"
