#include "modules/economy/dialogs/amountedit.h"
#include "controls/fields/numberfield.h"
#include "controls/layout.h"

AmountEdit::AmountEdit(const char *name, bool canBeNegative)
{
    setObjectName(name);
    ui::SetMask(this, QString(canBeNegative ? "" : "(?!-)") + amountMask);
    setAlignment(Qt::AlignRight);
    setMaximumWidth(int(ui::Wide::Date));
}

#include "moc_amountedit.cpp"
