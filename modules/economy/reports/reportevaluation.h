#pragma once
#include "core/facade/economy/ecreport.h"
#include "modules/economy/reports/reportdefinition.h"
#include "modules/economy/reports/reportmatrix.h"

class TOutPutCell {
public:
    void SetOutput(int outputType, const QList<int> &itemIDs) { outputType_ = outputType, itemIDs_ = itemIDs; }
    void Calculate(const TMatrixCell &cell);

    int GetOutputType() const { return outputType_; }
    double GetValue() const { return value_; }          // -1 without output, but a sum can be -1 too: ask HasOutput
    bool HasOutput() const { return outputType_ != eoNone; }

private:
    int outputType_ = eoNone;
    QList<int> itemIDs_;
    double value_ = 0;
};

// What printouts and lists say of a run.
struct EcReportHeader {
    QString cashRegisters, cashRegUnits, responsibleCareProviders, cashiers, states, companies, units, reportName, moduleName;
};

// One run of a definition, and its result.
class TEcReport {
public:
    TEcReport(const TXMLDocument &definition, int ecModuleID, const EcReportSelection &selection);

    int reportDefID = 0;                                // the printout that the user chose
    EcReportHeader header;                              // the run adds the states that its definition admits

    // They answer the number of hits.
    qint64 RunSession(int trSessionID);
    qint64 RunPeriod(DateTime from, DateTime to);
    void SetPeriod(DateTime from, DateTime to) { from_ = from, to_ = to; }      // for a list of everything: nothing is evaluated

    int SessionID() const { return sessionID_; }
    DateTime From() const { return from_; }
    DateTime To() const { return to_; }
    const std::optional<TMatrix> &Matrix() const { return matrix_; }
    const QStringList &RowNames() const { return rowNames_; }                   // in the order of the matrix
    const QStringList &ColumnNames() const { return columnNames_; }
    const TOutPutCell &Output(int row, int column) const { return output_.at(row).at(column); }

private:
    qint64 Execute();
    void Prepare();
    void Fill(Recordset lines, Recordset items);

    const IXMLEcReport definition_;
    const int ecModuleID_;
    EcReportSelection selection_;
    int sessionID_ = 0;
    DateTime from_, to_;
    std::optional<TMatrix> matrix_;
    std::vector<std::vector<TOutPutCell>> output_;
    QStringList rowNames_, columnNames_;
};

// Results on their way to a display, whose command can carry only a number. Commands are kept in macros and over a restart, so a
// number may name nothing, or a result that another display shows too.
int RegisterEcReport(std::shared_ptr<const TEcReport> report);
std::shared_ptr<const TEcReport> GetRegisteredEcReport(int index);
void ReleaseEcReport(int index);
