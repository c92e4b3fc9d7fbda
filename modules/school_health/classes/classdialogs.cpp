#include "modules/school_health/classes/classdialogs.h"
#include "controls/fields/monthcalendar.h"
#include "core/facade/errors.h"

using namespace school;

TfrmSchoolClass::TfrmSchoolClass(QWidget *owner, SchoolYearID year, AddressID school, SchoolClassID schoolClass)
    : TZVStoredPosForm(owner, "frmSchoolClass"), year_(year), school_(school), class_(schoolClass),
      txtName(ui::MakeField<QLineEdit>("txtName", {}, ui::Wide::Name)),
      memDescription(ui::MakeField<QPlainTextEdit>("memDescription"))
{
    using namespace ui;
    setWindowTitle(tr("New class"));
    helpContext = HelpContext(121006);
    SetFieldSize(txtName, 50);
    row_ = Ask(&IClassAdmin::GetClass, schoolClass);
    SetFieldValue(txtName, row_.Text("Name"));
    SetFieldValue(memDescription, row_.Text("Description"));
    setLayout(column(line(tr("Class name:"), txtName), line(tr("Description:"), memDescription), ButtonRow({.onOK = [this] { return Save(); }})));
}

bool TfrmSchoolClass::Save()
{
    txtName->setText(txtName->text().trimmed());
    if (txtName->text().isEmpty())
        return ui::Refuse(txtName, tr("Please enter class name."), mtInformation);
    const QString exists = tr("Class already exists this schoolyear and school.");
    if (Recordset others = Ask(&IClassAdmin::GetSchoolClasses, year_, school_, false);
        others.Locate("Name", txtName->text(), true) && others.Get<SchoolClassID>("ClassID") != class_)
        return ui::Refuse(txtName, exists, mtInformation);

    row_.Edit();
    row_.Set("Name", txtName->text());
    row_.Set("Description", memDescription->toPlainText());
    row_.Set("AddressID", school_);
    row_.Set("SchoolYearID", year_);
    row_.Post();
    try {
        class_ = Ask(&IClassAdmin::SaveClass, row_);
    } catch (const FacadeError &error) {
        if (error.Number() != erClassExists)
            throw;
        return ui::Refuse(txtName, exists, mtInformation);
    }
    return true;
}

TfrmSchoolYear::TfrmSchoolYear(QWidget *owner)
    : TZVStoredPosForm(owner, "frmSchoolYear"), txtName(ui::MakeField<QLineEdit>("txtName", {}, ui::Wide::LongChoice)),
      ddFrom(ui::MakeField<TZVDropDownMonthCalendar>("ddFrom")), ddTo(ui::MakeField<TZVDropDownMonthCalendar>("ddTo")),
      chkInherit(ui::MakeField<QCheckBox>("chkInherit", tr("Inherit class structurer"))), cboSchoolYear(Choice("cboSchoolYear", ui::Wide::LongChoice))
{
    using namespace ui;
    setWindowTitle(tr("New school year"));
    helpContext = HelpContext(121008);
    SetFieldSize(txtName, 50);
    ddFrom->SetDate(Today());
    ddTo->SetDate(Today());
    FillChoice(cboSchoolYear, Ask(&IClassAdmin::GetSchoolYears), "SchoolYearID");
    cboSchoolYear->setEnabled(false);
    on(chkInherit, &QCheckBox::toggled, this, [this](bool on) { cboSchoolYear->setEnabled(on); });
    setLayout(column(form(line(tr("Name:"), txtName), line(tr("From date:"), ddFrom), line(tr("To date:"), ddTo), chkInherit, cboSchoolYear),
                     ButtonRow({.onOK = [this] { return Validate() && AddSchoolYear(); }})));
}

bool TfrmSchoolYear::Validate()
{
    const auto refuse = [](QWidget *field, const QString &why) { return ui::Refuse(field, why, mtInformation); };
    if (chkInherit->isChecked() && !HasChoice(cboSchoolYear))
        return refuse(cboSchoolYear, tr("Please choose school year to inherit from."));
    txtName->setText(txtName->text().trimmed());
    if (txtName->text().isEmpty())
        return refuse(txtName, tr("Please enter a name for the new school year."));
    if (ddFrom->IsDateEmpty())
        return refuse(ddFrom, tr("Please set start date."));
    if (ddTo->IsDateEmpty())
        return refuse(ddTo, tr("Please set end date."));
    return ddFrom->GetDate() < ddTo->GetDate() || refuse(ddFrom, tr("Please set a start date that is earlier then end date"));
}

bool TfrmSchoolYear::AddSchoolYear()
{
    Recordset year = stored_ ? Ask(&IClassAdmin::GetSchoolYear, stored_) : Ask(&IClassAdmin::NewSchoolYear);
    year.Edit();
    year.Set("Name", txtName->text());
    year.Set("StartDate", ddFrom->GetDate());
    year.Set("EndDate", ddTo->GetDate());
    year.Post();
    try {
        Ask(&IClassAdmin::SaveSchoolYear, year);
    } catch (const FacadeError &error) {
        if (error.Number() != erSchoolYearExists && error.Number() != erSchoolYearsOverlap)
            throw;
        return Tell(QString::fromUtf8(error.what()));
    }
    // By its name, which no other has: the last one may be that of a colleague.
    if (Recordset all = Ask(&IClassAdmin::GetSchoolYears); all.Locate("Name", txtName->text()))
        stored_ = all.Get<SchoolYearID>("SchoolYearID");
    if (chkInherit->isChecked())
        Ask(&IClassAdmin::CopyClassStructure, Chosen<SchoolYearID>(cboSchoolYear), stored_, 0);
    return true;
}

#include "moc_classdialogs.cpp"
