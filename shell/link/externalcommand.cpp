#include "shell/link/externalcommand.h"
#include "core/base/convert.h"
#include "core/base/msgdialogs.h"
#include "core/base/tags.h"
#include "core/facade/editpatient.h"
#include "core/facade/frameset.h"
#include "core/facade/sessionfacade.h"
#include "core/session/party.h"
#include "framework/customsettings.h"
#include "framework/macrocommand.h"
#include "framework/macrostore.h"
#include "framework/module.h"
#include "shell/patients/registerpatient.h"

namespace {
constexpr CaseBookID unknownCasebook{-2};       // 0 is "My work", and for -1 the user is asked

CaseBookID CaseBookIDFromName(const QString &name)
{
    TZVFrameData &session = *FrameData();
    if (name == "DEFAULT_CASEBOOK")
        return TUserModFramesetSettings::GetDefaultCaseBookID(session.settings.get(), session.unitID);
    if (name == session.GetCaseBookName(patientAdministration))
        return patientAdministration;
    Recordset types = CoFrameSet::CreateRemote(session.host)->GetJournalTypes(session.ticket, session.unitID);
    return types.Locate("Name", name) ? types.Get<CaseBookID>("JournalTypeID") : unknownCasebook;
}

// A parameter list as outside programs write it: "a=1:b=2". What a value brings along does not divide it.
QString ParamTextOfField(const QString &field)
{
    return ReplaceGuarded(QString(field).replace('=', '|').replace('#', GuardValue("#")), EncodeCommandText);
}

using Answer = std::optional<QString>;          // none: the command is invalid

QString OpenModule(TModuleID module, TModuleClass kind, const QStringList &names, const QStringList &values)
{
    TZVOpenModuleCommand command(module, kind);
    command.param.SetViewState(kind == mcNew ? vsNew : vsView);     // the page of one patient, which no macro may show for another
    for (qsizetype i = 0; i < names.size(); ++i)
        command.param.params.Add(names[i], PlainValue(values[i]));
    return command.GetText();
}

QString OpenModule(TModuleID module, TModuleClass kind, const QString &parameters)
{
    TZVOpenModuleCommand command(module, kind);
    if (kind == mcNew)
        command.param.SetViewState(vsNew);
    command.param.SetParamText(ParamTextOfField(parameters));
    return command.GetText();
}

Answer ParseJournal(const QStringList &fields, int)
{
    bool isNumber;
    const int caseBook = fields[0].toInt(&isNumber);
    TZVOpenJournalCommand journal;
    journal.SetJournalTypeID(isNumber ? CaseBookID(caseBook) : CaseBookIDFromName(fields[0]));
    if (fields[1] == "I")
        journal.SetPatientID(PatientID(fields[2].toInt()));
    else if (fields[2].isEmpty())
        journal.SetPatientID(PatientID(-1));        // the user chooses the patient: without this the command would open for the one in front
    else
        journal.SetCodeNumber(fields[2]);
    journal.SetShowPopUps(fields[3] != "N");
    return journal.GetText();
}

Answer ParseTryJournal(const QStringList &fields, int containerKind)
{
    return "TRY_" + *ParseJournal(fields, containerKind);
}

Answer ParseOpen(const QStringList &fields, int)
{
    const TModuleID module = IntToModuleID(fields[0].isEmpty() ? 0 : VarToInt(fields[0]));
    if (fields[1] != "OV" && fields[1] != "NEW")
        return {};
    return module ? OpenModule(module, fields[1] == "OV" ? mcOverView : mcNew, fields[2]) : ModuleIDToName(miNone) + ';';
}

Answer ParseURL(const QStringList &fields, int)
{
    return OpenModule(miWebBrowser, mcOverView, {"pa", "ca", "url"}, fields);
}

Answer ParseContact(const QStringList &fields, int)
{
    return OpenModule(miContact, mcNew, fields[0]);
}

Answer ParseContainer(const QStringList &fields, int)
{
    return OpenModule(miWebBrowser, mcCustom1, {"hp", "pa", "ca", "exe"}, fields);
}

Answer ParseEcLogFile(const QStringList &fields, int)
{
    return OpenModule(miEconomy, mcNew, {"TRSUMMATIONID", "ECFILEEXPORTID", "ECFILEEXPORTDESCR", "MSG", "FILECONTENT"}, fields);
}

Answer ParseMacro(const QStringList &fields, int containerKind)
{
    const TMactoListCommand macros;
    QString text;
    for (const bool user : {true, false})
        if (text.isEmpty())
            text = macros.GetMacroCommandCaption(user, containerKind, fields[0]);
    return text.isEmpty() ? Answer() : text;
}

// Only where the user works: the number comes from outside.
Answer ParseUnit(const QStringList &fields, int)
{
    Recordset units = CoSessionFacade::CreateRemote(FrameData()->host)->GetUnits(FrameData()->ticket);
    bool isNumber;
    const int unit = fields[0].toInt(&isNumber);
    if (!(isNumber ? units.Locate("UnitID", unit) : units.Locate("Name", fields[0])))
        return {};
    return "UnitID=" + units.Text("UnitID") + ";UnitName=" + units.Text("Name") + ';';
}

Answer ParseCardReader(const QStringList &fields, int)
{
    return OpenModule(miCardReader, mcPatientCard, {"CARD_XML"}, fields);
}

void RegisterPatientFromXML(const QString &text)
{
    const auto data = GetPatientAttributes(LoadXMLText(text));
    const Recordset found = CoEditPatient::CreateRemote(FrameData()->host)->FindPatientID(FrameData()->ticket, data.Patient().CodeNumber());
    if (found.RecordCount() == 1) {
        TUpdatePatient update;
        update.patientID = found.Get<PatientID>("PatientID");
        update.SetPatientData(data);
        update.Execute();
    } else {
        TRegNewPatient registration;
        registration.SetPatientData(data);
        registration.Execute();
    }
}

constexpr char help[] =
    "\r\n\r\n[OPEN;modulid;modulecommand;parameters]\r\nModulId = Integer\r\nmodulecommand = OV/NEW\r\nparameters = params to the module\r\n\r\n"
    "[URL;param;caption;path]\r\nparam = (-k  Hiding UrlPath ad favorites)(-n No history) \r\ncaption = caption on the tab\r\npath = url\r\n\r\n"
    "[JOURNAL;journaltypeID;patidtyp;patientid;popupp]\r\nJournalTypeID = Integer\r\nPatIDTyp = P/I \r\nPatientID = The id\r\nPopUpp = Y/N\r\n\r\n"
    "[CONTAINER;Hoock;Param;Caption;Exe]\r\nHoock = (-B No Toolbar)(-W Wait time)\r\n        (-H1 Get first form in start process)(-H2 Get Named form)\r\n"
    "        (-NCH No calback hook)\r\nParam = Parameters to exe file\r\nCaption = caption on the tab\r\nExe = exe file\r\n\r\n"
    "[ECONOMY;TRSUMMATIONID;ECFILEEXPORTID;ECFILEEXPORTDESCR;MSG;FILECONTENT]\r\n\r\n[MACRO;macroid]\r\nMacroid = guid {xxxxx-xxxx-xxxx-xxxx-xxxxxxxxxx}";

struct Keyword {
    const char *text;
    bool isData;                                // its fields may be documents, or else the block is split at every ";"
    int fields;
    Answer (*parse)(const QStringList &fields, int containerKind);
};
constexpr Keyword keywords[] = {
    {"[JOURNAL", true, 4, ParseJournal}, {"[TRY_JOURNAL", true, 4, ParseTryJournal}, {"[OPEN", false, 3, ParseOpen}, {"[URL", false, 3, ParseURL},
    {"[CONTACT", false, 1, ParseContact}, {"[CONTAINER", false, 4, ParseContainer}, {"[ECLOGFILE", true, 5, ParseEcLogFile}, {"[MACRO", true, 1, ParseMacro},
    {"[UNIT", true, 1, ParseUnit}, {"[CARDREADER", true, 1, ParseCardReader},
};

bool BracketsBalanced(const QString &text)
{
    return text.count('[') == text.count(']');
}

// Up to the bracket that closes the first one; empty when there is none.
QString TakeNextBlock(QString &rest)
{
    const qsizetype begin = rest.indexOf('[');
    int depth = 0;
    for (qsizetype i = begin; begin >= 0 && i < rest.size(); ++i) {
        depth += rest[i] == '[' ? 1 : rest[i] == ']' ? -1 : 0;
        if (depth > 0)
            continue;
        const QString block = rest.mid(begin, i - begin + 1);
        rest.remove(0, i + 1);
        return block;
    }
    return {};
}

// Fields that may be documents: "{BDATA}", anything, "{EDATA}". All come plain.
QStringList SplitCommandFields(const QString &block)
{
    QStringList fields;
    for (qsizetype at = block.indexOf(';'); at >= 0;) {
        const qsizetype begin = at + 1, data = QStringView(block).mid(begin).startsWith(u"{BDATA}") ? block.indexOf("{EDATA}", begin) : -1;
        at = block.indexOf(';', qMax(begin, data));
        fields << PlainValue(data >= 0 ? block.mid(begin + 7, data - begin - 7) : block.mid(begin, (at < 0 ? block.indexOf(']', begin) : at) - begin));
    }
    return fields;
}
}

