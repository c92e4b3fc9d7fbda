#include "tests/support/clinic/sampleclinic.h"

namespace {
void Fill(Store &store)
{
    const DateTime now(QDate(2024, 6, 1));
    const QString hash = HashPassword("prova");
    store.Begin(true);
    for (const auto &[id, name] : {std::pair(3, "Norra enheten"), std::pair(4, "Södra enheten")})
        store.Insert("Unit", {{"UnitID", id}, {"Name", name}, {"Active", true}});
    struct {
        int id;
        const char *login, *name, *units;
    } users[] = {{12, "anna", "Anna Berg", "3"}, {13, "bo", "Bo Strand", "34"}, {14, "karin", "Karin Ek", "3"}, {18, "olof", "Olof Ström", "4"},
                 {19, "admin", "Maria Falk", "34"}};
    for (const auto &user : users) {
        store.Insert("UserAccount", {{"UserID", user.id}, {"LoginName", user.login}, {"PasswordHash", hash}, {"PasswordSet", now}, {"Active", true},
                                     {"SystemAdmin", user.id == 19}, {"UserDataID", 100000 + user.id}});
        store.Insert("UserData", {{"UserDataID", 100000 + user.id}, {"UserID", user.id}, {"Name", user.name}, {"Created", now}});
        for (const char *unit = user.units; *unit; ++unit)
            store.Insert("UserUnit", {{"UserID", user.id}, {"UnitID", *unit - '0'}});
    }
    for (int module = 1; module <= 10; ++module)
        store.Insert("UserModule", {{"UserID", 18}, {"ModuleID", module}});
    store.Insert("JournalType", {{"JournalTypeID", -100}, {"Name", "Patientadministration"}, {"Active", true}});
    struct {
        int id;
        const char *name;
        bool isPrivate;
        int north, south;
    } casebooks[] = {{7, "Allmän", false, 3, 3}, {9, "Barn", false, 3, 1}, {10, "Samtal", true, 3, 3}, {11, "Psykiatri", false, 0, 3},
                     {12, "Arkiv", false, 1, 1}, {13, "Omvårdnad", false, 2, 2}};
    for (const auto &casebook : casebooks) {
        store.Insert("JournalType", {{"JournalTypeID", casebook.id}, {"Name", casebook.name}, {"UnitPrivate", casebook.isPrivate}, {"Active", true}});
        store.Insert("UnitJournalType", {{"UnitID", 3}, {"JournalTypeID", casebook.id}, {"AccessType", casebook.north}});
        store.Insert("UnitJournalType", {{"UnitID", 4}, {"JournalTypeID", casebook.id}, {"AccessType", casebook.south}});
    }
    store.Insert("WorkFor", {{"UserID", 13}, {"UnitID", 3}, {"JournalTypeID", 13}, {"WorkForID", 13}});
    store.Insert("WorkFor", {{"UserID", 12}, {"UnitID", 3}, {"JournalTypeID", 13}, {"WorkForID", 13}});
    store.Insert("SignFor", {{"UserID", 14}, {"SignForID", 12}, {"Kind", "S"}});
    store.Insert("SignFor", {{"UserID", 14}, {"SignForID", 13}, {"Kind", "C"}});
    for (const auto &[id, name] : {std::pair(4711, "Holm, Per"), std::pair(514, "Berg, Anna")})
        store.Insert("Patient", {{"PatientID", id}, {"Name", name}, {"Created", now}});
    store.Commit();
}
}

SampleClinic::SampleClinic(const std::function<void(Server &server)> &more)
    : copy((more ? more(server) : void(), server.Tables()), Fill), store(*[this] {
          SetNow(DateTime(QDate(2024, 6, 15), QTime(8, 5)));
          server.Use("localhost", copy.Open());
          return &server.StoreOf("localhost");
      }())
{
}

SampleClinic::~SampleClinic()
{
    SetNow(EmptyDate);
    server.Use("localhost", nullptr);       // closed before its copy goes
}

Ticket SampleClinic::Open(int user, int unit)
{
    return OpenSession(store, UserID(user), UnitID(unit));
}
