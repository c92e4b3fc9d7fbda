#include "modules/sickleave/latvian/sickleavelv_edit.h"
#include "controls/fields/typedfield.h"
#include "controls/secondclick.h"
#include "controls/uihelpers.h"
#include "core/base/dates.h"
#include "core/base/text.h"
#include "core/facade/sickleavelv.h"
#include "framework/customsettings.h"
#include "modules/record/privacy.h"

namespace {
constexpr int formADays = 9;            // after the first day of incapacity
constexpr int pregnancyDays = 70;

bool IsCurrentEmployment(const Recordset &employer)
{
    const DateTime from = employer.Date("HiredFrom"), to = employer.Date("HiredTo");
    return (from.IsEmpty() || Today() > from.Day()) && (to.IsEmpty() || Today() < to.Day());
}

class TFormGetRelative : public TZVStoredPosForm {
public:
    TFormGetRelative(QWidget *owner, Recordset relatives) : TZVStoredPosForm(owner, "FormGetRelative")
    {
        using Edit = TfrmSickLeaveLvEdit;
        setWindowTitle(Edit::tr("Relative"));
        lvRelative->setObjectName("lvRelative");
        lvRelative->AddColumn(Edit::tr("Name"), 200).SetAutoWidth(true);
        lvRelative->AddColumn(Edit::tr("Kind"), 80);
        lvRelative->AddColumn(Edit::tr("Code"), 100);
        for (; !relatives.Eof(); relatives.Next()) {
            const auto kind = relatives.Get<TermID>("RelativeTypeID");
            TZVTreeListRow &row = *lvRelative->AddRow();
            for (int i = 0; const QString &text : {relatives.Text("Name"), kind.value > 0 ? FrameData()->GetTerm(kind).termName : QString(),
                                                   relatives.Text("CodeNumber")})
                row.GetCell(i++)->SetText(text);
        }
        setLayout(ui::column(lvRelative, ButtonRow({.helpName = nullptr})));
        resize(580, 280);
        if (lvRelative->GetRowCount() == 1)         // of several Enter pressed twice would name the first as the child
            lvRelative->SetSelectedRow(0);
        on(lvRelative->SubTreeList, &TZVCustomcxTreeList::RowDblClick, OKButton(), &QPushButton::click);
    }

    TZVTreeList *const lvRelative = new TZVTreeList;
};

class TFormSickLeaveGetEmployer : public TZVStoredPosForm {
public:
    TFormSickLeaveGetEmployer(QWidget *owner, Recordset employers) : TZVStoredPosForm(owner, "FormSickLeaveGetEmployer")
    {
        setWindowTitle(TfrmSickLeaveLvEdit::tr("Employers"));
        for (; !employers.Eof(); employers.Next()) {
            auto *const item = new QListWidgetItem(employers.Text("Name"), cxCheckEmployers);
            item->setData(Qt::UserRole, employers.Int("EmployerID"));
            item->setCheckState(employers.Bool("MainEmployer") ? Qt::Checked : Qt::Unchecked);
        }
        setLayout(ui::column(cxCheckEmployers, ButtonRow({.helpName = nullptr})));
        resize(360, 240);
    }
    QList<int> Ticked() const
    {
        QList<int> ticked;
        for (int i = 0; i < cxCheckEmployers->count(); ++i)
            if (const QListWidgetItem &item = *cxCheckEmployers->item(i); item.checkState() == Qt::Checked)
                ticked << item.data(Qt::UserRole).toInt();
        return ticked;
    }

private:
    QListWidget *const cxCheckEmployers = MakeTickList("cxCheckEmployers");
};
}

TfrmSickLeaveLvEdit::TfrmSickLeaveLvEdit(QWidget *parent) : RecordEdit(parent, tr("New SickLeave (LV)"), tr("Edit SickLeave (LV)")),
      outputs_(new Outputs(*this, *frmNotatInfo1, {}, tr("Print")))
{
    helpContext = 29002;
    SetForm(MakeForm());
    ToolBar()->addSeparator();
    ui::AddTool(ToolBar(), outputs_->cbPrint);
    ConnectRules();
}

