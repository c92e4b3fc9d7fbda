#include "modules/prescriptions/dosagefields.h"
#include "controls/layout.h"
#include "modules/prescriptions/dosagecode.h"

QPlainTextEdit *ShortMemo(const char *name)
{
    auto *const memo = ui::MakeField<QPlainTextEdit>(name);
    memo->setFixedHeight(2 * memo->fontMetrics().lineSpacing() + 14);
    memo->setSizePolicy(QSizePolicy::Expanding, QSizePolicy::Fixed);
    return memo;
}

void ForgetFaults(const QWidgetList &fields)
{
    for (QWidget *const field : fields)
        if (field->property("fault").toBool()) {
            field->setProperty("fault", false);
            field->update();
        }
}

// From a menu, a question or another window the user comes back to where he was.
static bool IsLeft(const QWidget *field, const QWidget *now)
{
    return now && now != field && now != field->focusProxy() && now->window() == field->window() && !qobject_cast<const QMenuBar *>(now);
}

// The blank behind a dosage is not seen. Whoever goes back from there, to write the last figure anew, means the figure; whoever clicks behind the
// figure goes on behind the blank. Fields are "modified" when the user has typed behind it, for then he sees it.
static int StepOverBlank(const QEvent *event)
{
    const int key = event->type() == QEvent::KeyPress ? static_cast<const QKeyEvent *>(event)->key() : 0;
    return key == Qt::Key_Backspace || key == Qt::Key_Left ? -1 : event->type() == QEvent::MouseButtonRelease;
}

DosageLine::DosageLine(QLineEdit *dosage) : QObject(dosage), dosage_(dosage)
{
    for (QWidget *const input : {dosage->focusProxy(), static_cast<QWidget *>(dosage)})
        if (input)
            input->installEventFilter(this);
    on(dosage, &QLineEdit::textChanged, this, [=, this](const QString &text) {
        if (!dosage->isUndoAvailable())     // the program has filled the field
            EndTyping();
        else if (dosage->cursorPosition() < text.size())
            dosage->setModified(false);
    });
    on(qApp, &QApplication::focusChanged, this, [=, this](QWidget *, QWidget *now) {
        if (IsLeft(dosage, now))
            EndTyping();
        else if (dosage->hasFocus() && !dosage->hasSelectedText() && !dosage->cursorPosition())
            dosage->end(false);         // a question or the tab of the form has sent the user here; a click sets its own place after this
    });
}

// Until the user comes back a long dosage shows its beginning.
void DosageLine::EndTyping()
{
    if (const QString text = dosage_->text(); !text.isEmpty() && !text.back().isSpace()) {
        dosage_->end(false);
        dosage_->insert(" ");
    }
    dosage_->hasFocus() ? dosage_->end(false) : dosage_->home(false);
    dosage_->setModified(false);
}

bool DosageLine::eventFilter(QObject *, QEvent *event)
{
    if (const int step = StepOverBlank(event); step && !dosage_->isModified() && !dosage_->hasSelectedText() && dosage_->text().endsWith(' ')
        && dosage_->cursorPosition() == dosage_->text().size() - (step > 0))
        dosage_->cursorForward(false, step);
    return false;
}

void DosageLine::EndTyping(QWidget *form)
{
    for (DosageLine *const line : form->findChildren<DosageLine *>())
        line->EndTyping();
}

DosageFields::DosageFields(QWidget *form)
    : QObject(form), edtDosage(ui::MakeField<QLineEdit>("edtDosage", {}, ui::Wide::Choice)), memDosage(ShortMemo("memDosage")),
      cbNecessary(ui::MakeField<QCheckBox>("cbNecessary", tr("&When necessary")))
{
    ui::SetFieldSize(edtDosage, 20);
    on(qApp, &QApplication::focusChanged, this, [this](QWidget *, QWidget *now) {
        if (IsLeft(memDosage, now))
            EndTyping();
        else if (now == memDosage && !QApplication::mouseButtons())
            memDosage->ensureCursorVisible();
    });
    const auto wordsOf = [this](const QString &code) { return WordsOf(code); };
    on(edtDosage, &QLineEdit::textChanged, this, [this, wordsOf](const QString &code) {
        if (code != dose_.code)
            Put(WithCode(dose_, code, wordsOf));
    });
    on(memDosage, &QPlainTextEdit::textChanged, this, [this, wordsOf] {
        if (const QString words = Words(); words != dose_.words)
            Put(WithWords(dose_, words, wordsOf));
        if (!memDosage->textCursor().atEnd())
            memDosage->document()->setModified(false);
    });
    for (QWidget *const input : {static_cast<QWidget *>(memDosage), memDosage->viewport()})
        input->installEventFilter(this);
    on(cbNecessary, &QCheckBox::toggled, this, [this](bool isNeeded) {
        if (isNeeded == dose_.asNeeded)
            return;
        Put(WithNeed(dose_, isNeeded, repeatsWhenNecessary, removesEveryMention));
        EndTyping();
    });
}

