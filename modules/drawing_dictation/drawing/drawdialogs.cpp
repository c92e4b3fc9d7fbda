#include "modules/drawing_dictation/drawing/drawdialogs.h"
#include "controls/imagefile.h"
#include "controls/layout.h"
#include "controls/lists/rowmodel.h"
#include "core/facade/draw.h"
#include "modules/drawing_dictation/drawing/draw_data.h"
#include "modules/record/recordoverview.h"

using namespace ui;

// As large as it fits, in the middle.
class DrawImagePreview : public QWidget {
public:
    DrawImagePreview() { setSizePolicy(QSizePolicy::Expanding, QSizePolicy::Expanding); }
    void Show(const QImage &image)
    {
        image_ = image;
        update();
    }

protected:
    void paintEvent(QPaintEvent *) override
    {
        const QSize room = (size() - QSize(32, 32)) * devicePixelRatio();
        if (image_.isNull() || room.isEmpty())
            return;
        const QImage scaled = image_.scaled(room, Qt::KeepAspectRatio, Qt::SmoothTransformation);
        QRect place({}, scaled.size() / devicePixelRatio());
        place.moveCenter(rect().center());
        QPainter(this).drawImage(place, scaled);
    }

private:
    QImage image_;
};

namespace {
enum { IDRole = Qt::UserRole, CommentRole };

QListWidgetItem *AddEntry(QListWidget *list, const QString &name, int id)
{
    auto *const item = new QListWidgetItem(name, list);
    item->setData(IDRole, id);
    return item;
}
}

TFrameDrawSelectImage::TFrameDrawSelectImage(QPushButton *okButton) : okButton_(okButton), imgThumb(new DrawImagePreview)
{
    setObjectName("cxPageSelectImages");
    setMinimumSize(400, 200);
    setSizePolicy(QSizePolicy::Expanding, QSizePolicy::Expanding);
    lstImages->setObjectName("lstImages");
    lstImages->setSelectionMode(QAbstractItemView::ExtendedSelection);
    lstTemplates->setObjectName("lstTemplates");
    ScrollTemplates->setObjectName("ScrollTemplates");
    ScrollTemplates->setViewMode(QListView::IconMode);
    ScrollTemplates->setMovement(QListView::Static);
    ScrollTemplates->setResizeMode(QListView::Adjust);
    ScrollTemplates->setIconSize({90, 90});
    ScrollTemplates->setGridSize({98, 98});
    ScrollTemplates->setSelectionMode(QAbstractItemView::NoSelection);
    ScrollTemplates->setFocusPolicy(Qt::NoFocus);
    const auto addPage = [this](const QString &caption, QListWidget *list, QWidget *pictures) {
        auto *const page = new QWidget;
        auto *const beside = new QHBoxLayout(page);
        beside->addWidget(list, 1);
        beside->addWidget(pictures, 2);
        addTab(page, caption);
    };
    addPage(tr("Images"), lstImages, imgThumb);
    addPage(tr("Templates"), lstTemplates, ScrollTemplates);

    on(lstImages, &QListWidget::currentRowChanged, this, &TFrameDrawSelectImage::ShowImage);
    on(lstImages, &QListWidget::itemSelectionChanged, this, &TFrameDrawSelectImage::EnableButton);
    on(lstImages, &QListWidget::itemDoubleClicked, this, [this](QListWidgetItem *item) {
        lstImages->setCurrentItem(item, QItemSelectionModel::ClearAndSelect);
        PressButton();
    });
    on(lstTemplates, &QListWidget::currentRowChanged, this, &TFrameDrawSelectImage::ShowTemplate);
    on(lstTemplates, &QListWidget::itemDoubleClicked, this, &TFrameDrawSelectImage::PressButton);
    on(this, &QTabWidget::currentChanged, this, &TFrameDrawSelectImage::EnableButton);
    EnableButton();
}

void TFrameDrawSelectImage::Load(CaseBookID caseBook)
{
    caseBook_ = caseBook;
    allImages_ = Ask(&IDraw::GetImages, caseBook);
    LoadTemplates();
}

void TFrameDrawSelectImage::LoadTemplates()
{
    Recordset templates = Ask(&IDraw::GetTemplates, caseBook_);
    lstTemplates->clear();
    for (templates.First(); !templates.Eof(); templates.Next())
        AddEntry(lstTemplates, templates.Text("Name"), templates.Int("TemplateID"))->setData(CommentRole, templates.Text("Comment"));
    lstTemplates->setCurrentRow(0);
}

