#include "modules/patients/patients_preview.h"
#include "controls/imagefile.h"
#include "controls/richtext/richview.h"
#include "controls/style.h"
#include "core/base/dates.h"
#include "core/session/codenumber.h"
#include "core/session/party.h"
#include "frames/patientstyles.h"
#include "modules/patients/patientfacade.h"
#include "modules/patients/patients_data.h"
#include "shell/patients/patientpreview.h"

namespace {
// One patient's part of the overview.
class Preview {
    Q_DECLARE_TR_FUNCTIONS(TZVPatientattributes2Data)

public:
    Preview(TRichView &view, TZVPatientattributes2Data &module)
        : page_(view.Writer()), out_(page_), module_(module), person_(module.GetParty()->GetPatient()), data_(LoadPatientData(person_.patientID)) {}

    void Write()
    {
        Warnings();
        Heading(tr("Demographics"));
        // The photo stands beside the text.
        if (const QImage photo = PictureOf(data_.patient.Bytes("Photo")); !photo.isNull()) {
            const RichTable table = Table({110, 0});
            table.Cell(0, 0).AddPicture(photo.scaled(90, 120, Qt::IgnoreAspectRatio, Qt::SmoothTransformation), ppCentered);
            out_ = table.Cell(0, 1);
        }
        Person();
        Domicile();
        Contacts();
        Terms();
        out_ = page_;
        OtherAddresses();
        FamilyDoctor();
        Codes();
        Relatives();
        Employers();
        FormerNumbers();
        if (const QString comment = data_.patient.Text("Comment"); !comment.isEmpty()) {
            Heading(tr("Comments"));
            Line({}, QString(comment).replace("\r\n", " "));
        }
    }

private:
    void Heading(const QString &text) { out_.AddText(text, ptHeading, ppHeading); }
    void Subheading(const QString &text) { out_.AddText(text, ptHeading, ppSubheading); }
    // Nothing for an empty value.
    static void Line(RichWriter out, const QString &label, const QString &value, int para = ppLine)
    {
        if (!value.trimmed().isEmpty())
            out.AddText(label + value, ptText, para);
    }
    void Line(const QString &label, const QString &value, int para = ppLine) { Line(out_, label, value, para); }
    static void Mail(RichWriter out, const QString &label, const QString &address, int para = ppLine)
    {
        if (address.isEmpty())
            return;
        out.AddText(label, ptText, para);
        out.AddText(address, ptMailLink, -1, mailTag, address);
    }
    RichTable Table(std::initializer_list<int> widths)          // 0: what is left
    {
        const RichTable table = page_.AddTable(1, int(widths.size()));
        table.SetWidths(QTextLength::FixedLength, widths);
        return table;
    }
    static QString WithCode(const QString &place, const QString &code) { return code.isEmpty() ? place : place + ' ' + tr("Code:") + code; }

    void Warnings()
    {
        if (person_.deceased)
            out_.AddText(tr("The patient is deceased since %1").arg(person_.deceasedDate.IsEmpty()
                                                                    ? tr("Unknown deceased date ")
                                                                    : DateToDisplayString(false, person_.deceasedDate)),
                         ptHeading, ppWarning);
        for (const QString &text : OtherRegistrations(person_.patientID, data_.patient.Bool("DoubleReg")))
            out_.AddText(text, ptHeading, ppWarning);
    }

    // The given names in use are underlined.
    void Name()
    {
        const QString title = data_.patient.Text("Title").trimmed(), name = data_.patient.Text("Name").trimmed(), mark = data_.patient.Text("NMark").trimmed();
        const int first = mark.left(1).toInt(), count = mark.mid(1, 1).toInt();
        qsizetype from = -1, to = -1;
        static const QRegularExpression word("[^ ,.]+");
        int number = 0;
        for (auto words = word.globalMatch(name, name.indexOf(',') + 1); first && name.contains(',') && words.hasNext();) {
            const auto found = words.next();
            if (++number < first || (count && number >= first + count))
                continue;
            from = from < 0 ? found.capturedStart() : from;
            to = found.capturedEnd();
        }
        out_.AddText(title.isEmpty() ? QString() : title + ' ', ptText, ppLine);
        if (from < 0)
            return out_.AddText(name, ptText, -1);
        out_.AddText(name.left(from), ptText, -1);
        out_.AddText(name.mid(from, to - from), ptUnderlined, -1);
        out_.AddText(name.mid(to), ptText, -1);
    }

