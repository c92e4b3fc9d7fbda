#pragma once
#include "frames/editframe.h"
#include "modules/child_health/childcare/addresschoice.h"
#include "modules/child_health/childcare/childcare_data.h"

class TZVPatientAddressCard;

// What the three editors share: the child, a period, an address from a list and a comment.
class ChildCareEditor : public EditFrame {
    Q_OBJECT

protected:
    ChildCareEditor(QWidget *parent, const Captions &captions, const ChildCareKind &kind, AddressChoice::Kind address);

    template<class W> W *Watched(W *field) { return changes_.Watch(field), field; }     // a change of it is a change of the record

    Recordsets NewRows() override;
    Recordsets LoadRows() override { return {kind_.Read(key.Text())}; }
    void ShowRows() override;                           // overrides call these three, too
    bool MayBeSaved() override;
    void WriteRows(Recordsets &copies) override;
    std::optional<RowKey> StoreRows(const Recordsets &copies) override;
    void Announce(bool isNew) override;

    TZVDropDownMonthCalendar *const ddcalRegistered, *const ddcalDischarged;
    QPlainTextEdit *const memInfoComment;
    AddressChoice *const address_;

private:
    const ChildCareKind &kind_;
    ui::Changes changes_;
};

// The registration at a child care centre.
class TfrmChildCareEdit : public ChildCareEditor {
    Q_OBJECT

public:
    explicit TfrmChildCareEdit(QWidget *parent);

protected:
    void ShowRows() override;
    bool MayBeSaved() override;
    void WriteRows(Recordsets &copies) override;
    std::optional<RowKey> StoreRows(const Recordsets &copies) override;
    void UpdateButtons() override;

private:
    void ShowResponsibles();
    void FindChild();

    TZVPatientAddressCard *const PatientAddressCard;
    QPushButton *const btnPatient;
    QComboBox *const cboResponsible;
    int responsible_ = 0;               // at his centre
};

// The registration to child health care.
class TfrmChildCareAdmitEdit : public ChildCareEditor {
    Q_OBJECT

public:
    explicit TfrmChildCareAdmitEdit(QWidget *parent);

protected:
    void ShowRows() override;
    bool MayBeSaved() override;
    void WriteRows(Recordsets &copies) override;

private:
    ui::Item Finding(const char *name, const QString &caption, const char *field);
    void EnableDischarge();

    QCheckBox *const chkDischarge, *const chkAdopted, *const chkFoster;
    TZVDropDownMonthCalendar *const ddcalPKU;
    QLineEdit *const txtChildOrder;
    QList<std::pair<const char *, QButtonGroup *>> findings_;       // by field
};

// A period of child care.
class TfrmChildCareCareEdit : public ChildCareEditor {
    Q_OBJECT

public:
    explicit TfrmChildCareCareEdit(QWidget *parent);

protected:
    void ShowRows() override;
    bool MayBeSaved() override;
    void WriteRows(Recordsets &copies) override;

private:
    void EnableAddress();

    QCheckBox *const chkOther;
    std::map<QString, QLineEdit *> other_;              // by field
};
