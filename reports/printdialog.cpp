#include "reports/printdialog.h"
#include "controls/fields/choicebox.h"
#include "controls/fields/numberfield.h"
#include "controls/layout.h"
#include "controls/style.h"
#include "core/base/guarded.h"
#include "core/facade/document.h"
#include "core/session/party.h"
#include "reports/preview.h"
#include <QPageSetupDialog>
#include <QPrinter>
#include <QPrinterInfo>

namespace {
struct DialogSettings {
    QPointer<QWidget> options;
    bool showDesign = false, hidePreview = false;
    std::function<bool()> mayPrint;
};
DialogSettings settings;
QString lastPrinterName;
bool designRequested = false, cancelled = false;

struct FileDevice {
    TppProducer::DeviceType type;
    QString caption, extension;
};
QList<FileDevice> FileDevices(const TppProducer &producer)
{
    QList<FileDevice> devices;
    if (producer.allowPrintToFile)
        devices << FileDevice{TppProducer::PDFFile, TZVppPrintDialog::tr("PDF file"), "pdf"}
            << FileDevice{TppProducer::TextFile, TZVppPrintDialog::tr("Text file"), "txt"};
    if (producer.allowPrintToArchive)
        devices << FileDevice{TppProducer::ArchiveFile, TZVppPrintDialog::tr("Archive file"), "raf"};
    return devices;
}

// The arrows stop at 1. A typed 0 stays, and one copy is printed.
class CopiesBox : public NumberBox<QSpinBox> {
public:
    CopiesBox() { setRange(0, 999); }
    StepEnabled stepEnabled() const override { return (value() < 999 ? StepUpEnabled : StepNone) | (value() > 1 ? StepDownEnabled : StepNone); }
};

// Two stacks of two pages, as they will leave the printer.
QPixmap CollationPicture(bool collated, const QWidget *widget)
{
    const double ratio = widget->devicePixelRatioF();
    QPixmap picture(QSize(102, 53) * ratio);
    picture.setDevicePixelRatio(ratio);
    picture.fill(Qt::transparent);
    QPainter painter(&picture);
    painter.setRenderHint(QPainter::Antialiasing);
    painter.setFont(TextFont(TextStyle::Small));
    painter.setPen(widget->palette().color(QPalette::Text));
    painter.setBrush(widget->palette().color(QPalette::Base));
    for (int stack = 0; stack < 2; ++stack)
        for (int page = 1; page >= 0; --page) {
            const QRectF sheet(1.5 + stack * 52 + page * 14, 15.5 - page * 12, 30, 36);
            painter.drawRect(sheet);
            painter.drawText(sheet.adjusted(0, 0, -4, -3), Qt::AlignRight | Qt::AlignBottom, QString::number((collated ? page : stack) + 1));
        }
    return picture;
}
}

void TZVppPrintDialog::SetOptionsFrame(QWidget *frame) { settings.options = frame; }
void TZVppPrintDialog::SetShowDesign(bool on) { settings.showDesign = on; }
void TZVppPrintDialog::SetHidePreview(bool on) { settings.hidePreview = on; }
void TZVppPrintDialog::SetMayPrint(std::function<bool()> check) { settings.mayPrint = std::move(check); }
bool TZVppPrintDialog::MayPrint() { return !settings.mayPrint || settings.mayPrint(); }
void TZVppPrintDialog::ResetSettings() { settings = {}; }
QString TZVppPrintDialog::GetLastPrinterName() { return lastPrinterName; }
void TZVppPrintDialog::SetLastPrinterName(const QString &name) { lastPrinterName = name; }
bool TZVppPrintDialog::GetDesignRequested() { return designRequested; }
bool TZVppPrintDialog::GetCancelled() { return cancelled; }
void TZVppPrintDialog::ClearDesignRequest() { designRequested = false; }
void TZVppPrintDialog::ClearCancelled() { cancelled = false; }

