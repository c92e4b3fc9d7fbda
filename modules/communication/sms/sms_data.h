#pragma once
#include "core/facade/sms.h"
#include "frames/rowcommand.h"
#include "frames/rowfilters.h"
#include "framework/personalmodule.h"

class TfrmPreViewRich;

enum SMSReceiver { toPatient, toRelative, toAddressPerson, toOther };

struct SMSRow : PatientOfRow {
    QString id, phoneNumber, text, description, comment;
    DateTime created;
    SMSReceiver receiver = toPatient;
    PatientID patientID;
    bool includesPatient = false, sent = false;

    static constexpr auto CommonFields() { return PatientFields(); }
    static constexpr auto Fields()
    {
        using S = SMSRow;
        return std::tuple{Field{"ID", &S::id}, Field{"PhoneNumber", &S::phoneNumber}, Field{"SMS", &S::text}, Field{"Description", &S::description},
                          Field{"Comment", &S::comment}, Field{"Created", &S::created}, Field{"ReceiverType", &S::receiver}, Field{"PatientID", &S::patientID},
                          Field{"IncludePatientInfo", &S::includesPatient}, Field{"Sent", &S::sent}};
    }
};

inline const RowCommand smsCommand{"SMSGUID"}, smsCopyCommand{"SMSGUID", "NEWCOPY|COPY"};

class TZVSMSData : public PersonalModule {
    Q_OBJECT

public:
    static constexpr ModuleInfo module{miSMS, mfMini | mfMyWork | mfCaseBook | mfPatAdmin};
    explicit TZVSMSData(QObject *container);

    static Recordset FillPreview(TfrmPreViewRich &preview, const QString &id);
    static QString ReceiverText(const SMSRow &sms);
    static QString FormatPatientText(const SMSRow &sms);                    // empty without a patient

    QWidget *CreateFrame(QWidget *parent, const TZVOpenModuleCommand &command, QObject *target) override;
};
