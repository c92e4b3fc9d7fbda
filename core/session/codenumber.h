#pragma once
#include "core/base/datetime.h"
#include "core/base/expression.h"
#include "core/session/person.h"
#include "formats/registers/settings.h"

// Personal code numbers are recognised, cleaned, checked and written by rules that the clinic keeps on its server.
ZRKData::TXMLCodeNumber GetCodeNumberRoot(const TXMLDocument &document);

class CodeNumberRule {
public:
    explicit CodeNumberRule(const ZRKData::TXMLCodeNumber &rule);

    bool Match(const QString &text, QString &codeNumber);                       // gives the form that is stored
    // These take the stored form, and are false when the rule does not tell.
    bool GetDisplayText(const QString &codeNumber, QString &text);
    bool GetSex(const QString &codeNumber, QString &sex);
    bool GetBirthDate(const QString &codeNumber, DateTime &date);

private:
    TZVRegExpEval codeNumber_, display_, sex_, birthDate_;
    std::vector<TZVRegExpEval> checks_;
};

class TCodeNumberHandler {
public:
    bool SetCodeNumber(const QString &text);            // does a rule know it
    const QString &GetCodeNumber() const { return codeNumber_; }        // as it is stored; the text itself without a rule
    const QString &GetDisplayText() const { return display_; }
    bool TellsBirthAndSex() const { return tellsBirthAndSex_; }

private:
    QString codeNumber_, display_;
    bool tellsBirthAndSex_ = false;
};

TCodeNumberHandler GetCodeNumberHandler();

// The number for type "C"; a person without a valid one is told apart by the birth date.
QString FormatCodeNumber(const QString &codeNumber, const QString &codeNumberType, DateTime birthDate);
// The same for paper, whose reader has no other page of the patient: what the number does not tell of birth date and sex stands beside it.
QString IdentityText(const TZVPerson &person);
QString NameAndNumber(const TZVPerson &person);         // for titles and lists: two patients can have one name
