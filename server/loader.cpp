#include "server/loader.h"
#include "core/base/moduleid.h"
#include "core/base/recordvalue.h"
#include "core/base/resources.h"
#include "server/areas/reports.h"
#include "server/likeness.h"
#include "server/session.h"

namespace {
const QDate written(2024, 6, 15);       // a Saturday: appointments keep their day of the week

// Loaded records are stored as written on their own date; else lists of what is new today would have them all.
class ClockAt {
public:
    explicit ClockAt(DateTime moment) { SetNow(moment); }
    ~ClockAt() { SetNow(EmptyDate); }
    Q_DISABLE_COPY_MOVE(ClockAt)
};

bool IsSample(Store &store)
{
    return SystemSetting(store, "Server").value("Sample") == "1";
}

// Whether the column names a person, by the UserDataID of the name and title at that time.
bool NamesPerson(const TableColumn &column)
{
    return column.type == ColumnType::Int && (column.table ? QString(column.table) == "UserData" : QString(column.name).endsWith("By"));
}

class Loader {
public:
    Loader(Server &server, Store &store, int weeks) : server_(server), store_(store), weeks_(weeks)
    {
        const QDate today = written.addDays(7 * weeks);
        schoolYear_ = today.year() - (today.month() < 8);
    }

    void Load(const QString &fileName)
    {
        folder_ = QFileInfo(fileName).dir();
        QJsonParseError error;
        const QByteArray text = Bytes(QFileInfo(fileName).absoluteFilePath());
        const QJsonObject content = QJsonDocument::fromJson(text, &error).object();
        if (error.error != QJsonParseError::NoError)
            throw Error(QString("%1, line %2: %3").arg(fileName).arg(text.left(error.offset).count('\n') + 1).arg(error.errorString()));
        const auto refuseSample = [&] {
            if (content["sample"].toBool() && !IsSample(store_))
                throw Error(fileName + ": This file belongs to the sample clinic, with invented drugs, users and patients. The files for a real one are in "
                                       "the folder \"clinic\" beside its folder");
        };
        if (!store_.IsEmpty())          // only the first load decides whether the store is a sample
            refuseSample();
        const QJsonObject tables = content["rows"].toObject();
        const int before = loaded_;
        for (auto table = tables.begin(); table != tables.end(); ++table)
            ForEach(fileName, table.key(), table.value().toArray(), [&](const QJsonObject &row) { LoadRow(table.key(), row); });
        ForEach(fileName, "records", content["records"].toArray(), [&](const QJsonObject &record) { LoadRecord(record); });
        // A row without the frame around it would leave the account open that it was to close.
        if (loaded_ == before)
            throw Error(fileName + R"(: There is no row in this file. Write {"rows": {"TABLE": [ROW, ROW]}})");
        RemoveFormerLines();
        records_.emplace_back(fileName, content["records"].toArray());
        if (content["renewReports"].toBool() && faults_.isEmpty())
            RenewReports(store_);
        if (faults_.isEmpty())
            refuseSample();
    }

    // After all files. Answers how many rows and records they have, without those that were left alone.
    int Finish()
    {
        const int loaded = loaded_ - leftAlone_;
        Discontinue();
        RememberBills();
        CheckReferences();
        LinkDoubles();
        CheckAccounts();
        CheckPrivate();
        if (!faults_.isEmpty())
            throw Error(faults_.join('\n'));
        return loaded;
    }

private:
    // The row that tells of a record's end takes the next number, which no file may still give away.
    void Discontinue()
    {
        for (const auto &[fileName, records] : records_)
            ForEach(fileName, "records", records, [&](const QJsonObject &record) {
                if (!record.contains("discontinued"))
                    return;
                const QJsonObject end = record["discontinued"].toObject();
                const RecordClass &type = server_.Class(record["class"].toInt());
                if (type.canceledError == erUndefined)
                    throw Error("Records of this class are not discontinued");
                const DateTime date = Read(ColumnType::Time, end["date"].toString()).value<DateTime>();
                const ClockAt clock(date);
                Call call(store_, UserID(end["user"].toInt(record["user"].toInt())), UnitID(record["unit"].toInt()));
                const DataRowID id(record["id"].toInt());
                const Recordset now = DataRows(call).Get(type, id);
                if (!now.IsNull("CancelDataRowID") && now.Date("CanceledDate") == date)         // when the file was loaded before
                    return;
                NeedKnown(now);
                const QString comment = end["comment"].toString(now.HasField(u"Comment") ? now.Text("Comment") : QString());
                DataRows(call).Cancel(type, id, now.Int("Version"), call.user, date, comment);
            });
    }

    // The store, too, refuses a reference to a missing row, but only at the end, and without naming file and row.
    void CheckReferences()
    {
        for (const auto &[named, place] : references_) {
            const auto &[table, id] = named;
            if (!faulty_.contains(named) && !store_.Value(QString("SELECT 1 FROM %1 WHERE %2 = ?").arg(table, server_.Tables().Get(table).columns.first().name), {id}).isValid())
                faults_ << QString("%1: No row of %2 has the number %3").arg(place, table).arg(id);
        }
    }

