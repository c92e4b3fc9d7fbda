#include "controls/popup.h"
#include "controls/lists/celltext.h"
#include "controls/paint.h"
#include "controls/style.h"

namespace {
std::optional<QPointF> pressedAt;                      // where the user pressed beside an open form that takes the keys

// A click beside an open form closes the form and still reaches what is below: "Save" saves, and a field gets the focus and the next words.
// The display alone would not pass the click on.
void PassOn(QPointF from, const QMouseEvent &release)
{
    const QPointF to = release.globalPosition();
    const QWidget *const under = QApplication::widgetAt(from.toPoint());
    const QPointer<QWindow> window = under ? under->window()->windowHandle() : nullptr;
    auto send = [&](QEvent::Type type, QPointF at, Qt::MouseButton button, Qt::MouseButtons buttons) {
        if (!window)
            return;
        QMouseEvent event(type, window->mapFromGlobal(at), at, button, buttons, release.modifiers());
        event.setTimestamp(release.timestamp());
        QCoreApplication::sendEvent(window, &event);
    };
    send(QEvent::MouseButtonPress, from, release.button(), release.button());
    if (to != from) {
        const int distance = QApplication::startDragDistance();
        QApplication::setStartDragDistance(std::numeric_limits<int>::max());        // the button is released already: nothing is dragged by it
        send(QEvent::MouseMove, to, Qt::NoButton, release.button());
        QApplication::setStartDragDistance(distance);
    }
    send(QEvent::MouseButtonRelease, to, release.button(), Qt::NoButton);
}
}

TZVfrmPopUp::TZVfrmPopUp(QWidget *owner, int style) : QWidget(owner, Qt::Tool | Qt::FramelessWindowHint), border_(style == 1)
{
    if (QGuiApplication::platformName().startsWith("wayland"))
        SetTakesKeysAtOnce();                           // Wayland puts windows of any other kind somewhere on the screen
    setBackgroundRole(QPalette::Base);
    auto *box = new QVBoxLayout(this);
    box->setContentsMargins(border_, border_, border_, border_);
    box->setSizeConstraint(QLayout::SetFixedSize);
}

TZVfrmPopUp *TZVfrmPopUp::CreatePopUp(QWidget *owner, int style)
{
    return new TZVfrmPopUp(owner, style);
}

void TZVfrmPopUp::SetContents(QWidget *contents)
{
    if (contents == contents_)
        return;
    if (contents_) {
        contents_->setParent(nullptr);
        contents_->deleteLater();                       // this may be called by the former contents
    }
    contents_ = contents;
    if (contents)
        layout()->addWidget(contents);
}

void TZVfrmPopUp::PopUp(QPoint point, int lineHeight)
{
    const QWidget *owner = parentWidget();
    const QPoint at = screenPoints_ || !owner ? point : owner->mapToGlobal(point);
    const QScreen *screen = QGuiApplication::screenAt(at - QPoint(0, lineHeight / 2));      // the point itself may lie below the edge
    const QRect area = (screen ? screen : owner ? owner->screen() : QGuiApplication::primaryScreen())->availableGeometry();
    layout()->activate();
    int y = at.y();
    if (y + height() > area.bottom() + 1)
        y = at.y() - lineHeight - height();
    if (y < area.top())
        y = std::max(area.top(), area.bottom() + 1 - height());
    move(std::max(area.left(), std::min(at.x(), area.right() + 1 - width())), y);
    result_ = mrNone;
    left_.invalidate();
    show();
    raise();
    if (windowType() != Qt::Popup)
        activateWindow();
}

void TZVfrmPopUp::PopUpBelow(const QWidget *control)
{
    const QPoint corner = control->mapToGlobal(QPoint(0, control->height()));
    PopUp(screenPoints_ || !parentWidget() ? corner : parentWidget()->mapFromGlobal(corner), control->height());
}

void TZVfrmPopUp::ClosePopUp(TModalResult result)
{
    if (!isVisible())
        return;
    result_ = result;
    const bool wasActive = isActiveWindow();
    hide();
    if (wasActive && parentWidget() && !WasLeft())
        parentWidget()->activateWindow();
    if (onPopHide_)
        guarded(this, std::function(onPopHide_));       // the handler may set another one
}

bool TZVfrmPopUp::WasLeft() const
{
    return left_.isValid() && left_.elapsed() < 300;
}

