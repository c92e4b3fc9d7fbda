#include "controls/fields/searchfield.h"
#include "core/base/msgdialogs.h"

SearchField::SearchField(QLineEdit *field) : TypedField(field, [] { return QString(); }) {}

bool SearchField::IsText() const
{
    return static_cast<QLineEdit *>(parent())->isModified();
}

bool SearchField::MayBeLeft(QWidget *form)
{
    for (const SearchField *const search : form->findChildren<SearchField *>()) {
        auto *const field = static_cast<QLineEdit *>(search->parent());
        if (!field->isModified() || field->text().trimmed().isEmpty() || !field->isVisibleTo(form))
            continue;
        if (!IsLeftOnPurpose())
            return field->setFocus(), false;
        field->setModified(false);
    }
    return true;
}

bool SearchField::IsLeftOnPurpose()
{
    return MessageDlgHelp(tr("Nothing was chosen in the search.") + "\r\n" + tr("Do you want to save all the same?"), mtWarning, mbYes | mbNo, {}, mbNo) == mrYes;
}

#include "moc_searchfield.cpp"