    // Each of two linked patients has the other's drugs and warnings, and nobody can be asked here. They are linked one after another, as in the client:
    // of three registrations with one name two may be twins. A double can stand in the files before his main registration.
    void LinkDoubles()
    {
        const char link[] = "UPDATE Patient SET MasterPatientID = ? WHERE PatientID = ?";
        for (const auto &[patient, wanted] : doubles_)
            store_.Run(link, {nullptr, patient});
        for (const auto &[patient, wanted] : doubles_) {
            const auto &[master, place] = wanted;
            try {
                const TZVPerson named = TZVPerson::FromRow(PatientSummary(store_, patient)), here = TZVPerson::FromRow(PatientSummary(store_, master));
                if (here && !IsSurelySame(store_, named, master))
                    throw Error(QString("%1 may be another person than %2. Leave this out of the row, and link them in the client")
                                    .arg(NameAndNumbers(named), NameAndNumbers(here)));
                NeedMaster(store_, patient, master);
                store_.Run(link, {master, patient});
            } catch (const Error &e) {
                faults_ << QString("%1: MasterPatientID: %2").arg(place, e.Text());
            }
        }
    }

    // With one wrong digit in the UserDataID of an account its user would sign under a colleague's name.
    void CheckAccounts()
    {
        for (auto account = accounts_.begin(); account != accounts_.end(); ++account)
            if (const QVariant name = store_.Value("SELECT d.Name FROM UserAccount a JOIN UserData d ON d.UserDataID = a.UserDataID "
                                                   "WHERE a.UserID = ? AND d.UserID <> a.UserID", {account.key()}); name.isValid())
                faults_ << QString("%1: The UserDataID is that of %2, who is another user").arg(account.value(), name.toString());
    }

    // A version that is stored already is not written again, so "Private" that was added to it in the file has no effect. Whoever loads the
    // file must not believe that the record is hidden now.
    void CheckPrivate()
    {
        for (auto hidden = hidden_.begin(); hidden != hidden_.end(); ++hidden)
            if (store_.Value("SELECT 1 FROM DataRow WHERE DataRowID = ? AND Private = 0 AND PrivateChanged IS NULL", {hidden.key()}).isValid())
                faults_ << QString("%1: The record with the id %2 was loaded before and is not private. Leave it there as it was and add the private "
                                   "one after it").arg(hidden.value()).arg(hidden.key());
    }

    void Refer(const TableColumn &column, int id)
    {
        if (column.table && column.type == ColumnType::Int && (id > 0 || !column.null))
            references_.try_emplace({column.table, id}, place_ + ": " + column.name);
    }

    // New rows get ids above those that the files have used.
    void Taken(const TableColumn &counter, int id)
    {
        if (id >= counter.firstID)
            store_.CountFrom(counter.name, id);
    }

    // Goes on after a faulty row, so that whoever wrote the file is told of all its faults at once.
    template<class F> void ForEach(const QString &fileName, const QString &what, const QJsonArray &items, F load)
    {
        const TableInfo *const table = server_.Tables().Find(what);
        for (int i = 0; i < items.size(); ++i) {
            const QJsonObject item = items[i].toObject();
            const std::pair<QString, int> key = table ? std::pair(table->name, item[table->columns.first().name].toVariant().toInt())
                                                      : std::pair(QString("DataRow"), item["id"].toInt());
            if (!table && faulty_.contains(key))        // the next version, or the end, of a record that could not be loaded
                continue;
            place_ = QString("%1, %2 %3").arg(fileName, what).arg(i + 1);
            try {
                ++loaded_;
                load(item);
            } catch (const std::exception &e) {
                faults_ << place_ + ": " + QString::fromUtf8(e.what());
                faulty_.insert(key);
                if (store_.HasFailed())
                    throw Error(faults_.join('\n'));
            }
        }
    }

    // The file lies beside the one that names it, or among the resources of the program.
    QByteArray Bytes(const QString &fileName) const
    {
        QFile file(folder_.filePath(fileName));
        if (!file.exists())
            file.setFileName(QDir(QCoreApplication::applicationDirPath()).filePath(fileName));
        if (!file.open(QFile::ReadOnly))
            throw Error(QString("%1: %2").arg(file.fileName(), file.errorString()));
        return file.readAll();
    }

    // What is no number would be stored as 0, and every word but "false" as a tick.
    static void NeedReadable(ColumnType type, const QJsonValue &value)
    {
        const QString text = value.toVariant().toString();
        bool isNumber = true;
        if (type == ColumnType::Bool && !QStringList{"0", "1", "false", "true"}.contains(text.toLower()))
            throw Error("Neither true nor false: " + text);
        if (type == ColumnType::Int && !value.isBool())
            text.toInt(&isNumber);
        else if (type == ColumnType::Real || type == ColumnType::Money)
            isNumber = qIsFinite(text.toDouble(&isNumber)) && isNumber;
        if (!isNumber)
            throw Error("No number: " + text);
    }

