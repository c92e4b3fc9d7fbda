#include "framework/storedposform.h"
#include "controls/fields/termeditors.h"
#include "controls/fields/typedfield.h"
#include "controls/intoview.h"
#include "controls/layout.h"
#include "core/base/resources.h"
#include "core/session/framedata.h"
#include "framework/customsettings.h"

namespace {
constexpr char formsPath[] = "IniUser\\Forms\\";
enum { Normal, Minimized, Maximized };

// Selects the text of the field that gets the focus in a new window, which Qt does not do: what is typed would run into that text.
class FirstActivation : public QObject {
public:
    FirstActivation(QWidget *form, std::function<void()> focusFirst) : QObject(form), focusFirst_(std::move(focusFirst)) { form->installEventFilter(this); }

    bool eventFilter(QObject *form, QEvent *event) override
    {
        if (event->type() == QEvent::WindowActivate) {
            form->removeEventFilter(this);
            deleteLater();
            if (!static_cast<QWidget *>(form)->focusWidget())       // the form has chosen none
                focusFirst_();
        }
        return false;
    }

private:
    std::function<void()> focusFirst_;
};

QSize RoomFor(const QWidget *form)
{
    return form->screen()->availableGeometry().size() - QSize(0, form->style()->pixelMetric(QStyle::PM_TitleBarHeight));
}

// On a small or much enlarged screen the contents above the buttons scroll, so that the buttons stay in reach.
void FitInto(TZVStoredPosForm *form, const QSize &room)
{
    auto *const rows = qobject_cast<QVBoxLayout *>(form->layout());
    form->ensurePolished();
    for (QWidget *const part : form->findChildren<QWidget *>())
        part->updateGeometry();                         // hidden parts have not reported that they have grown
    if (!rows || rows->count() < 2 || rows->totalMinimumSize().boundedTo(room) == rows->totalMinimumSize())
        return;
    const QSize usual = form->testAttribute(Qt::WA_Resized) ? form->size() : rows->totalSizeHint();
    QWidget *const focus = form->focusWidget();
    auto *const scroll = new QScrollArea(form);
    scroll->setFrameShape(QFrame::NoFrame);
    scroll->setFocusPolicy(Qt::NoFocus);
    scroll->setWidgetResizable(true);
    scroll->setWidget(new QWidget);
    const QMargins margins = rows->contentsMargins();
    scroll->widget()->setLayout(rows);                  // takes all that stands in it along
    rows->setContentsMargins({});
    scroll->setMinimumWidth(std::min(rows->totalMinimumSize().width() + form->style()->pixelMetric(QStyle::PM_ScrollBarExtent),
                                     room.width() - margins.left() - margins.right()));
    auto *const all = new QVBoxLayout(form);
    all->setContentsMargins(margins);
    all->addWidget(scroll);
    const QWidget *const button = form->OKButton() ? form->OKButton() : form->CancelButton();
    if (QLayout *const buttons = rows->itemAt(rows->count() - 1)->layout(); button && buttons && buttons->indexOf(button) >= 0) {
        rows->removeItem(buttons);
        all->addLayout(buttons);
    }
    if (focus)
        focus->setFocus();
    ScrollAfterAlt(form);
    all->activate();                                    // or the least size of the former layout holds on
    form->resize(usual.expandedTo(form->minimumSizeHint()).boundedTo(room));
}
}

// A part that is a window of its own within another one has its own fields, too.
bool FocusNextField(QWidget *window, bool next)
{
    const auto isInside = [window](const QWidget *field) {
        while (!field->isWindow() && field->windowType() != Qt::SubWindow)
            field = field->parentWidget();
        return field == window;
    };
    const auto after = [next](const QWidget *field) { return next ? field->nextInFocusChain() : field->previousInFocusChain(); };
    QWidget *const now = window->focusWidget() ? window->focusWidget() : window;
    for (QWidget *field = after(now); field != now; field = after(field))
        if (field->focusPolicy() & Qt::TabFocus && !field->focusProxy() && field->isVisibleTo(window) && field->isEnabled() && isInside(field)) {
            field->setFocus(next ? Qt::TabFocusReason : Qt::BacktabFocusReason);
            ScrollTo(field);            // Qt does only in the scrolled part that had the focus before
            return true;
        }
    return false;
}

