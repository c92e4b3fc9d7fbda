#include "controls/richtext/richpreview.h"
#include "controls/imagelists.h"
#include "controls/richtext/columns.h"
#include "controls/style.h"
#include "core/base/dates.h"
#include "core/base/guarded.h"
#include "core/session/framedata.h"

namespace {
constexpr int side = 6, widestLabel = 200, labelGap = 12, edges = 30;     // of the text and its cells

// A wide table goes on below: the sentences beside it would end beyond the edge of half a page.
QString Folded(QString text)
{
    return text.contains('\t') ? FoldedTable(text.replace("\r\n", "\n").split('\n'), casebookRoom).join('\n') : text;
}

// Labels are quiet, as beside all shown values.
int LabelStyle()
{
    RichStyleSheet &sheet = TdmRichViewStyle::RVStyle();
    int style = sheet.FindText(u"PreViewLabel");
    if (style < 0) {
        style = int(sheet.text.size());
        sheet.text << RichTextStyle{.name = "PreViewLabel"};
    }
    sheet.text[style].color = Look().quiet;
    return style;
}

// The scroll bar of the strip in which the preview stands.
QScrollBar *StripBar(const TfrmPreViewRich &preview)
{
    const QWidget *const viewport = preview.parentWidget();
    const auto *const strip = viewport ? qobject_cast<QScrollArea *>(viewport->parentWidget()) : nullptr;
    return strip ? strip->verticalScrollBar() : nullptr;
}

constexpr char readText[] = "readText", readPlace[] = "readPlace";

// Two records can have the same text. The sign state does not count, so that signing does not scroll back.
QString WhatIsRead(const TfrmPreViewRich &preview)
{
    QStringList texts{preview.RichView1->toPlainText()};
    for (int i = 0; i < 3; ++i)
        if (const TZVPanelColumn *const column = preview.Head->GetColumn(i))
            texts << column->GetCaption();
    return texts.join('\n');
}
}

TfrmPreViewRich::TfrmPreViewRich(QWidget *parent) : QWidget(parent), Head(new TZVPanelHead), RichView1(new TRichView)
{
    auto *box = new QVBoxLayout(this);
    box->setContentsMargins(0, 0, 0, 0);
    box->setSpacing(0);
    box->addWidget(Head);
    auto *line = new QHBoxLayout;
    line->setContentsMargins(side, 0, side, 0);
    line->addWidget(RichView1);
    box->addLayout(line);
    setSizePolicy(QSizePolicy::Expanding, QSizePolicy::Fixed);
    RichView1->setObjectName("RichView1");
    RichView1->setVerticalScrollBarPolicy(Qt::ScrollBarAlwaysOff);
    RichView1->viewport()->setAutoFillBackground(false);        // the ground is that of the strip or page
    RichView1->hide();
    on(RichView1, &TRichView::Jump, this, [this](int tag, const QString &jumpText) {
        if (OnJump)
            OnJump(RichView1, tag, jumpText);
    });
    on(RichView1->Document().documentLayout(), &QAbstractTextDocumentLayout::documentSizeChanged, this, &TfrmPreViewRich::Fit);
    Head->installEventFilter(this);
    ClearRows();
}

void TfrmPreViewRich::BeginUpdate()
{
    pending_ = Deleted = false;
    ClearRows();
    update_.emplace(&RichView1->Document());
}

void TfrmPreViewRich::EndUpdate()
{
    pending_ = false;
    FillHead();
    if (const RichTable table = GetTable()) {
        using Length = QTextLength;
        table.SetWidths({Length(Length::FixedLength, labelWidth_), Length(Length::FixedLength, 1), Length(), Length()});
    }
    update_.reset();
    const int rows = RoomForRows(QTextCursor(&RichView1->Document()));
    RichView1->setMinimumWidth(rows ? labelWidth_ + rows + edges : 0);      // rows that wrap would leave their days: they can be scrolled
    RichView1->moveCursor(QTextCursor::Start);
    RichView1->SetCrossedOut(Deleted);
    RichView1->setVisible(!empty_);
    Fit();
    // A list that is read again, because a colleague has written something, must not take the reader back to the beginning.
    if (QScrollBar *const bar = StripBar(*this); bar && WhatIsRead(*this) == property(readText).toString())
        bar->setValue(property(readPlace).toInt());
}

