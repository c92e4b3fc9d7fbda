#include "controls/modulebar.h"
#include "controls/paint.h"
#include "controls/style.h"
#include "core/base/moduleid.h"

namespace {
constexpr int between = 6;

class BarButton : public QToolButton {
public:
    BarButton(QAction *action, int module, QWidget *parent) : QToolButton(parent), alarm_(module == miWarning || module == miAttention)
    {
        setDefaultAction(action);
        setIconSize({24, 24});
        setFocusPolicy(Qt::TabFocus);
        setAttribute(Qt::WA_Hover);
        setFont(TextFont(alarm_ ? TextStyle::Bold : TextStyle::Normal));
    }
    void SetWithText(bool on)
    {
        setToolButtonStyle(on ? Qt::ToolButtonTextBesideIcon : Qt::ToolButtonIconOnly);
        setAccessibleName(Caption());
    }
    int WidthWith(bool text) const { return 36 + (text ? fontMetrics().horizontalAdvance(Caption()) + 12 : 0); }

protected:
    void paintEvent(QPaintEvent *) override
    {
        const ColourScheme &look = Look();
        QPainter painter(this);
        if (alarm_)
            PaintBox(&painter, rect(), underMouse() || isDown() ? look.warningFill.darker(106) : look.warningFill, look.warning, 4);
        else if (underMouse() || isDown())
            PaintBox(&painter, rect(), look.base, isDown() ? look.accent : look.hairline, 4);
        if (hasFocus())
            PaintBox(&painter, rect(), {}, look.accent, 4, 2);
        icon().paint(&painter, QRect(6, (height() - 24) / 2, 24, 24), Qt::AlignCenter, isEnabled() ? QIcon::Normal : QIcon::Disabled);
        if (toolButtonStyle() == Qt::ToolButtonIconOnly)
            return;
        painter.setPen(alarm_ ? look.warning : underMouse() ? look.text : TitleColor(this));
        painter.drawText(rect().adjusted(36, 0, -6, 0), Qt::AlignLeft | Qt::AlignVCenter, Caption());
    }

private:
    QString Caption() const
    {
        QString caption = text();
        return caption.remove('&').remove("...");
    }
    const bool alarm_;
};

// The button "Warning" stands at the edge, where it is seen first, and is the last to lose its text.
int Weight(int module)
{
    return module == miWarning ? 2 : module == miAttention ? 1 : 0;
}

BarButton *AsBarButton(QToolButton *button)
{
    return static_cast<BarButton *>(button);
}
}

TZVImageViewList::TZVImageViewList(QWidget *parent) : QWidget(parent)
{
    setSizePolicy(QSizePolicy::Preferred, QSizePolicy::Fixed);
}

void TZVImageViewList::AddActionButton(int tag, bool visible, QAction *action)
{
    if (std::any_of(buttons_.begin(), buttons_.end(), [&](const auto &entry) { return entry.first == tag; }))
        return;
    auto *button = new BarButton(action, tag, this);
    button->setVisible(visible);
    buttons_.emplace(std::ranges::upper_bound(buttons_, Weight(tag), {}, [](const auto &entry) { return Weight(entry.first); }), tag, button);
    for (size_t i = 1; i < buttons_.size(); ++i)
        setTabOrder(buttons_[i - 1].second, buttons_[i].second);
    Align();
}

bool TZVImageViewList::GetButtonVisible(int tag) const
{
    return std::any_of(buttons_.begin(), buttons_.end(), [&](const auto &entry) { return entry.first == tag && !entry.second->isHidden(); });
}

void TZVImageViewList::SetButtonVisible(int tag, bool visible)
{
    for (const auto &[module, button] : buttons_)
        if (module == tag) {
            button->setVisible(visible);
            Align();
        }
}

QSize TZVImageViewList::sizeHint() const
{
    int width = 0;
    for (const auto &[module, button] : buttons_)
        if (!button->isHidden())
            width += AsBarButton(button)->WidthWith(true) + between;
    return {width, 30};
}

QSize TZVImageViewList::minimumSizeHint() const
{
    int width = 0;
    for (const auto &[module, button] : buttons_)
        if (!button->isHidden())
            width += AsBarButton(button)->WidthWith(false) + between;
    return {width, 30};
}

void TZVImageViewList::resizeEvent(QResizeEvent *)
{
    Align();
}

void TZVImageViewList::Align()
{
    std::vector<std::pair<int, BarButton *>> shown;
    for (const auto &[module, button] : buttons_)
        if (!button->isHidden())
            shown.emplace_back(module, AsBarButton(button));
    int spare = width() - sizeHint().width();
    for (const auto &[module, button] : shown) {             // in the order in which the buttons lose their texts
        button->SetWithText(spare >= 0);
        if (spare < 0)
            spare += button->WidthWith(true) - button->WidthWith(false);
    }
    int right = width();
    for (auto entry = shown.rbegin(); entry != shown.rend(); ++entry) {
        const int width = entry->second->WidthWith(entry->second->toolButtonStyle() != Qt::ToolButtonIconOnly);
        entry->second->setGeometry(right - width, 0, width, 30);
        right -= width + between;
    }
    updateGeometry();
}
