#include "modules/planner/waiting/waitinglist.h"
#include "controls/imagelists.h"
#include "controls/layout.h"
#include "controls/lists/listdrag.h"
#include "core/base/dates.h"
#include "core/session/codenumber.h"
#include "modules/planner/data/plannercalls.h"
#include "modules/planner/data/plannersettings.h"
#include "modules/planner/data/plannersource.h"
#include "modules/planner/data/unitscache.h"
#include "modules/planner/patient/bookingrows.h"
#include "modules/planner/waiting/sortlist.h"
#include "modules/planner/waiting/waitingplace.h"

namespace {
constexpr int allCategories = -100, colLeft = 8;
constexpr char priorities[] = "HNL";

// By the header that was clicked
constexpr const char *sortFields[] = {"DESCRIPTION", nullptr, "CATEGORYID", "PRIORITY", nullptr, "BOOKFROM", "CALLED", "BOOKBEFORE", nullptr};

double SortValue(const ListedPlace &place, int column)
{
    const double values[] = {double(place.descriptionRank), 0, double(place.category.value), double(QLatin1StringView(priorities).indexOf(place.priority)), 0,
                             place.bookFrom.Value(), place.called.Value(), place.bookBefore.Value()};
    return values[column];
}

void Sort(std::vector<ListedPlace> &places, const QList<TZVSortList::Key> &keys)
{
    QList<std::pair<int, bool>> columns;
    for (const TZVSortList::Key &key : keys)
        for (int column = 0; column < int(std::size(sortFields)); ++column)
            if (sortFields[column] && key.field == sortFields[column])
                columns.emplace_back(column, key.descending);
    std::vector<std::pair<std::vector<double>, size_t>> order(places.size());
    for (size_t i = 0; i < places.size(); ++i) {
        order[i].second = i;
        for (const auto &[column, descending] : columns)
            order[i].first.push_back(SortValue(places[i], column) * (descending ? -1 : 1));
    }
    std::ranges::sort(order);
    std::vector<ListedPlace> sorted;
    sorted.reserve(places.size());
    for (const auto &[values, index] : order)
        sorted.push_back(std::move(places[index]));
    places = std::move(sorted);
}

QString Days(DateTime from, DateTime to)
{
    return from.IsEmpty() || to.IsEmpty() ? QString() : QString::number(qRound(to.Day() - from.Day()));
}
}

QList<Column<ListedPlace>> TfrmplannerWaitingList::Columns()
{
    using P = ListedPlace;
    using C = Column<P>;
    const ImageList *const images = &ImageModule2().Common_Images16;
    const auto none = [](const P &) { return QString(); };
    QList<C> columns{
        C("description", tr("Description"), 250, &P::description, [](const P &place) { return place.description.trimmed(); }).AutoWidth(),
        C("links", tr("Attachment"), 20, &P::id, none).Images(images, [](const P &place) { return place.dataRowCount ? piAttachment : -1; }),
        {"category", tr("Category"), 80, &P::category,
         [](const P &place) { return place.category ? FrameData()->GetTerm(place.category).termName : QString(); }},
        C("priority", tr("Prio"), 30, &P::priority, none).Images(images, [](const P &place) { return PriorityImage(place.priority); }),
        {"waited", tr("Waited"), 50, &P::waitedSince, [](const P &place) { return Days(place.waitedSince, Today()); }},
        {"from", tr("Call / book"), 90, &P::bookFrom, [](const P &place) { return DateToDisplayString(false, place.bookFrom); }},
        {"called", tr("Called"), 40, &P::called, [](const P &place) { return QString(place.called.IsEmpty() ? "" : "X"); }},
        {"before", tr("Book before"), 90, &P::bookBefore, [](const P &place) { return DateToDisplayString(false, place.bookBefore); }},
        {"left", tr("Left"), 50, &P::bookBefore, [](const P &place) { return Days(Today(), place.bookBefore); }}};
    for (C &column : columns)
        column.alignment = column.name == "waited" || column.name == "left" ? 1 : column.name == "called" ? 2 : 0;
    return columns;
}

