#include "modules/communication/sms/sms_edit.h"
#include "controls/addresscards.h"
#include "controls/secondclick.h"
#include "core/facade/address.h"
#include "core/facade/editpatient.h"
#include "core/facade/errors.h"
#include "core/session/ask.h"
#include "frames/addresses/addressformlist.h"
#include "frames/patientcards.h"

namespace {
constexpr int partLength = 70;
enum { NumberRole = Qt::UserRole, DescriptionRole };

void Tell(const QString &text)
{
    MessageDlgDefault(text, mtInformation, mbOK);
}

QStringList SplitPhoneNumbers(const QString &text)
{
    QStringList numbers = text.split(';');
    if (numbers.last().isEmpty())
        numbers.removeLast();
    return numbers;
}

QTextCursor Selection(const QPlainTextEdit *memo, qsizetype from, qsizetype to)
{
    QTextCursor cursor(memo->document());
    cursor.setPosition(int(from));
    cursor.setPosition(int(to), QTextCursor::KeepAnchor);
    return cursor;
}
}

TfrmSMSEdit::TfrmSMSEdit(QWidget *parent)
    : OfModule(parent, {tr("New SMS"), tr("Edit SMS"), tr("View SMS")}, smsCommand),
      CheckBoxPatient(ui::MakeField<QCheckBox>("CheckBoxPatient", tr("Regarding patient:"))),
      CheckBoxInclude(ui::MakeField<QCheckBox>("CheckBoxInclude", tr("Include patient info in SMS"))), PatientAddressCard(new TZVPatientAddressCard),
      BtnSearch(ui::button("BtnSearch", tr("Add..."))), BtnRemove(ui::button("BtnRemove", tr("Remove"))), receivers_(new QButtonGroup(this)),
      ComboBoxNumber(ui::MakeField<QComboBox>("ComboBoxNumber", {}, ui::Wide::Name)),
      EditPhoneNumber(ui::MakeField<QLineEdit>("EditPhoneNumber", {}, ui::Wide::Choice)),
      EditDescription(ui::MakeField<QLineEdit>("EditDescription", {}, ui::Wide::Name)), MemoMessage(ui::MakeField<QPlainTextEdit>("MemoMessage")),
      MemoComment(ui::MakeField<QPlainTextEdit>("MemoComment")), LabelNoOfChars(ui::MakeField<QLabel>("LabelNoOfChars", {}, ui::Wide::Number)),
      LabelNoOfSMS(ui::MakeField<QLabel>("LabelNoOfSMS", {}, ui::Wide::Number))
{
    using namespace ui;
    helpContext = 132002;
    InitPatientCard(PatientAddressCard);
    PatientAddressCard->setObjectName("PatientAddressCard");
    PatientAddressCard->SetHideEmptyItems(true);
    const auto radio = [this](SMSReceiver receiver, const char *name, const QString &caption) {
        auto *const button = MakeField<QRadioButton>(name, caption);
        receivers_->addButton(button, receiver);
        return button;
    };
    SetForm(page(group(tr("Patient"), row(CheckBoxPatient, BtnSearch, BtnRemove, CheckBoxInclude), PatientAddressCard),
                 group(tr("Send to"), row(radio(toPatient, "RdoPatient", tr("Patient")), radio(toRelative, "RdoRelative", tr("Relative")),
                                          radio(toAddressPerson, "RdoAdress", tr("Address/Person")), radio(toOther, "RdoOther", tr("Other"))),
                       row(line(tr("Choose:"), ComboBoxNumber), line(tr("Send to:"), EditPhoneNumber)), line(tr("Description for Other"), EditDescription)),
                 group(tr("Message"), MemoMessage, row(line(tr("Characters:"), LabelNoOfChars), line(tr("Number of SMS:"), LabelNoOfSMS))),
                 group(tr("Comments (will not be sent)"), MemoComment)));
    for (QPlainTextEdit *const memo : {MemoMessage, MemoComment})
        memo->setFixedHeight(4 * fontMetrics().lineSpacing());
    MemoMessage->setAccessibleName(tr("Message"));
    MemoComment->setAccessibleName(tr("Comments (will not be sent)"));
    MemoMessage->installEventFilter(this);
    MemoMessage->viewport()->installEventFilter(this);

    QAction *const draft = Tool("btnSave");
    draft->setObjectName("DraftButton");
    draft->setText(tr("Save as &draft"));
    AddTool("btnSave", tr("&Send"), "outbox", [this] {
        const QScopedValueRollback sending(sending_, true);
        SaveAndClose();
    }, ttSave, "DraftButton");

    on(CheckBoxPatient, &QCheckBox::clicked, this, [this] { PatientChanged(); });
    on(BtnSearch, &QPushButton::clicked, this, &TfrmSMSEdit::BtnSearchClick);
    on(BtnRemove, &QPushButton::clicked, this, [this] {
        PatientAddressCard->Clear();
        if (Receiver() == toOther)
            ShowReceiver(toOther);          // who was typed there may have to do with this patient only
        PatientChanged();
    });
    on(CheckBoxInclude, &QCheckBox::clicked, this, [this](bool isOn) { SetIncluded(isOn); });
    on(receivers_, &QButtonGroup::idToggled, this, [this](int receiver, bool isOn) {
        if (isOn)
            ChooseReceiver(SMSReceiver(receiver));
    });
    on(ComboBoxNumber, &QComboBox::currentIndexChanged, this, [this] { EditPhoneNumber->setText(ComboBoxNumber->currentData(NumberRole).toString()); });
    on(ComboBoxNumber, &QComboBox::activated, this, [this] { EditPhoneNumber->setText(ComboBoxNumber->currentData(NumberRole).toString()); });
    on(EditPhoneNumber, &QLineEdit::textChanged, this, [this] { InputChanged(); });
    on(MemoComment, &QPlainTextEdit::textChanged, this, [this] { InputChanged(); });
    on(MemoMessage, &QPlainTextEdit::textChanged, this, &TfrmSMSEdit::MessageChanged);
}

