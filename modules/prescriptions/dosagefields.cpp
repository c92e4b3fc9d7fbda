#include "modules/prescriptions/dosagefields.h"
#include "controls/layout.h"
#include "modules/prescriptions/dosagecode.h"

namespace {
QString Dose(QString dosage)
{
    return dosage.remove(DosageFields::tr("when necessary"), Qt::CaseInsensitive).simplified();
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
    on(edtDosage, &QLineEdit::textChanged, this, [this] {
        dosageEdited_ = !showing_;
        isUnknown_ = false;
        emit Changed();
    });
    on(edtDosage, &QLineEdit::returnPressed, this, [this] { Expand(); });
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
    const QScopedValueRollback showing(showing_, true);
    const QSignalBlocker quiet(this);
    // Older records of drugs without words for their form have the code alone, which the label would not tell.
    meaning_ = dosage.trimmed().isEmpty() && !shortDosage.isEmpty() ? shortDosage + ' ' : dosage;
    ui::SetFieldValue(edtDosage, shortDosage);
    ui::SetFieldValue(memDosage, meaning_);
    cbNecessary->setChecked(whenNecessary);
}

// After a code that means nothing, neither the former dosage nor an empty one is what the user meant.
bool DosageFields::Commit()
{
    Expand();
    return !isUnknown_ || !Dose(Dosage()).isEmpty()
           || ui::Refuse(memDosage, tr("The short dosage %1 is unknown. Write the dosage in words.").arg(edtDosage->text()));
}

// The pharmacy and the label know the dosage by its words alone.
QString DosageFields::Dosage() const
{
    const QString text = ui::FieldText(memDosage);
    const bool isUntold = !writesWhenNecessary && cbNecessary->isChecked() && !text.trimmed().isEmpty() && !SaysWhenNecessary(text);
    return isUntold ? text + ' ' + tr("when necessary") : text;
}

bool DosageFields::SaysWhenNecessary(const QString &dosage)
{
    return dosage.contains(tr("when necessary"), Qt::CaseInsensitive);
}

// Lists show the short dosage alone. Beside any other words, and be it only "on Wednesdays", it would pass for the dose.
QString DosageFields::ShortDosage() const
{
    return Dose(Dosage()) == Dose(meaning_) ? edtDosage->text() : QString();
}

bool DosageFields::eventFilter(QObject *field, QEvent *event)
{
    if (event->type() != QEvent::FocusOut)
        return false;
    // A menu or a question, such as whether to save, does not leave the field.
    if (const auto reason = static_cast<QFocusEvent *>(event)->reason(); reason == Qt::PopupFocusReason || reason == Qt::ActiveWindowFocusReason)
        return false;
    if (field == edtDosage) {
        guarded(this, [this] { Expand(); });
    } else if (ShortDosage().isEmpty()) {
        const QScopedValueRollback showing(showing_, true);
        edtDosage->clear();
    }
    return false;
}

// Without words for the drug's form the code itself begins the dosage, before what the user has written: "1x2 Thin layer". It replaces
// another dose, as it does for other drugs: "1x2 2x3 thin layer" would tell two.
void DosageFields::Expand()
{
    if (!std::exchange(dosageEdited_, false) || edtDosage->text().trimmed().isEmpty())
        return;
    const QString former = ui::FieldText(memDosage), dose = Dose(former), code = meaning_.trimmed() + ' ';
    QString written;
    if (!HasWords() && !dose.isEmpty() && dose != Dose(meaning_))
        written = !dose.front().isNumber() ? former : former.startsWith(code) ? former.mid(code.size()) : QString();
    meaning_ = HasWords() ? TZVDosCode::CreateWithDataSet(singular_, plural_, edtDosage->text(), dosageCodes_).GetDosageText() : edtDosage->text() + ' ';
    isUnknown_ = meaning_.isEmpty();
    memDosage->setPlainText(meaning_ + written);
    if (written.isEmpty())
        cbNecessaryClick();
    memDosage->moveCursor(QTextCursor::End);
}

void DosageFields::cbNecessaryClick()
{
    if (!showing_) {
        const QString words = tr("when necessary");
        QString text = memDosage->toPlainText();
        if (cbNecessary->isChecked())
            text += writesWhenNecessary ? words : QString();
        else if (removesEveryMention)
            text.remove(words, Qt::CaseInsensitive);
        else if (const qsizetype place = text.indexOf(words, 0, Qt::CaseInsensitive); place >= 0)
            text.remove(place, words.size());
        memDosage->setPlainText(text);
    }
    emit Changed();
}

#include "moc_dosagefields.cpp"
