#pragma once
#include "controls/fields/choicebox.h"
#include "core/base/namevalue.h"

// The codes are stored, their texts shown. Both lists of statuses begin with "none": no text, and a blank as its code.

// How far a whole result has come: of a laboratory, of radiology, of a referral.
struct CoEdifactCodes {
    Q_DECLARE_TR_FUNCTIONS(CoEdifactCodes)
public:
    static constexpr char completed[] = "CO";
    static INameValue Create();
    static QString TextOf(const QString &stored) { return Create().GetNameOfValue(stored.trimmed()); }
};

struct CoExamCodes {
    Q_DECLARE_TR_FUNCTIONS(CoExamCodes)
public:
    static constexpr char routine[] = "R", urgent[] = "S", finalResult[] = "F";
    static INameValue StatusCodes();                    // of one analysis
    static INameValue PriorityCodes();
};

// Chooses from such a list. A stored code that the list does not know shows as nothing, and stays until the user chooses.
class CodeComboBox : public ChoiceBox {
public:
    CodeComboBox(const char *name, const INameValue &codes);        // at its first entry
    void SetCode(const QString &code);
    QString GetCode() const;                            // trimmed: empty for "none"

private:
    QString unknown_;
};
