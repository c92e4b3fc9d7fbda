#include "modules/documents/docframes.h"
#include "controls/layout.h"
#include "controls/richtext/richpreview.h"
#include "core/base/ansi.h"
#include "core/base/clinicforms.h"
#include "core/base/multistream.h"
#include "core/session/codenumber.h"
#include "frames/web/webview.h"
#include "modules/documents/docform.h"
#include "reports/printdialog.h"
#include "reports/viewer.h"
#include "reports/zvreport.h"
#include <QPdfDocument>

namespace {
constexpr char formLogName[] = "Document_Form";

// Files that were written on this system are UTF-8 without a mark, and texts of earlier versions have the code page of their desk.
QString DecodeText(const QByteArray &bytes)
{
    if (const auto marked = QStringConverter::encodingForData(bytes))
        return QStringDecoder(*marked)(bytes);
    const QString text = QString::fromUtf8(bytes);
    return text.toUtf8() == bytes ? text : FromAnsi(bytes);
}

class PdfPages : public TppProducer {
public:
    explicit PdfPages(QPdfDocument &document) : document_(document) {}
    void Start() override {}
    int PageCount() override { return document_.pageCount(); }
    Page GetPage(int number) override
    {
        constexpr double dotsPerPoint = 300.0 / 72, mostDots = 5000;
        const QSizeF points = document_.pagePointSize(number - 1);
        const QSize dots = (points * std::min(dotsPerPoint, mostDots / std::max({1.0, points.width(), points.height()}))).toSize();
        QImage paper(dots, QImage::Format_RGB888);
        paper.fill(Qt::white);
        QPdfDocumentRenderOptions options;
        options.setRenderFlags(QPdfDocumentRenderOptions::RenderFlag::Annotations);
        QPainter(&paper).drawImage(0, 0, document_.render(number - 1, dots, options));
        Page page{.size = points * unitsPerPoint};
        // Letterheads reach up to where the remark stands.
        QRectF place({}, page.size * (1 - 10 * unitsPerMillimeter / page.size.height()));
        place.moveCenter({page.size.width() / 2, page.size.height() - place.height() / 2});
        page.items.push_back(PageImage{place, paper.allGray() ? paper.convertToFormat(QImage::Format_Grayscale8) : paper});
        return page;
    }

private:
    QPdfDocument &document_;
};

// In place of content that cannot be shown.
QLabel *Notice(const QString &text)
{
    auto *const label = new QLabel(text);
    label->setObjectName("lblUnreadable");
    label->setAlignment(Qt::AlignCenter);
    return label;
}

// For pages that are laid out elsewhere and do not tell it themselves
QString StateOf(const Recordset &documentInfo)
{
    return documentInfo.HasField(u"RecordState") ? documentInfo.Text("RecordState") : QString();
}

void OpenArchive(const QByteArray &pages, TZVTempFile &file, TppArchiveReader &reader)
{
    QBuffer stream;
    stream.setData(pages);
    stream.open(QIODevice::ReadOnly);
    file.LoadFromStream(stream);
    reader.SetArchiveFileName(file.GetFileName());
}
}

void PrintDocFrame(TDocFrame &frame, TZVParty *party)
{
    if (frame.HasOwnPrint())
        return frame.Print();
    TZVReportManager manager(party, frame.ReportName);
    if (const Recordset *const rows = frame.GetPrintDataSet())
        manager.AddMainDataSet("Attachment", *rows);
    manager.SetAddressID(AddressID(std::max(0, frame.DocumentInfo.Int("AddressId"))));
    manager.unitID = frame.DocumentInfo.Get<UnitID>("UnitID");
    manager.AddXDataset("DocumentInfo", frame.DocumentInfo);
    manager.Execute();
}

