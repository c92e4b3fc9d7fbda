#include "modules/sickleave/swedish/certificate.h"
#include "core/base/codepage.h"
#include "core/base/dates.h"
#include "core/base/error.h"
#include "formats/messages/zrkmessage.h"
#include "formats/xml/sicklist.h"

namespace {
using namespace SickList2007;

const char storedCodePage[] = "WINDOWS-1252";       // each byte of the UTF-8 text is stored as its character there
const char formOf2007[] = "ZRKSickListXSL2007_1";

constexpr std::array sourceNames{"personligkontakt", "telefonkontakt", "journaluppgifter", "annat"};
constexpr std::array measureOf{&TXMLForeskrift::foljaordination, &TXMLForeskrift::polikliniskkontakt, &TXMLForeskrift::undvikabelastning,
                               &TXMLForeskrift::besokaarbetsplats, &TXMLForeskrift::atgardsjukvard, &TXMLForeskrift::atgardannan,
                               &TXMLForeskrift::ovrigt};
constexpr std::array periodOf{&TXMLFormaga::nedsatt25, &TXMLFormaga::nedsatt50, &TXMLFormaga::nedsatt75, &TXMLFormaga::nedsatt100};

QString Lines(QString text)
{
    return text.remove('\r').replace('\n', "\r\n");
}

// An element that nobody writes does not come into being.
void WriteUnlessEmpty(const TXMLNode &root, const QString &path, const QString &text)
{
    if (text.isEmpty())
        return;
    TXMLNode node = root;
    for (const QString &name : path.split('/'))
        node = node.Child(name);
    node.SetNodeText(QString(text).remove('\r'));
}
}

QString BuildCertificateXML(const Certificate &c)
{
    const TXMLSicklist_2007 root = NewSicklist_2007();
    root.OwnerDocument().SetEncoding("UTF-8");
    root.Setxslversion(formOf2007);
    root.Setsml(c.sml);
    root.diagnos().Setnr(c.diagnosisCode);
    root.diagnos().Settext(QString(c.diagnosis).remove('\r'));
    WriteUnlessEmpty(root, "anamnes", c.anamnesis);
    WriteUnlessEmpty(root, "status/text", c.status);
    for (size_t i = 0; i < c.sources.size(); ++i)
        root.status().uppgifterbaseras().Child(sourceNames[i]).SetNodeText(c.sources[i]);
    WriteUnlessEmpty(root, "begransning", c.limitation);
    for (size_t i = 0; i < c.measures.size(); ++i) {
        const TXMLAtgard measure = (root.foreskrift().*measureOf[i])();
        measure.Setchecked(c.measures[i].checked);
        WriteUnlessEmpty(measure, "text", c.measures[i].text);
    }
    root.Setrehab(c.rehab);
    root.Setcompanyhealthcare(c.companyHealthCare);
    root.medbed().Setarbetsstatus(c.workStatus);
    if (c.workStatus == wsWorking)
        WriteUnlessEmpty(root, "medbed/text", c.workTasks);
    for (size_t i = 0; i < c.periods.size(); ++i)
        if (const auto &[from, to] = c.periods[i]; !from.isEmpty() && !to.isEmpty()) {
            const TXMLNedsatt period = (root.medbed().formaga().*periodOf[i])();
            period.Setdatefrom(from);
            period.Setdatetom(to);
        }
    root.Setworkcapacity(QString(c.workCapacity).remove('\r'));
    root.Setprognos(c.prognosis);
    root.Setresor(c.travel);
    root.Setkontakt(c.contact);
    root.Setovrigt(QString(c.other).remove('\r'));
    return FromAnsi(root.OwnerDocument().Bytes(), storedCodePage);
}

TXMLDocument LoadCertificateXML(const QString &stored)
{
    // An older text may name UTF-8 and still hold its letters as they are.
    const bool isOlder = !stored.contains(formOf2007);
    try {
        if (stored.contains("UTF-8"))
            return LoadXMLBytes(ToAnsi(stored, storedCodePage));
    } catch (const Error &) {
        if (!isOlder)
            throw;
    }
    return LoadXMLText(stored);
}

