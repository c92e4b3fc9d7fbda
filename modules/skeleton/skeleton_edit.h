#pragma once
#include "modules/record/recordedit.h"
#include "modules/skeleton/skeleton_data.h"

class TfrmXXXXEdit : public RecordEdit<TZVXXXXData> {
    Q_OBJECT

public:
    explicit TfrmXXXXEdit(QWidget *parent);

protected:
    bool MayBeSaved() override;
};