    QVariant Read(ColumnType type, const QJsonValue &value) const
    {
        if (value.isNull())
            return {};
        QString text = value.toString();
        if (type == ColumnType::Time || type == ColumnType::Day) {
            const bool stays = text.startsWith('=');
            const QDate day = QDate::fromString(text.mid(stays, 10), Qt::ISODate);
            const QString clock = text.mid(stays + 11);
            const QTime time = clock.isEmpty() ? QTime(0, 0) : QTime::fromString(clock, Qt::ISODate);
            if (!day.isValid() || !time.isValid())
                throw Error("No date: " + text);
            return QVariant::fromValue(DateTime(day, time).AddDays(stays ? 0 : 7 * weeks_));
        }
        if (type == ColumnType::Blob)        // a file, or settings as they are stored: zlib's own form, without the length of qCompress
            return text.startsWith('@') ? Bytes(text.mid(1)) : qCompress(text.toUtf8()).mid(4);
        static const QRegularExpression day(R"(\{(\d{4}-\d\d-\d\d)\})");
        for (QRegularExpressionMatch found; (found = day.match(text)).hasMatch();)
            text.replace(found.captured(), QDate::fromString(found.captured(1), Qt::ISODate).addDays(7 * weeks_).toString(Qt::ISODate));
        text.replace("{year}", QString::number(schoolYear_)).replace("{year+1}", QString::number(schoolYear_ + 1));
        const QJsonValue read = value.isString() ? QJsonValue(text) : value;
        NeedReadable(type, read);
        return read.toVariant();
    }

    // A new user whose rows were copied from a colleague's and kept a number would have signed all that the colleague has signed.
    void RefuseNumberOfColleague(const QString &table, const QJsonObject &row)
    {
        QString colleague;
        if (table == "UserAccount" && row.contains("Password") && row.contains("LoginName"))
            colleague = store_.Value("SELECT LoginName FROM UserAccount WHERE UserID = ? AND LoginFold <> ?",
                                     {row["UserID"].toVariant().toInt(), Store::Fold(row["LoginName"].toString())}).toString();
        else if (table == "UserData" && row.contains("UserID"))
            colleague = store_.Value("SELECT Name FROM UserData WHERE UserDataID = ? AND UserID <> ?",
                                     {row["UserDataID"].toVariant().toInt(), row["UserID"].toVariant().toInt()}).toString();
        if (!colleague.isEmpty())
            throw Error("This number is that of " + colleague + ". A new user needs a UserID and a UserDataID of his own");
    }

    // A wrong UserID in the row that closes an account would close none.
    void CheckLogin(const QJsonObject &row)
    {
        const int user = row["UserID"].toVariant().toInt();
        const QString login = row["LoginName"].toString();
        if (login.isEmpty() && !store_.Value("SELECT 1 FROM UserAccount WHERE UserID = ?", {user}).isValid())
            throw Error(QString("Nobody has the UserID %1. A new user needs a LoginName").arg(user));
        if (!login.isEmpty() && store_.Value("SELECT 1 FROM UserAccount WHERE LoginFold = ? AND UserID <> ?", {Store::Fold(login), user}).isValid())
            throw Error("The login name " + login + " is taken");
    }

    // A setting with a mistyped name or number would have no effect.
    static void CheckSetting(const QString &name, const QString &text)
    {
        static const QHash<QString, QStringList> settings{
            {"Clinic", {"TimeZone"}},
            {"Customer", {"CustomerID", "CustomerName"}},
            {"Document", {"SizeMaxLimit", "SizeWarningThreshold"}},
            {"Frameset", {"HelpURL"}},
            {"Server", {"CreatininAnalyses", "MessageFolder", "OnlineRegister", "OrganizationNrCodeSys", "OrganizationTypeCodeSys", "PasswordDays",
                        "PatientOverviewURL", "PrescriberCodeID", "Sample", "SessionMinutes", "WorkPlaceCodeID"}},
            {"Talon", {"NamespaceHost"}}};
        if (!settings.contains(name))
            throw Error("There is no setting " + name);
        for (const QString &line : text.split('\n', Qt::SkipEmptyParts)) {
            const QString key = line.section('=', 0, 0).trimmed(), value = line.section('=', 1).trimmed();
            if (!settings[name].contains(key))
                throw Error(QString("The setting %1 has no %2").arg(name, key));
            bool isNumber = false;
            value.toInt(&isNumber);
            if (!isNumber && (key == "SessionMinutes" || key == "PasswordDays"))
                throw Error(QString("%1 is a number, not %2").arg(key, value));
        }
    }

