#include "core/facade/editpatient.h"
#include "core/session/likeness.h"
#include "server/areas/planner.h"
#include "server/areas/sms.h"
#include "server/people.h"
#include "server/server.h"
#include "server/terms.h"

namespace {
PatientID PatientOf(const Recordset &rows)
{
    return PatientID(OwnerOf(rows, "PatientID", erPatientMissing, erMultiplePatients));
}

class EditPatientServer : public ReadingServer<0, IEditPatient> {
public:
    using ReadingServer::ReadingServer;

    Recordset GetPatient(const Ticket &ticket, PatientID patient) override
    {
        Call call(store, ticket, 0);
        return store.Read(QString("SELECT %1, p.NMark, p.PhoneNumber, p.MobilePhone, p.Email, p.WorkPhone, p.BirthPlace, "
                                  "(SELECT MAX(d.Private) %2) AS Private:bool, "
                                  "CASE WHEN p.MasterPatientID IS NULL THEN 0 ELSE 1 END AS DoubleReg:bool, p.FDUserID, p.FDUnitID, p.FDChanged, p.FDStatus, "
                                  "p.NationalityID, p.MartialStatusID, p.LanguageID, p.InterpreterNeeded, p.Comment, f.Photo, p.RowVersion "
                                  "FROM Patient p LEFT JOIN PatientPhoto f ON f.PatientID = p.PatientID "
                                  "WHERE p.PatientID = ?").arg(fields::person, fields::hisRegistrations), {patient});
    }

    PatientID SavePatient(const Ticket &ticket, const Recordset &patient) override
    {
        Call call(store, ticket, 0, Call::Write);
        const PatientID id = StorePatient(call, patient);
        call.Commit();
        return id;
    }

    PatientID SavePatientChanges(const Ticket &ticket, PatientID patient, const Changes &changes) override
    {
        Call call(store, ticket, 0, Call::Write);
        if (changes.master)
            call.Alone("DoubleRegistration");       // or two patients become each other's double
        if (patient) {
            Lock(patient);
            NeedUnchanged(changes.addresses, AddressesOf(patient));
            NeedUnchanged(changes.relatives, RelativesOf(store, patient));
            NeedUnchanged(changes.employers, EmployersOf(store, patient));
        }
        if (changes.patient.IsOpen()) {
            const PatientID stored = StorePatient(call, changes.patient);
            if (patient && stored != patient)
                throw ServerError(erMultiplePatients);
            patient = stored;
        }
        if (!patient)
            throw ServerError(erPatientMissing);
        StoreAddresses(call, patient, changes.addresses.rows);
        StoreRelatives(call, patient, changes.relatives.rows);
        StoreCodes(call, patient, changes.codes);
        if (changes.master)
            StoreMaster(call, patient, *changes.master);
        StoreEmployers(call, patient, changes.employers.rows);
        if (changes.photo)
            StorePhoto(patient, *changes.photo);
        call.Commit();
        return patient;
    }

    Recordset GetPatientList(const Ticket &ticket) override
    {
        Call call(store, ticket, 0);
        return FindPatients(store, everybody, {}, 200);
    }

    Recordset GetPatientSummary(const Ticket &ticket, PatientID patient) override
    {
        Call call(store, ticket, 0);
        return PatientSummary(store, patient);
    }

    Recordset GetPatientSummaries(const Ticket &ticket, const QList<PatientID> &patients) override
    {
        Call call(store, ticket, 0);
        return PatientSummaries(store, patients);
    }

    Recordset FindPatientID(const Ticket &ticket, const QString &codeNumber) override
    {
        Call call(store, ticket, 0);
        return store.Read("SELECT PatientID FROM Patient WHERE CodeNumberKey = ? ORDER BY PatientID", {CodeNumberKey(codeNumber)});
    }

    Recordset GetPatientPhoto(const Ticket &ticket, PatientID patient) override
    {
        Call call(store, ticket, 0);
        return store.Read("SELECT p.PatientID, f.Photo FROM Patient p LEFT JOIN PatientPhoto f ON f.PatientID = p.PatientID WHERE p.PatientID = ?", {patient});
    }

