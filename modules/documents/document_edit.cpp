#include "modules/documents/document_edit.h"
#include "controls/fields/monthcalendar.h"
#include "controls/lists/treelist.h"
#include "controls/recordheader.h"
#include "core/facade/levels.h"
#include "formats/xml/documentdata.h"
#include "modules/documents/document_dialogs.h"
#include "modules/record/privacy.h"

namespace {
// By the InputType of a template.
const QMap<int, TAttachmentKind> firstAttachments{
    {2, akText}, {3, akPdfFile}, {4, akImageFile}, {5, akScanDocument}, {6, akScanUserInterface}, {7, akRadiologyOrder}, {8, akMultipleFiles},
    {9, akRadiologyResult}, {10, akGeneralReferral}, {11, akGeneralReferralAnswer}};

// The receiver of a letter, or the one to whom it was addressed there, when the address book has ended him.
QString WhoIsGone(const DocumentRows &rows)
{
    const auto address = rows.address.Get<AddressID>("AddressID");
    const int person = rows.person.Int("PersonID");
    if (address.value > 0 && !Ask(&IDocument::GetAddress, address).Bool("Active"))
        return rows.address.Text("Name");
    return person > 0 && !Ask(&IDocument::GetAddressPerson, person).Bool("Active") ? rows.person.Text("Name") : QString();
}

QMap<QString, QString> TemplateValues(const QString &text)
{
    QMap<QString, QString> values;
    if (!text.isEmpty())
        for (const auto item : GetDocumentData(LoadXMLText(text)).AsList())
            values[item.Name()] = item.Value();
    return values;
}
}

TfrmDocumentEdit::TfrmDocumentEdit(QWidget *parent)
    : OfModule(parent, tr("New document")), cxTLDoc(new TZVTreeList), scrWorkSpace(new DocWorkSpace), frmNotatInfo1(new TfrmNotatInfo),
      cbDraft(ui::MakeField<QCheckBox>("cbDraft", tr("D&raft"))), outputs_(new Outputs(*this, *frmNotatInfo1, tr("S&end"))),
      edtAttaName(ui::MakeField<QLineEdit>("edtAttaName"))
{
    using namespace ui;
    helpContext = 8002;
    SetCanPrint(true);
    SetPage(scrWorkSpace);
    AddTool(ttSign, [this] { Sign(); });
    AddTool("btnNewAtta", tr("&New attachment..."), "clip", [this] { NewAttachment(); });
    AddTool("btnNewTemplate", tr("New &template..."), "template", [this] { NewTemplate(); });
    AddTool("btnDelAtta", tr("&Delete"), "delete", [this] { Delete(); });
    AddTool("btnAddress", tr("&Address..."), "address", [this] { ChooseAddress(); });
    ToolBar()->addSeparator();
    for (QCheckBox *const box : {cbDraft, outputs_->cbSend})
        ui::AddTool(ToolBar(), box);
    outputs_->cbSend->setEnabled(false);
    frmNotatInfo1->setObjectName("frmNotatInfo1");
    layout()->addWidget(frmNotatInfo1);

    cxTLDoc->setObjectName("cxTLDoc");
    cxTLDoc->AddColumn({}, 120).SetAutoWidth(true);
    cxTLDoc->SetOptions(tgoKeepOpen);
    cxTLDoc->SubTreeList->setHeaderHidden(true);
    SetFieldSize(edtAttaName, 50);
    ShowSlidePanel(column(cxTLDoc, above(tr("Name:"), edtAttaName), memImageProps = MakeField<QLabel>("memImageProps"),
                          lblRecipient = MakeField<QLabel>("lblRecipient"), btnFormDesign = button("btnFormDesign", tr("Edit forms design"))));
    ZVSlidePanel->SetOpenWidth(240);

    frmNotatInfo1->SetOnChange([this] { ContentChanged(); });
    on(cxTLDoc->SubTreeList, &TZVCustomcxTreeList::FocusedNodeChanged, this, [this] {
        if (IsIdle())
            ShowNode();
    });
    on(edtAttaName, &QLineEdit::textEdited, this, [this](const QString &name) { Rename(Focused(), name); });
    on(btnFormDesign, &QPushButton::clicked, this, &TfrmDocumentEdit::EditFormsDesign);
    on(cbDraft, &QCheckBox::toggled, this, [this] { ContentChanged(); });
    on(outputs_->cbSend, &QCheckBox::toggled, this, &TfrmDocumentEdit::ApplySendRule);
}

