#pragma once
#include "core/base/record.h"
#include "framework/settingsframe.h"
#include "framework/storedposform.h"

struct TZVSickListSettings {
    QString mandatory = QString(13, '1');       // in the order of the settings page, which is not that of the form's items
    QString settingsExtend = QString(13, '1');  // items 1 to 13
    bool compressedView = false, sendToOutBox = false;

    static constexpr auto Fields()
    {
        using S = TZVSickListSettings;
        return std::tuple{Field{"Mandatory", &S::mandatory}, Field{"SettingsExtend", &S::settingsExtend},
                          Field{"CompressedView", &S::compressedView}, Field{"SendToOutBox", &S::sendToOutBox}};
    }
};

class TZVSickListSettingsFrame : public TZVSettingsFrame {
    Q_OBJECT

public:
    explicit TZVSickListSettingsFrame(QWidget *parent);

    QString GetPageCaption(int index) const override;
    void ShowPage(int index) override { PageControl1->setCurrentIndex(index); }
    void LoadSettings() override;
    void SaveSettings() override;
    void CancelSettings() override {}

private:
    QStackedWidget *const PageControl1;
    QListWidget *cxlbMandatory, *cxlbExtendCopy;
    QCheckBox *chkCompressedView;
};

// Which items of a certificate its extension begins with.
class TfrmExtendSettings : public TZVStoredPosForm {
    Q_OBJECT

public:
    explicit TfrmExtendSettings(QWidget *owner);

    static QStringList Items();
    void SetCopyFlags(const QString &digits);
    QString GetCopyFlags() const;

private:
    QListWidget *const cxlbExtendCopy;
};

class TFormSickListSelectAddress : public TZVStoredPosForm {
    Q_OBJECT

public:
    explicit TFormSickListSelectAddress(QWidget *owner);

    void FillAddresses(Recordset addresses);
    AddressID GetAddressID() const;

private:
    QListWidget *const lbAddress;
};