    void SavePatientPhoto(const Ticket &ticket, const Recordset &photo) override
    {
        Call call(store, ticket, 0, Call::Write);
        const int field = photo.Field(u"Photo");
        const PatientID patient = PatientOf(photo);
        for (int row = 0; row < photo.RowCount(); ++row) {
            if (photo.State(row) == RowState::Untouched || (photo.State(row) == RowState::Changed && !photo.IsWritten(row, field)))
                continue;
            StorePhoto(patient, photo.State(row) == RowState::Deleted ? QByteArray() : photo.ValueAt(row, field).toByteArray());
        }
        call.Commit();
    }

    Recordset GetPatientAddresses(const Ticket &ticket, PatientID patient) override
    {
        Call call(store, ticket, 0);
        return AddressesOf(patient);
    }
    void SavePatientAddresses(const Ticket &ticket, const Recordset &addresses) override
    {
        Save(ticket, addresses, [&](Call &call, PatientID patient) { return StoreAddresses(call, patient, addresses); });
    }

    Recordset GetRelatives(const Ticket &ticket, PatientID patient) override
    {
        Call call(store, ticket, 0);
        return RelativesOf(store, patient);
    }
    int SaveRelatives(const Ticket &ticket, const Recordset &relatives) override
    {
        return Save(ticket, relatives, [&](Call &call, PatientID patient) { return StoreRelatives(call, patient, relatives); });
    }

    Recordset GetEmployers(const Ticket &ticket, PatientID patient) override
    {
        Call call(store, ticket, 0);
        return EmployersOf(store, patient);
    }
    void SaveEmployers(const Ticket &ticket, const Recordset &employers) override
    {
        Save(ticket, employers, [&](Call &call, PatientID patient) { return StoreEmployers(call, patient, employers); });
    }

    Recordset GetPatientCodes(const Ticket &ticket, PatientID patient) override
    {
        return Rows(ticket, "SELECT c.OwnerID AS PatientID, c.TermID, t.TermName, c.Code FROM Code c JOIN Term t ON t.TermID = c.TermID "
                            "WHERE c.OwnerKind = 'P' AND c.OwnerID = ? ORDER BY c.TermID", {patient});
    }
    void SavePatientCodes(const Ticket &ticket, const Recordset &codes) override
    {
        Call call(store, ticket, 0, Call::Write);
        StoreCodes(call, PatientOf(codes), codes);
        call.Commit();
    }

    Recordset GetCodeNumberHistory(const Ticket &ticket, PatientID patient) override
    {
        return Rows(ticket,
                    "SELECT h.CodeNumber, h.Created FROM CodeNumberHistory h WHERE h.PatientID = ? "
                    "ORDER BY h.Created DESC, h.CodeNumberHistoryID DESC", {patient});
    }

    Recordset GetDoubleRegistration(const Ticket &ticket, PatientID patient) override
    {
        return Rows(ticket,
                    QString("SELECT %1 FROM Patient x JOIN Patient p ON p.PatientID = x.MasterPatientID "
                            "WHERE x.PatientID = ?").arg(fields::person), {patient});
    }

    Recordset GetDoubleRegistered(const Ticket &ticket, PatientID patient) override
    {
        return Rows(ticket, QString("SELECT %1 FROM Patient p WHERE p.MasterPatientID = ? ORDER BY p.PatientID").arg(fields::person), {patient});
    }

    void SetDoubleRegistration(const Ticket &ticket, PatientID master, PatientID patient) override
    {
        Call call(store, ticket, 0, Call::Write);
        call.Alone("DoubleRegistration");
        StoreMaster(call, patient, master);
        call.Commit();
    }

    void RemoveDoubleRegistration(const Ticket &ticket, PatientID patient) override
    {
        Call call(store, ticket, 0, Call::Write);
        StoreMaster(call, patient, {});
        call.Commit();
    }