TfrmDocumentEdit::~TfrmDocumentEdit()
{
    const Busy busy(this);              // frames that go may still report a change
    const auto gone = std::exchange(nodes_, {});
}

void TfrmDocumentEdit::LoadUserSettings(TRegItem *node)
{
    settings_ = TZVCustomSettings(node).Read<TZVDocumentSettings>();
}

void TfrmDocumentEdit::SaveUserSettings(TRegItem *node)
{
    auto stored = TZVCustomSettings(node).Read<TZVDocumentSettings>();
    stored.docGroupId = settings_.docGroupId;
    stored.editSlide = ZVSlidePanel->GetPanelState() == spFixed;
    stored.imageDir = settings_.imageDir;
    stored.multiFileDir = settings_.multiFileDir;
    stored.resolution = settings_.resolution;
    TZVCustomSettings(node).Write(stored);
}

bool TfrmDocumentEdit::MatchesCommand(const TZVModuleParamCommand &command)
{
    // An answer to another question, and another copy, get an editor of their own: this one would be sent in their place. "New" only offers to link its document.
    const bool isAnswer = parent_ || command.params.GetValue("DName").isEmpty();
    return command.GetViewState() == viewState && command.GetDataRowID() == dataRowID
        && (!IsNew() || !isAnswer || parent_.value == command.params.GetValue("DId").toInt());
}

void TfrmDocumentEdit::InitFrame()
{
    EditFrameBase::InitFrame();
    frmNotatInfo1->SetParty(GetParty());
    frmNotatInfo1->hide();
    ZVSlidePanel->SetPanelState(settings_.editSlide ? spFixed : spSlide);
    btnFormDesign->setVisible(FrameData()->adminLevel == adSystem);
    parameters_ = TZVModuleParamCommand(GetCommandParams()).params;
    const auto number = [this](const char *name) { return parameters_.GetValue(name).trimmed().toInt(); };
    parent_ = DataRowID(std::max(0, number("DId")));
    if (IsNew() && dataRowID.value < 0)         // a macro that keeps this page is for other patients: it answers nothing
        commandText = OpenFrameText(miDocument, mcNew, vsNew, DataRowID(-1), number("TemplateId") > 0 ? "TemplateId|" + parameters_.GetValue("TemplateId") : "");
    Tool("btnNewTemplate")->setVisible(IsNew() && dataRowID.value < 0 && number("TemplateId") < 1);

    if (!IsNew() || dataRowID.value >= 0) {
        LoadDocument();
        ApplySendRule();
        const auto wanted = std::ranges::find(nodes_, number("AId"), &Node::id);
        // What a copy says is to be seen before it is signed.
        FocusNode(IsCopy() ? nodes_.size() > 1 : wanted == nodes_.end() ? 0 : int(wanted - nodes_.begin()));
        outputs_->ShowStored(tr("This document has been sent"));
        if (IsCopy())
            ContentChanged();
    } else if (number("TemplateId") > 0 || !parameters_.GetValue("DisChooseBox").isEmpty()) {
        BuildFromTemplate(std::max(0, number("TemplateId")));
    } else if (settings_.newStarts) {
        ChooseTemplate();
    } else {
        parent_ = {};
        BuildFromTemplate(0);
    }
    UpdateButtons();
}