TZVStoredPosForm::TZVStoredPosForm(QWidget *owner, const QString &name) : QDialog(owner ? owner : QApplication::activeWindow())
{
    setObjectName(name);
}

TZVStoredPosForm::~TZVStoredPosForm()
{
    // A form that fills the screen would be larger: it opens in its own size again where there is room.
    const QSize room = RoomFor(this);
    if (shown_ && (isMaximized() || (width() < room.width() && height() < room.height())))
        SaveFormPosition(this);
    qApp->disconnect(this);         // as a frame does
}

QLayout *TZVStoredPosForm::ButtonRow(const DialogButtons &buttons)
{
    QHBoxLayout *const row = ui::buttons();
    const auto add = [&](const char *name, const QString &caption, const QString &usual, std::function<void()> handler) -> QPushButton * {
        if (!name)
            return nullptr;
        QPushButton *const button = ui::button(name, caption.isEmpty() ? usual : caption);
        on(button, &QPushButton::clicked, this, std::move(handler));
        row->addWidget(button);
        return button;
    };
    for (QWidget *const own : buttons.first)
        row->addWidget(own);
    ok_ = add(buttons.okName, buttons.okCaption, tr("OK"), [this, onOK = buttons.onOK] {
        CommitOpenCells(this);
        TypedField::Settle(this);
        if (TypedField::Check(this) && (!onOK || onOK()))       // a double click in a list presses OK, too
            accept();
    });
    cancel_ = add(buttons.cancelName, buttons.cancelCaption, tr("Cancel"), [this] { reject(); });
    for (QWidget *const own : buttons.beforeHelp)
        row->addWidget(own);
    help_ = add(buttons.helpName, buttons.helpCaption, tr("Help"), buttons.onHelp ? buttons.onHelp : [this] { ShowHelp(); });
    if (ok_)
        ok_->setDefault(true);
    return row;
}

bool TZVStoredPosForm::PositionRestored()
{
    if (!restored_)
        restored_ = RestoreFormPosition(this, false, useStoredSize);
    return *restored_;
}

int TZVStoredPosForm::exec()
{
    // The parent window can close by itself meanwhile, as a notice does, and must not delete this form, which is a local variable.
    const auto owner = parentWidget() ? connect(parentWidget(), &QObject::destroyed, this, [this] {
        setParent(nullptr);
        if (!result())          // the user may have answered in the same moment
            done(Rejected);
    }) : QMetaObject::Connection();
    const auto shown = qScopeGuard([&] { disconnect(owner); });
    return QDialog::exec();
}

TModalResult TZVStoredPosForm::ShowModal()
{
    const int result = exec();
    return result == Rejected ? mrCancel : TModalResult(result);
}

void TZVStoredPosForm::setVisible(bool visible)
{
    if (visible && !shown_) {
        const QSize room = RoomFor(this);
        FitInto(this, room);
        if (!PositionRestored() && testAttribute(Qt::WA_Resized))       // the size that the form has chosen itself, as far as the screen has room
            resize(size().boundedTo(room));
        shown_ = true;
        new FirstActivation(this, [this] { focusNextPrevChild(true); });
    }
    QDialog::setVisible(visible);
}

void TZVStoredPosForm::reject()
{
    const auto texts = findChildren<QPlainTextEdit *>();
    const bool isLost = std::any_of(texts.begin(), texts.end(), [](const QPlainTextEdit *text) {
        return text->isVisible() && !text->isReadOnly() && text->document()->isModified() && !text->toPlainText().trimmed().isEmpty();
    });
    if (!isLost || MessageDlgHelp(tr("Data has changed. Do you want to close without saving?"), mtConfirmation, mbYes | mbNo, {}, mbNo) == mrYes)
        QDialog::reject();
}

