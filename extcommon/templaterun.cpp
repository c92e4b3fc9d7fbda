#include "extcommon/templaterun.h"
#include "core/base/error.h"
#include "core/base/tags.h"
#include "core/base/text.h"
#include "extcommon/texts.h"

static QString PatientOf(IZRKServer &hub)
{
    try {
        return hub.Parse("<#P_ID>");
    } catch (const Error &) {
        return {};                      // without a hub no value of a patient comes in
    }
}

TemplateRun::TemplateRun(const QString &text, bool mini, std::unique_ptr<IZRKServer> hub, SharedRunData &shared)
    : hub_(std::move(hub)), shared_(shared), root_(GetZRKINSCOMDOCType(LoadXMLText(text))),
      patient_(PatientOf(*hub_)), memory_(shared.byPatient.value(patient_)), context_{root_.FUNCTIONS(), *hub_, mini, memory_.variables, shared.debug}
{
}

// Fills the tags of a text, then runs its programs. Values stay guarded until the text is used.
QString TemplateRun::ProcessText(const QString &text)
{
    QString result = text;
    TZVStringPars tags;
    if (text.contains("<#INPUT.")) {
        tags.StartMark = "<#INPUT.";
        tags.OnTag = [this](const QString &place, const QString &, QString &value) {
            value = ReadIniString(memory_.iniFile, GetToken(place, 1, ';'), GetToken(place, 2, ';'), GetToken(place, 3, ';'));
            return true;
        };
        tags.Parse(result);
    } else if (text.contains("<#REGIST.")) {
        tags.StartMark = "<#REGIST.";
        tags.Separator = '.';
        tags.OnTag = [](const QString &key, const QString &name, QString &value) {
            value = ReadRegistryString(key, name);
            return true;
        };
        tags.Parse(result);
    }
    if (result.contains("<#"))
        result = hub_->Parse(result);
    if (!RunPrograms(result, context_))
        stop_ = true;
    shared_.byPatient[patient_].variables = memory_.variables;
    return result;
}

void TemplateRun::RunSection(const QString &name)
{
    if (root_.HasChild(name))
        ProcessText(root_.Child(name).NodeText());
}

void TemplateRun::ReadInput()
{
    RunSection("INITIALIZE");
    if (stop_)
        return;
    memory_.iniFile = FileNameOf(ProcessText(root_.INPUT().FILENAME()));
    shared_.byPatient[patient_].iniFile = memory_.iniFile;
}

QString TemplateRun::GetMiniModuleString()
{
    ReadInput();
    return stop_ ? QString() : AddressOf(ProcessText(root_.MINI()));
}

QProcess *TemplateRun::Execute()
{
    ReadInput();
    if (const QString file = root_.CREATE().FILENAME(); !stop_ && !file.isEmpty()) {
        const QString name = FileNameOf(ProcessText(file));
        const QString data = stop_ ? QString() : PlainValue(ProcessText(root_.CREATE().DATA()));
        if (!stop_)
            WriteTextFile(name, data);
    }
    return stop_ || root_.EXECUTE().EXECUTENAME().isEmpty() ? nullptr : Start();
}

QProcess *TemplateRun::Start()
{
    const QString program = root_.EXECUTE().EXECUTENAME(), mark = "[ZRKCMD]";
    const QString name = ProcessText(program);
    if (program.contains(mark)) {
        const QString command = stop_ ? QString() : ProcessText(name.mid(mark.size()));
        if (!stop_)
            hub_->Execute(command);
        return nullptr;
    }
    const QString parameters = stop_ ? QString() : ProcessText(root_.EXECUTE().PARAMETERS());
    if (stop_)
        return nullptr;
    root_.EXECUTE().SHOWCMD();              // must be there, as elsewhere
    if (!root_.HasChild("FINALIZE") || root_.Child("FINALIZE").NodeText().isEmpty()) {
        OpenFile(name, parameters);
        return nullptr;
    }
    QStringList arguments = CommandLineOf(name + parameters);
    if (arguments.isEmpty())
        return nullptr;
    auto *const process = new QProcess;
    process->setStandardOutputFile(QProcess::nullDevice());
    process->setStandardErrorFile(QProcess::nullDevice());
    const QString file = arguments.takeFirst();
    process->start(file, arguments);
    return process;
}
