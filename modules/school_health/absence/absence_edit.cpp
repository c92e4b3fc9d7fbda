#include "modules/school_health/absence/absence_edit.h"
#include "controls/addresscards.h"
#include "controls/fields/dayfield.h"
#include "controls/fields/monthcalendar.h"
#include "controls/fields/numberfield.h"
#include "controls/uihelpers.h"
#include "frames/patientcards.h"

using namespace school;

namespace {
void FillTerms(QComboBox *choice, const Recordset &terms)
{
    choice->addItem({}, -1);
    AddChoices(choice, terms, "TermID", "TermName");
}

// One that is no longer offered stays with the absences that have it.
void SelectTerm(QComboBox *choice, int term, const QString &name)
{
    if (term > 0 && choice->findData(term) < 0)
        choice->addItem(name, term);
    Choose(choice, term > 0 ? term : -1);
}
}

TfrmPupilAbsenceEdit::TfrmPupilAbsenceEdit(QWidget *parent)
    : EditFrame(parent, {tr("New PupilAbsence"), tr("Edit PupilAbsence"), tr("View absence")}), PatientCard1(new TZVPatientAddressCard),
      btnSearch(ui::button("btnSearch", tr("&Find..."))), cboAttendances(Choice("cboAttendances", ui::Wide::Page)),
      cboOrsak(Choice("cboOrsak", ui::Wide::LongChoice)),
      cboAnmalt(Choice("cboAnmalt", ui::Wide::LongChoice)), cboDatumFom(ui::DayField("cboDatumFom")),
      cboDatumTom(ui::MakeField<TZVDropDownMonthCalendar>("cboDatumTom")), txtHours(ui::MakeField<QLineEdit>("txtHours", {}, ui::Wide::Number)),
      memComment(ui::MakeField<QPlainTextEdit>("memComment"))
{
    using namespace ui;
    helpContext = 122002;
    PatientCard1->setObjectName("PatientCard1");
    InitPatientCard(PatientCard1);
    cboAttendances->setSizePolicy(QSizePolicy::Expanding, QSizePolicy::Fixed);
    SetMask(txtHours, "[0-9]{0,3}");
    SetForm(page(group(tr("Pupil"), row(btnSearch, stretch()).layout, PatientCard1, line(tr("School attendances:"), cboAttendances)),
                 group(tr("Absence"), line(tr("Cause:"), cboOrsak), line(tr("Reported by:"), cboAnmalt), line(tr("From:"), cboDatumFom),
                       line(tr("To:"), cboDatumTom), line(tr("Hours:"), txtHours)),
                 line(tr("Comment:"), memComment)));
    for (QWidget *const field : std::initializer_list<QWidget *>{cboAttendances, cboOrsak, cboAnmalt, cboDatumFom, cboDatumTom, txtHours})
        changes_.Watch(field);
    on(&changes_, &Changes::Changed, this, [this] { DataChanged(); });
    on(memComment, &QPlainTextEdit::textChanged, this, [this] { DataChanged(); });
    on(btnSearch, &QPushButton::clicked, this, [this] { Find(); });
}

void TfrmPupilAbsenceEdit::FillChoices()
{
    FillTerms(cboOrsak, Ask(&IAbsence::GetCauses));
    FillTerms(cboAnmalt, Ask(&IAbsence::GetReporters));
}

void TfrmPupilAbsenceEdit::ShowRows()
{
    const Recordset &absence = rows.first();
    SelectTerm(cboOrsak, absence.Int("Cause"), absence.Text("CauseText"));
    SelectTerm(cboAnmalt, absence.Int("ReportedBy"), absence.Text("ReportedByText"));
    cboDatumFom->SetDate(IsNew() ? Today() : absence.Date("StartDate"));
    cboDatumTom->SetDate(absence.Date("EndDate"));
    txtHours->setText(absence.Text("Hours"));
    ui::SetFieldValue(memComment, absence.Text("Comment"));
    // In a casebook it is that patient's, whomever a command may name.
    if (const PatientID pupil = IsNew() ? GetParty()->GetPatient().patientID : absence.Get<PatientID>("PatientID")) {
        btnSearch->hide();
        LoadPupil(pupil);
        cboOrsak->setFocus();
    }
    if (!IsNew())
        Choose(cboAttendances, absence.Int("SAID"));
}

