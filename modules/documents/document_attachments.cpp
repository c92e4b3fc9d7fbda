#include "controls/fields/monthcalendar.h"
#include "controls/fields/termeditors.h"
#include "controls/fields/typedfield.h"
#include "controls/lists/treelist.h"
#include "core/base/blobstream.h"
#include "core/base/clinicforms.h"
#include "core/session/systemsetting.h"
#include "frames/addresses/addressformlist.h"
#include "modules/documents/document_edit.h"

namespace {
constexpr int longestName = 50;

// The clinic's limits for the file of an image, in bytes; 0 is none.
struct TSystemSettingDocument {
    static qint64 Value(const QString &name, qint64 usual)
    {
        bool isNumber = false;
        const qint64 bytes = SystemSettingValue("Document", name).toLongLong(&isNumber);
        return isNumber ? bytes : usual;
    }
    const qint64 maxSize = Value("SizeMaxLimit", 0), recommendedSize = Value("SizeWarningThreshold", 3 * 1024 * 1024);
};

QString Patterns(const QStringList &extensions)
{
    QStringList patterns;
    for (const QString &extension : extensions)
        patterns << "*." + extension << "*." + extension.toUpper();
    return " (" + patterns.join(' ') + ')';
}

const QStringList imageExtensions{"jpg", "jpeg", "jpe", "gif", "tif", "tiff", "bmp"};
}

TAttaCh::TAttaCh(QWidget *owner, TAttachmentKinds allowed, bool hasAttachments) : TZVStoredPosForm(owner, "AttaCh"), cxTLAtt(new TZVTreeList)
{
    setWindowTitle(tr("Select type of attachment"));
    helpContext = HelpContext(8007);
    cxTLAtt->setObjectName("cxTLAtt");
    cxTLAtt->AddColumn({}, 200).SetAutoWidth(true);
    cxTLAtt->SubTreeList->setHeaderHidden(true);
    cxTLAtt->SubTreeList->SetIncSearch(0);
    const auto offer = [&](TAttachmentKind kind, const QString &name) {
        TZVTreeListRow *const row = allowed & kind ? cxTLAtt->AddRow(0, true, name) : nullptr;
        if (row)
            row->SetTag(kind);
        return row;
    };
    if (TZVTreeListRow *const forms = offer(akForm, tr("Forms")))
        for (Recordset form = Ask(&IDocument::GetDocForms); !form.Eof(); form.Next())
            if (form.Bool("Active"))
                forms->AddChild(form.Text("FormName"))->SetTag(form.Int("DocFormID"));
    offer(akImageFile, tr("Images, from file"));
    offer(akScanDocument, tr("Scanning, document"));
    offer(akScanUserInterface, tr("Scanning, Userinterface"));
    offer(akText, tr("Text"));
    offer(akPdfFile, tr("PDF, from file"));
    offer(akMultipleFiles, tr("Multiple, from files"));
    // A structured attachment decides the kind of message, so it is the first one.
    for (const auto &[kind, extension] : structuredExtensions)
        if (const StructuredKind *const known = TZVDocumentData::FindStructuredKind(extension); known && !hasAttachments)
            offer(kind, known->name);
    cxTLAtt->ExpandRows();
    setLayout(ui::column(cxTLAtt, ButtonRow()));
    resize(340, 380);
    const auto update = [this] { OKButton()->setEnabled(cxTLAtt->GetFocusedRow() && (GetKind() != akForm || GetFormID())); };
    on(cxTLAtt->SubTreeList, &TZVCustomcxTreeList::FocusedNodeChanged, this, update);
    on(cxTLAtt->SubTreeList, &TZVCustomcxTreeList::RowDblClick, OKButton(), &QPushButton::click);
    cxTLAtt->SetSelectedRow(0);
    update();
}

TAttachmentKind TAttaCh::GetKind() const
{
    return GetFormID() ? akForm : TAttachmentKind(cxTLAtt->GetFocusedRow()->GetTag());
}

int TAttaCh::GetFormID() const
{
    const TZVTreeListRow *const row = cxTLAtt->GetFocusedRow();
    return row->GetParent() ? row->GetTag() : 0;
}

TAttachmentKinds TfrmDocumentEdit::AllowedKinds() const
{
    for (auto node = nodes_.rbegin(); node != nodes_.rend(); ++node)
        if (node->frame->Active)
            return node->frame->GetAllowedAttachmentKinds();
    return akAll;
}

void TfrmDocumentEdit::NewAttachment()
{
    TAttaCh dialog(this, AllowedKinds(), nodes_.size() > 1);
    if (dialog.ShowModal() != mrOk)
        return;
    const auto show = qScopeGuard([this] {          // also the files before one that could not be read
        guarded(this, [this] {
            FocusNode(int(nodes_.size()) - 1);
            ApplySendRule();
        });
    });
    cxTLDoc->setFocus();
    AddAttachment(dialog.GetKind(), dialog.GetFormID());
}