void TfrmPreViewRich::FillLater()
{
    if (IsUpdating() || std::exchange(pending_, true))
        return;
    QTimer::singleShot(0, this, [this] {
        if (pending_)
            guarded(this, [this] { EndUpdate(); });
    });
}

// A table that is made within an update has to be found there.
void TfrmPreViewRich::MakeAnew(const std::function<void()> &make)
{
    const bool isUpdating = IsUpdating();
    update_.reset();
    make();
    if (isUpdating)
        update_.emplace(&RichView1->Document());
}

void TfrmPreViewRich::ClearRows()
{
    if (const QScrollBar *const bar = StripBar(*this); bar && !empty_) {
        setProperty(readText, WhatIsRead(*this));
        setProperty(readPlace, bar->value());
    }
    MakeAnew([this] {
        RichView1->Clear();
        RichView1->Writer().AddTable(1, 4);
    });
    empty_ = true;
    labelWidth_ = 0;
}

void TfrmPreViewRich::ClearPreview()
{
    update_.reset();
    pending_ = Deleted = false;
    RichView1->hide();
    ClearRows();
    Head->SetImage({});
    for (int i = 0; TZVPanelColumn *column = Head->GetColumn(i); ++i) {
        column->SetCaption({});
        column->SetImage({});
    }
    Fit();
}

RichTable TfrmPreViewRich::GetTable() const
{
    return RichView1->Document().Tables().value(0);
}

int TfrmPreViewRich::NextRow()
{
    RichTable table = GetTable();
    if (!table) {                                       // the caller has taken away the last row
        MakeAnew([this] { RichView1->Writer().AddTable(1, 4); });
        return 0;
    }
    if (!empty_)
        table.InsertRows(table.Rows(), 1);
    return table.Rows() - 1;
}

RichWriter TfrmPreViewRich::Row(int row, const QString &label, const QString &jumpText, int tag)
{
    const RichTable table = GetTable();
    const bool isLink = tag > 0 || !jumpText.isEmpty();
    const int style = isLink ? int(rtLink) : LabelStyle();
    empty_ = false;
    table.ClearCell(row, 0);
    table.ClearCell(row, 2);
    table.Cell(row, 0).AddText(label, style, rpText, tag, jumpText);
    const int width = QFontMetrics(RichView1->Document().Sheet().Font(style)).horizontalAdvance(label) + labelGap;
    labelWidth_ = std::max(labelWidth_, std::min(width, widestLabel));
    FillLater();
    return table.Cell(row, 2);
}

void TfrmPreViewRich::SetTextRow(int row, const QString &label, const QString &text)
{
    if (row == 0 && !IsUpdating() && !pending_ && !empty_)
        ClearRows();
    Row(!empty_ && row >= 0 && row < GetTable().Rows() ? row : NextRow(), label).AddText(Folded(text));
}

void TfrmPreViewRich::SetGraphicRow(int row, const QString &label, const QImage &picture)
{
    if (row == 0 && !IsUpdating() && !pending_ && !empty_)
        ClearRows();
    Row(!empty_ && row >= 0 && row < GetTable().Rows() ? row : NextRow(), label).AddPicture(picture, rpText);
}

void TfrmPreViewRich::AddTextRow(const QString &label, const QString &text, const QString &jumpText, int tag)
{
    Row(NextRow(), label, jumpText, tag).AddText(Folded(text));
}

void TfrmPreViewRich::AddGraphicRow(const QString &label, const QImage &picture, const QString &jumpText, int tag)
{
    Row(NextRow(), label, jumpText, tag).AddPicture(picture, rpText);
}

RichWriter TfrmPreViewRich::AddTableRow(const QString &label)
{
    return Row(NextRow(), label);
}

void TfrmPreViewRich::AddControlRow(const QString &label, QWidget *control, const QString &jumpText, int tag)
{
    control->setParent(RichView1->viewport());
    Row(NextRow(), label, jumpText, tag).AddControl(control, rpText);
}

RichWriter TfrmPreViewRich::BeginText()
{
    MakeAnew([this] { RichView1->Clear(); });
    empty_ = false;
    FillLater();
    return RichView1->Writer();
}

