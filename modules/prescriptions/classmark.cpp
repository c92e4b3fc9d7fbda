#include "modules/prescriptions/classmark.h"
#include "controls/imagelists.h"
#include "controls/style.h"

ClassMark::ClassMark(const char *name, Kind kind) : kind_(kind)
{
    setObjectName(name);
    setToolTip(kind == Interaction ? tr("Interaction") : kind == Pregnancy ? tr("Pregnancy category") : tr("Lactation group"));
    setFont(TextFont(TextStyle::Bold));
    setFocusPolicy(Qt::TabFocus);
    setCursor(Qt::PointingHandCursor);
    setSizePolicy(QSizePolicy::Fixed, QSizePolicy::Fixed);
    hide();
}

void ClassMark::DrawClassGlyph(const QString &classText)
{
    setText(classText);
    show();
}

ClassMark::Level ClassMark::GetLevel() const
{
    static const QHash<QString, Level> pregnancy{{"A", Harmless}, {"B:1", Minor}, {"B:2", Minor}, {"B:3", Caution}, {"C", Caution}, {"D", Danger}};
    static const QHash<QString, Level> lactation{{"I", Harmless}, {"II", Minor}, {"III", Danger}, {"IVa", Caution}, {"IVb", Caution}};
    if (kind_ == Interaction)
        return text().startsWith('D') ? Danger : text().startsWith('C') ? Caution : Minor;
    return (kind_ == Pregnancy ? pregnancy : lactation).value(text(), Unknown);
}

QSize ClassMark::sizeHint() const
{
    return {std::max(60, 38 + fontMetrics().horizontalAdvance(text())), 30};
}

void ClassMark::paintEvent(QPaintEvent *)
{
    const ColourScheme &look = Look();
    const QColor grounds[] = {look.base, look.tabGround, look.preview, look.dueFill, look.warningFill};
    const Level level = GetLevel();
    const QColor ink = level == Danger ? look.warning : level == Caution ? look.due : look.text;
    QPainter painter(this);
    painter.setRenderHint(QPainter::Antialiasing);
    painter.setPen(QPen(hasFocus() ? look.accent : level < Caution ? look.edge : ink, hasFocus() || level == Danger ? 2 : 1));
    painter.setBrush(grounds[level]);
    painter.drawRoundedRect(QRectF(rect()).adjusted(1, 1, -1, -1), 3, 3);
    ImageModule2().Prescription_EditImages22.Draw(&painter, {4, 4}, kind_ == Interaction ? 2 : kind_ == Pregnancy ? 0 : 1);
    painter.setPen(ink);
    painter.drawText(rect().adjusted(28, 0, -4, 0), Qt::AlignCenter, text());
}

#include "moc_classmark.cpp"
