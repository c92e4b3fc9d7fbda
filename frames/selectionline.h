#pragma once
#include "controls/layout.h"
#include "controls/lists/treelist.h"

// Tells above a list what was chosen in its panel. The choice is kept from one day to the next, and without the panel the rows would pass for all.
class SelectionLine {
public:
    explicit SelectionLine(const TZVTreeList &list)
    {
        line_->setContentsMargins(8, 4, 8, 4);
        line_->setWordWrap(true);
        line_->hide();
        static_cast<QBoxLayout *>(list.parentWidget()->layout())->insertWidget(0, line_);
    }
    void Show(const QString &chosen) const
    {
        line_->setText(chosen);
        line_->setVisible(!chosen.isEmpty());
    }

private:
    QLabel *const line_ = ui::MakeField<QLabel>("lblSelection");
};
