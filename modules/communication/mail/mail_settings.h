#pragma once
#include "framework/ofmodule.h"
#include "modules/communication/mail/mail_data.h"
#include "modules/communication/mail/mail_notify.h"
#include "modules/record/recordsettings.h"

// Folders are stored as they are made, renamed and deleted; only the choices wait for OK.
class TZVMailSettingsFrame : public OfModule<TZVMailData, RecordSettings<TZVMailSettings>> {
    Q_OBJECT

public:
    explicit TZVMailSettingsFrame(QWidget *parent);
    void LoadSettings() override;

private:
    void SetButtonState();
    void NameFolder(const QString &title, const QString &prompt, const QListWidgetItem *folder);
    void FoldersChanged();
    void btnDeleteClick();
    void btnSelectSoundClick();

    QLineEdit *const lblSoundAleas;
    QListWidget *const lbFolderNames;
    QPushButton *const btnEdit, *const btnDelete;
};

class TfrmSelMailSound : public TZVStoredPosForm {
    Q_OBJECT

public:
    TfrmSelMailSound(QWidget *owner, const QString &alias);
    QString GetSound() const { return lstSound->currentItem()->text(); }        // after OK

private:
    QListWidget *const lstSound;
};