void ReadCertificateXML(const QString &stored, Certificate &c, const CertificateFlags &items)
{
    if (!stored.contains("<sicklist"))
        throw Error(QCoreApplication::translate("SickList", "Sjukintyget är inte giltigt. Avbryter..."));
    const bool isOlder = !stored.contains(formOf2007);
    const TXMLDocument document = LoadCertificateXML(stored);
    const TXMLSicklist_2007 root = isOlder ? SickListOlder::GetSicklist(document) : GetSicklist_2007(document);
    const auto wants = [&](int item) { return items[item - 1]; };
    const auto day = [](const QString &text) { return CertificateDate(CertificateDate(text)); };        // an older one has it as its computer showed it
    if (wants(1))
        c.sml = root.sml() == 1;
    if (wants(2)) {
        c.diagnosisCode = root.diagnos().nr();
        c.diagnosis = Lines(root.diagnos().text());
    }
    if (wants(3))
        c.anamnesis = Lines(root.anamnes());
    if (wants(4)) {
        c.status = Lines(root.status().text());
        for (size_t i = 0; i < c.sources.size(); ++i)
            c.sources[i] = day(root.status().uppgifterbaseras().Child(sourceNames[i]).NodeText());
    }
    if (wants(5))
        c.limitation = Lines(root.begransning());
    for (size_t i = 0; wants(6) && i < c.measures.size(); ++i) {
        const TXMLAtgard measure = (root.foreskrift().*measureOf[i])();
        c.measures[i] = {measure.checked() == 1, measure.text()};
    }
    if (wants(7)) {
        c.rehab = root.HasChild("rehab") ? root.rehab() : 0;
        c.companyHealthCare = root.HasChild("companyhealthcare") && root.companyhealthcare() == 1;
    }
    if (wants(8)) {
        c.workStatus = root.medbed().HasChild("arbetsstatus") ? root.medbed().arbetsstatus() : 0;
        if (c.workStatus == wsWorking)
            c.workTasks = Lines(root.medbed().text());
        for (size_t i = 0; i < c.periods.size(); ++i)
            if (const TXMLNedsatt period = (root.medbed().formaga().*periodOf[i])(); !period.datefrom().isEmpty() && !period.datetom().isEmpty())
                c.periods[i] = {day(period.datefrom()), day(period.datetom())};
    }
    if (wants(9) && !isOlder)
        c.workCapacity = Lines(root.workcapacity());
    if (wants(10) && root.HasChild("prognos"))
        c.prognosis = root.prognos();
    if (wants(11) && root.HasChild("resor"))
        c.travel = root.resor();
    if (wants(12) && root.HasChild("kontakt"))
        c.contact = root.kontakt();
    if (wants(13))
        c.other = Lines(root.ovrigt());
}

DateTime CertificateDate(const QString &text)
{
    DateTime date(QDate::fromString(text, Qt::ISODate));
    if (!text.isEmpty() && date.IsEmpty() && !TryParseDate(text, date))
        throw ConvertError(QCoreApplication::translate("SickList", "'%1' is not a valid date").arg(text));
    return date;
}

QString CertificateDate(DateTime day)
{
    return day.IsEmpty() ? QString() : day.ToQDate().toString(Qt::ISODate);
}

QString CertificateMessage(const Certificate &c, int row, int version)
{
    const ZRKMessage::TXMLZRKMessage message = NewZRKMessage();
    const auto body = message.Body().ZRKSickLeaveSv();
    body.SetOurRef(QString::number(row));
    body.SetOurRefVer(QString::number(version));
    body.DoctorCertificate().SetSuspendedBySml(c.sml);

    const auto estimation = body.MedicalEstimation();
    const auto write = [&](const QString &path, const QString &text) { WriteUnlessEmpty(estimation, path, text); };
    const auto choice = [&](const char *path, int number, const QStringList &words) { write(path, words.value(number - 1)); };
    write("DiagnosisOrSymptom/Description", c.diagnosis);
    write("DiagnosisOrSymptom/DiagnoseCode", c.diagnosisCode);
    write("Anamnesis", c.anamnesis);
    write("Status/ObjectiveExaminationFindings", c.status);
    for (int i = 0; const QString source : {"PersonalContact", "PhoneContact", "JournalInformation", "Other"})
        write("Status/InformationBasedOn/" + source, c.sources[i++]);
    write("LimitationOfCapacity", c.limitation);
    for (int i = 0; const QString name : {"Prescription", "PolyclinicContact", "AvoidWeight", "VisitWorkplace", "MeasureHealthCare", "MeasureOther", "Other"}) {
        const auto &[checked, text] = c.measures[i++];
        write("Regulation/" + name + "/Checked", XMLText(checked));
        write("Regulation/" + name + "/Description", checked ? text : QString());      // view and paper do not show it either
    }
    choice("Rehabilitation", c.rehab, {"Yes", "No", "NotEstimated", "Referral"});
    choice("WishContactWithOHC", c.companyHealthCare, {"Yes"});
    const auto reduction = estimation.EstimatedWorkReduction();
    reduction.UsualWork().SetChecked(c.workStatus == wsWorking);
    reduction.SetUnemployed(c.workStatus == wsUnemployed);
    reduction.SetHomeWithChildren(c.workStatus == wsParentalLeave);
    WriteUnlessEmpty(reduction, "UsualWork/TypeOfWork", c.workStatus == wsWorking ? c.workTasks : QString());
    for (size_t i = 0; i < c.periods.size(); ++i) {
        const QString period = QString("WorkCapacity/Percent%1/").arg(sickLeavePercents[i]);
        WriteUnlessEmpty(reduction, period + "DateFrom", c.periods[i].from);
        WriteUnlessEmpty(reduction, period + "DateTo", c.periods[i].to);
    }
    write("WorkReductionExtend", c.workCapacity);
    choice("Prognosis", c.prognosis, {"Yes", "Partially", "No"});
    choice("OtherTransportMode", c.travel, {"Yes", "No"});
    choice("WishContactWithFK", c.contact, {"Yes", "No"});
    write("OtherInformation", c.other);
    return message.OwnerDocument().XML();
}
