#pragma once
#include "modules/record/recordmodule.h"

struct Complement {
    QString code, name;

    static constexpr auto Fields() { return std::tuple{Field{"Code", &Complement::code}, Field{"Name", &Complement::name}}; }
};

// A contact diagnosis, made at one visit, or a chronic one, which can be discontinued.
struct Diagnosis : DataRow {
    QString code, name, comment, chronicYear;
    int listID = 0, itemID = 0;                 // in the register it was taken from
    bool isChronic = false, isMain = false, isSecondary = false;
    std::vector<Complement> complements;        // further codes, in rows of their own

    static constexpr auto Fields()
    {
        return std::tuple{Field{"Code", &Diagnosis::code}, Field{"Name", &Diagnosis::name}, Field{"Comment", &Diagnosis::comment},
                          Field{"DiaListID", &Diagnosis::listID}, Field{"DiaItemID", &Diagnosis::itemID}, Field{"ChronicDia", &Diagnosis::isChronic},
                          Field{"ChronicYear", &Diagnosis::chronicYear}, Field{"MainDia", &Diagnosis::isMain}, Field{"SecDia", &Diagnosis::isSecondary}};
    }
};

struct TZVDiagnoseSettings {
    bool fullTextDefault = false, toComment = false;
    int newDiagnoseTab = 0;                     // 0 Find, 1 Register
    bool sortOrder = false;                     // newest first

    static constexpr auto Fields()
    {
        using S = TZVDiagnoseSettings;
        return std::tuple{Field{"FullTextDefault", &S::fullTextDefault}, Field{"ToComment", &S::toComment}, Field{"NewDiagnoseTab", &S::newDiagnoseTab},
                          Field{"SortOrder", &S::sortOrder}};
    }
};

class TZVDiagnoseData : public RecordModule<Diagnosis> {
    Q_OBJECT

public:
    static constexpr ModuleInfo module{miDiagnose, mfMini | mfSettings | mfCaseBook};
    explicit TZVDiagnoseData(QObject *container);

    QString ListName(int listID) const;
    static QString KindText(const Diagnosis &diagnosis);    // "Main diagnosis", "Since 2010"

    void GetMiniOptions(int containerKind, TMiniInfo &info) override;
    QSize GetMiniSize(const QString &) const override { return {350, 100}; }
    void DiscontinueRow(DataRowID id, int version, const QString &comment, const QString &endDate) override;
    std::vector<Diagnosis> Read(const RecordRows &rows) const override;

protected:
    void Preview(const Diagnosis &diagnosis, TfrmDataRowPreViewRich &preview) override;
    void Entry(const Diagnosis &diagnosis, IDataRow &entry) override;
    Recordset PrintFields(const RecordRows &records) const override;
    void AddPrintData(TZVReportManager &manager, const RecordRows &records) override;
    std::unique_ptr<QWidget> PrintOptions(Recordset &printed) override;
};
