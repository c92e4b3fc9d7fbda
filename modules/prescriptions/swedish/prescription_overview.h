#pragma once
#include "modules/prescriptions/graph.h"
#include "modules/prescriptions/swedish/prescription_data.h"
#include "modules/record/recordmini.h"
#include "modules/record/recordoverview.h"
#include "modules/record/recordview.h"

// The medication list, and below it the lines of the forms that were written.
class TfrmPrescriptionOverView : public RecordOverviewBase {
    Q_OBJECT

public:
    explicit TfrmPrescriptionOverView(QWidget *parent);

    void InitFrame() override;
    void PrivateUpdate(int value) override;
    void Print() override;

private:
    struct Row : DataRow {
        QString kind;                   // as in the copy list
        int sortOrder = -1;
        QString group, name, shortDosage, dosage, from, comment;
        QDate endDate;
        bool external = false, doseChanged = false;
        bool isFirst = true;            // of the lines of a form only the first shows what is the form's
    };

    TZVPrescriptionData &Module() const { return static_cast<TZVPrescriptionData &>(RecordOverviewBase::Module()); }
    QList<Column<Row>> Columns();
    Row RowOf(const PrescEntry &entry) const;
    void ShowRows(const RecordRows &entries) override;
    const DataRow *CurrentRow() const override { return rows_.Current(); }
    QList<DataRow> CheckedRows() const override;
    QString CaptionOf(const DataRow &row) const override;
    void UpdateButtons() override;
    void Sign() override;
    void DiscontinueDrug();
    void NewForm();

    const QStringList kinds_{tr("Continuous"), tr("When necessary"), tr("Temporary - time limited")};
    const QString expired_ = tr("Expired"), forms_ = tr("Prescription forms");
    RowModel<Row> rows_;
    QAction *apoDos_;
    QComboBox *cbxPrints;
    bool hasEntries_ = false;
};

class TfrmPrescriptionView : public RecordView {
    Q_OBJECT

public:
    explicit TfrmPrescriptionView(QWidget *parent);

    void InitFrame() override;
    void PrivateUpdate(int value) override;
    void Print() override {}

private:
    TZVPrescriptionData &Module() const { return static_cast<TZVPrescriptionData &>(RecordView::Module()); }
    void ShowVersion(int version) override;

    QAction *apoDos_;
};

class TfrmPrescriptionGraphView : public MedicationGraph {
    Q_OBJECT

public:
    explicit TfrmPrescriptionGraphView(QWidget *parent) : MedicationGraph(parent, tr("Prescriptions, graph (SV)"), 1010) {}

private:
    std::vector<GraphEntry> Load() override;
};

class TfrmPrescriptionMini : public RecordMini<TZVPrescriptionData> {
    Q_OBJECT

public:
    explicit TfrmPrescriptionMini(QWidget *parent) : RecordMini(parent, tr("Prescriptions")) { helpContext = 1019; }
    QString GetCaption() const override { return tr("prescription"); }

private:
    QList<MiniGroup> Load(int limit) override;
};
