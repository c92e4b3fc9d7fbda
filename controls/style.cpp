#include "controls/style.h"
#include "controls/lists/celltext.h"
#include "controls/paint.h"
#include "controls/richtext/columns.h"
#include "controls/richtext/richstyle.h"

namespace {
ColourScheme &Current()
{
    static ColourScheme scheme = MakeScheme(csZRK, {});
    return scheme;
}

// Left to Qt, a button is pressed a tenth of a second after its letter, and after all keys that wait: a user who signed a record by Alt and then
// pressed "Down" had signed the next record, words typed after "Save" stood in the note, and "When necessary" was not yet ticked when the drug was
// saved. Drop-down lists are left to Qt.
bool PressesAtOnce(QWidget *widget, QEvent *event)
{
    auto *const button = qobject_cast<QAbstractButton *>(widget);
    const auto *const push = qobject_cast<QPushButton *>(widget);
    const auto *const tool = qobject_cast<QToolButton *>(widget);
    if (!button || (push && push->menu()) || (tool && tool->menu()) || static_cast<QShortcutEvent *>(event)->isAmbiguous())
        return false;
    if (!push && !tool)                 // a box takes the focus
        button->setFocus(Qt::ShortcutFocusReason);
    button->click();
    return true;
}

// Texts, order and field widths are all that forms say; everything else about their look stands here.
class Style : public QProxyStyle {
public:
    Style() : QProxyStyle("Fusion") {}

    QPalette standardPalette() const override
    {
        const ColourScheme &look = Look();
        QPalette palette(look.window, look.window);
        for (auto role : {QPalette::WindowText, QPalette::Text, QPalette::ButtonText, QPalette::HighlightedText, QPalette::ToolTipText}) {
            palette.setColor(role, look.text);
            palette.setColor(QPalette::Disabled, role, look.quiet);
        }
        palette.setColor(QPalette::Base, look.base);
        palette.setColor(QPalette::Disabled, QPalette::Base, look.window);
        palette.setColor(QPalette::AlternateBase, look.stripes ? look.stripe : look.base);
        palette.setColor(QPalette::Button, look.heading);
        palette.setColor(QPalette::Highlight, look.selection);
        palette.setColor(QPalette::Inactive, QPalette::Highlight, look.idleSelection);
        palette.setColor(QPalette::Disabled, QPalette::Highlight, look.idleSelection);
        palette.setColor(QPalette::Link, look.accent);
        palette.setColor(QPalette::LinkVisited, look.accent);
        palette.setColor(QPalette::BrightText, look.warning);
        palette.setColor(QPalette::PlaceholderText, look.quiet);
        palette.setColor(QPalette::ToolTipBase, look.preview);
        palette.setColor(QPalette::Light, look.base);
        palette.setColor(QPalette::Midlight, look.grid);
        palette.setColor(QPalette::Mid, look.hairline);
        palette.setColor(QPalette::Dark, look.edge);
        return palette;
    }

    using QProxyStyle::polish;
    void polish(QWidget *widget) override
    {
        QProxyStyle::polish(widget);
        if (qobject_cast<QAbstractButton *>(widget) || qobject_cast<QTabBar *>(widget) || qobject_cast<QScrollBar *>(widget))
            widget->setAttribute(Qt::WA_Hover);
        if (qobject_cast<QAbstractScrollArea *>(widget) || qobject_cast<QLineEdit *>(widget) || qobject_cast<QTabBar *>(widget) || IgnoresWheel(widget)
            || qobject_cast<QAbstractButton *>(widget))
            widget->installEventFilter(this);
        if (IgnoresWheel(widget) && widget->focusPolicy() == Qt::WheelFocus)
            widget->setFocusPolicy(Qt::StrongFocus);
        // Labels show texts of records literally, since a "<b>" there was typed. Hints are escaped by the code that sets them.
        if (auto *label = qobject_cast<QLabel *>(widget); label && label->textFormat() == Qt::AutoText && !label->inherits("QTipLabel"))
            label->setTextFormat(Qt::PlainText);
        FitMemo(widget);
        if (auto *const memo = qobject_cast<QPlainTextEdit *>(widget)) {
            connect(memo->document(), &QTextDocument::contentsChanged, this, [memo] { LineUpField(*memo); });
            LineUpField(*memo);
        }
        // What the edge of a list or page cuts has another look, so what was painted there cannot just be moved.
        if (auto *const area = qobject_cast<QAbstractScrollArea *>(widget)) {
            const auto paint = [area] {
                for (QWidget *const part : area->findChildren<QWidget *>())
                    part->update();
            };
            connect(area->horizontalScrollBar(), &QScrollBar::valueChanged, this, paint);
            connect(area->horizontalScrollBar(), &QScrollBar::rangeChanged, this, paint);
        }
    }
    void unpolish(QWidget *widget) override
    {
        widget->removeEventFilter(this);
        if (const auto *const area = qobject_cast<QAbstractScrollArea *>(widget))
            area->horizontalScrollBar()->disconnect(this);
        if (auto *const memo = qobject_cast<QPlainTextEdit *>(widget))
            memo->document()->disconnect(this);
        QProxyStyle::unpolish(widget);
    }

