#include "modules/school_health/classes/schoolnotes.h"
#include "controls/fields/choicebox.h"
#include "controls/fields/dayfield.h"
#include "controls/fields/monthcalendar.h"
#include "controls/fields/numberfield.h"

using namespace school;

namespace {
QListWidget *List(const char *name)
{
    auto *const list = new QListWidget;
    list->setObjectName(name);
    return list;
}

void Add(QListWidget *list, const QString &text, int id) { (new QListWidgetItem(text, list))->setData(Qt::UserRole, id); }
int SelectedID(const QListWidget *list) { return list->selectedItems().isEmpty() ? 0 : list->selectedItems().first()->data(Qt::UserRole).toInt(); }

void Select(QListWidget *list, int id)
{
    const QSignalBlocker quiet(list);
    list->selectionModel()->clear();
    for (int row = 0; row < list->count(); ++row)
        if (list->item(row)->data(Qt::UserRole).toInt() == id)
            list->setCurrentRow(row, QItemSelectionModel::ClearAndSelect);
}

void Empty(QListWidget *list)
{
    const QSignalBlocker quiet(list);
    list->clear();
}

bool ConfirmDeleting(const QString &what)
{
    return MessageDlgHelp(TSchoolNotes::tr("Do you want to delete ") + what, mtConfirmation, mbOK | mbCancel, {}, mbCancel) == mrOk;
}
}

TSchoolNotes::TSchoolNotes(QWidget *owner, AddressID school, SchoolYearID year)
    : TZVStoredPosForm(owner, "SchoolNotes"), school_(school), year_(year), lstActivity(List("lstActivity")), lstNotes(List("lstNotes")),
      chkShowFinished(ui::MakeField<QCheckBox>("chkShowFinished", tr("Show finished activities"))),
      memAnteckning(ui::MakeField<QPlainTextEdit>("memAnteckning")),
      dtmDate(ui::DayField("dtmDate")), txtTimmar(ui::MakeField<QLineEdit>("txtTimmar", {}, ui::Wide::Number)),
      txtMinuter(ui::MakeField<QLineEdit>("txtMinuter", {}, ui::Wide::Number)), btnNewActivity(ui::button("btnNewActivity", tr("&New"))),
      btnDeleteActivity(ui::button("btnDeleteActivity", tr("D&elete"))), btnFinishActivity(ui::button("btnFinishActivity", tr("&Finish"))),
      btnNewNote(ui::button("btnNewNote", tr("N&ew"))), btnDeleteNote(ui::button("btnDeleteNote", tr("&Delete"))),
      btnSaveNote(ui::button("btnSaveNote", tr("&Save")))
{
    using namespace ui;
    setWindowTitle(tr("School activities"));
    helpContext = HelpContext(121012);
    SetMask(txtTimmar, "[0-9]{0,3}");
    SetMask(txtMinuter, "[0-5]?[0-9]?|[6-9]");
    setLayout(column(
        row(MakeColumn({above(tr("Activity:"), lstActivity), row(chkShowFinished).layout,
                        row(btnNewActivity, btnDeleteActivity, btnFinishActivity, stretch()).layout}),
            MakeColumn({above(tr("Made notes:"), lstNotes), row(btnNewNote, btnDeleteNote, btnSaveNote, stretch()).layout})),
        line(tr("Note:"), memAnteckning), line(tr("Date:"), dtmDate),
        line(tr("Duration:"), new QLabel(tr("Hours:")), txtTimmar, CaptionedField(txtMinuter, tr("Minutes:"))),
        ButtonRow({.cancelCaption = tr("Close"), .okName = nullptr, .cancelName = "btnClose"})));
    for (QPushButton *const button : findChildren<QPushButton *>())
        button->setAutoDefault(false);          // Enter in the duration must not close the dialog
    if (!PositionRestored())
        resize(640, 520);

    on(lstActivity, &QListWidget::itemSelectionChanged, this, [this] {
        if (const int chosen = SelectedID(lstActivity); chosen != activity_)
            MayLeaveNote() ? ShowActivity(chosen) : Select(lstActivity, activity_);
    });
    on(lstNotes, &QListWidget::itemSelectionChanged, this, [this] {
        if (const int chosen = SelectedID(lstNotes); chosen != note_)
            MayLeaveNote() ? ShowNote(chosen) : Select(lstNotes, note_);
    });
    on(chkShowFinished, &QCheckBox::clicked, this, [this](bool on) { MayLeaveNote() ? LoadActivities() : chkShowFinished->setChecked(!on); });
    for (const auto &[button, work] : {std::pair(btnNewActivity, &TSchoolNotes::NewActivity), {btnDeleteActivity, &TSchoolNotes::DeleteActivity},
                                       {btnFinishActivity, &TSchoolNotes::FinishActivity}, {btnNewNote, &TSchoolNotes::NewNote},
                                       {btnDeleteNote, &TSchoolNotes::DeleteNote}, {btnSaveNote, &TSchoolNotes::SaveNote}})
        on(button, &QPushButton::clicked, this, [this, work] { (this->*work)(); });
    on(memAnteckning, &QPlainTextEdit::textChanged, this, [this] { UpdateButtons(); });
    for (QLineEdit *const field : std::initializer_list<QLineEdit *>{dtmDate, txtTimmar, txtMinuter})
        on(field, &QLineEdit::textChanged, this, [this] { UpdateButtons(); });
    SetEditable(false);
    LoadActivities();
}

