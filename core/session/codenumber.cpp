#include "core/session/codenumber.h"
#include "core/base/dates.h"
#include "core/base/guarded.h"
#include "core/base/readingorder.h"
#include "core/facade/getpatient.h"
#include "core/session/framedata.h"

namespace {
TZVRegExpEval Evaluator(const QString &pattern, const QString &formula)
{
    TZVRegExpEval evaluator;
    evaluator.SetRegExpr(pattern);
    evaluator.SetFormula(formula);
    return evaluator;
}

std::vector<CodeNumberRule> LoadRules(const TZVFrameData &session)
{
    std::vector<CodeNumberRule> rules;
    Recordset rows = CoGetPatient::CreateRemote(session.host)->GetCodeNumberTypes(session.ticket);
    for (rows.First(); !rows.Eof(); rows.Next())
        // A damaged rule is reported and left out: its numbers are shown as they are stored, and the other rules hold.
        guarded(nullptr, [&] { rules.emplace_back(GetCodeNumberRoot(LoadXMLText(rows.Text("Definition")))); });
    return rules;
}
}

ZRKData::TXMLCodeNumber GetCodeNumberRoot(const TXMLDocument &document)
{
    return GetXMLRoot<ZRKData::TXMLCodeNumber>(document, "CodeNumber");
}

CodeNumberRule::CodeNumberRule(const ZRKData::TXMLCodeNumber &rule)
    : codeNumber_(Evaluator(rule.RegCodeNumber(), rule.GetCodeNumber())), display_(Evaluator(rule.RegDisplay(), rule.GetDisplay())),
      sex_(Evaluator(rule.RegSex(), rule.GetSex())), birthDate_(Evaluator(rule.RegBirthDate(), rule.GetBirthDate()))
{
    for (const ZRKData::TXMLCodeNumberCheck check : rule.CodeNumberCheck())
        checks_.push_back(Evaluator(check.RegCheck(), check.EvalCheck()));
}

bool CodeNumberRule::Match(const QString &text, QString &codeNumber)
{
    QString cleaned;
    codeNumber_.SetInputText(text);
    if (text.isEmpty() || !codeNumber_.EvaluateString(cleaned))
        return false;
    for (TZVRegExpEval &check : checks_) {
        check.SetInputText(cleaned);
        bool holds = false;
        if (check.Matches() && !(check.EvaluateBoolean(holds) && holds))        // a check that fails to run has not been passed
            return false;
    }
    codeNumber = cleaned;
    return true;
}

bool CodeNumberRule::GetDisplayText(const QString &codeNumber, QString &text)
{
    display_.SetInputText(codeNumber);
    return display_.EvaluateString(text);
}

bool CodeNumberRule::GetSex(const QString &codeNumber, QString &sex)
{
    sex_.SetInputText(codeNumber);
    return sex_.EvaluateString(sex);
}

bool CodeNumberRule::GetBirthDate(const QString &codeNumber, DateTime &date)
{
    double days = 0;
    birthDate_.SetInputText(codeNumber);
    if (!birthDate_.EvaluateFloat(days))
        return false;
    date = DateTime(days);
    return true;
}

bool TCodeNumberHandler::SetCodeNumber(const QString &text)
{
    codeNumber_ = display_ = text;
    tellsBirthAndSex_ = false;
    TZVFrameData *const session = FrameData();
    if (!session || text.isEmpty())
        return false;
    if (!session->codeNumberRules)
        session->codeNumberRules = std::make_shared<std::vector<CodeNumberRule>>(LoadRules(*session));
    for (CodeNumberRule &rule : *session->codeNumberRules) {
        if (rule.Match(text, codeNumber_)) {
            display_ = codeNumber_;
            rule.GetDisplayText(codeNumber_, display_);
            QString sex;
            DateTime birthDate;
            tellsBirthAndSex_ = rule.GetSex(codeNumber_, sex) && rule.GetBirthDate(codeNumber_, birthDate);
            return true;
        }
    }
    return false;
}

TCodeNumberHandler GetCodeNumberHandler()
{
    return {};
}

QString FormatCodeNumber(const QString &codeNumber, const QString &codeNumberType, DateTime birthDate)
{
    if (codeNumberType != "C")          // stands in texts for others as a number does, so it has one form for all desks
        return birthDate.IsEmpty() ? QString() : DateTimeToXMLDate(birthDate);
    TCodeNumberHandler handler;
    handler.SetCodeNumber(codeNumber.trimmed());
    return handler.GetDisplayText();
}

QString NameAndNumber(const TZVPerson &person)
{
    return WithinLine(person.name) + "  " + person.GetCodeNumberText();
}

QString IdentityText(const TZVPerson &person)
{
    const bool hasNumber = person.codeNumberType == "C";
    TCodeNumberHandler handler;
    if (hasNumber && handler.SetCodeNumber(person.codeNumber.trimmed()) && handler.TellsBirthAndSex())
        return handler.GetDisplayText();
    QStringList texts{hasNumber ? handler.GetDisplayText() : QString(), DateToDisplayString(false, person.birthDate),
                      person.sex == "M" ? QCoreApplication::translate("Person", "Male")
                      : person.sex == "F" ? QCoreApplication::translate("Person", "Female") : QString()};
    texts.removeAll(QString());
    return texts.join(", ");
}
