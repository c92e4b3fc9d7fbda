#pragma once
#include "modules/prescriptions/linesoverview.h"
#include "modules/prescriptions/medicationmodule.h"
#include "modules/record/recordview.h"

// An entry of the medication list, or a line of a form.
struct PrescListRow : DataRow {
    QString kind;                       // as in the copy list
    int sortOrder = -1;
    QString group, name, form, shortDosage, dosage, comment;
    QDate from, endDate;
    DataRowID doseChangedRow;
    DateTime doseChangedDate;
    UserDataID doseChangedBy;
    DataRowID entry;                    // of a line: whose drug it prescribes
    bool external = false, isFirst = true;
    int iteration = 0;                                  // of a line in the Swedish list
    QString indication, deliveryType;                   // in the Danish list
    bool dosdispense = false;
    QString diagnoseCode, amount;                       // in the international list
    int reimbursment = 0;
};

// In what the lists of the countries differ.
struct MedicationListRules {
    QList<int> changedColumns{2, 4};    // what a new dosage strikes out: the former one and its end
    bool hasForms = true;
    QString noteEnd = "/ ";             // behind who has ended a drug; its comment follows
    QString promptEnd = "\n";           // the same where the reason is asked for
    int discontinueHelp = 10;           // counted from the help of the list
};

// The medication list, and below it the lines of the forms that were written. A module gives the columns and loads the rows, entries first.
class MedicationOverview : public LinesOverview<MedicationModule, PrescListRow> {
    Q_OBJECT

public:
    void Print() override;

protected:
    using Row = PrescListRow;
    MedicationOverview(QWidget *parent, const QString &caption, int help, const char *allList, const char *currentList,
                       const MedicationListRules &rules = {});

    Column<Row> ExternalColumn() const;
    Column<Row> CommentColumn(int width) const;         // with who has ended the drug
    void SetHeadings(const QStringList &kinds);         // of treatment; after the columns
    Row RowOf(const PrescEntry &entry, const QString &kind) const;
    Row &AddRowOf(const PrescFormLine &line, std::vector<Row> &rows) const;
    void Load(std::vector<Row> rows);
    void UpdateButtons() override;
    void Edit() override;
    void Delete() override;
    void OpenCopies(const QString &parameter);          // the editor, with what is chosen

private:
    void Look(const Row &record, TZVTreeListRow &row) override;
    void NeedTaken(const Row &row);
    void DiscontinueDrug();

    const MedicationListRules rules_;
    const QString expired_ = tr("Expired"), forms_ = tr("Prescription forms");
};

// In a mini: the day of each drug, and how it is taken now.
QList<QStringList> MiniRows(const Recordset &entries);

class MedicationView : public RecordView {
    Q_OBJECT

public:
    void InitFrame() override;
    void Print() override {}
    // Another dosage is a record of its own, and ends the one that is shown.
    void DataRowUpdated(TModuleID sender, DataRowID) override { RecordView::DataRowUpdated(sender, dataRowID); }

protected:
    MedicationView(QWidget *parent, int help);

private:
    MedicationModule &Module() const { return static_cast<MedicationModule &>(RecordView::Module()); }
    void ShowVersion(int version) override;
    QString EditParameter() const override { return "Edit"; }
};
