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
    ui::SetFieldValue(edtDosage, shortDosage);
    ui::SetFieldValue(memDosage, dosage);
    cbNecessary->setChecked(whenNecessary);
}

// The user has not seen the outcome. After a code that means nothing, neither the former dosage nor an empty one is what he meant.
bool DosageFields::Commit()
{
    if (edtDosage->text().trimmed().isEmpty())
        dosageEdited_ = false;
    return Expand() || ui::Refuse(memDosage, tr("The short dosage %1 is unknown. Write the dosage in words.").arg(edtDosage->text()));
}

QString DosageFields::Dosage() const
{
    return ui::FieldText(memDosage);
}

QString DosageFields::ShortDosageAfter(const QString &formerCode, const QString &formerDosage) const
{
    const auto dose = [](QString words) { return words.remove(tr("when necessary"), Qt::CaseInsensitive).simplified(); };
    return edtDosage->text() == formerCode && dose(Dosage()) != dose(formerDosage) ? QString() : edtDosage->text();
}

bool DosageFields::eventFilter(QObject *, QEvent *event)
{
    if (event->type() != QEvent::FocusOut)
        return false;
    // A menu or a question, such as whether to save, does not leave the field.
    if (const auto reason = static_cast<QFocusEvent *>(event)->reason(); reason != Qt::PopupFocusReason && reason != Qt::ActiveWindowFocusReason)
        guarded(this, [this] { Expand(); });
    return false;
}

bool DosageFields::Expand()
{
    if (!std::exchange(dosageEdited_, false) || singular_.isEmpty() || plural_.isEmpty())
        return true;
    const QString text = TZVDosCode::CreateWithDataSet(singular_, plural_, edtDosage->text(), dosageCodes_).GetDosageText();
    memDosage->setPlainText(text);
    cbNecessaryClick();
    memDosage->moveCursor(QTextCursor::End);
    return !text.isEmpty();
}

void DosageFields::cbNecessaryClick()
{
    if (writesWhenNecessary && !showing_) {
        const QString words = tr("when necessary");
        QString text = memDosage->toPlainText();
        if (cbNecessary->isChecked())
            text += words;
        else if (removesEveryMention)
            text.remove(words, Qt::CaseInsensitive);
        else if (const qsizetype place = text.indexOf(words, 0, Qt::CaseInsensitive); place >= 0)
            text.remove(place, words.size());
        memDosage->setPlainText(text);
    }
    emit Changed();
}

#include "moc_dosagefields.cpp"