QWidget *TfrmSickLeaveLvEdit::MakeForm()
{
    using namespace ui;
    const auto date = [](const char *name, bool mayBeEmpty = false) {
        auto *const field = MakeField<TZVDropDownMonthCalendar>(name);
        field->SetAllowEmpty(mayBeEmpty);
        return field;
    };
    const auto memo = [](const char *name) {
        auto *const field = MakeField<QPlainTextEdit>(name);
        field->setFixedHeight(4 * field->fontMetrics().lineSpacing() + 14);
        return field;
    };
    const auto diagnosis = [](const char *name) {
        auto *const frame = new TFrameDiagnosis;
        frame->setObjectName(name);
        frame->SetNoDateInCombo(true);
        return frame;
    };
    auto *const reasons = new QGridLayout;
    for (int i = 0; const char *const name : {"Radio1_tuberculosis", "Radio2_AccidentWork", "Radio3_CarAccident", "Radio4_Quarantine", "Radio5_Prosthetic",
                                              "Radio6_Rehabilitation", "Radio7_Professional", "Radio8_Other", "Radio9_Oupatient", "Radio10_Inpatient",
                                              "Radio11_Pregnancy", "Radio12_Delivery"}) {
        const int cause = i + 1;
        reasons->addWidget(reasons_->Add(cause, name,
                                         cause == scFirstOfFormB ? tr("Oupatient childcare") : TZVSickLeaveLvData::CauseText(cause)), i % 4,
                                         i / 4);
        ++i;
    }
    return page(
        line(tr("SeqID:"), LabelRecnoValue = MakeField<QLabel>("LabelRecnoValue")),
        group(tr("&Lapas tips"), row(forms_->Add(formA, "RadioLapaA", tr("Lapa A")), forms_->Add(formB, "RadioLapaB", tr("Lapa B")))),
        group(tr("Reize"), row(reize_->Add(firstSickLeave, "RadioFirstSickLeave", tr("First sickleave")),
                               reize_->Add(continuation, "RadioContinuation", tr("Continuation")),
                               cxMaskRegNumber = MakeField<QLineEdit>("cxMaskRegNumber", {}, Wide::Choice),
                               cxComboContinueLapa = MakeField<QComboBox>("cxComboContinueLapa", {}, Wide::Number))),
        group(tr("Status"), row(status_->Add(swGotoWork, "RadioGotoWork", tr("Go to work")),
                                status_->Add(swDisabilityContinues, "RadioDisabilityCont", tr("Disability continuos")),
                                status_->Add(swCannotDecide, "RadioCannotDecide", tr("Cannot decide")))),
        group(tr("&Reason for disability"), reasons,
              line(tr("Childs name:"), cxTextChildName = MakeField<QLineEdit>("cxTextChildName", {}, Wide::Name)),
              line(tr("Childs securitynumber:"), cxMaskChildNumber = MakeField<QLineEdit>("cxMaskChildNumber", {}, Wide::Choice),
                   ButtonGetChild = button("ButtonGetChild", tr("Search")))),
        group(tr("Preliniminary &diagnosis"), FrameDiagnosis1 = diagnosis("FrameDiagnosis1")),
        group(tr("Final diagnosis"), FrameDiagnosis2 = diagnosis("FrameDiagnosis2")),
        group(tr("Period"), line(tr("First day of disability"), DateFirstDay = date("DateFirstDay")),
              row(CaptionedField(DateStartDate = date("DateStartDate"), tr("Startdate")), CaptionedField(DateEndDate = date("DateEndDate"), tr("&Enddate")))),
        GroupReferral = group(tr("Referral"), line(tr("Date"), DateForwardDate = date("DateForwardDate", true)), cxMemoForward = memo("cxMemoForward")),
        group(tr("Comment"), cxMemoComment = memo("cxMemoComment")));
}

