#pragma once
#include "core/base/ids.h"
#include "reports/report.h"

class TZVParty;

// One report for one run: the rows that feed it, its template, and how it is printed. A print with a party is logged.
class TZVReport : public QObject {
    Q_OBJECT

public:
    explicit TZVReport(TppPageRequest &pageRequest);    // shared by all prints of a manager: the last choice is offered again

    TZVParty *party = nullptr;
    PatientID patientID;                                // whose card it is, when not the party's patient
    QString reportName, definitionName;                 // for the log

    TppReport &GetReport() { return report_; }
    void AddPipeline(const Recordset &rows, const QString &pipelineName, bool main, const QString &userName, const QMap<QString, QString> &aliases = {});
    void LinkDetail(const QString &fields);             // the second pipeline to the first
    void LoadTemplate(const QByteArray &text) { report_.LoadTemplate(text); }
    QByteArray SaveTemplate() const { return report_.SaveTemplate(); }

    void SetDirectPrint(bool on) { directPrint_ = on; }
    void SetPrinterName(const QString &name) { printerName_ = name; }
    void SetPipelinesFlag(bool visible);
    void RegisterOwnComponents() { isForm_ = true; }    // the designer offers what users fill in
    void Design(const QString &caption);
    bool Print();                                       // true when it ran to its end

private:
    TppReport report_;
    TppPageRequest &pageRequest_;
    QString printerName_;
    bool directPrint_ = false, isForm_ = false;
};

// Other systems have to keep printer drivers from raising errors in the middle of a sum; here it only calls.
template<class F> auto CallWithMaskedFPU(F &&print) { return print(); }