void DosageFields::SetWords(const QString &singular, const QString &plural, const Recordset &dosageCodes)
{
    singular_ = singular;
    plural_ = plural;
    dosageCodes_ = dosageCodes;
}

QString DosageFields::WordsOf(const QString &code) const
{
    if (code.isEmpty() || singular_.isEmpty() || plural_.isEmpty())
        return code;
    return TZVDosCode::CreateWithDataSet(singular_, plural_, code, dosageCodes_).GetDosageText().trimmed();
}

QString DosageFields::Words() const
{
    return ui::FieldText(memDosage).trimmed();
}

void DosageFields::Show(const Dose &stored)
{
    const QSignalBlocker quiet(this);
    Put(OpenDose(stored));
    memDosage->document()->clearUndoRedoStacks();
}

void DosageFields::Adapt(const QString &words)
{
    Put(Adapted(dose_, words));
}

// The fields tell their changes while they are written; then they show what stands here already.
void DosageFields::Put(const DoseInWork &dose)
{
    dose_ = dose;
    ui::SetFieldValue(edtDosage, dose.code);
    cbNecessary->setChecked(dose.asNeeded);
    if (Words() != dose.words) {
        QTextCursor all(memDosage->document());
        all.select(QTextCursor::Document);
        all.insertText(dose.words);
        EndTyping();
    }
    ForgetFaults({edtDosage, memDosage});
    emit Changed();
}

// Blanks stand around the dosage, and the cursor waits where the next words belong: behind it, but in front of a mere "when necessary". So they
// stand apart by whatever way the user comes to write them. Until then a long dosage shows its beginning.
void DosageFields::EndTyping()
{
    const QString text = memDosage->toPlainText();
    const bool isEmpty = WithoutNeed(text).isEmpty();
    QTextCursor place(memDosage->document());
    if (isEmpty && !text.isEmpty() && !text.front().isSpace())
        place.insertText(" ");
    place.movePosition(QTextCursor::End);
    if (!text.isEmpty() && !text.back().isSpace())
        place.insertText(" ");
    if (isEmpty)
        place.movePosition(QTextCursor::Start);
    memDosage->setTextCursor(place);
    memDosage->document()->setModified(false);
    if (!memDosage->hasFocus())
        memDosage->verticalScrollBar()->setValue(0);
}

bool DosageFields::eventFilter(QObject *, QEvent *event)
{
    if (const int step = StepOverBlank(event); step && !memDosage->document()->isModified() && !memDosage->textCursor().hasSelection()
        && memDosage->toPlainText().endsWith(' ') && memDosage->textCursor().position() == memDosage->toPlainText().size() - (step > 0))
        memDosage->moveCursor(step > 0 ? QTextCursor::End : QTextCursor::PreviousCharacter);
    return false;
}

bool DosageFields::SettleCode()
{
    const QString code = dose_.code.trimmed(), own = dose_.words, words = WordsOf(code);
    const bool isItself = words == code;
    if (words.isEmpty() || (isItself && dose_.HasOwnWords())) {
        edtDosage->selectAll();
        return ui::Refuse(edtDosage, tr("The short dosage %1 has no words for this drug. Write it into the dosage, then clear the short dosage.").arg(code));
    }
    if (!isItself) {
        QStringList question{tr("The short dosage %1 stands for this dosage:").arg(code), words};
        if (dose_.HasOwnWords())
            question << tr("It replaces this dosage:") << own;
        if (MessageDlgHelp((question << tr("Is that right?")).join("\r\n"), mtWarning, mbYes | mbNo, {}, mbNo) != mrYes) {
            edtDosage->clear();
            memDosage->setFocus();
            return false;
        }
    }
    Put(WithCode(OpenDose({{}, {}, dose_.asNeeded}), code, [&](const QString &) { return words; }));
    return true;
}

bool DosageFields::Commit()
{
    EndTyping();
    if (dose_.IsCodeOpen() && !SettleCode())
        return false;
    if (dose_.IsAdaptedUnseen()) {
        // No register tells which forms are counted alike: 20 drops are no 20 tablets.
        const QStringList question{tr("The drug has another form now, and so has its dosage:"), dose_.notAdapted, dose_.words, tr("Is that right?")};
        if (MessageDlgHelp(question.join("\r\n"), mtWarning, mbYes | mbNo, {}, mbNo) != mrYes) {
            memDosage->setFocus();
            return false;
        }
        dose_.adapted.clear();
    }
    const QString told = TellWhenNecessary(dose_.words, dose_.asNeeded);
    if (told == dose_.words)
        return true;
    // Only the user knows whether his own words leave it out on purpose, or count on the tick.
    const TModalResult isNeeded = MessageDlgHelp(tr("Is this drug taken only when necessary? The dosage does not say so:") + "\r\n" + dose_.words,
                                                 mtWarning, mbYes | mbNo | mbCancel, {}, mbCancel);
    if (isNeeded == mrCancel)
        memDosage->setFocus();
    else if (isNeeded == mrYes)
        Put(WithNeed(dose_, true, false, false));
    else
        cbNecessary->setChecked(false);
    return isNeeded != mrCancel;
}

#include "moc_dosagefields.cpp"
