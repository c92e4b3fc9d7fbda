#include "reports/designcanvas.h"
#include "reports/designdialogs.h"
#include "reports/designer.h"
#include "reports/preview.h"
#include "reports/printdialog.h"
#include "reports/zvreport.h"
#include "shell/printing/reportdialogs.h"
#include "tests/screens/screens.h"
#include "tests/support/print/testprinter.h"

namespace {
TppReport &Diagnoses()
{
    static Recordset rows;
    static TppReport report;
    if (!rows.IsOpen()) {
        for (const char *field : {"DateTimeString", "Name", "OwnedByName"})
            rows.AddField({field, FieldType::Memo});
        for (int i = 0; i < 90; ++i)
            rows.AddRow({QString("2024-06-%1").arg(i % 30 + 1, 2, 10, QChar('0')),
                         i % 4 ? "Hypertoni UNS" : "Kronisk obstruktiv lungsjukdom med akut exacerbation", "Anna Berg, Läkare"});
        report.mainPipeline = report.AddPipeline(std::make_unique<TppDBPipeline>("MainDataSet", "XXXX", rows));
        report.LoadTemplate("object Report: TppReport; UserName = 'Diagnoser'\n  include 'Head'\n  object D: TppBand; Height = 5\n    object A: TppDBText; Width = 22; DataField = 'DateTimeString'; end\n"
                            "    object B: TppDBMemo; Left = 24; Width = 70; DataField = 'Name'; end\n    object C: TppDBText; Left = 96; Width = 70; DataField = 'OwnedByName'; end\n  end\nend");
    }
    return report;
}

const Screen print("print", [] {
    const TestPrinter printer({"Expedition", "Läkarrum 3"});
    auto *options = new QWidget;
    auto *row = new QHBoxLayout(options);
    row->addWidget(new QCheckBox(QCoreApplication::translate("screens", "With complements")));
    row->addStretch();
    Diagnoses().allowPrintToFile = true;
    TZVppPrintDialog::SetShowDesign(true);
    TZVppPrintDialog::SetOptionsFrame(options);
    auto *dialog = new TZVppPrintDialog(Diagnoses());
    TZVppPrintDialog::ResetSettings();
    return dialog;
});

const Screen noPrinter("print-noprinter", [] {
    const TestPrinter none(QStringList{});
    Diagnoses().allowPrintToFile = false;
    return new TZVppPrintDialog(Diagnoses());
});

const Screen preview("preview", [] {
    auto *window = new TfrmPreviewContainer(nullptr);
    Diagnoses().Start();
    window->ZVPreview1->SetReport(&Diagnoses());
    return window;
}, {900, 700});

const Screen printouts("printouts", [] {
    auto *dialog = new TZVReportDialog;
    for (const char *name : {"Diagnoser", "Kort lista", "Lista med kommentarer"})
        dialog->AddReport(1, name);
    return dialog;
});

const Screen designer("designer", [] {
    auto *window = new TppDesigner(Diagnoses(), "Diagnoser", true);
    window->setWindowState(Qt::WindowNoState);
    window->findChild<DesignCanvas *>()->Select({Diagnoses().findChild<TppDBMemo *>("B")});
    return window;
}, {1280, 800});

const Screen tabOrder("taborder", [] {
    static TZVppEdit name;
    static TZVppDate day;
    name.userName = "Name of employer";
    day.userName = "First day";
    return new TZVTabOrder(nullptr, {&name, &day}, &name);
});

const Screen administration("printouts-admin", InCaseBook([](OpenCaseBook &book) { return new TZVReportAdminDialog(book.party, TZVReportAdminDialog::Printouts, "XXXX_List1", {}); }), {620, 420});
}
