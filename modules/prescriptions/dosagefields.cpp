#include "modules/prescriptions/dosagefields.h"
#include "controls/layout.h"
#include "controls/richtext/copiedtext.h"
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

// What is typed behind a dosage that was filled, or left and come back to, is a word of its own: "kl 1" and "2" are not "kl 12". Its first letter
// brings the blank along. The fields are "modified" while the user goes on typing there; who takes something back does not.
static bool TypesLetter(const QEvent *event)
{
    QString typed;
    if (event->type() == QEvent::InputMethod)
        typed = static_cast<const QInputMethodEvent *>(event)->commitString();
    else if (const auto *const paste = dynamic_cast<const PasteEvent *>(event))
        typed = paste->words;
    else if (event->type() == QEvent::KeyPress && !(static_cast<const QKeyEvent *>(event)->modifiers() & Qt::ControlModifier))
        typed = static_cast<const QKeyEvent *>(event)->text();
    return !typed.isEmpty() && typed[0].isLetterOrNumber();
}

DosageLine::DosageLine(QLineEdit *dosage) : QObject(dosage), dosage_(dosage)
{
    for (QWidget *const input : {dosage->focusProxy(), static_cast<QWidget *>(dosage)})
        if (input)
            input->installEventFilter(this);
    on(dosage, &QLineEdit::textChanged, this, [=](const QString &text) {
        if (dosage->cursorPosition() < text.size() || dosage->isRedoAvailable())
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
    if (dosage_->text().endsWith(' '))  // which nobody sees
        dosage_->setText(dosage_->text().trimmed());
    dosage_->hasFocus() ? dosage_->end(false) : dosage_->home(false);
    dosage_->setModified(false);
}

bool DosageLine::eventFilter(QObject *, QEvent *event)
{
    if (TypesLetter(event) && !dosage_->isModified() && !dosage_->hasSelectedText() && dosage_->cursorPosition() == dosage_->text().size()
        && !dosage_->text().isEmpty() && !dosage_->text().back().isSpace()) {
        dosage_->insert(" ");
        dosage_->home(false);           // the letter is taken back by itself
        dosage_->end(false);
    }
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
        if (!memDosage->textCursor().atEnd() || memDosage->document()->isRedoAvailable())
            memDosage->document()->setModified(false);
    });
    memDosage->installEventFilter(this);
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
    if (Words() != dose.words)
        EndTyping();
    ForgetFaults({edtDosage, memDosage});
    emit Changed();
}

// The cursor waits where the next words belong: behind the dosage, but in front of a mere "when necessary". Until then a long dosage shows its
// beginning.
void DosageFields::EndTyping()
{
    if (ui::FieldText(memDosage) != dose_.words) {
        QTextCursor all(memDosage->document());
        all.select(QTextCursor::Document);
        all.insertText(dose_.words);
    }
    memDosage->moveCursor(WithoutNeed(dose_.words).isEmpty() ? QTextCursor::Start : QTextCursor::End);
    memDosage->document()->setModified(false);
    if (!memDosage->hasFocus())
        memDosage->verticalScrollBar()->setValue(0);
}

bool DosageFields::eventFilter(QObject *, QEvent *event)
{
    if (!TypesLetter(event) || memDosage->document()->isModified() || memDosage->textCursor().hasSelection())
        return false;
    const QString text = memDosage->toPlainText();
    const bool isInFront = memDosage->textCursor().atStart() && WithoutNeed(text).isEmpty();
    if ((isInFront || memDosage->textCursor().atEnd()) && !text.isEmpty() && !(isInFront ? text.front() : text.back()).isSpace()) {
        memDosage->insertPlainText(" ");
        if (isInFront)
            memDosage->moveCursor(QTextCursor::Start);
        memDosage->document()->setModified(false);      // the letter is taken back by itself
    }
    return false;
}

bool DosageFields::SettleCode()
{
    const QString code = dose_.code.trimmed(), own = dose_.words, words = TellWhenNecessary(WordsOf(code), dose_.asNeeded);
    const bool isItself = WordsOf(code) == code;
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
