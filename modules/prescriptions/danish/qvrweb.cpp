#include "modules/prescriptions/danish/qvrweb.h"
#include "core/base/files.h"
#include "core/base/msgdialogs.h"
#include "core/session/framedata.h"
#include "modules/prescriptions/common.h"
#include "modules/prescriptions/danish/drugdb.h"
#include "modules/prescriptions/soapservice.h"

SoapNamespaces qvrweb::Namespaces()
{
    const QString space = qEnvironmentVariable("ZRK_QVR_NAMESPACE_HOST", "qvr.invalid").prepend("http://") + "/ws/qvrWeb/";
    return {space, space + "encodedTypes", true};
}

namespace {
// What has one name on both sides.
template<class To, class From> To SameOfDrug(const From &from)
{
    To to;
    const auto alike = [](auto &drug) {
        return std::tie(drug.TradeName, drug.CompanyName, drug.StrengthNumeric, drug.StrengthUnit, drug.StrengthText, drug.FormTextShort, drug.FormText,
                        drug.Narcotic, drug.WarningTraffic, drug.WarningLactation, drug.WarningPregnancy, drug.Interaction, drug.PrescNotNeeded,
                        drug.DosDispensable, drug.EuroMedic, drug.BenefitClause);
    };
    alike(to) = alike(from);
    return to;
}

template<class To, class From> QList<To> SameArticles(const QList<From> &articles)
{
    QList<To> all;
    for (const From &a : articles) {
        QString drugID;
        if constexpr (requires { a.QVRDrugId; })
            drugID = a.QVRDrugId;
        else
            drugID = a.QVRDrugID;
        all << To{drugID, a.ArticleNo, a.PackageSizeNumeric, a.PackageSizeUnit, a.PackageSizeText, a.PackageText, a.PriceGroup, a.PriceTotal,
                  a.PriceUnit, a.PriceDDD, a.PriceCheapest};
    }
    return all;
}

// The service sends a drug once for each of its packages.
QList<qvr::Drug> Received(const QList<qvrweb::Drug> &sent)
{
    QList<qvr::Drug> drugs;
    QSet<QString> taken;
    for (const qvrweb::Drug &drug : sent) {
        if (taken.contains(drug.QVRDrugID))
            continue;
        taken << drug.QVRDrugID;
        drugs << SameOfDrug<qvr::Drug>(drug);
        drugs.last().QVRDrugId = drug.QVRDrugID;
        drugs.last().AtcCode = drug.ATCCode;
    }
    return drugs;
}

QList<qvrweb::Drug> Sent(const QList<qvr::Drug> &drugs)
{
    QList<qvrweb::Drug> sent;
    for (const qvr::Drug &drug : drugs) {
        sent << SameOfDrug<qvrweb::Drug>(drug);
        sent.last().QVRDrugID = drug.QVRDrugId;
        sent.last().ATCCode = drug.AtcCode;
    }
    return sent;
}

class QVRObj : public qvrWebSoap {
    Q_DECLARE_TR_FUNCTIONS(QVRObj)

public:
    explicit QVRObj(const QString &url) : client_(url.isEmpty() ? QString("http://localhost:2000") + qvrweb::endpointPath : url, qvrweb::Namespaces()) {}

    // An empty file of this name switches the log on.
    ~QVRObj() override
    {
        if (QFile log(FindFile(QCoreApplication::applicationDirPath() + '/', "QVR_FunctionTimes.txt")); log.exists() && log.open(QFile::WriteOnly))
            log.write((times_.join("\r\n") + "\r\n").toUtf8());
    }

