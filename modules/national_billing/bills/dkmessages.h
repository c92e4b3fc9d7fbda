#pragma once
#include "modules/national_billing/bills/economydk_facade.h"

// The claims that leave the clinic, as the text of a message whose header the server fills. Both throw for an agreement that is not
// found, and an invoice also when it has not exactly one bill: its format holds no more.
QString BuildCollectiveBillMessage(const DkBillData &data);
QString BuildInvoiceMessage(const DkInvoice &invoice, const DkBillData &data, const QString &requisitionNumber, DateTime requisitionDate);

QString ZonedXMLDateTime(DateTime moment);      // with milliseconds and the workstation's offset, as the payer wants it