void TfrmSMSEdit::InitFrame()
{
    OfModule::InitFrame();
    if (rows.isEmpty())
        return;
    // Not while the frame is being filled: it may have something to say.
    if (!IsNew() || smsCopyCommand.IsFor(Command()))
        RestoreReceiver(FromRow<SMSRow>(rows.first()));
    else
        ChooseReceiver(RegardedPatient() ? toPatient : toOther);
    MessageChanged();
    (EditPhoneNumber->text().isEmpty() ? static_cast<QWidget *>(EditPhoneNumber) : MemoMessage)->setFocus();
}

// What is sent here may be about another patient than the one who is being written to.
bool TfrmSMSEdit::MatchesCommand(const TZVModuleParamCommand &command)
{
    return !command.GetParamText().contains("PasteLink") && OfModule::MatchesCommand(command);
}

Recordsets TfrmSMSEdit::NewRows()
{
    Recordset sms = Ask(&ISMS::NewSMS);
    sms.Append();
    if (smsCopyCommand.IsFor(Command()))
        CopyFieldValues(sms, Ask(&ISMS::GetSMS, smsCommand.KeyOf(Command()).Text()),
                        {"PhoneNumber", "SMS", "Description", "ReceiverType", "PatientID", "Comment", "IncludePatientInfo"});
    return {sms};
}

Recordsets TfrmSMSEdit::LoadRows()
{
    return {Ask(&ISMS::GetSMS, key.Text())};
}

