#pragma once
#include "formats/xml/xmltype.h"

// The question which of the users and rooms of a group meeting are taken at its times. It is never stored.
namespace GrAppointmentData {

#define GRAPPOINTMENT_Occasion(M) \
    M(Text, AppStart)             \
    M(Integer, Duration)
XML_TYPE(TXMLOccasion, TXMLNode, GRAPPOINTMENT_Occasion)

#define GRAPPOINTMENT_OccationType(M) \
    M(Integer, ID)                    \
    M(Element, Occasion, TXMLOccasion)
XML_TYPE(TXMLOccationType, TXMLNode, GRAPPOINTMENT_OccationType)

#define GRAPPOINTMENT_GrAppointments(M) \
    M(List, User, TXMLOccationType)     \
    M(List, Resource, TXMLOccationType)
XML_TYPE(TXMLGrAppointments, TXMLNode, GRAPPOINTMENT_GrAppointments)

}

inline GrAppointmentData::TXMLGrAppointments NewGrAppointments()
{
    return NewXMLRoot<GrAppointmentData::TXMLGrAppointments>("GrAppointments");
}
