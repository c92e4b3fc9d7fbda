#include "shell/window/help.h"
#include "controls/layout.h"
#include "controls/style.h"
#include "core/base/ansi.h"
#include "core/base/blobstream.h"
#include "core/base/resources.h"
#include "core/base/text.h"
#include "core/base/version.h"
#include "core/facade/frameset.h"
#include "framework/container.h"
#include "shell/window/actions.h"
#include "shell/window/window.h"

namespace {
const QUrl contents("help:contents");

class Pages : public QTextBrowser {
protected:
    QVariant loadResource(int type, const QUrl &name) override { return name == contents ? Contents() : QTextBrowser::loadResource(type, name); }

private:
    static QString Contents()
    {
        static const QRegularExpression heading("<h1>(.*?)</h1>");
        const QDir help(ResourceFile("help"));
        const QList<std::pair<QString, QStringList>> areas{
            {TfrmHelp::tr("The program"), {"program"}},
            {TfrmHelp::tr("Patients and addresses"), {"patients"}},
            {TfrmHelp::tr("Casebook"), {"casebook"}},
            {TfrmHelp::tr("Diagnoses, warnings and health"), {"health"}},
            {TfrmHelp::tr("Prescriptions"), {"prescriptions"}},
            {TfrmHelp::tr("Lab and measurements"), {"lab"}},
            {TfrmHelp::tr("Documents, drawings and dictations"), {"documents"}},
            {TfrmHelp::tr("Sick leave"), {"sickleave"}},
            {TfrmHelp::tr("Children and pupils"), {"children"}},
            {TfrmHelp::tr("Appointments, cases and groups"), {"appointments"}},
            {TfrmHelp::tr("Messages"), {"messages"}},
            {TfrmHelp::tr("My work"), {"work"}},
            {TfrmHelp::tr("Cash register and billing"), {"cashregister", "billing"}}};
        const std::pair<QString, int> steps[] = {
            {TfrmHelp::tr("Find a patient and open his casebook"), 104001},
            {TfrmHelp::tr("Register a new patient"), 104007},
            {TfrmHelp::tr("Write a note"), 5003},
            {TfrmHelp::tr("Put right a note that stands in the wrong casebook"), 5001},
            {TfrmHelp::tr("Sign what waits for you"), 102001},
            {TfrmHelp::tr("Book a time"), 116012},
            {TfrmHelp::tr("Order a lab test"), 4002},
            {TfrmHelp::tr("Write a letter"), 8002},
            {TfrmHelp::tr("Make a copy of a casebook"), 37},
            {TfrmHelp::tr("Take a payment"), 113001}};
        QString text = "<h1>" + TfrmHelp::tr("Contents") + "</h1><h2>" + TfrmHelp::tr("First steps") + "</h2><ul>";
        for (const auto &[task, context] : steps)
            text += "<li><a href=\"" + QUrl::fromLocalFile(HelpPage(context)).toString() + "\">" + task + "</a></li>";
        text += "</ul>";
        for (const auto &[title, folders] : areas) {
            QList<std::pair<QString, QUrl>> pages;
            for (const QString &folder : folders)
                for (const QFileInfo &page : QDir(help.filePath(folder)).entryInfoList({"*.html"})) {
                    QFile file(page.filePath());
                    if (const auto found = file.open(QIODevice::ReadOnly) ? heading.match(QString::fromUtf8(file.readAll()))
                        : QRegularExpressionMatch(); found.hasMatch())
                        pages << std::pair(found.captured(1), QUrl::fromLocalFile(file.fileName()));
                }
            std::ranges::sort(pages, QCollator(), &std::pair<QString, QUrl>::first);
            text += "<h2>" + title + "</h2><ul>";
            for (const auto &[name, page] : pages)
                text += "<li><a href=\"" + page.toString() + "\">" + name + "</a></li>";
            text += "</ul>";
        }
        return text;
    }
};
}

QString HelpPage(int context)
{
    const QDir help(ResourceFile("help"));
    for (const QString &area : help.entryList(QDir::Dirs | QDir::NoDotAndDotDot))
        if (const QString page = help.filePath(QString("%1/%2.html").arg(area).arg(context)); QFileInfo::exists(page))
            return page;
    return {};
}

TfrmHelp::TfrmHelp(QWidget *owner) : TZVStoredPosForm(owner, "frmHelp"), txtPage_(new Pages)
{
    setWindowTitle(tr("Help"));
    txtPage_->setObjectName("txtPage");
    txtPage_->setFrameShape(QFrame::NoFrame);
    txtPage_->document()->setDocumentMargin(16);
    txtPage_->document()->setDefaultStyleSheet("h1 { font-size: large } h2 { font-size: medium } td { padding-right: 16px }");
    QAction *const actContents = ui::action("actContents", tr("&Contents"), "help"), *const actBack = ui::action("actBack", tr("&Back"), "previous");
    setLayout(ui::areas(ui::toolBar({actContents, actBack}), txtPage_));
    on(actContents, &QAction::triggered, txtPage_, [this] { txtPage_->setSource(contents); });
    on(actBack, &QAction::triggered, txtPage_, &QTextBrowser::backward);
    on(txtPage_, &QTextBrowser::backwardAvailable, actBack, &QAction::setEnabled);
    actBack->setEnabled(false);
    resize(480, 520);
}