void TfrmDocumentEdit::UpdateButtons()
{
    if (!GetParty())
        return;
    UpdateNoteButtons(*frmNotatInfo1);
    Tool("btnNewAtta")->setEnabled(Header() && AllowedKinds());
    for (const char *const tool : {"btnSave", "btnSign", "btnDelAtta", "btnAddress"})
        if (!Header() || GetToolTag(Tool(tool)) == ttNone)
            Tool(tool)->setEnabled(Header());
}

void TfrmDocumentEdit::StartHeader()
{
    const Busy busy(this);
    std::exchange(nodes_, {});
    cxTLDoc->Clear();
    deleted_.clear();
    address_ = AddressID(-1);
    person_ = -1;
    docType_ = attachmentCount_ = 0;
    auto *const header = new TDocHeader(this);
    AddNode(header, {}, {});
    header->OnAddressClick = [this] { ChooseAddress(); };
    for (Recordset headings = Ask(&IDocument::GetDocumentTypes); !headings.Eof(); headings.Next()) {
        allHeadings_[headings.Int("TermID")] = '[' + headings.Text("TermName") + ']';
        if (headings.Bool("Active"))
            header->cbDocHeadID->addItem(headings.Text("TermName"), headings.Int("TermID"));
    }
    header->cbDocHeadID->setCurrentIndex(0);
}

void TfrmDocumentEdit::LoadDocument()
{
    const Busy busy(this);
    const DocumentRows rows = Ask(&IDocument::GetDocument, dataRowID);
    if (rows.document.IsEmpty())
        return;
    Module().CheckPatient(rows.document);
    rows_ = rows;
    const bool isCopy = IsCopy();
    Document document = rows.Head();
    if (isCopy) {                       // nobody has answered or evaluated the copy
        document.confirmed = document.answered = false;
        document.validated = "U";
        document.priority.clear();
        document.evaluationComment.clear();
        document.comment.clear();       // it would leave again, from a page that is not in front
        OfferPrivate(*this, document.isPrivate);
    }
    StartHeader();
    TDocHeader &header = *Header();
    if (!isCopy) {
        Tool("btnNewTemplate")->setVisible(false);
        frmNotatInfo1->LoadFromRecordset(rows.document);
        header.ShowSentStatus(outputs_->OutBox());
        cbDraft->setChecked(document.draft);
    }
    if (isCopy && parent_)              // the copy of an answer goes to the same question
        reference_ = document.messageReference.isEmpty() ? GetMessageReference(QuestionOf(document)) : document.messageReference;
    if (!isCopy || parent_)
        parent_ = QuestionOf(document);
    header.cmbType->setEnabled(bool(parent_));
    header.Watch->LoadWatch(*GetParty(), isCopy ? DataRowID(-1) : dataRowID, isCopy ? GetParty()->GetCaseBookID() : document.caseBookID);
    header.Show(document);
    docType_ = document.docType;
    if (const Recordset docType = Ask(&IDocument::GetDocTemplate, docType_); !docType.IsEmpty()) {
        header.AddressRequired = docType.Bool("TBAddressed");
        if (isCopy)
            ProposeTracking(docType);
    }
    if (const int heading = document.heading.value; header.cbDocHeadID->findData(heading) < 0 && allHeadings_.contains(heading))
        header.cbDocHeadID->insertItem(0, allHeadings_[heading], heading);
    header.cbDocHeadID->setCurrentIndex(std::max(0, header.cbDocHeadID->findData(document.heading.value)));
    for (QCheckBox *const box : {header.cbxIn, header.cbxOut})
        box->setEnabled(rows.document.IsNull("MsgCreatedDate"));        // it came as a message

    const auto address = rows.address.Get<AddressID>("AddressID");
    const QString gone = isCopy ? WhoIsGone(rows) : QString();
    if (gone.isEmpty())
        header.FillAddressTree(rows.address, rows.person);
    else
        MessageDlgDefault(tr("%1 does not stand in the address book any more. Choose another address.").arg(gone), mtInformation, mbOK);
    if (address.value > 0 && gone.isEmpty()) {
        address_ = address;
        person_ = rows.person.Int("PersonID") > 0 ? rows.person.Int("PersonID") : -1;
    }
    LoadRecipient(gone.isEmpty() ? rows.person : Recordset(QList<FieldDef>()));
    recipient_ = Recipient();
    FillDocumentInfo();
    LoadAttachments(isCopy);
    if (isCopy)
        rows_ = Ask(&IDocument::NewDocument);
}

