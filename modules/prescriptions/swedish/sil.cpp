#include "modules/prescriptions/swedish/sil.h"

SilException::SilException(int errorCode, const QString &errorMsg)
    : SoapFault(errorMsg, {.children = {{.name = "fault", .type = "tns1:SilException",
                                         .children = {soap::Write("errorCode", errorCode), soap::Write("errorMsg", errorMsg)}}}}),
      errorCode(errorCode), errorMsg(errorMsg)
{
}

SoapNamespaces sil::Namespaces()
{
    return {"urn:xml-soap-sil:SilDB2", "urn:xml-soap-sil"};
}

SilDB2::SilDB2(const QString &address) : SoapClient(address, Namespaces()) {}

void SilDB2::Raise(const SoapFault &fault) const
{
    for (const SoapValue &detail : fault.detail.children)
        if (const SoapValue *const code = detail.Find(u"errorCode"), *const text = detail.Find(u"errorMsg"); code && text)
            throw SilException(code->text.toInt(), text->text);
    throw fault;
}

SilClient GetSilDB2(bool useDescription, const QString &address)
{
    QString endpoint = address.isEmpty() ? QString("http://127.0.0.1:%1/axis/services/SilDB2").arg(defaultSilPort) : address;
    if (useDescription && endpoint.endsWith("?wsdl", Qt::CaseInsensitive))
        endpoint.chop(5);
    return std::make_shared<SilDB2>(endpoint);
}
