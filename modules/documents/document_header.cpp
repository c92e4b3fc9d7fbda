#include "modules/documents/document_header.h"
#include "controls/fields/termeditors.h"
#include "controls/lists/treelist.h"
#include "controls/pane.h"
#include "controls/style.h"
#include "core/base/dates.h"
#include "core/facade/document.h"
#include "core/session/ask.h"

namespace {
constexpr int valueColumn = 1;
constexpr std::pair<const char *, int> addressFields[] = {{"Name", 100}, {"Title", 50}, {"Name", 100}, {"Address1", 50}, {"Address2", 50},
                                                          {"ZipCode", 10}, {"City", 50}};        // and their sizes, by AddressRow

QComboBox *Choice(const char *name, const QList<std::pair<QString, QString>> &entries)
{
    auto *const list = ui::MakeField<QComboBox>(name);
    for (const auto &[code, caption] : entries)
        list->addItem(caption, code);
    return list;
}

void Choose(QComboBox *list, const QString &code, int otherwise)
{
    const int index = list->findData(code.trimmed());
    list->setCurrentIndex(index < 0 ? otherwise : index);
}
}

TDocHeader::TDocHeader(QWidget *owner)
    : TDocFrame(owner), edtDocName(ui::MakeField<QLineEdit>("edtDocName")), cbDocHeadID(ui::MakeField<QComboBox>("cbDocHeadID", {}, ui::Wide::LongChoice)),
      cmbType(Choice("cmbType", {{"", " "}, {"C", tr("Confirmation")}, {"P", tr("Preliminary answer")}, {"F", tr("Final Answer")}})),
      cbxOut(ui::MakeField<QCheckBox>("cbxOut", tr("O&utgoing"))), cbxIn(ui::MakeField<QCheckBox>("cbxIn", tr("&Incoming"))), Watch(new TDocWatch),
      cxTAddr(new TZVTreeList), PageControl1(new QTabWidget)
{
    using namespace ui;
    Active = true;
    ReportName = "Document_Head";
    const auto tick = [](const char *name, const QString &caption) { return MakeField<QCheckBox>(name, caption); };
    const auto memo = [](const char *name) {
        auto *const field = MakeField<QPlainTextEdit>(name);
        field->setFixedHeight(3 * field->fontMetrics().lineSpacing() + 14);
        return field;
    };
    cmbVPrio = Choice("cmbVPrio", {{"L", tr("Low")}, {"N", tr("Normal")}, {"H", tr("High")}});
    cmbValidation = Choice("cmbValidation", {{"U", " "}, {"A", tr("Accepted")}, {"N", tr("Not accepted")}});
    cmbVPrio->setCurrentIndex(1);
    PageControl1->setObjectName("PageControl1");
    PageControl1->addTab(pane(column(row(CaptionedField(cmbValidation, tr("Evaluation:")), CaptionedField(cmbVPrio, tr("Priority:"))),
                                     line(tr("Text:"), memVComment = memo("memVComment")),
                                     line(tr("Confirmed:"), cbxIsConfirmed = tick("cbxIsConfirmed", {})),
                                     line(tr("Answered:"), cbxIsAnswered = tick("cbxIsAnswered", {})), stretch())), tr("Status"));
    PageControl1->addTab(pane(column(Watch)), tr("Tracking"));
    PageControl1->addTab(pane(column(group(tr("To Be:"), cbxTBValidate = tick("cbxTBValidate", tr("Evaluated")), cbxTBAnswer = tick("cbxTBAnswer", tr("Answered")),
                                           cbxTBConfirm = tick("cbxTBConfirm", tr("Confirmed"))), stretch())), tr("Settings"));

    cxTAddr->setObjectName("cxTAddr");
    cxTAddr->AddColumn({}, 110);
    cxTAddr->AddColumn({}, 200).SetAutoWidth(true).SetInput(CellInput::OfLength(100));
    cxTAddr->SetOptions(tgoKeepOpen);
    cxTAddr->SubTreeList->setHeaderHidden(true);
    cxTAddr->AddRow(0, true, tr("Person"))->AddChild(tr("Title"));
    TZVTreeListRow *const name = cxTAddr->AddRow(0, true, tr("Name"));
    for (const QString &caption : {tr("Address 1"), tr("Address 2"), tr("Zipcode"), tr("City")})
        name->AddChild(caption);
    cxTAddr->ExpandRows();
    cxTAddr->setSizePolicy(QSizePolicy::Expanding, QSizePolicy::Fixed);
    cxTAddr->setFixedHeight(7 * 20 + 8);
    // What comes from the address book is not typed over, and a message can only go to a person who stands there.
    cxTAddr->OnCanEdit = [this](const TZVTreeListRow *row, int, CellInput &input) {
        input = CellInput::OfLength(addressFields[row->GetIndex()].second);
        return Editor().GetAddressID().value < 1 || (row->GetIndex() <= arTitle && Editor().GetPersonID() < 1 && !Editor().IsSendChecked());
    };

    auto *const btnAddress1 = button("btnAddress1", tr("&Address...")), *const btnRemAddr1 = button("btnRemAddr1", tr("De&lete address"));
    lblSentstatus = MakeField<QLabel>("lblSentstatus");
    lblSentstatus->hide();
    SetFieldSize(edtDocName, 50);
    setLayout(column(lblSentstatus, line(tr("&Name:"), edtDocName), line(tr("&Headline:"), cbDocHeadID), line(tr("C&omment:"), memComment = memo("memComment")),
                     line(tr("Type"), cmbType, cbxOut, cbxIn), line(tr("Address:"), cxTAddr), row(btnAddress1, btnRemAddr1), PageControl1, stretch()));
    for (QLabel *const caption : findChildren<QLabel *>())
        if (caption->text() == tr("Address:"))
            lblAddress = caption;
    setFocusProxy(edtDocName);

    for (QWidget *const field : std::initializer_list<QWidget *>{edtDocName, cbDocHeadID, memComment, cmbType, cmbVPrio, memVComment, cmbValidation,
                                                                 cbxIsConfirmed, cbxIsAnswered, cbxTBValidate, cbxTBAnswer, cbxTBConfirm})
        changes_.Watch(field);
    on(&changes_, &Changes::Changed, this, [this] { DoModifiedChange(); });
    on(Watch, &TDocWatch::Changed, this, [this] { DoModifiedChange(); });
    on(cxTAddr, &TZVTreeList::Modified, this, [this] { DoModifiedChange(); });
    on(cxTAddr, &TZVTreeList::CellEdited, this, [this] { DoAddressEdited(); });
    on(edtDocName, &QLineEdit::textChanged, this, [this](const QString &text) { DoTitleChange(text); });
    on(cmbType, &QComboBox::currentIndexChanged, this, [this](int index) {      // an answer has these from its question
        PageControl1->setVisible(index <= 0);
        cbDocHeadID->setVisible(index <= 0);
    });
    for (QCheckBox *const box : {cbxOut, cbxIn})
        on(box, &QCheckBox::toggled, this, [this, box] { DirectionChanged(box); });
    on(btnAddress1, &QPushButton::clicked, this, [this] { OnAddressClick(); });
    on(btnRemAddr1, &QPushButton::clicked, this, &TDocHeader::DeleteAddress);
}

