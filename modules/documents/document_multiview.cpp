#include "modules/documents/document_multiview.h"
#include "frames/imageframe.h"
#include "modules/documents/document_overview.h"

namespace {
constexpr int tilesAcross = 3, tilesDown = 2, tileGap = 5;

// A row's data is its document, its tag the attachment. The attachments are left on that one; none when it is no image.
std::optional<DocumentRows> ImageOf(const TZVTreeListRow *row)
{
    if (!row || !row->GetTag())
        return {};
    DocumentRows rows = Ask(&IDocument::GetDocument, DataRowID(row->GetData()));
    if (!rows.attachments.Locate("DocAttachmentID", row->GetTag()) || rows.attachments.Text("AttachmentType") != "I")
        return {};
    return rows;
}
}

TZVDocMultiView::TZVDocMultiView(QWidget *owner, const QString &caption, const QByteArray &image) : QDialog(owner, Qt::Window)
{
    setWindowTitle(caption);
    auto *const frame = new TZVImgFrame;
    setLayout(ui::areas(frame));
    frame->StandaloneViewer = true;
    frame->SetImageMode(imStoredImage);
    frame->LoadImage(image);
    frame->setFocus();
}

TZVDocMulti::TZVDocMulti(QWidget *owner, const TZVParty &party, const QList<DataRowID> &ticked)
    : TZVStoredPosForm(owner, "ZVDocMulti"), TreeList(new TZVTreeList), pnlInfo(new QWidget), ZVPreViewSlide1(new TZVPreViewSlide(pnlInfo)),
      btnOpen(ui::button("btnOpen", tr("&Open"))), cbxTile(ui::MakeField<QCheckBox>("cbxTile", tr("Tile first opened")))
{
    using namespace ui;
    setWindowTitle(tr("View images"));
    helpContext = HelpContext(8012);
    TreeList->setObjectName("TreeList");
    TreeList->SetOptions(tgoChecked);
    TreeList->SubTreeList->setProperty("blankTicks", true);
    TreeList->AddColumn(tr("Documents"), 160).SetAutoWidth(true);
    TreeList->AddColumn(tr("Date"), 68);
    TreeList->AddColumn(tr("Address"), 150);
    TreeList->AddColumn(tr("Init"), 28);
    TreeList->AddColumn(tr("Sign"), 32).SetImages(&ImageModule2().Common_Sign14);
    TreeList->SubTreeList->SetSortByHeader(false);
    TreeList->SubTreeList->SetSelectRowTimer(true);
    auto *const panel = new QWidget;
    panel->setLayout(areas(TreeList, ZVPreViewSlide1));
    QVBoxLayout *const all = column(panel, ButtonRow({.cancelCaption = tr("Close"), .okName = nullptr, .cancelName = "btnClose", .first = {cbxTile, btnOpen}}));
    all->setStretch(0, 1);
    setLayout(all);
    resize(720, 560);
    cbxTile->setChecked(true);
    pnlInfo->installEventFilter(this);
    ZVPreViewSlide1->SetAutoHeight(30, 40);
    ZVPreViewSlide1->PreViewButton->SetMiniMized(false);
    FillList(party, ticked);
    UpdateOpen();

    on(btnOpen, &QPushButton::clicked, this, &TZVDocMulti::Open);
    on(cbxTile, &QCheckBox::clicked, this, [this](bool tile) { cbxTile->setChecked(tile && windows_.isEmpty()); });
    on(TreeList->SubTreeList, &TZVCustomcxTreeList::RowCheck, this, [this] { UpdateOpen(); });
    on(TreeList->SubTreeList, &TZVCustomcxTreeList::FocusedNodeChanged, this, [this] { UpdateOpen(); });
    on(TreeList->SubTreeList, &TZVCustomcxTreeList::SelectRow, this, &TZVDocMulti::ShowAttachmentPreview);
    on(ZVPreViewSlide1, &TZVPreViewSlide::ChangeState, this, &TZVDocMulti::ShowAttachmentPreview);
}

