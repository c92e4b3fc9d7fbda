#include "modules/cases_groups/formparts.h"
#include "core/base/recordset.h"

TZVTreeList *MakePlainList(const char *name, const QString &caption)
{
    auto *const list = new TZVTreeList;
    list->setObjectName(name);
    list->AddColumn(caption, 120).SetAutoWidth(true).SetSingleLine(true);
    list->SubTreeList->SetSortByHeader(false);
    list->SubTreeList->setHeaderHidden(caption.isEmpty());
    list->SubTreeList->setFrameShape(QFrame::StyledPanel);
    return list;
}

QLayout *WithButtons(QWidget *list, const QList<QWidget *> &buttons)
{
    QVBoxLayout *const side = ui::column();
    for (QWidget *const button : buttons)
        side->addWidget(button);
    side->addStretch();
    list->setSizePolicy(QSizePolicy::Expanding, QSizePolicy::Ignored);      // as low as its buttons, where the page has no more room
    auto *const both = new QHBoxLayout;
    both->setSpacing(side->spacing());
    both->addWidget(list, 1);
    both->addLayout(side);
    return both;
}

void LimitToLines(QWidget *field, int lines)
{
    field->setSizePolicy(QSizePolicy::Expanding, QSizePolicy::Fixed);
    field->setFixedHeight((lines + 1) * field->fontMetrics().height());
}

QPushButton *MakeButton(const char *name, const QString &caption, QObject *receiver, std::function<void()> click)
{
    QPushButton *const button = ui::button(name, caption);
    on(button, &QPushButton::clicked, receiver, [click = std::move(click)] { click(); });
    return button;
}

void FillChoice(QComboBox *choice, Recordset rows, const char *text, const char *number)
{
    const int before = choice->currentIndex();
    for (rows.First(); !rows.Eof(); rows.Next())
        choice->addItem(rows.Text(text), rows.Int(number));
    choice->setCurrentIndex(before);
}

AddUsersDialog::AddUsersDialog(QWidget *owner, const QList<std::pair<QString, UserID>> &users, bool showUnits, const QString &selectedCaption)
    : TfrmSelectUsers(owner)
{
    setWindowTitle(tr("Add user"));
    SetMultiSelect(true);
    SetShowUnits(showUnits);
    SetOnlyUserUnits(false);
    SetEditable(true);
    SetSelectMessage(tr("That user is already selected"));
    SetSelectedCaption(selectedCaption);
    SetSelectedUsers(users);
}

#include "moc_formparts.cpp"
