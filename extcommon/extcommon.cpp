#include "extcommon/extcommon.h"
#include "controls/layout.h"
#include "core/base/guarded.h"
#include "core/base/tags.h"
#include "core/base/text.h"
#include "core/base/version.h"
#include "core/bus/registration.h"

namespace {
const QString service = ServiceOfClass("{A2252C08-AE4D-4482-9552-67EAC8C69E75}");

void KeepLast(QAbstractItemView *list)
{
    if (const int tooMany = list->model()->rowCount() - 1000; tooMany > 0)
        list->model()->removeRows(0, tooMany);
}

template<class T, class... Arguments> T *Named(const char *name, const Arguments &...arguments)
{
    auto *const widget = new T(arguments...);
    widget->setObjectName(name);
    return widget;
}
}

TfrmExtCommon::TfrmExtCommon(bool staysOpen)
    : staysOpen_(staysOpen), ListBox1(Named<QListWidget>("ListBox1")), Edit1(Named<QLineEdit>("Edit1")), Memo1(Named<QPlainTextEdit>("Memo1")),
      Memo2(Named<QPlainTextEdit>("Memo2")), TreeView1(Named<QTreeWidget>("TreeView1"))
{
    setObjectName("frmMain");
    setWindowTitle(tr("ZRK Ext Common"));
    resize(434, 256);
    QPushButton *const Button1 = ui::button("Button1", tr("Run in ZRK")), *const Button2 = ui::button("Button2", tr("Parse Template"));
    setLayout(ui::column(Named<QLabel>("Label1", tr("Events")), ListBox1, ui::row(Edit1, Button1), Named<QLabel>("Label3", tr("Template")),
                         Memo1, ui::row(Button2, ui::stretch()), Memo2, TreeView1));
    TreeView1->hide();
    on(Button1, &QPushButton::clicked, this, [this] { CoZRKServer()->Execute(Edit1->text()); });
    on(Button2, &QPushButton::clicked, this, [this] {
        const auto hub = CoZRKServer();
        Memo2->setPlainText(PlainValue(hub->Parse(hub->Parse(Memo1->toPlainText()))));
    });
    shared_.debug = [this](const QStringList &calls) {
        for (const QString &call : calls)
            new QTreeWidgetItem(TreeView1, {call});
        KeepLast(TreeView1);
    };
    on(&bus_, &BusConnection::Heard, this, [this](const QString &event, const QVariantList &arguments) {
        QStringList values;
        for (const QVariant &argument : arguments)
            values << argument.toString();
        ListBox1->addItem(event.mid(2) + (values.isEmpty() ? "" : " ") + values.join(':'));
        KeepLast(ListBox1);
    });
    idle_.setSingleShot(true);
    on(&idle_, &QTimer::timeout, this, [this] { bus_.End(service, [this] { return IsIdle(); }); });
    on(&bus_, &BusConnection::CallsDone, this, &TfrmExtCommon::EndWhenIdle);
    on(&bus_, &BusConnection::BusEnded, this, [] { QCoreApplication::quit(); });
    qApp->installEventFilter(this);
    Publish();
    if (!bus_.TakeName(service) && !staysOpen)
        throw BusError(tr("ZRK Ext Common is running already."));
    bus_.Listen(bus::hub, bus::events);
    const auto connect = [this] { bus_.Ask(bus::hub, bus::event, "Connect", {}, this, [](const auto &) {}); };      // without a hub nothing is heard
    bus_.WhenStarted(bus::hub, connect);                // a new hub knows nothing of the listeners of the old one
    connect();
    EndWhenIdle();
}

void TfrmExtCommon::Publish()
{
    bus_.Publish(bus::extClient, {
        {"Execute", "s Template", "", [this](const BusCall &call) { Execute(call.Text(0)); }},
        {"GetMiniModuleString", "s Template", "s", [this](const BusCall &call) { call.Answer(Start(call.Text(0), true)->GetMiniModuleString()); }},
        {"ExtVersion", "", "s", [](const BusCall &call) { call.Answer(GetExeFileVersion()); }},
    });
}

// The hub puts a key before the template, so that the run works with the patient for whom the user has started it.
std::unique_ptr<TemplateRun> TfrmExtCommon::Start(const QString &text, bool mini)
{
    hasRun_ = true;
    const QString key = IsGUIDString(text.left(38)) ? text.left(38) : QString(), pattern = text.mid(key.size());
    Memo1->setPlainText(PlainValue(pattern));
    return std::make_unique<TemplateRun>(pattern, mini, CoZRKServer(key), shared_);
}

void TfrmExtCommon::Execute(const QString &text)
{
    const std::shared_ptr<TemplateRun> run = Start(text, false);
    QProcess *const program = run->Execute();
    if (!program)
        return;
    ++awaited_;
    const auto end = [=, this](bool hasRun) {
        program->deleteLater();
        if (hasRun)
            guarded(this, [&] { run->RunFinalize(); });
        --awaited_;
        EndWhenIdle();
    };
    if (program->state() == QProcess::NotRunning)
        return end(false);
    on(program, &QProcess::finished, this, [=] { end(true); });
    on(program, &QProcess::errorOccurred, this, [=](QProcess::ProcessError error) {
        if (error == QProcess::FailedToStart)
            end(false);
    });
}

// The variables of a run end with the process: the next run may be for another patient.
void TfrmExtCommon::EndWhenIdle()
{
    if (IsIdle())
        idle_.start(hasRun_ ? 0 : 5000);
    else
        idle_.stop();
}

void TfrmExtCommon::closeEvent(QCloseEvent *)
{
    QCoreApplication::quit();
}

// What a module asks comes in front of the client, which has the focus.
bool TfrmExtCommon::eventFilter(QObject *object, QEvent *e)
{
    auto *const dialog = e->type() == QEvent::Show ? qobject_cast<QDialog *>(object) : nullptr;
    if (dialog && dialog->windowHandle()) {
        dialog->windowHandle()->setFlag(Qt::WindowStaysOnTopHint);
        dialog->raise();
        dialog->activateWindow();
    }
    return false;
}

#include "moc_extcommon.cpp"
