#include "modules/worklists/webbrowser/webbrowser_settings.h"

TfrmAddURL::TfrmAddURL(QWidget *owner, const Recordset &links, const WebLink &link) : TZVStoredPosForm(owner, "frmAddURL"), shown_(link)
{
    using namespace ui;
    setWindowTitle(tr("Save link"));
    helpContext = HelpContext(105007);
    setLayout(column(bind("edtURL", tr("URL:"), &WebLink::url, Wide::Name), bind("edtName", tr("Name:"), &WebLink::name, Wide::Name),
                     bind("memDescription", tr("Description:"), &WebLink::description), ButtonRow()));
    SetFieldSize(bind.FieldOf(&WebLink::name), links, "Name");          // an address that was cut would lead elsewhere
    bind.Show(link);
    const auto check = [this] {
        const auto isGiven = [this](auto member) {
            const QString text = bind.FieldOf<QLineEdit>(member)->text();
            return !text.isEmpty() && !text.startsWith(' ');
        };
        OKButton()->setEnabled(isGiven(&WebLink::url) && isGiven(&WebLink::name));
    };
    bind.OnChanged(this, check);
    check();
}

WebLink TfrmAddURL::Link()
{
    WebLink link = shown_;
    bind.Read(link);
    return link;
}

bool PutWebLink(Recordset &links, const WebLink &link)
{
    if (!links.Locate("URL", link.url))
        links.Append();
    else if (MessageDlgDefault(TfrmAddURL::tr("The link already exits. Do you want to overwrite it?"), mtConfirmation, mbYes | mbNo) != mrYes)
        return false;
    ToRow(link, links);
    links.Post();
    return true;
}

TZVWebBrowser_SettingsFrame::TZVWebBrowser_SettingsFrame(QWidget *parent)
    : OfModule(parent, tr("Webbrowser")), pages_(new QStackedWidget), lstLincs(new QListWidget),
      memDescription(ui::MakeField<QPlainTextEdit>("memDescription")),
      btnEdit(ui::button("btnEdit", tr("&Edit"))), btnDelete(ui::button("btnDelete", tr("&Delete")))
{
    using namespace ui;
    using S = TZVWebBrowserSettings;
    helpContext = 105006;
    subPages = 2;
    lstLincs->setObjectName("lstLincs");
    lstLincs->setAccessibleName(tr("Links"));
    memDescription->setReadOnly(true);
    memDescription->setFocusPolicy(Qt::ClickFocus);
    QPushButton *const btnNew = button("btnNew", tr("&New"));
    for (QLayout *const contents : {column(bind("chkDefaultBrowser", tr("Use default browser"), &S::defaultBrowser),
                                           bind("chkNewTab", tr("Open new link in new tab"), &S::newTab), stretch()),
                                    column(lstLincs, row(btnNew, btnEdit, btnDelete), above(tr("Description:"), memDescription))}) {
        auto *const sheet = new QWidget;
        sheet->setLayout(contents);
        pages_->addWidget(sheet);
    }
    setLayout(areas(pages_));

    on(bind.FieldOf<QCheckBox>(&S::defaultBrowser), &QCheckBox::toggled, this, [this](bool isOn) { bind.FieldOf(&S::newTab)->setEnabled(!isOn); });
    on(lstLincs, &QListWidget::currentRowChanged, this, [this] {
        const bool isSelected = GoToSelected();
        memDescription->setPlainText(isSelected ? links_.Text("Description") : QString());
        btnEdit->setEnabled(isSelected);
        btnDelete->setEnabled(isSelected);
    });
    on(btnNew, &QPushButton::clicked, this, [this] {
        if (TfrmAddURL dialog(this, links_); dialog.ShowModal() == mrOk && PutWebLink(links_, dialog.Link()))
            LinksChanged();
    });
    on(btnEdit, &QPushButton::clicked, this, [this] {
        if (!GoToSelected())
            return;
        if (TfrmAddURL dialog(this, links_, FromRow<WebLink>(links_)); dialog.ShowModal() == mrOk) {
            ToRow(dialog.Link(), links_);
            links_.Post();
            LinksChanged();
        }
    });
    on(btnDelete, &QPushButton::clicked, this, [this] {
        if (!GoToSelected())
            return;
        links_.Delete();
        LinksChanged();
    });
}

bool TZVWebBrowser_SettingsFrame::GoToSelected()
{
    if (lstLincs->currentRow() >= 0)
        links_.MoveTo(lstLincs->currentRow() + 1);
    return lstLincs->currentRow() >= 0;
}

void TZVWebBrowser_SettingsFrame::ShowLinks()
{
    const QSignalBlocker quiet(lstLincs);
    lstLincs->clear();
    for (const WebLink &link : FromRows<WebLink>(links_))
        lstLincs->addItem(link.name);
    memDescription->clear();
    btnEdit->setEnabled(false);
    btnDelete->setEnabled(false);
}

void TZVWebBrowser_SettingsFrame::LinksChanged()
{
    SetModified();
    ShowLinks();
}

void TZVWebBrowser_SettingsFrame::LoadSettings()
{
    if (!IsLoaded()) {
        links_ = TZVWebBrowserData::GetWebAddresses();
        ShowLinks();
    }
    OfModule::LoadSettings();
}

// The links are those of "My work", from whichever casebook the dialog was opened.
void TZVWebBrowser_SettingsFrame::SaveSettings()
{
    if (IsLoaded() && links_.HasChanges()) {
        auto *const ofMyWork = qobject_cast<TZVWebBrowserData *>(FrameData()->FindModule(miWebBrowser, true));
        (ofMyWork ? *ofMyWork : Module()).SaveWebAddresses(links_);
        links_ = TZVWebBrowserData::GetWebAddresses();          // OK may be pressed again after another page has failed
        ShowLinks();
    }
    OfModule::SaveSettings();
}

#include "moc_webbrowser_settings.cpp"
