#include "intsrv/datapars.h"
#include "core/base/convert.h"
#include "core/base/files.h"
#include "core/base/tags.h"

using ZRKDeInsXML::TXMLZRKINSCOMDOC;

namespace {
const QString stateVersion = "1.04";

struct StateTag {
    const char *name;
    QString (*value)(const TXMLZRKINSCOMDOC &state);
};
constexpr StateTag stateTags[] = {
    {"ZRK_STATUS", [](auto &s) { return s.HEAD().ZRKSTATUS(); }},
    {"USER_NAME", [](auto &s) { return s.HEAD().USER().NAME(); }},
    {"USER_LOGINNAME", [](auto &s) { return s.HEAD().USER().LOGINNAME(); }},
    {"USER_ID", [](auto &s) { return QString::number(s.HEAD().USER().ID()); }},
    {"USER_CODENUMBER", [](auto &s) { return s.HEAD().USER().CODENUMBER(); }},
    {"USER_ADMINLEVEL", [](auto &s) { return s.HEAD().USER().ADMINLEVEL(); }},
    {"MESSAGE_DATE", [](auto &s) { return s.HEAD().MESSAGE().DATE(); }},
    {"MESSAGE_TIME", [](auto &s) { return s.HEAD().MESSAGE().TIME(); }},
    {"UNIT_ID", [](auto &s) { return QString::number(s.HEAD().UNIT().ID()); }},
    {"CUSTOMER_ID", [](auto &s) { return s.HEAD().CUSTOMER().ID(); }},
    {"CUSTOMER_NAME", [](auto &s) { return s.HEAD().CUSTOMER().NAME(); }},
    {"SOFTWARE_VER", [](auto &s) { return s.HEAD().SOFTWARE().VERSION(); }},
    {"SOFTWARE_NAME", [](auto &s) { return s.HEAD().SOFTWARE().NAME(); }},
    {"PARTY_TYPE", [](auto &s) { return s.PARTY().type(); }},
    {"PATIENT_NAME", [](auto &s) { return s.PARTY().PATIENT().NAME(); }},
    {"PATIENT_BIRTHDATE", [](auto &s) { return s.PARTY().PATIENT().BIRTHDATE(); }},
    {"PATIENT_CODENUMBER", [](auto &s) { return s.PARTY().PATIENT().CODENUMBER().VALUE(); }},
    {"PATIENT_CODENUMBER_TYPE", [](auto &s) { return s.PARTY().PATIENT().CODENUMBER().TYPE(); }},
    {"PATIENT_ID", [](auto &s) { return QString::number(s.PARTY().PATIENT().ID()); }},
    {"PATIENT_SEX", [](auto &s) { return s.PARTY().PATIENT().SEX(); }},
    {"CARELIABLE_NAME", [](auto &s) { return s.PARTY().CARELIABLE().NAME(); }},
    {"CARELIABLE_CODENUMBER", [](auto &s) { return s.PARTY().CARELIABLE().CODENUMBER(); }},
    {"CARELIABLE_ID", [](auto &s) { return QString::number(s.PARTY().CARELIABLE().ID()); }},
    {"JOURNAL_NAME", [](auto &s) { return s.PARTY().JOURNAL().NAME(); }},
    {"JOURNAL_ID", [](auto &s) { return QString::number(s.PARTY().JOURNAL().ID()); }},
    {"JOURNAL_STATUS", [](auto &s) { return s.PARTY().JOURNAL().STATUS(); }},
    {"JOURNAL_ALLOWNEW", [](auto &s) { return VarToText(s.PARTY().JOURNAL().ALLOWNEW()); }},
    {"JOURNAL_ALLOWEDIT", [](auto &s) { return VarToText(s.PARTY().JOURNAL().ALLOWEDIT()); }},
};

// The tags of a record have the names of its fields, with one old slip that templates have learnt.
struct RecordTags {
    const char *prefix;
    Recordset (*read)(TZVIntSrvFacade &server, const TXMLZRKINSCOMDOC &state);
    QStringList fields;
};
const QStringList addressFields = {"ADDRESSPHONE", "CAREOF", "ADDRESS1", "ADDRESS2", "ZIPCODE", "CITY", "DISTRICT", "STATE", "CITYCODE",
                                   "DISTRICTCODE", "STATECODE", "COUNTRY", "ADDRESSTYPE"};
const QStringList userFields = {"TITLE", "INITIAL", "PHONENUMBER", "MOBILEPHONE", "EMAIL", "PAIGER"};
const RecordTags recordTags[] = {
    {"PATIENT_ACTIVEADDRESS_", [](auto &server, auto &s) { return server.GetPatientActiveAddress(PatientID(s.PARTY().PATIENT().ID())); }, addressFields},
    {"PATIENT_", [](auto &server, auto &s) { return server.GetPatientRecord(PatientID(s.PARTY().PATIENT().ID())); },
     QStringList{"TITLE", "NMARK", "DECEASED", "MARTIALSTATUS", "INTERPRETERNEEDED", "HOMEPHONE", "MOBILEPHONE", "EMAIL", "WORKPHONE",
                 "LANGUAGE", "NATIONALITY"} + addressFields},
    {"USER_", [](auto &server, auto &s) { return server.GetUserRecord(UserID(s.HEAD().USER().ID())); }, userFields},
    {"CARELIABLE_", [](auto &server, auto &s) { return server.GetUserRecord(UserID(s.PARTY().CARELIABLE().ID())); }, userFields},
    {"UNIT_", [](auto &server, auto &s) { return server.GetUnitRecord(UnitID(s.HEAD().UNIT().ID())); },
     {"NAME", "ADDRESS1", "ADDRESS2", "ZIPCODE", "CITY", "COUNTRY", "STATE", "PHONENUMBER", "FAXNUMBER", "EMAIL", "HOMEPAGE", "EID"}},
};

struct CodeTag {
    const char *name;
    QString (*code)(TZVIntSrvFacade &server, const TXMLZRKINSCOMDOC &state, const QString &system);
};
constexpr CodeTag codeTags[] = {
    {"USER_CODESYS", [](auto &server, auto &s, auto &system) { return server.GetUserCode(system, UserID(s.HEAD().USER().ID())); }},
    {"CARELIABLE_CODESYS", [](auto &server, auto &s, auto &system) { return server.GetUserCode(system, UserID(s.PARTY().CARELIABLE().ID())); }},
    {"PATIENT_CODESYS", [](auto &server, auto &s, auto &system) { return server.GetPatientCode(system, PatientID(s.PARTY().PATIENT().ID())); }},
    {"UNIT_CODESYS", [](auto &server, auto &s, auto &system) { return server.GetUnitCode(system, UnitID(s.HEAD().UNIT().ID())); }},
};

constexpr std::pair<const char *, const char *> aliases[] = {{"P_A_", "PATIENT_ACTIVEADDRESS_"}, {"P_", "PATIENT_"}, {"U_", "USER_"}, {"C_", "CARELIABLE_"}};

QString FullName(const QString &name)
{
    for (const auto &[alias, full] : aliases)
        if (name.startsWith(QLatin1String(alias)))
            return full + name.mid(qsizetype(strlen(alias)));
    return name;
}

// Help for those who write templates. It names some tags that there never were.
constexpr const char *tagList[] = {
    "USER_NAME", "USER_ID", "USER_CODENUMBER", "USER_ADMINLEVEL", "USER_LOGINNAME", "USER_TITLE", "USER_INITIAL", "USER_PHONENUMBER", "USER_MOBILEPHONE",
    "USER_EMAIL", "USER_PAIGER", "CARELIABLE_NAME", "CARELIABLE_CODENUMBER", "CARELIABLE_ID", "CARELIABLE_TITLE", "CARELIABLE_INITIAL",
    "CARELIABLE_PHONENUMBER",
    "CARELIABLE_MOBILEPHONE", "CARELIABLE_EMAIL", "CARELIABLE_PAIGER", "MESSAGE_DATE", "MESSAGE_TIME", "SOFTWARE_VER", "SOFTWARE_NAME", "SOFTWARE_EXENAME",
    "PARTY_TYPE", "PATIENT_NAME", "PATIENT_BIRTHDATE", "PATIENT_CODENUMBER", "PATIENT_CODENUMBER_TYPE", "PATIENT_ID", "PATIENT_SEX", "PATIENT_TITLE",
    "PATIENT_NMARK", "PATIENT_DECEASED", "PATIENT_MARTIALSTATUS", "PATIENT_INTERPRETERNEEDED", "PATIENT_HOMEPHONE", "PATIENT_MOBILEPHONE", "PATIENT_EMAIL",
    "PATIENT_WORKPHONE", "PATIENT_ADDRESSPHON", "PATIENT_CAREOF", "PATIENT_ADDRESS1", "PATIENT_ADDRESS2", "PATIENT_ZIPCODE", "PATIENT_CITY", "PATIENT_DISTRICT",
    "PATIENT_STATE", "PATIENT_COUNTRY", "PATIENT_CITYCODE", "PATIENT_DISTRICTCODE", "PATIENT_STATECODE", "PATIENT_ADDRESSTYPE", "PATIENT_ADDRESSPHONE",
    "PATIENT_LANGUAGE", "PATIENT_NATIONALITY", "PATIENT_ACTIVEADDRESS_CAREOF", "PATIENT_ACTIVEADDRESS_ADDRESS1", "PATIENT_ACTIVEADDRESS_ADDRESS2",
    "PATIENT_ACTIVEADDRESS_ZIPCODE", "PATIENT_ACTIVEADDRESS_CITY", "PATIENT_ACTIVEADDRESS_DISTRICT", "PATIENT_ACTIVEADDRESS_STATE",
    "PATIENT_ACTIVEADDRESS_COUNTRY", "PATIENT_ACTIVEADDRESS_CITYCODE", "PATIENT_ACTIVEADDRESS_DISTRICTCODE", "PATIENT_ACTIVEADDRESS_STATECODE",
    "PATIENT_ACTIVEADDRESS_ADDRESSTYPE", "PATIENT_ACTIVEADDRESS_ADDRESSPHONE", "UNIT_ID", "UNIT_NAME", "UNIT_ADDRESS1", "UNIT_ADDRESS2", "UNIT_ZIPCODE",
    "UNIT_CITY", "UNIT_COUNTRY", "UNIT_STATE", "UNIT_PHONENUMBER", "UNIT_FAXNUMBER", "UNIT_EMAIL", "UNIT_HOMEPAGE", "UNIT_DISTRICTNAME", "UNIT_DISTRICTNAME",
    "UNIT_COUNTYNAME", "UNIT_CONTYCODE", "UNIT_EID", "JOURNAL_ID", "JOURNAL_NAME", "JOURNAL_STATUS", "JOURNAL_ALLOWEDIT", "JOURNAL_ALLOWNEW", "ZRK_STATUS",
    "WINDOW_TEMPDIR", "WINDOW_TEMPFILENAME.xxx", "WINDOW_TEMPFILENAMEANDDIR.xxx", "REGIST.key.name ", "DOCVER", "FACADE", "USER_CODESYS.xxxx",
    "CARELIABLE_CODESYS.xxxx", "PATIENT_CODESYS.xxxx",
};

QString TempFolder()
{
    return QFileInfo(TZVTempFile("tmp").GetFileName()).path() + '/';
}
}

