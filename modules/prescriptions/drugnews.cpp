#include "modules/prescriptions/drugnews.h"
#include "core/base/msgdialogs.h"
#include "frames/outputs.h"

namespace {
struct Texts {
    Q_DECLARE_TR_FUNCTIONS(MedicationModule)
};
}

bool DrugNews::AddFormer(const QString &drug, const Recordset &sent, bool isHeld)
{
    bool isThere = sent.Bool("MayStillLeave");
    if (isThere && !isHeld)
        mayStillLeave << drug;
    for (const auto &[field, drugs] : {std::pair("Former", &former), {"ToBeCorrected", &toBeCorrected}, {"OnPaper", &onPaper_}, {"ToTelephone", &toTelephone}}) {
        *drugs << sent.Text(field).split('\n', Qt::SkipEmptyParts);
        isThere |= !sent.Text(field).isEmpty();
    }
    return isThere;
}

void DrugNews::AddPresent(const Recordset &sent)
{
    missing_ << sent.Text("Missing");
    given_ << sent.Text("GivenSo");
}

void DrugNews::Show() const
{
    const auto each = [](QStringList texts) {           // several records can bring the same one
        texts.removeAll(QString());
        texts.removeDuplicates();
        return texts;
    };
    QStringList told = WhatPharmaciesHave(each(former), each(toBeCorrected));
    for (const auto &[drugs, text] :
         {std::pair(&mayStillLeave, Texts::tr("The message folder does not answer. The prescription of %1 that waits there is called back as soon as it does, "
                                              "unless it has been sent already: look into the outbox later.")),
          {&calledBack, Texts::tr("The prescription of %1 that waited does not leave any more.")},
          {&toTelephone, Texts::tr("If the prescription of %1 has been telephoned, the pharmacy goes on with it. A call can stop that.")},
          {&onPaper_, Texts::tr("Former prescriptions on paper can still be dispensed: %1.")},
          {&printed, Texts::tr("If the prescription of %1 was printed, the paper can still be dispensed.")},
          {&missing_, Sent::NotPrescribed("%1")}, {&given_, Sent::AlreadyPrescribed("%1")}})
        if (const QString all = each(*drugs).join(", "); !all.isEmpty())
            told << text.arg(all);
    const QStringList lines = each((told + waits).join("\r\n").split("\r\n"));
    if (!lines.isEmpty())
        MessageDlgDefault(lines.join("\r\n"), mtWarning, mbOK);
}

QStringList DrugNews::WhoSends(const Recordset &sentDrug)
{
    QStringList told;
    for (const QString &record : sentDrug.Text("ToSend").split(',', Qt::SkipEmptyParts))
        told << GetSent(DataRowID(record.toInt())).WhoSends();
    told.removeAll(QString());
    return told;
}
