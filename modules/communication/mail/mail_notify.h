#pragma once
#include "core/base/record.h"
#include "framework/storedposform.h"

struct TZVMailSettings {
    int interval = 7;                   // minutes between two looks for new mail
    bool notifyHigh = true, notifyNormal = false, notifyLow = false;
    bool soundOn = false;
    QString soundAlias = "MailBeep";

    QString GetImportanceFilter() const { return QString(notifyHigh ? "H" : "") + (notifyNormal ? "N" : "") + (notifyLow ? "L" : ""); }
    static auto Fields()
    {
        using S = TZVMailSettings;
        return std::tuple{Field{"NInterval", &S::interval}, Field{"NHigh", &S::notifyHigh}, Field{"NNormal", &S::notifyNormal}, Field{"NLow", &S::notifyLow},
                          Field{"SoundOn", &S::soundOn}, Field{"SelSound", &S::soundAlias}};
    }
};

// The server announces a message once, to whichever container asks first: through this the others hear of it. "My work" owns it.
class TZVMailNotify : public QObject {
    Q_OBJECT

public:
    using QObject::QObject;
    TZVMailSettings settings;

signals:
    void NotifyPatient(PatientID patient);
};

inline QPointer<TZVMailNotify> MailNotify;

QStringList SoundAliases();
void PlaySoundAlias(const QString &alias);      // returns at once; silence without that sound or without a loudspeaker

// At once, or, while somebody writes, in his next pause: a key that is pressed while a window opens reaches none, and "100" becomes "10".
void InPauseOfWriting(QObject *owner, std::function<void()> work);

// "Open" closes it with mrYes.
class TfrmNotifyPopUp : public TZVStoredPosForm {
    Q_OBJECT

public:
    TfrmNotifyPopUp(QWidget *owner, bool mayOpen);

protected:
    bool event(QEvent *event) override;

private:
    QPointer<QWidget> writing_;         // the window in which somebody writes when it comes
};