void TfrmPupilAbsenceEdit::LoadPupil(PatientID pupil)
{
    {
        // Nothing stays of the pupil before, or the absence would become his.
        const Busy busy(this);
        cboAttendances->clear();
        PatientCard1->Clear();
        int current = 0;
        for (Recordset one = Ask(&IClassAdmin::GetAttendancesOfPupil, pupil, {}); !one.Eof(); one.Next()) {
            cboAttendances->addItem(PeriodText(one) + "  (" + one.Text("AddressName") + ' ' + one.Text("Name") + ')', one.Int("SAID"));
            if (Holds(one, Today()))
                current = one.Int("SAID");
        }
        Choose(cboAttendances, current);
        if (cboAttendances->count())
            FillPatientCard(PatientCard1, FrameData()->LoadPatient(pupil));
    }
    UpdateButtons();
    if (!cboAttendances->count() && IsNew())
        Tell(tr("This pupil has no school attendance"));
}

void TfrmPupilAbsenceEdit::Find()
{
    if (const PatientID pupil = ChoosePatient())
        LoadPupil(pupil);
}

void TfrmPupilAbsenceEdit::UpdateButtons()
{
    EditFrame::UpdateButtons();
    Tool("btnSave")->setEnabled(HasChoice(cboAttendances));
    btnSearch->setEnabled(IsNew());
}

bool TfrmPupilAbsenceEdit::MayBeSaved()
{
    const auto refuse = [](QWidget *field, const QString &why) { return ui::Refuse(field, why, mtInformation); };
    const DateTime start = DateOrEmpty(cboDatumFom), end = DateOrEmpty(cboDatumTom);
    if (!end.IsEmpty() && start > end)
        return refuse(cboDatumFom, tr("Start date can not be greater then end date"));
    const Recordset attendance = Ask(&IClassAdmin::GetPupilAttendance, Chosen(cboAttendances));
    if (attendance.IsEmpty() || !Holds(attendance, start))
        return refuse(cboDatumFom, tr("Start date is not within school attendance"));
    if (!end.IsEmpty() && !Holds(attendance, end))
        return refuse(cboDatumTom, tr("End date is not within school attendance"));
    const Recordset same = Ask(&IAbsence::GetAbsencesByStartDate, Chosen(cboAttendances), start);
    return same.IsEmpty() || same.Int("SchoolAbsenceID") == key.Number() || refuse(cboDatumFom, tr("Absence already entered with this start date"));
}

void TfrmPupilAbsenceEdit::WriteRows(Recordsets &copies)
{
    Recordset &absence = copies.first();
    absence.Set("SAID", Chosen(cboAttendances));
    absence.Set("StartDate", DateOrEmpty(cboDatumFom));
    absence.Set("EndDate", DateOrEmpty(cboDatumTom));
    SetFieldAsVariant(absence, "Cause", Chosen(cboOrsak), cboOrsak->currentIndex() < 1);
    SetFieldAsVariant(absence, "ReportedBy", Chosen(cboAnmalt), cboAnmalt->currentIndex() < 1);
    SetFieldAsString(absence, "Hours", txtHours->text(), true);
    absence.Set("Comment", memComment->toPlainText().trimmed());
}

TfrmAbsenceView::TfrmAbsenceView(QWidget *parent) : OfModule(parent, tr("View absence"))
{
    helpContext = 122002;
    SetCanPrint(true);
}

Recordset TfrmAbsenceView::ShowRow(int)
{
    const Recordset absence = TZVAbsenceData::FillPreview(*PreView, key.Number());
    isImported_ = absence.IsNull("SAID");
    return absence;
}

void TfrmAbsenceView::UpdateButtons()
{
    ViewFrame::UpdateButtons();
    if (isImported_)
        Tool("btnEdit")->setEnabled(false);
}

#include "moc_absence_edit.cpp"