TZVDocText::TZVDocText(QWidget *owner)
    : TDocFrame(owner), memText(ui::MakeField<QPlainTextEdit>("memText", {}, ui::Wide::Page)),
      cbxMono(ui::MakeField<QCheckBox>("cbxMono", tr("Monospace font")))
{
    ReportName = "Document_text";
    memText->setReadOnly(!InEditor);
    memText->setMaximumSize(QWIDGETSIZE_MAX, QWIDGETSIZE_MAX);
    setLayout(ui::column(cbxMono, memText));
    setFocusProxy(memText);
    on(memText, &QPlainTextEdit::textChanged, this, [this] { SetModified(); });
    on(cbxMono, &QCheckBox::toggled, this, [this] {
        ApplyMode();
        SetModified();
        if (!IsFilling())
            memText->setFocus();
    });
}

void TZVDocText::ApplyMode()
{
    const bool mono = cbxMono->isChecked();
    QFont fixed("DejaVu Sans Mono", 9);
    fixed.setStyleHint(QFont::Monospace);
    memText->setFont(mono ? fixed : font());
    memText->setLineWrapMode(mono ? QPlainTextEdit::NoWrap : QPlainTextEdit::WidgetWidth);
    memText->setTabChangesFocus(!mono);
    DoLayoutChanged();
}

// The plain text of the editor has other blanks than were typed.
QString TZVDocText::Text() const
{
    return memText->document()->toRawText().replace(QChar::ParagraphSeparator, "\r\n").replace(QChar::LineSeparator, "\r\n");
}

QByteArray TZVDocText::SaveToStream()
{
    return memText->document()->isEmpty() ? QByteArray() : "\xEF\xBB\xBF" + (Text() + "\r\n").toUtf8();
}

void TZVDocText::LoadFromStreamWithData(const QByteArray &content, const QString &extension)
{
    const auto filling = Filling();
    const QString text = DecodeText(content).replace("\r\n", "\n");
    memText->setPlainText(text.endsWith('\n') ? text.chopped(1) : text);
    cbxMono->setChecked(extension.trimmed() == "mon");
}

// In letters of one width the writer made columns himself, with blanks and tabs: paper has the same.
const Recordset *TZVDocText::GetPrintDataSet()
{
    const bool mono = cbxMono->isChecked();
    const double letter = QFontMetricsF(memText->font()).horizontalAdvance('x'), stops = memText->tabStopDistance() / letter;
    QString text;
    qsizetype line = 0;                 // where it begins
    double place = 0;                   // in letters
    for (const QChar c : Text()) {
        place = c == '\t' ? (std::floor(place / stops) + 1) * stops : place + 1;
        text += mono && c == '\t' ? QString(std::max<qsizetype>(1, line + qRound(place) - text.size()), ' ') : QString(c);
        if (c == '\n') {
            line = text.size();
            place = 0;
        }
    }
    printed_ = Recordset(QList<FieldDef>{{"AttaName", FieldType::String, 20}, {"Attachment", FieldType::Memo}, {"Mono", FieldType::Boolean}});
    printed_.AddRow({name_, text, mono});
    printed_.First();
    return &printed_;
}

TZVDocImage::TZVDocImage(QWidget *owner, TZVImageMode mode, const TZVInkSettings &ink) : TDocFrame(owner), Image(new TZVImgFrame)
{
    ReportName = "Document_Image";
    setLayout(ui::areas(Image));
    setFocusProxy(Image);
    Image->InitialDir = Editor().GetImageDir();
    Image->Resolution = Editor().GetResolution();
    Image->SetImageMode(mode);
    Image->SetupInk(Editor().GetDocumentState(), ink);
    if (!InEditor)
        Image->HideCrop();
    on(Image, &TZVImgFrame::Modified, this, [this] { DoModifiedChange(); });
    on(Image, &TZVImgFrame::FolderChosen, this, [this] { Editor().SetImageDir(Image->InitialDir); });
    on(Image, &TZVImgFrame::ResolutionChanged, this, [this] { Editor().SetResolution(Image->Resolution); });
}

QByteArray TZVDocImage::SaveToStreamWithData(QString &ink)
{
    ink = Image->GetInkXML();
    return SaveToStream();
}

void TZVDocImage::LoadFromStreamWithData(const QByteArray &content, const QString &ink)
{
    Image->SetInkXML(ink);
    Image->LoadImage(content);
}

