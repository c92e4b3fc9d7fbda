#include "modules/school_health/classes/pupilpage.h"
#include "controls/imagelists.h"
#include "controls/previewslide.h"
#include "controls/richtext/richpreview.h"
#include "core/session/codenumber.h"
#include "framework/customsettings.h"
#include "shell/patients/patientpreview.h"

using namespace school;

namespace {
TZVCustomSettings Settings() { return TZVCustomSettings(FrameData()->settings.get(), ModuleSettingsPath(miClassAdmin)); }
}

TfrmClassAdminPlugIn::TfrmClassAdminPlugIn(QWidget *parent)
    : TZVGetPatientFrame(parent), cmbSchoolYear(Choice("cmbSchoolYear", ui::Wide::LongChoice)), cmbSchool(Choice("cmbSchool", ui::Wide::Name)),
      cmbClass(Choice("cmbClass", ui::Wide::LongChoice)), rdoKon(new GenderChoice), TreeList(new TZVTreeList), preview_(new TfrmPreViewRich),
      ZVPreViewSlide1(new TZVPreViewSlide(ScrollPreview(preview_)))
{
    using namespace ui;
    setWindowTitle(tr("P&upils"));
    helpContext = 121009;
    TreeList->setObjectName("TreeList");
    TreeList->AddColumn(tr("Patient ID"), 140).SetMinWidth(120);
    TreeList->AddColumn({}, 25).SetImages(&ImageModule2().Common_Images16);
    TreeList->AddColumn(tr("Name"), 200).SetAutoWidth(true);
    TreeList->SubTreeList->SetIncSearch(0);
    ZVPreViewSlide1->SetAutoHeight(40, 80);
    auto *const list = new QWidget;
    list->setLayout(areas(TreeList, ZVPreViewSlide1));
    list->setSizePolicy(QSizePolicy::Expanding, QSizePolicy::Expanding);
    auto *const caption = new QLabel(tr("&List of pupils"));
    caption->setBuddy(TreeList->SubTreeList);
    setLayout(column(row(group(tr("Pupil"), line(tr("School &year:"), cmbSchoolYear), line(tr("&School:"), cmbSchool), line(tr("&Class:"), cmbClass)), rdoKon).layout,
                     caption, list));

    on(cmbSchoolYear, &QComboBox::activated, this, [this] {
        remembered_.year = Chosen(cmbSchoolYear);
        cmbSchool->setCurrentIndex(-1);
        LoadClasses();
    });
    on(cmbSchool, &QComboBox::activated, this, [this] {
        remembered_.school = Chosen(cmbSchool);
        LoadClasses();
    });
    on(cmbClass, &QComboBox::activated, this, [this] { FillTree(); });
    on(rdoKon, &GenderChoice::Click, this, [this] { FillTree(); });

    const TZVCustomcxTreeList *const tree = TreeList->SubTreeList;
    on(tree, &TZVCustomcxTreeList::Expanding, this, [this](TZVTreeListRow *row) {
        if (!row->GetChildCount())
            LoadPupils(SchoolClassID(row->GetTag()), row);
    });
    on(tree, &TZVCustomcxTreeList::FocusedNodeChanged, this, [this] {
        SetPatientIDs({FocusedPupil()});
        preview_->ClearPreview();
        preview_->Head->SetImage({});
        TimerNodeChange.start(300);
    });
    on(tree, &TZVCustomcxTreeList::RowDblClick, this, [this] {
        if (!FocusedPupil())
            return;
        SetConfirmed(true);
        SetConfirmed(false);        // the dialog may have stayed, for a casebook to be chosen
    });
    TimerNodeChange.setSingleShot(true);
    on(&TimerNodeChange, &QTimer::timeout, this, [this] { UpdatePreview(); });
    on(ZVPreViewSlide1, &TZVPreViewSlide::ChangeState, this, [this] { UpdatePreview(); });
}

TfrmClassAdminPlugIn::~TfrmClassAdminPlugIn()
{
    disconnect(TreeList->SubTreeList, nullptr, this, nullptr);
    guarded(nullptr, [this] { TfrmClassAdminPlugIn::Deactivate(); });
}