TZVppPrintDialog::TZVppPrintDialog(TppProducer &producer) : TZVStoredPosForm(nullptr, "ZVppPrintDialog"), producer_(producer), setup_(producer.printerSetup)
{
    setWindowTitle(tr("Print"));
    helpContext = HelpContext(100);
    useStoredSize = false;
    designRequested = false;
    const auto named = [](auto *widget, const char *name) {
        widget->setObjectName(name);
        return widget;
    };
    cbxPrinters_ = named(new ChoiceBox, "cbxPrinters");
    btnPrinterProperties_ = ui::button("btnPrinterProperties", tr("&Properties"));
    lblNoPrinters_ = named(new QLabel(tr("No printers installed !")), "lblNoPrinters");
    lblType_ = named(new QLabel, "lblType");
    lblWhere_ = named(new QLabel, "lblWhere");
    rdbAll_ = named(new QRadioButton(tr("&All")), "rdbAll");
    rdbCurrentPage_ = named(new QRadioButton(tr("Curre&nt page")), "rdbCurrentPage");
    rdbPages_ = named(new QRadioButton(tr("Pages:")), "rdbPages");
    edtPageRange_ = named(new QLineEdit, "edtPageRange");
    edtPageRange_->setAccessibleName(tr("Pages:"));
    edtPageRange_->installEventFilter(this);
    edtCopies_ = named(new CopiesBox, "edtCopies");
    imgCollate_ = named(new QLabel, "imgCollate");
    cbxCollate_ = named(new QCheckBox(tr("Sort")), "cbxCollate");
    cbxPrintToFile_ = named(new QCheckBox(tr("Print to fi&le")), "cbxPrintToFile");
    cbxPrintToFileTypes_ = named(new ChoiceBox, "cbxPrintToFileTypes");
    edtPrintToFileName_ = named(new QLineEdit, "edtPrintToFileName");
    spbPrintToFile_ = ui::button("spbPrintToFile", "...");
    auto *btnDesign = ui::button("btnDesign", tr("Design")), *btnPrev = ui::button("btnPrev", tr("Preview"));

    auto *explanation = new QLabel(tr("Pagenumber and/or comma-separated page-intervals. For instance 1,3,5-12"));
    explanation->setWordWrap(true);
    auto *gbPrinter = named(ui::group(tr("Printer"), ui::line(tr("&Name:"), cbxPrinters_, btnPrinterProperties_), lblNoPrinters_,
                                      ui::line(tr("Type:"), lblType_),
                                      ui::line(tr("Where:"), lblWhere_)), "gbPrinter");
    auto *gbPageRange = named(ui::group(tr("Page range"), rdbAll_, rdbCurrentPage_, ui::row(rdbPages_, edtPageRange_), explanation), "gbPageRange");
    auto *gbCopies = named(ui::group(tr("Copies"), ui::line(tr("Number of &copies"), edtCopies_), ui::row(cbxCollate_, imgCollate_)), "gbCopies");
    pnlPrintToFile_ = named(ui::group(tr("File"), cbxPrintToFile_, ui::line(tr("Type:"), cbxPrintToFileTypes_),
                                      ui::line(tr("Where:"), edtPrintToFileName_, spbPrintToFile_)),
                            "pnlPrintToFile");
    pnlModulOptions_ = named(new QWidget, "pnlModulOptions");
    auto *options = new QVBoxLayout(pnlModulOptions_);
    options->setContentsMargins(0, 0, 0, 0);
    if (settings.options) {
        options->addWidget(settings.options);
        settings.options->show();
    }
    pnlModulOptions_->setVisible(settings.options);
    setLayout(ui::column(gbPrinter, gbPageRange, gbCopies, pnlModulOptions_, pnlPrintToFile_,
                         ButtonRow({.onOK = [this] { return ReadInputs(); }, .first = {btnDesign, btnPrev}})));

    on(ChoiceBox::Of(cbxPrinters_), &ChoiceBox::Settled, this, [this] {
        setup_.printerName = cbxPrinters_->currentText();
        setup_.printer = nullptr;
        ShowPrinter();
    });
    on(btnPrinterProperties_, &QPushButton::clicked, this, &TZVppPrintDialog::ShowProperties);
    for (QRadioButton *button : {rdbAll_, rdbCurrentPage_})
        on(button, &QRadioButton::clicked, this, [this] { edtPageRange_->clear(); });
    on(edtPageRange_, &QLineEdit::textEdited, this, [this] { rdbPages_->setChecked(true); });
    on(cbxCollate_, &QCheckBox::toggled, this, [this](bool collated) { imgCollate_->setPixmap(CollationPicture(collated, this)); });
    on(cbxPrintToFile_, &QCheckBox::toggled, this, [this](bool checked) {
        for (QWidget *widget : QWidgetList{cbxPrintToFileTypes_, edtPrintToFileName_, spbPrintToFile_})
            widget->setEnabled(checked);
    });
    on(cbxPrintToFileTypes_, &QComboBox::currentIndexChanged, this,
       [this] { edtPrintToFileName_->setText(fileNames_[cbxPrintToFileTypes_->currentData().toInt()]); });
    on(edtPrintToFileName_, &QLineEdit::textEdited, this, [this](const QString &name) { fileNames_[cbxPrintToFileTypes_->currentData().toInt()] = name; });
    on(spbPrintToFile_, &QPushButton::clicked, this, &TZVppPrintDialog::ChooseFile);
    on(btnDesign, &QPushButton::clicked, this, [this] {
        designRequested = true;
        reject();
    });
    on(btnPrev, &QPushButton::clicked, this, &TZVppPrintDialog::Preview);

    btnDesign->setVisible(settings.showDesign);
    btnPrev->setVisible(!settings.hidePreview);
    FillPrinters();
    ShowPageRange();
    edtCopies_->setValue(setup_.copies);
    cbxCollate_->setChecked(setup_.collation);
    imgCollate_->setPixmap(CollationPicture(setup_.collation, this));
    for (const FileDevice &device : FileDevices(producer))
        cbxPrintToFileTypes_->addItem(device.caption, int(device.type));
    pnlPrintToFile_->setVisible(cbxPrintToFileTypes_->count());
    cbxPrintToFile_->setChecked(true);
    cbxPrintToFile_->setChecked(false);     // the fields follow
    OKButton()->setFocus();
}