void TfrmSickLeaveLvEdit::ConnectRules()
{
    cxComboContinueLapa->addItems({"A", "B"});
    cxMaskChildNumber->setValidator(new QRegularExpressionValidator(QRegularExpression(R"(((0[1-9]|[12]\d|3[01])(0[1-9]|1[012])\d\d|3[2-9]\d{4})-?\d{5})"), this));
    new TypedField(cxMaskChildNumber, [this] {
        const QLineEdit &number = *cxMaskChildNumber;
        const bool isHalfTyped = number.isEnabled() && number.isModified() && !number.text().isEmpty() && !number.hasAcceptableInput();
        return isHalfTyped ? tr("'%1' is not a whole security number").arg(number.text()) : QString();
    });
    for (QWidget *const field : std::initializer_list<QWidget *>{
             cxMaskRegNumber, cxComboContinueLapa, cxTextChildName, cxMaskChildNumber, DateFirstDay, DateStartDate, DateEndDate, DateForwardDate,
             cxMemoForward, cxMemoComment, FrameDiagnosis1->EditDiagnosisCode, FrameDiagnosis1->ComboDiagnosis, FrameDiagnosis2->EditDiagnosisCode,
             FrameDiagnosis2->ComboDiagnosis})
        changes_.Watch(field);
    on(&changes_, &ui::Changes::Changed, this, [this] { DataChanged(); });

    const auto onChoice = [this](NumberedChoices *choices, std::function<void(int)> rule) {
        on(choices, &QButtonGroup::idToggled, this, [this, rule](int number, bool chosen) {
            if (!chosen)
                return;
            rule(number);
            DataChanged();
        });
    };
    onChoice(forms_, [this](int) { FormChanged(); });
    on(forms_->button(formB), &QAbstractButton::toggled, this, [this] { reize_->Choose(continuation); }, Qt::SingleShotConnection);
    onChoice(status_, [](int) {});
    onChoice(reize_, [this](int reize) {
        EnableContinuation(reize == continuation && !IsExtension());
        if (reize == continuation && cxMaskRegNumber->text().isEmpty())
            cxComboContinueLapa->setCurrentText("A");
    });
    onChoice(reasons_, [this](int) { AllowOpenEnd(); });

    for (const auto &[field, proposed] : {std::pair(DateFirstDay, &record.firstDay), {DateStartDate, &record.start}, {DateEndDate, &record.end}}) {
        const auto isGiven = [proposed] { *proposed = EmptyDate; };         // by the user, be it the same day
        on(field, &QLineEdit::textEdited, this, isGiven);
        on(field, &TZVDropDownMonthCalendar::PopUpClose, this, [isGiven](bool isChosen) {
            if (isChosen)
                isGiven();
        });
        on(field, &TZVDropDownMonthCalendar::EditValueChanged, this, [=, this] {
            if (!IsIdle() || field == DateEndDate)
                return;
            isGiven();                                  // a calendar closes only after this
            const Busy busy(this);
            const DateTime day = DateOrEmpty(field);
            if (field == DateFirstDay && DatesAreLinked()) {
                DateStartDate->GetCalendar()->setDateRange(day.ToQDate(), day.ToQDate());
                DateStartDate->SetDate(record.start = day);
            } else if (field == DateStartDate && DatesAreLinked()) {
                DateFirstDay->SetDate(day);
            }
            UpdateDateRanges();
        });
    }
    on(FrameDiagnosis1->ComboDiagnosis, &QComboBox::editTextChanged, this, &TfrmSickLeaveLvEdit::CopyDiagnosis);
    on(FrameDiagnosis1, &TFrameDiagnosis::Chosen, this, &TfrmSickLeaveLvEdit::CopyDiagnosis);
    for (const TFrameDiagnosis *const frame : {FrameDiagnosis1, FrameDiagnosis2})
        on(frame->EditDiagnosisCode, &QLineEdit::textEdited, this, [=, this](const QString &code) {
            QList<TPatDiaRec> known = frame->ComboDiagnosis->Items();
            known << TPatDiaRec{.code = record.preliminaryCode, .name = record.preliminaryDiagnose}
                  << TPatDiaRec{.code = record.secondaryCode, .name = record.secondaryDiagnose};
            if (frame == FrameDiagnosis2)
                known << TPatDiaRec{.code = copiedDiagnosis_.first, .name = copiedDiagnosis_.second};
            ClearNameOfAnother(frame->ComboDiagnosis->lineEdit(), code, known);
            if (frame == FrameDiagnosis1 && copiedDiagnosis_ != std::pair<QString, QString>())
                CopyDiagnosis();
        });
    on(ButtonGetChild, &QPushButton::clicked, this, &TfrmSickLeaveLvEdit::SearchChild);
}

void TfrmSickLeaveLvEdit::LoadUserSettings(TRegItem *settings)
{
    RecordEdit::LoadUserSettings(settings);
    settings_ = TZVCustomSettings(settings).Read<TZVSickLeaveLvSettings>();
}