bool TdaDataPars::LoadState(const QString &text)
{
    const QString version = text.section("<DOCVER>", 1).section("</DOCVER>", 0, 0);
    if (version != stateVersion) {
        if (CommandHandler)
            CommandHandler("ERROR, Parser ver:" + stateVersion + " ,XMLDoc ver:" + version);
        return false;
    }
    state_ = GetZRKINSCOMDOC(LoadXMLText(text));
    server_.emplace(GetTicket(), GetFacadeHost());
    return true;
}

QString TdaDataPars::Parse(QString text)
{
    if (!server_)
        return text;
    TZVStringPars tags;
    tags.Separator = '.';
    tags.OnTag = [this](const QString &name, const QString &argument, QString &value) {
        try {
            value = ResolveTag(name, argument);
        } catch (const std::exception &) {
            value = "Err:" + name;
        }
        return true;
    };
    tags.Parse(text);
    return text;
}

QString TdaDataPars::ResolveTag(const QString &tag, const QString &argument)
{
    if (tag == "SOFTWARE_EXENAME")
        return state_.HEAD().SOFTWARE().EXENAME();
    if (tag == "SOFTWARE_PATH")
        return QFileInfo(state_.HEAD().SOFTWARE().EXENAME()).path() + '/';
    if (tag == "WINDOW_TEMPDIR")
        return TempFolder();
    if (tag == "WINDOW_TEMPFILENAME" || tag == "WINDOW_TEMPFILENAMEANDDIR")
        return GetTempFileName(argument, tag.endsWith("ANDDIR"));
    if (tag == "ZRK_APPDATAPATH")
        return GetUserDataFolder();
    if (tag == "DOCVER")
        return stateVersion;
    if (tag == "INTSRVVER")
        return IntSrvVersion;
    if (tag == "LIST_OF_TAGS") {
        QString list;
        for (const char *name : tagList)
            list += QString("<#%1>\r\n").arg(name);
        return GuardValue(list);
    }

    const QString name = FullName(tag);
    for (const StateTag &known : stateTags)
        if (name == QLatin1String(known.name))
            return GuardValue(known.value(state_));
    for (const CodeTag &known : codeTags)
        if (name == QLatin1String(known.name))
            return GuardValue(known.code(*server_, state_, PlainValue(argument)));
    for (const RecordTags &record : recordTags) {
        const QString field = name.mid(qsizetype(strlen(record.prefix)));
        if (!name.startsWith(QLatin1String(record.prefix)) || !record.fields.contains(field))
            continue;
        const Recordset row = record.read(*server_, state_);
        return GuardValue(field == "INTERPRETERNEEDED" ? VarToText(row.Bool("InterpreterNeeded")) : row.Text(field == "PAIGER" ? QString("Pager") : field));
    }
    return {};
}

// Two tags with one extension mean the same file, so that one text can name it as file and as program.
QString TdaDataPars::GetTempFileName(const QString &extension, bool withFolder)
{
    if (!lastName_.isEmpty() && extension == lastExtension_)
        return lastName_;
    const QString name = NewRecordFileName(extension);
    lastExtension_ = extension;
    return lastName_ = withFolder ? name : name.mid(name.lastIndexOf('/'));
}
