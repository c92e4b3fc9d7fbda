#pragma once
#include "modules/record/recordmodule.h"

struct Vaccination : DataRow {
    QString name, disease, quantity, administration, location, manufacturer, batchNr, counterIndication, comment, atc, sideEffectComment;
    std::optional<int> iteration;               // which dose of a series; 0 has no number
    bool notTaken = false;
    DateTime sideEffectReported;

    bool IsContraindicated() const { return counterIndication == "X"; }
    bool HasSideEffect() const { return !sideEffectReported.IsEmpty() || !sideEffectComment.isEmpty(); }
    QString Dose() const { return !iteration ? QString() : *iteration ? QString::number(*iteration) : "-"; }

    static constexpr auto Fields()
    {
        using V = Vaccination;
        return std::tuple{Field{"Name", &V::name}, Field{"Disease", &V::disease}, Field{"Quantity", &V::quantity}, Field{"Iteration", &V::iteration},
                          Field{"Administration", &V::administration}, Field{"Location", &V::location}, Field{"Manufacturer", &V::manufacturer},
                          Field{"BatchNr", &V::batchNr}, Field{"CounterIndication", &V::counterIndication}, Field{"Comment", &V::comment},
                          Field{"NotTaken", &V::notTaken}, Field{"ATC", &V::atc}, Field{"SideEffectReported", &V::sideEffectReported},
                          Field{"SideEffectComment", &V::sideEffectComment}};
    }
};

QString Listed(QString lines);                  // "Difteri, Stelkramp"

// The lot numbers that the editor offers and the settings page keeps.
QStringList LotNumbers();
void StoreLotNumbers(const QStringList &numbers);

class TZVVaccinationData : public RecordModule<Vaccination> {
    Q_OBJECT

public:
    static constexpr ModuleInfo module{miVaccination, mfMini | mfSettings | mfCaseBook};
    explicit TZVVaccinationData(QObject *container);

    RecordRows NewRow() override;

protected:
    void Preview(const Vaccination &vaccination, TfrmDataRowPreViewRich &preview) override;
    void Entry(const Vaccination &vaccination, IDataRow &entry) override;
    Recordset PrintFields(const RecordRows &records) const override;
};