void TDocHeader::DirectionChanged(QCheckBox *box)
{
    if (box->isChecked())
        (box == cbxOut ? cbxIn : cbxOut)->setChecked(false);
    lblAddress->setText(AddressCaption(cbxIn->isChecked() ? "I" : cbxOut->isChecked() ? "O" : "N"));
    for (QWidget *const field : std::initializer_list<QWidget *>{cmbValidation, cmbVPrio, cbxTBValidate})
        field->setEnabled(!cbxOut->isChecked());        // it is the receiver who evaluates
    memComment->setPlaceholderText(cbxOut->isChecked() ? tr("The receiver reads this, if the document is sent as a message.") : QString());
    DoModifiedChange();
}

void TDocHeader::Show(const Document &document)
{
    ui::SetFieldValue(edtDocName, document.name);
    ui::SetFieldValue(memComment, document.comment);
    ui::SetFieldValue(memVComment, document.evaluationComment);
    cbxIn->setChecked(document.direction == "I");
    cbxOut->setChecked(document.direction == "O");
    Choose(cmbType, document.type, 0);
    Choose(cmbValidation, document.validated, 0);
    Choose(cmbVPrio, document.priority, cmbVPrio->currentIndex());
    for (const auto &[box, ticked] : {std::pair(cbxIsConfirmed, document.confirmed), {cbxIsAnswered, document.answered},
                                      {cbxTBValidate, document.toBeValidated},
                                      {cbxTBAnswer, document.toBeAnswered}, {cbxTBConfirm, document.toBeConfirmed}})
        box->setChecked(ticked);
}

void TDocHeader::Read(Document &document) const
{
    document.name = edtDocName->text();
    document.heading = TermID(cbDocHeadID->currentData().toInt());
    document.comment = ui::FieldText(memComment);
    document.direction = cbxIn->isChecked() ? "I" : cbxOut->isChecked() ? "O" : "N";
    document.type = cmbType->currentData().toString();
    // A stored document without these codes shows the usual ones; that is no change of it.
    if (!document.id || !document.validated.isEmpty() || cmbValidation->currentData() != "U")
        document.validated = cmbValidation->currentData().toString();
    if (!document.id || !document.priority.isEmpty() || cmbVPrio->currentData() != "N")
        document.priority = cmbVPrio->currentData().toString();
    document.evaluationComment = ui::FieldText(memVComment);
    document.confirmed = cbxIsConfirmed->isChecked();
    document.answered = cbxIsAnswered->isChecked();
    document.toBeValidated = cbxTBValidate->isChecked();
    document.toBeAnswered = cbxTBAnswer->isChecked();
    document.toBeConfirmed = cbxTBConfirm->isChecked();
}