void TfrmSickLeaveLvEdit::FillChoices()
{
    const auto diagnoses = PatientDiagnoses::Of(*GetParty(), &ISickLeaveLv::GetDiagnoses);
    for (TFrameDiagnosis *const frame : {FrameDiagnosis1, FrameDiagnosis2})
        frame->LoadDiagnoses(diagnoses);
}

void TfrmSickLeaveLvEdit::ApplySizes()
{
    const std::pair<QWidget *, const char *> fields[] = {
        {cxMaskRegNumber, "ExtensionSeqID"}, {cxTextChildName, "ChildName"}, {FrameDiagnosis1->EditDiagnosisCode, "PreliminaryCode"},
        {FrameDiagnosis1->ComboDiagnosis, "PreliminaryDiagnose"}, {FrameDiagnosis2->EditDiagnosisCode, "SecondaryCode"},
        {FrameDiagnosis2->ComboDiagnosis, "SecondaryDiagnose"}};
    for (const auto &[field, name] : fields)
        ui::SetFieldSize(field, rows, name);
}

void TfrmSickLeaveLvEdit::InitFrame()
{
    RecordEdit::InitFrame();
    if (IsNew() && TZVModuleParamCommand(GetCommandParams()).GetParamText() == "Extend")
        Extend();
    if (QAbstractButton *const form = forms_->checkedButton())
        form->setFocus();
}

void TfrmSickLeaveLvEdit::Prepare(RecordRows &opened)
{
    record = FromRow<SickLeaveSheet>(opened);
    if (IsNew())
        record.firstDay = record.start = record.end = GetParty()->GetDate().Day();
    ShowSheet();
    LabelRecnoValue->setText(opened.Text("Sequence"));
    LabelRecnoValue->setVisible(!IsNew());
}

void TfrmSickLeaveLvEdit::ShowSheet()
{
    const Busy busy(this);
    for (const auto &[field, day] : {std::pair(DateFirstDay, record.firstDay), {DateStartDate, record.start}, {DateEndDate, record.end},
                                     {DateForwardDate, record.forwardDate}}) {
        field->GetCalendar()->setDateRange(QDate(1800, 1, 1), QDate(9999, 12, 31));
        field->SetDate(day);
    }
    forms_->Choose(record.formType == "B" ? formB : formA);
    status_->Choose(swCannotDecide);
    status_->Choose(record.workStatus);
    reasons_->Choose(scOther);
    reasons_->Choose(record.cause);
    reize_->Choose(record.extensionSeqID.isEmpty() ? firstSickLeave : continuation);
    EnableContinuation(!record.extensionSeqID.isEmpty());
    cxComboContinueLapa->setCurrentIndex(cxComboContinueLapa->findText(record.extensionType));
    const std::pair<QWidget *, QString> texts[] = {
        {cxMaskRegNumber, record.extensionSeqID}, {cxTextChildName, record.childName}, {cxMaskChildNumber, record.childCodeNumber},
        {FrameDiagnosis1->EditDiagnosisCode, record.preliminaryCode}, {FrameDiagnosis1->ComboDiagnosis->lineEdit(), record.preliminaryDiagnose},
        {FrameDiagnosis2->EditDiagnosisCode, record.secondaryCode}, {FrameDiagnosis2->ComboDiagnosis->lineEdit(), record.secondaryDiagnose},
        {cxMemoForward, record.forwardTo}, {cxMemoComment, record.comment}};
    for (const auto &[field, text] : texts)
        ui::SetFieldValue(field, text);
    UpdateDateRanges();
}

