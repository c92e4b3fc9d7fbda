#pragma once

// The label's text leads somewhere: it sends linkActivated.
inline void SetLinkText(QLabel *label, const QString &text)
{
    label->setTextFormat(Qt::RichText);
    label->setTextInteractionFlags(Qt::LinksAccessibleByMouse | Qt::LinksAccessibleByKeyboard);
    label->setText(text.isEmpty() ? QString() : "<a href=\"open\">" + text.toHtmlEscaped() + "</a>");
    if (text.isEmpty())
        label->setFocusPolicy(Qt::NoFocus);
}