void TDocHeader::ShowSentStatus(const Sent &sent)
{
    QPalette colours = palette();
    if (sent.state == Sent::thisVersion && sent.hasLeft)
        colours.setColor(lblSentstatus->foregroundRole(), Look().warning);
    lblSentstatus->setPalette(colours);
    lblSentstatus->setText(StatusText(sent));
    lblSentstatus->setVisible(sent.state >= Sent::formerVersion);
}

QString TDocHeader::StatusText(const Sent &sent)
{
    return StateText(sent, tr("This document has been sent.")) + ' ' + DateTimeToShortString(sent.time);
}

QString TDocHeader::EvaluationLines(const QString &validated, const QString &priority) const
{
    if (validated.isEmpty())
        return {};
    const QString verdict = tr("Evaluation:") + ' ' + EvaluationText(validated) + "\r\n";
    return priority.isEmpty() ? verdict : verdict + tr("Priority:") + ' ' + cmbVPrio->itemText(priority == "L" ? 0 : priority == "H" ? 2 : 1) + "\r\n";
}

QString TDocHeader::AddressText(AddressRow row) const
{
    return row <= arTitle && LeavesOutPerson() ? QString() : cxTAddr->GetRow(row)->GetText(valueColumn);
}

void TDocHeader::SetAddressValue(AddressRow row, const QString &text)
{
    cxTAddr->GetRow(row)->GetCell(valueColumn)->SetText(text);
}

void TDocHeader::FillAddressTree(const Recordset &address, const Recordset &person)
{
    for (int row = arPerson; row <= arCity; ++row) {
        const Recordset &source = row <= arTitle ? person : address;
        if (row <= arTitle || !source.IsEmpty())
            SetAddressValue(AddressRow(row), source.IsEmpty() ? QString() : source.Text(addressFields[row].first));
    }
}

void TDocHeader::WriteAddress(Recordset &address, Recordset &person) const
{
    const auto write = [this](Recordset &target, const char *key, int id, AddressRow first, AddressRow last) {
        bool isNamed = id > 0;
        for (int row = first; row <= last; ++row)
            isNamed |= !AddressText(AddressRow(row)).isEmpty();
        if (!isNamed)
            return DeleteAllRecords(target);
        target.IsEmpty() ? target.Append() : target.Edit();
        SetFieldAsVariant(target, key, id, id < 1);
        for (int row = first; row <= last; ++row)
            target.Set(addressFields[row].first, AddressText(AddressRow(row)));
        target.Post();
    };
    write(person, "PersonID", Editor().GetPersonID(), arPerson, arTitle);
    write(address, "AddressID", Editor().GetAddressID().value, arName, arCity);
}

void TDocHeader::AddressChanged(AddressID address, const Recordset &addressRow, const Recordset &personRow)
{
    takesDocuments_ = false;
    if (address.value < 1)
        return;
    for (Recordset types = Ask(&IDocument::GetMessageTypes, address); !types.Eof(); types.Next())
        takesDocuments_ |= types.Text("MsgType") == "ZRKDocument" && types.Bool("Active");
    FillAddressTree(addressRow, personRow);
}

void TDocHeader::DeleteAddress()
{
    CommitOpenCells(this);
    Editor().SetAddressID(AddressID(-1));
    if (Editor().GetAddressID().value > 0)              // an attachment needs this recipient
        return;
    Editor().SetPersonID(-1);
    for (int row = arPerson; row <= arCity; ++row)
        SetAddressValue(AddressRow(row), {});
    cxTAddr->setFocus();
    DoModifiedChange();
}

bool TDocHeader::CanSend() const
{
    return cbxOut->isChecked() && Editor().GetAddressID().value > 0 && (takesDocuments_ || !Active);
}

// A person who was typed is not in the message, so the record does not name him either.
bool TDocHeader::LeavesOutPerson() const
{
    return Editor().IsSendChecked() && Editor().GetAddressID().value > 0 && Editor().GetPersonID() < 1;
}

// He stays in sight: the tick may only have been tried.
void TDocHeader::SendCheckChanged(bool)
{
    if (LeavesOutPerson())
        CommitOpenCells(this);
    for (const AddressRow row : {arPerson, arTitle})
        cxTAddr->GetRow(row)->GetCell(valueColumn)->GetFont().strikeOut = LeavesOutPerson();
    DoAddressEdited();
}

#include "moc_document_header.cpp"
