#pragma once
#include "modules/prescriptions/soap.h"

class qvrWebSoap;
class SoapService;

// The Danish drug service.
namespace qvrweb {

constexpr char endpointPath[] = "/wsqvr/qvrweb.asmx";
SoapNamespaces Namespaces();

// That of the sample clinic: it answers from that source, which it goes on reading.
void OfferAt(SoapService &service, qvrWebSoap &source);

}
