#include "modules/prescriptions/dosagefields.h"
#include "controls/layout.h"
#include "modules/prescriptions/dosagecode.h"

namespace {
QString Dose(QString dosage)
{
    return dosage.remove(DosageFields::tr("when necessary"), Qt::CaseInsensitive).simplified();
}

// In an empty field blanks stand around it: the dosage is typed in front or, after a click into the field, behind.
QString WithNeed(const QString &dosage)
{
    const QString words = DosageFields::tr("when necessary");
    return dosage.trimmed().isEmpty() ? ' ' + words + ' ' : dosage + (dosage.back().isSpace() ? "" : " ") + words;
}
}

QPlainTextEdit *ShortMemo(const char *name)
{
    auto *const memo = ui::MakeField<QPlainTextEdit>(name);
    memo->setFixedHeight(2 * memo->fontMetrics().lineSpacing() + 14);
    memo->setSizePolicy(QSizePolicy::Expanding, QSizePolicy::Fixed);
    return memo;
}

DosageFields::DosageFields(QWidget *form)
    : QObject(form), edtDosage(ui::MakeField<QLineEdit>("edtDosage", {}, ui::Wide::Choice)), memDosage(ShortMemo("memDosage")),
      cbNecessary(ui::MakeField<QCheckBox>("cbNecessary", tr("&When necessary")))
{
    ui::SetFieldSize(edtDosage, 20);
    edtDosage->installEventFilter(this);
    memDosage->installEventFilter(this);
    on(edtDosage, &QLineEdit::textChanged, this, [this] { emit Changed(); });
    on(edtDosage, &QLineEdit::returnPressed, this, [this] { Settle(); });
    on(memDosage, &QPlainTextEdit::textChanged, this, [this] { emit Changed(); });
    on(cbNecessary, &QCheckBox::toggled, this, &DosageFields::cbNecessaryClick);
}

void DosageFields::SetWords(const QString &singular, const QString &plural, const Recordset &dosageCodes)
{
    singular_ = singular;
    plural_ = plural;
    dosageCodes_ = dosageCodes;
}

void DosageFields::Show(const QString &shortDosage, const QString &dosage, bool whenNecessary)
{
    const QSignalBlocker quiet(this), quietTick(cbNecessary);
    code_ = shortDosage.trimmed();
    // Older records of drugs without words for their form have the code alone, which the label would not tell.
    dosage_ = TellWhenNecessary(dosage.trimmed().isEmpty() && !code_.isEmpty() ? code_ + ' ' : dosage, whenNecessary);
    isOwn_ = false;
    replaced_.clear();
    ui::SetFieldValue(edtDosage, shortDosage);
    ui::SetFieldValue(memDosage, dosage_);
    cbNecessary->setChecked(whenNecessary);
}

void DosageFields::Reword(const QString &dosage)
{
    if (!IsReworded())
        dosage_ = dosage;
    memDosage->setPlainText(dosage);
}

bool DosageFields::IsReworded() const
{
    return Dose(ui::FieldText(memDosage)) != Dose(dosage_);
}

// What was written last is the dose. Words of the user's own take the short dosage away: lists show that alone, and beside other words, be
// it only "on Wednesdays", it would pass for the dose. One that never got words stays until he removes it: he may have added a remark
// only, and the former dose still stands in front.
bool DosageFields::Settle()
{
    if (IsReworded()) {
        const QString shown = edtDosage->text().trimmed();
        dosage_ = Dosage();
        isOwn_ = true;
        if (shown == std::exchange(code_, {}))
            edtDosage->clear();
    }
    if (const QString code = edtDosage->text().trimmed(); !code.isEmpty() && code != code_) {
        // Without words for the drug's form the code stands for itself, but only where nothing else would be lost.
        const QString former = Dose(dosage_);
        const bool isCodeAlone = former.isEmpty() || former == code_;
        const QString words = HasWords() ? TZVDosCode::CreateWithDataSet(singular_, plural_, code, dosageCodes_).GetDosageText()
                                         : isCodeAlone ? code + ' ' : QString();
        if (words.isEmpty())
            return false;
        if (std::exchange(isOwn_, false) && !former.isEmpty())
            replaced_ = memDosage->toPlainText();
        code_ = code;
        memDosage->setPlainText(TellWhenNecessary(words, cbNecessary->isChecked()));
        memDosage->moveCursor(QTextCursor::End);
    }
    dosage_ = Dosage();
    return true;
}

