#pragma once
#include "frames/minis.h"
#include "frames/viewframe.h"
#include "modules/child_health/childcare/childcare_data.h"

class ChildCareViewer : public OfModule<TZVChildCareData, ViewFrame> {
protected:
    ChildCareViewer(QWidget *parent, const QString &caption, const ChildCareKind &kind, int help);
    Recordset ShowRow(int version) override { return Module().ShowRecord(*PreView, kind_, key.Text(), true, version); }
    void Edit() override { ReplaceFrame(*this, kind_.Command(vsEdit, key)); }

private:
    const ChildCareKind &kind_;
};

class TfrmChildCareView : public ChildCareViewer {
    Q_OBJECT

public:
    explicit TfrmChildCareView(QWidget *parent) : ChildCareViewer(parent, tr("View child care centre"), centreRegistrationKind, 123012) { SetCanPrint(true); }
    void Print() override { Module().PrintCentreRegistration(key.Text(), VersionInfo->GetVersion()); }
};

class TfrmChildCareAdmitView : public ChildCareViewer {
    Q_OBJECT

public:
    explicit TfrmChildCareAdmitView(QWidget *parent) : ChildCareViewer(parent, tr("View child health care"), admissionKind, 123010) {}
};

class TfrmChildCareCareView : public ChildCareViewer {
    Q_OBJECT

public:
    explicit TfrmChildCareCareView(QWidget *parent) : ChildCareViewer(parent, tr("View child care"), carePeriodKind, 123004) {}
};

// Minis

class ChildCarePeriodsMini : public GridMini {
protected:
    ChildCarePeriodsMini(QWidget *parent, const QString &caption, const ChildCareKind &kind) : GridMini(parent, caption), kind_(kind) {}
    QList<MiniGroup> Load(int limit) override;

private:
    const ChildCareKind &kind_;
};

class TfrmChildCareChildCareCenter : public ChildCarePeriodsMini {
    Q_OBJECT

public:
    explicit TfrmChildCareChildCareCenter(QWidget *parent) : ChildCarePeriodsMini(parent, tr("Child care center"), centreRegistrationKind) {}
};

class TfrmChildCareChildCare : public ChildCarePeriodsMini {
    Q_OBJECT

public:
    explicit TfrmChildCareChildCare(QWidget *parent) : ChildCarePeriodsMini(parent, tr("Child care"), carePeriodKind) {}
};

class TfrmChildCareAdmint_Mini : public GridMini {
    Q_OBJECT

public:
    explicit TfrmChildCareAdmint_Mini(QWidget *parent) : GridMini(parent, tr("Child health care")) { SetAllowsNew(true); }

protected:
    QList<MiniGroup> Load(int limit) override;
};