void TfrmSickLeaveLvEdit::Extend()
{
    const RecordRows earlier = Module().GetRow(dataRowID);
    if (earlier.IsEmpty())
        return CloseFrame();
    Module().CheckPatient(earlier);
    setWindowTitle(tr("Extend SickLeave (LV)"));
    OfferPrivate(*this, earlier.Bool("Private"));
    record = FromRow<SickLeaveSheet>(earlier);
    record.extension = true;
    record.start = record.end = record.end.IsEmpty() ? GetParty()->GetDate().Day() : record.end.AddDays(1);
    const DateTime lastOfFormA = record.firstDay.AddDays(formADays);
    const bool isUsedUp = record.formType == "A" && lastOfFormA < record.start;
    if (isUsedUp) {
        MessageDlgDefault(tr("Only possible to make continuation as Lapa B"), mtWarning, mbOK);
        record.formType = "B";
    }
    ShowSheet();

    const Busy busy(this);
    cxMaskRegNumber->setText(QString::number(record.sequence));
    cxComboContinueLapa->setCurrentText(earlier.Text("FormType"));
    if (!IsFormA()) {
        reize_->Choose(continuation);
        EnableContinuation(true);
    }
    if (isUsedUp) {
        forms_->button(formB)->setFocus();      // or the focus is passed on, and the page scrolls after it
        forms_->button(formA)->setEnabled(false);
    }
    if (IsFormA() && lastOfFormA > record.end) {        // the same ten days go on
        EnableContinuation(false);
        for (QWidget *const field : std::initializer_list<QWidget *>{reize_->button(firstSickLeave), reize_->button(continuation), DateFirstDay})
            field->setEnabled(false);
    }
}

void TfrmSickLeaveLvEdit::FormChanged()
{
    const bool isFormB = !IsFormA();
    outputs_->cbPrint->setEnabled(TZVReportManager::HasPrintouts(TZVSickLeaveLvData::PrintoutOf(!isFormB)));
    if (outputs_->IsProposed(outputs_->cbPrint))
        outputs_->Propose(outputs_->cbPrint, outputs_->cbPrint->isEnabled() && IsNew() && settings_.savePrint);
    for (int cause = scFirstOfFormB; cause <= scDelivery; ++cause)
        reasons_->button(cause)->setEnabled(isFormB);
    for (QWidget *const field : std::initializer_list<QWidget *>{cxTextChildName, cxMaskChildNumber, ButtonGetChild, GroupReferral})
        field->setEnabled(isFormB);
    UpdateDateRanges();
}

void TfrmSickLeaveLvEdit::EnableContinuation(bool on)
{
    cxMaskRegNumber->setEnabled(on);
    cxComboContinueLapa->setEnabled(on);
}

void TfrmSickLeaveLvEdit::AllowOpenEnd()
{
    const QString end = DateEndDate->text();
    DateEndDate->SetAllowEmpty(reasons_->checkedId() == scDelivery);       // which empties it
    DateEndDate->setText(end);
    UpdateDateRanges();
}

bool TfrmSickLeaveLvEdit::DatesAreLinked() const
{
    return IsNew() && !record.extension && IsFormA() && reize_->checkedId() == firstSickLeave;
}

void TfrmSickLeaveLvEdit::UpdateDateRanges()
{
    const Busy busy(this);
    const DateTime first = DateOrEmpty(DateFirstDay), last = IsFormA() ? first.AddDays(formADays) : EmptyDate;
    const auto limit = [&](TZVDropDownMonthCalendar *field, DateTime from, DateTime proposed) {
        TZVMonthCalendar &calendar = *field->GetCalendar();
        calendar.setDateRange(from.IsEmpty() ? QDate(1800, 1, 1) : from.ToQDate(), last.IsEmpty() ? QDate(9999, 12, 31) : last.ToQDate());
        calendar.SetOnGetBoldDays([this, from](int month) { return BoldDays(from, month); });
        if (IsNew() && !proposed.IsEmpty())
            field->SetDate(proposed);                   // or the nearest one that is allowed
        TypedField::Mark(field, field->IsDateEmpty() && !field->text().isEmpty());      // what the user gave stays, and Save refuses it
    };
    limit(DateStartDate, first, record.start);
    const DateTime start = DateOrEmpty(DateStartDate);
    const bool beginsPregnancy = reasons_->checkedId() == scPregnancy && record.cause != scPregnancy;       // an extension goes on after those days
    limit(DateEndDate, start, beginsPregnancy && !record.end.IsEmpty() ? start.AddDays(pregnancyDays) : record.end);
}

QList<int> TfrmSickLeaveLvEdit::BoldDays(DateTime from, int month) const
{
    QList<int> days;
    for (DateTime day = from; IsFormA() && !day.IsEmpty() && day <= DateOrEmpty(DateFirstDay).AddDays(formADays); day = day.AddDays(1))
        if (day.ToQDate().month() == month)
            days << day.ToQDate().day();
    return days;
}

