#pragma once
#include "frames/listof.h"
#include "modules/child_health/childcare/childcare_data.h"

struct ChildCareLine {
    const ChildCareKind *kind = nullptr;
    QString id, heading, place, comment;
    QDate start, end;
    int version = 0;
};

// The three kinds of record of one child, parted into what holds today and what does not.
class TfrmChildCareOverView : public OfModule<TZVChildCareData, ListOf<ChildCareLine>> {
    Q_OBJECT

public:
    explicit TfrmChildCareOverView(QWidget *parent);
    void InitFrame() override;

protected:
    std::vector<ChildCareLine> Load() override;
    void Preview(const ChildCareLine &row) override { Module().ShowRecord(*PreView, *row.kind, row.id, true); }
    void Open(const ChildCareLine &row) override { ExecuteCommand(row.kind->Command(vsView, row.id)); }
    void DeleteRows(const std::vector<ChildCareLine> &rows) override;
    void PrintList() override { Module().PrintPatientChildCare(GetParty()->GetPatient().patientID); }
    void UpdateButtons() override;

private:
    static QList<Column<ChildCareLine>> Columns();
    static QList<std::pair<const ChildCareKind *, QString>> Kinds();
    static QString Branch(bool isCurrent) { return isCurrent ? tr("Current") : tr("Previous/Future"); }
    void Export(const ChildCareLine &row);

    QRadioButton *const rbDateAsc;
};
