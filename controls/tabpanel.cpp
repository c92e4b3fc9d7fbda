#include "controls/tabpanel.h"
#include "controls/paint.h"
#include "controls/style.h"

namespace {
constexpr int panelWidth = 30, pad = 10, icon = 16;
}

TZVTab::TZVTab(TZVTabPanel *panel) : QAbstractButton(panel), panel_(panel)
{
    setFocusPolicy(Qt::TabFocus);
    setAttribute(Qt::WA_Hover);
}

void TZVTab::SetCaption(const QString &caption, const QIcon &icon)
{
    setText(caption);
    if (!icon.isNull())
        setIcon(icon);
    panel_->Arrange();
}

void TZVTab::SetColor(const QColor &color)
{
    color_ = color;
    update();
}

void TZVTab::SetTextColor(const QColor &color)
{
    textColor_ = color;
    update();
}

void TZVTab::SetVisible(bool on)
{
    visible_ = on;
    panel_->Arrange();
}

QSize TZVTab::sizeHint() const
{
    const int length = QFontMetrics(TextFont(TextStyle::Bold)).size(Qt::TextShowMnemonic, text()).width();
    return {panelWidth - 4, length + 2 * pad + (this->icon().isNull() ? 0 : ::icon + 8)};
}

void TZVTab::paintEvent(QPaintEvent *)
{
    const ColourScheme &look = Look();
    const bool front = panel_->Tabs.GetItem(panel_->GetTabIndex()) == this, hot = underMouse();
    const QColor own = color_.isValid() ? color_ : look.window;
    const QColor ground = front && panel_->GetUseWindowColor() ? look.window : own;
    const QColor text = hot && !front ? look.text : textColor_.isValid() ? textColor_ : look.text;
    QPainter painter(this);
    PaintBox(&painter, rect().adjusted(0, 0, 6, 0), hot && !front ? ground.darker(106) : ground, {});
    if (front)
        painter.fillRect(QRect(0, 0, 3, height()), text);
    if (hasFocus())
        PaintBox(&painter, rect().adjusted(4, 2, -2, -2), {}, look.accent, 3, 1.5);
    int below = pad;
    if (!icon().isNull()) {
        icon().paint(&painter, QRect((width() - ::icon) / 2 + 1, height() - pad - ::icon, ::icon, ::icon));
        below += ::icon + 8;
    }
    painter.setFont(TextFont(front ? TextStyle::Bold : TextStyle::Normal));
    painter.setPen(text);
    painter.translate(1, height() - below);
    painter.rotate(-90);        // read from below
    painter.drawText(QRect(0, 0, height() - below - pad + 2, width()), Qt::AlignLeft | Qt::AlignVCenter | Qt::TextShowMnemonic, this->text());
}

TZVTab *TZVTabCollection::Add(const QString &caption, int index)
{
    auto *tab = new TZVTab(panel_);
    const int place = index < 0 ? Count() : std::min(index, Count());
    tabs_.insert(tabs_.begin() + place, tab);
    if (panel_->index_ < 0)
        panel_->index_ = 0;
    else if (place <= panel_->index_)
        ++panel_->index_;                       // the same tab stays in front
    tab->SetCaption(caption);
    return tab;
}

TZVTab *TZVTabCollection::GetItem(int index) const
{
    return index >= 0 && index < Count() ? tabs_[index] : nullptr;
}

TZVTabPanel::TZVTabPanel(QWidget *parent) : QWidget(parent)
{
    setFixedWidth(panelWidth);
}

void TZVTabPanel::SetTabIndex(int index)
{
    if (!Tabs.GetItem(index))
        return;
    index_ = index;
    for (TZVTab *tab : Tabs.tabs_)
        tab->update();
}

void TZVTabPanel::SetUseWindowColor(bool on)
{
    useWindowColor_ = on;
    update();
}

void TZVTabPanel::Arrange()
{
    int top = 6;
    for (TZVTab *tab : Tabs.tabs_) {
        tab->setVisible(tab->visible_);
        if (!tab->visible_)
            continue;
        tab->setGeometry(4, top, panelWidth - 4, tab->sizeHint().height());
        top += tab->height() + 6;
    }
    setMinimumHeight(top);
}

void TZVTabPanel::paintEvent(QPaintEvent *)
{
    QPainter(this).fillRect(rect(), Look().tabGround);
}
