#pragma once
#include "controls/layout.h"
#include "controls/lists/treelist.h"
#include "frames/rowfilters.h"
#include "frames/selectusersdialog.h"

// What the editors of cases and groups have in common.

// A list on a form, in the order in which it is filled. Without a caption its one column has no head.
TZVTreeList *MakePlainList(const char *name, const QString &caption = {});
QLayout *WithButtons(QWidget *list, const QList<QWidget *> &buttons);       // beside it
void LimitToLines(QWidget *field, int lines);                               // the spare height goes to the list of the form
QPushButton *MakeButton(const char *name, const QString &caption, QObject *receiver, std::function<void()> click);
void FillChoice(QComboBox *choice, Recordset rows, const char *text, const char *number);       // appends

// "Add user", with those who are there already.
class AddUsersDialog : public TfrmSelectUsers {
    Q_OBJECT

public:
    AddUsersDialog(QWidget *owner, const QList<std::pair<QString, UserID>> &users, bool showUnits, const QString &selectedCaption);
};
