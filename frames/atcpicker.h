#pragma once
#include "core/facade/types.h"
#include "framework/storedposform.h"

class TZVTreeList;
class TZVTreeListRow;

// Lets the user choose a code of the drug classification: by code and description, or level by level.
//     TfrmATC dialog(this);
//     dialog.SetSession(session.ticket);
//     dialog.SetServerName(session.host);
//     if (dialog.ShowModal() == mrOk) ... dialog.GetATCCode()
class TfrmATC : public TZVStoredPosForm {
    Q_OBJECT

public:
    explicit TfrmATC(QWidget *owner);
    ~TfrmATC() override;

    void SetServerName(const QString &host) { host_ = host; }
    void SetSession(const Ticket &ticket) { ticket_ = ticket; }
    const QString &GetATCCode() const { return code_; }
    const QString &GetATCCodeDesc() const { return description_; }

protected:
    void showEvent(QShowEvent *event) override;

private:
    struct List;
    void Load();
    void Search();
    void LoadLevel(TZVTreeListRow *row);
    bool Choose();

    QString host_, code_, description_;
    Ticket ticket_;
    QTabWidget *pages_;
    QLineEdit *edtCode_, *edtDesc_;
    TZVTreeList *found_, *register_;
    std::unique_ptr<List> list_;
    bool isLoaded_ = false;
};
