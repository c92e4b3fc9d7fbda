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