QStringList TSchoolNotes::Typed() const
{
    return {memAnteckning->toPlainText(), dtmDate->text(), txtTimmar->text(), txtMinuter->text()};
}

bool TSchoolNotes::MayLeaveNote()
{
    return !IsModified() || MessageDlgHelp(tr("Data has changed. Do you want to close without saving?"), mtConfirmation, mbYes | mbNo, {}, mbNo) == mrYes;
}

void TSchoolNotes::reject()
{
    if (MayLeaveNote())
        QDialog::reject();
}

void TSchoolNotes::SetEditable(bool on)
{
    memAnteckning->setReadOnly(!on);        // a long note must still scroll
    for (QWidget *const field : std::initializer_list<QWidget *>{dtmDate, txtTimmar, txtMinuter})
        field->setEnabled(on);
}

void TSchoolNotes::UpdateButtons()
{
    btnNewActivity->setEnabled(!chkShowFinished->isChecked());
    btnDeleteActivity->setEnabled(activity_);
    btnFinishActivity->setEnabled(activity_ && !chkShowFinished->isChecked());
    btnNewNote->setEnabled(activity_ && !isNewNote_);
    btnDeleteNote->setEnabled(note_);
    btnSaveNote->setEnabled(activity_ && IsModified() && !memAnteckning->toPlainText().isEmpty());
}

void TSchoolNotes::LoadActivities()
{
    Empty(lstActivity);
    ShowActivity(0);
    for (Recordset activity = Ask(&IClassAdmin::GetSchoolNoteHeadings, school_, year_); !activity.Eof(); activity.Next())
        if (activity.IsNull("Finished") != chkShowFinished->isChecked())
            Add(lstActivity, activity.Text("Heading"), activity.Int("SchoolNoteHeadingID"));
}

void TSchoolNotes::ShowActivity(int activity)
{
    activity_ = activity;
    Select(lstActivity, activity);
    Empty(lstNotes);
    ShowNote(0);
    if (!activity)
        return SetEditable(false);
    for (Recordset note = Ask(&IClassAdmin::GetSchoolNotes, activity); !note.Eof(); note.Next())
        Add(lstNotes, DayText(note.Date("CreatedDate")) + "  (" + FrameData()->GetUser(note.Get<UserDataID>("CreatedBy")).name + ')', note.Int("SchoolNoteID"));
    if (lstNotes->count())
        ShowNote(lstNotes->item(0)->data(Qt::UserRole).toInt());
}

void TSchoolNotes::ShowNote(int id)
{
    const Recordset note = Ask(&IClassAdmin::GetSchoolNote, id);
    note_ = note.Int("SchoolNoteID");
    version_ = note.Int("RowVersion");
    isNewNote_ = false;
    Select(lstNotes, note_);
    memAnteckning->setPlainText(note.Text("Note"));
    txtTimmar->setText(note.Text("Hours"));
    txtMinuter->setText(note.Text("Minutes"));
    dtmDate->SetDate(note_ ? note.Date("CreatedDate") : Today());
    shown_ = Typed();
    UpdateButtons();
}

void TSchoolNotes::NewActivity()
{
    if (!MayLeaveNote())
        return;
    TfrmSchoolNoteCaption dialog(this);
    if (dialog.ShowModal() != mrOk)
        return;
    Recordset activity = Ask(&IClassAdmin::NewSchoolNoteHeading);
    activity.Append();
    activity.Set("SchoolID", school_);
    activity.Set("SchoolYearID", year_);
    activity.Set("Heading", dialog.txtCaption->text());
    activity.Set("HeadingType", Chosen(dialog.cboType));
    activity.Post();
    const int id = Ask(&IClassAdmin::SaveSchoolNoteHeading, activity);
    LoadActivities();
    ShowActivity(id);
}

