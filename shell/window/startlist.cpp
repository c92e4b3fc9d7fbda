#include "shell/window/startlist.h"
#include "controls/secondclick.h"
#include "core/base/dates.h"
#include "core/base/error.h"
#include "core/base/files.h"
#include "core/base/guarded.h"
#include "core/base/savefile.h"
#include "core/session/party.h"
#include "framework/container.h"
#include "framework/macrocommand.h"
#include "shell/window/actions.h"
#include "shell/window/commands.h"
#include "shell/window/containers.h"
#include "shell/window/opencasebook.h"
#include "shell/window/window.h"

namespace {
const QString savedWork = "auto.run";

QString HeadOf(const QString &line)
{
    return line.section(':', 0, 0).toLower();
}
}

StartList::StartList(TfrmMain &main) : main_(main)
{
    tmrStartMacro_.setSingleShot(true);
    on(&tmrStartMacro_, &QTimer::timeout, this, &StartList::Run);
}

bool StartList::Load()
{
    lines_.clear();                     // an error may have ended the list
    for (const QString &name : {savedWork, QString("debug.txt")}) {
        QFile file(FindFile(GetUserDataFolder(), name));
        if (!file.open(QIODevice::ReadOnly))
            continue;
        QTextStream text(&file);        // finds out the encoding by its mark
        lines_ = text.readAll().remove('\r').split('\n');
        while (!lines_.isEmpty() && lines_.last().isEmpty())
            lines_.removeLast();
        const bool debug = name != savedWork;
        if (debug && lines_.value(0).section(';', 0, 0).toLower() == "login")
            lines_.removeFirst();
        return debug;
    }
    return false;
}

bool StartList::ApplyDebugSwitches()
{
    bool debugMenu = false;
    for (int i = int(lines_.size()) - 1; i >= 0; --i) {
        if (lines_[i].compare("debuglogon", Qt::CaseInsensitive) == 0)
            main_.frameData->logCommands = true;
        else if (lines_[i].compare("debugmenuon", Qt::CaseInsensitive) == 0)
            debugMenu = true;
        else
            continue;
        lines_.removeAt(i);
    }
    return debugMenu;
}

void StartList::Begin()
{
    if (!lines_.isEmpty())
        tmrStartMacro_.start(0);
}

// All of it before the first key: the user may search for his next patient at once, and another casebook would come in front of that one and take his note.
void StartList::Run()
{
    const SecondClickGuard::Unasked unasked;            // it asks for which day a casebook is opened
    while (!lines_.isEmpty()) {
        if (QApplication::activeModalWidget())
            return tmrStartMacro_.start(10);            // a dialog belongs to the casebook behind it
        if (!RunLine(lines_.takeFirst()))
            return;
        OpenPages();
    }
}

// Before the next casebook: what they ask is about the patient in front. Keys wait, and so do the commands of outside programs. A macro that halts does not hold
// up the others, nor does a page of "My work" that is itself waiting for something.
void StartList::OpenPages()
{
    const UIDisabled disabled(*main_.actions);
    const auto step = [this] { return main_.GetActiveContainer() ? main_.GetActiveContainer()->GetMacroIndex() : 0; };
    int before;
    do {
        before = step();
        QCoreApplication::processEvents(QEventLoop::ExcludeUserInputEvents, 100);
    } while (step() != before);
}

// False: the list ends there.
bool StartList::RunLine(const QString &line)
{
    const QString head = HeadOf(line);
    if (head == "journal") {
        main_.ExecuteCommandText("Journal" + line.mid(head.size()));
    } else if (head == "autorun") {
        const auto number = [&](int field) {
            const QString text = line.section(':', field, field);
            bool isNumber = false;
            const int value = text.isEmpty() ? -100 : text.toInt(&isNumber);
            if (!text.isEmpty() && !isNumber)
                throw ConvertError(tr("\"%1\" is not a number").arg(text));
            return value;
        };
        if (UserID(number(1)) != main_.frameData->user.userID || UnitID(number(2)) != main_.frameData->unitID)
            return false;               // another user's work, which waits for that user
        ForgetJob();
    } else {
        return head.startsWith('-');
    }
    return true;
}

bool StartList::Stop()
{
    tmrStartMacro_.stop();
    lines_.clear();
    main_.commands->Clear();
    bool stopped = false;
    for (TZVFramesetContainer *const container : main_.containers->GetContainers())
        stopped |= container->AbortMacro() > 0;
    return !stopped;
}

void StartList::SaveJob()
{
    const QList<TZVFramesetContainer *> &containers = main_.containers->GetContainers();
    QStringList lines;
    const auto add = [&](int index) {
        const TZVParty &party = *containers[index]->GetParty();
        TZVOpenJournalCommand journal(party.GetCaseBookID(), party.GetPatient().patientID);
        journal.SetShowPopUps(false);
        journal.SetRunMacro(true);
        QString isPrivate;
        if (index > 0) {
            // The next morning only the user knows whether he still writes for that day: the dialog proposes it. Nobody has chosen
            // the day of a casebook that was left open over night, unless he has confirmed it since.
            const QDate day = party.GetDate().ToQDate();
            const bool isChosen = day != Today().ToQDate() && day != party.dated;
            if (party.GetCaseBookID() != patientAdministration && (isChosen || party.workFor.userID != main_.frameData->user.userID)) {
                journal.workFor.SetUserID(party.workFor.userDataID);
                if (isChosen)
                    journal.workFor.SetDate(party.GetDate());
                journal.workFor.SetShow(true);
            }
            if (party.isPrivate != party.GetPatient().isPrivate)
                isPrivate = CasebookOpener::privateStep + QString::number(party.isPrivate) + '#';
        }
        lines << journal.GetText() + isPrivate + containers[index]->GetLayoutCommand(true, false);
    };
    for (int i = 0; i < containers.size(); ++i)
        if (i != main_.GetActiveIndex())
            add(i);
    if (main_.GetActiveContainer())
        add(main_.GetActiveIndex());
    if (!lines.isEmpty())
        lines.prepend(QString("AutoRun:%1:%2").arg(main_.frameData->user.userID.value).arg(main_.frameData->unitID.value));
    QDir().mkpath(GetUserDataFolder());
    SaveFile(GetUserDataFolder() + savedWork, "\xEF\xBB\xBF" + (lines.join("\r\n") + "\r\n").toUtf8());
}

void StartList::ForgetJob()
{
    QFile::remove(GetUserDataFolder() + savedWork);
}

#include "moc_startlist.cpp"
