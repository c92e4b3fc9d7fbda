#pragma once

// The label's text leads somewhere: the label sends linkActivated with the address.
void SetLinkText(QLabel *label, const QString &text, const QString &address = "open");