void TfrmHelp::ShowPage(int context)
{
    const QString page = HelpPage(context);
    txtPage_->setSource(page.isEmpty() ? contents : QUrl::fromLocalFile(page));
}

Help::Help(TfrmMain &main) : main_(main)
{
    SetHelpViewer([this](HelpContext context) { Show(context.value); });
    qApp->installEventFilter(this);
}

// F1 reaches a window when nothing inside it has wanted it. Dialogs answer it themselves.
bool Help::eventFilter(QObject *object, QEvent *e)
{
    if (e->type() != QEvent::KeyPress || !object->isWidgetType() || !static_cast<QKeyEvent *>(e)->matches(QKeySequence::HelpContents))
        return false;
    auto *const window = static_cast<QWidget *>(object);
    if (!window->isWindow() || qobject_cast<TZVStoredPosForm *>(window))
        return false;
    guarded(this, [=, this] { Show(ContextOf(window)); });
    return true;
}

// A question has no page of its own: it is about the dialog or the page behind it.
int Help::ContextOf(const QWidget *window) const
{
    for (; window; window = window->parentWidget() ? window->parentWidget()->window() : nullptr) {
        const auto *const form = qobject_cast<const TZVStoredPosForm *>(window);
        const TZVFrame *const frame = window == &main_ && main_.GetActiveContainer() ? main_.GetActiveContainer()->GetActiveFrame() : nullptr;
        const int own = form ? form->helpContext.value : frame ? frame->helpContext : 0;
        // Windows without a topic of their own are named in the help's list.
        if (const int context = own ? own : LookupHelpID(window->metaObject()->className()))
            return context;
    }
    return 0;
}

Help::~Help()
{
    SetHelpViewer({});
}

QString Help::GetHelpURL() const
{
    if (!main_.IsLoggedIn())
        return {};
    try {
        const Recordset row = CoFrameSet::CreateRemote(main_.frameData->host)->GetSetting(main_.frameData->ticket, "Frameset");
        if (row.IsEmpty())
            return {};
        TZVADOBlobCompressionStream setting;
        setting.LoadFromBlob(row, "Setting");
        for (const QString &line : QString::fromUtf8(setting.readAll()).split('\n'))
            if (line.section('=', 0, 0).trimmed().compare("HelpURL", Qt::CaseInsensitive) == 0)
                return line.section('=', 1).trimmed();
    } catch (const std::exception &) {
        // Help is wanted most of all when something fails.
    }
    return {};
}

// The address ends with "?" or "&". The web pages read the parameters in the code page of the country.
QByteArray Help::WebHelpAddress(const QString &address, int context) const
{
    const auto encoded = [](const QString &text) {
        QByteArray result;
        for (const char sign : ToAnsi(text))
            if ((sign >= '0' && sign <= '9') || (sign >= 'A' && sign <= 'Z') || (sign >= 'a' && sign <= 'z') || QByteArray("!$'()*-.@_").contains(sign))
                result += sign;
            else
                result += sign == ' ' ? QByteArray("+") : '%' + QByteArray(1, sign).toHex();
        return result;
    };
    QString customer;
    main_.userRights.GetInfoValue("CustomerID", customer);
    return address.toUtf8() + "hc=" + QByteArray::number(context) + "&la=" + GetLocaleLanguageAbbrev().toLatin1() + "&ci="
        + encoded(customer) + "&ap=ZRKClient&ve="
        + encoded(GetExeFileVersion().section('.', 0, 1));
}

void Help::Show(int context)
{
    if (context < 0)
        return;
    if (const QString address = GetHelpURL(); !address.isEmpty()) {
        QDesktopServices::openUrl(QUrl::fromEncoded(WebHelpAddress(address, context)));
        return;
    }
    QWidget *const window = QApplication::activeWindow() ? QApplication::activeWindow() : &main_;      // without an owner it would outlive the client
    if (context == 0)
        context = ContextOf(window);
    // A dialog lets only its own windows be used beside it.
    if (!form_ || (window != form_ && form_->parentWidget() != window)) {
        if (form_ && !form_->findChild<QDialog *>())        // what opened while the help was in front belongs to it and still waits for its answer
            delete form_;
        form_ = new TfrmHelp(window);
        if (!form_->PositionRestored()) {
            form_->move(window->frameGeometry().topRight());        // beside what it tells about
            EnsureFormOnScreen(form_);
        }
    }
    form_->ShowPage(context);
    form_->show();
    form_->raise();
    form_->activateWindow();
    if (main_.frameData && main_.frameData->debug && context > 0 && HelpPage(context).isEmpty())
        MessageDlgHelp(tr("There is no help page %1.").arg(context), mtCustom, mbOK, {}, mbOK);
}

#include "moc_help.cpp"