void TfrmDocumentEdit::AddAttachment(TAttachmentKind kind, int form)
{
    switch (kind) {
    case akForm:
        if (AddForm(form))
            ContentChanged();
        break;
    case akImageFile: case akScanDocument: case akScanUserInterface: {
        TZVDocImage *const image = AddImage(kind == akImageFile ? imFilePicture : kind == akScanDocument ? imScanDocument : imTwainPicture, NextName());
        ContentChanged();
        FocusNode(int(nodes_.size()) - 1);
        if (kind == akImageFile)        // a scan waits for the paper and the resolution
            image->Image->AcquireImage();
        break;
    }
    case akText:
        AddNode(new TZVDocText(this), NextName(), "T");
        break;
    case akPdfFile:
        AddNode(new TZVDocFile(this, GetParty()), NextName(), "O");
        break;
    case akMultipleFiles:
        AddFiles(QFileDialog::getOpenFileNames(this, {}, settings_.multiFileDir, QStringList{
            tr("All") + Patterns(QStringList{"txt", "pdf"} + imageExtensions), tr("TEXT File") + Patterns({"txt"}), tr("PDF File") + Patterns({"pdf"}),
            tr("JPEG File") + Patterns({"jpg", "jpeg", "jpe"}), tr("TIF File") + Patterns({"tif", "tiff"}), tr("GIF File") + Patterns({"gif"}),
            tr("Bitmaps") + Patterns({"bmp"})}.join(";;")));
        break;
    default:
        for (const auto &[structured, extension] : structuredExtensions)
            if (structured == kind && AddStructured(extension))
                ++attachmentCount_;
    }
}

void TfrmDocumentEdit::AddFiles(const QStringList &fileNames)
{
    QStringList leftOut;
    for (const QString &fileName : fileNames) {
        const QFileInfo about(fileName);
        const QString extension = about.suffix().toLower(), name = about.completeBaseName().left(longestName);
        settings_.multiFileDir = about.absolutePath();
        if (about.size())
            ContentChanged();
        if (!about.size() || (extension != "txt" && extension != "pdf" && !imageExtensions.contains(extension))) {
            leftOut << about.fileName();
            continue;
        }
        TZVADOBlobStream content;
        content.LoadFromFile(fileName);
        TDocFrame *const frame = extension == "txt" ? AddNode(new TZVDocText(this), name, "T")
                               : extension == "pdf" ? AddNode(new TZVDocFile(this, GetParty()), name, "O") : AddImage(imFilePicture, name);
        ++attachmentCount_;
        frame->LoadFromStream(content.data());
        frame->SetModified();
    }
    if (!leftOut.isEmpty())
        MessageDlgDefault(tr("These files were not attached, because they are empty or of another kind than %1:").arg((QStringList{"txt", "pdf"} + imageExtensions).join(", "))
                              + "\r\n" + leftOut.join("\r\n"), mtWarning, mbOK);
}

QString TfrmDocumentEdit::NextName()
{
    return tr("Attachment") + ' ' + QString::number(std::max(1, ++attachmentCount_));
}

TDocFrame *TfrmDocumentEdit::AddNode(TDocFrame *frame, const QString &name, const QString &type, int id)
{
    const Busy busy(this);
    nodes_.push_back({std::unique_ptr<TDocFrame>(frame), name, type, id});
    nodes_.size() == 1 ? cxTLDoc->AddRow(0, true, name) : cxTLDoc->GetRow(0)->AddChild(name);
    cxTLDoc->ExpandRows();
    scrWorkSpace->Add(frame);
    frame->DocumentInfo = info_;
    frame->OnModifiedChange = [this] { ContentChanged(); };
    frame->OnCanSendChanged = [this] { ApplySendRule(); };
    frame->OnAddressEdited = [this] { ShowRecipient(); };
    frame->OnTitleChange = [this, frame](const QString &title) {
        for (size_t place = 0; place < nodes_.size(); ++place)
            if (nodes_[place].frame.get() == frame)
                Rename(int(place), title);
    };
    return frame;
}

TZVDocImage *TfrmDocumentEdit::AddImage(TZVImageMode mode, const QString &name, int id)
{
    const TSystemSettingDocument limits;
    auto *const image = new TZVDocImage(this, mode, settings_.Ink());
    image->Image->MaxSize = limits.maxSize;
    image->Image->RecommendedSize = limits.recommendedSize;
    AddNode(image, name, "I", id);
    on(image->Image, &TZVImgFrame::SizeChanged, this, [this, image] {
        if (image->isVisible())
            memImageProps->setText(image->Image->GetImageInfoText());
    });
    return image;
}