    Recordset GetTitles(const Ticket &ticket) override { return Terms(ticket, tuTitles); }
    Recordset GetMaritalStatuses(const Ticket &ticket) override { return Terms(ticket, tuMaritalStatuses); }
    Recordset GetNationalities(const Ticket &ticket) override { return Terms(ticket, tuNationalities); }
    Recordset GetLanguages(const Ticket &ticket) override { return Terms(ticket, tuLanguages); }
    Recordset GetFamilyDoctorStatuses(const Ticket &ticket) override { return Terms(ticket, tuFamilyDoctorStatuses); }
    Recordset GetRelativeTypes(const Ticket &ticket) override { return Terms(ticket, tuRelativeTypes); }

    Recordset GetCodeTerms(const Ticket &ticket) override
    {
        Call call(store, ticket, 0);
        return OfferedTerms(store, tuPatientCodeSystems);
    }

    Recordset GetCodeNumberTypes(const Ticket &ticket) override
    {
        Call call(store, ticket, 0);
        return CodeNumberTypes(store);
    }

    Recordset GetUnits(const Ticket &ticket) override
    {
        Call call(store, ticket, 0);
        return Alphabetical(store.Read("SELECT UnitID, Name, Address1, Address2, ZipCode, City FROM Unit WHERE Active = 1"), "Name", {"Address1", "City"});
    }

    Recordset GetUnitUsers(const Ticket &ticket, UnitID unit) override
    {
        Call call(store, ticket, 0);
        return Alphabetical(store.Read(QString("SELECT %1, u.Active FROM UserUnit x JOIN UserAccount u ON u.UserID = x.UserID JOIN UserData d ON d.UserDataID = u.UserDataID "
                                          "WHERE x.UnitID = ?").arg(fields::user), {unit}), "Name", {"Initial", "Title"});
    }

    Recordset GetUser(const Ticket &ticket, AnyUserID user) override
    {
        Call call(store, ticket, 0);
        return FindUser(store, user, fields::user);
    }

    Recordset GetCityByZipCode(const Ticket &ticket, const QString &zipCode) override
    {
        Call call(store, ticket, 0);
        return Alphabetical(store.Read("SELECT ZipCode, City, District, State, CityCode, DistrictCode, StateCode FROM ZipCode "
                                       "WHERE REPLACE(ZipCode, ' ', '') = ?",
                                  {QString(zipCode).remove(' ')}), "City");
    }

