#pragma once
#include "controls/fields/choicebox.h"

// The named colours; its last item leads to any other. A member of type QColor can be bound to it.
class ColorComboBox : public ChoiceBox {
    Q_OBJECT
    Q_PROPERTY(QColor color READ GetColor WRITE SetColor)

public:
    explicit ColorComboBox(const QString &name);

    QColor GetColor() const { return currentData().isValid() ? currentData().value<QColor>() : chosen_; }
    void SetColor(const QColor &color);

private:
    void Add(int place, const QColor &color, const QString &name);
    QColor chosen_;
};
