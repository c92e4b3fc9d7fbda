#pragma once
#include "controls/fields/choicebox.h"
#include "core/base/ids.h"
#include "core/base/recordset.h"
#include "modules/prescriptions/danish/drugdb.h"
#include "modules/prescriptions/settings.h"

DrugDatabase ConnectQvr();              // none: the user has been told
void ForgetQvrUrls();                   // for a test whose source stands elsewhere
void ShowQvrInfo(qvrWebSoap &database);

// Without a file "LimitPrescriptionDk.not" beside the program nothing is offered that the drug sources cannot answer.
bool IsLimitedMode();

void FillOutputTypeComboDk(QComboBox *combo, bool noElectronic);
QString FindForbiddenChars(const QString &text);        // those that an e-prescription cannot carry

struct TZVPrescriptionDkSettings : StoredSettings<TZVPrescriptionDkSettings, miPrescriptionDk, FormSettings> {};

// The dosages or indications that the database proposes for a drug, each with its code, be it chosen or typed. Any other can be typed, and has none.
class PatternBox : public ChoiceBox {
public:
    explicit PatternBox(const char *name);
    void Offer(const QList<qvr::DosagePattern> &patterns);
    void Offer(const QList<qvr::IndicationPattern> &patterns);
    void Show(const QString &text);
    void Write(Recordset &row, const QString &field) const;     // and the field of its code
};
