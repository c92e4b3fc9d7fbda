#pragma once

// Somebody writes there. Not a list: it begins a cell anew with the first letter, and acts on other keys.
inline bool IsTextField(const QWidget *field)
{
    return field && field->testAttribute(Qt::WA_InputMethodEnabled) && !qobject_cast<const QAbstractItemView *>(field);
}