// The final diagnosis follows letter by letter, until the user writes one of his own.
void TfrmSickLeaveLvEdit::CopyDiagnosis()
{
    const auto of = [](const TFrameDiagnosis *frame) { return std::pair(frame->EditDiagnosisCode->text(), frame->ComboDiagnosis->currentText()); };
    const std::pair<QString, QString> final = of(FrameDiagnosis2), first = of(FrameDiagnosis1), none;
    if (!IsIdle() || (final == none ? first.second.isEmpty() : final != copiedDiagnosis_))
        return;
    copiedDiagnosis_ = first;
    FrameDiagnosis2->ComboDiagnosis->setEditText(first.second);
    FrameDiagnosis2->EditDiagnosisCode->setText(copiedDiagnosis_.first);
}

void TfrmSickLeaveLvEdit::SearchChild()
{
    TFormGetRelative dialog(this, Ask(&ISickLeaveLv::GetRelatives, GetParty()->GetPatient().patientID));
    if (dialog.ShowModal() != mrOk)
        return;
    if (const TZVTreeListRow *const child = dialog.lvRelative->GetFocusedRow()) {
        ui::SetFieldValue(cxTextChildName, child->GetText(0));
        ui::SetFieldValue(cxMaskChildNumber, child->GetText(2));
    }
}

std::optional<QList<int>> TfrmSickLeaveLvEdit::SelectEmployers()
{
    Recordset employers = Ask(&ISickLeaveLv::GetEmployers, GetParty()->GetPatient().patientID);
    employers.SetOnFilterRecord(IsCurrentEmployment);
    employers.SetFiltered(true);
    employers.First();
    if (employers.IsEmpty())
        return std::nullopt;
    if (employers.RecordCount() == 1)
        return employers.Bool("MainEmployer") ? QList{employers.Int("EmployerID")} : QList<int>();
    TFormSickLeaveGetEmployer dialog(this, employers);
    const SecondClickGuard::Unasked unasked;
    return dialog.ShowModal() == mrOk ? dialog.Ticked() : QList<int>();
}

bool TfrmSickLeaveLvEdit::Validate(bool lacksEmployer)
{
    const auto goesOn = [](const QString &question) { return MessageDlgHelp(question, mtInformation, mbYes | mbNo, {}, mbNo) == mrYes; };
    if (settings_.warnNoDiagnosis && FrameDiagnosis2->EditDiagnosisCode->text().trimmed().isEmpty() && !goesOn(tr("Diagnosis not stated. Save anyway?")))
        return false;
    if (settings_.warnNoEmployer && lacksEmployer && !IsExtension() && !goesOn(tr("Employer not selected. Save anyway?")))
        return false;
    const int cause = reasons_->checkedId();
    const DateTime start = DateOrEmpty(DateStartDate), end = DateOrEmpty(DateEndDate);
    if (start.IsEmpty() || (end.IsEmpty() ? cause != scDelivery : end < start || end < DateOrEmpty(DateFirstDay)))
        return ui::Refuse(start.IsEmpty() ? DateStartDate : DateEndDate, tr("Warning: Wrong date period."), mtWarning);
    if (reize_->checkedId() == continuation && (cxMaskRegNumber->text().isEmpty() || cxComboContinueLapa->currentIndex() < 0)) {
        EnableContinuation(true);           // an extension has them locked, and could never be saved
        return ui::Refuse(cxMaskRegNumber, tr("Continuation requires SequenceID and Lapa."), mtWarning);
    }
    if (IsFormA() && cause >= scFirstOfFormB)
        return ui::Refuse(reasons_->button(scOther), tr("Wrong reason of disability for Lapa A - %1").arg(TZVSickLeaveLvData::CauseText(cause)), mtWarning);
    if (IsFormA() && end > start.AddDays(formADays))
        return ui::Refuse(DateEndDate, tr("Warning: Length of sickleave period exceeds %1 days").arg(formADays), mtWarning);
    if (const int room = rows.Fields().at(rows.Field(u"ForwardTo")).size; !IsFormA() && ui::FieldText(cxMemoForward).size() > room)
        return ui::Refuse(cxMemoForward, tr("The referral has room for %1 characters.").arg(room), mtWarning);
    return true;
}