bool TZVDocImage::CanSave(QString &message, bool &show)
{
    TDocFrame::CanSave(message, show);
    if (!Image->CropSelectionActive())
        return true;
    show = MessageDlgDefault(tr("Selection for cropping is active. Do you want to crop image and save?"), mtInformation, mbYes | mbNo) == mrYes;
    show ? Image->ApplyCrop() : Image->ClearCrop();
    return show;
}

TZVDocFile::TZVDocFile(QWidget *owner, const TZVParty *party)
    : TDocFrame(owner), party_(party), document_(new QPdfDocument(this)), view_(new WebView), lblUnreadable(Notice(tr("The PDF-file cannot be shown.")))
{
    QAction *const open = ui::action("btnOpen", tr("&File..."), "folderopen");
    QToolBar *const bar = ui::toolBar({open});
    setLayout(ui::areas(bar, view_, lblUnreadable));
    bar->setVisible(InEditor);
    lblUnreadable->hide();
    setFocusProxy(InEditor ? bar->widgetForAction(open) : view_);
    on(open, &QAction::triggered, this, [this] {
        if (const QString name = QFileDialog::getOpenFileName(this, {}, {}, tr("PDF-files") + " (*.pdf *.PDF)"); !name.isEmpty())
            OpenFile(name);
    });
}

TZVDocFile::~TZVDocFile()
{
    delete document_;                   // it reads from the buffer
}

void TZVDocFile::OpenFile(const QString &fileName)
{
    QFile file(fileName);
    if (!fileName.trimmed().endsWith("pdf", Qt::CaseInsensitive)) {
        MessageDlgDefault(tr("Only PDF-files allowed."), mtError, mbOK);
    } else if (!file.open(QIODevice::ReadOnly)) {
        MessageDlgDefault(tr("File %s locked for reading").replace("%s", fileName), mtError, mbOK);
    } else {
        LoadFromStream(file.readAll());
        SetModified();
    }
}

void TZVDocFile::LoadFromStream(const QByteArray &content)
{
    document_->close();
    content_.close();
    content_.setData(content);
    content_.open(QIODevice::ReadOnly);
    document_->load(&content_);
    const bool readable = document_->status() == QPdfDocument::Status::Ready;
    view_->setVisible(readable);
    lblUnreadable->setVisible(!readable);
    if (readable)
        view_->ShowPdf(content);
}

void TZVDocFile::Print()
{
    if (document_->status() != QPdfDocument::Status::Ready)
        return;
    PdfPages pages(*document_);
    {
        const ClinicForms forms;
        const TZVPatient &patient = party_->GetPatient();       // a page that was scanned can name nobody, and lie beside another patient's
        pages.remark = (StateOf(DocumentInfo) + "   " + patient.name + "   " + IdentityText(patient)).trimmed();
    }
    pages.Print();
}

TDocViewFrm::TDocViewFrm(QWidget *owner, const TZVParty *party, const QString &name)
    : TDocFrame(owner), party_(party), viewer_(new TppViewer), lblUnreadable(Notice(tr("The form cannot be shown.")))
{
    ReportName = name;
    setLayout(ui::areas(MakeViewerBar(viewer_, tr("Page height (H)"), tr("Page width (B)")), viewer_, lblUnreadable));
    lblUnreadable->hide();
    setFocusProxy(viewer_);
}

TDocViewFrm::~TDocViewFrm()
{
    delete viewer_;                     // before the pages that it shows
}

void TDocViewFrm::LoadFromStream(const QByteArray &content)
{
    try {
        TZVMultiStream archives;
        archives.LoadFromStream(content);
        if (archives.Count() < 2)
            throw Error(lblUnreadable->text());
        OpenArchive(archives.GetStream(0), screenFile_, screenPages_);
        OpenArchive(archives.GetStream(1), printFile_, printPages_);
        viewer_->SetReport(&screenPages_);
    } catch (const Error &) {           // the rest of the document can still be read
        viewer_->hide();
        lblUnreadable->show();
    }
}