void TZVStoredPosForm::keyPressEvent(QKeyEvent *event)
{
    // Where no button is proposed, Enter still presses the one that Tab has reached.
    const bool isEnter = event->key() == Qt::Key_Return || event->key() == Qt::Key_Enter;
    if (auto *const button = qobject_cast<QPushButton *>(focusWidget()); isEnter && button && std::ranges::none_of(findChildren<QPushButton *>(), &QPushButton::isDefault))
        return button->click();
    if (!event->matches(QKeySequence::HelpContents))
        return QDialog::keyPressEvent(event);
    if (auto *const button = help_ ? help_ : findChild<QPushButton *>("btnHelp"))        // the button may know the page in front
        button->click();
    else
        ShowHelp();
}

bool RestoreFormPosition(QWidget *form, bool keepWindowState, bool withSize)
{
    TRegItem *root = FrameData() ? FrameData()->settings.get() : nullptr;
    TRegItem *item = root && !form->objectName().isEmpty() ? root->FindItem(formsPath + form->objectName()) : nullptr;
    const QStringList place = item ? item->GetValueAsString().split(';') : QStringList();
    if (place.size() != 5) {
        if (qobject_cast<QMainWindow *>(form) && !form->parentWidget())
            form->setWindowState(Qt::WindowMaximized);
        return false;
    }
    // The size is set before the window is created. Otherwise the window opens higher by a title bar each time.
    if (withSize)
        form->resize(place[2].toInt(), place[3].toInt());
    else
        form->adjustSize();
    form->move(place[0].toInt(), place[1].toInt());
    EnsureFormOnScreen(form);
    if (!keepWindowState)
        form->setWindowState(place[4].toInt() == Maximized ? Qt::WindowMaximized : Qt::WindowNoState);
    return true;
}

void SaveFormPosition(const QWidget *form)
{
    TRegItem *root = FrameData() ? FrameData()->settings.get() : nullptr;
    if (!root || form->objectName().isEmpty())
        return;
    const bool maximized = form->isMaximized();
    const QRect place = maximized ? form->normalGeometry() : QRect(form->pos(), form->size());
    const int numbers[] = {place.x(), place.y(), place.width(), place.height(), maximized ? Maximized : form->isMinimized() ? Minimized : Normal};
    QStringList texts;
    for (const int number : numbers)
        texts << QString::number(number);
    TZVCustomSettings(root).WriteString(formsPath + form->objectName(), texts.join(';'));
}

void EnsureFormOnScreen(QWidget *form)
{
    // The title bar takes room too; how much is only known when the form is shown.
    const QSize title(0, form->style()->pixelMetric(QStyle::PM_TitleBarHeight));
    QRect place(form->pos(), form->size() + title);
    QRegion desktop;
    QRect best = QGuiApplication::primaryScreen()->availableGeometry();
    const auto shared = [&](const QRect &screen) { return qint64(screen.intersected(place).width()) * screen.intersected(place).height(); };
    for (const QScreen *screen : QGuiApplication::screens()) {
        desktop += screen->availableGeometry();
        if (shared(screen->availableGeometry()) > shared(best))
            best = screen->availableGeometry();
    }
    if (QRegion(place).subtracted(desktop).isEmpty())
        return;
    place.setSize(place.size().boundedTo(best.size()));
    place.moveLeft(qBound(best.left(), place.left(), best.right() + 1 - place.width()));
    place.moveTop(qBound(best.top(), place.top(), best.bottom() + 1 - place.height()));
    form->resize(place.size() - title);
    form->move(place.topLeft());
}

int LookupHelpID(const QString &name)
{
    QFile file(ResourceFile("ZRKHelp.hpt"));
    if (!file.open(QIODevice::ReadOnly))
        return 0;
    static const QRegularExpression line("^(\\w+)\\s*[ =]\\s*(\\d+)\\s*$", QRegularExpression::MultilineOption);
    for (auto lines = line.globalMatch(QString::fromUtf8(file.readAll())); lines.hasNext();) {
        const auto match = lines.next();
        if (match.captured(1).compare(name, Qt::CaseInsensitive) == 0)
            return match.captured(2).toInt();
    }
    return 0;
}