    bool eventFilter(QObject *object, QEvent *event) override
    {
        auto *widget = static_cast<QWidget *>(object);
        switch (event->type()) {
        case QEvent::FocusIn: case QEvent::FocusOut:            // the frame shows the focus
            widget->update();
            break;
        case QEvent::Wheel:
            // Scrolling a form must not change a dose that happens to lie under the mouse.
            if (IgnoresWheel(widget)) {
                event->ignore();
                return true;
            }
            break;
        case QEvent::ReadOnlyChange:
            FitMemo(widget);
            break;
        case QEvent::Resize: case QEvent::FontChange:
            if (auto *const memo = qobject_cast<QPlainTextEdit *>(widget))
                LineUpField(*memo);
            break;
        case QEvent::Shortcut:
            return PressesAtOnce(widget, event);
        case QEvent::KeyPress:
            if (auto *const pages = qobject_cast<QTabBar *>(widget); pages && TurnPage(*pages, static_cast<QKeyEvent *>(event)->key()))
                return true;
            break;
        default:
            break;
        }
        return QProxyStyle::eventFilter(object, event);
    }

    int pixelMetric(PixelMetric metric, const QStyleOption *option, const QWidget *widget) const override
    {
        switch (metric) {
        case PM_LayoutLeftMargin: case PM_LayoutRightMargin: case PM_LayoutTopMargin: case PM_LayoutBottomMargin:
            return widget && widget->isWindow() ? 16 : 8;
        case PM_LayoutHorizontalSpacing: return 8;
        case PM_LayoutVerticalSpacing: return 6;
        case PM_SmallIconSize: case PM_ButtonIconSize: case PM_ToolBarIconSize: case PM_ListViewIconSize: case PM_TabBarIconSize: return 16;
        case PM_MessageBoxIconSize: return 32;
        case PM_IndicatorWidth: case PM_IndicatorHeight: case PM_ExclusiveIndicatorWidth: case PM_ExclusiveIndicatorHeight: return 15;
        case PM_ScrollBarExtent: return 12;
        case PM_ScrollBarSliderMin: return 24;
        case PM_DefaultFrameWidth: return 1;
        case PM_ToolBarItemSpacing: return 2;
        case PM_ToolBarItemMargin: return 3;
        case PM_ToolBarFrameWidth: return 0;
        case PM_ToolBarSeparatorExtent: return 9;
        case PM_TabBarTabHSpace: return 20;
        case PM_TabBarTabVSpace: return 10;
        case PM_TabBarTabOverlap: case PM_TabBarBaseOverlap: case PM_TabBarTabShiftVertical: case PM_TabBarTabShiftHorizontal: return 0;
        case PM_TabCloseIndicatorWidth: case PM_TabCloseIndicatorHeight: return 14;
        case PM_TreeViewIndentation: return 16;
        case PM_SplitterWidth: return 6;
        case PM_FocusFrameHMargin:      // before the text of a row: clear of the bar of the selected one
            return IsPlainList(widget) ? 7 : QProxyStyle::pixelMetric(metric, option, widget);
        case PM_HeaderMargin: return 4;
        case PM_HeaderDefaultSectionSizeVertical: return 22;
        case PM_MenuBarItemSpacing: return 0;
        case PM_ButtonShiftHorizontal: case PM_ButtonShiftVertical: return 0;
        default: return QProxyStyle::pixelMetric(metric, option, widget);
        }
    }