    // Records and logs name people by the numbers of UserData rows. With another name or title in such a row, what a user has signed as a
    // nurse would say that a doctor has signed it.
    void KeepNamesInRecords(const QJsonObject &row)
    {
        const int id = row["UserDataID"].toVariant().toInt();
        const Recordset now = store_.Read("SELECT Name, Title FROM UserData WHERE UserDataID = ?", {id});
        const auto changes = [&](const char *field) { return row.contains(field) && row[field].toString() != now.Text(field); };
        if (now.IsEmpty() || !(changes("Name") || changes("Title")))
            return;
        const QStringList unseen{"UserAccount", "UserData", "Session", "SettingBranch", "ErrorReport"};         // rows of a user who has only logged in
        for (const TableInfo &table : server_.Tables().Tables())
            for (const TableColumn &column : table.columns)
                if (NamesPerson(column) && !unseen.contains(table.name)
                    && store_.Value(QString("SELECT 1 FROM %1 WHERE %2 = ? LIMIT 1").arg(table.name, column.name) + Store::allRows, {id}).isValid())
                    throw Error(QString("There are rows of %1 with the name %2 and this title. Leave this row as it is, write a new one with another UserDataID, "
                                        "and name that in his UserAccount").arg(table.name, now.Text("Name")));
    }

    // Drawings have only the numbers of the pictures that are drawn on: on another body what was marked would stand elsewhere.
    void KeepFormerPicture(const TableInfo &table, const char *key, const char *picture, const QStringList &drawn, const QJsonObject &row)
    {
        const int id = row[key].toVariant().toInt();
        const Recordset now = store_.Read(QString("SELECT t.* FROM %1 t WHERE t.%2 = ?").arg(table.name, key), {id});
        if (now.IsEmpty() || !row.contains(picture) || now.Bytes(picture) == Read(ColumnType::Blob, row[picture]).toByteArray()
            || std::ranges::none_of(drawn, [&](const QString &each) {
                   return store_.Value(QString("SELECT 1 FROM %1 WHERE %2 = ? LIMIT 1").arg(each, key) + Store::allRows, {id}).isValid();
               }))
            return;
        const int former = store_.NextID(key);
        SqlColumns columns;
        for (const TableColumn &column : table.columns)
            columns.emplace_back(column.name, SqlValue::Of(column, QString(column.name) == key       ? QVariant(former)
                                                                   : QString(column.name) == "Active" ? QVariant(false)         // nobody chooses it any more
                                                                                                      : now.Value(column.name)));
        store_.Put(QString(table.name).toLatin1(), columns);
        for (const QString &each : drawn)
            store_.Run(QString("UPDATE %1 SET %2 = ? WHERE %2 = ?").arg(each, key) + Store::allRows, {former, id});
    }

    // All records of a patient go by the PatientID: with another person's name in that row they would be that person's records. So an identity
    // is changed in the client only, and identity numbers that the client refuses are refused here.
    void CheckIdentity(QJsonObject &row)
    {
        for (const char *const field : {"BirthDate", "Sex", "MasterPatientID"})         // an empty column of a list says nothing of him
            if (QStringList{"", "0", "-1"}.contains(row.value(field).toVariant().toString().trimmed()))
                row.remove(field);
        static const QRegularExpression letter("[\\p{L}?]");            // "?" is the name of who came unknown
        if (!row.value("Name").toVariant().toString().contains(letter))
            row.remove("Name");
        const int id = row.value("PatientID").toVariant().toInt();
        const Recordset now = store_.Read("SELECT PatientID, Name, Sex, CodeNumber, CodeNumberKey, BirthDate FROM Patient WHERE PatientID = ?", {id});
        if (rules_.empty())
            rules_ = CodeNumberRules(store_);
        QString number = row.value("CodeNumber").toVariant().toString().trimmed();
        const auto rule = std::ranges::find_if(rules_, [&](CodeNumberRule &each) { return each.Match(number, number); });
        const QString key = CodeNumberKey(number).Value().toString();
        if (!now.IsEmpty()) {
            // What the row does not say stays as it is. Without an identity number the PatientID stands for one: it tells which of two namesakes is meant.
            const bool hasNumber = row.contains("CodeNumber") && !(key.isEmpty() && now.IsNull("CodeNumberKey"));
            const TZVPerson here = TZVPerson::FromRow(now);
            TZVPerson named = here;
            named.codeNumber = hasNumber ? number : QString();
            if (row.contains("Name"))
                named.name = row.value("Name").toString();
            if (row.contains("BirthDate"))
                named.birthDate = Read(ColumnType::Day, row.value("BirthDate")).value<DateTime>();
            if (row.contains("Sex"))
                named.sex = row.value("Sex").toString();
            if ((hasNumber ? key != now.Text("CodeNumberKey") : named.name != here.name)
                || Compare(rules_, named, here, OtherCandidates(store_, named, here)) != Likeness::Same)
                throw Error(QString("The PatientID %1 is that of %2, and not of %3. Give this patient another one; an identity is changed in the client")
                                .arg(QString::number(id), NameAndNumbers(here), NameAndNumbers(named)));
            static const QRegularExpression whole("\\p{L}.*,.*\\p{L}{2}");      // the column of given names may be empty, filled up or hold initials
            if (here.name.contains(whole) && !row.value("Name").toString().contains(whole))
                row.remove("Name");
            row.remove("CodeNumber");
            row.remove("CodeNumberType");
            return;
        }
        if (!row.contains("Name"))
            throw Error("A new patient needs a Name");
        if (key.isEmpty() && !row.contains("BirthDate"))
            throw Error("A new patient needs a BirthDate or an identity number");
        row["CodeNumberType"] = key.isEmpty() ? "B" : "C";
        if (key.isEmpty()) {
            const TZVPerson named{.name = row.value("Name").toString(), .sex = row.value("Sex").toString(),
                                  .birthDate = Read(ColumnType::Day, row.value("BirthDate")).value<DateTime>()};
            for (const TZVPerson &other : row.contains("MasterPatientID") ? QList<TZVPerson>() : OtherCandidates(store_, named, {}))
                if (IsSurelySame(store_, named, other.patientID))
                    throw Error(QString("%1 has the PatientID %2 already. Write that, or name it as MasterPatientID; register a namesake of that day in the client")
                                    .arg(NameAndNumbers(named), QString::number(other.patientID.value)));
            return;
        }
        if (rule == rules_.end())
            throw Error("No CodeNumberType knows the identity number " + number);
        if (const QVariant other = store_.Value("SELECT PatientID FROM Patient WHERE CodeNumberKey = ?", {key}); other.isValid())
            throw Error(QString("The identity number %1 is that of the patient with the PatientID %2").arg(number, other.toString()));
        row["CodeNumber"] = number;
        DateTime born;
        QString sex;
        if (!row.contains("BirthDate") && rule->GetBirthDate(number, born))
            row["BirthDate"] = '=' + born.ToQDate().toString(Qt::ISODate);
        if (!row.contains("Sex") && rule->GetSex(number, sex))
            row["Sex"] = sex;
    }