void TfrmSMSEdit::ShowRows()
{
    const auto sms = FromRow<SMSRow>(rows.first());
    ui::SetFieldSize(EditPhoneNumber, rows.first(), "PhoneNumber");
    ui::SetFieldSize(EditDescription, rows.first(), "Description");
    ShowReceiver(toOther);
    ShowPatient(Module().IsMyWork() ? sms.patientID : Module().Patient());
    MemoMessage->setPlainText(sms.text);
    MemoMessage->moveCursor(QTextCursor::End);
    MemoComment->setPlainText(sms.comment);
    if (!sms.includesPatient)
        return;
    CheckBoxInclude->setChecked(true);
    // The patient may have had another name or number when it was written.
    line_ = sms.text.startsWith(PatientLine()) ? PatientLine() : sms.text.startsWith(tr("Regarding: ")) ? sms.text.left(sms.text.indexOf(". ") + 2) : QString();
}

void TfrmSMSEdit::PasteLinks(const TZVDataRowLinkList &links)
{
    if (Module().IsMyWork() && !links.isEmpty() && !RegardedPatient())
        ShowPatient(links.GetPatient());
}

// The patient

PatientID TfrmSMSEdit::RegardedPatient() const
{
    return CheckBoxPatient->isChecked() ? PatientAddressCard->GetPatientID() : PatientID(-1);
}

void TfrmSMSEdit::ShowPatient(PatientID patient)
{
    if (patient)
        FillPatientCard(PatientAddressCard, FrameData()->LoadPatient(patient));
    CheckBoxPatient->setChecked(bool(patient));
    PatientChanged();
}

void TfrmSMSEdit::PatientChanged()
{
    const bool hasPatient = bool(RegardedPatient());
    CheckBoxPatient->setEnabled(Module().IsMyWork());
    PatientAddressCard->setEnabled(CheckBoxPatient->isChecked());
    for (QPushButton *const button : {BtnSearch, BtnRemove})
        button->setEnabled(Module().IsMyWork() && CheckBoxPatient->isChecked());
    for (QAbstractButton *const button : QList<QAbstractButton *>{CheckBoxInclude, receivers_->button(toPatient), receivers_->button(toRelative)})
        button->setEnabled(hasPatient);
    if (hasPatient)
        return;
    SetIncluded(false);
    if (Receiver() == toPatient || Receiver() == toRelative)
        ChooseReceiver(toOther);
}

void TfrmSMSEdit::BtnSearchClick()
{
    const QList<PatientID> chosen = ChoosePatients();
    if (chosen.isEmpty())
        return;
    // Neither the former patient's name nor his number may go on to the new one, and what a colleague is to read does not go to the patient.
    const bool wasIncluded = CheckBoxInclude->isChecked(), isTyped = Receiver() == toOther;
    const bool isForAnother = !EditPhoneNumber->text().isEmpty() && (isTyped || Receiver() == toAddressPerson);
    SetIncluded(false);
    if (!isForAnother || (isTyped && PatientAddressCard->GetPatientID()))
        ShowReceiver(toOther);
    ShowPatient(chosen.first());
    SetIncluded(wasIncluded);
    if (!isForAnother)
        ChooseReceiver(toPatient);
}

// The receiver

void TfrmSMSEdit::ShowReceiver(SMSReceiver receiver)
{
    const QSignalBlocker quiet(receivers_);
    receivers_->button(receiver)->setChecked(true);
    ComboBoxNumber->clear();
    ComboBoxNumber->setEnabled(receiver != toOther);
    EditPhoneNumber->clear();
    EditDescription->clear();
    EditDescription->setEnabled(receiver == toOther);
}

void TfrmSMSEdit::AddNumbers(const QString &description, const QString &numbers)
{
    for (const QString &number : SplitPhoneNumbers(numbers)) {
        ComboBoxNumber->addItem(description + " : " + number, number);
        ComboBoxNumber->setItemData(ComboBoxNumber->count() - 1, description, DescriptionRole);
    }
}

// Answers the person's name.
QString TfrmSMSEdit::AddAddressPerson()
{
    TZVAddressFormList dialog(this);
    if (dialog.ShowModal() != mrOk)
        return {};
    if (dialog.ChosenPersonID <= 0) {
        Tell(tr("Please select a person at this address."));
        return {};
    }
    const Recordset person = Ask(&IAddress::GetPerson, dialog.ChosenPersonID);
    AddNumbers(person.Text("Name"), person.Text("MobilePhone"));
    if (!ComboBoxNumber->count())
        Tell(tr("There is no cellphone number registered for") + ' ' + person.Text("Name"));
    return person.Text("Name");
}