void TFrameDrawSelectImage::RefreshImages(const QList<int> &usedImageIDs)
{
    lstImages->clear();
    for (allImages_.First(); !allImages_.Eof(); allImages_.Next())
        if (!usedImageIDs.contains(allImages_.Int("ImageID")))
            AddEntry(lstImages, allImages_.Text("Name"), allImages_.Int("ImageID"));
    EnableButton();
}

void TFrameDrawSelectImage::ShowImage()
{
    imgThumb->Show({});
    if (lstImages->currentRow() < 0)
        return;
    const Recordset image = Ask(&IDraw::GetImage, lstImages->currentItem()->data(IDRole).toInt());
    try {
        imgThumb->Show(ReadImageFile(image.Bytes("Image")).image);
    } catch (const Error &) {       // whoever adds it is told
    }
}

void TFrameDrawSelectImage::ShowTemplate()
{
    ScrollTemplates->clear();
    if (lstTemplates->currentRow() >= 0)
        for (Recordset images = Ask(&IDraw::GetTemplate, lstTemplates->currentItem()->data(IDRole).toInt())[1]; !images.Eof(); images.Next())
            AddEntry(ScrollTemplates, {}, images.Int("ImageID"))->setIcon(QPixmap::fromImage(ThumbnailOf(images)));
    EnableButton();
}

TFrameDrawSelectImage::Choice TFrameDrawSelectImage::GetChoice() const
{
    Choice choice;
    const bool ofTemplate = currentIndex() == 1;
    const QListWidget *const list = ofTemplate ? ScrollTemplates : lstImages;
    for (int row = 0; row < list->count(); ++row)
        if (ofTemplate || list->item(row)->isSelected())
            choice.imageIDs << list->item(row)->data(IDRole).toInt();
    if (const QListWidgetItem *const item = lstTemplates->currentItem(); item && ofTemplate)
        choice = {choice.imageIDs, item->data(IDRole).toInt(), item->text(), item->data(CommentRole).toString()};
    return choice;
}

void TFrameDrawSelectImage::EnableButton() const
{
    if (okButton_)
        okButton_->setEnabled(!GetChoice().imageIDs.isEmpty());
}

// Later: the list is emptied by what follows, and is still at work on the click.
void TFrameDrawSelectImage::PressButton() const
{
    QMetaObject::invokeMethod(okButton_.data(), &QPushButton::click, Qt::QueuedConnection);
}

TfGetImageDialog::TfGetImageDialog(QWidget *owner, CaseBookID caseBook, const QList<int> &usedImageIDs) : TZVStoredPosForm(owner, "fGetImageDialog")
{
    setWindowTitle(tr("Select"));
    helpContext = HelpContext(17014);
    QLayout *const buttonRow = ButtonRow();
    FrameSelectImageForm = new TFrameDrawSelectImage(OKButton());
    setLayout(column(FrameSelectImageForm, buttonRow));
    setMinimumSize(457, 300);
    resize(560, 400);
    FrameSelectImageForm->Load(caseBook);
    FrameSelectImageForm->RefreshImages(usedImageIDs);
}