void TfrmDocumentEdit::LoadAttachments(bool isCopy)
{
    const QScopedValueRollback stored(viewState, vsEdit);       // also the frames of a copy show what was stored
    for (Recordset each = rows_.attachments; !each.Eof(); each.Next()) {
        const QString type = each.Text("AttachmentType"), name = each.Text("AttachmentName"), data = each.Text("AttachmentData");
        const int id = each.Int("DocAttachmentID"), form = each.Int("DocFormID");
        ++attachmentCount_;
        const size_t shown = nodes_.size();
        // One that is damaged keeps its row as it is, and does not keep the others from being changed.
        guarded(this, [&] {
            TDocFrame *frame = nullptr;
            if (type == "T") {
                frame = AddNode(new TZVDocText(this), name, type, id);
            } else if (type == "I") {
                frame = AddImage(imStoredImage, name, id);
            } else if (type == "O") {
                frame = AddNode(new TZVDocFile(this, GetParty()), name, type, id);
                frame->findChild<QToolBar *>()->hide();         // a stored file is not exchanged
            } else if (type == "E") {
                frame = AddStructured(each.Text("Extension"), name, id);
            } else if (type == "F" && !isCopy && form < 1) {
                frame = AddNode(new TDocViewFrm(this, GetParty(), name), name, {}, id);
            } else if (type == "F" && (!isCopy || IsFormActive(form))) {
                frame = AddForm(form, name, data, id);
            }
            if (frame && isCopy)
                frame->BeginAnew();
            if (frame)
                frame->LoadFromStreamWithData(each.Bytes("Attachment"), type == "T" ? each.Text("Extension") : data);
        });
        if (isCopy && type != "F" && nodes_.size() == shown)        // of a form the user has been told
            MessageDlgDefault(tr("The attachment \"%1\" cannot be copied and is left out.").arg(name), mtWarning, mbOK);
    }
}

bool TfrmDocumentEdit::IsFormActive(int form)
{
    const Recordset row = Ask(&IDocument::GetDocForm, form);
    if (!row.IsEmpty() && row.Bool("Active"))
        return true;
    MessageDlgDefault(tr("The form is not active"), mtInformation, mbOK);
    return false;
}

void TfrmDocumentEdit::ChooseTemplate()
{
    TDocChoose dialog(this, GetParty()->GetCaseBookID(), settings_.docGroupId);
    const bool mayLink = parent_ && !parameters_.GetValue("PId").trimmed().toInt();
    dialog.cbxLinc->setEnabled(mayLink);
    dialog.lblDocName->setText(mayLink ? parameters_.GetValue("DName") : QString());
    const bool isChosen = dialog.ShowModal() == mrOk;
    if (isChosen)
        settings_.docGroupId = dialog.GroupID;
    if (!dialog.cbxLinc->isChecked())
        parent_ = {};
    BuildFromTemplate(isChosen ? dialog.TemplateID : 0);
}

void TfrmDocumentEdit::NewTemplate()
{
    const QString question = tr("Existing document and attachments will be deleted") + ".\r\n" + tr("Do You wish to continue?");
    if (IsEdited() && MessageDlgCaption(tr("New Template"), question, mtConfirmation, mbYes | mbNo, {}, mbNo) != mrYes)
        return;
    DataSaved();
    ChooseTemplate();
}

void TfrmDocumentEdit::ProposeTracking(const Recordset &docType)
{
    TDocWatch &watch = *Header()->Watch;
    watch.cbxWatch->setChecked(docType.Bool("DocWatch"));
    if (docType.Bool("DocWatch") && docType.Int("DoneBefore") > 0)
        watch.dtpReadyBef->SetDate(Today().AddDays(docType.Int("DoneBefore")));
}