bool TfrmSickLeaveLvEdit::Save()
{
    TypedField::Settle(this);
    if (!TypedField::Check(this))
        return false;
    const std::optional<QList<int>> employers = IsNew() && !record.extension && IsFormA() ? SelectEmployers() : QList<int>();
    const QList<int> chosen = employers.value_or(QList<int>());
    if (IsNew() && !record.extension)
        record.employerID = chosen.isEmpty() ? std::nullopt : std::optional(chosen.first());
    try {
        return (IsAsStored() || Validate(employers && chosen.isEmpty())) && (chosen.size() > 1 ? SaveForEach(chosen) : RecordEdit::Save());
    } catch (const NumberWithheld &) {
        return false;
    }
}

// The form can show only one of them, and what is corrected there would not hold for the others: once they are stored, the editor is done.
bool TfrmSickLeaveLvEdit::SaveForEach(const QList<int> &employers)
{
    TZVFrame::Save();
    StoreInputs();
    WriteHeads();
    const QList<DataRowID> sheets = Module().SaveSheets(rows, employers, {});
    DataSaved();
    Announce(sheets.first());
    QList<RecordRows> unprinted;
    guarded(this, [&] {
        for (const DataRowID id : outputs_->Prints() ? sheets : QList<DataRowID>())
            unprinted << Module().GetRow(id);
        while (!unprinted.isEmpty() && Module().PrintSickLeave(unprinted.first(), unprinted.first().Text("EmployerName"), true))
            unprinted.removeFirst();
    });
    QString names;
    for (const RecordRows &sheet : unprinted)
        names += '\n' + sheet.Text("EmployerName");
    if (!names.isEmpty())
        MessageDlgDefault(tr("The sheets for these employers are stored, but not printed:%1\n\nTo print one, open it with \"View\" in the list of sick leaves "
                             "and choose \"Print...\" in the menu \"File\".").arg(names), mtWarning, mbOK);
    CloseFrame();
    return true;
}

void TfrmSickLeaveLvEdit::StoreInputs()
{
    const bool continues = reize_->checkedId() == continuation, isFormB = !IsFormA();
    SickLeaveSheet sheet = record;
    sheet.formType = isFormB ? "B" : "A";
    sheet.workStatus = status_->checkedId();
    sheet.cause = reasons_->checkedId();
    sheet.firstDay = DateOrEmpty(DateFirstDay);
    sheet.start = DateOrEmpty(DateStartDate);
    sheet.end = DateOrEmpty(DateEndDate);
    sheet.extensionSeqID = continues ? cxMaskRegNumber->text() : QString();
    sheet.extensionType = continues ? cxComboContinueLapa->currentText() : QString();
    // Form A has neither, but the fields still hold what was typed while form B was chosen.
    sheet.forwardDate = isFormB ? DateOrEmpty(DateForwardDate) : EmptyDate;
    sheet.forwardTo = isFormB ? ui::FieldText(cxMemoForward) : QString();
    sheet.childName = isFormB ? cxTextChildName->text() : QString();
    sheet.childCodeNumber = isFormB ? cxMaskChildNumber->text() : QString();
    sheet.preliminaryCode = FrameDiagnosis1->EditDiagnosisCode->text();
    sheet.preliminaryDiagnose = FrameDiagnosis1->ComboDiagnosis->currentText();
    sheet.secondaryCode = FrameDiagnosis2->EditDiagnosisCode->text();
    sheet.secondaryDiagnose = FrameDiagnosis2->ComboDiagnosis->currentText();
    sheet.comment = NormalizeLineBreaks(ui::FieldText(cxMemoComment));
    ToRow(sheet, rows);
    rows.Post();
    RecordChanged();
}

DataRowID TfrmSickLeaveLvEdit::StoreRows()
{
    return Module().SaveSheets(rows, {}, dataRowID).first();
}

bool TfrmSickLeaveLvEdit::PrintStored()
{
    const RecordRows sheet = Module().GetRow(dataRowID);
    const bool namesEmployer = sheet.Text("FormType") == "A" || sheet.Int("Version") == 1;
    return Module().PrintSickLeave(sheet, namesEmployer ? sheet.Text("EmployerName") : QString(), true);
}

#include "moc_sickleavelv_edit.cpp"
