#include "controls/addresscards.h"
#include "controls/fields/getdate.h"
#include "controls/fields/monthcalendar.h"
#include "controls/fields/termeditors.h"
#include "controls/layout.h"
#include "controls/recordheader.h"
#include "controls/richtext/richpreview.h"
#include "controls/style.h"
#include "controls/versioninfo.h"
#include "frames/attatchments.h"
#include "frames/patientcards.h"
#include "frames/propertydialog.h"
#include "frames/selectusers.h"
#include "tests/screens/screens.h"

namespace {
QString Tr(const char *text) { return QCoreApplication::translate("screens", text); }
DateTime June14() { return DateTime(QDate(2024, 6, 14), QTime(9, 30)); }

QWidget *Headers(OpenCaseBook &book)
{
    const DataRowID first = book.AddFinding("Hosta", June14(), true), second = book.AddFinding("Feber", June14());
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
    form->SetDateTime(June14());
    form->SetUseTime(true);
    form->SetPrivateOption(2);
    form->SetMode(2);
    form->Init();
    return form;
}

QWidget *DatePopUp(OpenCaseBook &book)
{
    auto *form = TZVfrmPopUp::CreatePopUp(nullptr);
    form->SetContents(DateForm(book));
    return form;
}

QWidget *Calendar()
{
    auto *calendar = new TZVMonthCalendar;
    calendar->SetWeekNumbers(true);
    calendar->SetDate(Today().AddDays(5));
    calendar->SetOnGetBoldDays([](int) { return QList<int>{3, 12, 20}; });
    return calendar;
}

// A preview strip with a record, one of its kind inside of it, and a deleted one.
QWidget *Previews(OpenCaseBook &book)
{
    const DataRowID id = book.AddFinding("Hosta", June14());
    auto *strip = new QWidget;
    auto *box = new QVBoxLayout(strip);
    QImage photo(64, 80, QImage::Format_RGB32);
    photo.fill(QColor("#BCDADD"));
    auto *preview = new TfrmDataRowPreViewRich;
    preview->BeginUpdate();
    preview->SetImage(Icon("diagnosis"));
    preview->SetCaption("Kroniskt förmaksflimmer");
    preview->LoadDataRowInfo(book.findings.GetDataRow(id));
    preview->SetPrivate(true);
    preview->SetTextRow(0, "Code:", "I48.2");
    preview->SetTextRow(1, "Since:", "2024");
    preview->AddTextRow("Comment:",
                        "Waran insatt 2024-06-14. INR om en vecka, mål 2,0–3,0. Patienten informerad om blödningsrisk och om "
                        "vilka läkemedel han inte får ta samtidigt.\r\nNäciet uz atkārtotu vizīti pēc 14 dienām. <b>x</b>");
    preview->AddTextRow("Regarding:", "Open the health issue", "miHealthIssue;mcView", 1);
    const RichTable table = preview->AddTableRow("Dosage:").AddTable(2, 2);
    for (int i = 0; i < 4; ++i)
        table.Cell(i / 2, i % 2).AddText(QStringList{"Morning", "2 tablets", "Evening", "1 tablet"}[i]);
    auto *inner = new TfrmDataRowPreViewRich;
    inner->SetImage(Icon("prescription"));
    inner->SetCaption("Warfarin 2,5 mg");
    inner->SetSignState(0);
    inner->SetTextRow(0, "Text:",
                      "1 tablett klockan 18 varje dag, därefter enligt ordinationskort. Nästa kontroll bokas av mottagningen, "
                      "som ringer i god tid före besöket.");
    preview->AddControlRow("Drug:", inner);
    preview->GetTable().Merge(0, 3, 3, 1);
    preview->GetTable().Cell(0, 3).AddPicture(photo, rpText);
    preview->EndUpdate();
    auto *deleted = new TfrmDataRowPreViewRich;
    deleted->SetImage(Icon("note"));
    deleted->SetCaption("Anteckning");
    deleted->SetTextRow(0, "Text:", "Written at the wrong patient.");
    deleted->SetTextRow(1, "Comment:", "It stays readable.");
    deleted->Deleted = true;
    box->addWidget(preview);
    box->addWidget(deleted);
    box->addStretch(1);
    return strip;
}

QWidget *Cards(OpenCaseBook &book)
{
    using namespace ui;
    auto *patient = new TZVPatientAddressCard, *dead = new TZVPatientAddressCard;
    for (auto [card, id] : {std::pair(patient, 516), {dead, 518}}) {
        InitPatientCard(card);
        TZVPatient data = book.session.LoadPatient(PatientID(id));
        data.interpreterNeeded = data.isPrivate = id == 516;
        FillPatientCard(card, data);
    }
    auto *user = new TZVUserCard;
    user->SetName(book.session.user.name);
    user->SetTitle(book.session.user.title);
    user->SetUnit("Norra enheten");
    user->SetPhone("08-465 004 20");
    auto *tree = new TZVAttatchmentTree;
    tree->AddLink({CaseBookID(7), DataRowID(1), PatientID(516), miDiagnose, "Diagnosis", "2024-06-14 Kroniskt förmaksflimmer"});
    tree->AddLink({CaseBookID(7), DataRowID(2), PatientID(516), miLab, "Lab result", {}});
    tree->AddLink({CaseBookID(13), DataRowID(-1), PatientID(516), miNone, {}, {}});
    tree->setMaximumHeight(100);
    auto *table = new QTableWidget(4, 2);
    table->setHorizontalHeaderLabels({Tr("Term"), Tr("Value")});
    const QStringList terms{"Smoking", "2024-06-14", "Weight", "Allergies"}, values{"Never", "2024-06-14", "82,5", "Pollen;Nuts"};
    for (int row = 0; row < 4; ++row) {
        table->setItem(row, 0, new QTableWidgetItem(terms[row]));
        table->setItem(row, 1, new QTableWidgetItem(values[row]));
    }
    auto *editor = new TZVTermEditor(table);
    editor->SetOnGetValues([](const QModelIndex &cell) {
        CellInput input = QList{CellInput::SingleValue, CellInput::Date, CellInput::Number, CellInput::MultipleValues}[cell.row()];
        input.values = QStringList{"Never", "Daily", "Pollen", "Nuts"};
        return input;
    });
    for (int row = 0; row < 4; ++row)
        table->openPersistentEditor(table->item(row, 1));
    auto *version = new TfrmVersionInfo;
    Recordset row({{"Version", FieldType::Integer}, {"CreatedBy", FieldType::Integer}, {"Created", FieldType::DateTime}});
    row.AddRow({2, 100012, QVariant::fromValue(June14())});
    version->ShowVersion(row);
    auto *frame = new QWidget;
    frame->setLayout(areas(page(group(Tr("Patient"), patient), group(Tr("Deceased"), dead), group(Tr("Care provider"), user),
                                group(Tr("Linked records"), tree), group(Tr("Values"), table)), version));
    return frame;
}

QWidget *Patients(OpenCaseBook &)
{
    auto *cards = new TfrmPatientCards;
    for (const int patient : {514, 515, 516})
        cards->AddPatient(PatientID(patient));
    cards->SetEditable(true);
    return cards;
}

QWidget *Attatchments(OpenCaseBook &)
{
    auto *frame = new TfrmAttatchments;
    frame->patientID = PatientID(516);
    TZVDataRowLinkList links;
    for (const char *text : {"2024-06-14 Kroniskt förmaksflimmer", "2024-03-11 Diabetes mellitus typ 2 utan komplikationer"})
        *links.AddLink() = {CaseBookID(7), DataRowID(int(qHash(text)) & 0xffff), PatientID(516), miDiagnose, {}, text};
    frame->PasteLinks(links);
    frame->Tree->setCurrentItem(frame->Tree->topLevelItem(0)->child(0));
    return frame;
}

QWidget *SelectUsers(OpenCaseBook &book)
{
    auto *users = new TframeSelectUsers;
    users->SetSelectedUsers({{book.session.user.name, book.session.user.userID}, {"Olof Ström", UserID(18)}});
    users->Prepare();
    return users;
}

QWidget *Property(OpenCaseBook &book)
{
    auto *dialog = new TfrmProperty;
    dialog->setWindowTitle(Tr("User"));
    dialog->SetProperties({"Init=" + book.session.user.initial, "Title=" + book.session.user.title, "Name=" + book.session.user.name});
    return dialog;
}

const Screen patientCards("patient-cards", InCaseBook(Patients), {560, 200});
const Screen attatchments("attatchments", InCaseBook(Attatchments), {420, 200});
const Screen selectUsers("select-users", InCaseBook(SelectUsers), {475, 360});
const Screen property("property-dialog", InCaseBook(Property));
const Screen cards("record-cards", InCaseBook(Cards), {700, 800});
const Screen previews("record-previews", InCaseBook(Previews), {820, 500});
const Screen headers("record-headers", InCaseBook(Headers), {1000, 260});
const Screen dateForm("date-form", InCaseBook(DateForm));
const Screen datePopUp("date-popup", InCaseBook(DatePopUp));
const Screen calendar("calendar", Calendar);
}
