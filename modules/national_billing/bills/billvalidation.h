#pragma once
#include "modules/national_billing/bills/economydk_facade.h"

class CheckedLibrary;

enum TValidationSeverity { sevNone, sevInformation, sevWarning, sevError };

// The national billing rules, which the server hands out as a library.
class TValidationDll {
    Q_DECLARE_TR_FUNCTIONS(TValidationDll)

public:
    TValidationDll();                   // fetches and loads it; throws an Error that tells the user what is wrong
    bool Validate(const DkBill &bill, const std::vector<DkPatientArticle> &lines) const;        // shows what the rules say; true: it may be saved

private:
    using Entry = void(char16_t **result, const char16_t *document);
    std::shared_ptr<const CheckedLibrary> library_;
    Entry *validate_ = nullptr;
};

QString WriteValidationDocument(const DkBill &bill, const std::vector<DkPatientArticle> &lines);
TValidationSeverity ReadValidationResult(const QString &text, QString &information);
