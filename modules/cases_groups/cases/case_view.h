#pragma once
#include "frames/minis.h"
#include "frames/viewframe.h"
#include "modules/cases_groups/cases/case_data.h"

// A case, an occasion or an activity, in any version.
class TfrmCaseView : public OfModule<TZVCaseData, ViewFrame> {
    Q_OBJECT

public:
    explicit TfrmCaseView(QWidget *parent);
    void Print() override;

protected:
    Recordset ShowRow(int version) override;
    void Edit() override;
};

// How many cases of each type the patient has, or in "My work" the unit.
class TfrmCaseMini : public GridMini {
    Q_OBJECT

public:
    explicit TfrmCaseMini(QWidget *parent);

protected:
    QList<MiniGroup> Load(int limit) override;
};
