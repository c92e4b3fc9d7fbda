#pragma once
#include "controls/fields/choicebox.h"
#include "core/base/ids.h"
#include "core/base/recordset.h"
#include "modules/prescriptions/danish/drugdb.h"
#include "modules/prescriptions/graphsettings.h"

DrugDatabase ConnectQvr();              // none: the user has been told
void ForgetQvrUrls();                   // for a test whose source stands elsewhere
void ShowQvrInfo(qvrWebSoap &database);

// Without a file "LimitPrescriptionDk.not" beside the program nothing is offered that the drug sources cannot answer.
bool IsLimitedMode();

void FillOutputTypeComboDk(QComboBox *combo, bool noElectronic);
bool IsWomanOfChildbearingAge(const QString &sex, DateTime birthDate);
QString FindForbiddenChars(const QString &text);        // those that an e-prescription cannot carry

struct TZVPrescriptionDkSettings : GraphSettings {
    int interactionSort = 0;            // 0 by drug, 1 by classification
    bool msgReminder = false;
    int outputType = 1;                 // its place in the list of outputs
    QString prescriberType;
    bool showABInteraction = false, showArticles = false, showPrinterSettings = false;

    static auto Fields()
    {
        using S = TZVPrescriptionDkSettings;
        return std::tuple_cat(GraphSettings::Fields(), std::tuple{
            Field{"InteractionSort", &S::interactionSort}, Field{"MsgReminder", &S::msgReminder}, Field{"OutputType", &S::outputType},
            Field{"PrescriberType", &S::prescriberType}, Field{"ShowABInteraction", &S::showABInteraction},
            Field{"ShowArticles", &S::showArticles}, Field{"ShowPrinterSettings", &S::showPrinterSettings}});
    }

    static TZVPrescriptionDkSettings Load();
    static TZVPrescriptionDkSettings Of(UserDataID prescriber, UnitID unit);        // who need not be the one who is logged in
    void Save() const;
};

// The dosages or indications that the database proposes for a drug. Any other can be typed, and then has no code.
class PatternBox : public ChoiceBox {
public:
    explicit PatternBox(const char *name);
    void Offer(const QList<qvr::DosagePattern> &patterns);
    void Offer(const QList<qvr::IndicationPattern> &patterns);
    void Show(const QString &text, const QVariant &code);       // the pattern that has both, else the text alone
    void Write(Recordset &row, const QString &field) const;     // and the field of its code
};
