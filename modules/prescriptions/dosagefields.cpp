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

DosageFields::DosageFields(QWidget *form)
    : QObject(form), edtDosage(ui::MakeField<QLineEdit>("edtDosage", {}, ui::Wide::Choice)), memDosage(ShortMemo("memDosage")),
      cbNecessary(ui::MakeField<QCheckBox>("cbNecessary", tr("&When necessary")))
{
    ui::SetFieldSize(edtDosage, 20);
    edtDosage->installEventFilter(this);
    on(edtDosage, &QLineEdit::textChanged, this, [this] {
        dosageEdited_ = !showing_;
        emit Changed();
    });
    on(edtDosage, &QLineEdit::returnPressed, this, [this] { Expand(false); });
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
    ui::SetFieldValue(edtDosage, shortDosage);
    ui::SetFieldValue(memDosage, dosage);
    cbNecessary->setChecked(whenNecessary);
}

// The user has not seen the outcome, so a code that means nothing must not wipe the dosage that he saw.
void DosageFields::Commit()
{
    Expand(true);
}

QString DosageFields::Dosage() const
{
    return ui::FieldText(memDosage);
}

bool DosageFields::eventFilter(QObject *, QEvent *event)
{
    if (event->type() == QEvent::FocusOut && static_cast<QFocusEvent *>(event)->reason() != Qt::PopupFocusReason)
        guarded(this, [this] { Expand(false); });
    return false;
}

void DosageFields::Expand(bool keepUnlessKnown)
{
    if (!std::exchange(dosageEdited_, false) || singular_.isEmpty() || plural_.isEmpty())
        return;
    const QString text = TZVDosCode::CreateWithDataSet(singular_, plural_, edtDosage->text(), dosageCodes_).GetDosageText();
    if (text.isEmpty() && keepUnlessKnown)
        return;
    memDosage->setPlainText(text);
    cbNecessaryClick();
    memDosage->moveCursor(QTextCursor::End);
}

void DosageFields::cbNecessaryClick()
{
    if (writesWhenNecessary && !showing_) {
        const QString words = tr("when necessary");
        QString text = memDosage->toPlainText();
        if (cbNecessary->isChecked())
            text += words;
        else if (const qsizetype place = text.indexOf(words, 0, Qt::CaseInsensitive); place >= 0)
            text.remove(place, words.size());
        memDosage->setPlainText(text);
    }
    emit Changed();
}

#include "moc_dosagefields.cpp"
