#pragma once
#include "framework/ofmodule.h"
#include "framework/storedposform.h"
#include "modules/record/recordsettings.h"
#include "modules/worklists/webbrowser/webbrowser_data.h"

// "Save link"
class TfrmAddURL : public TZVStoredPosForm {
    Q_OBJECT

public:
    TfrmAddURL(QWidget *owner, const Recordset &links, const WebLink &link = {});
    WebLink Link();

private:
    Bind<WebLink> bind;
    const WebLink shown_;
};

// Adds the link, or writes it over the one with its address. False when the user would not have that.
bool PutWebLink(Recordset &links, const WebLink &link);

class TZVWebBrowser_SettingsFrame : public OfModule<TZVWebBrowserData, RecordSettings<TZVWebBrowserSettings>> {
    Q_OBJECT

public:
    explicit TZVWebBrowser_SettingsFrame(QWidget *parent);

    QString GetPageCaption(int index) const override { return QStringList{tr("Preferences"), tr("Links")}.value(index); }
    void ShowPage(int index) override { pages_->setCurrentIndex(index); }
    void LoadSettings() override;
    void SaveSettings() override;

private:
    void ShowLinks();
    void LinksChanged();
    bool GoToSelected();

    QStackedWidget *const pages_;
    QListWidget *const lstLincs;
    QPlainTextEdit *const memDescription;
    QPushButton *const btnEdit, *const btnDelete;
    Recordset links_;                   // stored with OK
};