TfrmplannerWaitingList::TfrmplannerWaitingList(QWidget *parent)
    : OfModule(parent, tr("Waiting list"), Columns(), &ListedPlace::id, editPlaceCommand), cmbWaitinglist(ui::MakeField<QComboBox>("cmbWaitinglist")),
      cmbCategory(ui::MakeField<QComboBox>("cmbCategory")), cmbPriority(ui::MakeField<QComboBox>("cmbPriority")),
      chkShowCalled(ui::MakeField<QCheckBox>("chkShowCalled", tr("Show called"))), ZVSortList1(new TZVSortList)
{
    using P = ListedPlace;
    helpContext = 116008;
    SetCanPrint(true);
    SetMessageFlags(hfAnyParty);
    AddTool(ttNew, [this] { OpenPlace(editPlaceCommand, mcNew, vsNew, {}); });
    AddTool(ttEdit, WithCurrent([this](const P &place) { OpenPlace(editPlaceCommand, mcEdit, vsEdit, place.id); }));
    AddTool(ttView, WithCurrent([this](const P &place) { OpenPlace(viewPlaceCommand, mcView, vsView, place.id); }));
    AddTool("btnBook", tr("&Book"), "planner", [this] { ExecuteCommand(BookPlaceCommand(*GetParty(), GetSelectedItemID())); });
    AddTool("btnCall", tr("&Call"), "mail", WithCurrent([this](const P &place) {
        const QString id = place.id;
        const bool called = CallPlace(Module(), id, place.version);
        if (called)
            storedRow = id;
        Refresh();
        if (called)
            Events().PostString(PlaceNotice(false, QString::number(ListID()), id));
    }));
    AddTool(ttDelete, [this] { Delete(); });
    AddTool("btnOpenCaseBook", tr("&Open casebook..."), "casebook", WithCurrent([this](const P &place) {
        if (const Recordset patients = GetWaitingItem(place.id, place.version).patients; patients.RecordCount() == 1)
            OpenCaseBook(patients.Get<PatientID>("PatientID"));
    }));
    AddSettingsTool();

    SetHidesRows(cmbWaitinglist, false);        // the title names it
    SetHidesRows(chkShowCalled, false);
    SetHidesRows(ZVSortList1, false);
    cmbPriority->addItems({tr("All"), tr("1. High"), tr("2. Normal"), tr("3. Low")});
    ZVSortList1->setObjectName("ZVSortList1");
    ZVSortList1->setAccessibleName(tr("Sorting"));
    ShowSlidePanel(ui::column(ui::group(tr("Selection"), ui::line(tr("Waiting lists:"), cmbWaitinglist), chkShowCalled, ui::line(tr("Category:"), cmbCategory),
                                        ui::line(tr("Priority:"), cmbPriority)),
                              ui::group(tr("Sorting"), ZVSortList1), ui::stretch()));

    const QString current = tr("Current - ready to be called/booked"), future = tr("Future");
    Rows.headings = {{current, true, true}, {future, true, true}};
    Rows.group = [=](const P &place) { return place.bookFrom <= Now() ? current : future; };
    Rows.look = [](const P &place, TZVTreeListRow &row) {
        if (place.IsOverdue())
            row.GetCell(colLeft)->GetFont().color = Look().warning;
    };

    TreeList->SubTreeList->SetSortByHeader(false);
    TreeList->SubTreeList->SetIncSearch(0);     // or Enter opens another patient than the one whose number was typed
    TreeList->SetOnCopy([this] { ClipboardCopy(); });
    on(TreeList->SubTreeList, &TZVCustomcxTreeList::ColumnHeaderClick, this, [this](int column) {
        if (sortFields[column])
            ZVSortList1->AddColumn(TreeList->GetColumn(column)->GetCaption(), sortFields[column]);
    });
    CarryDragObjects(TreeList, [this]() -> std::optional<TzvDragObject> {
        if (!Current())
            return std::nullopt;
        TzvDragObject object{.itemKey = Current()->id, .rowID = ListID(), .description = Current()->description, .moduleID = miPlanner};
        object.SetExchangeNode(PlaceRequest(*GetParty(), object.itemKey));
        return object;
    });
    on(cmbWaitinglist, &QComboBox::currentIndexChanged, this, [this] {
        if (!IsInitialised() || !IsIdle())
            return;
        SelectWaitList(ListID());
        RefreshList();
        TreeList->SelectFirstRow();
    });
    on(chkShowCalled, &QCheckBox::toggled, this, &TfrmplannerWaitingList::RefreshList);
    on(cmbCategory, &QComboBox::currentIndexChanged, this, &TfrmplannerWaitingList::RefreshList);
    on(cmbPriority, &QComboBox::currentIndexChanged, this, &TfrmplannerWaitingList::RefreshList);
    on(ZVSortList1, &TZVSortList::onSortChange, this, &TfrmplannerWaitingList::RefreshList);
    Events().SetOnReceiveString([this](TModuleID, const QString &text) { StringReceived(text); });
}

