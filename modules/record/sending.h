#pragma once
#include "core/base/record.h"
#include "core/facade/drmsgout.h"
#include "frames/outputs.h"

// The user's settings of the communication module; every module that sends reads them too.
struct TZVCommunicationSettings {
    bool confOutBox = false, confToSend = false;        // tell that a message was sent; that it was put on the "To send" list
    TermID defaDocHeader{-1}, defaGenRefHeader{-1}, defaRadResHeader{-1};       // of incoming documents, referrals and radiology results
    int inBoxSortDateIndex = 0, inBoxSortTimeIndex = 0;
    int outBoxSortDateIndex = 0;                        // of the "To send" list too
    CaseBookID defaCaseBook{-1};

    static constexpr auto Fields()
    {
        using S = TZVCommunicationSettings;
        return std::tuple{
            Field{"ConfOutBox", &S::confOutBox}, Field{"ConfToSend", &S::confToSend}, Field{"DefaDocHeader", &S::defaDocHeader},
            Field{"DefaGenRefHeader", &S::defaGenRefHeader}, Field{"DefaRadResHeader", &S::defaRadResHeader},
            Field{"InBoxSortDateIndex", &S::inBoxSortDateIndex}, Field{"InBoxSortTimeIndex", &S::inBoxSortTimeIndex},
            Field{"OutBoxSortDateIndex", &S::outBoxSortDateIndex}, Field{"DefaCaseBook", &S::defaCaseBook}};
    }

    static TZVCommunicationSettings Load();
    void Save() const;                                  // of what was loaded just before: other frames write here too
};

// Before an order says that the patient is pregnant: after the birth nobody may have ended the attention.
QString DoubtOfPregnancy(Recordset attentions);         // empty when there is none
bool IsStillPregnant(Recordset attentions);             // asks the user then

// Sends a record as it was loaded. When the user may not send for its owner, the record waits on the owner's "To send" list under the
// description. False: it is still to be sent by this user, who knows why; ProcessDataRow passes that on.
//     SendCommunicationMessage(dynamic_cast<IDRMsgOut &>(*CoLab::CreateRemote(host)), rows, xml, ...)
bool SendCommunicationMessage(IDRMsgOut &msgOut, const Recordset &record, const QString &messageXml, AddressID address, const QString &description,
                              int person = 0);