void TZVfrmPopUp::Leave(const QWidget *other)
{
    if (!isVisible() || !closeOnDeactivate_ || IsInside(this, other))
        return;
    left_.start();
    ClosePopUp();
}

bool TZVfrmPopUp::event(QEvent *event)
{
    if (event->type() == QEvent::WindowDeactivate)      // which window comes next is not known yet
        QTimer::singleShot(0, this, [this] { Leave(QApplication::activePopupWidget() ? QApplication::activePopupWidget() : QApplication::activeWindow()); });
    else if (event->type() == QEvent::Show)
        qApp->installEventFilter(this);
    else if (event->type() == QEvent::Hide)
        qApp->removeEventFilter(this);
    else if (windowType() == Qt::Popup && (event->type() == QEvent::MouseButtonPress || event->type() == QEvent::MouseButtonRelease))
        if (auto *const mouse = static_cast<QMouseEvent *>(event); !rect().contains(mouse->position().toPoint())) {
            if (event->type() == QEvent::MouseButtonPress) {
                pressedAt = mouse->globalPosition();
            } else if (const std::optional<QPointF> from = std::exchange(pressedAt, {})) {
                close();
                PassOn(*from, *mouse);
            }
            return true;
        }
    return QWidget::event(event);
}

// Without a window manager, as over VNC, a click on another window does not make it the active one.
bool TZVfrmPopUp::eventFilter(QObject *object, QEvent *event)
{
    if (event->type() == QEvent::MouseButtonPress && object->isWidgetType()) {
        auto *pressed = static_cast<QWidget *>(object);
        Leave(pressed);
        if (!isVisible())
            pressed->activateWindow();
    }
    return false;
}

void TZVfrmPopUp::keyPressEvent(QKeyEvent *event)
{
    if (event->key() == Qt::Key_Escape)
        return ClosePopUp();
    if (event->key() == Qt::Key_Return || event->key() == Qt::Key_Enter)
        for (QPushButton *button : findChildren<QPushButton *>())
            if (button->isDefault() && button->isVisible())
                return button->click();
    QWidget::keyPressEvent(event);
}

// The display closes a form that takes the keys when the user clicks elsewhere or a dialog comes.
void TZVfrmPopUp::closeEvent(QCloseEvent *event)
{
    if (windowType() == Qt::Popup)
        Leave(nullptr);
    QWidget::closeEvent(event);
}

void TZVfrmPopUp::paintEvent(QPaintEvent *)
{
    QPainter painter(this);
    painter.fillRect(rect(), Look().base);
    if (border_)
        PaintBox(&painter, rect(), {}, Look().hairline, 0);
}

bool IsInside(const QWidget *container, const QWidget *widget)
{
    while (widget && widget != container)
        widget = widget->parentWidget();
    return widget;
}

void CloseHost(QWidget *frame, TModalResult result)
{
    for (QWidget *host = frame; host; host = host->parentWidget()) {
        if (auto *form = qobject_cast<TZVfrmPopUp *>(host))
            return form->ClosePopUp(result);
        if (auto *dialog = qobject_cast<QDialog *>(host))
            return dialog->done(result);
    }
}

void SetPopUpRows(TZVfrmPopUp *form, const QList<QStringList> &rows, int current, std::function<void(int row)> choose)
{
    if (rows.isEmpty())
        return form->SetContents(nullptr);
    auto *list = new QTreeWidget;
    list->setHeaderHidden(true);
    list->setRootIsDecorated(false);
    list->setAllColumnsShowFocus(true);
    list->setUniformRowHeights(true);
    list->setFrameShape(QFrame::NoFrame);
    list->setColumnCount(int(rows[0].size()));
    list->header()->setStretchLastSection(false);
    for (const QStringList &row : rows)
        list->addTopLevelItem(new QTreeWidgetItem(row));
    int width = list->verticalScrollBar()->sizeHint().width();
    for (int column = 0; column < list->columnCount(); ++column) {
        list->resizeColumnToContents(column);
        list->setColumnWidth(column, list->columnWidth(column) + 8);
        width += list->columnWidth(column);
    }
    constexpr int most = 12;
    list->setFixedSize(width, list->sizeHintForRow(0) * std::min<int>(most, int(rows.size())));
    list->setCurrentItem(list->topLevelItem(current));
    auto chosen = [=](QTreeWidgetItem *item) {
        if (!form->isVisible() || !choose)
            return;
        const int row = list->indexOfTopLevelItem(item);
        form->ClosePopUp(mrOk);
        choose(row);
    };
    on(list, &QTreeWidget::itemClicked, form, chosen);
    on(list, &QTreeWidget::itemActivated, form, chosen);
    form->SetContents(list);
}