ExternalCommand::ExternalCommand(const TZVParty &party, bool busy) : containerKind_(party.GetContainerKind()), busy_(busy)
{
}

void ExternalCommand::Add(const QString &step)
{
    if (!text_.isEmpty() && !text_.endsWith('#'))
        text_ += '#';
    text_ += step;
}

bool ExternalCommand::Run(const QString &block)
{
    if (block.startsWith("[SILENTMSG")) {
        silent_ = true;
        return true;
    }
    if (block.startsWith("[REG_PATIENT")) {
        const QStringList fields = SplitCommandFields(block);
        if (fields.size() == 1 && !busy_)
            patients_ << fields[0];
        return isValid_ = true;
    }
    if (text_.startsWith("[CLOSE_")) {          // which casebook the rest means nobody knows
        text_ = block;
        return false;
    }
    if (block.startsWith("[CLOSE_JOURNAL")) {
        Add("[CLOSE_JOURNAL]");
        return isValid_ = true;
    }
    if (block.startsWith("[EXEC_ACTION")) {
        if (!casebook_.isEmpty()) {             // an action is one of the casebook in front, which may be another patient's
            text_ = block;
            return false;
        }
        text_ = PlainValue(block.mid(1).remove(block.indexOf(']') - 1, 1));
        return isValid_ = true;
    }
    if (block.startsWith("[HELP")) {
        text_ = help;
        return false;
    }
    for (const Keyword &keyword : keywords) {
        if (!block.startsWith(QLatin1String(keyword.text)))
            continue;
        const QStringList fields = keyword.isData ? SplitCommandFields(block) : block.chopped(1).split(';').mid(1);
        const Answer step = fields.size() == keyword.fields ? keyword.parse(fields, containerKind_) : Answer();
        if (!step)
            break;
        if (keyword.parse == ParseJournal || keyword.parse == ParseTryJournal) {
            // All steps of a command run in one casebook, and an action in the one in front: what was meant for another patient would open there.
            const QString casebook = step->section('#', 0, 0);
            if (casebook == casebook_)
                return true;
            if (!std::exchange(casebook_, casebook).isEmpty() || text_.startsWith("EXEC_ACTION"))
                break;
            containerKind_ = casebook.section(':', 1, 1).toInt() == patientAdministration.value ? ckPatAdmin : ckCaseBook;
            text_.prepend(*step);           // all that stands before it is meant for it, too
        } else {
            Add(*step);
        }
        return isValid_ = true;
    }
    text_ = block;
    return false;
}

int ExternalCommand::Parse(const QString &command, QString &steps)
{
    const auto refuse = [this] {
        static bool isTold = false;             // a program that repeats its mistake would pile up messages until the client ends
        if (!silent_ && !std::exchange(isTold, true)) {
            const auto closed = qScopeGuard([] { isTold = false; });
            MessageDlgDefault(tr("Invalid external command: ") + PlainValue(text_), mtInformation, mbOK);
        }
        return 1;
    };
    if (!BracketsBalanced(command)) {
        text_ = command;
        return refuse();
    }
    try {
        for (QString rest = command; !rest.isEmpty();) {
            if (!rest.contains('['))
                break;                          // what stands outside of brackets means nothing
            if (!Run(TakeNextBlock(rest)))      // "][" has no block
                return refuse();
        }
    } catch (...) {
        if (!isValid_)
            refuse();
        throw;
    }
    if (!isValid_)
        return refuse();
    for (const QString &patient : patients_)
        RegisterPatientFromXML(patient);
    steps = text_;
    return 0;
}
