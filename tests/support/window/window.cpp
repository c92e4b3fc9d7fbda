#include "tests/support/window/window.h"
#include "controls/fields/monthcalendar.h"
#include "core/base/dates.h"
#include <QTest>

namespace {
template<class T> T *Find(QWidget &window, const char *name)
{
    T *widget = window.objectName() == name ? qobject_cast<T *>(&window) : window.findChild<T *>(name);
    return widget && widget->isEnabled() && widget->isVisibleTo(&window) ? widget : nullptr;
}
}

bool Type(QWidget &window, const char *name, const QString &typed)
{
    QWidget *field = Find<QWidget>(window, name);
    const QDate day = qobject_cast<TZVDropDownMonthCalendar *>(field) ? QDate::fromString(typed, Qt::ISODate) : QDate();
    const QString text = day.isValid() ? DateToDisplayString(false, DateTime(day)) : typed;      // as people write it there
    if (!field || field->property("readOnly").toBool())
        return false;
    if (auto *choice = qobject_cast<QComboBox *>(field); choice && !choice->isEditable()) {
        const int index = choice->findText(text);
        if (index < 0)
            return false;
        QTest::keyClick(choice, Qt::Key_Shift);         // a ChoiceBox tells whether the entry is another one
        choice->setCurrentIndex(index);
        emit choice->activated(index);
        return true;
    }
    field->setFocus();
    QTest::keyClick(field, Qt::Key_A, Qt::ControlModifier);
    QTest::keyClick(field, Qt::Key_Delete);
    for (const QChar letter : text) {           // QTest knows the keys of English letters only
        QKeyEvent press(QEvent::KeyPress, letter == '\n' ? Qt::Key_Return : letter == ' ' ? Qt::Key_Space : Qt::Key_unknown, Qt::NoModifier, letter == '\n' ? "\r" : QString(letter));
        QApplication::sendEvent(field, &press);
    }
    return true;
}

bool Trigger(QWidget &window, const char *name)
{
    if (auto *button = Find<QAbstractButton>(window, name))
        return button->click(), true;
    QAction *action = window.findChild<QAction *>(name);
    if (!action || !action->isEnabled() || !action->isVisible())
        return false;
    action->trigger();
    return true;
}

void AnswerDialog(std::function<void(QWidget &dialog)> answer)
{
    auto *wait = new QTimer(qApp);
    const QPointer<QWidget> before = QApplication::activeModalWidget();
    QObject::connect(wait, &QTimer::timeout, wait, [=] {
        QWidget *dialog = QApplication::activeModalWidget();
        if (!dialog || dialog == before)
            return;
        wait->stop();
        wait->deleteLater();
        answer(*dialog);
    });
    wait->start(5);
}

void ChooseFile(QWidget &dialog, const QString &name)
{
    static_cast<QFileDialog &>(dialog).selectFile(name);
    dialog.findChild<QLineEdit *>("fileNameEdit")->setText(name);
    static_cast<QDialog &>(dialog).accept();
}

QString LongTexts::translate(const char *, const char *text, const char *, int) const
{
    const QString once = QString::fromUtf8(text);
    return once + ' ' + QString(once).remove(QRegularExpression("&|%\\w+"));
}