DropControl::DropControl(QWidget *parent) : QAbstractButton(parent)
{
    setFocusPolicy(Qt::StrongFocus);
    setAttribute(Qt::WA_Hover);
    on(this, &QAbstractButton::clicked, this, [this] {
        if (std::exchange(pressCloses_, false))
            form_->ClosePopUp();
        else
            DropDown();
    });
}

TZVfrmPopUp *DropControl::GetPopUp()
{
    if (!form_) {
        form_ = TZVfrmPopUp::CreatePopUp(this);
        form_->SetOnPopHide([this] { emit CloseUp(form_); });
    }
    return form_;
}

void DropControl::DropDown()
{
    if (!isEnabled() || !CanDrop() || GetPopUp()->isVisible())
        return;
    emit PopUp(form_);
    Fill(form_);
    if (form_->GetContents())
        form_->PopUpBelow(this);
}

QString DropControl::ShortText(int width) const
{
    return CutText(text(), fontMetrics(), width);
}

bool DropControl::event(QEvent *event)
{
    if (event->type() == QEvent::ToolTip && toolTip().isEmpty() && width() < sizeHint().width()) {
        QToolTip::showText(static_cast<QHelpEvent *>(event)->globalPos(), text().toHtmlEscaped(), this);
        return true;
    }
    return QAbstractButton::event(event);
}

void DropControl::mousePressEvent(QMouseEvent *event)
{
    // The click on this button that has just closed the open form must not open it again.
    pressCloses_ = form_ && (form_->isVisible() || form_->WasLeft());
    QAbstractButton::mousePressEvent(event);
}

void DropControl::keyPressEvent(QKeyEvent *event)
{
    const bool opens = event->key() == Qt::Key_F4 || (event->key() == Qt::Key_Down && event->modifiers() & Qt::AltModifier)
        || event->key() == Qt::Key_Return || event->key() == Qt::Key_Enter;
    if (opens && CanDrop())
        DropDown();
    else
        QAbstractButton::keyPressEvent(event);
}

TZVDropFormLabel::TZVDropFormLabel(QWidget *parent) : DropControl(parent)
{
    setSizePolicy(QSizePolicy::Maximum, QSizePolicy::Fixed);
}

void TZVDropFormLabel::SetShowButton(bool on)
{
    showButton_ = on;
    setFocusPolicy(on ? Qt::StrongFocus : Qt::NoFocus);
    updateGeometry();
    update();
}

void TZVDropFormLabel::SetDue(bool on)
{
    due_ = on;
    QFont font;
    font.setBold(on);
    setFont(font);
    updateGeometry();
    update();
}

QSize TZVDropFormLabel::sizeHint() const
{
    const int width = fontMetrics().horizontalAdvance(text()) + 1 + (icon().isNull() ? 0 : 20) + (showButton_ ? 16 : 0);
    return {width + 2 * (due_ ? 2 * margin : margin), due_ ? 26 : 20};
}

QSize TZVDropFormLabel::minimumSizeHint() const
{
    return {std::min(sizeHint().width(), 60), sizeHint().height()};
}

void TZVDropFormLabel::paintEvent(QPaintEvent *)
{
    const ColourScheme &look = Look();
    QPainter painter(this);
    if (due_)
        PaintBox(&painter, rect(), look.dueFill, {});
    else if (showButton_ && isEnabled() && underMouse())
        PaintBox(&painter, rect(), look.idleSelection, {});
    const int side = due_ ? 2 * margin : margin;
    QRect area = rect().adjusted(side, 0, -side, 0);
    if (showButton_) {
        PaintChevron(&painter, {area.right() - 11, area.y(), 12, area.height()}, Way::Down, isEnabled() ? look.text : look.quiet);
        area.setRight(area.right() - 16);
    }
    if (!icon().isNull()) {
        icon().paint(&painter, area.x(), area.y() + (area.height() - 16) / 2, 16, 16);
        area.setLeft(area.left() + 20);
    }
    painter.setPen(due_ ? look.due : palette().color(QPalette::WindowText));
    painter.drawText(area, Qt::AlignLeft | Qt::AlignVCenter, ShortText(area.width()));
    if (hasFocus())
        PaintBox(&painter, rect(), {}, look.accent, 3, 1.5);
}

