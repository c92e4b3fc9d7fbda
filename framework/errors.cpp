#include "framework/errors.h"
#include <cxxabi.h>
#include "controls/uihelpers.h"
#include "core/base/datetime.h"
#include "core/base/files.h"
#include "core/base/guarded.h"
#include "core/base/library.h"
#include "core/base/msgdialogs.h"
#include "core/base/version.h"
#include "core/facade/answerlost.h"
#include "core/facade/errors.h"
#include "core/facade/sessionfacade.h"
#include "core/session/party.h"
#include "core/session/userrights.h"

namespace {
const QString reportStart = "==== ";
std::function<void(bool mayBeSaved)> onAnswerLost;

QString LogFileName()
{
    QString host = FrameData() ? FrameData()->host : QString();
    host.replace(QRegularExpression("[^\\w.-]"), "_");          // a server can also be the folder of a socket
    return GetUserDataFolder() + "Log/ERR_" + (host.isEmpty() ? "ERR" : host) + ".log";
}

// Only the user of the program may read its logs, also where others can read the folder.
bool Write(const QString &fileName, const QByteArray &text, bool append)
{
    QDir().mkpath(QFileInfo(fileName).path());
    QFile file(fileName);
    const auto owner = QFile::ReadOwner | QFile::WriteOwner;
    return file.open(append ? QIODevice::Append : QIODevice::WriteOnly, owner) && file.setPermissions(owner) && file.write(text) == text.size();
}

// A message is not shown a second time while it is still open: a timer behind it can fail every minute.
TModalResult Tell(const QString &text, TMsgDlgType type, TMsgDlgButtons buttons = mbOK)
{
    static QStringList open;
    if (open.contains(text))
        return mrCancel;
    open << text;
    const auto closed = qScopeGuard([&] { open.removeOne(text); });
    return MessageDlgHelp(text, type, buttons, {}, buttons & mbNo ? mbNo : mbOK);
}

// A page has ten panels, and each asks the silent server: all that was to be read in one go is told once.
void TellUnread(const QString &text)
{
    static bool isTold = false;
    if (std::exchange(isTold, true))
        return;
    Tell(text, mtError);
    QTimer::singleShot(0, qApp, [] { isTold = false; });
}

// With the report, which the support needs. No mail leaves without the user.
void TellUnexpected(const QString &report)
{
    const QString text = TZVError::tr("An unexpected error has occurred. A report of it is in the error log.") + "\n\n" + report;
    QString support;
    if (!TZVUserRights::Instance() || !TZVUserRights::Instance()->GetInfoValue("SupportAddress", support) || support.isEmpty())
        Tell(text, mtError);
    else if (Tell(text + TZVError::tr("\nDo you want to mail it to the support?"), mtError, mbYes | mbNo) == mrYes)
        SendMailTo(support, "ZRK Bugreport", report);
}

// The text for the user. For a row that a colleague has changed, the server's own text is too technical.
QString TextOf(const FacadeError &refusal)
{
    switch (refusal.Number()) {
    case erNoReadAccess:
        return TZVError::tr("You dont have read access");
    case erMayNotSign:          // a secretary, for the doctor whom she writes for
        return TZVError::tr("You may not sign this for who is responsible. Once it is saved, it waits for that signature.");
    case erModifyNotLastVersion:
        return TZVError::tr("Somebody else has changed this since you opened it, so it was not saved. Copy what you have written, close this and open it again.");
    case erSignNotLastVersion:
        return TZVError::tr("Somebody else has changed this since it was shown to you, so it was not signed. Open it again and read it first.");
    case erDeleteNotLastVersion:
        return TZVError::tr("Somebody else has changed this since it was shown to you, so it was not deleted. Open it again and read it first.");
    default:
        return refusal.Text();
    }
}

QString KindOf(const std::exception &error)
{
    const std::unique_ptr<char, void (*)(void *)> name(abi::__cxa_demangle(typeid(error).name(), nullptr, nullptr, nullptr), std::free);
    return name ? name.get() : typeid(error).name();
}

void Answer(QObject *where, const std::exception &error)
{
    if (TZVError::HandleServerError(error))
        return;
    QString report = "Error=" + KindOf(error) + '\n', text;
    if (const auto *readable = dynamic_cast<const Error *>(&error))
        text = readable->Text();
    const auto *const refusal = dynamic_cast<const FacadeError *>(&error);
    if (refusal && refusal->Number() != erUndefined && !refusal->IsRowChanged()) {
        report += "ErrCode=" + QString::number(refusal->Number()) + '\n';
        text += " ErrCode=" + QString::number(refusal->Number());
    }
    if (where)
        report += QString("Place=%1 %2\n").arg(where->metaObject()->className(), where->objectName());
    QString info;
    TZVError::GetErrorInfoText(info);
    report += info;
    TZVError::WriteLog(report);
    const bool isSilent = refusal && refusal->Number() == erNotConnected, mayBeSaved = dynamic_cast<const AnswerLost *>(&error);
    if (text.isEmpty())
        TellUnexpected(report);
    else if (isSilent && !mayBeSaved)
        TellUnread(text);
    else
        Tell(text, mtError);
    if (isSilent && onAnswerLost)
        onAnswerLost(mayBeSaved);
}

void AnswerError(QPointer<QObject> where, std::exception_ptr error)
{
    if (FrameData())
        FrameData()->ResetWait();
    try {
        std::rethrow_exception(error);
    } catch (const std::exception &e) {
        Answer(where, e);
    } catch (...) {
        Answer(where, std::runtime_error("unknown"));
    }
}
}

