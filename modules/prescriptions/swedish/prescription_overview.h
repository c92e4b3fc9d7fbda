#pragma once
#include "modules/prescriptions/graph.h"
#include "modules/prescriptions/linesoverview.h"
#include "modules/prescriptions/swedish/prescription_data.h"
#include "modules/record/recordmini.h"
#include "modules/record/recordview.h"

// An entry of the medication list, or a line of a form.
struct PrescListRow : DataRow {
    QString kind;                       // as in the copy list
    int sortOrder = -1;
    QString group, name, shortDosage, dosage, from, comment;
    QDate endDate;
    bool external = false, doseChanged = false, isFirst = true;
};

// The medication list, and below it the lines of the forms that were written.
class TfrmPrescriptionOverView : public LinesOverview<TZVPrescriptionData, PrescListRow> {
    Q_OBJECT

public:
    explicit TfrmPrescriptionOverView(QWidget *parent);

    void InitFrame() override;
    void PrivateUpdate(int value) override;
    void Print() override;

private:
    using Row = PrescListRow;

    Row RowOf(const PrescEntry &entry) const;
    void Look(const Row &record, TZVTreeListRow &row) override;
    void ShowRows(const RecordRows &entries) override;
    void UpdateButtons() override;
    void DiscontinueDrug();
    void NewForm();

    const QStringList kinds_{tr("Continuous"), tr("When necessary"), tr("Temporary - time limited")};
    const QString expired_ = tr("Expired"), forms_ = tr("Prescription forms");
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
