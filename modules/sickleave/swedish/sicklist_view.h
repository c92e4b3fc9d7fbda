#pragma once
#include "modules/record/recordview.h"
#include "modules/sickleave/swedish/sicklist_data.h"

class WebView;

// The certificate as the style sheet of its version renders it, with its comment and, when it is deleted, the mark for that.
QString CertificateHtml(const SickList &certificate, bool compressed);

class TfrmSickListView : public RecordView {
    Q_OBJECT

public:
    explicit TfrmSickListView(QWidget *parent);

    WebView *const WebBrowser1;

    void InitFrame() override;
    void LoadUserSettings(TRegItem *settings) override;
    void Print() override;
    QString PrintedHtml() const;

protected:
    void ShowVersion(int version) override;

private:
    void SetCompressed(bool on);

    QAction *btnToggleView;
    SickList shown_;
    bool compressed_ = false;
};
