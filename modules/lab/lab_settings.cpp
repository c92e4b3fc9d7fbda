#include "modules/lab/lab_settings.h"
#include "framework/modulesettings.h"

TZVLabSettings TZVLabSettings::Load()
{
    return ModuleSettings(miLab).Read<TZVLabSettings>();
}

void TZVLabSettings::Save() const
{
    ModuleSettings(miLab).Write(*this);
}

TZVLabSettingsFrame::TZVLabSettingsFrame(QWidget *parent) : RecordSettings(parent, tr("Lab"))
{
    using namespace ui;
    using S = TZVLabSettings;
    helpContext = 4006;
    auto *const cmbResView = MakeField<QComboBox>("cmbResView", {}, Wide::LongChoice);
    auto *const spExpand = MakeField<QSpinBox>("spExpand", {}, Wide::Number);
    cmbResView->addItems({tr("Result"), tr("Results by sample")});
    spExpand->setMinimum(1);
    spExpand->setEnabled(false);
    on(cmbResView, &QComboBox::currentIndexChanged, this, [=](int view) { spExpand->setEnabled(view == S::bySample); });
    setLayout(column(
        group(tr("Result overview"), bind(cmbResView, tr("Default view:"), &S::defaResView),
              bind(spExpand, tr("Number of results to expand:"), &S::nodesToExp)),
        group(tr("Navigator item"), row(bind("cbxNavOrder", tr("Orders"), &S::navOrder), bind("cbxNavResult", tr("Results"), &S::navResult))),
        group(tr("Register"),
              row(bind("rdbAna", tr("Starts in analyses"), &S::startInGroups, false), bind("rdbGroups", tr("Starts in groups"), &S::startInGroups, true)),
              bind("cbxGroupCollapsed", tr("Start groups collapsed"), &S::groupsCollapsed)),
        group(tr("Minimodule 'recent' starts"),
              row(bind("rdbOrder", tr("Orders"), &S::miniToOrder, true), bind("rdbResult", tr("Results"), &S::miniToOrder, false))),
        group(tr("New result starts in"),
              row(bind("rdbSimple", tr("Simple mode"), &S::simpleResultMode, true), bind("rdbFull", tr("Full mode"), &S::simpleResultMode, false))),
        group(tr("New lab order"),
              row(bind("cbxSavePrint", tr("Always print on save"), &S::savePrint), bind("cbxSaveSend", tr("Always send on save"), &S::saveSend))),
        stretch()));
}

#include "moc_lab_settings.cpp"