    // What is stored of a Danish bill; nothing when there is none. Empty fields do not count: with a column that is added later, all loaded bills
    // would look as if somebody had worked on them.
    QByteArray StoredBill(int bill)
    {
        recordset::Writer content;
        for (const char *const table : {"EDkBill", "EDkPatientArticle", "EDkInvoiceBill"})
            for (Recordset rows = store_.Read(QString("SELECT t.* FROM %1 t WHERE t.EDkBillID = ? ORDER BY 1").arg(table), {bill}); !rows.Eof(); rows.Next())
                for (int field = 0; field < rows.FieldCount(); ++field) {
                    const TableColumn &column = *server_.Tables().Get(table).Find(rows.Fields()[field].name);
                    if (SqlValue::Of(column, rows.Value(field)).Value() != SqlValue::Of(column, {}).Value())
                        content.Put(rows.Fields()[field].type, rows.Value(field));
                }
        return content.Data();
    }

    // Whether somebody has worked here on the Danish bill that the row belongs to, since a file wrote it.
    bool IsWorkedOn(const QJsonObject &row)
    {
        const auto number = [&](const char *field) { return row.value(field).toVariant().toInt(); };
        const int ofLine = store_.Value("SELECT EDkBillID FROM EDkPatientArticle WHERE EDkPatientArticleID = ?", {number("EDkPatientArticleID")}).toInt();
        const int bill = row.contains("EDkBillID") ? number("EDkBillID") : ofLine;
        if (!bill)
            throw Error("Write the EDkBillID of the bill to which this row belongs");
        // Left alone, a new bill of the former program would be missing, or one of its lines.
        if (ofLine && ofLine != bill)
            throw Error(QString("This EDkPatientArticleID is that of a line of the bill %1. Leave the number of the line out").arg(ofLine));
        if (!workedOn_.contains(bill)) {
            const QByteArray loaded = store_.Value("SELECT Content FROM EDkLoadedBill WHERE EDkBillID = ?", {bill}).toByteArray(), now = StoredBill(bill);
            workedOn_[bill] = loaded != now;
            if (loaded.isEmpty() && !now.isEmpty())
                throw Error(QString("The clinic has a bill %1 that did not come from a file. Give this one, and its lines, another EDkBillID; but leave it out "
                                    "when it is the same bill, or it would be claimed twice").arg(bill));
        }
        return workedOn_[bill];
    }

    // A bill that is loaded again has the lines that its last file gives it, and none of its former ones. Lists of two months can both have it.
    void RemoveFormerLines()
    {
        for (auto bill = lines_.begin(); bill != lines_.end(); ++bill)
            store_.Run("DELETE FROM EDkPatientArticle WHERE EDkBillID = ? AND EDkPatientArticleID NOT IN ?", {bill.key(), SqlValue::List(bill.value())});
        lines_.clear();
    }

    void RememberBills()
    {
        for (auto bill = workedOn_.begin(); bill != workedOn_.end(); ++bill)
            if (!bill.value())
                store_.Put("EDkLoadedBill", {{"EDkBillID", bill.key()}, {"Content", StoredBill(bill.key())}});
    }