    int styleHint(StyleHint hint, const QStyleOption *option, const QWidget *widget, QStyleHintReturn *data) const override
    {
        switch (hint) {
        case SH_EtchDisabledText: case SH_ItemView_ActivateItemOnSingleClick: case SH_ComboBox_Popup: case SH_DialogButtonBox_ButtonsHaveIcons: return 0;
        case SH_ComboBox_AllowWheelScrolling: case SH_TabBar_AllowWheelScrolling: return 0;
        case SH_ItemView_ShowDecorationSelected: return 1;
        case SH_FormLayoutLabelAlignment: return Qt::AlignLeft;
        case SH_FormLayoutFieldGrowthPolicy: return QFormLayout::ExpandingFieldsGrow;
        case SH_FormLayoutWrapPolicy: return QFormLayout::DontWrapRows;
        case SH_FormLayoutFormAlignment: return Qt::AlignLeft | Qt::AlignTop;
        case SH_DialogButtonLayout: return QDialogButtonBox::WinLayout;
        case SH_TabBar_Alignment: return Qt::AlignLeft;
        case SH_ToolTip_WakeUpDelay: return 500;
        case SH_Table_GridLineColor: return int(Look().grid.rgb());
        default: return QProxyStyle::styleHint(hint, option, widget, data);
        }
    }

    QSize sizeFromContents(ContentsType type, const QStyleOption *option, const QSize &contents, const QWidget *widget) const override
    {
        const QSize size = QProxyStyle::sizeFromContents(type, option, contents, widget);
        switch (type) {
        case CT_PushButton:
            return {std::max(contents.width() + 24, static_cast<const QStyleOptionButton *>(option)->text.isEmpty() ? 26 : 80),
                    std::max(contents.height(), 26)};
        case CT_LineEdit: case CT_ComboBox: case CT_SpinBox:
            return {size.width(), std::max(contents.height(), 24)};
        case CT_ToolButton: {
            const auto *button = static_cast<const QStyleOptionToolButton *>(option);
            const bool text = button->toolButtonStyle != Qt::ToolButtonIconOnly;
            return {std::max(contents.width() + (text ? 14 : 8), 26) + (OpensMenu(button) ? 12 : 0), std::max(contents.height() + 6, 26)};
        }
        case CT_HeaderSection: return {size.width(), std::max(size.height(), 24)};
        case CT_ItemViewItem: return {size.width(), std::max(size.height(), 20)};
        case CT_MenuItem:
            return {size.width() + 8,
                    std::max(size.height(),
                             static_cast<const QStyleOptionMenuItem *>(option)->menuItemType == QStyleOptionMenuItem::Separator ? 7 : 24)};
        case CT_MenuBarItem: return {size.width() + 4, 26};
        case CT_GroupBox: return {contents.width(), contents.height() + GroupTitle(option) + 4};
        default: return size;
        }
    }

    QRect subElementRect(SubElement element, const QStyleOption *option, const QWidget *widget) const override
    {
        const QRect rect = QProxyStyle::subElementRect(element, option, widget);
        if (element == SE_LineEditContents && static_cast<const QStyleOptionFrame *>(option)->lineWidth)
            return rect.adjusted(3, 0, -3, 0);
        return rect;
    }

    QRect subControlRect(ComplexControl control, const QStyleOptionComplex *option, SubControl part, const QWidget *widget) const override
    {
        const QRect rect = option->rect;
        if (control == CC_GroupBox) {
            const int title = GroupTitle(option);
            const int box = option->subControls & SC_GroupBoxCheckBox ? 19 : 0;
            switch (part) {
            case SC_GroupBoxContents: return rect.adjusted(0, title + 4, 0, 0);
            case SC_GroupBoxCheckBox: return {rect.x(), rect.y(), 15, title};
            case SC_GroupBoxLabel: return {rect.x() + box, rect.y(), rect.width() - box, title};
            default: return rect;
            }
        }
        if (control == CC_ScrollBar) {
            const auto *bar = static_cast<const QStyleOptionSlider *>(option);
            const bool flat = bar->orientation == Qt::Horizontal;
            const int length = flat ? rect.width() : rect.height(), range = bar->maximum - bar->minimum;
            const int slider = range ? int(std::clamp<qint64>(qint64(length) * bar->pageStep / (qint64(range) + bar->pageStep),
                                                              std::min(24, length), length)) : length;
            const int at = sliderPositionFromValue(bar->minimum, bar->maximum, bar->sliderPosition, length - slider, bar->upsideDown);
            auto along = [&](int from, int size) { return flat ? QRect(from, 0, size, rect.height()) : QRect(0, from, rect.width(), size); };
            switch (part) {
            case SC_ScrollBarSlider: return along(at, slider);
            case SC_ScrollBarGroove: return along(0, length);
            case SC_ScrollBarSubPage: return along(0, at);
            case SC_ScrollBarAddPage: return along(at + slider, length - at - slider);
            default: return {};
            }
        }
        return QProxyStyle::subControlRect(control, option, part, widget);
    }

