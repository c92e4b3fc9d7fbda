#include "controls/fields/typedchoice.h"

TypedChoice::TypedChoice(QWidget *parent) : QComboBox(parent)
{
    view()->installEventFilter(this);
}

// Qt stays on the last match when no value begins with what is typed: a result was stored under another analysis.
bool TypedChoice::Search(const QKeyEvent &key)
{
    const QString text = key.text();
    const bool going = searched_.isValid() && searched_.elapsed() < 1000;
    if (isEditable() || !count() || key.modifiers() & (Qt::ControlModifier | Qt::AltModifier) || text.isEmpty() || !text[0].isPrint()
        || (text == " " && !going))
        return false;
    search_ = going ? search_ + text : text;
    searched_.start();
    const bool dropped = view()->isVisible(), goesOn = search_.count(search_[0], Qt::CaseInsensitive) == search_.size();    // "P", "P": the next one
    const int from = std::max(0, (dropped ? view()->currentIndex().row() : currentIndex()) + goesOn) % count();
    const QModelIndex found = model()->match(model()->index(from, 0), Qt::DisplayRole, goesOn ? search_.left(1) : search_, 1,
                                             Qt::MatchStartsWith | Qt::MatchWrap).value(0);
    if (!found.isValid() && text == " ")                // a blank behind a name
        return true;
    if (dropped) {
        view()->setCurrentIndex(found);
    } else {
        setPlaceholderText({});
        setCurrentIndex(found.isValid() ? found.row() : findText({}));
    }
    return true;
}

void TypedChoice::keyPressEvent(QKeyEvent *event)
{
    if (!Search(*event))
        QComboBox::keyPressEvent(event);
}

bool TypedChoice::eventFilter(QObject *object, QEvent *event)
{
    return (object == view() && event->type() == QEvent::KeyPress && Search(*static_cast<QKeyEvent *>(event))) || QComboBox::eventFilter(object, event);
}