TDocFrame *TfrmDocumentEdit::AddForm(int form, const QString &name, const QString &values, int id)
{
    auto frame = std::make_unique<TFormInput>(this, GetParty());
    frame->DocumentInfo = info_;
    if (!frame->LoadForm(form, values)) {
        MessageDlgDefault(tr("Error when creating form"), mtError, mbOK);
        return nullptr;
    }
    attachmentCount_ += !id;
    const QString shown = id ? name : frame->FormName;
    return AddNode(frame.release(), shown, "F", id);
}

TDocFrame *TfrmDocumentEdit::AddStructured(const QString &extension, const QString &name, int id)
{
    const StructuredKind *const kind = TZVDocumentData::FindStructuredKind(extension);
    if (!kind || !kind->editor)
        return nullptr;
    TDocFrame *const frame = AddNode(kind->editor(this, GetParty()), id ? name : kind->name, "E", id);
    frame->Active = true;
    Header()->Active = false;
    return frame;
}

int TfrmDocumentEdit::Focused() const
{
    const TZVTreeListRow *const row = cxTLDoc->GetFocusedRow();
    return row ? row->GetIndex() : 0;
}

void TfrmDocumentEdit::FocusNode(int place)
{
    {
        const Busy busy(this);
        cxTLDoc->SetSelectedRow(place);
    }
    ShowNode();
}

void TfrmDocumentEdit::ShowNode()
{
    if (nodes_.empty())
        return;
    const Node &node = nodes_[Focused()];
    const auto *const image = qobject_cast<TZVDocImage *>(node.frame.get());
    ui::SetFieldValue(edtAttaName, node.name);
    edtAttaName->setEnabled(!Focused() || !node.type.isEmpty());
    memImageProps->setText(image ? image->Image->GetImageInfoText() : QString());
    memImageProps->setVisible(image);
    CommitOpenCells(this);
    FillDocumentInfo();
    node.frame->UpdateContent();
    scrWorkSpace->Show(node.frame.get());
    for (const Node &other : nodes_)                    // from now on the focus stays in the tree
        other.frame->FirstShowDone |= isVisible() || &other != &node;
    UpdateButtons();
}

void TfrmDocumentEdit::Rename(int place, const QString &name)
{
    if (nodes_.empty() || nodes_[place].name == name)
        return;
    nodes_[place].name = name;
    nodes_[place].isRenamed = IsIdle();
    cxTLDoc->GetRow(place)->GetCell(0)->SetText(name);
    if (place == Focused())
        ui::SetFieldValue(edtAttaName, name);
    if (!place)
        ui::SetFieldValue(Header()->edtDocName, name);
    ContentChanged();
}

void TfrmDocumentEdit::EscapePressed(bool &handled)
{
    auto *const image = nodes_.empty() ? nullptr : qobject_cast<TZVDocImage *>(nodes_[Focused()].frame.get());
    handled = image && image->Image->CropSelectionActive();
    if (handled)
        image->Image->ClearCrop();
}

// The recipient

void TfrmDocumentEdit::ChooseAddress()
{
    CommitOpenCells(this);
    TZVAddressFormList dialog(this);
    if (const auto first = std::ranges::find_if(nodes_, [](const Node &node) { return node.frame->Active; }); first != nodes_.end())
        dialog.AddressFilter = first->frame->GetAllowedAddressIDs();
    if (dialog.ShowModal() == mrOk)
        ChangeAddress(dialog.ChosenAddressID, dialog.ChosenPersonID);
    ShowNode();
}

void TfrmDocumentEdit::ChangeAddress(AddressID address, int person)
{
    for (const Node &node : nodes_)
        if (node.frame->Active && !node.frame->CanChangeAddress(address))
            return;
    Recordset former = rows_.address.Clone(), typedPerson = rows_.person.Clone();
    Header()->WriteAddress(former, typedPerson);
    if (!former.IsEmpty())              // he is to be found there, not at the new one
        DeleteAllRecords(typedPerson);
    address_ = address;
    person_ = person;
    LoadRecipient(typedPerson);
    FillDocumentInfo();
    ContentChanged();
}

// From the address book, as it stands today. A person who was typed stays unless one of the book is chosen.
void TfrmDocumentEdit::LoadRecipient(const Recordset &typedPerson)
{
    const Recordset address = Ask(&IDocument::GetAddress, address_), person = Ask(&IDocument::GetAddressPerson, person_);
    if (address.IsEmpty())
        address_ = AddressID(-1);
    if (person.IsEmpty() || address.IsEmpty())
        person_ = -1;
    for (const Node &node : nodes_)
        node.frame->AddressChanged(address_, address, person_ > 0 ? person : typedPerson);
}

