#include "modules/drawing_dictation/dictation/dictationclient.h"
#include "controls/layout.h"
#include "core/base/checkedlibrary.h"
#include "core/session/framedata.h"
#include "framework/customsettings.h"
#include "framework/errors.h"

namespace {
std::unique_ptr<TzvDictationClient> client;

void Need(int result)
{
    if (result < 0)
        throw Error(TzvDictationClient::tr("The dictation system has failed (%1).").arg(result));
}

QString NameOf(IZRKDictationServer &server)
{
    QString name;
    Need(server.GetName(name));
    return name;
}
}

void TZVDictationFile::SetReadOnly(bool on)
{
    QFile::setPermissions(GetFileName(), on ? QFile::ReadOwner : QFile::ReadOwner | QFile::WriteOwner);
}

void TZVDictationFile::LoadFromStream(QIODevice &source)
{
    const auto restore = qScopeGuard([this, was = IsReadOnly()] { SetReadOnly(was); });
    SetReadOnly(false);
    TZVTempFile::LoadFromStream(source);
}

TzvDictationTape::TzvDictationTape(bool readOnly) : isReadOnly(readOnly)
{
    file_.SetReadOnly(readOnly);
}

TzvDictationTape::~TzvDictationTape()
{
    OnModified = {};
    if (client && client->GetCurrentTape() == this)
        guarded(nullptr, [] { client->CloseCurrentTape(); });
}

bool TzvDictationTape::LoadFromStream(QIODevice &source)
{
    state = Empty;
    position = 0;
    file_.LoadFromStream(source);
    if (source.size() > 0)
        state = Stored;
    return state == Stored;
}

QByteArray TzvDictationTape::Sound() const
{
    QBuffer sound;
    sound.open(QIODevice::WriteOnly);
    file_.SaveToStream(sound);
    return sound.data();
}

DictationServers EnumDictationServers()
{
    DictationServers servers;
    for (const QFileInfo &file : QDir(QCoreApplication::applicationDirPath() + "/dictation").entryInfoList({"*.so"}, QDir::Files, QDir::Name))
        try {
            auto *const create = CheckedLibrary::Load(file.filePath())->Find<IZRKDictationServer *()>("CreateDictationServer");
            if (IZRKDictationServer *const server = create ? create() : nullptr)
                servers.emplace_back(server);
            else
                throw Error(file.filePath() + " is no dictation system");
        } catch (const Error &error) {          // the others still work
            TZVError::WriteLog(error.Text());
        }
    return servers;
}

TzvDictationClient::TzvDictationClient() : panel_(new QWidget)
{
    panel_->setObjectName("DictationPanel");
    panel_->setLayout(ui::areas());
}

TzvDictationClient::~TzvDictationClient()
{
    if (int result = 0; server_)
        server_->CloseFile(result);
    servers_.reset();
    delete panel_;
}

TzvDictationClient &TzvDictationClient::Instance()
{
    if (!client) {
        client.reset(new TzvDictationClient);
        qAddPostRoutine(End);           // widgets must go before the application
    }
    return *client;
}

void TzvDictationClient::End()
{
    client.reset();
}

QStringList TzvDictationClient::GetServerNames()
{
    if (!servers_)
        servers_ = installed();
    QStringList names;
    for (const auto &server : *servers_)
        names << NameOf(*server);
    return names;
}

bool TzvDictationClient::EnsureServer()
{
    if (server_)
        return true;
    const QString chosen = TZVCustomSettings(FrameData()->settings->FindItem(ModuleSettingsPath(miDictate))).ReadString("DictationServerName", {});
    const qsizetype place = chosen.isEmpty() || chosen == NoServerName() ? -1 : GetServerNames().lastIndexOf(chosen);
    if (place < 0)
        return false;
    const WaitCursor wait;
    int result = 0;
    server_ = servers_->at(size_t(place)).get();
    Need(server_->SetHost(this));
    Need(server_->Initialize(result));
    Need(server_->OpenFile({}, true, result));
    return true;
}

void TzvDictationClient::PlacePanel(QWidget *holder)
{
    if (holder && panel_->parentWidget() != holder)
        holder->layout()->addWidget(panel_);
    ShowPanel();
}

void TzvDictationClient::ShowPanel()
{
    panel_->setVisible(current_ && panel_->parentWidget());
}

bool TzvDictationClient::OpenTape(TzvDictationTape &tape)
{
    if (current_ == &tape)
        return true;
    CloseCurrentTape();
    if (!EnsureServer())
        return false;
    bool canRecord = false;
    int result = 0;
    Need(server_->CanRecord(canRecord));
    Need(server_->OpenFile(tape.GetFileName(), canRecord && !tape.isReadOnly, result));
    current_ = &tape;
    ShowPanel();
    Need(server_->SetPosition(tape.position));
    return true;
}

void TzvDictationClient::CloseCurrentTape()
{
    if (!current_)
        return;
    const auto closed = qScopeGuard([this] {
        current_ = nullptr;
        ShowPanel();
    });
    int result = 0;
    // The file is closed whatever the system answers before.
    for (const int answer : {server_->GetPosition(current_->position), server_->GetLength(current_->length), server_->CloseFile(result)})
        Need(answer);
}

int TzvDictationClient::Modified(bool changed)
{
    if (!changed || !current_ || current_->isReadOnly)
        return 0;
    current_->state = TzvDictationTape::Changed;
    if (current_->OnModified)
        guarded(current_, current_->OnModified);
    return 0;
}

int TzvDictationClient::GetUserName(QString &name)
{
    name = FrameData() ? FrameData()->user.name : QString();
    return 0;
}

int TzvDictationClient::GetWorkstationName(QString &name)
{
    name = (FrameData() ? FrameData()->unitName : QString()) + '_' + QSysInfo::machineHostName();
    return 0;
}

DictationHolder::DictationHolder()
{
    setLayout(ui::areas());
}

DictationHolder::~DictationHolder()
{
    for (QWidget *const panel : findChildren<QWidget *>(Qt::FindDirectChildrenOnly))
        panel->setParent(nullptr);
}
