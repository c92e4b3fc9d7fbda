#pragma once
#include "modules/prescriptions/soapservice.h"
#include "modules/prescriptions/swedish/sil.h"

// The invented drugs and articles of the sample clinic. None of it is advice on a real drug.
struct SilSample {
    SilSample();
    void OfferAt(SoapService &service) const;           // the service goes on reading this object

    struct Interaction {
        sil::DrugInteraction head;
        QString effect, advice;
    };
    sil::ApiVersion version{0, 2, 7};
    QList<sil::Drug> drugs;
    QList<sil::DistributedDrug> products;
    QList<sil::DrugArticle> packages;
    QHash<QString, QStringList> atcCodes;               // by drug id
    QList<sil::Atc> atcs;
    QList<sil::DrugForm> forms;
    QList<Interaction> interactions;
    QList<sil::NoneDrugArticle> articles;
    QList<sil::NoneDrugArticleComplement> complements;
};
