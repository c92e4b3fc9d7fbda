#include "modules/economy/dialogs/amountedit.h"
#include "controls/fields/numberfield.h"
#include "controls/layout.h"

AmountEdit::AmountEdit(const char *name)
{
    setObjectName(name);
    ui::SetMask(this, amountMask);
    setAlignment(Qt::AlignRight);
    setMaximumWidth(int(ui::Wide::Date));
}

#include "moc_amountedit.cpp"
