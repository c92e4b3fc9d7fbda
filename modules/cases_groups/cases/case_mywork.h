#pragma once
#include "frames/listof.h"
#include "modules/cases_groups/cases/case_data.h"

struct ListedCase {
    QString id, name, comment, patientName, codeNumber, codeNumberType, careliable;
    int version = 0, status = caseActive;
    TermID type;
    DateTime startDate, endDate, birthDate;
    PatientID patientID;
    CaseBookID caseBookID;

    static constexpr auto Fields()
    {
        using C = ListedCase;
        return std::tuple{Field{"CaseId", &C::id}, Field{"Version", &C::version}, Field{"Name", &C::name}, Field{"Type", &C::type}, Field{"Status", &C::status},
                          Field{"StartDate", &C::startDate}, Field{"EndDate", &C::endDate}, Field{"Comment", &C::comment},
                          Field{"JournalTypeID", &C::caseBookID}, Field{"PatientID", &C::patientID}, Field{"PatientName", &C::patientName},
                          Field{"CodeNumber", &C::codeNumber}, Field{"CodeNumberType", &C::codeNumberType}, Field{"BirthDate", &C::birthDate},
                          Field{"Careliable", &C::careliable}};
    }
};

// The cases of the unit, by status and type.
class TfrmCaseMyWorkOverView : public OfModule<TZVCaseData, ListOf<ListedCase>> {
    Q_OBJECT

public:
    explicit TfrmCaseMyWorkOverView(QWidget *parent);
    void InitFrame() override;

protected:
    std::vector<ListedCase> Load() override;
    void Preview(const ListedCase &row) override { Module().FillCasePreview(*PreView, {row.id}); }
    void Open(const ListedCase &row) override { ExecuteCommand(CaseItem{row.id}.ViewCommand()); }
    void DeleteRows(const std::vector<ListedCase> &rows) override;
    bool PrintCard(const ListedCase &row, bool direct) override { return Module().PrintCard(row.id, direct); }
    void PrintList() override { Module().PrintUnitCases(); }

private:
    static QList<Column<ListedCase>> Columns();
    void OpenItsCaseBook(const ListedCase &row);

    QComboBox *const cmbcareliables, *const cmbCaseTypes;
};