    void LoadRow(const QString &named, const QJsonObject &fields)
    {
        const TableInfo *table = server_.Tables().Find(named);
        if (!table)
            throw Error("No such table");
        // Lists that come out of a database often have small letters only, and must pass the same checks.
        const QString name = table->name;
        QJsonObject row;
        for (auto field = fields.begin(); field != fields.end(); ++field) {
            const TableColumn *column = table->Find(field.key());
            row[column ? QString(column->name) : field.key()] = field.value();
        }
        RefuseNumberOfColleague(name, row);
        if (name == "UserAccount")
            CheckLogin(row);
        if (name == "UserData")
            KeepNamesInRecords(row);
        if (name == "SystemSetting")
            CheckSetting(row.value("Name").toString(), row.value("Setting").toString());
        if (const int module = row.value("ModuleID").toVariant().toInt(); name == "UserModule" && ModuleIDIntToName(module) == ModuleIDToName(miNone))
            throw Error(QString("There is no module %1").arg(module));
        // The next collective bill would claim once more what a former program has claimed.
        if (name == "EDkBill" && !row.value("Closed").toString().isEmpty() && !row.contains("EDkCollectiveBillID"))
            throw Error("This bill is completed. Write the EDkCollectiveBillID with which it was claimed, or null when the next one is to claim it");
        if (name == "UserAccount" && row.contains("UserDataID"))
            accounts_[row["UserID"].toVariant().toInt()] = place_;
        if (name == "CodeNumberType")
            rules_.clear();
        if (name == "Patient")
            CheckIdentity(row);
        if (row.contains("Password")) {
            if (row["Password"].toString().isEmpty())
                throw Error("Write a first password");
            row["PasswordHash"] = HashPassword(row["Password"].toString());
            row.remove("Password");
        }
        if (const TableColumn *counter = table->Counter()) {
            if (!row.contains(counter->name))
                row[counter->name] = store_.NextID(counter->name);
            else
                Taken(*counter, row[counter->name].toVariant().toInt());
        }
        if (table->Find("EDkBillID") && IsWorkedOn(row)) {
            ++leftAlone_;
            return;
        }
        SqlColumns columns;
        for (auto field = row.begin(); field != row.end(); ++field) {
            const TableColumn *column = table->Find(field.key());
            if (!column)
                throw Error("No column " + field.key());
            try {
                columns.emplace_back(column->name, SqlValue::Of(*column, Read(column->type, field.value())));
            } catch (const Error &e) {
                throw Error(field.key() + ": " + e.Text());
            }
            Refer(*column, columns.back().second.Value().toInt());
        }
        if (row.contains("CodeNumber") && table->Find("CodeNumberKey"))
            columns.emplace_back("CodeNumberKey", CodeNumberKey(row["CodeNumber"].toString()));
        if (name == "DocForm" && row.contains("Form"))
            KeepFormerForm(store_, row["DocFormID"].toVariant().toInt(), Read(ColumnType::Blob, row["Form"]).toByteArray());
        if (name == "DrawImage")
            KeepFormerPicture(*table, "ImageID", "Image", {"DrawingImage", "DrawingItem", "DrawTemplateImage", "DrawTemplateItem"}, row);
        if (name == "DrawSymbol")
            KeepFormerPicture(*table, "SymbolID", "Symbol", {"DrawingItem", "DrawTemplateItem"}, row);
        if (columns.empty())
            throw Error("An empty row");
        // A link that stands already can be one that a user was asked about.
        const PatientID patient(row.value("PatientID").toVariant().toInt()), master(row.value("MasterPatientID").toVariant().toInt());
        const PatientID linked(master ? store_.Value("SELECT MasterPatientID FROM Patient WHERE PatientID = ?", {patient}).toInt() : 0);
        if (linked && linked != master)
            throw Error(QString("MasterPatientID: This patient is linked to %1 already. A link is ended in the client")
                            .arg(NameAndNumbers(TZVPerson::FromRow(PatientSummary(store_, linked)))));
        if (master && !linked)
            doubles_[patient] = {master, place_};
        if (name == "EDkPatientArticle" && row.contains("EDkBillID"))
            lines_[row["EDkBillID"].toVariant().toInt()] << row["EDkPatientArticleID"].toVariant().toInt();
        KeepCount(*table, columns);
        store_.Put(name.toLatin1(), columns);
        if (name == "SystemSetting" && row["Name"] == "Clinic")
            CheckTimeZone();
    }

