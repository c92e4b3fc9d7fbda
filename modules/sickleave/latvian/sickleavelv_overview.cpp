#include "modules/sickleave/latvian/sickleavelv_overview.h"
#include "controls/fields/monthcalendar.h"
#include "controls/recordheader.h"
#include "controls/richtext/richpreview.h"
#include "controls/style.h"
#include "core/base/text.h"
#include "core/facade/sickleavelv.h"
#include "core/session/codenumber.h"
#include "frames/casebookcommands.h"
#include "framework/storedposform.h"
#include "modules/record/printedrows.h"

namespace {
constexpr int longestChain = 3;         // the form has lines for so many periods
constexpr int imageExtension = 48;

class TFormCloseSickleave : public TZVStoredPosForm {
public:
    explicit TFormCloseSickleave(QWidget *owner) : TZVStoredPosForm(owner, "FormCloseSickleave")
    {
        setWindowTitle(TfrmSickLeaveLvOverView::tr("Close sickleave"));
        auto *const RadioGotowork = ui::MakeField<QRadioButton>("RadioGotowork", TZVSickLeaveLvData::WorkStatusText(swGotoWork));
        RadioGotowork->setChecked(true);
        setLayout(ui::column(RadioDisabilityContinues, RadioGotowork, CheckPrint,
                             ButtonRow({.okName = "ButtonOK", .cancelName = "ButtonCancel", .helpName = nullptr})));
        setMinimumWidth(280);
        RadioGotowork->setFocus();
    }

    QRadioButton *const RadioDisabilityContinues = ui::MakeField<QRadioButton>("RadioDisabilityContinues",
                                                                               TZVSickLeaveLvData::WorkStatusText(swDisabilityContinues));
    QCheckBox *const CheckPrint = ui::MakeField<QCheckBox>("CheckPrint", TfrmSickLeaveLvOverView::tr("Print"));
};

// A number of days that is worked out; a sheet without end has none.
template<class S> Column<S> DaysColumn(const QString &name, const QString &caption, std::function<std::optional<int>(const S &)> days)
{
    Column<S> column(name, caption, 50, &S::sequence, [days](const S &sheet) { return days(sheet) ? QString::number(*days(sheet)) : QString(); });
    column.order = [days](const std::vector<const S *> &rows) {
        std::vector<int> order(rows.size());
        std::iota(order.begin(), order.end(), 0);
        std::ranges::stable_sort(order, {}, [&](int row) { return days(*rows[row]); });
        return order;
    };
    return column;
}

std::optional<int> DayCount(const SickLeaveSheet &sheet)
{
    return sheet.end.IsEmpty() ? std::nullopt : std::optional(sheet.Days());
}

std::optional<int> DaysLeft(const SickLeaveSheet &sheet)
{
    return sheet.end.IsEmpty() || sheet.workStatus != swCannotDecide ? std::nullopt : std::optional(int(Today().ToQDate().daysTo(sheet.end.ToQDate())));
}
}