void TfrmPreViewRich::Fit()
{
    if (std::exchange(fitting_, true))
        return;
    const int width = this->width() - 2 * side;
    for (const QPointer<QWidget> &control : RichView1->Document().Controls()) {
        const int room = std::max(100, width - labelWidth_ - 24);
        if (auto *inner = qobject_cast<TfrmPreViewRich *>(control)) {
            inner->resize(std::max(room, inner->RichView1->minimumWidth() + 2 * side), inner->height());
            inner->Fit();
        } else {
            const QSize size = control->sizeHint().expandedTo(control->minimumSize());
            control->resize(std::min(size.width(), room), size.height());
        }
    }
    int height = Head->isHidden() ? 0 : Head->sizeHint().height();
    if (!RichView1->isHidden()) {
        const QSize text = RichView1->Document().SizeFor(width);
        height += text.height() + (text.width() > width ? RichView1->horizontalScrollBar()->sizeHint().height() : 0);
    }
    setFixedHeight(height);
    fitting_ = false;
}

void TfrmPreViewRich::resizeEvent(QResizeEvent *)
{
    Fit();
}

bool TfrmPreViewRich::eventFilter(QObject *object, QEvent *event)
{
    if (object == Head && (event->type() == QEvent::ShowToParent || event->type() == QEvent::HideToParent))
        Fit();
    return QWidget::eventFilter(object, event);
}

TfrmDataRowPreViewRich::TfrmDataRowPreViewRich(QWidget *parent) : TfrmPreViewRich(parent)
{
    Head->SetCols(5);
}

void TfrmDataRowPreViewRich::SetCaption(const QString &caption) { caption_ = caption, FillLater(); }
void TfrmDataRowPreViewRich::SetDataDate(DateTime date) { date_ = date, FillLater(); }
void TfrmDataRowPreViewRich::SetUseTime(bool on) { useTime_ = on, FillLater(); }
void TfrmDataRowPreViewRich::SetOwnedBy(const QString &initials) { ownedBy_ = initials, FillLater(); }
void TfrmDataRowPreViewRich::SetPrivate(bool on) { private_ = on, FillLater(); }
void TfrmDataRowPreViewRich::SetSignState(int index) { signState_ = index, FillLater(); }

void TfrmDataRowPreViewRich::FillHead()
{
    Head->GetColumn(0)->SetCaption(caption_);
    Head->GetColumn(1)->SetCaption(DateToDisplayString(useTime_, date_));
    Head->GetColumn(2)->SetCaption(ownedBy_);
    Head->GetColumn(3)->SetCaption(SignStateText(signState_));
    Head->GetColumn(3)->SetImage(signState_ < 0 ? QIcon() : Icon("sign" + QString::number(signState_)));
    Head->GetColumn(3)->SetColor(signState_ == 2 || signState_ == 3 ? Look().due : QColor());
    Head->GetColumn(4)->SetCaption(private_ ? tr("Private") : QString());
    Head->GetColumn(4)->SetImage(private_ ? Icon("lock") : QIcon());
}

void TfrmDataRowPreViewRich::LoadDataRowInfo(const Recordset &row)
{
    if (!IsUpdating())
        ClearRows();                                    // nothing stays of another record or version
    const auto number = [&](const char *field) { return row.HasField(QString::fromLatin1(field)) ? row.Int(field) : 0; };
    date_ = row.HasField(u"DataDate") ? row.Date("DataDate") : EmptyDate;
    useTime_ = number("UseTime");
    ownedBy_ = FrameData() && number("OwnedBy") > 0 ? FrameData()->GetUser(UserDataID(number("OwnedBy"))).initial : QString();
    private_ = number("Private");
    signState_ = row.IsEmpty() ? -1 : GetSignStateImageIndex(number("Version"), number("FirstSignedVersion"), number("SignedBy"), number("Draft"));
    Deleted = number("Deleted");
    if (row.HasField(u"ImportedFrom") && !row.IsEmpty() && !row.IsNull("ImportedFrom"))
        AddTextRow(tr("Imported:"), row.Text("ImportedFrom"));
    FillLater();
}

void TfrmDataRowPreViewRich::ClearPreview()
{
    TfrmPreViewRich::ClearPreview();
    caption_ = ownedBy_ = QString();
    date_ = EmptyDate;
    signState_ = -1;
    useTime_ = private_ = false;
}

QScrollArea *ScrollPreview(QWidget *preview)
{
    auto *area = new QScrollArea;
    area->setFrameShape(QFrame::NoFrame);
    area->setWidgetResizable(true);
    area->viewport()->setAutoFillBackground(false);
    area->setWidget(preview);
    preview->setAutoFillBackground(false);              // setWidget turns it on
    return area;
}
