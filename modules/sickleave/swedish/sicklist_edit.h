#pragma once
#include "frames/outputs.h"
#include "modules/record/recordedit.h"
#include "modules/sickleave/swedish/sicklist_data.h"
#include "modules/sickleave/swedish/sicklist_dialogs.h"
#include "modules/sickleave/swedish/sicklist_form.h"

class TfrmSickListEdit2007 : public RecordEdit<TZVSickListData> {
    Q_OBJECT

public:
    explicit TfrmSickListEdit2007(QWidget *parent);

    void InitFrame() override;
    void LoadUserSettings(TRegItem *settings) override;
    bool Save() override;
    void Print() override;

protected:
    void Prepare(RecordRows &opened) override;          // shows it: the form holds more than the row can
    void StoreInputs() override;
    void UpdateButtons() override;

private:
    bool IsExtension() const { return IsNew() && TZVModuleParamCommand(GetCommandParams()).GetParamText() == "Extend"; }
    void Extend();
    Certificate ReadOrLock(const SickList &stored, const CertificateFlags &items);
    bool ValidateCertificate();

    CertificateForm *const form_ = new CertificateForm;
    Outputs *const outputs_;
    TZVSickListSettings settings_;
    bool isLocked_ = false;         // the stored text could not be read, and a save would blank the rest of it
};
