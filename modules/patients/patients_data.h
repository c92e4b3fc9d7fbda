#pragma once
#include "core/base/recordset.h"
#include "core/session/codenumber.h"
#include "framework/module.h"

// Tells what a typed text is by the clinic's rules for code numbers.
class TPatCodeNumber {
public:
    struct Kind {
        QString Name;
        bool SearchOnly;                                // patients are found by it, but never get one
        CodeNumberRule Rule;
    };
    struct Result {
        QString CodeNumberType;                         // "B" an empty text, "C" a number, "ReadOnly" one to search with, "FEL" none at all
        QString CodeNumber, Sex;                        // of a number: how it is stored, and what it tells
        DateTime BirthDate;
        bool HasCodeNumber() const { return CodeNumberType == "C"; }
        bool IsValid() const { return CodeNumberType != "FEL"; }
    };

    std::vector<Kind> &Kinds();                         // in their order; read once
    QString Hint();                                     // which kinds the clinic takes
    Kind *MatchKind(const QString &text, QString &codeNumber);      // the first that knows the text, and its cleaned form
    Result Check(const QString &text);

private:
    void LoadKinds();
    std::optional<std::vector<Kind>> kinds_;
};

// Everything that is known of a patient beside his records, as preview and printouts show it.
struct PatientData {
    Recordset patient, addresses, relativeTypes, relatives, employers, codes, codeNumbers;
    Recordset familyDoctor;                             // ChangeDate, UnitName, DocTitle, DocName, Status; no row without one
};
PatientData LoadPatientData(PatientID id);

// What a private update of the module is about: minis show the new data.
enum PatientUpdate { puPatient = 0, puRelatives, puFamilyDoctor, puCodes, puPicture, puComment, puAddresses };

// The patient's own data: search page, property pages, preview, minis and printouts.
class TZVPatientattributes2Data : public TZVdaModule {
    Q_OBJECT

public:
    static constexpr ModuleInfo module{miPatAttributes, mfMini | mfSettings | mfGetPatient | mfCaseBook | mfPatAdmin | mfPatAttributes};
    explicit TZVPatientattributes2Data(QObject *container);

    TPatCodeNumber CodeNumbers;
    PatientID FindPatientIDByCodeNumber(const QString &codeNumber);         // none when it is nobody's
    // What is asked before the casebook with a relative's number opens, when that patient has another name or birth date: the number may be
    // mistyped, or somebody else's by now.
    static QString DoubtAbout(const Recordset &relative, PatientID patient);
    void PostPatientUpdate(PatientUpdate what);         // to every open casebook: the patient may have several

    QWidget *CreateFrame(QWidget *parent, const TZVOpenModuleCommand &command, QObject *target) override;
    void GetMiniOptions(int containerKind, TMiniInfo &info) override;
    QSize GetMiniSize(const QString &parameters) const override;
    void Activate() override;

    static QString GetAddressTypeName(int type);        // empty for the domicile address

private:
    void AddPrintData(QObject *owner, class TZVReportManager &manager);
};
