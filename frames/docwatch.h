#pragma once
#include "core/session/party.h"
#include "framework/storedposform.h"

class Recordset;
class TZVDropDownMonthCalendar;

QString TrackingText(const Recordset &tracking);        // "by Strand, Bo from 2024-06-03 due 2024-06-07"; empty without a row

// The fields for the tracking of a document: by whom, from when and until when.
class TDocWatch : public QWidget {
    Q_OBJECT

public:
    explicit TDocWatch(QWidget *parent = nullptr);

    QCheckBox *const cbxWatch;
    QComboBox *const cbWatch;
    TZVDropDownMonthCalendar *const dtpFrom, *const dtpReadyBef;
    QPlainTextEdit *const memWComm;

    // The users on offer are those who may read that casebook. A new document has the id -1 until it is stored.
    void LoadWatch(const TZVParty &party, DataRowID document, CaseBookID caseBook);
    bool IsModified() const { return modified_; }
    void SaveWatch(DataRowID document);         // nothing unless it is modified; can be repeated after a failure

signals:
    void Changed();                     // by the user or by a template, not by loading

private:
    void TakeTick();

    UserID workFor_;
    bool loading_ = false, modified_ = false;
    QByteArray loaded_;                 // as it was stored then
};

// "Document tracking": if (TDocWatchForm(this, party, id, caseBook).ShowModal() == mrOk) it was stored.
class TDocWatchForm : public TZVStoredPosForm {
    Q_OBJECT

public:
    static constexpr int unchanged = 5;     // the result of OK when there was nothing to store
    // From a list of several patients' documents 'about' says which one this is.
    TDocWatchForm(QWidget *owner, const TZVParty &party, DataRowID document, CaseBookID caseBook, const QString &about = {});

    TDocWatch *const Watch;
    void reject() override;
};

constexpr int ncDocWatchChanged = 2025;     // the code of amNotifyCode on which the lists of tracked documents are read again
