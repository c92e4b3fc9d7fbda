#include "modules/child_health/childcare/childcare_plugin.h"
#include "controls/fields/numberfield.h"
#include "controls/imagelists.h"
#include "controls/lists/fillanew.h"
#include "core/session/framedata.h"

namespace {
constexpr int imageMale = 32, imageFemale = 33, oldestChild = 10;
}

QList<Column<CentreChild>> TfrmChildCarePlugIn::Columns()
{
    using R = CentreChild;
    return {{"CodeNumber", tr("Patient ID"), 140, &R::codeNumber, &R::Number},
            Column<R>("Sex", " ", 25, &R::sex, [](const R &) { return QString(); })
                .Images(&ImageModule2().Common_Images16, [](const R &child) { return child.sex == "M" ? imageMale : child.sex == "F" ? imageFemale : -1; }),
            {"Name", tr("Name"), 160, &R::name},
            Column<R>("UserStr", tr("Responsible"), 75, &R::userStr, &R::Responsible).AutoWidth()};
}

TfrmChildCarePlugIn::TfrmChildCarePlugIn(QWidget *parent)
    : PatientListPage(parent, miChildCare), cmbChildCentre(ui::MakeField<QComboBox>("cmbChildCentre", {}, ui::Wide::LongChoice)),
      cmbResponsible(ui::MakeField<QComboBox>("cmbResponsible", {}, ui::Wide::LongChoice)),
      EditBirthYear(ui::MakeField<QLineEdit>("EditBirthYear", {}, ui::Wide::Number)), children_(TreeList, Columns(), &CentreChild::id)
{
    using namespace ui;
    setWindowTitle(tr("Chil&dren"));
    helpContext = 123007;
    children_.group = &CentreChild::centre;
    SetMask(EditBirthYear, "[0-9]{0,4}");
    EditBirthYear->installEventFilter(this);
    const auto gender = [this](const char *name, const QString &caption, const QString &sex) {
        auto *const choice = MakeField<QRadioButton>(name, caption);
        choice->setProperty("sex", sex);
        choice->setChecked(sex.isEmpty());
        rdoKon.addButton(choice);
        return choice;
    };
    SetForm(group(tr("Pupil"),
                  line(tr("&Child care centre:"), cmbChildCentre),
                  line(tr("&Responsible:"), cmbResponsible),
                  line(tr("Birth&Year:"), EditBirthYear),
                  line(tr("Gender"), gender("rdoAll", tr("&All"), {}), gender("rdoGirls", tr("&Girls"), "F"), gender("rdoBoys", tr("&Boys"), "M"))),
            tr("&List of children"));

    on(cmbChildCentre, &QComboBox::activated, this, [this] {
        FillResponsibles(cmbResponsible, ChosenAddress(cmbChildCentre), {tr("[Show all]")});
        FillList();
    });
    on(cmbResponsible, &QComboBox::activated, this, [this] { FillList(); });
    on(&rdoKon, &QButtonGroup::buttonClicked, this, [this] { FillList(); });
}

TfrmChildCarePlugIn::~TfrmChildCarePlugIn()
{
    EditBirthYear->removeEventFilter(this);
    Leave();
}

void TfrmChildCarePlugIn::Restore(const TZVCustomSettings &settings)
{
    cmbChildCentre->addItem(tr("[Select child care centre]"), -1);
    for (Recordset centre = CentresOfSession(); !centre.Eof(); centre.Next())
        cmbChildCentre->addItem(centre.Text("Name"), centre.Int("AddressID"));
    ChooseNumber(cmbChildCentre, settings.ReadInteger("DefaultCentre", -1));
    FillResponsibles(cmbResponsible, ChosenAddress(cmbChildCentre), {tr("[Show all]")}, settings.ReadInteger("DefaultResponsible", 0));
    if (ChosenAddress(cmbChildCentre))
        EditBirthYear->setText(birthYear_ = settings.ReadString("BirthYear", {}));
    FillList();
}

void TfrmChildCarePlugIn::Store(const TZVCustomSettings &settings) const
{
    settings.WriteInteger("DefaultCentre", ChosenNumber(cmbChildCentre));
    settings.WriteInteger("DefaultResponsible", ChosenNumber(cmbResponsible));
    settings.WriteString("BirthYear", birthYear_);
}

// Enter here is for the year, and does not open the casebook of the child that was selected before.
bool TfrmChildCarePlugIn::eventFilter(QObject *, QEvent *event)
{
    const int key = event->type() == QEvent::KeyPress ? static_cast<QKeyEvent *>(event)->key() : 0;
    const bool isEnter = key == Qt::Key_Return || key == Qt::Key_Enter;
    if (isEnter || (key == Qt::Key_Tab && EditBirthYear->text() != birthYear_))
        guarded(this, [this] { TakeBirthYear(); });
    return isEnter;
}

bool TfrmChildCarePlugIn::CheckBirthYear() const
{
    const int age = Today().ToQDate().year() - EditBirthYear->text().toInt();
    if (EditBirthYear->text().isEmpty() || (age >= 0 && age < oldestChild))
        return true;
    MessageDlgDefault(tr("Only children between 0 and 10 years"), mtInformation, mbOK);
    return false;
}

void TfrmChildCarePlugIn::TakeBirthYear()
{
    birthYear_ = EditBirthYear->text();
    if (CheckBirthYear())
        FillList();
}

void TfrmChildCarePlugIn::FillList()
{
    {
        const Busy busy(this);
        TreeList->Clear();
    }
    TakeFocused();      // nobody
    FindAnew(*TreeList, [this] {
        if (!ChosenAddress(cmbChildCentre))
            return;
        const int year = CheckBirthYear() ? EditBirthYear->text().toInt() : 0;
        const QString sex = rdoKon.checkedButton()->property("sex").toString();
        auto children = FromRows<CentreChild>(ChildrenOfCentre(ChosenAddress(cmbChildCentre), ChosenNumber(cmbResponsible), Today()));
        std::erase_if(children, [&](const CentreChild &child) { return (!sex.isEmpty() && child.sex != sex) || (year && child.birthDate.ToQDate().year() != year); });
        children_.Load(std::move(children));
    });
}

#include "moc_childcare_plugin.cpp"
