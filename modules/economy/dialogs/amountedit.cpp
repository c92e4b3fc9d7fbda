#include "modules/economy/dialogs/amountedit.h"
#include "controls/layout.h"

AmountEdit::AmountEdit(const char *name)
{
    setObjectName(name);
    setValidator(new QRegularExpressionValidator(QRegularExpression(amountMask), this));
    setAlignment(Qt::AlignRight);
    setMaximumWidth(int(ui::Wide::Date));
}

#include "moc_amountedit.cpp"