    QIcon standardIcon(StandardPixmap which, const QStyleOption *option, const QWidget *widget) const override
    {
        switch (which) {
        case SP_MessageBoxWarning: return Icon("warning");
        case SP_MessageBoxCritical: return Icon("error");
        case SP_MessageBoxInformation: return Icon("info");
        case SP_MessageBoxQuestion: return Icon("help");
        case SP_ArrowLeft: return Icon("left");
        case SP_ArrowRight: return Icon("right");
        case SP_ArrowUp: return Icon("up");
        case SP_ArrowDown: return Icon("down");
        default: return QProxyStyle::standardIcon(which, option, widget);
        }
    }

    void drawPrimitive(PrimitiveElement element, const QStyleOption *option, QPainter *painter, const QWidget *widget) const override
    {
        const ColourScheme &look = Look();
        const bool on = option->state & State_Enabled, hover = on && option->state & State_MouseOver, down = option->state & (State_Sunken | State_On);
        const bool focus = option->state & State_HasFocus;
        const QRect rect = option->rect;
        switch (element) {
        case PE_PanelButtonCommand: {
            const auto *button = qstyleoption_cast<const QStyleOptionButton *>(option);
            if (on && button && button->features & QStyleOptionButton::DefaultButton) {
                PaintBox(painter, rect, down ? look.accent.darker(130) : hover ? look.accent.darker(112) : look.accent, look.accent);
                if (focus)
                    PaintBox(painter, rect.adjusted(2, 2, -2, -2), {}, look.base, 2, 1.5);
            } else {
                PaintBox(painter, rect, !on ? look.window : down ? look.selection : hover ? look.stripe : look.base,
                         !on ? look.hairline : focus ? look.accent : look.edge, 3, focus ? 2 : 1);
            }
            return;
        }
        case PE_PanelButtonTool:
            if (on && (down || hover))
                PaintBox(painter, rect, down ? look.selection : QColor(look.accent.red(), look.accent.green(), look.accent.blue(), 26), down ? look.accent : QColor());
            return;
        case PE_FrameFocusRect:
            if (qobject_cast<const QPushButton *>(widget))              // the edge of a button shows the focus
                return;
            if (!widget || qobject_cast<const QAbstractItemView *>(widget)) {   // a tree asks for the frame of a row without naming itself
                painter->setPen(look.accent);
                painter->drawRect(rect.adjusted(0, 0, -1, -1));
            } else {
                PaintBox(painter, rect.adjusted(-1, -1, 1, 1), {}, look.accent, 3, 1.5);
            }
            return;
        case PE_PanelLineEdit: case PE_FrameLineEdit:
            if (const auto *frame = qstyleoption_cast<const QStyleOptionFrame *>(option); !frame || frame->lineWidth)
                Field(painter, rect, option->state, widget);
            return;
        case PE_Frame:
            if (qobject_cast<const QAbstractItemView *>(widget))
                PaintBox(painter, rect, {}, focus ? look.accent : look.hairline, 1);
            else
                PaintBox(painter, rect, {}, Edge(option->state, widget), 1, focus ? 2 : 1);
            return;
        case PE_PanelItemViewItem: {
            const auto *item = qstyleoption_cast<const QStyleOptionViewItem *>(option);
            if (option->state & State_MouseOver && widget && widget->window()->windowType() == Qt::Popup)
                painter->fillRect(rect, look.idleSelection);
            QProxyStyle::drawPrimitive(element, option, painter, widget);
            if (item && option->state & State_Selected && (item->viewItemPosition == QStyleOptionViewItem::Beginning
                                                           || item->viewItemPosition == QStyleOptionViewItem::OnlyOne
                                                           || item->viewItemPosition == QStyleOptionViewItem::Invalid))
                painter->fillRect(QRect(rect.topLeft(), QSize(3, rect.height())), look.accent);
            return;
        }
        case PE_IndicatorCheckBox: case PE_IndicatorItemViewItemCheck:
            PaintTick(painter, rect, option->state & State_NoChange ? Qt::PartiallyChecked : option->state & State_On ? Qt::Checked : Qt::Unchecked, on);
            return;
        case PE_IndicatorRadioButton: {
            const QRectF circle(rect.x() + (rect.width() - 13) / 2, rect.y() + (rect.height() - 13) / 2, 13, 13);
            const bool set = option->state & State_On;
            PaintBox(painter, circle, on ? look.base : look.window, !on ? look.hairline : set ? look.accent : look.edge, 6.5, set ? 1.5 : 1);
            if (set)
                PaintBox(painter, circle.adjusted(3.5, 3.5, -3.5, -3.5), on ? look.accent : look.quiet, {}, 3);
            return;
        }
        case PE_IndicatorBranch:
            if (option->state & State_Children)
                PaintChevron(painter, rect, option->state & State_Open ? Way::Down : Way::Right, look.quiet);
            return;
        case PE_IndicatorHeaderArrow:
            PaintChevron(painter, rect,
                         static_cast<const QStyleOptionHeader *>(option)->sortIndicator == QStyleOptionHeader::SortDown
                         ? Way::Up : Way::Down, look.accent);
            return;
        case PE_IndicatorArrowDown: case PE_IndicatorButtonDropDown: PaintChevron(painter, rect, Way::Down, on ? look.text : look.quiet); return;
        case PE_IndicatorArrowUp: PaintChevron(painter, rect, Way::Up, on ? look.text : look.quiet); return;
        case PE_IndicatorArrowRight: PaintChevron(painter, rect, Way::Right, on ? look.text : look.quiet); return;
        case PE_IndicatorArrowLeft: PaintChevron(painter, rect, Way::Left, on ? look.text : look.quiet); return;
        case PE_IndicatorTabClose:
            if (hover)
                PaintBox(painter, rect, look.selection, {});
            Icon("close").paint(painter, rect.adjusted(1, 1, -1, -1));
            return;
        case PE_IndicatorToolBarSeparator:
            painter->fillRect(QRect(rect.center().x(), rect.y() + 5, 1, rect.height() - 10), look.hairline);
            return;
        case PE_FrameStatusBarItem: painter->fillRect(QRect(rect.right(), rect.y() + 4, 1, rect.height() - 8), look.hairline); return;
        case PE_FrameTabBarBase: case PE_PanelStatusBar: case PE_IndicatorToolBarHandle: return;
        case PE_FrameTabWidget: painter->fillRect(rect, look.base); return;
        case PE_FrameMenu: PaintBox(painter, rect, {}, look.hairline, 0); return;
        case PE_PanelTipLabel: PaintBox(painter, rect, look.preview, look.hairline, 0); return;
        default: QProxyStyle::drawPrimitive(element, option, painter, widget);
        }
    }

