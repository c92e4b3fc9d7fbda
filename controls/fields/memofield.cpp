#include "controls/fields/memofield.h"
#include "controls/autocorrection.h"
#include "controls/layout.h"
#include "controls/popup.h"
#include "controls/style.h"

namespace {
constexpr QChar lineBreak(0xB6);
}

TZVMemoField::TZVMemoField(QWidget *parent) : PlainLine(parent)
{
    UseAutoCorrection(this);
    on(addAction(Icon("down"), TrailingPosition), &QAction::triggered, this, [this] {
        if (!form_ || !form_->WasLeft())        // the click that closes the memo does not open it again
            DropDown();
    });
}

QString TZVMemoField::GetText() const
{
    return text().replace("\r\n", "\n").replace(lineBreak, '\n').replace('\n', "\r\n");
}

void TZVMemoField::SetText(const QString &text)
{
    if (text == GetText())
        return;
    setText(QString(text).replace("\r\n", "\n").replace('\n', lineBreak));
    setCursorPosition(0);
}

void TZVMemoField::DropDown()
{
    if (!form_) {
        form_ = TZVfrmPopUp::CreatePopUp(this);
        memo_ = ui::MakeField<QPlainTextEdit>("memPopUp");
        memo_->installEventFilter(this);
        form_->SetContents(memo_);
        form_->SetOnPopHide([this] { setFocus(); });
        on(memo_, &QPlainTextEdit::textChanged, this, [this] {
            if (form_->isVisible())
                SetText(ui::FieldText(memo_));
        });
    }
    memo_->setFixedSize(std::max(width(), int(ui::Wide::Name)), 8 * fontMetrics().lineSpacing());
    memo_->setPlainText(GetText().remove('\r'));
    memo_->moveCursor(QTextCursor::End);
    form_->PopUpBelow(this);
    memo_->setFocus();
}

void TZVMemoField::keyPressEvent(QKeyEvent *event)
{
    if (event->key() == Qt::Key_F4 || (event->key() == Qt::Key_Down && event->modifiers() & Qt::AltModifier))
        guarded(this, [this] { DropDown(); });
    else
        PlainLine::keyPressEvent(event);
}

bool TZVMemoField::eventFilter(QObject *, QEvent *event)
{
    const int key = event->type() == QEvent::KeyPress ? static_cast<QKeyEvent *>(event)->key() : 0;
    if (key != Qt::Key_Tab && key != Qt::Key_Backtab && key != Qt::Key_F4)
        return false;
    form_->ClosePopUp(mrOk);
    if (key != Qt::Key_F4)
        focusNextPrevChild(key == Qt::Key_Tab);
    return true;
}

#include "moc_memofield.cpp"
