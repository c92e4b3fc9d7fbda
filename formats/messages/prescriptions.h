#pragma once
#include "formats/messages/documents.h"

namespace ZRKMessage {

#define MESSAGE_PaymentAccount(M) \
    M(Text, Type)                 \
    M(Text, Value)
XML_TYPE(TXMLPaymentAccount, TXMLNode, MESSAGE_PaymentAccount)

#define MESSAGE_Fee(M)                             \
    M(Element, PaymentAccount, TXMLPaymentAccount) \
    M(Integer, Amount)                             \
    M(Text, AmountUnit)                            \
    M(Text, Type)
XML_TYPE(TXMLFee, TXMLNode, MESSAGE_Fee)

#define MESSAGE_Prescriber(M) \
    M(Text, WorkPlaceCode)    \
    M(Text, Code)             \
    M(Text, Type)
XML_TYPE(TXMLPrescriber, TXMLNode, MESSAGE_Prescriber)

#define MESSAGE_Package(M) \
    M(Text, Benefit)       \
    M(Text, ProductID)     \
    M(Text, ProductIdType) \
    M(Integer, Quantity)
XML_TYPE(TXMLPackage, TXMLNode, MESSAGE_Package)

#define MESSAGE_Iteration(M)     \
    M(Integer, DispensingRepeat) \
    M(Integer, TimeInterval)     \
    M(Text, TimeUnit)
XML_TYPE(TXMLIteration, TXMLNode, MESSAGE_Iteration)
XML_TYPE(TXMLIterationDk, TXMLNode, MESSAGE_Iteration)

#define MESSAGE_Item(M)                  \
    M(Text, LanguageOfLabel)             \
    M(Text, InstructionForUse)           \
    M(List, Package, TXMLPackage)        \
    M(Element, Iteration, TXMLIteration) \
    M(TextList, SubstitutionType)        \
    M(Text, DispenseBefore)              \
    M(Text, ValidPeriod)
XML_TYPE(TXMLItem, TXMLNode, MESSAGE_Item)

#define MESSAGE_ZRKPrescriptionSv(M)       \
    M(Text, PrescriptionSetID)             \
    M(Text, PrescribersComment)            \
    M(Text, DeliveryLocation)              \
    M(Text, DeliveryLocationType)          \
    M(Element, Fee, TXMLFee)               \
    M(Element, Prescriber, TXMLPrescriber) \
    M(List, Item, TXMLItem)
XML_TYPE(TXMLZRKPrescriptionSv, TXMLRefType, MESSAGE_ZRKPrescriptionSv)

#define MESSAGE_PrescriberDk(M) \
    M(Text, ID)                 \
    M(Text, AuthorizationID)    \
    M(Text, Type)
XML_TYPE(TXMLPrescriberDk, TXMLNode, MESSAGE_PrescriberDk)

#define MESSAGE_DeliveryLocation(M) \
    M(Text, Type)                   \
    M(Text, Address)
XML_TYPE(TXMLDeliveryLocation, TXMLNode, MESSAGE_DeliveryLocation)

#define MESSAGE_PackageDk(M) \
    M(Text, ProductID)       \
    M(Integer, Quantity)     \
    M(Text, Description)
XML_TYPE(TXMLPackageDk, TXMLNode, MESSAGE_PackageDk)

#define MESSAGE_ItemDk(M)                    \
    M(Text, Name)                            \
    M(Text, Form)                            \
    M(Text, Strength)                        \
    M(List, PackageDk, TXMLPackageDk)        \
    M(Text, Indication)                      \
    M(Integer, IndicationCode)               \
    M(Text, Dosage)                          \
    M(Integer, DosageCode)                   \
    M(Element, IterationDk, TXMLIterationDk) \
    M(Boolean, Substitution)                 \
    M(Text, ImportCompany)                   \
    M(Boolean, Benefit)                      \
    M(Text, StartDate)                       \
    M(Text, EndDate)                         \
    M(Boolean, Dosdispense)                  \
    M(Boolean, Expired)
XML_TYPE(TXMLItemDk, TXMLNode, MESSAGE_ItemDk)

#define MESSAGE_ZRKPrescriptionDk(M)                   \
    M(Text, PrescribersComment)                        \
    M(Text, LmsDbVersion)                              \
    M(Boolean, DoseSchemeCopy)                         \
    M(Text, DeliveryType)                              \
    M(Element, PrescriberDk, TXMLPrescriberDk)         \
    M(Element, DeliveryLocation, TXMLDeliveryLocation) \
    M(List, ItemDk, TXMLItemDk)
XML_TYPE(TXMLZRKPrescriptionDk, TXMLRefType, MESSAGE_ZRKPrescriptionDk)

#define MESSAGE_ZRKPrescriptionInt(M)        \
    M(Text, Name)                            \
    M(Text, Strength)                        \
    M(Text, Form)                            \
    M(Text, ShortForm)                       \
    M(Text, AtcCode)                         \
    M(Text, Dosage)                          \
    M(Text, Package)                         \
    M(Integer, Quantity)                     \
    M(Boolean, Substitute)                   \
    M(Integer, Iteration)                    \
    M(Element, Diagnosis, TXMLDiagnosisType) \
    M(Integer, Reimbursment)                 \
    M(Text, DrugID)                          \
    M(Text, PackageID)
XML_TYPE(TXMLZRKPrescriptionInt, TXMLRefType, MESSAGE_ZRKPrescriptionInt)

}