TZVEditDropDown::TZVEditDropDown(QWidget *parent) : DropControl(parent)
{
    setSizePolicy(QSizePolicy::Preferred, QSizePolicy::Fixed);
}

QSize TZVEditDropDown::sizeHint() const
{
    return {190, 24};
}

void TZVEditDropDown::paintEvent(QPaintEvent *)
{
    QStylePainter painter(this);
    QStyleOptionComboBox option;
    option.initFrom(this);
    option.subControls = QStyle::SC_All;
    painter.drawComplexControl(QStyle::CC_ComboBox, option);
    painter.setPen(palette().color(isEnabled() ? QPalette::Active : QPalette::Disabled, QPalette::Text));
    const QRect area = rect().adjusted(6, 0, -20, 0);
    painter.drawText(area, Qt::AlignLeft | Qt::AlignVCenter, ShortText(area.width()));
}

TZVDropDownButton::TZVDropDownButton(QWidget *parent) : DropControl(parent)
{
    setSizePolicy(QSizePolicy::Fixed, QSizePolicy::Fixed);
}

void TZVDropDownButton::AddItem(const QString &text, int id)
{
    items_.append({text, id, false});
}

void TZVDropDownButton::SetCheckedItems(const QList<int> &ids)
{
    for (Item &item : items_)
        item.checked = ids.contains(item.id);
}

QList<int> TZVDropDownButton::GetCheckedItems() const
{
    QList<int> ids;
    for (const Item &item : items_)
        if (item.checked && item.id != own_)
            ids << item.id;
    return ids;
}

bool TZVDropDownButton::CheckedDiffers(const QList<int> &ids) const
{
    QSet<int> others(ids.begin(), ids.end());
    if (own_)
        others.remove(*own_);
    const QList<int> checked = GetCheckedItems();
    return QSet<int>(checked.begin(), checked.end()) != others;
}

void TZVDropDownButton::Fill(TZVfrmPopUp *form)
{
    if (items_.isEmpty())
        return form->SetContents(nullptr);
    std::ranges::stable_partition(items_, [this](const Item &item) { return item.id == own_; });
    auto *list = new QListWidget;
    list->setFrameShape(QFrame::NoFrame);
    for (const Item &item : items_) {
        auto *line = new QListWidgetItem(item.text, list);
        line->setCheckState(item.checked || item.id == own_ ? Qt::Checked : Qt::Unchecked);
        line->setFlags(item.id == own_ ? Qt::ItemIsEnabled | Qt::ItemIsSelectable : Qt::ItemIsEnabled | Qt::ItemIsSelectable | Qt::ItemIsUserCheckable);
    }
    constexpr int most = 16;
    list->setFixedSize(std::max(200, list->sizeHintForColumn(0) + 24), list->sizeHintForRow(0) * std::min<int>(most, int(items_.size())));
    list->setCurrentRow(0);
    on(list, &QListWidget::itemChanged, this, [=, this](QListWidgetItem *line) { items_[list->row(line)].checked = line->checkState() == Qt::Checked; });
    on(list, &QListWidget::itemActivated, form, [form] { form->ClosePopUp(mrOk); });
    form->SetContents(list);
}

QSize TZVDropDownButton::sizeHint() const
{
    return {iconSize().width() + 24, 26};
}

void TZVDropDownButton::paintEvent(QPaintEvent *)
{
    QStylePainter painter(this);
    QStyleOption option;
    option.initFrom(this);
    option.state.setFlag(QStyle::State_Sunken, isDown());
    if (isEnabled())        // there is more than the pages show: an allergy too, maybe
        PaintBox(&painter, rect(), Look().dueFill, Look().dueLine);
    painter.drawPrimitive(QStyle::PE_PanelButtonTool, option);
    icon().paint(&painter, {{4, (height() - iconSize().height()) / 2}, iconSize()}, Qt::AlignCenter, isEnabled() ? QIcon::Normal : QIcon::Disabled);
    PaintChevron(&painter, {width() - 15, 0, 12, height()}, Way::Down, isEnabled() ? Look().text : Look().quiet);
    if (hasFocus())
        PaintBox(&painter, rect(), {}, Look().accent, 3, 1.5);
}
