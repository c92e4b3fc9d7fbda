#pragma once
#include "core/facade/communication.h"
#include "core/session/ask.h"
#include "formats/messages/zrkmessage.h"
#include "server/msgout.h"
#include "tests/support/clinic/sampleclinic.h"

// A message that tells no record
inline int SendAlone(SampleClinic &clinic, const Ticket &ticket, const Outgoing &message)
{
    Call call(clinic.store, ticket, 0, Call::Write);
    const int id = CreateMessage(call, message);
    call.Commit();
    return id;
}

// Plays the message network's program, in a folder of the test's own.
class MessageFolders {
public:
    static constexpr char north[] = "0000000000031", south[] = "0000000000048";

    explicit MessageFolders(SampleClinic &clinic)
    {
        clinic.store.Begin(false);
        const QString setting = SystemSettingText(clinic.store, "Server") + "\nMessageFolder=" + root_.path();
        clinic.store.Rollback();
        clinic.Run("UPDATE SystemSetting SET Setting = ? WHERE Name = 'Server'", {qCompress(setting.toUtf8()).mid(4)});
        for (const char *unit : {north, south}) {
            QDir().mkpath(In(unit).path());
            QDir().mkpath(Out(unit).path());
        }
    }

    QDir In(const QString &unit = north) const { return root_.filePath(unit + "/in"); }
    QDir Out(const QString &unit = north) const { return IsSilent(unit) ? Away(unit) : root_.filePath(unit + "/out"); }
    // The clinic does not reach the folder, while the network still takes what lies there.
    bool IsSilent(const QString &unit = north) const { return QDir(Away(unit)).exists(); }
    bool SetSilent(bool isSilent) const
    {
        const QString out = root_.filePath(QString(north) + "/out");
        return isSilent ? QDir().rename(out, Away(north)) : QDir().rename(Away(north), out);
    }
    int Waiting(const QString &unit = north) const { return int(Out(unit).entryList(QDir::Files | QDir::Hidden).size()); }
    // Takes the first file out of "out"; empty without one.
    QByteArray Fetch(const QString &unit = north) const
    {
        QFile file(Out(unit).filePath(Out(unit).entryList({"*.xml"}).value(0, "none")));
        const QByteArray text = file.open(QFile::ReadOnly) ? file.readAll() : QByteArray();
        file.remove();
        return text;
    }
    void Deliver(const QByteArray &text, const QString &unit = north) const
    {
        QFile file(In(unit).filePath(QUuid::createUuid().toString() + ".xml"));
        if (file.open(QFile::WriteOnly))
            file.write(text);
    }
    // The receiver gets the first message and refuses it, and the user looks into the inbox.
    void Refuse() const
    {
        const auto sent = GetZRKMessage(LoadXMLBytes(Fetch())).Envelope();
        Deliver(Message("ZRKReceipt", "<Error>true</Error><OrgMessageID>" + sent.Message().ID() + "</OrgMessageID>", {}, sent.ToSystem().ID()));
        Ask(&ICommunication::GetInboxSummary);
    }

    // From City Clinic unless another system is named; the body is the content of the type's element.
    static QByteArray Message(const QString &type, const QString &body, const QString &header = {}, const QString &from = "ZRK-1", bool asksReceipt = false)
    {
        return QString("<ZRKMessage><Envelope><Message ID=\"%1\" Type=\"%2\" Aperak=\"%3\" Created=\"2024-05-06T07:08:09+02:00\"/>"
                       "<FromSystem ID=\"%4\"><Name>Sjöstaden</Name></FromSystem><ToSystem ID=\"%5\"><Name>Norra enheten</Name></ToSystem></Envelope>"
                       "<Header>%6</Header><Body><%2>%7</%2></Body></ZRKMessage>")
            .arg(QUuid::createUuid().toString(), type, asksReceipt ? "true" : "false", from, north, header, body).toUtf8();
    }

private:
    QString Away(const QString &unit) const { return root_.filePath(unit + "/out-away"); }

    QTemporaryDir root_;
};
