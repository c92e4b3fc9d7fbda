#pragma once
#include "formats/xml/xmltype.h"

namespace ZRKMessage {

#define MESSAGE_BookablesResource(M) \
    M(Text, Name)                    \
    M(Text, ResourceId)              \
    M(Text, Description)             \
    M(Text, XResourceId)
XML_TYPE(TXMLBookablesResource, TXMLNode, MESSAGE_BookablesResource)

#define MESSAGE_BookablesResources(M) M(Items, BookablesResource, TXMLBookablesResource)
XML_TYPE(TXMLBookablesResources, TXMLNode, MESSAGE_BookablesResources)

#define MESSAGE_TimeType(M) \
    M(Text, Name)           \
    M(Text, TimeTypeId)     \
    M(Text, Description)
XML_TYPE(TXMLTimeType, TXMLNode, MESSAGE_TimeType)

#define MESSAGE_BookablesTimeTypes(M) M(Items, TimeType, TXMLTimeType)
XML_TYPE(TXMLBookablesTimeTypes, TXMLNode, MESSAGE_BookablesTimeTypes)

#define MESSAGE_BookablesTimeTypeResource(M) \
    M(Text, TimeTypeId)                      \
    M(Text, ResourceId)                      \
    M(Integer, TimeOffsetHour)               \
    M(Integer, PublicationDays)
XML_TYPE(TXMLBookablesTimeTypeResource, TXMLNode, MESSAGE_BookablesTimeTypeResource)

#define MESSAGE_BookablesTimeTypesResources(M) M(Items, BookablesTimeTypeResource, TXMLBookablesTimeTypeResource)
XML_TYPE(TXMLBookablesTimeTypesResources, TXMLNode, MESSAGE_BookablesTimeTypesResources)

#define MESSAGE_BookablesTime(M) \
    M(Text, Start)               \
    M(Text, Stop)                \
    M(Text, ResourceId)          \
    M(Text, TimeTypeId)          \
    M(Integer, Simultaneous)
XML_TYPE(TXMLBookablesTime, TXMLNode, MESSAGE_BookablesTime)

#define MESSAGE_BookablesTimes(M) M(Items, BookablesTime, TXMLBookablesTime)
XML_TYPE(TXMLBookablesTimes, TXMLNode, MESSAGE_BookablesTimes)

#define MESSAGE_Bookables(M)                                                 \
    M(Text, UnitId)                                                          \
    M(Element, BookablesResources, TXMLBookablesResources)                   \
    M(Element, BookablesTimeTypes, TXMLBookablesTimeTypes)                   \
    M(Element, BookablesTimeTypesResources, TXMLBookablesTimeTypesResources) \
    M(Element, BookablesTimes, TXMLBookablesTimes)
XML_TYPE(TXMLBookables, TXMLNode, MESSAGE_Bookables)

#define MESSAGE_CurrentBookingsBooking(M) \
    M(Text, PatientId)                    \
    M(Text, Start)                        \
    M(Text, Stop)                         \
    M(Text, AppointmentId)                \
    M(Text, ResourceId)                   \
    M(Text, TimeTypeId)                   \
    M(Boolean, Webboked)
XML_TYPE(TXMLCurrentBookingsBooking, TXMLNode, MESSAGE_CurrentBookingsBooking)

#define MESSAGE_CurrentBookings(M) \
    M(Text, UnitId)                \
    M(Element, CurrentBookingsBooking, TXMLCurrentBookingsBooking)
XML_TYPE(TXMLCurrentBookings, TXMLNode, MESSAGE_CurrentBookings)

#define MESSAGE_ConfirmationPatient(M) \
    M(Text, PatientId)                 \
    M(Text, FirstName)                 \
    M(Text, LastName)                  \
    M(Text, Email)                     \
    M(Text, PhoneNumber)
XML_TYPE(TXMLConfirmationPatient, TXMLNode, MESSAGE_ConfirmationPatient)

#define MESSAGE_WebResource(M) \
    M(Text, ResId)                      \
    M(Text, ResName)                    \
    M(Text, AltResId)                   \
    M(Text, AltResIdType)
XML_TYPE(TXMLConfirmationResource, TXMLNode, MESSAGE_WebResource)
XML_TYPE(TXMLBookingResource, TXMLNode, MESSAGE_WebResource)

#define MESSAGE_WebTimeType(M) \
    M(Text, TimeTypeId)                 \
    M(Text, TimeTypeName)
XML_TYPE(TXMLConfirmationTimeType, TXMLNode, MESSAGE_WebTimeType)
XML_TYPE(TXMLBookingTimeType, TXMLNode, MESSAGE_WebTimeType)

#define MESSAGE_Confirmation(M)                                \
    M(Boolean, Result)                                         \
    M(Text, SystemInfo)                                        \
    M(Text, UnitId)                                            \
    M(Text, AltUnitId)                                         \
    M(Text, AltUnitIdType)                                     \
    M(Text, UnitName)                                          \
    M(Text, Start)                                             \
    M(Text, Stop)                                              \
    M(Text, ResourceId)                                        \
    M(Text, XsysBookId)                                        \
    M(Element, ConfirmationPatient, TXMLConfirmationPatient)   \
    M(Element, ConfirmationResource, TXMLConfirmationResource) \
    M(Element, ConfirmationTimeType, TXMLConfirmationTimeType)
XML_TYPE(TXMLConfirmation, TXMLNode, MESSAGE_Confirmation)

#define MESSAGE_Response(M) \
    M(Boolean, Result)      \
    M(Text, BookingId)      \
    M(Text, SystemInfo)     \
    M(Text, ResponseType)   \
    M(Text, AppointmentId)
XML_TYPE(TXMLResponse, TXMLNode, MESSAGE_Response)

#define MESSAGE_WebResponseInfo(M) \
    M(Text, BookingId)                       \
    M(Text, Url)
XML_TYPE(TXMLCancelBookingResponseInfo, TXMLNode, MESSAGE_WebResponseInfo)
XML_TYPE(TXMLBookingResponseInfo, TXMLNode, MESSAGE_WebResponseInfo)

#define MESSAGE_SendConfirmation(M) \
    M(Text, Email)                  \
    M(Text, EAN)
XML_TYPE(TXMLSendConfirmation, TXMLNode, MESSAGE_SendConfirmation)

#define MESSAGE_CancelBooking(M)                                         \
    M(Text, UnitId)                                                      \
    M(Text, PatientId)                                                   \
    M(Text, AppointmentId)                                               \
    M(Text, FirstName)                                                   \
    M(Text, LastName)                                                    \
    M(Text, Email)                                                       \
    M(Text, Start)                                                       \
    M(Text, Lang)                                                        \
    M(Text, ResName)                                                     \
    M(Element, CancelBookingResponseInfo, TXMLCancelBookingResponseInfo) \
    M(Element, SendConfirmation, TXMLSendConfirmation)
XML_TYPE(TXMLCancelBooking, TXMLNode, MESSAGE_CancelBooking)

#define MESSAGE_Booker(M)   \
    M(Text, PatientId)      \
    M(Text, FirstName)      \
    M(Text, LastName)       \
    M(Text, Cause)          \
    M(Text, Email)          \
    M(Text, PhoneNumber)    \
    M(Boolean, SMSReminder) \
    M(Text, Lang)
XML_TYPE(TXMLBooker, TXMLNode, MESSAGE_Booker)

#define MESSAGE_ExternalSystem(M) \
    M(Text, XsysName)             \
    M(Text, XsysBookId)           \
    M(Text, XsysUnitId)
XML_TYPE(TXMLExternalSystem, TXMLNode, MESSAGE_ExternalSystem)

#define MESSAGE_Booking(M)                           \
    M(Text, UnitId)                                  \
    M(Text, AltUnitId)                               \
    M(Text, AltUnitIdType)                           \
    M(Text, Start)                                   \
    M(Text, Stop)                                    \
    M(Element, Booker, TXMLBooker)                   \
    M(Element, BookingResource, TXMLBookingResource) \
    M(Element, BookingTimeType, TXMLBookingTimeType) \
    M(Element, ExternalSystem, TXMLExternalSystem)   \
    M(Element, BookingResponseInfo, TXMLBookingResponseInfo)
XML_TYPE(TXMLBooking, TXMLNode, MESSAGE_Booking)

#define MESSAGE_RefreshBookables(M) M(Text, UnitId)
XML_TYPE(TXMLRefreshBookables, TXMLNode, MESSAGE_RefreshBookables)

#define MESSAGE_Admin(M) M(Element, RefreshBookables, TXMLRefreshBookables)
XML_TYPE(TXMLAdmin, TXMLNode, MESSAGE_Admin)

#define MESSAGE_ZRKWebPlanner(M)                     \
    M(Element, Bookables, TXMLBookables)             \
    M(Element, CurrentBookings, TXMLCurrentBookings) \
    M(Element, Confirmation, TXMLConfirmation)       \
    M(Element, Response, TXMLResponse)               \
    M(Element, CancelBooking, TXMLCancelBooking)     \
    M(Element, Booking, TXMLBooking)                 \
    M(Element, Admin, TXMLAdmin)
XML_TYPE(TXMLZRKWebPlanner, TXMLNode, MESSAGE_ZRKWebPlanner)

}
