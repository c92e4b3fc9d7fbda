#include "modules/record/radiologynews.h"
#include "core/base/dates.h"
#include "core/facade/document.h"
#include "core/session/ask.h"
#include "modules/record/sending.h"

QStringList KnownSince(const RadiologyOrder::TXMLRadiologyOrder &order, PatientID patient, CaseBookID caseBook)
{
    struct Texts {
        Q_DECLARE_TR_FUNCTIONS(RadiologyNews)
    };
    const auto written = order.PatientInfo();
    const auto latest = [&](DateTime from, int kind) { return Ask(&IDocument::GetLatestPatientValue, patient, caseBook, from, kind); };
    QStringList known;
    const Recordset pregnancy = latest(EmptyDate, IDocument::pvPregnancy);
    const bool isPregnant = written.HasChild("Pregnant") && written.Pregnant();
    if (const QString doubt = DoubtOfPregnancy(pregnancy); isPregnant && !doubt.isEmpty())
        known << doubt;
    if (!isPregnant && !pregnancy.IsEmpty())
        known << Texts::tr("The patient has the attention \"Pregnancy\", but \"Pregnant\" is not ticked");
    // What is read without being there would be added.
    const QDate measured = written.HasChild("Creatinin") && written.Creatinin().HasChild("Date")
        ? QDate::fromString(written.Creatinin().Date().left(10), Qt::ISODate) : QDate();
    if (const Recordset newer = measured.isValid() ? latest(DateTime(measured.addDays(1)), IDocument::pvCreatinine) : Recordset(); newer.IsOpen() && !newer.IsEmpty())
        known << Texts::tr("The order has the creatinine of %1: %2. There is a later answer, of %3: %4")
                     .arg(DateToDisplayString(false, DateTime(measured)), written.Creatinin().Value(), DateToDisplayString(false, newer.Date("ItemDate")),
                          newer.Text("Value").isEmpty() ? Texts::tr("see the laboratory's results")
                                                        : (newer.Text("Value") + ' ' + newer.Text("Unit")).trimmed());
    return known;
}
