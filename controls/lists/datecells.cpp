#include "controls/lists/datecells.h"
#include "core/base/dates.h"
#include "core/base/msgdialogs.h"

bool CheckDateCell(TZVTreeList &list, TZVTreeListRow *row, int column)
{
    const QString text = row->GetText(column).trimmed();
    if (DateTime date; text.isEmpty() || TryParseDate(text, date))
        return true;
    MessageDlgDefault(QCoreApplication::translate("DateCell", "'%1' is not a valid date").arg(text), mtError, mbOK);
    BringToFront(&list);
    list.EditCell(row, column);
    return false;
}

void BringToFront(QWidget *field)
{
    for (QWidget *above = field->parentWidget(); above; above = above->parentWidget())
        if (auto *const tabs = qobject_cast<QTabWidget *>(above))
            for (int page = 0; page < tabs->count(); ++page)
                if (tabs->widget(page)->isAncestorOf(field))
                    tabs->setCurrentIndex(page);
    field->setFocus();
}
