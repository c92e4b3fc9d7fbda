#include "modules/worklists/todo/todo_edit.h"
#include "controls/addresscards.h"
#include "controls/fields/monthcalendar.h"
#include "core/session/ask.h"
#include "frames/patientcards.h"
#include "framework/modulesettings.h"

TfrmToDoEdit::TfrmToDoEdit(QWidget *parent)
    : OfModule(parent, {tr("New to do"), tr("Edit to do"), tr("View to do")}), chkDon(ui::MakeField<QCheckBox>("chkDon", tr("&Completed"))),
      edtDoneDate(ui::MakeField<TZVDropDownMonthCalendar>("edtDoneDate")), ZVPatientAddressCard1(new TZVPatientAddressCard),
      btnAddPatient(ui::button("btnAddPatient", tr("Add..."))), btnRemove(ui::button("btnRemove", tr("Remove"))),
      cmbCategory(MakeFilterBox("cmbCategory"))
{
    using namespace ui;
    using T = ToDoTask;
    helpContext = 103002;
    InitPatientCard(ZVPatientAddressCard1);
    ZVPatientAddressCard1->setObjectName("ZVPatientAddressCard1");
    ZVPatientAddressCard1->SetHideEmptyItems(true);
    edtDoneDate->SetAllowEmpty(false);
    edtDoneDate->setAccessibleName(tr("Completed"));
    SetForm(page(row(bind("edtSubject", tr("S&ubject:"), &T::subject, Wide::Name), chkDon, edtDoneDate),
                 line(tr("Priority"), bind("rdoPrioHigh", tr("1. High"), &T::priority, "H"), bind("rdoPrioNormal", tr("2. Normal"), &T::priority, "M"),
                      bind("rdoPrioLow", tr("3. Low"), &T::priority, "L")),
                 row(bind("edtStartDate", tr("Start:"), &T::startDate), bind("edtDueDate", tr("Due:"), &T::dueDate)), line(tr("Category:"), cmbCategory),
                 line(tr("Patient:"), ZVPatientAddressCard1, btnAddPatient, btnRemove), bind("memDescription", tr("&Description:"), &T::description),
                 line(tr("Linked attachments:"), frmAttatchments1)));
    ui::CaptionOf(btnAddPatient)->setBuddy(ZVPatientAddressCard1);          // a casebook has the patient, but not the button
    frmAttatchments1->Tree->setMaximumHeight(5 * fontMetrics().lineSpacing());
    for (const auto date : {&T::startDate, &T::dueDate}) {
        auto *const field = bind.FieldOf<TZVDropDownMonthCalendar>(date);
        field->SetAllowEmpty(false);
        field->GetCalendar()->SetWeekNumbers(true);
    }

    on(chkDon, &QCheckBox::toggled, this, [this](bool isDone) {
        edtDoneDate->setEnabled(isDone && !IsView());
        DataChanged();
    });
    on(edtDoneDate, &TZVDropDownMonthCalendar::EditValueChanged, this, [this] { DataChanged(); });
    on(cmbCategory, &QComboBox::currentIndexChanged, this, [this] { DataChanged(); });
    on(btnAddPatient, &QPushButton::clicked, this, &TfrmToDoEdit::btnAddPatientClick);
    on(btnRemove, &QPushButton::clicked, this, &TfrmToDoEdit::btnRemoveClick);
}

// Also when the categories have changed: the chosen one stays while it exists.
void TfrmToDoEdit::FillChoices()
{
    const Busy busy(this);
    const int chosen = ChosenNumber(cmbCategory);
    Module().FillCategoryList(cmbCategory, {});
    ChooseNumber(cmbCategory, chosen);
}

Recordsets TfrmToDoEdit::NewRows()
{
    auto [task, links] = Ask(&IToDo::NewToDo);
    task.Append();
    ToRow(ToDoTask{.priority = "M", .startDate = Today(), .dueDate = Today().AddMonths(1)}, task);
    BeginInCaseBook(task, links);
    return {task, links};
}

Recordsets TfrmToDoEdit::LoadRows()
{
    const auto [task, links] = Ask(&IToDo::GetToDo, key.Number());
    return {task, links};
}

