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
// The service sends a drug once for each of its packages.
QList<qvr::Drug> OnceEach(QList<qvr::Drug> drugs)
{
    QSet<QString> taken;
    drugs.removeIf([&](const qvr::Drug &drug) {
        const bool isThere = taken.contains(drug.QVRDrugId);
        taken << drug.QVRDrugId;
        return isThere;
    });
    return drugs;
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
        return Call<std::optional<qvr::QVRVersion>>("getQVRversion", {}, "QVRVersion", "getQVRversion").value_or(std::nullopt);
    }
    QList<qvr::Drug> getDrugsByTradeName(const QString &name) override { return OnceEach(List<qvr::Drug>("getDrugsByTradeName", "sTradeName", name)); }
    QList<qvr::Drug> getDrugsByAtcCode(const QString &code) override
    {
        return OnceEach(List<qvr::Drug>("getDrugsByATCCode", "sATCCode", code, "getDrugsByAtcCode"));
    }
    std::optional<qvr::Drug> getDrugByDrugId(const QString &id) override
    {
        const auto drugs = Call<QList<qvr::Drug>>("getDrugsByDrugId", {soap::Write("sQVRDrugID", id)}, "getDrugByDrugId", "getDrugsByDrugId");
        if (!drugs)
            return {};
        for (const qvr::Drug &drug : *drugs)
            if (qvr::IsSameID(drug.QVRDrugId, id))
                return drug;
        throw qvr::DrugNotFound(tr("DrugId %1 could not be found!").arg(id));
    }
    QList<qvr::Article> getArticlesByTradeName(const QString &name) override { return List<qvr::Article>("getArticlesByTradeName", "sTradeName", name); }
    QList<qvr::Article> getArticlesByAtcCode(const QString &code) override
    {
        return List<qvr::Article>("getArticlesByATCCode", "sATCCode", code, "getArticlesByAtcCode");
    }
    QList<qvr::Article> getArticlesByQVRDrugID(const QString &id) override { return List<qvr::Article>("getArticlesByQVRDrugID", "sQVRDrugID", id); }
    QList<qvr::DosagePattern> getDosagePattern(const QString &id) override { return List<qvr::DosagePattern>("getDosagePattern", "sQVRDrugID", id); }
    QList<qvr::IndicationPattern> getIndicationPattern(const QString &id) override
    {
        return List<qvr::IndicationPattern>("getIndicationPattern", "sQVRDrugID", id);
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
    service.Offer("getQVRversion", [db] { return db->getQVRVersion(); });
    service.Offer("getDrugsByTradeName", [db](QString name) { return db->getDrugsByTradeName(name); });
    service.Offer("getDrugsByATCCode", [db](QString code) { return db->getDrugsByAtcCode(code); });
    service.Offer("getDrugsByDrugId", [db](QString id) { return db->getDrugsByDrugIdList({id}); });
    service.Offer("getArticlesByTradeName", [db](QString name) { return db->getArticlesByTradeName(name); });
    service.Offer("getArticlesByATCCode", [db](QString code) { return db->getArticlesByAtcCode(code); });
    service.Offer("getArticlesByQVRDrugID", [db](QString id) { return db->getArticlesByQVRDrugID(id); });
    service.Offer("getDosagePattern", [db](QString id) { return db->getDosagePattern(id); });
    service.Offer("getIndicationPattern", [db](QString id) { return db->getIndicationPattern(id); });
}