TZVppPrintDialog::~TZVppPrintDialog()
{
    if (settings.options) {
        settings.options->hide();
        settings.options->setParent(nullptr);
    }
}

void TZVppPrintDialog::done(int result)
{
    cancelled |= result != Accepted;
    TZVStoredPosForm::done(result);
}

// A click into the list of pages means it.
bool TZVppPrintDialog::eventFilter(QObject *watched, QEvent *event)
{
    if (event->type() == QEvent::MouseButtonPress && watched == edtPageRange_)
        rdbPages_->setChecked(true);
    return TZVStoredPosForm::eventFilter(watched, event);
}

void TZVppPrintDialog::FillPrinters()
{
    QStringList names = Printers().names();
    names.sort(Qt::CaseInsensitive);
    for (const QString &name : names)
        cbxPrinters_->addItem(Icon("print"), name);
    const bool some = !names.isEmpty();
    lblNoPrinters_->setVisible(!some);
    cbxPrinters_->setVisible(some);
    btnPrinterProperties_->setVisible(some);
    if (!lastPrinterName.isEmpty())
        setup_.printerName = lastPrinterName;
    if (!names.contains(setup_.printerName))            // one that is switched off can be missing, and the first of the list stands anywhere
        setup_.printerName = Printers().standard();
    cbxPrinters_->setCurrentIndex(std::max(0, int(names.indexOf(setup_.printerName))));
    setup_.printerName = cbxPrinters_->currentText();
    ShowPrinter();
}

void TZVppPrintDialog::ShowPrinter()
{
    const QPrinterInfo info = setup_.printerName.isEmpty() ? QPrinterInfo() : QPrinterInfo::printerInfo(setup_.printerName);
    lblType_->setText(info.makeAndModel());
    lblWhere_->setText(info.location());
}

void TZVppPrintDialog::ShowProperties()
{
    const auto printer = setup_.printer ? setup_.printer : OpenPrinter(setup_.printerName);
    if (QPageSetupDialog(printer.get(), this).exec() != Accepted)
        return;
    setup_.printer = printer;
    ShowPrinter();
}