void TfrmplannerWaitingList::InitFrame()
{
    for (const TZVplannerData::WaitList &list : TZVplannerData::GetWaitLists())
        cmbWaitinglist->addItem(list.name, list.id);
    const TZVCustomSettings own(TZVPlannerSettings::PlannerSettingsNode()->FindItem(GetViewName()));
    const int named = TZVModuleParamCommand(GetCommandParams()).params.GetValue("WLstID").toInt();
    SelectWaitList(named ? named : own.ReadInteger("DefWlistId", 0));
    initialList_ = ListID();
    OfModule::InitFrame();
}

void TfrmplannerWaitingList::SelectWaitList(int list)
{
    const Busy busy(this);
    places_.reset();
    cmbWaitinglist->setCurrentIndex(std::max(0, cmbWaitinglist->findData(list)));
    setWindowTitle(tr("Waiting list") + (ListID() ? ", " + cmbWaitinglist->currentText() : QString()));
    FillCategories();
}

void TfrmplannerWaitingList::FillCategories()
{
    cmbCategory->clear();
    cmbCategory->addItem(tr("All"), allCategories);
    cmbCategory->addItem(tr("<empty>"), 0);
    if (ListID())
        for (Recordset term = Ask(&ITmWaitList::GetCategories, ListID()); !term.Eof(); term.Next())
            cmbCategory->addItem(term.Text("TermName"), term.Int("TermID"));
}

void TfrmplannerWaitingList::LoadUserSettings(TRegItem *settings)
{
    const TZVCustomSettings own(settings->FindItem(GetViewName()));
    chkShowCalled->setChecked(own.ReadBool("chCalled", false));
    cmbCategory->setCurrentIndex(std::max(0, cmbCategory->findData(own.ReadInteger("cmbCategory", allCategories))));
    cmbPriority->setCurrentIndex(std::clamp(own.ReadInteger("cmbPriority", 0), 0, cmbPriority->count() - 1));
    ZVSortList1->SetSettingsText(own.ReadString("sorting", {}));
}

void TfrmplannerWaitingList::SaveUserSettings(TRegItem *settings)
{
    const TZVCustomSettings own(settings, GetViewName());
    WriteFlag(own, "chCalled", chkShowCalled->isChecked());
    own.WriteInteger("cmbCategory", cmbCategory->currentData().toInt());
    own.WriteInteger("cmbPriority", cmbPriority->currentIndex());
    own.WriteString("sorting", ZVSortList1->GetSettingsText());
    own.WriteInteger("DefWlistId", ListID());
}

bool TfrmplannerWaitingList::MatchesCommand(const TZVModuleParamCommand &command)
{
    return ListID() == initialList_ && OfModule::MatchesCommand(command);
}

void TfrmplannerWaitingList::Refresh()
{
    places_.reset();
    previewed_.clear();
    OfModule::Refresh();
}

// Sorted or filtered, the same patient stays selected: "Call" names nobody.
void TfrmplannerWaitingList::RefreshList()
{
    OfModule::Refresh();
}

void TfrmplannerWaitingList::ReadPlaces()
{
    std::vector<ListedPlace> places = ListID() ? FromRows<ListedPlace>(Ask(&ITmWaitList::GetWaitingList, ListID())) : std::vector<ListedPlace>();
    for (ListedPlace &place : places)       // the stored text has the name and the number that he had when he was put on the list
        if (!place.patientName.isEmpty())
            place.description = ' ' + FormatCodeNumber(place.codeNumber, place.codeNumberType, place.birthDate) + ' ' + place.patientName
                              + (place.deceased ? ' ' + tr("[Deceased]") : QString());
        else if (place.patientCount > 1)                    // two families would read the same, also when one is deleted
            for (Recordset patients = GetWaitingItem(place.id).patients; !patients.Eof(); patients.Next()) {
                const TZVPerson person = FrameData()->LoadPerson(patients.Get<PatientID>("PatientID"));
                place.description += "; " + person.GetCodeNumberText() + ' ' + person.name;
            }
    std::vector<QString> texts;
    std::ranges::transform(places, std::back_inserter(texts), &ListedPlace::description);
    for (int rank = 0, former = 0; const int index : OrderOfTexts(texts))
        places[index].descriptionRank = rank += texts[index] != texts[std::exchange(former, index)];
    places_ = std::move(places);
}