    void Person()
    {
        Name();
        out_.AddText("  ", ptText, -1);
        if (const QString sex = data_.patient.Text("Sex"); sex == "M" || sex == "F")
            out_.AddPicture(Icon(sex == "M" ? "male" : "female").pixmap(16).toImage(), -1);
        if (data_.patient.Text("CodeNumberType") == "C")
            out_.AddText("    " + FormatCodeNumber(data_.patient.Text("CodeNumber"), "C", EmptyDate), ptText, -1);
    }

    void Domicile()
    {
        Recordset addresses = data_.addresses;
        if (!addresses.Locate("Active", true))
            out_.AddText(tr("There is no active adress for this patient!"), ptHighlight, ppLine);
        if (!addresses.Locate("Domiciled", true))
            return;
        out_.AddText(tr("Domiciled Address:"), ptText, ppLine);
        Address(addresses, ppLine);
    }

    void Address(const Recordset &address, int para)
    {
        const auto text = [&](const char *field) { return address.Text(field).trimmed(); };
        Line(tr("C/O : "), text("CareOf"), para);
        Line({}, text("Address1"), para);
        Line({}, text("Address2"), para);
        Line({}, WithCode(text("ZipCode") + ' ' + text("City"), text("CityCode")), para);
        Line({}, WithCode(text("District"), text("DistrictCode")), para);
        Line({}, WithCode(text("State"), text("StateCode")), para);
        Line({}, text("Country"), para);
    }

    void Contacts()
    {
        Line(tr("Phone: "), data_.patient.Text("PhoneNumber"));
        Line(tr("Mobile phone: "), data_.patient.Text("MobilePhone"));
        Mail(out_, tr("eMail: "), data_.patient.Text("Email"));
        Line(tr("Work phone: "), data_.patient.Text("WorkPhone"));
    }

    void Terms()
    {
        for (const auto &[label, field] : {std::pair(tr("Marital status"), "MartialStatusID"), {tr("Nationality"), "NationalityID"},
                                           {tr("Language"), "LanguageID"}})
            Line(label + ": ", FrameData()->GetTerm(data_.patient.Get<TermID>(field)).termName);
        if (data_.patient.Bool("InterpreterNeeded"))
            Line({}, tr("Needs interpreter"));
    }

    void OtherAddresses()
    {
        Recordset addresses = data_.addresses;
        addresses.SetSort("AddressType");
        bool any = false;
        for (addresses.First(); !addresses.Eof(); addresses.Next()) {
            if (addresses.Bool("Domiciled") || addresses.IsNull("AddressType"))
                continue;
            if (!std::exchange(any, true))
                Subheading(tr("More adresses"));
            const bool active = addresses.Bool("Active");
            out_.AddText(TZVPatientattributes2Data::GetAddressTypeName(addresses.Int("AddressType")) + ":  "
                         + (active ? tr("Active") : QString()), active ? ptHighlight : ptText, ppLine);
            Address(addresses, ppAddress);
            Line(tr("Phone: "), addresses.Text("PhoneNumber"), ppAddress);
        }
    }

    void FamilyDoctor()
    {
        const Recordset &doctor = data_.familyDoctor;
        if (doctor.IsEmpty())
            return;
        Subheading(tr("Family doctor"));
        Line(tr("State per: "), doctor.Text("ChangeDate"));
        Line(tr("At unit: "), doctor.Text("UnitName"));
        Line(tr("Doctor: "), (doctor.Text("DocTitle") + ' ' + doctor.Text("DocName")).trimmed());
        Line(tr("Status: "), doctor.Text("Status"));
    }

    void Codes()
    {
        Recordset codes = data_.codes;
        if (!codes.IsEmpty())
            Heading(tr("Codes"));
        for (codes.First(); !codes.Eof(); codes.Next())
            Line(codes.Text("TermName") + " : ", codes.Text("Code"));
    }

