#include "modules/skeleton/skeleton_data.h"
#include "controls/richtext/richpreview.h"
#include "frames/patientpropertyframe.h"
#include "modules/skeleton/skeleton_edit.h"
#include "modules/skeleton/skeleton_overview.h"
#include "shell/patients/getpatientframe.h"

namespace {
// Pages that a module may have in the search for patients and among a patient's data.
class TfrmXXXXGetPatient : public TZVGetPatientFrame {
public:
    explicit TfrmXXXXGetPatient(QWidget *parent) : TZVGetPatientFrame(parent) { setWindowTitle(TZVXXXXData::tr("xxyxx")); }
    bool PlaceFirst() const override { return true; }
};

class TfrmXXXXPatientAttributes : public TZVPatientPropertyFrame {
public:
    explicit TfrmXXXXPatientAttributes(QWidget *parent) : TZVPatientPropertyFrame(parent) { setWindowTitle(TZVXXXXData::tr("xxyxx")); }
    void Save() override {}
};
}

TZVXXXXData::TZVXXXXData(QObject *container, const ModuleInfo &info, const char *classID)
    : RecordModule(container, info, {.name = "XXXX", .classID = classID, .icon = "note",
                                     .caption = tr("xxyxx"), .newHint = tr("xxyxx"), .overview = tr("xxyxx"), .overviewHint = tr("xxyxx"),
                                     .overviewFrame = Make<TfrmXXXXOverView>, .editFrame = Make<TfrmXXXXEdit>, .viewFrame = Make<TfrmXXXXView>,
                                     .miniFrame = Make<TfrmXXXXMini>, .settingsFrame = Make<TZVXXXXSettingsFrame>})
{
}

QWidget *TZVXXXXData::CreateFrame(QWidget *parent, const TZVOpenModuleCommand &command, QObject *target)
{
    switch (command.GetFrameKind()) {
    case mcGetPatient: return new TfrmXXXXGetPatient(parent);
    case mcPatAttributes: return new TfrmXXXXPatientAttributes(parent);
    default: return RecordModule::CreateFrame(parent, command, target);
    }
}

void TZVXXXXData::Preview(const XXXX &record, TfrmDataRowPreViewRich &preview)
{
    preview.AddTextRow(tr("Name:"), record.name);
    if (record.active)
        preview.AddTextRow({}, tr("Active"));
}

#include "moc_skeleton_data.cpp"