void TZVDocMulti::FillList(const TZVParty &party, const QList<DataRowID> &ticked)
{
    Recordset rows = AskOfPatient(party, &IDocument::GetDocumentsWithAttachments);
    rows.SetSort("UnitID, DataDate DESC, DataRowID DESC, SortOrder DESC");
    const std::vector<ListedDocument> documents = FromRows<ListedDocument>(rows);
    const UpdateLock lock(TreeList);
    for (const std::vector<int> &places : PlacesByUnit(documents)) {
        TZVTreeListRow *const unit = AddUnitRow(*TreeList, documents[places.front()].unitID);
        for (const int place : places) {
            const ListedDocument &document = documents[place];
            if (place == places.front() || documents[place - 1].id != document.id) {
                TZVTreeListRow *const row = unit->AddChild(Document::Title(document.name, document.type));
                row->SetCanCheck(false);
                row->SetEnabled(document.caseBookID == party.GetCaseBookID());
                row->GetCell(0)->GetFont().bold = true;
                row->GetCell(1)->SetText(ShownText(document.dataDate.ToQDate()));
                row->GetCell(2)->SetText(document.AddressText());
                row->GetCell(3)->SetText(InitialsOf(document.ownedBy));
                const int signState = GetSignStateImageIndex(document.version, document.firstSignedVersion, document.signedBy.value, document.draft);
                row->GetCell(4)->SetImageIndex(signState == 3 ? -1 : signState);
            }
            rows.MoveTo(place + 1);
            TZVTreeListRow *const row = unit->AddChild("  " + rows.Text("AttachmentName"));
            row->SetData(document.id.value);
            row->SetTag(rows.Int("DocAttachmentID"));
            row->SetChecked(ticked.contains(document.id));
        }
    }
}

void TZVDocMulti::UpdateOpen()
{
    btnOpen->setEnabled(TreeList->GetCheckedCount() || (TreeList->GetFocusedRow() && TreeList->GetFocusedRow()->GetTag()));
}

void TZVDocMulti::ShowAttachmentPreview()
{
    preview_ = {};
    pnlInfo->update();
    if (const auto rows = ImageOf(ZVPreViewSlide1->PreViewButton->GetMiniMized() ? nullptr : TreeList->GetFocusedRow()))
        try {
            preview_ = ReadImageFile(rows->attachments.Bytes("Attachment")).image;
            if (constexpr int longest = 800; std::max(preview_.width(), preview_.height()) > longest)
                preview_ = preview_.scaled(longest, longest, Qt::KeepAspectRatio, Qt::SmoothTransformation);
        } catch (const Error &error) {
            MessageDlgDefault(tr("Error reading image: ") + error.Text(), mtError, mbOK);
        }
}

bool TZVDocMulti::eventFilter(QObject *object, QEvent *event)
{
    if (object != pnlInfo || event->type() != QEvent::Paint || preview_.isNull())
        return TZVStoredPosForm::eventFilter(object, event);
    const QRect room = pnlInfo->rect().adjusted(20, 4, -10, -4);
    QPainter(pnlInfo).drawImage(room.topLeft(), preview_.scaled(room.size(), Qt::KeepAspectRatio, Qt::SmoothTransformation));
    return true;
}

void TZVDocMulti::Open()
{
    std::vector<TZVTreeListRow *> rows = TreeList->GetCheckedRows();
    if (rows.empty())
        rows = {TreeList->GetFocusedRow()};
    for (TZVTreeListRow *const row : rows) {
        row->SetChecked(false);
        OpenImageWindow(*row);
    }
    cbxTile->setChecked(false);
    UpdateOpen();
}

void TZVDocMulti::OpenImageWindow(const TZVTreeListRow &row)
{
    const std::optional<DocumentRows> rows = ImageOf(&row);
    if (!rows)
        return;
    auto *const view = new TZVDocMultiView(this, rows->attachments.Text("AttachmentName") + " - " + rows->document.Text("DataDate"),
                                           rows->attachments.Bytes("Attachment"));
    const QRect area = screen()->availableGeometry();
    const QSize tile(area.width() / tilesAcross, area.height() / tilesDown);
    const QSize border = frameGeometry().size() - size();       // it will have the same as this window
    view->resize(tile - border - QSize(tileGap, 2 * tileGap));
    if (const int n = int(windows_.size()); cbxTile->isChecked())
        view->move(n < tilesAcross * tilesDown ? area.topLeft() + QPoint(n % tilesAcross * tile.width() + tileGap,
                                                                         n / tilesAcross * tile.height() + tileGap) : QPoint(1, 1));
    on(view, &QDialog::finished, this, [this, view] {
        windows_.removeOne(view);
        view->deleteLater();
    });
    windows_ << view;
    view->show();
}

#include "moc_document_multiview.cpp"