void TSchoolNotes::FinishActivity()
{
    if (!MayLeaveNote())
        return;
    if (Recordset activity = Ask(&IClassAdmin::GetSchoolNoteHeading, activity_); !activity.IsEmpty()) {
        activity.Set("Finished", Today());
        activity.Post();
        Ask(&IClassAdmin::SaveSchoolNoteHeading, activity);
    }
    LoadActivities();
}

void TSchoolNotes::DeleteActivity()
{
    if (!ConfirmDeleting(lstActivity->selectedItems().first()->text()))
        return;
    if (Ask(&IClassAdmin::GetSchoolNotes, activity_).RecordCount() != lstNotes->count()) {       // they would go with it, and nothing brings them back
        if (MayLeaveNote())
            ShowActivity(activity_);
        return void(Tell(tr("A colleague has changed the notes of this activity meanwhile.")));
    }
    Ask(&IClassAdmin::SaveSchoolNoteHeading, WithRowDeleted(Ask(&IClassAdmin::GetSchoolNoteHeading, activity_)));
    LoadActivities();
    btnNewActivity->setFocus();
}

void TSchoolNotes::NewNote()
{
    if (!MayLeaveNote())
        return;
    ShowNote(0);
    isNewNote_ = true;
    SetEditable(true);
    memAnteckning->setFocus();
    UpdateButtons();
}

void TSchoolNotes::SaveNote()
{
    if (Recordset activity = Ask(&IClassAdmin::GetSchoolNoteHeading, activity_); !activity.IsNull("Finished")) {
        activity.Clear("Finished");
        activity.Post();
        Ask(&IClassAdmin::SaveSchoolNoteHeading, activity);
    }
    if (note_ || !memAnteckning->toPlainText().trimmed().isEmpty()) {
        Recordset note = Ask(&IClassAdmin::GetSchoolNote, note_);
        note.Edit();                // one that somebody has deleted meanwhile is stored anew: the user has just written it
        note.Set("RowVersion", version_);
        note.Set("SchoolNoteHeadingID", activity_);
        note.Set("Note", memAnteckning->toPlainText());
        note.Set("CreatedDate", dtmDate->GetDate());
        note.Set("Hours", txtTimmar->text().toInt());
        note.Set("Minutes", txtMinuter->text().toInt());
        note.Post();
        note_ = Ask(&IClassAdmin::SaveSchoolNote, note);        // should reading fail now, a second save doubles nothing
    }
    shown_ = Typed();
    chkShowFinished->isChecked() ? LoadActivities() : ShowActivity(activity_);
}

void TSchoolNotes::DeleteNote()
{
    if (!ConfirmDeleting((lstNotes->selectedItems().isEmpty() ? QString() : lstNotes->selectedItems().first()->text()) + '?'))
        return;
    Ask(&IClassAdmin::SaveSchoolNote, WithRowDeleted(Ask(&IClassAdmin::GetSchoolNote, note_), version_));
    ShowActivity(activity_);
}

TfrmSchoolNoteCaption::TfrmSchoolNoteCaption(QWidget *owner)
    : TZVStoredPosForm(owner, "frmSchoolNoteCaption"), cboType(Choice("cboType", ui::Wide::Name)),
      txtCaption(ui::MakeField<QLineEdit>("txtCaption", {}, ui::Wide::Name))
{
    using namespace ui;
    setWindowTitle(tr("Activity"));
    SetFieldSize(txtCaption, 50);
    FillChoice(cboType, Ask(&IClassAdmin::GetSchoolNoteHeadingTypes), "TermID", "TermName");
    on(ChoiceBox::Of(cboType), &ChoiceBox::Picked, this, [this] { txtCaption->setText(cboType->currentText()); });
    const auto isComplete = [this] {
        return (HasChoice(cboType) && !txtCaption->text().isEmpty()) || Refuse(txtCaption, tr("Type and caption must be set"), mtInformation);
    };
    setLayout(column(line(tr("Activity type:"), cboType), line(tr("Activity caption:"), txtCaption),
                     ButtonRow({.onOK = isComplete, .okCaption = tr("Ok"), .okName = "cmdOk", .cancelName = "cmdCancel", .helpName = nullptr})));
}

#include "moc_schoolnotes.cpp"