TfrmSickLeaveLvOverView::TfrmSickLeaveLvOverView(QWidget *parent) : RecordOverview(parent, tr("SickLeave (LV)"))
{
    using namespace ui;
    using S = SickLeaveSheet;
    using Data = TZVSickLeaveLvData;
    helpContext = 29001;
    const auto known = [](QString (*text)(int), int number, int otherwise) { return text(text(number).isEmpty() ? otherwise : number); };
    // Who stays at home for two ill children has a sheet for each. In the narrow column a long surname would hide which.
    const auto cause = [=](const S &s) { return (s.childName.section(", ", -1) + ' ' + known(Data::CauseText, s.cause, scOther)).trimmed(); };
    SetColumns({DateColumn(tr("Date"), 80),
                {"Sequence", tr("Recno"), 40, &S::sequence},
                {"FormType", tr("Lapa"), 30, &S::formType},
                Column<S>("Extension", tr("Extension"), 16, &S::extension, [](const S &) { return QString(); })
                    .Images(&ImageModule2().Common_Images16, [](const S &s) { return s.extension ? imageExtension : -1; }),
                {"ExtensionSeqID", tr("ExtSeqID"), 50, &S::extensionSeqID,
                 [](const S &s) { return s.extensionSeqID.isEmpty() ? QString() : s.extensionType + ", " + s.extensionSeqID; }},
                {"StartDate", tr("From"), 70, &S::start},
                {"EndDate", tr("To"), 70, &S::end},
                DaysColumn<S>("Count", tr("Count"), DayCount),
                {"SecondaryCode", tr("Diagnose"), 50, &S::secondaryCode},
                Column<S>("Cause", tr("Cause"), 80, &S::cause, cause).ByText(),
                Column<S>("WorkStatus", tr("Workstatus"), 70, &S::workStatus,
                          [=](const S &s) { return known(Data::WorkStatusText, s.workStatus, swGotoWork); }).ByText(),
                {"EmployerName", tr("Employer"), 70, &S::employerName},
                InitColumn(30),
                SignColumn(30),
                Column<S>("Comment", tr("Comment"), 120, &S::comment, [](const S &s) { return ReplaceLineBreaks(s.comment, " "); }).AutoWidth()});
    AddTool("btnExtend", tr("Extend"), "repeat", [this] {
        if (const S *const sheet = Current())
            OpenFrame(mcNew, vsNew, sheet->id, "Extend");
    }, ttNewFromSelected);
    AddTool("btnCloseSickleave", tr("Close sickleave"), "done", [this] { CloseSickLeave(); });

    ShowSlidePanel(column(group(tr("Sort order"), Order("rdoDescending", tr("Date descending"), newestFirst),
                                Order("rdoAscending", tr("Date ascending"), oldestFirst),
                                Order("rdoSequenceID", tr("SequenceID"), "OriginDataRowID DESC, DataRowID DESC"),
                                CheckLapaSort = MakeField<QCheckBox>("CheckLapaSort", tr("Group by Lapa")),
                                rdoLapaA = MakeField<QRadioButton>("rdoLapaA", tr("Lapa A")), rdoLapaB = MakeField<QRadioButton>("rdoLapaB", tr("Lapa B"))),
                          stretch()));
    rdoLapaA->setChecked(true);
    SetHidesRows(CheckLapaSort, false);
    auto *const forms = new QButtonGroup(this);
    for (QRadioButton *const form : {rdoLapaA, rdoLapaB}) {
        forms->addButton(form);
        form->setEnabled(false);
        on(CheckLapaSort, &QCheckBox::toggled, form, &QWidget::setEnabled);
    }
    for (QAbstractButton *const choice : std::initializer_list<QAbstractButton *>{CheckLapaSort, rdoLapaB})
        on(choice, &QAbstractButton::toggled, this, [this] { Refresh(); });
}

void TfrmSickLeaveLvOverView::Fill()
{
    RecordRows rows = LoadRows();
    rows.SetSort((!CheckLapaSort->isChecked() ? "" : rdoLapaB->isChecked() ? "FormType ASC, " : "FormType DESC, ") + order);
    ShowRows(rows);
}

bool TfrmSickLeaveLvOverView::MayExtend(const SickLeaveSheet &sheet) const
{
    int links = 0;
    for (const SickLeaveSheet &other : Rows->Records())
        if (other.origin == sheet.origin && (++links >= longestChain || other.id.value > sheet.id.value))
            return false;
    return sheet.workStatus == swCannotDecide && FrameData()->GetUser(sheet.ownedBy).userID == GetParty()->workFor.userID;
}

void TfrmSickLeaveLvOverView::UpdateButtons()
{
    RecordOverview::UpdateButtons();
    const SickLeaveSheet *const sheet = Current();
    if (!sheet || !MayExtend(*sheet))
        Tool("btnExtend")->setEnabled(false);
    Tool("btnCloseSickleave")->setEnabled(sheet && sheet->workStatus == swCannotDecide);
}

void TfrmSickLeaveLvOverView::CloseSickLeave()
{
    if (!Current())
        return;
    const DataRowID id = Current()->id;         // the list may be loaded again behind the dialog
    TFormCloseSickleave dialog(this);
    if (dialog.ShowModal() != mrOk)
        return;
    RecordRows sheet = Module().GetRow(id);
    sheet.Set("WorkStatus", int(dialog.RadioDisabilityContinues->isChecked() ? swDisabilityContinues : swGotoWork));
    sheet.Post();
    Module().SaveRows(sheet);
    PostDataRowUpdated(id);
    Refresh();
    if (dialog.CheckPrint->isChecked())
        Module().PrintSickLeave(Module().GetRow(id), sheet.Text("EmployerName"), false);
}