bool TZVError::IsServerErrorCode(unsigned code, int &number)
{
    constexpr int lastCommonError = 76;
    constexpr unsigned rowChanged = 0x80040E38u;
    number = int(code & 0xFFFF) - 512;
    return (number >= erNoRecordAffected && number <= lastCommonError) || number == erVersionsDiffer || number == erDeleteNotLastVersion
        || number == erModifyNotLastVersion || (number >= erMustChangePassword && number <= erPasswordTooWeak) || code == rowChanged;
}

bool TZVError::HandleServerError(const std::exception &error)
{
    const auto *refusal = dynamic_cast<const FacadeError *>(&error);
    if (!refusal)
        return false;
    const int number = refusal->Number();
    if (number == erInvalidTicket || number == erSessionEnded) {
        // When a session ends, several calls can fail. The first one clears the ticket and shows the login; the others do nothing.
        if (FrameData() && !FrameData()->ticket.IsEmpty()) {
            FrameData()->ticket = {};
            PostAppMessage({.number = amSessionEnded, .sender = miAll});
        }
        return true;
    }
    constexpr int refusals[] = {erInsufficientRights, erMayNotSign, erSignNotLastVersion, erVersionNotFound, erNoReadAccess, erNoWriteAccess,
                                erOwnerNoWriteAccess, erWrongUser, erNoAccessToUnit, erDeleteNotLastVersion, erModifyNotLastVersion,
                                erAdminRightsRequired};
    if (std::ranges::find(refusals, number) == std::end(refusals))
        return false;
    Tell(TextOf(*refusal) + " ErrCode=" + QString::number(number), mtWarning);
    return true;
}

void TZVError::GetErrorInfoText(QString &text)
{
    QStringList lines{"-Customer info-"};
    const auto add = [&](const char *name, const auto &value) { lines << QString("%1=%2").arg(name).arg(value); };
    for (const char *key : {"CustomerID", "CustomerName"}) {
        QString value;
        if (TZVUserRights::Instance() && TZVUserRights::Instance()->GetInfoValue(key, value))
            add(key, value);
    }
    const TZVFrameData *session = FrameData();
    lines << "-Server Info-";
    if (session)
        add("Host", session->host);
    lines << "-Session info-";
    add("Version", GetExeFileVersion());
    if (session) {
        add("UserDataID", session->user.userDataID.value);
        add("UnitID", session->unitID.value);
    }
    lines << "-Party Info-";
    if (const IFramesetContainer *container = session ? session->GetActiveContainer() : nullptr; container && container->GetParty()) {
        add("JournalTypeID", container->GetParty()->GetCaseBookID().value);
        add("PatientID", container->GetParty()->GetPatient().patientID.value);
    }
    text = lines.join('\n') + '\n';
}

void TZVError::WriteLog(const QString &text)
{
    if (!Write(LogFileName(), (reportStart + Now().ToQDateTime().toString("yyyy-MM-dd'T'HH:mm:ss") + '\n' + text + '\n').toUtf8(), true))
        qCritical("The error log cannot be written: %s", qPrintable(text));
}

void SetOnAnswerLost(std::function<void(bool mayBeSaved)> handler) { onAnswerLost = std::move(handler); }

void InstallErrorHandler()
{
    SetErrorHandler([](QObject *where, std::exception_ptr error) {
        const auto *widget = qobject_cast<QWidget *>(where);
        if (widget && widget->testAttribute(Qt::WA_WState_InPaintEvent)) {
            // A widget that cannot be painted fails again when the message is closed. So the error is shown once for each widget, and after painting.
            if (where->property("paintFailed").toBool())
                return;
            where->setProperty("paintFailed", true);
        } else if (QThread::currentThread() == qApp->thread()) {
            return AnswerError(where, error);
        }
        QMetaObject::invokeMethod(qApp, [where = QPointer(where), error] { guarded(nullptr, [&] { AnswerError(where, error); }); }, Qt::QueuedConnection);
    });
}

void SendStoredErrorReports()
{
    QFile log(LogFileName());
    if (!FrameData() || !log.open(QIODevice::ReadOnly))
        return;
    try {
        const auto server = CoSessionFacade::CreateRemote(FrameData()->host);
        for (const QString &report : ('\n' + QString::fromUtf8(log.readAll())).split('\n' + reportStart, Qt::SkipEmptyParts))
            server->SaveErrorReport(FrameData()->ticket, report);
        log.remove();
    } catch (const std::exception &) {
        // The reports are sent at the next login.
    }
}

void WriteDebugLog(const QString &fileName, const QString &text, bool append)
{
    if (FrameData() && !FrameData()->logCommands)
        return;
    // Commands can contain documents, code numbers, and links that identify the user. These parts are cut out.
    static const QRegularExpression secret("(\\b(?:ExcXMLStr|XMLstr|CARD_XML)\\||:CoNr|[?&]Info=)[^:#;\\r\\n]*", QRegularExpression::CaseInsensitiveOption);
    const QString name = fileName.contains('/') ? fileName : GetCommonDataFolder() + fileName;
    const QString line = Now().ToQDateTime().toString("yyyy-MM-dd HH:mm:ss") + '\t' + QString(text).replace(secret, "\\1...") + '\n';
    const bool goOn = append && QFileInfo::exists(name);
    if (!Write(name, (goOn ? QByteArray() : QByteArray("\xEF\xBB\xBF")) + line.toUtf8(), goOn))
        qWarning("%s cannot be written", qPrintable(name));
}

QPixmap LoadBitmapFromLibrary(const QString &library, const QString &name)
{
    QByteArray bytes;
    ReadLibraryEntry(library.contains('/') ? QFileInfo(library).path() + '/' : QString(), name, bytes);
    QPixmap picture;
    picture.loadFromData(bytes);
    return picture;
}