    // The file has the last receipt or invoice of the day when it was written. Counted from there, two patients would get the same number.
    void KeepCount(const TableInfo &table, SqlColumns &columns) const
    {
        static const QStringList counts{"LastNumber", "LastInvoiceNr", "LastSequence"};
        const auto count = std::ranges::find_if(columns, [](const auto &column) { return counts.contains(column.first); });
        if (count == columns.end())
            return;
        QStringList keys;
        SqlValues values;
        for (const auto &[name, value] : columns)
            if (table.Find(name)->key) {
                keys << QString("%1 = ?").arg(name);
                values << value;
            }
        const int now = store_.Value(QString("SELECT %1 FROM %2 WHERE %3").arg(count->first, table.name, keys.join(" AND ")), values).toInt();
        count->second = std::max(now, count->second.Value().toInt());
    }

    // Without a known zone every desk would go by its own clock, or all by Greenwich time.
    void CheckTimeZone()
    {
        const QString zone = SystemSetting(store_, "Clinic").value("TimeZone");
        if (zone.isEmpty() || QTimeZone(zone.toLatin1()).territory() == QLocale::AnyTerritory)
            throw Error(QString("No country has the time zone \"%1\". Write it as in Europe/Copenhagen").arg(zone));
    }

    // The value of a field as the store keeps it: a day has no time, and the number 0 of an address is null.
    QVariant Kept(const QString &table, const Recordset &rows, int row, const QString &field) const
    {
        const QVariant value = rows.ValueAt(row, rows.Field(field));
        for (const QString &each : {table, QString("DataRowVersion"), QString("DataRow")})
            if (const TableColumn *column = server_.Tables().Get(each).Find(field)) {
                const QVariant kept = SqlValue::Of(*column, value).Value();
                return column->type == ColumnType::Int && column->null && (kept == 0 || kept == -1) ? QVariant() : kept;
            }
        return value;
    }

    // Whether one of these rows says what the file does.
    bool Holds(const QString &table, const Recordset &rows, const QJsonObject &fields) const
    {
        Recordset file(rows.Fields());
        file.Append();
        Write(file, fields);
        for (int row = 0; row < rows.RowCount(); ++row)
            if (std::ranges::all_of(fields.keys(), [&](const QString &name) {
                    // These may differ: people may have another name by now, and users mark and sign a version without changing it.
                    return name.endsWith("By") || name == "Private" || name == "Draft" || Kept(table, file, 0, name) == Kept(table, rows, row, name);
                }))
                return true;
        return false;
    }

    bool IsStored(DataRows &rows, const RecordClass &type, const Recordset &version, const QJsonObject &record) const
    {
        const QJsonObject fields = record["fields"].toObject();
        if (!Holds(type.table, version, fields) || (fields["SignedBy"].toInt() && version.IsNull("SignedBy")))
            return false;
        const QJsonArray lists = record["children"].toArray();
        const QList<Recordset> children = rows.Children(type, version);
        for (int child = 0; child < children.size(); ++child)
            for (const QJsonValue &item : lists[child].toArray()) {
                QJsonObject row = item.toObject();
                if (type.children[child].firstID)
                    row.remove(type.children[child].key);       // the row was given another key
                if (!Holds(type.children[child].name, children[child], row))
                    return false;
            }
        return true;
    }

    // Refuses a record that a user has changed. Versions that come from a file are told from the user's by their date: they were created on
    // the date of the record.
    void NeedKnown(const Recordset &now) const
    {
        const int id = now.Int("DataRowID"), known = known_.value(id);
        const int loaded = store_.Value("SELECT COUNT(*) FROM DataRowVersion WHERE DataRowID = ? AND Version > ? AND Created = DataDate", {id, known}).toInt();
        if (!known || known + loaded != now.Int("LastVersion"))
            throw Error(QString("The record with the id %1 is there already and says something else. A file changes nothing that a user may have written. "
                                "To correct what a file wrote, leave it there as it was and add the corrected record after it").arg(id));
    }

    void LoadRecord(const QJsonObject &record)
    {
        const RecordClass &type = server_.Class(record["class"].toInt());
        QJsonObject fields = record["fields"].toObject();
        const ClockAt clock(Read(ColumnType::Time, fields["DataDate"]).value<DateTime>());
        Call call(store_, UserID(record["user"].toInt()), UnitID(record["unit"].toInt()));
        DataRows rows(call);
        const DataRowID id(record["id"].toInt());
        const PatientID patient(record["patient"].toInt());
        const CaseBookID casebook(record["casebook"].toInt());
        if (!id)
            throw Error("A record needs an id above 0");
        const Recordset there = store_.Read("SELECT RecordClass, PatientID, JournalTypeID, CancelsDataRowID FROM DataRow WHERE DataRowID = ?", {id});
        if (!there.IsEmpty() && (there.Int(0) != type.number || there.Get<PatientID>(1) != patient || there.Get<CaseBookID>(2) != casebook || !there.IsNull(3)))
            throw Error(QString("The id %1 is that of a record of another patient, casebook or class").arg(id.value));
        Taken(*server_.Tables().Get("DataRow").Counter(), id.value);
        Refer(*server_.Tables().Get("DataRow").Find("PatientID"), patient.value);
        Recordset main = rows.Get(type, id);        // a second record with the same id is the next version of the first
        const bool isNew = main.IsEmpty();
        int &known = known_[id.value];
        const QJsonValue wasPrivate = private_.value(id.value), isPrivate = fields.contains("Private") ? fields["Private"] : wasPrivate;
        private_[id.value] = isPrivate;
        hidden_.remove(id.value);
        if (isPrivate.toVariant().toBool())
            hidden_.insert(id.value, place_);
        for (int version = known + 1; !isNew && version <= main.Int("LastVersion"); ++version)
            if (IsStored(rows, type, rows.GetVersion(type, id, version), record)) {
                known = version;
                return;
            }
        if (!isNew)
            NeedKnown(main);
        known = isNew ? 1 : main.Int("LastVersion") + 1;
        // A correction with the same "Private" as before leaves the mark that a user has given since.
        if (isPrivate == wasPrivate)
            fields.remove("Private");
        if (isNew)
            main = rows.New(type, patient, casebook, call.unit);
        Write(main, fields);
        QList<Recordset> children = rows.Children(type, main);
        const QJsonArray lists = record["children"].toArray();
        for (int child = 0; child < children.size(); ++child)
            for (const QJsonValue &row : lists[child].toArray()) {
                children[child].Append();
                Write(children[child], row.toObject());
            }
        call.newRecord = id;
        rows.Save(type, main, children);
    }