    void drawControl(ControlElement element, const QStyleOption *option, QPainter *painter, const QWidget *widget) const override
    {
        const ColourScheme &look = Look();
        const QRect rect = option->rect;
        switch (element) {
        case CE_PushButtonLabel: {
            QStyleOptionButton button(*static_cast<const QStyleOptionButton *>(option));
            if (button.features & QStyleOptionButton::DefaultButton && button.state & State_Enabled)
                button.palette.setColor(QPalette::ButtonText, look.base);
            QProxyStyle::drawControl(element, &button, painter, widget);
            return;
        }
        case CE_ComboBoxLabel: {
            QStyleOptionComboBox choice(*static_cast<const QStyleOptionComboBox *>(option));
            const int icon = choice.currentIcon.isNull() ? 0 : choice.iconSize.width() + 4;
            choice.currentText = CutText(choice.currentText, painter->fontMetrics(),
                                         subControlRect(CC_ComboBox, &choice, SC_ComboBoxEditField, widget).width() - 2 - icon);
            QProxyStyle::drawControl(element, &choice, painter, widget);
            return;
        }
        case CE_ToolButtonLabel: {
            const auto *button = static_cast<const QStyleOptionToolButton *>(option);
            if (button->toolButtonStyle != Qt::ToolButtonTextBesideIcon || button->icon.isNull())
                break;
            const bool on = button->state & State_Enabled;
            const QSize size = button->iconSize;
            button->icon.paint(painter, QRect(rect.x() + 5, rect.y() + (rect.height() - size.height()) / 2, size.width(), size.height()),
                               Qt::AlignCenter, on ? QIcon::Normal : QIcon::Disabled);
            painter->setFont(button->font);
            drawItemText(painter, rect.adjusted(size.width() + 10, 0, 0, 0), Qt::AlignVCenter | Qt::AlignLeft | Qt::TextShowMnemonic,
                         button->palette, on, button->text, QPalette::ButtonText);
            return;
        }
        case CE_TabBarTabShape: {
            const QRect tab = rect;
            if (option->state & State_Selected) {
                painter->fillRect(tab, look.base);
                painter->fillRect(QRect(tab.x(), tab.y(), tab.width(), 3), TitleColor(widget));
            } else {
                painter->fillRect(tab.adjusted(0, 3, -1, 0), QColor(255, 255, 255, option->state & State_MouseOver ? 190 : 110));
            }
            return;
        }
        case CE_TabBarTabLabel: {
            QStyleOptionTab tab(*static_cast<const QStyleOptionTab *>(option));
            tab.rect.translate(0, 1);
            if (tab.state & State_HasFocus)
                PaintBox(painter, rect.adjusted(3, 5, -3, -2), {}, look.accent, 3, 1.5);
            tab.state &= ~State_HasFocus;
            QProxyStyle::drawControl(element, &tab, painter, widget);
            return;
        }
        case CE_ItemViewItem: {
            QStyleOptionViewItem item(*static_cast<const QStyleOptionViewItem *>(option));
            const int margin = pixelMetric(PM_FocusFrameHMargin, &item, widget) + 1;
            const QRect place = subElementRect(SE_ItemViewItemText, &item, widget).adjusted(margin, 0, -margin, 0);
            const QString text = std::exchange(item.text, {});
            QProxyStyle::drawControl(element, &item, painter, widget);
            const auto *const list = qobject_cast<const QAbstractItemView *>(widget);
            if (!list || text.isEmpty())
                return;
            painter->save();
            painter->setFont(item.font);
            painter->setPen(item.palette.color(item.state & State_Enabled ? QPalette::Normal : QPalette::Disabled,
                                               item.state & State_Selected ? QPalette::HighlightedText : QPalette::Text));
            PaintCellText(painter, list->viewport(), place, int(item.displayAlignment), text);
            painter->restore();
            return;
        }
        case CE_HeaderLabel: {
            const auto &header = *static_cast<const QStyleOptionHeader *>(option);
            const auto *const view = qobject_cast<const QHeaderView *>(widget);
            if (!view || !header.icon.isNull())
                break;
            QFont font = painter->font();
            font.setBold(font.bold() || header.state & State_On);           // over the current cell of a table
            painter->setFont(font);
            painter->setPen(header.palette.color(QPalette::ButtonText));
            return PaintCellText(painter, view->viewport(), rect, int(header.textAlignment), header.text);
        }
        case CE_HeaderSection:
            painter->fillRect(rect, option->state & State_MouseOver ? look.idleSelection : look.window);
            painter->fillRect(QRect(rect.x(), rect.bottom(), rect.width(), 1), look.hairline);
            painter->fillRect(QRect(rect.right(), rect.y() + 5, 1, rect.height() - 10), look.hairline);
            return;
        case CE_HeaderEmptyArea:
            painter->fillRect(rect, look.window);
            painter->fillRect(QRect(rect.x(), rect.bottom(), rect.width(), 1), look.hairline);
            return;
        case CE_ProgressBarGroove: PaintBox(painter, rect, look.heading, look.hairline); return;
        case CE_ProgressBarContents: {
            const auto *bar = static_cast<const QStyleOptionProgressBar *>(option);
            if (bar->maximum > bar->minimum)
                PaintBox(painter,
                         QRectF(rect.x(), rect.y(), double(rect.width()) * (bar->progress - bar->minimum) / (bar->maximum - bar->minimum),
                                rect.height()), look.selection, look.accent);
            return;
        }
        case CE_MenuItem: {
            const auto *item = static_cast<const QStyleOptionMenuItem *>(option);
            if (item->menuItemType == QStyleOptionMenuItem::Separator && item->text.isEmpty()) {
                painter->fillRect(QRect(rect.x() + 8, rect.center().y(), rect.width() - 16, 1), look.hairline);
                return;
            }
            break;
        }
        case CE_ToolBar: painter->fillRect(QRect(rect.x(), rect.bottom(), rect.width(), 1), look.hairline); return;
        case CE_Splitter:
            if (widget && widget->property("divider").toBool())
                PaintBox(painter, option->state & State_Horizontal ? rect.adjusted(0, -1, 0, 1) : rect.adjusted(-1, 0, 1, 0), look.window, look.hairline, 0);
            return;
        case CE_MenuBarEmptyArea: painter->fillRect(rect, look.window); return;
        case CE_MenuBarItem: {
            const auto *item = static_cast<const QStyleOptionMenuItem *>(option);
            painter->fillRect(rect, look.window);
            if (item->state & (State_Selected | State_Sunken))
                PaintBox(painter, rect.adjusted(0, 2, 0, -2), look.selection, {});
            drawItemText(painter, rect, Qt::AlignCenter | Qt::TextShowMnemonic, item->palette, item->state & State_Enabled, item->text, QPalette::WindowText);
            return;
        }
        default: break;
        }
        QProxyStyle::drawControl(element, option, painter, widget);
    }

