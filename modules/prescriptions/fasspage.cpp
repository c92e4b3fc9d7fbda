#include "modules/prescriptions/fasspage.h"
#include "controls/layout.h"
#include "core/session/framedata.h"
#include "frames/web/webview.h"

TZVPrescriptionFass::TZVPrescriptionFass(std::function<QString(const QString &)> fetch) : fetch_(std::move(fetch)), WebBrowser1(new WebView)
{
    WebBrowser1->setObjectName("WebBrowser1");
    setLayout(ui::areas(WebBrowser1));
    setFocusProxy(WebBrowser1);
}

void TZVPrescriptionFass::LoadDocument(const QString &id, const QString &anchor)
{
    if (id != loadedID_) {
        const WaitCursor wait;
        WebBrowser1->ShowHtml(fetch_(id), anchor);
        loadedID_ = id;
    } else if (!anchor.isEmpty()) {
        WebBrowser1->ScrollToAnchor(anchor);
    }
}

#include "moc_fasspage.cpp"