    QVariant Read(const Recordset &rows, QJsonObject::const_iterator field) const
    {
        const FieldType type = rows.Fields()[rows.Field(field.key())].type;
        return Read(type == FieldType::DateTime ? ColumnType::Time : type == FieldType::Blob ? ColumnType::Blob : ColumnType::Text, field.value());
    }

    void Write(Recordset &rows, const QJsonObject &fields) const
    {
        for (auto field = fields.begin(); field != fields.end(); ++field)
            rows.Set(field.key(), Read(rows, field));
        rows.Post();
    }

    Server &server_;
    Store &store_;
    const int weeks_;
    int schoolYear_ = 0;
    QDir folder_;
    QList<std::pair<QString, QJsonArray>> records_;
    QString place_;                     // file, table and row that are being loaded
    int loaded_ = 0;
    int leftAlone_ = 0;                 // rows of bills that somebody has worked on
    QHash<int, bool> workedOn_;         // by the number of a bill of these files: whether somebody has worked on it
    QHash<int, QList<int>> lines_;      // by the number of a bill: its lines in the present file
    QStringList faults_;
    std::set<std::pair<QString, int>> faulty_;          // by table and number: rows that could not be loaded
    std::vector<CodeNumberRule> rules_; // read when the first patient needs them
    std::map<std::pair<QString, int>, QString> references_;     // by table and number: the place in the files that names this row first
    std::map<PatientID, std::pair<PatientID, QString>> doubles_;        // the main registration of each, and the place in the files that names it
    QHash<int, QString> accounts_;      // by UserID: the place in the files that tells under which name the user signs
    QHash<int, int> known_;             // by the id of a record: its last version that these files contain
    QHash<int, QJsonValue> private_;    // by the id of a record: its last "Private" in these files
    QHash<int, QString> hidden_;        // by the id of a record: the place in the files that makes it private
};

int Load(Server &server, Store &store, const QStringList &files, int weeks, bool onlyIntoEmpty)
{
    store.Begin(true);
    try {
        store.RefuseNewer(store.Value(Store::countSteps).toInt());
        if (onlyIntoEmpty && !store.IsEmpty()) {
            store.Rollback();
            return 0;
        }
        // Links point to this casebook type, so every clinic has it.
        store.Put("JournalType", {{"JournalTypeID", patientAdministration}, {"Name", "Patientadministration"}, {"Active", true}});
        const bool wasEmpty = store.IsEmpty(), wasSample = IsSample(store);
        Loader loader(server, store, weeks);
        for (const QString &file : files)
            loader.Load(file);
        const int loaded = loader.Finish();
        // A real clinic would keep the users of the sample, whose passwords everybody knows.
        if (wasSample && !IsSample(store))
            throw Error("This store holds the sample clinic; move it away before a real one is set up");
        if (!wasEmpty && !wasSample && IsSample(store))
            throw Error("This is a real clinic; everybody knows the passwords of the sample's users");
        store.Commit();
        return loaded;
    } catch (...) {
        store.Rollback();
        throw;
    }
}
}

int LoadFiles(Server &server, Store &store, const QStringList &files)
{
    return Load(server, store, files, 0, false);
}

void LoadSample(Server &server, Store &store, SampleDates dates)
{
    const QDir folder(ResourceFile("sample"));
    QStringList files;
    for (const QString &name : folder.entryList({"*.json"}, QDir::Files, QDir::Name))
        if (dates == SampleDates::Moved || !name.endsWith("-history.json"))
            files << folder.filePath(name);
    Load(server, store, files, dates == SampleDates::Moved ? int(written.daysTo(Today().ToQDate()) / 7) : 0, true);
}
