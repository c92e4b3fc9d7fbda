#include "modules/prescriptions/swedish/prescription_common.h"
#include "controls/layout.h"
#include "core/base/msgdialogs.h"
#include "core/facade/prescriptions/prescsv.h"
#include "core/session/ask.h"

namespace {
struct Texts {
    Q_DECLARE_TR_FUNCTIONS(PrescriptionSvCommon)
};
std::optional<QStringList> silUrls;
}

void ForgetSilUrls()
{
    silUrls.reset();
}

SilClient ConnectSil(bool showErrors)
{
    if (!silUrls)
        silUrls = DrugServiceUrls(Ask(&IPrescSV::GetSilSettings));
    if (silUrls->isEmpty()) {
        if (showErrors)
            MessageDlgDefault(Texts::tr("SIL server-settings not found."), mtWarning, mbOK);
        return {};
    }
    bool wrongVersion = false;
    QString failures;
    for (const WaitCursor wait; const QString &url : QStringList(*silUrls)) {
        try {
            const SilClient sil = GetSilDB2(false, url);
            const auto version = sil->getApiVersion();
            if (!version || std::pair(version->major, version->minor) >= std::pair(2, 7))
                return sil;
            wrongVersion = true;
        } catch (const SoapFault &) {           // the next address may answer
        } catch (const SoapTransportError &error) {
            failures += "\r\n" + error.Text();
        }
    }
    if (wrongVersion)
        MessageDlgDefault(Texts::tr("Wrong SIL api-server version (< 2.7)."), mtError, mbOK);
    if (showErrors)
        MessageDlgDefault(Texts::tr("SIL server connection failed.") + failures, mtError, mbOK);
    return {};
}

void ShowSilInfo(const SilDB2 &sil)
{
    const auto data = sil.getDataVersions();
    const auto api = sil.getApiVersion();
    QString text = Texts::tr("SIL Url:") + "\r\n  " + sil.Address() + "\r\n\r\n" + Texts::tr("SIL API version: ") + "\r\n  "
                   + (api ? QString("%1.%2.%3").arg(api->major).arg(api->minor).arg(api->build) : "?") + "\r\n\r\n"
                   + Texts::tr("SIL DATA version: ") + "\r\n";
    for (const sil::DataVersion &version : data)
        text += "  " + version.dataVersionType + ", " + version.version + "\r\n";
    MessageDlgDefault(text, mtInformation, mbOK);
}

QString GetAssortmentCodeByArticleNo(const SilClient &sil, const QString &articleNo)
{
    return sil ? sil->getNoneDrugArticlesByArticleNoList({articleNo}, false).value(0).assortmentCode : QString();
}

QString PackSizeText(const sil::DrugArticle &article)
{
    QString text;
    for (const int multiplier : {article.packSizeMultiplier2, article.packSizeMultiplier1})
        if (multiplier)
            text += QString::number(multiplier) + 'x';
    return article.packSizeNumeric != 0 ? text + DecimalText(article.packSizeNumeric) + ' ' : text;
}

void FillOutputTypeCombo(QComboBox *combo, int mode)
{
    combo->clear();
    combo->addItem(Texts::tr("None"), outNone);
    combo->addItem(Texts::tr("Printer"), outPrinter);
    combo->addItem(Texts::tr("Telephone prescription"), outTelephone);
    if (mode < 2)
        combo->addItem(Texts::tr("e-Prescription"), outElectronic);
}

QSpinBox *MakeFeeField()
{
    auto *const fee = ui::MakeField<QSpinBox>("edFee", {}, ui::Wide::Code);
    fee->setRange(0, 99999);
    return fee;
}
