#pragma once
#include "frames/listof.h"
#include "frames/minis.h"
#include "frames/viewframe.h"
#include "framework/ofmodule.h"
#include "modules/communication/sms/sms_data.h"

class TZVDropDownMonthCalendar;

class TfrmSMSOverView : public OfModule<TZVSMSData, ListOf<SMSRow>> {
    Q_OBJECT

public:
    TfrmSMSOverView(QWidget *parent, bool isMyWork);

protected:
    std::vector<SMSRow> Load() override;
    void Preview(const SMSRow &sms) override { TZVSMSData::FillPreview(*PreView, sms.id); }
    void DeleteRows(const std::vector<SMSRow> &rows) override;
    void UpdateButtons() override;

private:
    static QList<Column<SMSRow>> Columns();

    QRadioButton *const RBtnDescending;
    QCheckBox *const CheckBoxFilter;
    TZVDropDownMonthCalendar *const CalendarFromDate, *const CalendarToDate;
};

class TfrmSMSView : public ViewFrame {
    Q_OBJECT

public:
    explicit TfrmSMSView(QWidget *parent);
    void GetDataRowLinks(TZVDataRowLinkList &links) override;

protected:
    Recordset ShowRow(int version) override;
    void UpdateButtons() override;

private:
    SMSRow sms_;
};

class TfrmSMSMini : public OfModule<TZVSMSData, GridMini> {
    Q_OBJECT

public:
    explicit TfrmSMSMini(QWidget *parent);
    void NewDataRow() override { OpenFrame(mcNew, vsNew); }

protected:
    QList<MiniGroup> Load(int limit) override;
};
