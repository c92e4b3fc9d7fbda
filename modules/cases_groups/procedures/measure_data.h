#pragma once
#include "modules/record/recordmodule.h"
#include "modules/record/recordview.h"

// Something that was done for a patient, by its code in a register.
struct Measure : DataRow {
    QString code, name, comment;
    static constexpr auto Fields() { return std::tuple{Field{"Code", &Measure::code}, Field{"Name", &Measure::name}, Field{"Comment", &Measure::comment}}; }
};

// Procedures are written from the attendance of a group meeting; this module only lets them be read.
class TZVMeasureData : public RecordModule<Measure> {
    Q_OBJECT

public:
    static constexpr ModuleInfo module{miMeasure, mfCaseBook};
    explicit TZVMeasureData(QObject *container);

protected:
    void Preview(const Measure &record, TfrmDataRowPreViewRich &preview) override;
    void Entry(const Measure &record, IDataRow &entry) override;
};

// Where the editor would open, a procedure can be deleted: one that stands in the wrong casebook must not stay there.
class TfrmMeasureView : public RecordView {
    Q_OBJECT

public:
    explicit TfrmMeasureView(QWidget *parent);
    void InitFrame() override;

private:
    void Delete();
};
