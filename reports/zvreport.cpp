#include "reports/zvreport.h"
#include "core/session/party.h"
#include "reports/designer.h"
#include "reports/printdialog.h"

TZVReport::TZVReport(TppPageRequest &pageRequest) : pageRequest_(pageRequest)
{
    report_.setObjectName("Report");
}

void TZVReport::AddPipeline(const Recordset &rows, const QString &pipelineName, bool main, const QString &userName, const QMap<QString, QString> &aliases)
{
    TppDBPipeline *pipeline = report_.AddPipeline(std::make_unique<TppDBPipeline>(pipelineName, userName, rows));
    pipeline->aliases = aliases;
    if (main)
        report_.mainPipeline = pipeline;
}

void TZVReport::LinkDetail(const QString &fields)
{
    report_.Pipelines().at(1)->LinkTo(report_.Pipelines().at(0).get(), fields);
}

void TZVReport::SetPipelinesFlag(bool visible)
{
    for (const auto &pipeline : report_.Pipelines())
        pipeline->visible = visible;
}

void TZVReport::Design(const QString &caption)
{
    if (!printerName_.isEmpty())
        TZVppPrintDialog::SetLastPrinterName(printerName_);
    TppDesigner(report_, caption, isForm_).ShowModal();
}

bool TZVReport::Print()
{
    if (!printerName_.isEmpty())
        TZVppPrintDialog::SetLastPrinterName(printerName_);
    report_.showPrintDialog = !directPrint_;
    if (directPrint_)
        report_.printerSetup.printerName = TZVppPrintDialog::GetLastPrinterName();
    report_.printerSetup.jobName = definitionName;
    report_.pageRequest = pageRequest_;
    const bool printed = report_.Print();
    pageRequest_ = report_.pageRequest;
    if (party)
        LogPrintout(party, reportName, definitionName, patientID ? patientID : party->GetPatient().patientID);
    return printed;
}
