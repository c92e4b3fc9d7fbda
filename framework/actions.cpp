#include "framework/actions.h"

namespace {
// The two digits, or -1 for a name that is no "act" name.
int ScopeNumber(const QString &name)
{
    bool isNumber = false;
    const int number = name.startsWith(QLatin1String("act"), Qt::CaseInsensitive) ? name.mid(3, 2).toInt(&isNumber, 16) : 0;
    return isNumber && name.size() >= 5 ? number : -1;
}
}

int PartyKindToActionFlag(int element)
{
    constexpr int flags[] = {0x01, 0x02, 0x04, 0x08, 0x80, 0x10, 0x20, 0x40};
    return element >= acShortCut && element <= acSendTo ? flags[element - 1] : 0;
}

bool ActionMatchesScope(const QString &actionName, int bit)
{
    const int number = ScopeNumber(actionName);
    if (number < 0)
        return false;
    return bit == 0x80 ? !(number & 0x0C) : number & bit;
}

QSet<ActionElement> GetActionScope(const QString &actionName)
{
    QSet<ActionElement> scope;
    for (int element = acShortCut; element <= acSendTo; ++element)
        if (ActionMatchesScope(actionName, PartyKindToActionFlag(element)))
            scope << ActionElement(element);
    return scope;
}

TZVAction::TZVAction(TModuleID module, const QString &name, QObject *parent) : QAction(parent), module_(module)
{
    setObjectName(name);
}

void TZVShortCutList::Add(const QAction &action)
{
    entries_.append({action.objectName(), action.text(), action.property("category").toString(), action.shortcut(),
                     action.isEnabled(), action.icon()});
}

#include "moc_actions.cpp"
