#pragma once
#include "core/base/ids.h"
#include "core/base/recordset.h"
#include "framework/module.h"

class TfrmPreViewRich;

// The address book of the clinic: whom it writes to, and who can be reached there.
class TZVAddressData : public TZVdaModule {
    Q_OBJECT

public:
    static constexpr ModuleInfo module{miAddress, mfSettings | mfMyWork};
    explicit TZVAddressData(QObject *container);

    QWidget *CreateFrame(QWidget *parent, const TZVOpenModuleCommand &command, QObject *target) override;
    void AddNavigatorNode(TZVCustomTreeNavigator &navigator) override;

    void FillAddressPreview(TfrmPreViewRich &preview, AddressID address, int person = -1) const;    // -1: without one
    bool PrintAddressCard(AddressID address, int person) const;

private:
    TZVAction *newAction_, *viewAction_;
};
