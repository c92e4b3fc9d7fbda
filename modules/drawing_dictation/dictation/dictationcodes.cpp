#include "modules/drawing_dictation/dictation/dictationcodes.h"
#include "framework/macrocommand.h"
#include "framework/moduleframe.h"

namespace {
struct Texts {
    Q_DECLARE_TR_FUNCTIONS(Dictation)
};

const QStringList statusCodes{"D", "F", "T", "X"};
}

DictationStatus StatusCodeToIndex(const QString &code)
{
    return statusCodes.contains(code) ? DictationStatus(statusCodes.indexOf(code)) : dsUnknown;
}

QString StatusIndexToCode(int index)
{
    return statusCodes.value(index);
}

QString StatusCodeToText(const QString &code)
{
    return QStringList{Texts::tr("Dictation started"), Texts::tr("Dictation completed"), Texts::tr("Transcription started"),
                       Texts::tr("Transcription completed")}.value(StatusCodeToIndex(code));
}

QString PriorityCodeToText(const QString &code)
{
    return QStringList{Texts::tr("Low"), Texts::tr("Normal"), Texts::tr("High")}.value(QStringList{"L", "M", "H"}.indexOf(code));
}

QString DictationUseCaption(const QString &status)
{
    const QString goOn = Texts::tr("Continue &trancription");
    return QStringList{Texts::tr("Continue dic&tate"), Texts::tr("Start &transcription"), goOn, goOn}.value(StatusCodeToIndex(status));
}

QString DictationLengthText(int seconds)
{
    return QString::asprintf("%02d:%02d", seconds / 60, seconds % 60);
}

QString BuildWorkWithDictationCommand(const Dictation &dictation)
{
    const bool dictates = StatusCodeToIndex(dictation.status) == dsStarted;
    TZVOpenJournalCommand journal(dictation.caseBookID, dictation.patientID);
    journal.SetShowPopUps(false);
    if (!dictates) {
        journal.workFor.SetShow(true);
        journal.workFor.SetDate(dictation.dataDate);
        journal.workFor.SetUserID(dictation.ownedBy);
    }
    TZVOpenModuleCommand module(OpenFrameText(miDictate, dictates ? mcEdit : mcView, dictates ? vsEdit : vsView, dictation.id));
    module.param.params.Add("UpdateStatus", QString::number(dictates ? dsStarted : dsTranscribing));
    module.param.params.Add("InMyWorkFlow", "-1");
    module.param.params.Add("Version", QString::number(dictation.version));
    return TZVMacroCommand(journal, module).GetText();
}

bool IsInMyWorkFlow(const TZVModuleParamCommand &command)
{
    return command.params.GetValue("InMyWorkFlow") == "-1";
}
