#include "modules/communication/mail/mail_settings.h"
#include "core/facade/errors.h"
#include "core/session/ask.h"

TZVMailSettingsFrame::TZVMailSettingsFrame(QWidget *parent)
    : OfModule(parent, tr("Messages")), lblSoundAleas(ui::MakeField<QLineEdit>("lblSoundAleas", {}, ui::Wide::Choice)), lbFolderNames(new QListWidget),
      btnEdit(ui::button("btnEdit", tr("&Rename"))), btnDelete(ui::button("btnDelete", tr("&Delete")))
{
    using namespace ui;
    using S = TZVMailSettings;
    helpContext = 107006;
    auto *const edtInterval = MakeField<QSpinBox>("edtInterval", {}, Wide::Number);
    edtInterval->setRange(5, 60);
    edtInterval->findChild<QLineEdit *>()->setReadOnly(true);
    lblSoundAleas->setReadOnly(true);
    lbFolderNames->setObjectName("lbFolderNames");
    QPushButton *const btnSelectSound = button("btnSelectSound", tr("Select sound")), *const btnNew = button("btnNew", tr("&New"));
    setLayout(column(group(tr("Notification"), bind(edtInterval, tr("Check every (minutes)"), &S::interval),
                           row(bind("chHigh", tr("High"), &S::notifyHigh), bind("chNormal", tr("Normal"), &S::notifyNormal),
                               bind("chLow", tr("Low"), &S::notifyLow))),
                     group(tr("Sound notify"), row(bind(lblSoundAleas, tr("Current sound:"), &S::soundAlias), btnSelectSound),
                           bind("chkUseSound", tr("Use sound"), &S::soundOn)),
                     group(tr("Folders"), lbFolderNames, row(btnNew, btnEdit, btnDelete))));
    on(btnSelectSound, &QPushButton::clicked, this, &TZVMailSettingsFrame::btnSelectSoundClick);
    on(btnNew, &QPushButton::clicked, this, [this] { NameFolder(tr("New folder"), tr("Enter the name of the new folder."), nullptr); });
    on(btnEdit, &QPushButton::clicked, this,
       [this] { NameFolder(tr("Rename folder"), tr("Enter the new name of the folder."), lbFolderNames->currentItem()); });
    on(btnDelete, &QPushButton::clicked, this, &TZVMailSettingsFrame::btnDeleteClick);
    on(lbFolderNames, &QListWidget::itemSelectionChanged, btnEdit, [this] { SetButtonState(); });
    SetButtonState();
}

void TZVMailSettingsFrame::LoadSettings()
{
    if (!IsLoaded())
        Module().FillFolderList(lbFolderNames);
    OfModule::LoadSettings();
    SetButtonState();
}

void TZVMailSettingsFrame::SetButtonState()
{
    for (QPushButton *const button : {btnEdit, btnDelete})
        button->setEnabled(!lbFolderNames->selectedItems().isEmpty());
    bind.FieldOf(&TZVMailSettings::soundOn)->setEnabled(!lblSoundAleas->text().isEmpty());
}

void TZVMailSettingsFrame::NameFolder(const QString &title, const QString &prompt, const QListWidgetItem *folder)
{
    bool isAccepted = false;
    const QString name = QInputDialog::getText(this, title, prompt, QLineEdit::Normal, folder ? folder->text() : QString(), &isAccepted);
    if (!isAccepted)
        return;
    Recordset row = folder ? Ask(&IMail::GetFolder, folder->data(Qt::UserRole).toInt()) : Ask(&IMail::NewFolder);
    row.Edit();
    row.Set("FolderName", name);
    row.Post();
    Ask(&IMail::SaveFolder, row);
    FoldersChanged();
}

void TZVMailSettingsFrame::FoldersChanged()
{
    Module().FillFolderList(lbFolderNames);
    SetButtonState();
    PostPrivateUpdate(-1);
}

void TZVMailSettingsFrame::btnDeleteClick()
{
    try {
        Recordset folder = Ask(&IMail::GetFolder, lbFolderNames->currentItem()->data(Qt::UserRole).toInt());
        DeleteAllRecords(folder);
        Ask(&IMail::SaveFolder, folder);
    } catch (const FacadeError &error) {
        if (error.Number() != erNoRecordAffected)
            throw;
        MessageDlgDefault(tr("Can´t delete the folder. Check if it contains item."), mtError, mbOK);
        return;
    }
    FoldersChanged();
}

void TZVMailSettingsFrame::btnSelectSoundClick()
{
    TfrmSelMailSound dialog(this, lblSoundAleas->text());
    if (dialog.ShowModal() == mrOk)
        lblSoundAleas->setText(dialog.GetSound());
    SetButtonState();
}

TfrmSelMailSound::TfrmSelMailSound(QWidget *owner, const QString &alias) : TZVStoredPosForm(owner, "frmSelMailSound"), lstSound(new QListWidget)
{
    setWindowTitle(tr("Notify sound"));
    helpContext = HelpContext(107008);
    lstSound->setObjectName("lstSound");
    lstSound->addItems(SoundAliases());
    lstSound->setCurrentRow(int(SoundAliases().indexOf(alias)));
    QPushButton *const btnTest = ui::button("btnTest", tr("Test sound"));
    setLayout(ui::column(lstSound, ButtonRow({.okCaption = tr("&OK"), .cancelCaption = tr("&Cancel"), .first = {btnTest}})));
    const auto updateButtons = [=, this] {
        for (QPushButton *const button : {btnTest, OKButton()})
            button->setEnabled(!lstSound->selectedItems().isEmpty());
    };
    on(lstSound, &QListWidget::itemSelectionChanged, btnTest, updateButtons);
    on(btnTest, &QPushButton::clicked, this, [this] { PlaySoundAlias(GetSound()); });
    updateButtons();
}

#include "moc_mail_settings.cpp"