void TfrmSickLeaveLvOverView::Print()
{
    const QList<DataRow> ticked = CheckedRows();
    RecordRows rows = LoadRows();
    if (!ticked.isEmpty()) {
        rows.SetSort(order);
        rows.SetOnFilterRecord([&](const Recordset &row) { return std::ranges::count(ticked, row.Get<DataRowID>("DataRowID"), &DataRow::id) > 0; });
        rows.SetFiltered(true);
    }
    Module().PrintList(rows, ticked.isEmpty() ? Module().Info().list : Module().Info().card);
}

TfrmSickLeaveLvOverViewUser::TfrmSickLeaveLvOverViewUser(QWidget *parent) : RecordOverview(parent, tr("SickLeave (LV)"))
{
    using namespace ui;
    using S = SheetOfPatient;
    helpContext = 29001;
    SetMessageFlags(0x17C);                     // all that happens to sheets, in any casebook
    for (const char *const tool : {"btnNew", "btnEdit", "btnSign", "btnDelete"})
        delete Tool(tool);
    AddTool("btnOpenCasebook", tr("Open casebook"), "casebook", [this] { OpenSheetsCaseBook(); }, ttView);
    SetColumns({{"Created", tr("Date"), 95, &S::created, [](const S &s) { return ShownText(s.created.ToQDate()); }},
                {"Sequence", tr("Recno"), 50, &S::sequence},
                {"FormType", tr("Lapa"), 30, &S::formType},
                {"StartDate", tr("From"), 70, &S::start},
                {"EndDate", tr("To"), 70, &S::end},
                Column<S>("Patient", tr("Patient"), 200, &S::patientName,
                          [](const S &s) { return FormatCodeNumber(s.codeNumber, s.codeNumberType, s.birthDate) + ' ' + s.patientName; }).AutoWidth(),
                DaysColumn<S>("Count", tr("Count"), DayCount),
                {"SecondaryCode", tr("Diagnose"), 50, &S::secondaryCode},
                DaysColumn<S>("DaysLeft", tr("Days left"), DaysLeft),
                SignColumn(30),
                InitColumn(30)});
    const QString open = tr("Open"), closed = tr("Closed");
    Rows->group = [=](const S &s) { return s.workStatus == swCannotDecide ? open : closed; };
    Rows->headings = {{open, true, true}, {closed, true, true}};

    DateFrom = MakeField<TZVDropDownMonthCalendar>("DateFrom");
    DateTo = MakeField<TZVDropDownMonthCalendar>("DateTo");
    auto *const rbShowMine = MakeField<QRadioButton>("rbShowMine", tr("Show mine"));
    rbShowByUnit = MakeField<QRadioButton>("rbShowByUnit", tr("Show all for this unit"));
    rbShowMine->setChecked(true);
    SetHidesRows(rbShowMine, true);
    ShowSlidePanel(column(DateOrder("rdoDescending", "rdoAscending"),
                          group(tr("View"), above(tr("From:"), DateFrom), above(tr("To:"), DateTo), rbShowMine, rbShowByUnit), stretch()));
    for (const auto &[field, day] : {std::pair(DateFrom, Today().AddDays(-30)), {DateTo, Today()}}) {
        field->SetAllowEmpty(false);
        field->SetDate(day);
        on(field, &TZVDropDownMonthCalendar::EditValueChanged, this, [this] { Refresh(); });
    }
    on(rbShowByUnit, &QRadioButton::toggled, this, [this] { Refresh(); });
}

RecordRows TfrmSickLeaveLvOverViewUser::LoadRows()
{
    return Ask(&ISickLeaveLv::GetUserSickLeaves, FrameData()->unitID, GetParty()->GetCurrentUser().userID, DateFrom->GetDate(), DateTo->GetDate(),
               rbShowByUnit->isChecked());
}

void TfrmSickLeaveLvOverViewUser::Look(const SheetOfPatient &sheet, TZVTreeListRow &row)
{
    constexpr int date = 0, number = 1, daysLeft = 8;
    const auto mark = [&](int column, bool struckOut) {
        const QString text = row.GetText(column);
        TZVTreeListCell &cell = *row.GetCell(column);
        cell.SetText(text);
        cell.GetFont() = {.color = ::Look().warning, .strikeOut = struckOut};
    };
    row.SetCanCheck(false);
    if (DaysLeft(sheet).value_or(0) < 0)
        mark(daysLeft, false);
    if (sheet.deleted)
        for (const int column : {date, number})
            mark(column, true);
}