    void drawComplexControl(ComplexControl control, const QStyleOptionComplex *option, QPainter *painter, const QWidget *widget) const override
    {
        const ColourScheme &look = Look();
        const bool on = option->state & State_Enabled;
        const QRect rect = option->rect;
        switch (control) {
        case CC_ComboBox:
            if (static_cast<const QStyleOptionComboBox *>(option)->frame)
                Field(painter, rect, option->state & ~State_ReadOnly, widget);
            PaintChevron(painter, QRect(rect.right() - 19, rect.y(), 18, rect.height()), Way::Down, on ? look.text : look.quiet);
            return;
        case CC_SpinBox: {
            const auto *box = static_cast<const QStyleOptionSpinBox *>(option);
            if (box->frame)
                Field(painter, rect, option->state, widget);
            if (box->buttonSymbols != QAbstractSpinBox::NoButtons) {
                PaintChevron(painter, proxy()->subControlRect(control, option, SC_SpinBoxUp, widget), Way::Up,
                             box->stepEnabled & QAbstractSpinBox::StepUpEnabled ? look.text : look.hairline);
                PaintChevron(painter, proxy()->subControlRect(control, option, SC_SpinBoxDown, widget), Way::Down,
                             box->stepEnabled & QAbstractSpinBox::StepDownEnabled ? look.text : look.hairline);
            }
            return;
        }
        case CC_ToolButton: {
            QStyleOptionToolButton button(*static_cast<const QStyleOptionToolButton *>(option));
            if (!OpensMenu(&button))
                break;
            // Fusion puts the arrow of a menu into the corner, over the text.
            drawPrimitive(PE_PanelButtonTool, &button, painter, widget);
            PaintChevron(painter, QRect(rect.right() - 14, rect.y(), 12, rect.height()), Way::Down, on ? look.text : look.quiet);
            button.rect.setRight(rect.right() - 12);
            drawControl(CE_ToolButtonLabel, &button, painter, widget);
            return;
        }
        case CC_GroupBox: {
            const auto *group = static_cast<const QStyleOptionGroupBox *>(option);
            const QRect title = subControlRect(control, option, SC_GroupBoxLabel, widget);
            if (group->subControls & SC_GroupBoxCheckBox)
                PaintTick(painter, subControlRect(control, option, SC_GroupBoxCheckBox, widget), group->state & State_On ? Qt::Checked : Qt::Unchecked, on);
            painter->setFont(TextFont(TextStyle::Bold));
            painter->setPen(on ? look.text : look.quiet);
            painter->drawText(title, Qt::AlignLeft | Qt::AlignVCenter | Qt::TextShowMnemonic, group->text);
            const int width = painter->fontMetrics().size(Qt::TextShowMnemonic, group->text).width();
            if (option->state & State_HasFocus)
                PaintBox(painter, QRect(title.x() - 2, title.y(), width + 4, title.height()), {}, look.accent, 3, 1.5);
            const int from = title.x() + (group->text.isEmpty() ? 0 : width + 8);
            painter->fillRect(QRect(from, title.center().y() + 1, title.right() - from + 1, 1), look.hairline);
            return;
        }
        case CC_ScrollBar: {
            const auto *bar = static_cast<const QStyleOptionSlider *>(option);
            painter->fillRect(rect, look.base);
            const QRect slider = subControlRect(control, option, SC_ScrollBarSlider, widget);
            if (bar->maximum > bar->minimum)
                PaintBox(painter, bar->orientation == Qt::Horizontal ? slider.adjusted(1, 3, -1, -3) : slider.adjusted(3, 1, -3, -1),
                         bar->state & (State_MouseOver | State_Sunken) ? look.quiet : look.hairline.darker(118), {});
            return;
        }
        default: break;
        }
        QProxyStyle::drawComplexControl(control, option, painter, widget);
    }

private:
    static bool IsPlainList(const QWidget *widget)
    {
        const auto *tree = qobject_cast<const QTreeWidget *>(widget);
        return qobject_cast<const QListView *>(widget) || (tree && !tree->rootIsDecorated());
    }
    static bool IgnoresWheel(const QWidget *widget) { return qobject_cast<const QAbstractSpinBox *>(widget) || qobject_cast<const QComboBox *>(widget); }
    // Qt's own way is to open pages that are hidden just now.
    static bool TurnPage(QTabBar &pages, int key)
    {
        if (key != Qt::Key_Left && key != Qt::Key_Right)
            return false;
        const int step = key == Qt::Key_Left ? -1 : 1;
        int page = pages.currentIndex() + step;
        while (page >= 0 && page < pages.count() && !(pages.isTabVisible(page) && pages.isTabEnabled(page)))
            page += step;
        if (page >= 0 && page < pages.count())
            pages.setCurrentIndex(page);
        return true;
    }
    static bool OpensMenu(const QStyleOptionToolButton *button)
    {
        return button->features & QStyleOptionToolButton::HasMenu && !(button->features & QStyleOptionToolButton::MenuButtonPopup);
    }
    static void FitMemo(QWidget *widget)
    {
        if (auto *memo = qobject_cast<QPlainTextEdit *>(widget))
            memo->viewport()->setBackgroundRole(memo->isReadOnly() ? QPalette::Window : QPalette::Base);
    }
    static int GroupTitle(const QStyleOption *option) { return option->fontMetrics.height(); }

