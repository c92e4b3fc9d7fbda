#include "modules/communication/mail/mail_notify.h"
#include "controls/layout.h"
#include "controls/style.h"
#include "core/base/resources.h"
#include <QSoundEffect>

QStringList SoundAliases()
{
    QStringList aliases;
    if (const QString folder = ResourceFile("sounds"); !folder.isEmpty())
        for (const QFileInfo &file : QDir(folder).entryInfoList({"*.wav"}, QDir::Files | QDir::CaseSensitive))
            aliases << file.completeBaseName();
    return aliases;
}

void PlaySoundAlias(const QString &alias)
{
    if (!SoundAliases().contains(alias))
        return;
    static QPointer<QSoundEffect> player;
    if (!player) {
        player = new QSoundEffect(qApp);
        on(qApp, &QCoreApplication::aboutToQuit, qApp, [] { delete player; });      // while the sound system is still there
    }
    player->setSource(QUrl::fromLocalFile(ResourceFile("sounds/" + alias + ".wav")));
    player->play();
}

TfrmNotifyPopUp::TfrmNotifyPopUp(QWidget *owner, bool mayOpen) : TZVStoredPosForm(owner, "frmNotifyPopUp")
{
    using namespace ui;
    setWindowTitle(tr("ZRK Message"));
    setWindowFlags(Qt::Dialog | Qt::CustomizeWindowHint | Qt::WindowTitleHint | Qt::WindowStaysOnTopHint);
    useStoredSize = false;
    auto *const image = new QLabel;
    image->setPixmap(Icon("mail").pixmap(32));
    QPushButton *const btnOpen = button("btnOpen", tr("Open"));
    btnOpen->setEnabled(mayOpen);
    auto *const text = new QLabel(tr("You have new message"));
    text->setMinimumWidth(241);
    setLayout(column(row(image, text), ButtonRow({.okName = "btnOk", .cancelName = nullptr, .helpName = nullptr, .beforeHelp = {btnOpen}})));
    on(btnOpen, &QPushButton::clicked, this, [this] { done(mrYes); });
}

#include "moc_mail_notify.cpp"