void TfrmSickLeaveLvOverViewUser::View()
{
    if (const SheetOfPatient *const sheet = Current())
        ExecuteCommand(OpenRecordCommand(sheet->patientID, sheet->caseBookID, GetModuleID(), sheet->id));
}

void TfrmSickLeaveLvOverViewUser::OpenSheetsCaseBook()
{
    if (const SheetOfPatient *const sheet = Current())
        ExecuteCommand(OpenCaseBookCommand(sheet->patientID, sheet->caseBookID, true));
}

void TfrmSickLeaveLvOverViewUser::Print()
{
    const auto told = ReadForPaper();
    RecordRows rows = LoadRows();
    rows.SetSort("Sequence ASC");
    QList<std::pair<QString, QString>> sources{{"PatientAge", "AgeInYears"}};       // printed name, and the server's
    for (const QString name : {"CareOf", "Address1", "Address2", "ZipCode", "City"})
        sources.append({"Patient" + name, name});
    for (const QString name : {"FormType", "Sequence", "ExtensionType", "ExtensionSeqID", "Extension", "PatientName", "EmployerName", "PreliminaryCode",
                               "SecondaryCode", "StartDate", "EndDate", "Comment", "Deleted"})
        sources.append({name, name});
    QList<FieldDef> fields{{"NumberOfDays", FieldType::Integer}};
    for (const auto &[name, source] : sources) {
        fields << rows.Fields().at(rows.Field(source));
        fields.last().name = name;
    }
    Recordset own(fields);
    rows.First();
    for (const SickLeaveSheet &sheet : Module().Read(rows)) {
        QVariantList values{DayCount(sheet) ? QVariant(sheet.Days()) : QVariant()};
        for (const auto &[name, source] : sources)
            values << rows.Value(source);
        own.AddRow(values);
        rows.Next();
    }
    TZVReportManager manager(GetParty(), "SickLeaveLv_Report1");
    const Recordset printed = PrintedRows(manager, own, rows);
    manager.AddMainDataSet("Sickleave", printed);
    manager.Execute();
}

void TfrmSickLeaveLvView::ShowVersion(int version)
{
    RecordView::ShowVersion(version);
    if (const RecordRows sheet = Module().GetRow(dataRowID, version); !sheet.IsEmpty()) {
        Module().AddFullPreview(FromRow<SickLeaveSheet>(sheet), *PreView);
        PreView->RichView1->Format();
    }
}

void TfrmSickLeaveLvView::Print()
{
    const RecordRows sheet = Module().GetRow(dataRowID, frmNotatInfo1->GetVersion());
    Module().PrintSickLeave(sheet, sheet.Text("EmployerName"), false);
}

QList<MiniGroup> TfrmSickLeaveLvMini::Load(int limit)
{
    MiniGroup group{.widths = {140, 90, 90}};
    for (const SickLeaveSheet &sheet : FromRows<SickLeaveSheet>(Module().OfPatient(&ISickLeaveLv::GetLatestSickLeaves, limit)))
        group.rows << QStringList{sheet.PeriodText(), QString("%1 %2, %3").arg(tr("Lapa"), sheet.formType).arg(sheet.sequence),
                                  sheet.extension ? tr(" Continuation") : QString()};
    return {group};
}

TZVSickLeaveLvSettingsFrame::TZVSickLeaveLvSettingsFrame(QWidget *parent) : RecordSettings(parent, tr("SickLeave (LV)"))
{
    using S = TZVSickLeaveLvSettings;
    helpContext = 29006;
    setLayout(ui::column(bind("chkSaveOnPrint", tr("Always print on save"), &S::savePrint),
                         bind("chkWarnNoDiagnosis", tr("Warn when diagnosis not stated"), &S::warnNoDiagnosis),
                         bind("chkWarnNoEmployer", tr("Warn when employer not  stated"), &S::warnNoEmployer), ui::stretch()));
}

#include "moc_sickleavelv_overview.cpp"
