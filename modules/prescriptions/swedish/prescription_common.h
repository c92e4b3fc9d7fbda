#pragma once
#include "core/base/namevalue.h"
#include "modules/prescriptions/common.h"
#include "modules/prescriptions/medication.h"
#include "modules/prescriptions/swedish/sil.h"

// What the Swedish prescriptions and the aids share.

// The first address that answers with a version that will do; none when there is no such.
SilClient ConnectSil(bool showErrors);
void ForgetSilUrls();                           // for a test whose service stands elsewhere
void ShowSilInfo(const SilDB2 &sil);
QString GetAssortmentCodeByArticleNo(const SilClient &sil, const QString &articleNo);       // empty without client or article
QString PackSizeText(const sil::DrugArticle &article);      // "2x30 "; the caller adds the unit

void FillOutputTypeCombo(QComboBox *combo, int mode);       // 2: without "e-Prescription"

const TNameValue &LanguageCodes();              // Swedish names in their order, with the codes as values
bool IsLabelLanguage(const QString &name);

// "edFee". It lets in more than is allowed, so that 1200 is refused and not taken for 120.
constexpr int maxFee = 999;
QSpinBox *MakeFeeField();