void TZVppPrintDialog::ShowPageRange()
{
    const TppPageRequest &request = producer_.pageRequest;
    (request.setting == TppPageRequest::psPageList ? rdbPages_ : request.setting == TppPageRequest::psSinglePage ? rdbCurrentPage_ : rdbAll_)->setChecked(true);
    edtPageRange_->setText(request.setting == TppPageRequest::psPageList ? request.PageText() : QString());
}

void TZVppPrintDialog::ChooseFile()
{
    const FileDevice device = FileDevices(producer_).value(cbxPrintToFileTypes_->currentIndex());
    QFileDialog dialog(this);
    dialog.setAcceptMode(QFileDialog::AcceptSave);
    dialog.setNameFilter(QString("%1 (*.%2);;%3 (*)").arg(device.caption, device.extension, tr("All files")));
    dialog.setDefaultSuffix(device.extension);
    dialog.setOption(QFileDialog::DontConfirmOverwrite);        // OK asks, also for a name that is typed
    dialog.selectFile(edtPrintToFileName_->text());
    if (dialog.exec() != QDialog::Accepted)
        return;
    const QString name = dialog.selectedFiles().first();
    edtPrintToFileName_->setText(name);
    fileNames_[device.type] = name;
}

bool TZVppPrintDialog::ReadInputs()
{
    lastPrinterName = setup_.printerName;
    TppPageRequest request;
    if (rdbPages_->isChecked()) {
        request = {TppPageRequest::psPageList, TppPageRequest::ReadPages(edtPageRange_->text())};
        if (request.pages.isEmpty()) {
            MessageDlgDefault(tr("No pages entered."), mtError, mbOK);
            edtPageRange_->setFocus();
            return false;
        }
    } else if (rdbCurrentPage_->isChecked()) {
        request.setting = TppPageRequest::psSinglePage;
    }
    const bool toFile = pnlPrintToFile_->isVisibleTo(this) && cbxPrintToFile_->isChecked();
    if (toFile) {
        QString name = edtPrintToFileName_->text().trimmed();
        if (name.isEmpty()) {
            MessageDlgDefault(tr("Please specify file name before continuing."), mtError, mbOK);
            edtPrintToFileName_->setFocus();
            return false;
        }
        const FileDevice device = FileDevices(producer_).value(cbxPrintToFileTypes_->currentIndex());
        if (name.endsWith('.'))
            name += device.extension;
        else if (QFileInfo(name).suffix().isEmpty())
            name += '.' + device.extension;
        if (QFile::exists(name) && MessageDlgCaption({}, tr("The file %1 exists already. Do you want to replace it?").arg(name), mtConfirmation,
                                                     mbYes | mbNo, {}, mbNo) != mrYes) {
            edtPrintToFileName_->setFocus();
            return false;
        }
        producer_.device = device.type;
        producer_.fileName = name;
    } else if (cbxPrinters_->count() == 0) {
        MessageDlgDefault(tr("No printers installed !"), mtWarning, mbOK);
        return false;
    }
    setup_.copies = edtCopies_->value();
    setup_.collation = cbxCollate_->isChecked();
    producer_.printerSetup = setup_;
    producer_.pageRequest = request;
    return true;
}

void TZVppPrintDialog::Preview()
{
    TfrmPreviewContainer window(this);
    {
        const WaitCursor wait;
        producer_.Start();
        window.ZVPreview1->SetReport(&producer_);
    }
    window.ShowModal();
    OKButton()->setFocus();
}

void LogPrintout(const TZVParty *party, const QString &reportName, const QString &definitionName)
{
    LogPrintout(party, reportName, definitionName, party->GetPatient().patientID);
}

void LogPrintout(const TZVParty *party, const QString &reportName, const QString &definitionName, PatientID patient)
{
    if (!GetLastPrint().finished || GetLastPrint().pageList)
        return;
    // The paper is out: whoever took it for a failure would print a second prescription.
    guarded(nullptr, [&] {
        const TZVFrameData &session = *party->GetFrameData();
        const CaseBookID caseBook = party->GetCaseBookID();
        CoDocument::CreateRemote(session.host)->SavePrintoutLog(session.ticket, session.unitID, reportName, definitionName,
                                                                patient ? patient : PatientID(), caseBook ? caseBook : CaseBookID());
    });
}