QStringList TfrmDocumentEdit::Recipient() const
{
    QStringList all{QString::number(address_.value), QString::number(person_)};
    for (int row = TDocHeader::arPerson; row <= TDocHeader::arCity; ++row)
        all << Header()->AddressText(TDocHeader::AddressRow(row));
    return all;
}

void TfrmDocumentEdit::ShowRecipient()
{
    const TDocHeader &header = *Header();
    const bool out = header.cbxOut->isChecked(), in = header.cbxIn->isChecked();
    QStringList names{header.AddressText(TDocHeader::arPerson), header.AddressText(TDocHeader::arName)};
    names.removeAll(QString());
    QStringList lines = names + QStringList{header.AddressText(TDocHeader::arAddress1), header.AddressText(TDocHeader::arCity)};       // two clinics can have one name
    lines.removeAll(QString());
    lblRecipient->setText(names.isEmpty() ? QString() : AddressCaption(out ? "O" : in ? "I" : "N") + '\n' + lines.join('\n'));
    const QString recipient = names.isEmpty() ? QString() : (out ? tr("to") : in ? tr("from") : tr("address")) + ' ' + names.last();
    const QString caption = IsNew() ? tr("New document") : tr("Edit document");
    setWindowTitle(recipient.isEmpty() ? caption : caption + " - " + header.edtDocName->text() + ' ' + recipient);
    for (const Node &node : nodes_)
        node.frame->SetAddressText(recipient);
}

// Printing

void TfrmDocumentEdit::FillDocumentInfo()
{
    using H = TDocHeader;
    const H &header = *Header();
    const TDocWatch &watch = *header.Watch;
    QString tracking;
    if (watch.cbxWatch->isChecked())
        tracking = (watch.cbWatch->currentText() + ' ' + tr("from") + ' ' + DateOnPaper(false, watch.dtpFrom->GetDate())
                    + (watch.dtpReadyBef->IsDateEmpty() ? QString() : ' ' + tr("due") + ' ' + DateOnPaper(false, watch.dtpReadyBef->GetDate()))
                    + "\r\n" + ui::FieldText(watch.memWComm)).trimmed();
    QStringList attachments;
    for (const Node &node : nodes_)
        if (!node.type.isEmpty())
            attachments << node.name;
    Recordset row = DocumentRow();
    const auto document = FromRow<Document>(row);
    const std::pair<const char *, QVariant> values[] = {
        {"Dir", AddressCaption(document.direction)},
        {"DocName", document.Title()}, {"DocRub", header.cbDocHeadID->currentText()}, {"comm", document.comment}, {"DocWatch", tracking},
        {"PName", header.AddressText(H::arPerson)}, {"PTitle", header.AddressText(H::arTitle)}, {"AddressId", std::max(0, address_.value)},
        {"AddrName", header.AddressText(H::arName)}, {"Address1", header.AddressText(H::arAddress1)}, {"Address2", header.AddressText(H::arAddress2)},
        {"ZipCode", header.AddressText(H::arZipCode)}, {"City", header.AddressText(H::arCity)}, {"Evaluated", EvaluationText(document.validated)},
        {"EvalPrio", PriorityText(document.priority)}, {"EvalComment", document.evaluationComment}, {"Confirmed", document.confirmed},
        {"Answered", document.answered}, {"ToBeEvaluated", document.toBeValidated}, {"ToBeConfirmed", document.toBeConfirmed},
        {"ToBeAnswered", document.toBeAnswered}, {"Printing", false}, {"Attachments", attachments.join('\n')},
        {"UnitID", row.Value("UnitID")}};
    for (const auto &[name, value] : values)
        info_.Set(name, value);
    info_.Post();
    if (!IsSigning())
        row.Clear("SignedBy");
    row.Set("SignedDate", IsSigning() ? Now() : EmptyDate);
    row.Post();
    TZVReportManager(GetParty()).FillJournalFields(info_, row);
    for (const Node &node : nodes_)
        if (auto *const text = qobject_cast<TZVDocText *>(node.frame.get()))
            text->SetTextName(node.name);
        else if (auto *const image = qobject_cast<TZVDocImage *>(node.frame.get())) {
            const QSignalBlocker quiet(image->Image->edtAttaName);
            image->Image->edtAttaName->setText(node.name);
        }
}

void TfrmDocumentEdit::Print()
{
    if (nodes_.empty())
        return;
    TypedField::Require(this);
    CommitOpenCells(this);
    FillDocumentInfo();
    PrintDocFrame(*nodes_[Focused()].frame, GetParty());
}

void TfrmDocumentEdit::EditFormsDesign()
{
    if (Header())
        FillDocumentInfo();
    TZVReportManager manager(GetParty());
    manager.AddXDataset("DocumentInfo", info_);
    manager.EditPrintouts();
}
