#pragma once
#include "core/facade/remote.h"

// [aid] = [row] as in drfacade.h, RegType, Fee, Comment, Done, AidProvRegID, SIL, DeliveryType, AddressID, DeliveryLocation, Tag
// [article] = DataRowID, Version, SortOrder, Name, ArticleNo, Size, GroupCode, Characteristic, DD, Quantity, Dispenses, Interval,
//     IntervalPeriod, Benefit, Comment, StrengthText, QuantityText, Substitute, DispenseBefore, ValidPeriod
// [found] = Name, Size, Characteristic, Manufacturer, Price, ArticleNo, Description, GroupCode
// The object answers IDRMsgOut too.
class IAidProv {
public:
    static constexpr char remoteName[] = "IAidProv";
    virtual ~IAidProv() = default;
    using Aid = std::array<Recordset, 2>;           // [aid], [article]

    virtual Aid GetAid(const Ticket &ticket, DataRowID row) = 0;
    virtual Aid NewAid(const Ticket &ticket) = 0;                                           // no rows
    // [row], RegType, AidProvRegID, SIL, [article]: a row for each article
    virtual Recordset GetAidList(const Ticket &ticket, PatientID patient, CaseBookID caseBook) = 0;
    // The articles that are sent, and not deleted, are those of the new version.
    virtual DataRowID SaveAid(const Ticket &ticket, const Recordset &aid, const Recordset &articles) = 0;
    virtual void SignAid(const Ticket &ticket, DataRowID row, int version) = 0;
    virtual Aid GetAidVersion(const Ticket &ticket, DataRowID row, int version) = 0;
    // DataRowID, DataDate, Name, Size, SortOrder, RegType; the limit holds for each RegType
    virtual Recordset GetAidMiniList(const Ticket &ticket, PatientID patient, CaseBookID caseBook, int limit) = 0;
    // [found]. A "%" at the end of the text means "begins with".
    virtual Recordset SearchArticlesByName(const Ticket &ticket, int articleRegister, const QString &text) = 0;
    virtual Recordset SearchArticlesByArticleNo(const Ticket &ticket, int articleRegister, const QString &text) = 0;
    virtual Recordset SearchArticlesByGroupCode(const Ticket &ticket, int articleRegister, const QString &text) = 0;
    virtual Recordset GetRegisters(const Ticket &ticket) = 0;                               // AidProvRegID, Name, Active, RegType
    virtual Recordset GetPatientInfo(const Ticket &ticket, PatientID patient) = 0;          // PharmacyID, Information, Language, DeliveryLocation
    virtual Recordset GetSendSettings(const Ticket &ticket, UserID user, UnitID unit) = 0;  // as that of IPrescSV
};

using CoAidProv = Remote<IAidProv>;
