#include "modules/diagnoses/warning/warning_data.h"
#include "controls/richtext/richpreview.h"
#include "core/base/msgdialogs.h"
#include "core/facade/warning.h"
#include "modules/diagnoses/warning/warning_edit.h"
#include "modules/diagnoses/warning/warning_overview.h"
#include "modules/diagnoses/warning/warning_popup.h"

TZVWarningData::TZVWarningData(QObject *container)
    : WarnsInBoth(container, module, {.name = "Warning", .classID = "{91E21717-56A3-4135-8498-ED7F69027940}", .icon = "warning",
                                      .caption = tr("Warning"), .newHint = tr("New warning"), .overview = tr("Warnings"),
                                      .overviewHint = tr("Warnings overview"),
                                      .overviewFrame = Make<TfrmWarningOverView>, .editFrame = Make<TfrmWarningEdit>, .viewFrame = Make<TfrmWarningView>,
                                      .miniFrame = Make<TfrmWarningMini>})
{
    OfferBarButton("act04ViewWarning");
}

QWidget *TZVWarningData::CreateFrame(QWidget *parent, const TZVOpenModuleCommand &command, QObject *target)
{
    if (command.GetFrameKind() != mcPopUp)
        return RecordModule::CreateFrame(parent, command, target);
    ShowWarningPopUp();
    return nullptr;
}

// Whatever else the user has switched off: who opens the casebook of a living patient sees his warnings.
void TZVWarningData::Deactivate(bool popUpsAllowed)
{
    RecordModule::Deactivate(popUpsAllowed);
    if (!GetParty()->GetPatient().deceased)
        ShowWarningPopUp();
}

void TZVWarningData::ShowWarningPopUp()
{
    std::vector<Warning> current;
    try {
        const WaitCursor wait;
        current = FromRows<Warning>(OfPatient(&IWarning::GetLatestWarnings, 0));
    } catch (const Error &error) {
        MessageDlgDefault(tr("The warnings of %1 could not be read.").arg(GetParty()->GetPatient().name) + "\n\n" + error.Text(), mtError, mbOK);
        return;
    }
    if (current.empty())
        return;
    TfrmWarningPopUp(QApplication::activeWindow(), GetParty()->GetPatient(), current).ShowModal();
}

bool TZVWarningData::HasCurrentRecords()
{
    return OfPatient(&IWarning::GetWarningCount) > 0;
}

void TZVWarningData::DiscontinueRow(DataRowID id, int version, const QString &comment, const QString &)
{
    Ask(&IWarning::CancelWarning, id, version, GetParty()->workFor.userID, GetParty()->GetDate(), comment);
}

void TZVWarningData::Preview(const Warning &warning, TfrmDataRowPreViewRich &preview)
{
    preview.AddTextRow(tr("Text:"), warning.text);
    if (!warning.atcCode.trimmed().isEmpty())
        preview.AddTextRow(tr("ATC:"), warning.atcCode + " - " + warning.atcCodeDesc);
    AddUnlessEmpty(preview, tr("Comment:"), warning.comment);
    if (warning.IsDiscontinued())
        preview.AddTextRow(tr("Discontinued"), DiscontinuedText(warning));
}

void TZVWarningData::Entry(const Warning &warning, IDataRow &entry)
{
    entry.AddText(tr("Warning"), false, warning.text);
    if (!warning.atcCode.trimmed().isEmpty())
        entry.AddText(tr("ATC"), true, warning.atcCode);
    if (!warning.comment.isEmpty())
        entry.AddText({}, true, warning.comment);
    if (warning.IsDiscontinued())
        entry.AddText(tr("Discontinued"), true, DiscontinuedText(warning));
}

#include "moc_warning_data.cpp"
