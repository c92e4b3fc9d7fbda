#include "modules/skeleton/skeleton_data.h"
#include "controls/richpreview.h"
#include "modules/skeleton/skeleton_edit.h"
#include "modules/skeleton/skeleton_overview.h"

TZVXXXXData::TZVXXXXData(QObject *container, const ModuleInfo &info, const char *classID)
    : RecordModule(container, info, {.name = "XXXX", .classID = classID, .icon = "note",
                                     .caption = tr("xxyxx"), .newHint = tr("xxyxx"), .overview = tr("xxyxx"), .overviewHint = tr("xxyxx"),
                                     .overviewFrame = Make<TfrmXXXXOverView>, .editFrame = Make<TfrmXXXXEdit>, .viewFrame = Make<TfrmXXXXView>,
                                     .miniFrame = Make<TfrmXXXXMini>, .settingsFrame = Make<TZVXXXXSettingsFrame>})
{
}

void TZVXXXXData::Preview(const XXXX &record, TfrmDataRowPreViewRich &preview)
{
    preview.AddTextRow(tr("Name:"), record.name);
    if (record.active)
        preview.AddTextRow({}, tr("Active"));
}

#include "moc_skeleton_data.cpp"