void TfrmSMSEdit::ChooseReceiver(SMSReceiver receiver)
{
    ShowReceiver(receiver);
    QString person;
    if (receiver == toPatient) {
        AddNumbers(tr("Patient"), PatientAddressCard->GetMobile().trimmed());
        if (!ComboBoxNumber->count())
            Tell(tr("There is no cellphone number registered for this patient."));
    } else if (receiver == toRelative) {
        for (Recordset relative = Ask(&IEditPatient::GetRelatives, RegardedPatient()); !relative.Eof(); relative.Next())
            AddNumbers(FrameData()->GetTerm(relative.Get<TermID>("RelativeTypeID")).termName + ", " + relative.Text("Name"),
                       relative.Text("MobilePhone").trimmed());
        ComboBoxNumber->setCurrentIndex(ComboBoxNumber->count() == 1 ? 0 : -1);         // what is for the father is not for the mother
        if (!ComboBoxNumber->count())
            Tell(tr("There are no relatives with registered cellphone numbers for this patient."));
    } else if (receiver == toAddressPerson) {
        person = AddAddressPerson();
    }
    if (!ComboBoxNumber->count()) {
        ShowReceiver(toOther);
        EditDescription->setText(person);
    }
    (EditPhoneNumber->text().isEmpty() && ComboBoxNumber->count() ? static_cast<QWidget *>(ComboBoxNumber) : EditPhoneNumber)->setFocus();
}

// In a draft a number that is not registered any more is not exchanged for one that is: the user chose it. But a copy goes to the number that the patient
// or his relative has today, if any: a stranger may have the former one.
void TfrmSMSEdit::RestoreReceiver(const SMSRow &sms)
{
    if (sms.receiver == toAddressPerson) {
        ShowReceiver(toAddressPerson);
        return AddNumbers(sms.description, sms.phoneNumber);
    }
    const bool isOfPatient = sms.receiver != toOther && RegardedPatient();
    ChooseReceiver(isOfPatient ? sms.receiver : toOther);
    const bool takesToday = IsNew() && isOfPatient;
    for (const bool isSameNumber : {true, false})
        for (int i = 0; i < ComboBoxNumber->count() && (isSameNumber || takesToday); ++i)
            if ((!isSameNumber || ComboBoxNumber->itemData(i, NumberRole) == sms.phoneNumber)
                && (sms.receiver == toPatient || ComboBoxNumber->itemData(i, DescriptionRole) == sms.description))
                return ComboBoxNumber->setCurrentIndex(i);
    ShowReceiver(toOther);
    EditPhoneNumber->setText(takesToday ? QString() : sms.phoneNumber);
    EditDescription->setText(sms.receiver == toRelative ? tr("Relative: ") + sms.description : sms.description);
}

// The text

QString TfrmSMSEdit::PatientLine() const
{
    return tr("Regarding: ") + PatientAddressCard->GetCodeNumber() + ' ' + PatientAddressCard->GetPatientName() + ". ";
}

// None when the user has typed over the line.
int TfrmSMSEdit::ProtectedLength() const
{
    return MemoMessage->toPlainText().startsWith(line_) ? int(line_.size()) : 0;
}

void TfrmSMSEdit::SetIncluded(bool on)
{
    const int length = ProtectedLength();
    const bool hadLine = !std::exchange(line_, {}).isEmpty();
    Selection(MemoMessage, 0, length).removeSelectedText();
    const qsizetype excess = MemoMessage->toPlainText().size() + PatientLine().size() - ISMS::longestText;
    CheckBoxInclude->setChecked(on && excess <= 0);
    if (CheckBoxInclude->isChecked()) {
        Selection(MemoMessage, 0, 0).insertText(PatientLine());
        line_ = PatientLine();
        MemoMessage->moveCursor(QTextCursor::End);
    } else if (on) {
        Tell(tr("There is not enough space to include patient info. You need to delete") + ' ' + QString::number(excess) + ' ' + tr("characters."));
    }
    if (hadLine || on)
        MemoMessage->document()->clearUndoRedoStacks();     // or Undo would bring back a patient whom the window does not show
}

