#pragma once

// Numbers of different things do not convert into each other: a swapped argument would put a record at the wrong patient.
template<class Tag> struct Id {
    int value = 0;

    constexpr Id() = default;
    constexpr explicit Id(int number) : value(number) {}
    constexpr auto operator<=>(const Id &) const = default;
    // 0 and -1 both stand for "none" in what the servers send.
    constexpr explicit operator bool() const { return value > 0; }
};

template<class Tag> size_t qHash(Id<Tag> id, size_t seed = 0) { return ::qHash(id.value, seed); }

using PatientID = Id<struct PatientTag>;
using CaseBookID = Id<struct CaseBookTag>;    // a casebook type; below 1 stand "My work" (0) and patient administration (-100)
using DataRowID = Id<struct DataRowTag>;
using UserID = Id<struct UserTag>;            // the stable user
using UserDataID = Id<struct UserDataTag>;    // one version of a user's data
using UnitID = Id<struct UnitTag>;
using TermID = Id<struct TermTag>;
using AddressID = Id<struct AddressTag>;

constexpr CaseBookID myWork{0};
constexpr CaseBookID patientAdministration{-100};

// Operations that take "a user" accept both numbers; user data ids begin at 100001.
struct AnyUserID {
    int value = 0;

    constexpr AnyUserID() = default;
    constexpr AnyUserID(UserID id) : value(id.value) {}
    constexpr AnyUserID(UserDataID id) : value(id.value) {}
    constexpr bool IsUserData() const { return value > 100000; }
    constexpr auto operator<=>(const AnyUserID &) const = default;
};
