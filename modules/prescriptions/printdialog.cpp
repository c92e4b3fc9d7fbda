#include "modules/prescriptions/printdialog.h"
#include "controls/layout.h"
#include "framework/customsettings.h"
#include "reports/printdialog.h"
#include "shell/printing/reportmanager.h"

void TellNotSaved()
{
    MessageDlgDefault(PaperFormsDialog::tr("The prescription is printed, but it has not been saved. Save it as it is, or destroy the printed forms."), mtWarning, mbOK);
}

PaperFormsDialog::PaperFormsDialog(QWidget *owner, const char *name, int help, TModuleID settings, const QList<PaperPrinter> &printers,
                                   const QList<PaperForm> &forms, QWidget *option)
    : TZVStoredPosForm(owner, name), settings_(settings), printers_(printers), forms_(forms)
{
    using namespace ui;
    setWindowTitle(tr("Printer settings"));
    helpContext = HelpContext(help);
    useStoredSize = false;
    QFormLayout *const rows = MakeForm({});
    for (const PaperPrinter &printer : printers) {
        boxes_ << MakeField<QComboBox>(printer.name, {}, Wide::Name);
        if (printer.shown) {
            AddRow(rows, line(printer.caption, boxes_.last()));
        } else {
            boxes_.last()->setParent(this);
            boxes_.last()->hide();
        }
    }
    EditInfo = MakeField<QLineEdit>("EditInfo", {}, Wide::Name);
    cbxSaveOpt = MakeField<QCheckBox>("cbxSaveOpt", tr("Save settings"));
    QFormLayout *const options = form(line(tr("Special information:"), EditInfo));
    if (option)
        AddRow(options, option);
    AddRow(options, cbxSaveOpt);
    setLayout(column(group(tr("Select printer:"), rows), options, ButtonRow({.okName = "btnOk"})));
    on(EditInfo, &QLineEdit::textChanged, this, [this](const QString &text) {
        header.Set("PrescribersComment", text);
        header.Post();
    });
}

bool PaperFormsDialog::Execute()
{
    if (!lines.IsOpen() || !header.IsOpen())
        return false;
    const QStringList installed = Printers().names();
    if (installed.isEmpty()) {
        MessageDlgDefault(tr("No Printers installed"), noPrinters, mbOK);
        return false;
    }
    const TZVCustomSettings stored(FrameData()->settings.get(), LocalSettingsPath(settings_));
    EditInfo->setText(header.Text("PrescribersComment"));
    bool missing = false;
    for (int i = 0; i < printers_.size(); ++i) {
        const QString name = stored.ReadString(printers_[i].setting, {});
        missing |= name.isEmpty();
        boxes_[i]->clear();
        boxes_[i]->addItems(installed);
        boxes_[i]->setCurrentIndex(int(installed.indexOf(name.isEmpty() ? Printers().standard() : name)));
    }
    cbxSaveOpt->setChecked(missing && proposesSaving);
    if ((alwaysShow || missing) && ShowModal() != mrOk)
        return false;
    if (cbxSaveOpt->isChecked())
        for (int i = 0; i < printers_.size(); ++i)
            stored.WriteString(printers_[i].setting, boxes_[i]->currentText());
    return PrintAll();
}

bool PaperFormsDialog::PrintAll()
{
    QStringList fields;
    for (const FieldDef &field : lines.Fields())
        fields << field.name;
    const auto usual = TZVppPrintDialog::KeepLastPrinter();
    QStringList onPaper;
    // What is out can be dispensed, and the record does not know of it.
    const auto tellBrokenOff = [&onPaper] {
        onPaper.removeAll(QString());           // rows that only fill a page
        if (!onPaper.isEmpty())
            MessageDlgDefault(tr("The printing was broken off, and nothing has been saved. Destroy the forms that are printed already:") + "\r\n"
                                  + onPaper.join("\r\n"), mtWarning, mbOK);
    };
    for (lines.First(); !lines.IsEmpty(); lines.First()) {
        const int type = lines.Int("PrescriptionType");
        const auto form = std::ranges::find(forms_, type, &PaperForm::type);
        if (form == forms_.end()) {
            lines.Delete();
            continue;
        }
        Recordset rows(lines.Fields());
        while (rows.RecordCount() < form->lines && lines.Locate("PrescriptionType", type)) {
            rows.Append();
            CopyFieldValues(rows, lines, fields);
            rows.Set("PrintStatus", "P");
            rows.Post();
            lines.Delete();
        }
        rows.First();
        const QString printer = boxes_[form->printer]->currentText();
        TZVReportManager manager(party, form->reportItem);
        manager.careliableID = prescriber;
        manager.SetPrinterName(printer.isEmpty() ? Printers().standard() : printer);
        manager.AddMainDataSet(linesName, rows);
        manager.AddXDataset(headerName, header);
        const auto ofThisForm = qScopeGuard(&TZVppPrintDialog::ResetSettings);
        TZVppPrintDialog::SetMayPrint(onPaper.isEmpty() ? mayPrint : nullptr);
        try {
            if (!manager.Execute()) {
                tellBrokenOff();
                return false;
            }
        } catch (...) {
            tellBrokenOff();
            throw;
        }
        for (rows.First(); !rows.Eof(); rows.Next())
            onPaper << rows.Text("Name");
    }
    return !onPaper.isEmpty();
}

#include "moc_printdialog.cpp"
