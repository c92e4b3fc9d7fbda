#pragma once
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
    void SaveUserSettings(TRegItem *settings) override;
    bool Save() override;
    void Print() override;
    void DataChanged() override;

protected:
    void Prepare(RecordRows &) override { isShown_ = false; }
    void ShowRecord() override;
    void StoreInputs() override;
    DataRowID StoreRows() override;
    void Stored(DataRowID id) override;
    void UpdateButtons() override;

private:
    void Extend();
    Certificate ReadOrLock(const SickList &stored, const CertificateFlags &items);
    bool IsSending() const { return cbSend->isEnabled() && cbSend->isChecked(); }
    bool ValidateCertificate();
    void AskWhetherToSend();
    void StillToSend();

    CertificateForm *const form_ = new CertificateForm;
    QCheckBox *const cbSend;
    TZVSickListSettings settings_;
    bool isShown_ = false;          // the form holds more than the row can, so the row is shown once
    bool begunNew_ = false, isExtension_ = false;
    bool isLocked_ = false;         // the stored text could not be read, and a save would blank the rest of it
    bool sends_ = false;            // the save that is under way
    bool onlySends_ = false;        // nothing but "Send" has changed since the last save
};
