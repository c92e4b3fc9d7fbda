#include "shell/patients/patientpreview.h"
#include "controls/imagefile.h"
#include "controls/richtext/richpreview.h"
#include "controls/style.h"
#include "core/base/dates.h"
#include "core/facade/editpatient.h"
#include "core/facade/frameset.h"
#include "core/session/ask.h"
#include "core/session/framedata.h"
#include "framework/customsettings.h"

namespace {
struct PatientPreview {
    Q_DECLARE_TR_FUNCTIONS(PatientPreview)
};

QString Titled(const TZVPerson &person)
{
    return person.title.isEmpty() ? person.name : person.title + ' ' + person.name;
}

QString FamilyDoctorOf(const TZVPatient &patient)
{
    if (!patient.familyDoctor && !patient.familyDoctorUnit)
        return {};
    TZVFrameData &session = *FrameData();
    QString text = session.GetTerm(patient.familyDoctorStatus).termName;
    if (const TZVUnit &unit = session.GetUnit(patient.familyDoctorUnit); unit)
        text += ' ' + unit.name;
    if (const TZVPerson &doctor = session.GetUserByUserID(patient.familyDoctor); doctor)
        text += ", " + Titled(doctor);
    return text.trimmed();
}
}

QStringList OtherRegistrations(PatientID id, bool isDouble)
{
    using P = PatientPreview;
    const QString text = isDouble ? P::tr("The patient is a double-registration of %1") : P::tr("Double registered with %1");
    QStringList texts;
    for (Recordset others = Ask(isDouble ? &IEditPatient::GetDoubleRegistration : &IEditPatient::GetDoubleRegistered, id); !others.Eof(); others.Next()) {
        const TZVPerson other = TZVPerson::FromRow(others);
        texts << text.arg(other.name + "   " + (other.codeNumberType == "B" ? P::tr("Born") : P::tr("Patient ID")) + ' ' + other.GetCodeNumberText());
    }
    return texts;
}

void FillPatientPreview(TfrmPreViewRich &preview, PatientID id)
{
    using P = PatientPreview;
    preview.ClearPreview();         // when this patient cannot be read, the telephone number of the one before must not stand there
    const TZVPatient patient = FrameData()->LoadPatient(id);
    preview.BeginUpdate();
    preview.Head->SetCols(3);
    preview.Head->SetImage(patient.sex.isEmpty() ? QIcon() : Icon(patient.sex == "M" ? "male" : "female"));
    preview.Head->GetColumn(0)->SetCaption(Titled(patient));
    preview.Head->GetColumn(1)->SetCaption(patient.GetCodeNumberText());
    const QStringList others = patient.registrations == id.value ? QStringList() : OtherRegistrations(id, patient.doubleReg);
    int rows = 0;
    // In a low strip only the first lines are in sight: those that must be seen.
    if (patient.deceased)
        preview.SetTextRow(rows++, P::tr("Deceased"), P::tr("Patient deceased ") + DateToDisplayString(false, patient.deceasedDate));
    if (!others.isEmpty())
        preview.SetTextRow(rows++, P::tr("Double registered:"), QString::number(others.size()));
    if (!patient.deceased) {
        QStringList address{patient.address1, patient.zipCode, patient.city, patient.country};
        address.removeAll(QString());
        for (const auto &[label, text] : {std::pair(P::tr("Family doctor"), FamilyDoctorOf(patient)), {P::tr("Adress"), address.join(", ")},
                                          {P::tr("Telephone number"), patient.homePhone}})
            if (!text.isEmpty())
                preview.SetTextRow(rows++, label + ':', text);
    }
    for (const QString &text : others)
        preview.SetTextRow(rows++, {}, text);
    AddPatientPhoto(preview, id, rows);
    preview.EndUpdate();
}

void AddPatientPhoto(TfrmPreViewRich &preview, PatientID id, int rows)
{
    const TZVFrameData &session = *FrameData();
    if (!TZVCustomSettings(session.settings.get(), TUserModFramesetSettings::path).Read<TUserModFramesetSettings>().showPictures)
        return;
    const QImage photo = PictureOf(CoFrameSet::CreateRemote(session.host)->GetPhoto(session.ticket, id).Bytes("Photo"));
    if (photo.isNull())
        return;
    if (!rows)
        preview.AddTextRow({}, {});
    const RichTable table = preview.GetTable();
    const int last = table.Columns() - 1;
    if (rows > 1)
        table.Merge(0, last, rows, 1);
    table.ClearCell(0, last);
    table.Cell(0, last).AddPicture(photo.scaled(72, 96, Qt::IgnoreAspectRatio, Qt::SmoothTransformation));
}