    std::optional<qvr::QVRVersion> getQVRVersion() override
    {
        const auto sent = Call<std::optional<qvrweb::QVRversion>>("getQVRversion", {}, "QVRVersion", "getQVRversion").value_or(std::nullopt);
        if (!sent)
            return {};
        return qvr::QVRVersion{sent->VersionID, sent->VersionQVR, sent->VersionLMS, sent->VersionEuro, sent->VersionHK};
    }
    QList<qvr::Drug> getDrugsByTradeName(const QString &name) override { return Received(List<qvrweb::Drug>("getDrugsByTradeName", "sTradeName", name)); }
    QList<qvr::Drug> getDrugsByAtcCode(const QString &code) override
    {
        return Received(List<qvrweb::Drug>("getDrugsByATCCode", "sATCCode", code, "getDrugsByAtcCode"));
    }
    std::optional<qvr::Drug> getDrugByDrugId(const QString &id) override
    {
        const auto sent = Call<QList<qvrweb::Drug>>("getDrugsByDrugId", {soap::Write("sQVRDrugID", id)}, "getDrugByDrugId", "getDrugsByDrugId");
        if (!sent)
            return {};
        for (const qvr::Drug &drug : Received(*sent))
            if (qvr::IsSameID(drug.QVRDrugId, id))
                return drug;
        throw qvr::DrugNotFound(tr("DrugId %1 could not be found!").arg(id));
    }
    QList<qvr::Article> getArticlesByTradeName(const QString &name) override
    {
        return SameArticles<qvr::Article>(List<qvrweb::Article>("getArticlesByTradeName", "sTradeName", name));
    }
    QList<qvr::Article> getArticlesByAtcCode(const QString &code) override
    {
        return SameArticles<qvr::Article>(List<qvrweb::Article>("getArticlesByATCCode", "sATCCode", code, "getArticlesByAtcCode"));
    }
    QList<qvr::Article> getArticlesByQVRDrugID(const QString &id) override
    {
        return SameArticles<qvr::Article>(List<qvrweb::Article>("getArticlesByQVRDrugID", "sQVRDrugID", id));
    }
    QList<qvr::DosagePattern> getDosagePattern(const QString &id) override
    {
        QList<qvr::DosagePattern> patterns;
        for (const qvrweb::DosagePattern &sent : List<qvrweb::DosagePattern>("getDosagePattern", "sQVRDrugID", id))
            patterns << qvr::DosagePattern{sent.DosageID, sent.DosageText, {}, sent.SortOrder};
        return patterns;
    }
    QList<qvr::IndicationPattern> getIndicationPattern(const QString &id) override
    {
        QList<qvr::IndicationPattern> patterns;
        for (const qvrweb::IndicationPattern &sent : List<qvrweb::IndicationPattern>("getIndicationPattern", "sQVRDrugID", id))
            patterns << qvr::IndicationPattern{sent.IndicationID, sent.IndicationText, sent.SortOrder};
        return patterns;
    }
    QList<qvr::Drug> getDrugsByDrugIdList(const QStringList &ids) override
    {
        QList<qvr::Drug> drugs;
        for (const QString &id : ids)
            if (const auto drug = getDrugByDrugId(id))
                drugs << *drug;
        return drugs;
    }

private:
    // Nothing when it has failed, and the user has been told.
    template<class T> std::optional<T> Call(const QString &operation, std::vector<SoapValue> parameters, const QString &timedAs, const QString &toldAs)
    {
        try {
            const WaitCursor wait;
            QElapsedTimer timer;
            timer.start();
            const auto end = qScopeGuard([&] { times_ << timedAs + '\t' + DecimalText(timer.elapsed() / 1000.0); });
            T result;
            soap::Read(client_.Call(operation, std::move(parameters)), result);
            return std::optional<T>(std::in_place, result);
        } catch (const Error &error) {
            MessageDlgDefault(tr("Exception on call to QVR webservice") + "!\r\n\r\n" + tr("QVR-method") + ":  " + toldAs + "\r\n\r\n"
                                  + tr("Error") + ":  " + error.Text(), mtError, mbOK);
            return {};
        }
    }
    template<class T> QList<T> List(const char *operation, const char *parameter, const QString &value, const char *ownName = nullptr)
    {
        const QString name = ownName ? ownName : operation;
        return Call<QList<T>>(operation, {soap::Write(parameter, value)}, name, name).value_or(QList<T>());
    }

    const SoapClient client_;
    QStringList times_{"FunctionName\tTime (s)", "GetqvrWebSoap\t0"};       // making the client asks nobody
};
}

DrugDatabase MakeQVRObj(const QString &url)
{
    return std::make_shared<QVRObj>(url);
}

void qvrweb::OfferAt(SoapService &service, qvrWebSoap &source)
{
    qvrWebSoap *const db = &source;
    service.Offer("getQVRversion", [db] {
        const qvr::QVRVersion v = db->getQVRVersion().value_or(qvr::QVRVersion());
        return QVRversion{v.VersionId, v.VersionQVR, v.VersionLMS, v.VersionEuro, v.VersionHK};
    });
    service.Offer("getDrugsByTradeName", [db](QString name) { return Sent(db->getDrugsByTradeName(name)); });
    service.Offer("getDrugsByATCCode", [db](QString code) { return Sent(db->getDrugsByAtcCode(code)); });
    service.Offer("getDrugsByDrugId", [db](QString id) { return Sent(db->getDrugsByDrugIdList({id})); });
    service.Offer("getArticlesByTradeName", [db](QString name) { return SameArticles<Article>(db->getArticlesByTradeName(name)); });
    service.Offer("getArticlesByATCCode", [db](QString code) { return SameArticles<Article>(db->getArticlesByAtcCode(code)); });
    service.Offer("getArticlesByQVRDrugID", [db](QString id) { return SameArticles<Article>(db->getArticlesByQVRDrugID(id)); });
    service.Offer("getDosagePattern", [db](QString id) {
        QList<DosagePattern> sent;
        for (const qvr::DosagePattern &pattern : db->getDosagePattern(id))
            sent << DosagePattern{id, pattern.DosageId, pattern.DosageText, pattern.DosageTextShort, int(sent.size())};
        return sent;
    });
    service.Offer("getIndicationPattern", [db](QString id) {
        QList<IndicationPattern> sent;
        for (const qvr::IndicationPattern &pattern : db->getIndicationPattern(id))
            sent << IndicationPattern{id, pattern.IndicationId, pattern.IndicationText, int(sent.size())};
        return sent;
    });
}