    UserID FindFamilyDoctorUser(const Ticket &ticket, const QString &codeSystem, const QString &code) override { return UserID(FindOwner(ticket, "U", codeSystem, code)); }
    UnitID FindFamilyDoctorUnit(const Ticket &ticket, const QString &codeSystem, const QString &code) override { return UnitID(FindOwner(ticket, "N", codeSystem, code)); }

private:
    PatientID StorePatient(Call &call, const Recordset &patient)
    {
        const auto numberOf =
            [&](PatientID id) { return store.Read("SELECT CodeNumberType, CodeNumber, CodeNumberKey FROM Patient "
                                                  "WHERE PatientID = ?", {id}); };
        Recordset before = numberOf(PatientID());
        PatientID stored;
        std::optional<bool> isPrivate, isDead;  // set when "private" was ticked or unticked, and when death or its date was changed
        int saved = 0;
        for (int row = 0; row < patient.RowCount(); ++row) {
            if (patient.State(row) == RowState::Untouched)
                continue;
            if (patient.State(row) == RowState::Deleted || saved++)     // patients are never deleted
                throw ServerError(erMultiplePatients);
            if (patient.State(row) == RowState::Changed)
                before = numberOf(stored = PatientID(patient.ValueAt(row, patient.Field(u"PatientID")).toInt()));
            if (const int field = patient.FindField(u"Private"); patient.IsWritten(row, field))
                isPrivate = patient.ValueAt(row, field).toBool();
            if (const int field = patient.FindField(u"Deceased"); patient.IsWritten(row, field) || patient.IsWritten(row, patient.FindField(u"DeceasedDate")))
                isDead = patient.ValueAt(row, field).toBool();
        }
        ReminderChanges reminders(call, stored);
        const QString formerPhone = MobilePhone(stored);
        // The client cannot set the main registration here, nor the number by which the patient is found.
        const PatientID id(store.Apply("Patient", patient, {},
                                       {{"Created", call.now}, {"CreatedBy", call.userData}, {"MasterPatientID", nullptr},
                                        {"CodeNumberKey", nullptr}}).id);
        if (!id)
            return PatientOf(patient);

        const Recordset now = store.Read("SELECT Name, CodeNumberType, CodeNumber, BirthDate, DeceasedDate, FDChanged FROM Patient WHERE PatientID = ?", {id});
        if (IsBlankName(now.Text("Name")))
            throw ServerError(erNameRequired);
        for (const char *field : {"BirthDate", "DeceasedDate", "FDChanged"})
            if (!now.IsNull(field) && now.Date(field) < DateTime(QDate(1753, 1, 1)))
                throw ServerError(erInvalidDate, now.Date(field).ToQDate().toString(Qt::ISODate));
        const QString type = now.Text("CodeNumberType"), number = now.Text("CodeNumber");
        const SqlValue key = type == "C" ? CodeNumberKey(number) : SqlValue(nullptr);
        if (type != "B" && type != "C")
            throw ServerError(erInvalidCodeNumberType);
        if (type == "B" && now.IsNull("BirthDate"))
            throw ServerError(erBirthDateRequired);
        // Only a changed number is checked: patients keep one of a former form, and one that two patients have.
        if (type == "C" && (before.Text("CodeNumberType") != type || before.Text("CodeNumber") != number)) {
            call.Alone("CodeNumber");           // or two desks register the same patient
            if (!IsCodeNumber(number) || store.Value("SELECT 1 FROM Patient WHERE CodeNumberKey = ? AND PatientID <> ?", {key, id}).isValid())
                throw ServerError(erInvalidCodeNumber);
        }
        store.Run("UPDATE Patient SET CodeNumberKey = ? WHERE PatientID = ?", {key, id});
        if (!before.IsNull("CodeNumberKey") && before.Text("CodeNumberKey") != key.Value().toString())
            store.Insert("CodeNumberHistory", {{"CodeNumberHistoryID", store.NextID("CodeNumberHistoryID")}, {"PatientID", id},
                                               {"CodeNumber", before.Text("CodeNumber")},
                                               {"CodeNumberKey", before.Text("CodeNumberKey")}, {"Created", call.now}});
        if (const QString phone = MobilePhone(stored); phone != formerPhone)
            MoveReminders(id, formerPhone, phone);
        if (isPrivate)
            for (const PatientID registration : RegistrationsOf(store, id))
                store.Run("UPDATE Patient SET Private = ? WHERE PatientID = ?", {*isPrivate, registration});
        if (isDead)         // it may stand in another registration, and is taken back where it shows
            store.Run("UPDATE Patient SET Deceased = ?, DeceasedDate = (SELECT h.DeceasedDate FROM Patient h WHERE h.PatientID = ?) "
                      "WHERE PatientID IN ? AND (Deceased = 1 OR PatientID = ?)", {*isDead, id, SqlValue::List(RegistrationsOf(store, id)), id});
        reminders.Send();
        return id;
    }

    // Without a master the patient is no double any more.
    void StoreMaster(Call &call, PatientID patient, PatientID master)
    {
        NeedMaster(store, patient, master);
        ReminderChanges his(call, patient), ofMaster(call, master);     // one of the two registrations may be marked as dead
        TakeBackReminders(patient);
        if (!store.Run("UPDATE Patient SET MasterPatientID = ? WHERE PatientID = ?", {master ? SqlValue(master) : SqlValue(nullptr), patient}))
            throw ServerError(erNoRecordAffected, "Patient");
        if (const QString phone = MobilePhone(master); !phone.isEmpty())
            MoveReminders(patient, MobilePhone(patient), phone);
        his.Send();
        ofMaster.Send();
    }