std::vector<ListedPlace> TfrmplannerWaitingList::Load()
{
    if (!places_)
        ReadPlaces();
    const int category = cmbCategory->currentData().toInt(), priority = cmbPriority->currentIndex();
    const bool showCalled = chkShowCalled->isChecked();
    std::vector<ListedPlace> shown;
    std::ranges::copy_if(*places_, std::back_inserter(shown), [&](const ListedPlace &place) {
        // Whoever was called, but has not booked until his time was over, may never have got the letter.
        const bool isForgotten = place.IsOverdue() && place.called < Today();
        return (showCalled || place.called.IsEmpty() || isForgotten) && (category == allCategories || place.category.value == category)
               && (priority < 1 || place.priority == QChar(priorities[priority - 1]));
    });
    Sort(shown, ZVSortList1->Keys());
    return shown;
}

void TfrmplannerWaitingList::UpdatePreView()
{
    const QString wanted = IsPreViewOpen() ? GetSelectedItemID() : QString();
    if (wanted.isEmpty() || wanted != previewed_)
        OfModule::UpdatePreView();
    previewed_ = wanted;
}

void TfrmplannerWaitingList::UpdateButtons()
{
    OfModule::UpdateButtons();
    Tool("btnBook")->setEnabled(TZVplannerData::GetUnitsCache()->FindUnit(FrameData()->unitID));
    Tool("btnOpenCaseBook")->setEnabled(Current() && Current()->patientCount == 1);
    Tool("btnCall")->setEnabled(Current());
    SetCanCopyLink(Current());
}

void TfrmplannerWaitingList::OpenPlace(RowCommand command, TModuleClass kind, TViewState state, const QString &place)
{
    command.parameters += ":WLstID|" + QString::number(ListID());
    ExecuteCommand(command.Text(GetModuleID(), kind, state, place));
}

void TfrmplannerWaitingList::Open(const ListedPlace &place)
{
    const int action = TZVplannerData::GetPlannerSettings().doubleClickAction;
    if (action == dcSendToModule && place.patientCount == 1)
        Module().RunWaitingItemMacro(place.id, place.version);
    else
        Tool(action == dcEdit ? "btnEdit" : action == dcOpenCaseBook ? "btnOpenCaseBook" : "btnView")->trigger();
}

void TfrmplannerWaitingList::DeleteRows(const std::vector<ListedPlace> &places)
{
    constexpr DataRowID noDataRow(-12);
    for (const ListedPlace &place : places)
        DeleteWaitingItem(place.id, place.version);
    PostDataRowDeleted(noDataRow);
}

bool TfrmplannerWaitingList::PrintCard(const ListedPlace &place, bool)
{
    return PrintPlace(Module(), place.id);
}

void TfrmplannerWaitingList::PrintList()
{
    if (ListID())
        Module().PrintWaitingItems("Waiting_List1", Ask(&ITmWaitList::GetWaitingListPrint, ListID()));
}

void TfrmplannerWaitingList::StringReceived(const QString &text)
{
    if (!text.contains(QString("WLstID%1;").arg(ListID())) || !(text.contains("New") || text.contains("Update")) || !text.contains("Waiting"))
        return;
    Refresh();
    Rows.Select(IDInNotice(text));      // one that has left the list does not take the selection along
}

void TfrmplannerWaitingList::GetDataRowLinks(TZVDataRowLinkList &links)
{
    WithCurrent([&](const ListedPlace &place) {
        links.subject = place.description;
        links.description = PlaceLinkText(place.category, place.bookBefore);
        TZVplannerData::GetAppointmentLinks(place.id, links, true);
    })();
}

std::optional<bool> TfrmplannerWaitingList::CanPaste()
{
    return TreeList->SubTreeList->hasFocus() ? std::optional(TZVFrameData::HasExchangeOnClipboard() && TZVplannerData::HasWaitLists()) : std::nullopt;
}

void TfrmplannerWaitingList::ClipboardCopy()
{
    if (Current())
        TZVFrameData::CopyExchangeToClipboard(PlaceRequest(*GetParty(), GetSelectedItemID()));
}

void TfrmplannerWaitingList::FillTransferData(const Exchange &document)
{
    if (Current())
        TZVplannerData::FillWaitingTransfer(GetSelectedItemID(), document);
}

bool TfrmplannerWaitingList::PasteDataRows(const Exchange &)
{
    QApplication::beep();
    return true;
}

#include "moc_waitinglist.cpp"
