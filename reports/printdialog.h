#pragma once
#include "core/base/ids.h"
#include "framework/storedposform.h"
#include "reports/producer.h"

class TZVParty;

// The print dialog of the whole program. What a module or a view sets for its print holds for that print only.
class TZVppPrintDialog : public TZVStoredPosForm {
    Q_OBJECT

public:
    static void SetOptionsFrame(QWidget *frame);        // the module's own options; it stays the module's
    static void SetShowDesign(bool on);
    static void SetHidePreview(bool on);
    static void SetMayPrint(std::function<bool()> check);       // asked when the user has pressed OK: meanwhile it may be out of date
    static bool MayPrint();
    static void ResetSettings();                        // after each print, also one that failed
    static QString GetLastPrinterName();                // that the next dialog offers
    static void SetLastPrinterName(const QString &name);
    // As long as the answer lives: prescriptions and receipts have printers of their own, and other printouts go on with theirs.
    [[nodiscard]] static auto KeepLastPrinter() { return qScopeGuard([usual = GetLastPrinterName()] { SetLastPrinterName(usual); }); }
    static bool GetDesignRequested();                   // "Design" was pressed in the last dialog
    static bool GetCancelled();                         // a dialog was closed without OK
    static void ClearDesignRequest();
    static void ClearCancelled();

    explicit TZVppPrintDialog(TppProducer &producer);
    ~TZVppPrintDialog() override;
    void done(int result) override;

protected:
    bool eventFilter(QObject *watched, QEvent *event) override;

private:
    void FillPrinters();
    void ShowPrinter();
    void ShowProperties();
    void ShowPageRange();
    void ChooseFile();
    void Preview();
    bool ReadInputs();                                  // false when something is missing; the dialog stays

    TppProducer &producer_;
    TppPrinterSetup setup_;
    QComboBox *cbxPrinters_, *cbxPrintToFileTypes_;
    QPushButton *btnPrinterProperties_, *spbPrintToFile_;
    QLabel *lblNoPrinters_, *lblType_, *lblWhere_, *imgCollate_;
    QRadioButton *rdbAll_, *rdbCurrentPage_, *rdbPages_;
    QLineEdit *edtPageRange_, *edtPrintToFileName_;
    QSpinBox *edtCopies_;
    QCheckBox *cbxCollate_, *cbxPrintToFile_;
    QWidget *pnlModulOptions_, *pnlPrintToFile_;
    QMap<int, QString> fileNames_;                      // typed for each kind of file
};

// Notes on the server who printed what of whom, for whole printouts that ran to their end. Call it after the print.
void LogPrintout(const TZVParty *party, const QString &reportName, const QString &definitionName);
void LogPrintout(const TZVParty *party, const QString &reportName, const QString &definitionName, PatientID patient);