bool DosageFields::Commit()
{
    if (!Settle()) {
        QWidget *const field = isOwn_ ? static_cast<QWidget *>(edtDosage) : memDosage;
        edtDosage->selectAll();
        return ui::Refuse(field, tr("The short dosage %1 has no words for this drug. Write it into the dosage, then clear the short dosage.").arg(edtDosage->text()));
    }
    // Only the user knows whether his own words leave it out on purpose, or count on the tick.
    if (const QString told = TellWhenNecessary(Dosage(), cbNecessary->isChecked()); told != Dosage()) {
        const TModalResult isNeeded = MessageDlgHelp(tr("Is this drug taken only when necessary? The dosage does not say so:") + "\r\n" + Dosage(),
                                                     mtWarning, mbYes | mbNo | mbCancel, {}, mbCancel);
        if (isNeeded == mrCancel) {
            memDosage->setFocus();
            return false;
        }
        if (isNeeded == mrYes)
            memDosage->setPlainText(told);
        else
            cbNecessary->setChecked(false);
    }
    const QString former = std::exchange(replaced_, {});
    if (former.isEmpty() || MessageDlgHelp(tr("The short dosage %1 replaces this dosage:").arg(code_) + "\r\n" + former + "\r\n"
                                               + tr("Is that right?"), mtWarning, mbYes | mbNo, {}, mbNo) == mrYes)
        return true;
    edtDosage->clear();
    memDosage->setPlainText(former);
    Settle();
    memDosage->setFocus();
    return false;
}

QString DosageFields::Dosage() const
{
    return ui::FieldText(memDosage);
}

QString DosageFields::TellWhenNecessary(const QString &dosage, bool isWhenNecessary)
{
    if (!isWhenNecessary || dosage.trimmed().isEmpty() || MentionsNeed(dosage))
        return dosage;
    return WithNeed(dosage);
}

bool DosageFields::SaysWhenNecessary(const QString &dosage)
{
    return dosage.contains(tr("when necessary"), Qt::CaseInsensitive);
}

bool DosageFields::MentionsNeed(const QString &dosage)
{
    // Not "vid ökat behov 2": that says nothing of the first.
    static const QRegularExpression ownWords("\\b(vid|ved|efter)\\s+behov\\b", QRegularExpression::CaseInsensitiveOption);
    return SaysWhenNecessary(dosage) || dosage.contains(ownWords);
}

bool DosageFields::eventFilter(QObject *field, QEvent *event)
{
    if (event->type() == QEvent::FocusIn && field == memDosage)
        replaced_.clear();          // he sees what stands there now
    // A menu or a question, such as whether to save, does not leave the field.
    else if (event->type() == QEvent::FocusOut && static_cast<QFocusEvent *>(event)->reason() != Qt::PopupFocusReason
             && static_cast<QFocusEvent *>(event)->reason() != Qt::ActiveWindowFocusReason)
        guarded(this, [this] { Settle(); });
    return false;
}

void DosageFields::cbNecessaryClick()
{
    const QString words = tr("when necessary");
    QString text = memDosage->toPlainText();
    if (cbNecessary->isChecked())
        text = repeatsWhenNecessary ? WithNeed(text) : TellWhenNecessary(text, true);
    else if (removesEveryMention)
        text.remove(words, Qt::CaseInsensitive);
    else if (const qsizetype place = text.indexOf(words, 0, Qt::CaseInsensitive); place >= 0)
        text.remove(place, words.size());
    memDosage->setPlainText(text);
    emit Changed();
}

#include "moc_dosagefields.cpp"
