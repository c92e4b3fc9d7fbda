#pragma once
#include "core/facade/remote.h"

class IHeredity {
public:
    static constexpr char remoteName[] = "IHeredity";
    virtual ~IHeredity() = default;

    // [row] and the fields after it as in drfacade.h, Heredity, HeredityText, Mother, Father, Sibling, OtherRelative, OtherRelativeText, OtherRisk, Comment
    virtual Recordset GetLatestHeredity(const Ticket &ticket, PatientID patient, CaseBookID caseBook, int limit) = 0;
};

using CoHeredity = Remote<IHeredity>;
