#include "modules/school_health/classes/pupilpage.h"
#include "controls/imagelists.h"
#include "controls/lists/fillanew.h"

using namespace school;

TfrmClassAdminPlugIn::TfrmClassAdminPlugIn(QWidget *parent)
    : PatientListPage(parent, miClassAdmin), cmbSchoolYear(Choice("cmbSchoolYear", ui::Wide::LongChoice)), cmbSchool(Choice("cmbSchool", ui::Wide::Name)),
      cmbClass(Choice("cmbClass", ui::Wide::LongChoice)), rdoKon(new GenderChoice)
{
    using namespace ui;
    setWindowTitle(tr("P&upils"));
    helpContext = 121009;
    TreeList->AddColumn(tr("Patient ID"), 140).SetMinWidth(120);
    TreeList->AddColumn({}, 25).SetImages(&ImageModule2().Common_Images16);
    TreeList->AddColumn(tr("Name"), 200).SetAutoWidth(true);
    SetForm(row(group(tr("Pupil"), line(tr("School &year:"), cmbSchoolYear), line(tr("&School:"), cmbSchool), line(tr("&Class:"), cmbClass)), rdoKon).layout,
            tr("&List of pupils"));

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
    on(TreeList->SubTreeList, &TZVCustomcxTreeList::Expanding, this, [this](TZVTreeListRow *row) {
        if (!row->GetChildCount())
            LoadPupils(SchoolClassID(row->GetTag()), row);
    });
}

void TfrmClassAdminPlugIn::Restore(const TZVCustomSettings &settings)
{
    remembered_ = {settings.ReadInteger("DefaultSchoolYear", 0), settings.ReadInteger("DefaultSchool", 0), settings.ReadInteger("DefaultClass", 0)};
    FillChoice(cmbSchoolYear, Ask(&IClassAdmin::GetSchoolYears), "SchoolYearID");
    FillSchools(cmbSchool, SchoolsOfSession());
    Choose(cmbSchoolYear, remembered_.year);
    if (HasChoice(cmbSchoolYear))
        Choose(cmbSchool, remembered_.school);
    LoadClasses();
    Choose(cmbClass, remembered_.schoolClass);
    FillTree();
}

void TfrmClassAdminPlugIn::Store(const TZVCustomSettings &settings) const
{
    settings.WriteInteger("DefaultSchoolYear", remembered_.year);
    settings.WriteInteger("DefaultSchool", remembered_.school);
    settings.WriteInteger("DefaultClass", remembered_.schoolClass);
}

void TfrmClassAdminPlugIn::LoadClasses()
{
    FindAnew(*TreeList, [this] { FillClasses(cmbClass, Chosen<SchoolYearID>(cmbSchoolYear), Chosen<AddressID>(cmbSchool), tr("Show all")); });
}

void TfrmClassAdminPlugIn::FillTree()
{
    const UpdateLock lock(TreeList);
    FindAnew(*TreeList, [this] {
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
    });
}

void TfrmClassAdminPlugIn::LoadPupils(SchoolClassID schoolClass, TZVTreeListRow *below)
{
    for (Recordset pupil = Ask(&IClassAdmin::GetClassPupils, schoolClass, Today(), false); !pupil.Eof(); pupil.Next()) {
        if (!rdoKon->Shows(pupil.Text("Sex")))
            continue;
        const QString number = CodeNumberText(pupil);
        TZVTreeListRow *const row = below ? below->AddChild(number) : TreeList->AddRow(0, false, number);
        row->SetData(pupil.Int("PatientID"));
        row->GetCell(1)->SetImageIndex(SexImage(pupil.Text("Sex")));
        row->GetCell(2)->SetText(pupil.Text("Name"));
    }
}

PatientID TfrmClassAdminPlugIn::Focused() const
{
    return PatientID(TreeList->GetFocusedRow() ? TreeList->GetFocusedRow()->GetData() : -1);
}

#include "moc_pupilpage.cpp"
