#include "controls/getdate.h"
#include "controls/layout.h"
#include "controls/monthcalendar.h"
#include "controls/recordheader.h"
#include "controls/timepicker.h"
#include "tests/screens/screens.h"

namespace {
const DateTime june14(QDate(2024, 6, 14), QTime(9, 30));

QWidget *Headers(OpenCaseBook &book)
{
    const DataRowID first = book.AddFinding("Hosta", june14, true), second = book.AddFinding("Feber", june14);
    book.ChangeFinding(first, "Torrhosta");
    auto *page = new QWidget;
    auto *box = new QVBoxLayout(page);
    for (const auto &[row, version, edit] : {std::tuple(first, 1, false), {first, 2, false}, {second, 1, false}, {second, 1, true}}) {
        auto *header = new TfrmNotatInfo;
        header->SetParty(&book.party);
        header->SetEditMode(edit);
        box->addWidget(header);
        header->LoadFromRecordset(book.findings.GetDataRowVersion(row, version));
    }
    return page;
}

QWidget *DateForm(OpenCaseBook &book)
{
    auto *form = new TfrmGetDate_WokFor;
    form->SetFrameData(&book.session);
    form->SetCaseBookID(book.party.GetCaseBookID());
    form->SetPatientID(book.party.GetPatient().patientID);
    form->SetWorkForUser(book.party.workFor.userDataID);
    form->SetDateTime(june14);
    form->SetUseTime(true);
    form->SetPrivateOption(2);
    form->SetMode(2);
    form->Init();
    return form;
}

QWidget *Calendar()
{
    auto *calendar = new TZVMonthCalendar;
    calendar->SetWeekNumbers(true);
    calendar->SetShowToday(true);
    calendar->SetDate(Today().AddDays(5));
    calendar->SetOnGetBoldDays([](int) { return QList<int>{3, 12, 20}; });
    return calendar;
}

const Screen headers("record-headers", InCaseBook(Headers), {1000, 260});
const Screen dateForm("date-form", InCaseBook(DateForm));
const Screen calendar("calendar", Calendar);
}
