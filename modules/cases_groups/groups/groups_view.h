#pragma once
#include "frames/minis.h"
#include "frames/viewframe.h"
#include "framework/settingsframe.h"
#include "modules/cases_groups/groups/groups_data.h"
#include "shell/patients/getpatientframe.h"

// A group or a meeting, with everybody who belongs to it.
class TfrmGroupsView : public OfModule<TZVGroupsData, ViewFrame> {
    Q_OBJECT

public:
    explicit TfrmGroupsView(QWidget *parent);

protected:
    Recordset ShowRow(int version) override;
    void UpdateButtons() override;
};

// The meetings to come: of the patient, or in "My work" of the user.
class TfrmGroupsMini : public GridMini {
    Q_OBJECT

public:
    explicit TfrmGroupsMini(QWidget *parent);
    void LoadData() override;
    void NewDataRow() override;
    QString GetCaption() const override { return tr("group"); }

protected:
    QList<MiniGroup> Load(int limit) override;
};

// Groups have no settings and no search; the module's flags keep these two pages out of their dialogs.
class TZVGroupsSettingsFrame : public TZVSettingsFrame {
    Q_OBJECT

public:
    explicit TZVGroupsSettingsFrame(QWidget *parent) : TZVSettingsFrame(parent) { setWindowTitle(tr("Groups")); }
    void SaveSettings() override {}
    void CancelSettings() override {}
};

class TfrmGroupsGetPatient : public TZVGetPatientFrame {
    Q_OBJECT

public:
    explicit TfrmGroupsGetPatient(QWidget *parent) : TZVGetPatientFrame(parent) { setWindowTitle(tr("Groups")); }
};