    void StorePhoto(PatientID patient, const QByteArray &picture)
    {
        if (picture.isEmpty())
            store.Run("DELETE FROM PatientPhoto WHERE PatientID = ?", {patient});
        else
            store.Put("PatientPhoto", {{"PatientID", patient}, {"Photo", picture}});
    }

    int StoreRows(Call &call, const char *table, PatientID patient, const Recordset &rows)
    {
        return rows.IsOpen() ? call.Apply(table, rows, {{"PatientID", patient}}).rows : 0;
    }

    int StoreAddresses(Call &call, PatientID patient, const Recordset &addresses)
    {
        const int saved = StoreRows(call, "PatientAddress", patient, addresses);
        if (saved) {
            NeedOne("PatientAddress", "Active", patient, erOneActiveAddress);
            NeedOne("PatientAddress", "Domiciled", patient, erOneDomicileAddress);
        }
        return saved;
    }

    // Whoever is no relative any more, or has a former phone of one, is not told of the visits: the reminders go to the relative's new phone, or else to
    // the patient's own. A phone that another relative or the patient has, too, keeps them.
    int StoreRelatives(Call &call, PatientID patient, const Recordset &relatives)
    {
        Recordset former = RelativesOf(store, patient);
        const QList<PatientID> all = RegistrationsOf(store, patient);
        const SqlValue registrations = SqlValue::List(all);
        ReminderChanges reminders(call, all.first());
        const int saved = StoreRows(call, "PatientRelative", patient, relatives);
        const QString mains = MobilePhone(all.first()), own = mains.isEmpty() ? MobilePhone(patient) : mains;
        QStringList valid;
        for (Recordset row = store.Read("SELECT MobilePhone FROM PatientRelative WHERE PatientID IN ? UNION ALL SELECT MobilePhone FROM Patient WHERE PatientID IN ?",
                                        {registrations, registrations}); !row.Eof(); row.Next())
            valid << Dialled(row.Text("MobilePhone")).split(';');
        for (; saved && !former.Eof(); former.Next())
            for (const QString &phone : Dialled(former.Text("MobilePhone")).split(';', Qt::SkipEmptyParts)) {
                if (valid.contains(phone))
                    continue;
                const QString now = store.Value("SELECT MobilePhone FROM PatientRelative WHERE RelativeID = ?", {former.Int("RelativeID")}).toString().section(';', 0, 0);
                MoveReminders(all.first(), phone, now.isEmpty() ? own : now);
            }
        reminders.Send();
        return saved;
    }

    int StoreEmployers(Call &call, PatientID patient, const Recordset &employers)
    {
        const int saved = StoreRows(call, "PatientEmployer", patient, employers);
        if (saved)
            NeedOne("PatientEmployer", "MainEmployer", patient, erOneMainEmployer);
        return saved;
    }

    void StoreCodes(Call &call, PatientID patient, const Recordset &codes)
    {
        if (codes.IsOpen())
            call.Apply("Code", codes, {{"OwnerKind", "P"}, {"OwnerID", patient}});
    }

    // The domicile first: a caller who takes one address takes that.
    Recordset AddressesOf(PatientID patient)
    {
        return store.Read("SELECT a.* FROM PatientAddress a WHERE a.PatientID = ? ORDER BY a.Domiciled DESC, a.PatientAddressID", {patient});
    }

    void NeedUnchanged(const Changes::Rows &changed, const Recordset &now)
    {
        if (changed.rows.IsOpen() && now.Save() != changed.seen)
            throw FacadeError::RowChanged(QCoreApplication::translate("EditPatientServer", "Somebody else has changed this since you opened it, "
                                                                                           "so nothing was saved. Copy what you have written, close this and open it again."));
    }