    static QColor Edge(State state, const QWidget *widget)
    {
        const ColourScheme &look = Look();
        if (widget && widget->property("fault").toBool())
            return look.warning;
        return state & State_HasFocus ? look.accent : !(state & State_Enabled) || state & State_ReadOnly ? look.hairline : look.edge;
    }
    static void Field(QPainter *painter, const QRect &rect, State state, const QWidget *widget)
    {
        const bool fixed = !(state & State_Enabled) || state & State_ReadOnly;
        const bool strong = state & State_HasFocus || (widget && widget->property("fault").toBool());
        PaintBox(painter, rect, fixed ? Look().window : Look().base, Edge(state, widget), 3, strong ? 2 : 1);
    }
};
}

const ColourScheme &Look()
{
    return Current();
}

QFont TextFont(TextStyle style)
{
    QFont font(QStringList{"Open Sans", "DejaVu Sans"});
    const double points[] = {10, 9, 10, 11, 12, 18};
    font.setPointSizeF(points[int(style)]);
    font.setBold(style > TextStyle::Small);
    return font;
}

QFont Apply(const ListFont &font, QFont usual)
{
    usual.setBold(font.bold);
    usual.setItalic(font.italic);
    usual.setStrikeOut(font.strikeOut);
    return usual;
}

void SetLook(const ColourScheme &scheme)
{
    Current() = scheme;
    QApplication::setFont(TextFont(TextStyle::Normal));
    QApplication::setWindowIcon(Icon("program"));
    auto *style = new Style;
    QApplication::setStyle(style);
    QApplication::setPalette(style->standardPalette());
    TdmRichViewStyle::ApplyFramesetColors(scheme);
}
