#pragma once
#include "modules/record/recordmodule.h"

// A condition that occurs in the family, or is a risk for the patient without a relative who has it.
struct Heredity : DataRow {
    TermID condition;
    QString name, otherText, comment;
    bool mother = false, father = false, sibling = false, other = false, isRisk = false;

    static constexpr auto Fields()
    {
        using H = Heredity;
        return std::tuple{Field{"Heredity", &H::condition}, Field{"HeredityText", &H::name}, Field{"Mother", &H::mother}, Field{"Father", &H::father}, Field{"Sibling", &H::sibling},
                          Field{"OtherRelative", &H::other}, Field{"OtherRelativeText", &H::otherText}, Field{"OtherRisk", &H::isRisk}, Field{"Comment", &H::comment}};
    }
};

class TZVHeredityData : public RecordModule<Heredity> {
    Q_OBJECT

public:
    static constexpr ModuleInfo module{miHeredity, mfMini | mfCaseBook};
    explicit TZVHeredityData(QObject *container);

    static QString Relatives(const Heredity &heredity);         // "Mother, Sibling, grandfather"
    static QString OtherRelative(const Heredity &heredity);     // "Other" for one whom nobody has named

protected:
    void Preview(const Heredity &heredity, TfrmDataRowPreViewRich &preview) override;
    void Entry(const Heredity &heredity, IDataRow &entry) override;
    Recordset PrintFields(const RecordRows &records) const override;
};
