#pragma once
#include "framework/ofmodule.h"
#include "framework/toolframe.h"

class TfrmPreViewRich;
class TZVAddressData;
class TZVAddressListFrame;
class TZVAddressPropFrame;
class TZVPreViewSlide;

class TfrmAddressOverview : public OfModule<TZVAddressData, TZVToolFrame> {
    Q_OBJECT

public:
    explicit TfrmAddressOverview(QWidget *parent);

    void InitFrame() override;
    void Print() override;
    void Refresh() override;
    void TogglePreView() override;
    void LoadLocalSettings(TRegItem *settings) override;
    void SaveLocalSettings(TRegItem *settings) override;
    void DataRowUpdated(TModuleID sender, DataRowID id) override;
    void DataRowNew(TModuleID sender) override;
    void PrivateUpdate(int value) override;
    void UpdateRichView(TModuleID sender) override;

private:
    void AddressSelected();
    void UpdatePreview();
    void EditAddress();
    void DownloadAddress();

    TZVAddressListFrame *const list_;
    TfrmPreViewRich *const preview_;
    TZVPreViewSlide *const ZVPreViewSlide1;
    QAction *const btnEdit;
};

// A new address, or changes to one.
class TfrmAddressEdit : public TZVToolFrame {
    Q_OBJECT

public:
    explicit TfrmAddressEdit(QWidget *parent);

    void InitFrame() override;
    bool Save() override;
    void DataChanged() override;
    void DataSaved() override;

private:
    void ReadCommand();
    void GoOnWith(AddressID id);
    void UpdateToolBar();

    TZVAddressPropFrame *const address_;
};