TDrawTemplateEdit::TDrawTemplateEdit(QWidget *owner, CaseBookID caseBook, AddTemplate add)
    : TZVStoredPosForm(owner, "DrawTemplateEdit"), caseBook_(caseBook), add_(std::move(add)), lvTemplates(new TZVTreeList),
      cxTextName(MakeField<QLineEdit>("cxTextName")), cxMemoComment(MakeField<QPlainTextEdit>("cxMemoComment"))
{
    setWindowTitle(tr("Edit templates"));
    helpContext = HelpContext(17015);
    useStoredSize = false;
    lvTemplates->setObjectName("lvTemplates");
    lvTemplates->AddColumn(tr("Name"), 200).SetAutoWidth(true);
    lvTemplates->AddColumn(tr("Init"), 32);
    lvTemplates->AddColumn(tr("Date"), 70);
    lvTemplates->SubTreeList->SetSortByHeader(false);           // its rows are those of the recordset
    lvTemplates->SubTreeList->setFrameShape(QFrame::StyledPanel);
    lvTemplates->setMinimumSize(420, 180);
    QPushButton *const btnAdd = button("btnAdd", tr("Add")), *const btnCancel = button("btnCancel", tr("Cancel")),
        *const btnHelp = button("btnHelp", tr("Help"));
    btnAdd->setToolTip(tr("Adds new template with active images"));
    pnlNameComment->setLayout(column(line(tr("Name:"), cxTextName), line(tr("Comment:"), cxMemoComment),
                                     buttons(btnSave = button("btnSave", tr("OK")), btnCancel, btnHelp)));
    pnlList->setLayout(column(lvTemplates, buttons(btnAdd, btnDelete = button("btnDelete", tr("Delete")), btnRename = button("btnRename", tr("Rename")),
                                                   btnClose = button("btnClose", tr("Close")))));
    for (QWidget *const panel : {pnlNameComment, pnlList})
        panel->layout()->setContentsMargins(0, 0, 0, 0);
    setLayout(column(pnlNameComment, pnlList));
    layout()->setSizeConstraint(QLayout::SetFixedSize);

    on(lvTemplates->SubTreeList, &TZVCustomcxTreeList::FocusedNodeChanged, this, &TDrawTemplateEdit::UpdateButtons);
    on(btnAdd, &QPushButton::clicked, this, [this] { SetMode(Add); });
    on(btnRename, &QPushButton::clicked, this, [this] { SetMode(Rename); });
    on(btnCancel, &QPushButton::clicked, this, [this] { SetMode(None); });
    on(btnDelete, &QPushButton::clicked, this, &TDrawTemplateEdit::Delete);
    on(btnSave, &QPushButton::clicked, this, &TDrawTemplateEdit::Store);
    on(btnHelp, &QPushButton::clicked, this, [this] { ShowHelp(); });
    on(btnClose, &QPushButton::clicked, this, [this] { accept(); });
    LoadTemplates();
    SetFieldSize(cxTextName, templates_, "Name");
    SetMode(None);
}

void TDrawTemplateEdit::LoadTemplates()
{
    templates_ = Ask(&IDraw::GetTemplates, caseBook_);
    lvTemplates->Clear();
    for (Recordset rows = templates_; !rows.Eof(); rows.Next()) {
        TZVTreeListRow *const row = lvTemplates->AddRowAtLevel(0, rows.Text("Name"));
        row->GetCell(1)->SetText(InitialsOf(rows.Get<UserDataID>("CreatedBy")));
        row->GetCell(2)->SetText(rows.Text("Created"));
    }
    UpdateButtons();
}

void TDrawTemplateEdit::UpdateButtons()
{
    const int row = lvTemplates->GetSelectedRow();
    if (row >= 0)
        templates_.MoveTo(row + 1);
    btnDelete->setEnabled(row >= 0);
    btnRename->setEnabled(row >= 0);
}

void TDrawTemplateEdit::SetMode(Mode mode)
{
    mode_ = mode;
    SetFieldValue(cxTextName, mode == Add ? tr("[New template]") : mode == Rename ? templates_.Text("Name") : QString());
    SetFieldValue(cxMemoComment, mode == Rename ? templates_.Text("Comment") : QString());
    pnlNameComment->setVisible(mode != None);
    pnlList->setEnabled(mode == None);
    (mode == None ? btnClose : btnSave)->setDefault(true);
    if (mode == None)
        return lvTemplates->setFocus();
    cxTextName->selectAll();
    cxTextName->setFocus();
    layout()->activate();
    EnsureFormOnScreen(this);
}

void TDrawTemplateEdit::Store()
{
    const QString name = cxTextName->text(), comment = FieldText(cxMemoComment);
    if (lvTemplates->FindRow(0, name) >= 0) {
        Refuse(cxTextName, tr("Template with that name already exists. Please enter a different name"));
        return;
    }
    if (mode_ == Rename)
        Ask(&IDraw::RenameTemplate, templates_.Int("TemplateID"), name, comment);
    else if (mode_ == Add)
        add_(name, comment);
    SetMode(None);
    LoadTemplates();
}

void TDrawTemplateEdit::Delete()
{
    const int row = lvTemplates->GetSelectedRow();
    if (MessageDlgHelp(tr("Do you want to delete template %1?").arg(templates_.Text("Name")), mtConfirmation, mbOK | mbCancel, {}, mbCancel) != mrOk)
        return;
    Ask(&IDraw::DeleteTemplate, templates_.Int("TemplateID"));
    LoadTemplates();
    lvTemplates->SetSelectedRow(row - 1);
}

#include "moc_drawdialogs.cpp"