void TDocViewFrm::Print()
{
    if (!printPages_.PageCount())
        return;
    TZVppPrintDialog::SetHidePreview(true);
    printPages_.currentPage = viewer_->GetPageNo();
    printPages_.remark = StateOf(DocumentInfo);
    printPages_.Print();
    LogPrintout(party_, formLogName, ReportName);
}

TFormInput::TFormInput(QWidget *owner, TZVParty *party) : TDocFrame(owner), manager_(party)
{
    manager_.AddXDataset("DocumentInfo", DocumentInfo);
}

TFormInput::~TFormInput() = default;

bool TFormInput::LoadForm(int form, const QString &values)
{
    const auto owner = DocumentInfo.Get<UserDataID>("OwnedBy");
    manager_.careliableID = owner;              // a colleague who corrects a certificate does not become its doctor
    manager_.unitID = DocumentInfo.Get<UnitID>("UnitID");       // nor does his unit become its sender
    std::unique_ptr<TZVReport> report = manager_.CreateFormReport(form);
    if (!report)
        return false;
    if (form == FormID)                         // it may have been redrawn meanwhile
        report->LoadTemplate(template_);
    else
        template_ = report->SaveTemplate();
    FormID = form;
    FormName = manager_.formName;
    form_.reset();
    report_ = std::move(report);
    form_ = std::make_unique<TfrZVDocForm>(*report_, manager_.party, values);
    delete layout();
    setLayout(ui::areas(form_.get()));
    setFocusProxy(form_.get());
    on(&form_->Changes, &ui::Changes::Changed, this, &TFormInput::SetModified);
    owner_ = owner;
    return true;
}

// The user may have made somebody else liable for the document, also while it is being saved.
void TFormInput::FollowOwner()
{
    if (owner_ != DocumentInfo.Get<UserDataID>("OwnedBy"))
        LoadForm(FormID, form_->SaveValues());
}

void TFormInput::UpdateContent()
{
    try {
        FollowOwner();
    } catch (const Error &) {           // a day that cannot be read is corrected here; the save asks for it
    }
    form_->RefreshDataFields();
    if (IsModified())
        DoModifiedChange();
}

bool TFormInput::IsModified()
{
    return TDocFrame::IsModified() || opened_ != form_->DataTexts();
}

void TFormInput::LoadFromStreamWithData(const QByteArray &content, const QString &)
{
    if (!content.isEmpty())             // one that was loaded without its pages gets them
        opened_ = form_->DataTexts();
    stored_ = content;
}

bool TFormInput::IsOutdated()
{
    QString values;
    return SaveToStreamWithData(values) != stored_;
}

void TFormInput::BeginAnew()
{
    form_->BeginAnew();
}

void TFormInput::SetPrinting(bool on)
{
    DocumentInfo.Set("Printing", on);
    DocumentInfo.Post();
}

QByteArray TFormInput::SaveToStreamWithData(QString &values)
{
    FollowOwner();
    values = form_->SaveValues();
    const auto done = qScopeGuard([this] { SetPrinting(false); });
    TZVMultiStream archives;
    for (const bool printing : {false, true}) {
        SetPrinting(printing);
        archives.Add(form_->Archive());
    }
    return archives.SaveToStream();
}

void TFormInput::Print()
{
    FollowOwner();
    const auto done = qScopeGuard([this] { SetPrinting(false); });
    SetPrinting(true);
    const QScopedValueRollback remark(report_->GetReport().remark, StateOf(DocumentInfo));     // stored pages have none: a draft is finished later
    form_->PrintForm();
    LogPrintout(manager_.party, formLogName, FormName);
}

TfrViewheader::TfrViewheader(QWidget *owner) : TDocFrame(owner), PreView(new TfrmDataRowPreViewRich)
{
    ReportName = "Document_Head";
    setLayout(ui::column(PreView, ui::stretch()));
    setFocusProxy(PreView->RichView1);
}

#include "moc_docframes.cpp"
