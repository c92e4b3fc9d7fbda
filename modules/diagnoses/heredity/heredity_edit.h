#pragma once
#include "modules/diagnoses/heredity/heredity_data.h"
#include "modules/record/recordedit.h"

// Left the conditions of the clinic, right those that were picked.
class TfrmHeredityEdit : public RecordEdit<TZVHeredityData> {
    Q_OBJECT

public:
    explicit TfrmHeredityEdit(QWidget *parent);

protected:
    void FillChoices() override;
    void StoreInputs() override;
    bool MayBeSaved() override;
    void UpdateButtons() override;

private:
    TZVTreeList *TreeList;
};