    // Keeps others from writing for this patient between check and save. It writes the name, since the store looks through all tables when a key is
    // written.
    void Lock(PatientID patient) { store.Run("UPDATE Patient SET Name = Name WHERE PatientID = ?", {patient}); }

    bool IsCodeNumber(const QString &number)
    {
        QString stored;
        return std::ranges::any_of(CodeNumberRules(store), [&](CodeNumberRule &rule) { return rule.Match(number, stored); });
    }

    int FindOwner(const Ticket &ticket, const char *kind, const QString &codeSystem, const QString &code)
    {
        Call call(store, ticket, 0);
        return store.Value("SELECT c.OwnerID FROM Code c JOIN Term t ON t.TermID = c.TermID WHERE c.OwnerKind = ? AND t.TermName = ? "
                           "AND c.Code = ? ORDER BY c.OwnerID",
                           {kind, codeSystem, code}).toInt();
    }

    Recordset Terms(const Ticket &ticket, int usage)
    {
        Call call(store, ticket, 0);
        return TermsOfUsage(store, usage);
    }

    QString MobilePhone(PatientID patient) { return store.Value("SELECT MobilePhone FROM Patient WHERE PatientID = ?", {patient}).toString(); }

    static QString Dialled(QString phone) { return phone.remove(' ').remove('-'); }

    // Reminders to the patient's former mobile phone go to the new one: a stranger may have the former number by now, and would be told of
    // the visits. A reminder to another phone, such as the mother's, stays as it is, and one without a phone gets the new one. The same holds
    // for the double registrations of the patient, and for the SMS to him that are not sent yet.
    // Who books types the number as he likes.
    void MoveReminders(PatientID patient, const QString &from, const QString &to)
    {
        store.Run("UPDATE TmItemPatient SET SMSPhoneNumber = ? WHERE PatientID IN (SELECT p.PatientID FROM Patient p WHERE p.PatientID = ? OR p.MasterPatientID = ?) "
                  "AND REPLACE(REPLACE(SMSPhoneNumber, ' ', ''), '-', '') = ? AND (SMSPhoneNumber <> '' OR SMSReminderID <> '') AND EXISTS "
                  "(SELECT 1 FROM TmItem t WHERE t.TmItemID = TmItemPatient.TmItemID AND t.TmItemVersion = TmItemPatient.TmItemVersion)",
                  {to, patient, patient, Dialled(from)});
        // He may have several phones, and an SMS goes to one of them.
        QStringList former = Dialled(from).split(';', Qt::SkipEmptyParts);
        for (const QString &phone : Dialled(to).split(';'))
            former.removeAll(phone);
        MoveUnsentSMS(store, patient, former, to.section(';', 0, 0).trimmed());
    }

    // Reminders that went to the phone of the main registration go to the patient's own again: if two people were taken for one by mistake, a
    // stranger would get them.
    void TakeBackReminders(PatientID patient)
    {
        if (const Recordset master = store.Read("SELECT m.MobilePhone FROM Patient p JOIN Patient m ON m.PatientID = p.MasterPatientID "
                                                "WHERE p.PatientID = ?", {patient});
            !master.Text("MobilePhone").isEmpty())
            MoveReminders(patient, master.Text("MobilePhone"), MobilePhone(patient));
    }

    void NeedOne(const char *table, const char *flag, PatientID patient, ErrorNumber error)
    {
        if (store.Value(QString("SELECT COUNT(*) FROM %1 WHERE PatientID = ? AND %2 = 1").arg(table, flag), {patient}).toInt() > 1)
            throw ServerError(error);
    }

    int Save(const Ticket &ticket, const Recordset &rows, const std::function<int(Call &, PatientID)> &write)
    {
        Call call(store, ticket, 0, Call::Write);
        const PatientID patient = PatientOf(rows);
        if (!patient)
            return 0;
        Lock(patient);
        const int saved = write(call, patient);
        call.Commit();
        return saved;
    }
};
}

void AddEditPatient(Server &server)
{
    server.Provide<CoEditPatient, IEditPatient, EditPatientServer>();
}