void TfrmToDoEdit::ShowRows()
{
    OfModule::ShowRows();
    const Recordset &task = rows.first();
    edtDoneDate->SetDate(task.IsNull("DoneDate") ? Today() : task.Date("DoneDate"));
    chkDon->setChecked(!task.IsNull("DoneDate"));
    edtDoneDate->setEnabled(chkDon->isChecked() && !IsView());
    ChooseNumber(cmbCategory, task.Int("CategoryID"));
    SetCanPrint(IsView());
    if (!IsView())
        return bind.FieldOf(&ToDoTask::subject)->setFocus();
    bind.FieldOf<QLineEdit>(&ToDoTask::subject)->setReadOnly(true);
    bind.FieldOf<QPlainTextEdit>(&ToDoTask::description)->setReadOnly(true);
    for (QWidget *const field : QList<QWidget *>{chkDon, cmbCategory, bind.FieldOf(&ToDoTask::startDate), bind.FieldOf(&ToDoTask::dueDate)})
        field->setEnabled(false);
    for (QRadioButton *const priority : findChildren<QRadioButton *>())
        priority->setEnabled(false);
}

void TfrmToDoEdit::SetPatient(PatientID patient)
{
    OfModule::SetPatient(patient);
    if (patient)
        FillPatientCard(ZVPatientAddressCard1, FrameData()->LoadPatient(patient));
    else
        ZVPatientAddressCard1->Clear();
    UpdateButtons();
}

void TfrmToDoEdit::btnAddPatientClick()
{
    const PatientID patient = ChoosePatient();
    if (!patient)
        return;
    SetPatient(patient);
    bind.FieldOf(Edited().subject.isEmpty() ? &ToDoTask::subject : &ToDoTask::description)->setFocus();
    DataChanged();
}

void TfrmToDoEdit::btnRemoveClick()
{
    frmAttatchments1->ClearLinks();
    SetPatient(PatientID(-1));
    DataChanged();
}

void TfrmToDoEdit::UpdateButtons()
{
    OfModule::UpdateButtons();
    btnAddPatient->setEnabled(!frmAttatchments1->patientID);
    btnRemove->setEnabled(bool(frmAttatchments1->patientID));
    for (QPushButton *const button : {btnAddPatient, btnRemove})
        button->setVisible(Module().IsMyWork() && !IsView());
}

void TfrmToDoEdit::WriteRows(Recordsets &copies)
{
    OfModule::WriteRows(copies);
    Recordset &task = copies.first();
    if (IsNew()) {
        task.Set("Owner", FrameData()->user.userID);
        task.Set("CreatedDate", Now());
    }
    task.Set("DoneDate", chkDon->isChecked() ? edtDoneDate->GetDate() : EmptyDate);
    SetFieldAsVariant(task, "CategoryID", ChosenNumber(cmbCategory), !ChosenNumber(cmbCategory));
}

std::optional<RowKey> TfrmToDoEdit::StoreRows(const Recordsets &copies)
{
    return Ask(&IToDo::SaveToDo, copies[0], copies[1]);
}

void TfrmToDoEdit::SaveAndClose()
{
    const TZVCustomSettings settings = ModuleSettings(miToDo);
    if (!chkDon->isChecked() || !settings.ReadBool("AutoDelete", false)
        || (settings.ReadBool("AutoQuest", false) && MessageDlgDefault(tr("Do you want to delete this completed ToDo?"), mtConfirmation,
                                                                       mbOK | mbCancel) != mrOk))
        return OfModule::SaveAndClose();
    if (!IsNew()) {
        Module().DeleteToDo(key.Number());
        PostDataRowDeleted(DataRowID(key.Number()));
    }
    DataSaved();
    CloseFrame();
}

void TfrmToDoEdit::GetDataRowLinks(TZVDataRowLinkList &links)
{
    const ToDoTask task = Edited();
    links.subject = task.subject;
    links.description = task.description;
    AddShownLinks(links, *frmAttatchments1);
}

#include "moc_todo_edit.cpp"