void TfrmClassAdminPlugIn::Activate()
{
    const bool isFirst = !IsActivated();
    TZVGetPatientFrame::Activate();
    if (isFirst)
        Restore();
    EnterPage();
}

void TfrmClassAdminPlugIn::Restore()
{
    const TZVCustomSettings settings = Settings();
    remembered_ = {settings.ReadInteger("DefaultSchoolYear", 0), settings.ReadInteger("DefaultSchool", 0), settings.ReadInteger("DefaultClass", 0)};
    ZVPreViewSlide1->PreViewButton->SetMiniMized(settings.ReadBool("PreViewSlide", true));
    FillChoice(cmbSchoolYear, Ask(&IClassAdmin::GetSchoolYears), "SchoolYearID");
    FillSchools(cmbSchool, SchoolsOfSession());
    Choose(cmbSchoolYear, remembered_.year);
    if (HasChoice(cmbSchoolYear))
        Choose(cmbSchool, remembered_.school);
    LoadClasses();
    Choose(cmbClass, remembered_.schoolClass);
    FillTree();
}

void TfrmClassAdminPlugIn::Deactivate()
{
    if (!IsActivated() || !FrameData())
        return;
    const TZVCustomSettings settings = Settings();
    settings.WriteInteger("DefaultSchoolYear", remembered_.year);
    settings.WriteInteger("DefaultSchool", remembered_.school);
    settings.WriteInteger("DefaultClass", remembered_.schoolClass);
    settings.WriteString("PreViewSlide", ZVPreViewSlide1->PreViewButton->GetMiniMized() ? "-1" : "0");
}

void TfrmClassAdminPlugIn::ShowPreview()
{
    ZVPreViewSlide1->PreViewButton->SetMiniMized(!ZVPreViewSlide1->PreViewButton->GetMiniMized());
}

void TfrmClassAdminPlugIn::LoadClasses()
{
    TreeList->Clear();
    FillClasses(cmbClass, Chosen<SchoolYearID>(cmbSchoolYear), Chosen<AddressID>(cmbSchool), tr("Show all"));
}

void TfrmClassAdminPlugIn::FillTree()
{
    const UpdateLock lock(TreeList);
    TreeList->Clear();
    if (!HasChoice(cmbClass))
        return;
    remembered_ = {Chosen(cmbSchoolYear), Chosen(cmbSchool), Chosen(cmbClass)};
    if (remembered_.schoolClass)
        return LoadPupils(SchoolClassID(remembered_.schoolClass), nullptr);
    for (int index = 1; index < cmbClass->count(); ++index) {
        TZVTreeListRow *const row = TreeList->AddRow(0, false, cmbClass->itemText(index));
        row->SetRowKind(rkGroup);
        row->SetTag(cmbClass->itemData(index).toInt());
        row->SetHasChildren(true);
    }
}

void TfrmClassAdminPlugIn::LoadPupils(SchoolClassID schoolClass, TZVTreeListRow *below)
{
    for (Recordset pupil = Ask(&IClassAdmin::GetClassPupils, schoolClass, Today(), false); !pupil.Eof(); pupil.Next()) {
        if (!rdoKon->Shows(pupil.Text("Sex")))
            continue;
        const QString number = FormatCodeNumber(pupil.Text("CodeNumber").trimmed(), pupil.Text("CodeNumberType"), pupil.Date("BirthDate"));
        TZVTreeListRow *const row = below ? below->AddChild(number) : TreeList->AddRow(0, false, number);
        row->SetData(pupil.Int("PatientID"));
        row->GetCell(1)->SetImageIndex(SexImage(pupil.Text("Sex")));
        row->GetCell(2)->SetText(pupil.Text("Name"));
    }
}

PatientID TfrmClassAdminPlugIn::FocusedPupil() const
{
    return PatientID(TreeList->GetFocusedRow() ? TreeList->GetFocusedRow()->GetData() : -1);
}

void TfrmClassAdminPlugIn::UpdatePreview()
{
    if (FocusedPupil() && !ZVPreViewSlide1->PreViewButton->GetMiniMized())
        FillPatientPreview(*preview_, FocusedPupil());
    else
        preview_->ClearPreview();
}

#include "moc_pupilpage.cpp"
