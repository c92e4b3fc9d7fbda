#include "modules/measurements/timeseries/timeserie_data.h"
#include "controls/layout.h"
#include "controls/navigator.h"
#include "controls/style.h"
#include "core/base/clinicforms.h"
#include "core/base/storedtext.h"
#include "core/facade/timeserie.h"
#include "core/session/ask.h"
#include "modules/measurements/timeseries/timeserie_graph.h"
#include "modules/measurements/timeseries/timeserie_overview.h"

TZVTimeSerieData::TZVTimeSerieData(QObject *container)
    : TZVdaModule(container, module),
      act07ViewTimeSerie(AddAction("act07ViewTimeSerie", "catOverView", tr("Timeseries"), tr("Timeseries overview"), Icon("timeseries"),
                                   [this] { OpenFrame(mcOverView); }))
{
    SetCaption(tr("Timeseries"));
    SetImage(Icon("timeseries"));
    MainMenu->mnuVisa->addAction(act07ViewTimeSerie);
}

// Sentences and dates keep their points and commas: only a number with one separator is a decimal one.
QString TZVTimeSerieData::FixDecimalSeparator(QString text)
{
    static const QRegularExpression decimal(R"((?<![\d.,])(\d+)[.,](\d+)(?![.,]?\d))");
    return ShownDate(text.replace(decimal, "\\1" + FormsLocale().decimalPoint() + "\\2"));
}

void TZVTimeSerieData::AddTemplates(TemplateTicks &list, CaseBookID caseBook, const QList<int> &prechosen)
{
    list.Add(tr("All Analyses"), tsAllAnalyses, prechosen.contains(tsAllAnalyses));
    for (Recordset groups = Ask(&ITimeSerie::GetGroups, caseBook); !groups.Eof(); groups.Next())
        list.Add(groups.Text("Name"), groups.Int("GroupID"), prechosen.contains(groups.Int("GroupID")));
}

QComboBox *TZVTimeSerieData::ColumnModes(const char *name)
{
    auto *const box = ui::MakeField<QComboBox>(name, {}, ui::Wide::Choice);
    box->addItems({tr("All"), tr("Date"), tr("Time")});
    box->setCurrentIndex(TZVTimeSerieSettings().GetDefaColMode());
    return box;
}

QComboBox *TZVTimeSerieData::PrintLayouts(const char *name)
{
    auto *const box = ui::MakeField<QComboBox>(name, {}, ui::Wide::Choice);
    box->addItems({tr("Portrait"), tr("Landscape")});
    box->setCurrentIndex(TZVTimeSerieSettings().GetDefaPrintOut());
    return box;
}

QWidget *TZVTimeSerieData::CreateFrame(QWidget *parent, const TZVOpenModuleCommand &command, QObject *)
{
    switch (command.GetFrameKind()) {
    case mcSettings: return new TZVTimeSerieSettingsFrame(parent);
    case mcOverView: return new TfrmTimeSerieOverView(parent);
    case mcCustom1: return new TfrmTSGraph1(parent);
    default: return nullptr;
    }
}

void TZVTimeSerieData::GetModuleCommands(int, CaseBookID, TZVOpenModuleCommandList &commands)
{
    AddModuleMenuCommand(commands, TZVdaModule::tr("Overview"), mcOverView);
}

void TZVTimeSerieData::AddNavigatorNode(TZVCustomTreeNavigator &navigator)
{
    if (TZVNavigatorItem *const item = navigator.AddModuleItem(ngCasebook, GetModuleID(), nullptr, -1, act07ViewTimeSerie))
        for (const TZVdaModule *const other : FrameData()->GetFirstContainerModules())
            if (std::ranges::count(sources, other->GetModuleID()))
                item->AddLinkedModule(other->GetModuleID());
}

TZVTimeSerieSettingsFrame::TZVTimeSerieSettingsFrame(QWidget *parent)
    : OverTimeSettingsFrame(parent, miTimeSerie, tr("Timeseries")), cmbColMode(TZVTimeSerieData::ColumnModes("cmbColMode")),
      cmbPrintOut(TZVTimeSerieData::PrintLayouts("cmbPrintOut"))
{
    using namespace ui;
    helpContext = 120006;
    setLayout(column(group(tr("Default Templates"), line(tr("Casebooks:"), cbxCaseBookNames), line(tr("Templates:"), GroupChkListBox)),
                     group(tr("View"), row(spStart, new QLabel(tr("months back (0 shows everything)")))), group(tr("Columns"), cmbColMode),
                     group(tr("PrintOut"), cmbPrintOut)));
    spStart->setAccessibleName(tr("months back (0 shows everything)"));
    cmbColMode->setAccessibleName(tr("Columns"));
    cmbPrintOut->setAccessibleName(tr("PrintOut"));
    for (const QComboBox *const box : {cmbColMode, cmbPrintOut})
        on(box, &QComboBox::currentIndexChanged, this, [this] { SetModified(); });
}

Recordset TZVTimeSerieSettingsFrame::GetCaseBooks()
{
    return Ask(&ITimeSerie::GetCaseBooks, FrameData()->unitID);
}

void TZVTimeSerieSettingsFrame::SaveSettings()
{
    if (IsModified()) {
        TZVTimeSerieSettings().SetDefaColMode(cmbColMode->currentIndex());
        TZVTimeSerieSettings().SetDefaPrintOut(cmbPrintOut->currentIndex());
    }
    OverTimeSettingsFrame::SaveSettings();
}

#include "moc_timeserie_data.cpp"
