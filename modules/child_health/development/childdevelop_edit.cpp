#include "modules/child_health/development/childdevelop_edit.h"
#include "controls/fields/choicebox.h"
#include "modules/child_health/development/stepframes.h"

TfrmChildDevelopEdit::TfrmChildDevelopEdit(QWidget *parent)
    : RecordEdit(parent, tr("New Child development"), tr("Edit Child development")),
      cmbExamination(ui::MakeField<QComboBox>("cmbExamination")),
      btnDefault(ui::action("btnDefault", tr("Set &default values"), "statuscheck")), pnlContainer(new QWidget)
{
    using namespace ui;
    helpContext = 25002;
    pnlContainer->setLayout(areas());
    SetForm(page(CaptionedField(cmbExamination, tr("Examination:")), bind("memComment", tr("Comment:"), &ChildExamination::comment), pnlContainer, stretch()),
            {btnDefault});
    bind.FieldOf(&ChildExamination::comment)->setFixedHeight(3 * fontMetrics().lineSpacing() + 12);      // the room is the rows'
    Host(0);
    on(ChoiceBox::Of(cmbExamination), &ChoiceBox::Settled, this, &TfrmChildDevelopEdit::ChooseStep);
    on(btnDefault, &QAction::triggered, this, [this] {
        frame_->ApplyDefaults(TZVChildDevelopmentSettings(GetChildDevelopSettingsNode()));
        DataChanged();
    });
}

void TfrmChildDevelopEdit::ReadExisting()
{
    existing_.clear();
    for (const ChildExamination &examination : Module().Read(Module().GetRows()))
        existing_ << examination.examType;
}

void TfrmChildDevelopEdit::FillChoices()
{
    ReadExisting();
    for (int examType = 1; examType <= ageStepCount; ++examType) {
        cmbExamination->addItem(GetExamTypeName(examType), examType);
        if (existing_.contains(examType))
            cmbExamination->setItemData(examType - 1, QBrush(Look().edge), Qt::ForegroundRole);
    }
    cmbExamination->setCurrentIndex(-1);
}

void TfrmChildDevelopEdit::Host(int examType)
{
    delete std::exchange(frame_, nullptr);
    const bool isStep = FindAgeStep(examType);
    bind.FieldOf(&ChildExamination::comment)->setEnabled(isStep);       // choosing the step empties it
    if (!isStep)
        return;
    frame_ = new TZVChildDevelopBase(examType);
    pnlContainer->layout()->addWidget(frame_);
    frame_->FollowInTabOrder(bind.FieldOf(&ChildExamination::comment));
    frame_->show();
    on(frame_, &AgeStepFrame::OnChange, this, [this] { DataChanged(); });
}

void TfrmChildDevelopEdit::ChooseStep()
{
    // The form of another age takes nothing over.
    if (frame_ && HasUnsavedChanges()
        && MessageDlgHelp(tr("Data has changed. Do you want to close without saving?"), mtConfirmation, mbYes | mbNo, {}, mbNo) != mrYes) {
        cmbExamination->setCurrentIndex(cmbExamination->findData(frame_->ExamType));
        return;
    }
    const int examType = cmbExamination->currentData().toInt();
    const bool exists = existing_.contains(examType);
    {
        const Busy busy(this);
        Host(exists ? 0 : examType);
        if (frame_)
            ui::SetFieldValue(bind.FieldOf(&ChildExamination::comment), QString());
    }
    DataSaved();        // nothing of the form before is left to save
    if (exists)
        MessageDlgHelp(ExistsText(examType), mtInformation, mbOK, {}, mbOK);
}

QString TfrmChildDevelopEdit::ExistsText(int examType)
{
    return tr("En undersökning för %s finns redan registrerad").replace("%s", GetExamTypeName(examType));
}

// A colleague may have examined the child since the form was opened. What is filled in has no other place to go.
bool TfrmChildDevelopEdit::MayBeSaved()
{
    if (!IsNew() || !frame_)
        return true;
    ReadExisting();
    return !existing_.contains(frame_->ExamType)
           || MessageDlgHelp(ExistsText(frame_->ExamType) + "\r\n" + tr("Do you want to save all the same?"), mtWarning, mbYes | mbNo, {}, mbNo) == mrYes;
}

void TfrmChildDevelopEdit::ShowRecord()
{
    RecordEdit::ShowRecord();
    if (IsNew())
        return;
    cmbExamination->setCurrentIndex(cmbExamination->findData(record.examType));
    cmbExamination->setEnabled(false);
    if (!frame_ || frame_->ExamType != record.examType)
        Host(record.examType);
    if (frame_)
        frame_->LoadFromDocument(record.Document());
}

void TfrmChildDevelopEdit::StoreInputs()
{
    if (!frame_)
        return;
    const TXMLDocument document = frame_->SaveToDocument().OwnerDocument();
    document.SetEncoding("UTF-8");
    record.examType = frame_->ExamType;
    record.development = document.Bytes();
    RecordEdit::StoreInputs();
}

void TfrmChildDevelopEdit::UpdateButtons()
{
    RecordEdit::UpdateButtons();
    btnDefault->setEnabled(IsNew() && frame_);
}

#include "moc_childdevelop_edit.cpp"
