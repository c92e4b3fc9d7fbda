#pragma once
#include "modules/prescriptions/medication.h"

// What the pharmacy is told of a patient.
struct PrescPatientInfo {
    bool apoDos = false;
    QString deliveryLocation, information, language;
    AddressID pharmacyID;

    static constexpr auto Fields()
    {
        using R = PrescPatientInfo;
        return std::tuple{Field{"ApoDos", &R::apoDos}, Field{"DeliveryLocation", &R::deliveryLocation}, Field{"Information", &R::information},
                          Field{"Language", &R::language}, Field{"PharmacyID", &R::pharmacyID}};
    }
};