bool TfrmSMSEdit::eventFilter(QObject *object, QEvent *event)
{
    const bool mayMove = event->type() == QEvent::KeyPress || event->type() == QEvent::KeyRelease || event->type() == QEvent::MouseButtonRelease;
    if (mayMove && MemoMessage->textCursor().position() < ProtectedLength())
        MemoMessage->moveCursor(QTextCursor::End);
    if (event->type() == QEvent::KeyPress && static_cast<QKeyEvent *>(event)->key() == Qt::Key_Backspace
        && MemoMessage->textCursor().position() <= ProtectedLength())
        return true;
    return OfModule::eventFilter(object, event);
}

void TfrmSMSEdit::MessageChanged()
{
    const QString text = MemoMessage->toPlainText();
    if (const qsizetype excess = text.size() - ISMS::longestText; excess > 0) {
        // What does not fit is the end of what was just put in, not of what stood there.
        const qsizetype end = MemoMessage->textCursor().position() >= excess ? MemoMessage->textCursor().position() : text.size();
        QTextCursor surplus = Selection(MemoMessage, end - excess - text[end - excess].isLowSurrogate(), end);
        surplus.joinPreviousEditBlock();
        surplus.removeSelectedText();
        surplus.endEditBlock();
        const SecondClickGuard::Unasked unasked;
        Tell(tr("The text has room for %1 characters. The end of what was just written is left out.").arg(ISMS::longestText));
    }
    const int length = int(MemoMessage->toPlainText().size());
    LabelNoOfChars->setNum(length);
    LabelNoOfSMS->setNum((length + partLength - 1) / partLength);
    InputChanged();
}

void TfrmSMSEdit::InputChanged()
{
    // A text is worth a question at closing, also while it has no number to go to.
    if (MemoMessage->document()->isEmpty() && MemoComment->document()->isEmpty())
        DataSaved();
    else
        DataChanged();
    UpdateButtons();
}

void TfrmSMSEdit::UpdateButtons()
{
    OfModule::UpdateButtons();
    if (EditPhoneNumber->text().trimmed().isEmpty() || MemoMessage->document()->isEmpty())
        for (const char *name : {"btnSave", "DraftButton"})
            Tool(name)->setEnabled(false);
}

void TfrmSMSEdit::WriteRows(Recordsets &copies)
{
    auto sms = FromRow<SMSRow>(copies.first());
    sms.phoneNumber = EditPhoneNumber->text();
    sms.text = MemoMessage->toPlainText();
    sms.patientID = RegardedPatient();
    sms.receiver = Receiver();
    sms.description = sms.receiver == toOther ? EditDescription->text() : ComboBoxNumber->currentData(DescriptionRole).toString();
    sms.comment = ui::FieldText(MemoComment);
    sms.includesPatient = CheckBoxInclude->isChecked();
    ToRow(sms, copies.first());
}

std::optional<RowKey> TfrmSMSEdit::StoreRows(const Recordsets &copies)
{
    try {
        Ask(&ISMS::SaveSMS, copies.first(), sending_ ? ISMS::Send : ISMS::Keep);
    } catch (const FacadeError &error) {
        if (error.Number() != erNoAddressForSMS)        // else it is kept
            throw;
        Tell(tr("Address for SMS-service not found"));
    }
    return RowKey();
}

void TfrmSMSEdit::Announce(bool isNew)
{
    if (isNew)
        PostDataRowNew();
    else
        Events().PostString({});
}

#include "moc_sms_edit.cpp"