void TfrmDocumentEdit::BuildFromTemplate(int docType)
{
    const Recordset row = Ask(&IDocument::GetDocTemplate, docType);
    if (docType && row.IsEmpty())
        return;
    const int form = docType ? row.Int("DocFormID") : 0;
    if (form > 0 && !IsFormActive(form))
        return CloseFrame();
    const QMap<QString, QString> values = TemplateValues(docType ? parameters_.GetValue("XMLData") : QString());
    {
        const Busy busy(this);
        rows_ = Ask(&IDocument::NewDocument);
        EndPrivate(*this);              // not before: when the template cannot be read, the former text stays
        StartHeader();
        TDocHeader &header = *Header();
        header.Watch->LoadWatch(*GetParty(), DataRowID(-1), GetParty()->GetCaseBookID());
        Document document;
        document.name = tr("Document");
        if (docType) {
            docType_ = docType;
            document.name = row.Text(row.Text("DocName").trimmed().isEmpty() ? "Name" : "DocName");
            document.direction = row.Text("Direction");
            document.type = row.Text("Type");
            document.toBeValidated = row.Bool("TBValidated");
            document.toBeConfirmed = row.Bool("TBConfirmed");
            document.toBeAnswered = row.Bool("TBAnswered");
            header.AddressRequired = row.Bool("TBAddressed");
            ProposeTracking(row);
            const int heading = row.Int("HeadingID"), place = header.cbDocHeadID->findData(heading);
            if (heading && place < 0)
                MessageDlgDefault(allHeadings_.contains(heading) ? tr("Template contains inactive header.") + "\r\n" + tr("Header will not be used.")
                                                                 : tr("Header not found"), mtError, mbOK);
            header.cbDocHeadID->setCurrentIndex(std::max(0, place));
        }
        header.Show(document);
        ApplyTemplateValues(values);
        header.cmbType->setEnabled(bool(parent_));
        FillDocumentInfo();
    }
    if (parent_)
        OfferPrivate(*this, Ask(&IDocument::GetDocumentInfo, parent_)[0].Bool("Private"));
    FocusNode(0);
    if (!docType)
        return ApplySendRule();

    if (const int input = row.Int("InputType"); form > 0 || firstAttachments.contains(input)) {
        AddAttachment(form > 0 ? akForm : firstAttachments[input], form);
    } else if (row.Text("Type") == "C") {
        auto *const text = new TZVDocText(this);
        AddNode(text, NextName(), "T");
        if (const QString lines = Header()->EvaluationLines(values["Validated"], values["VPrio"]) + values["VComm"]; !lines.isEmpty())
            text->memText->setPlainText(lines);
    }
    FocusNode(int(nodes_.size()) - 1);
    ContentChanged();
    if (row.Bool("ShowAddressDlg") && address_.value < 1)
        ChooseAddress();
}

// What an answer takes over from its question; it goes the other way.
void TfrmDocumentEdit::ApplyTemplateValues(const QMap<QString, QString> &values)
{
    TDocHeader &header = *Header();
    reference_ = values["YourRef"];
    address_ = AddressID(values.value("AddressID", "-1").toInt());
    person_ = values.value("PersonId", "-1").toInt();
    if (values.contains("OurRef"))
        parent_ = DataRowID(std::max(0, values["OurRef"].toInt()));
    if (!header.cbxIn->isChecked() && !header.cbxOut->isChecked()) {
        header.cbxIn->setChecked(values["Direction"] == "O");
        header.cbxOut->setChecked(values["Direction"] == "I");
    }
    if (const int heading = values["HeadId"].toInt())
        header.cbDocHeadID->setCurrentIndex(std::max(0, header.cbDocHeadID->findData(heading)));
    LoadRecipient(rows_.person);
}

#include "moc_document_edit.cpp"
