#pragma once
#include "modules/prescriptions/medication.h"

// The head of a prescription form.
struct PrescForm : DataRow {
    QString deliveryType, prescribersComment, deliveryLocation, tag;
    AddressID addressID;
    int fee = 0;
    bool done = false;

    static constexpr auto Fields()
    {
        using R = PrescForm;
        return std::tuple{
            Field{"DeliveryType", &R::deliveryType}, Field{"PrescribersComment", &R::prescribersComment}, Field{"AddressID", &R::addressID},
            Field{"DeliveryLocation", &R::deliveryLocation}, Field{"Fee", &R::fee}, Field{"Tag", &R::tag}, Field{"Done", &R::done}};
    }
};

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
