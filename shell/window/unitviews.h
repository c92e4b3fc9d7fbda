#pragma once
#include "core/session/party.h"
#include "framework/storedposform.h"

class TfrmMain;
class TZVDropDownButton;
class TZVFramesetContainer;

// Asks why the user opens what the patient has made private to other units.
class TfrmUnitPrivate : public TZVStoredPosForm {
    Q_OBJECT

public:
    explicit TfrmUnitPrivate(QWidget *owner = nullptr);
    void SetComment(const QString &text) { memComment->setPlainText(text); }
    QString GetComment() const { return memComment->toPlainText(); }
    QString GetReasonCode() const { return rdoEmergensy->isChecked() ? "E" : "C"; }         // an emergency, or consent

private:
    void UpdateControls();

    QRadioButton *const rdoConcent, *const rdoEmergensy;
    QPlainTextEdit *const memComment;
};

// The two buttons beside the patient's name with which a casebook shows the entries of other units, and the private ones among them.
class UnitViews : public QObject {
    Q_OBJECT

public:
    explicit UnitViews(TfrmMain &main);
    void Restore(TZVFramesetContainer &container);      // after a new login the server knows nothing of it

private:
    bool AskUnitPrivateReason(TZVParty &party);
    void FillUnits(TZVDropDownButton &button, bool isPrivate);
    void ApplyUnits(const TZVDropDownButton &button, bool isPrivate);

    TfrmMain &main_;
};
