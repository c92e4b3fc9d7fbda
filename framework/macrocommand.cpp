#include "framework/macrocommand.h"

namespace {
// 0 for a text that is no number: the user is then asked, and the casebook of another patient cannot open.
int Number(const QString &text)
{
    bool ok = false;
    const int number = text.toInt(&ok);
    return ok ? number : -1;
}

// Takes a word that ends with "#" from the beginning of the text.
bool Take(QString &text, const QString &word)
{
    if (!text.startsWith(word))
        return false;
    text.remove(0, word.size());
    return true;
}

QString TakeStep(QString &text)
{
    const QString step = text.section('#', 0, 0);
    text.remove(0, step.size() + 1);
    return step;
}
}

QString TZVWorkForCommand::GetText() const
{
    if (!IsSet())
        return {};
    const QString date = date_.IsEmpty() ? "0" : QString::number(date_.Value(), 'g', QLocale::FloatingPointShortest);
    return "WorkFor:" + QString::number(user_.value) + ':' + date + ':' + (show_ ? "Show" : "Silent") + '#';
}

void TZVWorkForCommand::SetText(const QString &text)
{
    const QStringList fields = text.section('#', 0, 0).split(':');
    user_ = UserDataID(Number(fields.value(1)));
    SetDate(DateTime(fields.value(2).replace(',', '.').toDouble()));
    show_ = fields.value(3) != "Silent";
}

QString TZVOpenJournalCommand::GetText() const
{
    if (!IsSet())
        return {};
    const QString whom = patient_ ? QString::number(patient_->value) : "CoNr" + EncodeCommandText(codeNumber_);
    return "Journal:" + QString::number(type_->value) + ':' + whom + '#' + workFor.GetText()
        + (showPopUps_ ? "" : "NoPopUp#") + (runMacro_ ? "" : "NoMacro#");
}

QString TZVOpenJournalCommand::TakeFrom(const QString &text)
{
    *this = TZVOpenJournalCommand();
    QString rest = text;
    if (!Take(rest, "Journal:"))
        return text;
    const QString step = TakeStep(rest);
    QString whom = step.section(':', 1);
    type_ = CaseBookID(Number(step.section(':', 0, 0)));
    if (Take(whom, "CoNr"))
        SetCodeNumber(DecodeCommandText(whom));
    else
        SetPatientID(PatientID(Number(whom)));
    if (rest.startsWith("WorkFor:"))
        workFor.SetText(TakeStep(rest));
    showPopUps_ = !Take(rest, "NoPopUp#");
    runMacro_ = !Take(rest, "NoMacro#");
    return rest;
}

QString TZVMacroCommand::GetModuleText() const
{
    const QString text = module.GetText();
    return text == readAs_ ? read_ : text;
}

QString TZVMacroCommand::GetText() const
{
    return (closeFirst_ ? "Close#" : "") + journal.GetText() + GetModuleText();
}

void TZVMacroCommand::SetText(const QString &text)
{
    QString rest = text;
    closeFirst_ = Take(rest, "Close#");
    read_ = journal.TakeFrom(rest);
    module.SetText(read_.contains('#') ? QString() : read_);
    readAs_ = module.GetText();
}

QString TZVMacroHeader::GetText(bool withStart) const
{
    return "MacroName=" + EncodeCommandText(name) + "#MacroID=" + id + '#'
        + (withStart ? "MacroStartIndex=" + QString::number(startIndex) + '#' : QString());
}

bool TZVMacroHeader::Take(const QString &step)
{
    const QString key = step.section('=', 0, 0), value = step.section('=', 1);
    if (key == "MacroName")
        name = DecodeCommandText(value);
    else if (key == "MacroID")
        id = value;
    else if (key == "MacroStartIndex")
        startIndex = qMax(0, value.toInt());
    else
        return false;
    return true;
}

QString TZVMacroListCommand::GetText() const
{
    return (journal.IsSet() ? journal.GetText() : "MkMacro#") + steps_.join(halt_ ? "#Halt#" : "#");
}

void TZVMacroListCommand::SetText(const QString &text)
{
    QString rest = journal.TakeFrom(text);
    Take(rest, "MkMacro#");
    steps_ = rest.split('#', Qt::SkipEmptyParts);
    halt_ = steps_.removeAll("Halt") > 0;
}
