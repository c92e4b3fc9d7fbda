#include "shell/window/debugviews.h"
#include "core/base/dates.h"
#include "core/base/msgdialogs.h"
#include "core/facade/levels.h"
#include "core/session/party.h"
#include "framework/container.h"
#include "framework/settingsdialog.h"
#include "shell/window/actions.h"
#include "shell/window/containers.h"
#include "shell/window/window.h"

namespace {
// Support's tools read these texts line by line, so they stay as they are.
class Lines {
public:
    template<class T> Lines &operator()(const QString &name, const T &value)
    {
        if constexpr (std::is_same_v<T, bool>)
            lines_ << name + (value ? "True" : "False");
        else if constexpr (requires { value.value; })
            lines_ << name + QString::number(value.value);
        else if constexpr (std::is_same_v<T, int>)
            lines_ << name + QString::number(value);
        else
            lines_ << name + value;
        return *this;
    }
    Lines &Empty()
    {
        lines_ << QString();
        return *this;
    }
    void AddPerson(const QString &prefix, const TZVPerson &person)
    {
        (*this)(prefix + ".DataID:", person.userDataID)(prefix + ".ID:",
                                                        person.patientID
                                                        ? person.patientID.value : person.userID.value)(prefix + ".Name:", person.name)
            (prefix + ".CodeNumber:", person.GetCodeNumberText())(prefix + ".BirthDate:", person.GetBirthDateText())
            (prefix + ".DeceasedDate:", DateToDisplayString(false, person.deceasedDate))(prefix + ".Deceased:", person.deceased)(prefix + ".Sex:", person.sex)
            (prefix + ".Title:", person.title)(prefix + ".Initial:", person.initial);
    }
    QString Text() const { return lines_.join("\r\n"); }

private:
    QStringList lines_;
};

void Show(const QString &text)
{
    MessageDlgHelp(text, mtCustom, mbOK, {}, mbOK);
}
}

DebugViews::DebugViews(TfrmMain &main) : main_(main)
{
    const auto add = [&](const char *name, std::function<void()> execute) {
        QAction *const action = main.actions->Get(name);
        action->setVisible(true);
        on(action, &QAction::triggered, this, [this, execute = std::move(execute)] {
            if (main_.GetActiveContainer() && !main_.containers->IsWorkspaceHidden())
                execute();
        });
    };
    add("actDebugSettings", [this] {
        TUserRec user;
        main_.frameData->FillUserRec(user);
        DebugViewSettings(user, *main_.frameData->settings);
    });
    add("actDebugContainer", [this] { Show(Container()); });
    add("actDebugLincs", [this] { Show(Links()); });
    add("Action4", [this] { main_.GetActiveContainer()->ShowModuleMenu(); });
    add("Action6", [this] { Show(main_.GetActiveContainer()->GetNavigatorText()); });
    add("actDebug640", [this] { SetWindowSize(640, 480); });
    add("actDebug1024", [this] {
        SetWindowSize(1024, 768);
        main_.form.Splitter1->setSizes({186, main_.form.Splitter1->width() - 186});
    });
}

void DebugViews::SetWindowSize(int width, int height)
{
    main_.showNormal();
    main_.resize(width, height);
}

// Names no ticket: who has it is logged in.
QString DebugViews::Container() const
{
    const TZVFrameData &session = *main_.frameData;
    const TZVParty &party = *main_.GetActiveContainer()->GetParty();
    Lines lines;
    lines("PartyIndex:", main_.GetActiveIndex())("JournalTypeID:", party.GetCaseBookID())("AllowEdit:", party.GetCanEdit())("AllowNew:", party.canNew)("123rule:", party.rule123);
    constexpr const char *levels[] = {"adNone", "adLocal", "adSystem"};
    if (session.adminLevel >= adNone && session.adminLevel <= adSystem)
        lines("Admin:", QString(levels[session.adminLevel])).Empty();
    lines("Fasad:", session.host)("Ticket:",
                                  QString(session.ticket.IsEmpty() ? "empty" : "set"))("UnitID:",
                                                                                       session.unitID)("Enhet:", session.unitName).Empty();
    lines.AddPerson("Patient", party.GetPatient());
    lines.Empty().AddPerson("LoginUser", party.GetCurrentUser());
    lines.Empty().AddPerson("CareLiable", party.workFor);
    lines.Empty()("Date:", DateToDisplayString(party.GetUseTime(), party.GetDate()))("UseTime:", party.GetUseTime())("TimeNotifyed:", party.GetDateChosen())("SessionPrivate:", party.isPrivate);
    return lines.Text();
}

QString DebugViews::Links() const
{
    const TZVDataRowLinkList copied = CopiedLinks();
    Lines lines;
    lines("Subject:....", copied.subject)("Description:", copied.description)
        ("DataModuleName:", copied.moduleID == miNone ? QString() : ModuleIDToName(copied.moduleID)).Empty();
    for (const TZVDataRowLink &link : copied)
        lines("Client Link....", QString())("DataRowID:.....", link.dataRowID)("PatientID:.....", link.patientID)("JournalTypeID:.", link.caseBookID)
            ("ModuleCaption:.", link.moduleCaption)("DataRowCaption:", GetLinkText(link))("ModulID:.......", ModuleIDToName(link.moduleID)).Empty();
    return lines.Text();
}

#include "moc_debugviews.cpp"
