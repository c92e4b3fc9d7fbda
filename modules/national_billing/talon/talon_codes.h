#pragma once
#include "core/base/namevalue.h"
#include "core/base/record.h"

class TRegItem;

// The code lists of a Talon. Those that are built in begin with a blank entry, whose code is one blank. The users' settings hold
// places in them, so their order is fixed.
class CoTalonCodes {
    Q_DECLARE_TR_FUNCTIONS(CoTalonCodes)

public:
    static const INameValue &PayerCodes();
    static const INameValue &InsurerCodes();
    static const INameValue &TerritoryCodes();
    static const INameValue &UnitTypeCodes();
    static const INameValue &AssistanceTypeCodes();
    static const INameValue &EpisodeCodes();
    static const INameValue &SpecialityCodes();

    // From the resource library, at their first use. When that fails the user is told once, and the list is empty.
    static const INameValue &PatientGroupCodes();
    static const INameValue &ManipulationCodes();
    static INameValue LoadResource(const QString &folder, const QString &name, const QString &failure);
};

INameValue ReadTalonResourceText(const QByteArray &bytes);      // lines of a code, a tab and a text
QStringList PatientGroupsOf(const QString &text);               // "1, 11, "

// A drop-down of a code list; one of the codes alone shows no names.
QComboBox *MakeCodeBox(const char *name, const INameValue &codes, bool codesAlone = false);
void ChooseCode(QComboBox *box, const QString &code);           // the blank entry for an unknown one
inline QString ChosenCode(const QComboBox *box) { return box->currentData().toString(); }
// The insurer counts only when he pays, and is grey otherwise; the list opens when the user makes him the payer.
void ApplyPayerRule(QComboBox *payer, QComboBox *insurer);

enum TalonContactType { tctInstitution, tctHomeCall, tctMedicalHomeCall };

// Who has referred the patient; a user keeps those that he often meets.
struct TTalonReferral {
    QString code, unitCode, specialityCode, alias;

    static constexpr int codeLength = 11, unitCodeLength = 9;
    static QList<TTalonReferral> Load(const TRegItem &settings);
    static void Save(TRegItem &settings, const QList<TTalonReferral> &all);
};

struct TZVTalonSettings {
    bool autoPopup = false;
    int careReason = 0, careType = 0, specCode = 15, unitType = 0;      // places in the code lists
    int contactType = tctInstitution;
    AddressID initAddrID;
    QString initFolder = "c:\\";        // the whole name of the last report
    bool sendByZNX = false;
    QString userSerie = "01";

    static auto Fields()
    {
        using S = TZVTalonSettings;
        return std::tuple{Field{"AutoPopup", &S::autoPopup}, Field{"CareReason", &S::careReason}, Field{"CareType", &S::careType},
                          Field{"ContactType", &S::contactType}, Field{"InitAddrID", &S::initAddrID}, Field{"InitFolder", &S::initFolder},
                          Field{"SendByZNX", &S::sendByZNX}, Field{"SpecCode", &S::specCode}, Field{"UnitType", &S::unitType},
                          Field{"UserSerie", &S::userSerie}};
    }
    static TRegItem *OwnNode();         // of who is logged in
    static TZVTalonSettings Load();
    static TZVTalonSettings Of(UserID user);
    void Save() const;
};

std::unique_ptr<TRegItem> GetTalonSettingsNode(UserID user, UnitID unit);       // a copy