    void Relatives()
    {
        Recordset relatives = data_.relatives;
        if (!relatives.IsEmpty())
            Heading(tr("Relatives"));
        for (relatives.First(); !relatives.Eof(); relatives.Next()) {
            const auto text = [&](const char *field) { return relatives.Text(field).trimmed(); };
            out_.AddText(FrameData()->GetTerm(relatives.Get<TermID>("RelativeTypeID")).termName + "  ", ptHeading, ppSubheading);
            const QString name = text("Name") + (relatives.Bool("Deceased") ? "   [" + tr("Deceased") + ']' : QString());
            if (const PatientID patient = module_.FindPatientIDByCodeNumber(text("CodeNumber")))
                out_.AddText(name, ptPatientLink, -1, patient.value, module_.DoubtAbout(relatives, patient));
            else
                out_.AddText(name, ptHeading, -1);
            if (relatives.Bool("Custodian"))
                out_.AddText("   " + tr("In custody of"), ptHeading, -1);
            Line(tr("Relative ID: "), text("CodeNumber"));
            Line(tr("Birth date: "), text("BirthDate"));
            Line(tr("Profession: "), text("Profession"));
            const RichTable table = Table({260, 0});
            const RichWriter contacts = table.Cell(0, 0);
            Line(contacts, tr("Phone: "), text("PhoneNumber"));
            Line(contacts, tr("Mobile phone: "), text("MobilePhone"));
            Mail(contacts, tr("eMail: "), text("Email"));
            Line(contacts, tr("Work phone: "), text("WorkPhone"));
            AddressLines(table.Cell(0, 1), relatives);
        }
    }

    static void AddressLines(RichWriter out, const Recordset &row)
    {
        const QString careOf = row.HasField(u"CareOf") ? row.Text("CareOf") : QString();
        QStringList lines{careOf.isEmpty() ? careOf : tr("Co :") + careOf, row.Text("Address1"), row.Text("Address2"),
                          (row.Text("ZipCode") + ' ' + row.Text("City")).trimmed(),
                          row.Text("State"), row.Text("Country")};
        lines.removeAll(QString());
        if (lines.isEmpty())
            return;
        out.AddText(tr("Address: "), ptText, ppLine);
        for (const QString &line : lines)
            out.AddText(line, ptText, ppLine);
    }

    void Employers()
    {
        Recordset employers = data_.employers;
        if (!employers.IsEmpty())
            Heading(tr("Employer: "));
        for (employers.First(); !employers.Eof(); employers.Next()) {
            out_.AddText(employers.Text("Name") + (employers.Bool("MainEmployer") ? "    (" + tr("main employer") + ')' : QString()), ptHeading, ppSubheading);
            const RichTable table = Table({260, 0});
            const RichWriter contacts = table.Cell(0, 0), work = table.Cell(0, 1);
            AddressLines(contacts, employers);
            Line(contacts, tr("Direct phone: "), employers.Text("WorkPhone"));
            Line(contacts, tr("Fax: "), employers.Text("FaxNumber"));
            Mail(contacts, tr("eMail: "), employers.Text("Email"));
            Line(work, tr("Profession: "), employers.Text("Profession"));
            Line(work, tr("Employed from: "), employers.Text("HiredFrom"));
            Line(work, tr("Employed to: "), employers.Text("HiredTo"));
            Line(work, tr("Employment No: "), employers.Text("HiredNr"));
        }
    }

    void FormerNumbers()
    {
        Recordset numbers = data_.codeNumbers;
        bool any = false;
        for (numbers.First(); !numbers.Eof(); numbers.Next()) {
            if (numbers.Text("CodeNumber") == data_.patient.Text("CodeNumber"))
                continue;
            if (!std::exchange(any, true))
                Heading(tr("The patients former Patient ID"));
            Line({}, numbers.Text("CodeNumber") + "    " + DateToDisplayString(false, numbers.Date("Created")));
        }
    }

    RichWriter page_;
    RichWriter out_;
    TZVPatientattributes2Data &module_;
    const TZVPatient &person_;
    const PatientData data_;
};
}

void WritePatientPreview(TRichView &view, TZVPatientattributes2Data &module)
{
    Preview(view, module).Write();
}
