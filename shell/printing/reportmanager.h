#pragma once
#include "core/session/party.h"
#include "reports/producer.h"

class TZVReport;

// The printing service. A manager serves one print job: a module names the report item and hands over the rows; which printouts the
// item has, and what they look like, is the clinic's own business.
//
//     Recordset rows;                                     // as the templates read it
//     TZVReportManager::AddJournalFieldDefs(rows);        // first, for records of a casebook: owner, signer, unit, date, ...
//     rows.AddField({"Text", FieldType::String, 40});
//     TZVReportManager manager(GetParty(), "Warning_Card1");
//     for (...) { rows.Append(); rows.Set("Text", ...); rows.Post(); manager.FillJournalFields(rows, source); }
//     manager.AddMainDataSet("Warning", rows);
//     if (manager.Execute()) ...                          // true only when it was printed to the end
//
// The template is Warning_Card1.rpt below resources/reports/; the models to begin with are XXXX_Card1.rpt and XXXX_List1.rpt.
class TZVReportManager : public QObject {
    Q_OBJECT

public:
    explicit TZVReportManager(TZVParty *party = nullptr, const QString &reportName = {});
    ~TZVReportManager() override;

    TZVParty *party;
    QString reportName;                         // of the report item: "Warning_List1"
    AnyUserID careliableID;                     // without one the person that the party works for
    UnitID unitID;                              // without one that of the session
    QString formName;                           // set by CreateFormReport
    bool allowPrintToArchive = false;

    // Rows to print, with the name by which templates know them. They stay the caller's and are read when printing starts, in the order
    // and with the filter of that moment: an options frame may change both while the print dialog is open.
    void AddMainDataSet(const QString &name, const Recordset &rows);
    void AddRelaDataset(const QString &name, const Recordset &rows);    // rows that belong to those of the main dataset: SetMasterFields
    void AddXDataset(const QString &name, const Recordset &rows);
    void AddMainDataSet(const QString &, Recordset &&) = delete;        // they would be gone before anything is printed
    void AddRelaDataset(const QString &, Recordset &&) = delete;
    void AddXDataset(const QString &, Recordset &&) = delete;
    void SetMasterFields(const QString &fields) { masterFields_ = fields; }     // "DataRowID", several joined by ";"

    void SetPatientID(PatientID id) { patientID_ = id; }        // a card about another patient than the party's
    void SetAddressID(AddressID id) { addressID_ = id; }        // for the codes of an address
    void SetDirectPrint(bool on) { directPrint_ = on; }         // no dialogs, once the printout is known
    void SetKeepLastReport(bool on) { keepLastReport_ = on; }   // the printout that was chosen last is taken again
    void SetOwnerFrame(QWidget *options);                       // the module's own options, shown in the print dialog; stays its own
    void SetPrinterName(const QString &name) { printerName_ = name; }

    static bool HasPrintouts(const QString &reportName);        // which the user may choose: without one no editor has a tick "Print"

    // All of them answer true only after a print that ran to its end.
    bool Execute();                                             // the user chooses one of the item's printouts
    bool PrintReportDef(int reportDef, const QString &reportName);

    // Printouts of report plug-ins, found by the plug-in and a template name: written to a page file, designed, or printed.
    enum GUIDMode { gmArchive = 1, gmDesign, gmPrint };
    bool RunReportByGUID(const QString &guid, const QString &itemName, GUIDMode mode, const QString &fileName, const QString &caption, const QString &templateName);
    void DesignReportByGUID(const QString &guid, const QString &itemName, const QString &caption, const QString &templateName)
    {
        RunReportByGUID(guid, itemName, gmDesign, {}, caption, templateName);
    }
    bool PrintReportByGUID(const QString &guid, const QString &itemName, const QString &definitionName, const QString &templateName)
    {
        return RunReportByGUID(guid, itemName, gmPrint, {}, definitionName, templateName);
    }

    // The forms of documents. A form report has all standard rows, also when nobody is chosen; the caller owns it, and it lives no
    // longer than this manager.
    void EditPrintouts();
    std::unique_ptr<TZVReport> CreateFormReport(int form);      // none when there is no such form

    // The header fields of a casebook record, in rows that are to be printed. SignText and RecordState tell in words who signed it and
    // whether it is discontinued, deleted, a draft or outdated; ClinicState also that it is private, which a letter must not tell. Give
    // the source FirstSignedVersion, LastVersion, Draft, Deleted, CanceledBy, CanceledDate.
    static void AddJournalFieldDefs(Recordset &rows);
    void FillJournalFields(Recordset &row, const Recordset &source) const;

private:
    struct DataSet {
        QString name;
        const Recordset *rows = nullptr;
    };
    enum class Run { Missing, Stopped, Printed };
    Run RunReportDef(int reportDef, const QString &caption, bool hideDesign, QByteArray *designed);
    void AdministerReportDefs();
    void DesignPrintout(int form, const QString &caption, QByteArray *designed);
    std::unique_ptr<TZVReport> MakeReport(const Recordset &item, const QByteArray &text);      // with the rows to print
    std::unique_ptr<TZVReport> MakeFormReport(int form);
    void AddPipelines(TZVReport &report, bool patient, bool careliable, bool user, bool unit);
    void AddStandard(TZVReport &report, const QString &name, Recordset rows, const QMap<QString, QString> &aliases = {});
    void AddCodes(TZVReport &report, const QString &name, Recordset terms, Recordset codes);
    void AddPatient(TZVReport &report);

    DataSet main_, related_;
    QList<DataSet> extra_;
    std::map<QString, Recordset> standard_;     // read anew for each run: the next card may be about somebody else
    TppPageRequest pageRequest_;
    QString masterFields_, printerName_;
    PatientID patientID_;
    AddressID addressID_;
    QPointer<QWidget> options_;
    bool directPrint_ = false, keepLastReport_ = false;
};

// Shows a form for input in a window of its own, as a user will see it. The document module brings it; allmodules.cpp puts it here.
inline std::function<void(QDialog &window, TZVReport &report)> FormInputHook;
