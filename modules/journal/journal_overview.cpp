#include "modules/journal/journal_overview.h"
#include "controls/fields/monthcalendar.h"
#include "controls/imagelists.h"
#include "controls/layout.h"
#include "controls/richtext/columns.h"
#include "controls/richtext/laidoutonce.h"
#include "controls/richtext/paperletters.h"
#include "controls/richtext/richview.h"
#include "core/base/dates.h"
#include "core/base/msgdialogs.h"
#include "core/facade/journal.h"
#include "core/session/ask.h"
#include "core/session/colours.h"
#include "core/session/party.h"
#include "core/session/registrations.h"
#include "core/session/userrights.h"
#include "frames/rowfilters.h"
#include "framework/modulesettings.h"
#include "modules/journal/journal_data.h"
#include "modules/journal/journal_settings.h"
#include "shell/printing/reportmanager.h"

namespace {
// How much is written between two turns of the event loop: at first entry by entry, so that the first page is there at once. Later the
// end of a long text costs more than what is added to it.
constexpr int firstEntries = 19, entriesAtOnce = 10, msAtOnce = 20;

template<class Button> Button *Choice(const char *name, const QString &caption, bool on = false)
{
    auto *const choice = new Button(caption);
    choice->setObjectName(name);
    choice->setChecked(on);
    return choice;
}

template<class Widget> Widget *Named(const char *name)
{
    auto *const widget = new Widget;
    widget->setObjectName(name);
    return widget;
}

constexpr double wholePage = 99.7;      // in percent; the widths of columns are rounded up
constexpr int picture = 20;

// Of an entry; 0 when it has no rows of results.
int WidthForRows(const QTextTable &entry)
{
    constexpr double share = 0.76;      // of the column with the texts
    const int room = RoomForRows(entry.cellAt(0, 3).firstCursorPosition(), entry.lastPosition());
    return room ? qCeil((room + picture + 10) / share) : 0;
}

// Headings are larger than their texts; the first lines of both stand on one base line.
void LineUp(const RichTable &table, int line, std::initializer_list<int> columns, int gap)
{
    const auto ascent = [&](int column) {
        const QTextBlock::iterator first = table.Table()->cellAt(line, column).firstCursorPosition().block().begin();
        return first.atEnd() ? 0 : QFontMetrics(first.fragment().charFormat().font()).ascent();
    };
    const int highest = ascent(std::ranges::max(columns, {}, ascent));
    for (const int column : columns)
        if (const int lower = gap + (ascent(column) ? highest - ascent(column) : 0)) {
            QTextTableCell cell = table.Table()->cellAt(line, column);
            QTextTableCellFormat format = cell.format().toTableCellFormat();
            format.setTopPadding(table.Table()->format().cellPadding() + lower);
            cell.setFormat(format);
        }
}

TZVDataRowLinkList SentHere(const TZVModuleParamCommand &command)
{
    return command.params.GetItemValue(0) == "Filter" ? command.GetLinks() : TZVDataRowLinkList();
}

const QImage &SignPicture(const TZVDataRow &row)
{
    static std::map<int, QImage> pictures;
    const int state = GetSignStateImageIndex(row.version, row.firstSignedVersion, row.signedBy.value, row.draft);
    QImage &picture = pictures[state];
    if (picture.isNull())
        picture = CopyImageToPicture(ImageModule2().Common_Sign14, state);
    return picture;
}
}

struct TfrmJournalOverView::Build {
    TZVJournalEntryIterator entries;
    int count = 0;
};

TfrmJournalOverView::TfrmJournalOverView(QWidget *parent, TZVJournalData &journal)
    : TZVSlideFrame(parent), journal_(journal), RVJournal(Named<TRichView>("RVJournal")), Gauge1(Named<QProgressBar>("Gauge1")),
      btnUpdate(ui::button("btnUpdate", tr("&Update"))), from_(Named<TZVDropDownMonthCalendar>("ZVDropDownMonthCalendarFrom")),
      to_(Named<TZVDropDownMonthCalendar>("ZVDropDownMonthCalendarTo")), EditFilterText(Named<QLineEdit>("EditFilterText")),
      lbModule(Named<QListWidget>("lbModule"))
{
    using namespace ui;
    setWindowTitle(tr("Chronological records"));
    helpContext = 109001;
    SetCanPrint(true);
    SetCanRefresh(true);
    QAction *const close = action("btnClose", tr("Close"), "close"), *const entries = action("btnDataRowPrivacy", tr("Casebook entries"), "lock"),
                  *const settings = action("btnSettings", tr("Se&ttings..."), "settings");
    auto *const mark = Named<QLabel>("ImageFilter");
    mark->setPixmap(ImageModule2().Common_Images16.Get(51).pixmap(16));
    mark->setToolTip(tr("Some records are filtered out"));
    mark->setContentsMargins(8, 0, 8, 0);
    QToolBar *const bar = toolBar({close, nullptr, entries, settings, mark});
    imageFilter_ = bar->actions().last();
    imageFilter_->setVisible(false);
    RVJournal->Document().setDocumentMargin(14);
    RVJournal->viewport()->installEventFilter(this);
    Gauge1->setTextVisible(false);
    Gauge1->setFixedHeight(4);
    Gauge1->hide();
    auto *const pnlBack = new QWidget;
    pnlBack->setLayout(areas(RVJournal, Gauge1));
    SetWorkSpace(bar, pnlBack);

    cbDeleted = Choice<QCheckBox>("cbDeleted", tr("Show deleted records"));
    cbSelectedCasebook = Choice<QCheckBox>("cbSelectedCasebook", tr("Only records in this casebook"));
    cbDate = Choice<QCheckBox>("cbDate", tr("Date interval"));
    cbTextFilter = Choice<QCheckBox>("cbTextFilter", tr("Textfilter"));
    cbModuleFilter = Choice<QCheckBox>("cbModuleFilter", tr("Module filter"));
    cbKeywordFilter = Choice<QCheckBox>("cbKeywordFilter", tr("Keyword filter"));
    rdoDescending = Choice<QRadioButton>("rdoDescending", tr("Date descending"), true);
    rdoAscending = Choice<QRadioButton>("rdoAscending", tr("Date ascending"));
    rbDateView = Choice<QRadioButton>("rbDateView", tr("Date"), true);
    rbDateTimeView = Choice<QRadioButton>("rbDateTimeView", tr("Time"));
    QPushButton *const select = button("btnSelectKeyword", tr("Select keyword..."));
    lbModule->setSelectionMode(QAbstractItemView::ExtendedSelection);
    lbModule->setSortingEnabled(true);
    for (const auto &[id, name] : journal.GetModuleList())
        (new QListWidgetItem(name, lbModule))->setData(Qt::UserRole, id);
    ShowSlidePanel(column(
        btnUpdate,
        group(tr("Selection"), cbDeleted, cbSelectedCasebook, cbDate, above(tr("From:"), from_), above(tr("To:"), to_), cbTextFilter,
              EditFilterText, cbModuleFilter, lbModule,
              cbKeywordFilter, select),
        group(tr("Sort order"), rdoDescending, rdoAscending),
        group(tr("View"), rbDateView, rbDateTimeView),
        stretch()));
    SetHidesRows(cbDeleted, false);
    EditFilterText->setAccessibleName(cbTextFilter->text());
    lbModule->setAccessibleName(cbModuleFilter->text());
    for (const auto &[choice, field] : std::initializer_list<std::pair<QCheckBox *,
         QWidget *>>{{cbDate, from_}, {cbDate, to_}, {cbTextFilter, EditFilterText}, {cbModuleFilter, lbModule}}) {
        SetHidesRows(choice, false);            // the field does
        EnableWithCaption(field, false);
        on(choice, &QCheckBox::toggled, field, [field](bool on) { EnableWithCaption(field, on); });
    }

    on(close, &QAction::triggered, this, &TfrmJournalOverView::RequestClose);
    on(entries, &QAction::triggered, this, [this] { OpenFrame(mcCustom1); });
    on(settings, &QAction::triggered, this, [this] { ShowSettings(); });
    on(select, &QPushButton::clicked, this, &TfrmJournalOverView::SelectKeywords);
    on(btnUpdate, &QPushButton::clicked, this, [this] {
        StartBuild();
        returnFocus_ = btnUpdate->hasFocus();
        btnUpdate->setEnabled(false);
        RVJournal->setFocus();
    });
    on(EditFilterText, &QLineEdit::returnPressed, this, [this] { StartBuild(); });
    on(RVJournal, &TRichView::Jump, this, [this](int tag) { OpenRow(DataRowID(tag)); });
    on(&turns_, &QTimer::timeout, this, &TfrmJournalOverView::GoOn);
}

TfrmJournalOverView::~TfrmJournalOverView() = default;

void TfrmJournalOverView::LoadUserSettings(TRegItem *node)
{
    TZVSlideFrame::LoadUserSettings(node);
    const auto settings = TZVCustomSettings(node).Read<TZVJourSettings>();
    cbDeleted->setChecked(settings.showDeleted);
    cbSelectedCasebook->setChecked(settings.showSelectedCasebook);
    (settings.dateAsc ? rdoAscending : rdoDescending)->setChecked(true);
    (settings.cbView == 1 ? rbDateTimeView : rbDateView)->setChecked(true);
    if (settings.monthFilter > 0) {
        cbDate->setChecked(true);
        from_->SetDate(Today().AddMonths(-settings.monthFilter));
    }
    showAge_ = settings.showAge;
    compressed_ = settings.CompressedModules();
}

void TfrmJournalOverView::InitFrame()
{
    TZVSlideFrame::InitFrame();
    StartBuild(SentHere(TZVModuleParamCommand(GetCommandParams())));
    commandText = OpenFrameText(GetModuleID(), mcOverView);         // a macro that keeps this page is for other patients
    RVJournal->setFocus();
}

bool TfrmJournalOverView::MatchesCommand(const TZVModuleParamCommand &command)
{
    if (const TZVDataRowLinkList sent = SentHere(command); !sent.isEmpty())
        StartBuild(sent);
    return true;
}

void TfrmJournalOverView::RequestClose()
{
    if (build_)
        closing_ = true;
    else
        CloseFrame();
}

void TfrmJournalOverView::EscapePressed(bool &handled)
{
    RequestClose();
    handled = true;
}

void TfrmJournalOverView::PrivateUpdate(int value)
{
    TZVSlideFrame::PrivateUpdate(value);
    if (value == 1)
        return ReadAndTell([this] { journal_.ReloadIfStale(); });
    compressed_ = ModuleSettings(GetModuleID()).Read<TZVJourSettings>().CompressedModules();
    KeepPlace();
    StartBuild();
}

// Several changes come one after the other: while the text is written anew, the place is still that of the first, unless he has scrolled.
void TfrmJournalOverView::KeepPlace()
{
    const int now = RVJournal->verticalScrollBar()->value();
    if (!now)
        return;
    place_ = now;
    read_ = {};
    if (starts_.empty() || TopOf(starts_.front()) >= now)       // at the beginning he sees what is new
        return;
    constexpr int line = 24;
    const auto next = std::ranges::partition_point(starts_, [&](const Start &record) { return TopOf(record) < now + line; });
    read_ = {std::prev(next)->row, TopOf(*std::prev(next))};
}

int TfrmJournalOverView::TopOf(const Start &record) const
{
    QTextCursor cursor(&RVJournal->Document());
    cursor.setPosition(record.position);
    return RVJournal->cursorRect(cursor).top() + RVJournal->verticalScrollBar()->value();
}

void TfrmJournalOverView::UpdateAllDataRows()
{
    TZVSlideFrame::UpdateAllDataRows();
    ReadAndTell([this] { journal_.ReloadIfStale(); });
}

void TfrmJournalOverView::UpdateRichView(TModuleID sender)
{
    TZVSlideFrame::UpdateRichView(sender);
    const LaidOutOnce changes(&RVJournal->Document());
    RVJournal->Format();
    for (WideTable &wide : wide_) {
        wide.width = WidthForRows(*wide.table);
        FitTable(wide);
    }
}

void TfrmJournalOverView::Refresh()
{
    TZVSlideFrame::Refresh();
    const WaitCursor wait;
    ReadAndTell([this] { journal_.LoadJournal(true); });
    KeepPlace();
    StartBuild();
}

void TfrmJournalOverView::Print()
{
    const auto told = TellOnPaper(*ZVSlidePanel->SlideScrollBox);      // it is read and filtered anew there
    journal_.PrintJournal(*this);
}

TZVJournalEntryIterator TfrmJournalOverView::CreateEntryIterator()
{
    const bool byTime = rbDateTimeView->isChecked(), ascending = rdoAscending->isChecked();
    journal_.rows->Sort(byTime ? (ascending ? CompareDateTimeAscending : CompareDateTimeDescending) : ascending ? CompareDateAscending : CompareDateDescending);
    QList<DataRowFilter> filters;
    if (cbDate->isChecked())
        filters << CoJourFilter::CreateFromDateFilter(from_->GetDate()) << CoJourFilter::CreateToDateFilter(to_->GetDate());
    if (cbSelectedCasebook->isChecked())
        filters << CoJourFilter::CreateJournalTypeFilter(GetParty()->GetCaseBookID());
    if (cbModuleFilter->isChecked()) {
        QSet<int> modules;
        for (const QListWidgetItem *const line : lbModule->selectedItems())
            modules << line->data(Qt::UserRole).toInt();
        filters << CoJourFilter::CreateModuleFilter(modules);
    }
    // A record that could not be read may have what is looked for.
    const auto addSearch = [&](const DataRowFilter &search) {
        filters << [this, search](TZVDataRow &row) { return search(row) || journal_.CouldNotBeRead(row.id); };
    };
    if (cbKeywordFilter->isChecked())
        addSearch(CoJourFilter::CreateKeywordFilter(keywords_));
    if (const QString text = EditFilterText->text().trimmed(); cbTextFilter->isChecked() && !text.isEmpty())
        addSearch(CoJourFilter::CreateTextFilter(text));
    const TZVPatient &patient = journal_.GetParty()->GetPatient();
    const bool isRegisteredTwice = patient.registrations != patient.patientID.value;
    const auto isForbidden = [](const DataRowPtr &row) { return !row->deleted && !TZVUserRights::Instance()->IsModuleAllowed(row->moduleID); };
    imageFilter_->setVisible(!filters.isEmpty()         // that deleted records are missing needs no mark
                             || std::ranges::any_of(*journal_.rows, isForbidden)
                             || (isRegisteredTwice && Ask(&IJournal::HasRecordsElsewhere, patient.patientID)));
    if (!cbDeleted->isChecked())
        filters.prepend(CoJourFilter::CreateNoDeletedFilter());
    // Of a record whose module the user may not use nothing is known but its head: no heading may stand there for it alone.
    filters.prepend([](TZVDataRow &row) { return row.onLoadData || !row.GetItems().empty(); });
    return {*journal_.rows, byTime, filters};
}

// The days between which the records lie.
void TfrmJournalOverView::TakeDates(const TZVDataRowLinkList &links)
{
    DateTime first(QDate(9999, 12, 31)), last(QDate(100, 1, 1));
    for (const TZVDataRowLink &link : links)
        if (const DataRowPtr row = journal_.rows->FindDataRow(link.dataRowID)) {
            first = std::min(first, row->dataDate);
            last = std::max(last, row->dataDate);
        }
    if (first > last)
        return;                         // none of them stands here
    cbDate->setChecked(true);
    from_->SetDate(first);
    to_->SetDate(last);
}

// A text that is being written gives way to the new one.
void TfrmJournalOverView::StartBuild(const TZVDataRowLinkList &sent)
{
    if (!IsInitialised())
        return;
    ReadAndTell([&] {
        journal_.LoadJournal(false);
        TakeDates(sent);
        build_ = std::make_unique<Build>(Build{CreateEntryIterator()});
    });
    SetCanPrint(false);
    wide_.clear();
    starts_.clear();
    RVJournal->Clear();
    Gauge1->setValue(0);
    Gauge1->show();
    turns_.start(0);
}

void TfrmJournalOverView::EndBuild()
{
    turns_.stop();
    build_ = nullptr;
    Gauge1->hide();
    SetCanPrint(true);
    btnUpdate->setEnabled(true);
    if (std::exchange(returnFocus_, false) && RVJournal->hasFocus())
        btnUpdate->setFocus();
    if (closing_)
        CloseFrame();
}

void TfrmJournalOverView::GoOn()
{
    bool more = false;
    {
        const auto end = qScopeGuard([&] {
            if (!more)          // also when the session has ended
                EndBuild();
        });
        if (!closing_)
            more = WriteNext();
    }
    if (!more)
        journal_.PassError();
}

bool TfrmJournalOverView::WriteNext()
{
    QElapsedTimer time;
    time.start();
    std::vector<TZVJournalEntry> entries;
    bool more = true;
    const size_t count = build_->count < firstEntries ? 1 : entriesAtOnce;
    for (TZVJournalEntry entry; entries.size() < count && time.elapsed() < msAtOnce && (more = build_->entries.Next(entry));) {
        for (const DataRowPtr &row : entry.rows)
            row->GetItems();
        if (!entry.rows.empty())
            entries.push_back(entry);
    }
    QTextCursor block(&RVJournal->Document());
    block.beginEditBlock();
    for (const TZVJournalEntry &entry : entries)
        WriteEntry(entry);
    block.endEditBlock();
    if (!build_->count)
        RVJournal->moveCursor(QTextCursor::Start);      // the user reads from the beginning while the text grows
    build_->count += int(entries.size());
    Gauge1->setValue(build_->entries.GetProgress());
    if (build_->count >= 10)
        btnUpdate->setEnabled(true);
    if (place_)
        ReturnToPlace(!more);
    return more;
}

// A new record mostly stands above what is read: without the way that it has moved, the results of another day would take their place.
void TfrmJournalOverView::ReturnToPlace(bool isComplete)
{
    const auto record = std::ranges::find(starts_, read_.row, &Start::row);
    if (record == starts_.end() && read_.row && !isComplete)
        return;
    const int place = place_ + (record == starts_.end() ? 0 : TopOf(*record) - read_.top);
    QScrollBar *const bar = RVJournal->verticalScrollBar();
    if (bar->maximum() < place && !isComplete)
        return;
    if (!bar->value())
        bar->setValue(place);
    place_ = 0;
}

void TfrmJournalOverView::WriteEntry(const TZVJournalEntry &entry)
{
    struct Line {
        QString heading;
        int column = 0;
        const TZVDataRow *row = nullptr;
        const TZVDataRowItem *item = nullptr;
        bool first = false;
    };
    const bool byTime = rbDateTimeView->isChecked();
    std::vector<Line> lines;
    QString time, owner;
    for (const DataRowPtr &row : entry.rows) {
        if (byTime) {
            if (const QString now = row->useTime ? TimeToShortString(row->dataDate) : tr("No time"); now != time) {
                lines.push_back({time = now});
                owner.clear();
            }
            if (const QString now = row->ownedByName + ", " + row->ownedByTitle; now != owner)
                lines.push_back({owner = now, 1});
        }
        const auto &items = row->GetItems();
        const size_t shown = compressed_.contains(row->moduleID) ? std::min<size_t>(items.size(), 1) : items.size();
        for (size_t i = 0; i < shown; ++i)
            lines.push_back({{}, byTime ? 2 : 0, row.get(), &items[i], i == 0});
    }

    RichTable table = RVJournal->Writer().AddTable(int(lines.size()) + 1, 5);
    QTextTableFormat format = table.Table()->format();
    format.setTopMargin(8);
    format.setWidth(QTextLength(QTextLength::PercentageLength, wholePage));
    table.Table()->setFormat(format);
    starts_.push_back({entry.rows.front()->id, table.Table()->firstPosition()});       // the heading goes with the first
    using Length = QTextLength;
    table.SetWidths({Length(Length::PercentageLength, 2), Length(Length::PercentageLength, 2), Length(Length::PercentageLength, 20),
                     Length(), Length(Length::FixedLength, picture)});
    table.Merge(0, 0, 1, 3);
    table.Merge(0, 3, 1, 2);
    const QColor heading = FrameData()->Colors().Div().GetButtonFaceColor();
    table.SetColor(0, 0, heading);
    table.SetColor(0, 3, heading);
    table.Cell(0, 0).AddText(DateToDisplayString(false, entry.dataDate), rtTitle, rpText);
    if (const DateTime birth = GetParty()->GetPatient().birthDate; showAge_ && !birth.IsEmpty())
        table.Cell(0, 0).AddText(" (" + FormatAgeBetween(birth, entry.dataDate) + ")", rtText, -1);
    QStringList who = byTime ? QStringList{entry.unitName} : QStringList{entry.ownedByName, entry.ownedByTitle, entry.unitName};
    if (entry.caseBookID != GetParty()->GetCaseBookID())
        who << FrameData()->GetCaseBookName(entry.caseBookID);
    table.Cell(0, 3).AddText(who.join(", "), rtTitle, rpText);

    for (int i = 1; i < table.Rows(); ++i) {
        const Line &line = lines[i - 1];
        if (line.column < 2)
            table.Merge(i, line.column, 1, 3 - line.column);
        if (line.item)
            WriteItem(table, i, *line.row, *line.item, line.first);
        else
            table.Cell(i, line.column).AddText(line.heading, line.column ? rtText : rtTitle, rpText);
        constexpr int betweenRecords = 10;
        if (line.item)
            LineUp(table, i, {line.column, 3, 4}, line.first && i > 1 && lines[i - 2].item ? betweenRecords : 0);
    }
    if (const int width = WidthForRows(*table.Table())) {
        wide_.push_back({table.Table(), width});
        FitTable(wide_.back());
    }
}

// Results that wrap would stand below another day. Where the page is narrower, what has such rows can be scrolled.
void TfrmJournalOverView::FitTable(const WideTable &wide)
{
    const double page = RVJournal->viewport()->width() - 2 * RVJournal->Document().documentMargin();
    QTextTableFormat format = wide.table->format();
    format.setWidth(wide.width > page * wholePage / 100 ? QTextLength(QTextLength::FixedLength, wide.width)
                    : QTextLength(QTextLength::PercentageLength, wholePage));
    if (format != wide.table->format())
        wide.table->setFormat(format);
}

bool TfrmJournalOverView::eventFilter(QObject *object, QEvent *event)
{
    if (event->type() == QEvent::Resize && object == RVJournal->viewport() && !wide_.empty()) {
        const LaidOutOnce changes(&RVJournal->Document());
        std::ranges::for_each(wide_, [this](const WideTable &wide) { FitTable(wide); });
    }
    return TZVSlideFrame::eventFilter(object, event);
}

void TfrmJournalOverView::WriteItem(RichTable &table, int line, const TZVDataRow &row, const TZVDataRowItem &item, bool first)
{
    const int id = row.id.value, column = rbDateTimeView->isChecked() ? 2 : 0;
    int style = first ? rtLink : rtLevel1, para = rpText;
    if (first && starts_.back().row != row.id)
        starts_.push_back({row.id, table.Table()->cellAt(line, column).firstPosition()});
    RichWriter keyword = table.Cell(line, column), content = table.Cell(line, 3);
    QString text = item.keyword;
    if (item.subKeyword) {
        text.remove('\t');
        const int tabs = int(item.keyword.size() - text.size());
        style = tabs == 0 ? rtLevel2 : tabs == 1 ? rtLevel3 : rtLevel4;
        para = rpSubKeyword;
        RichParaStyle &shared = TdmRichViewStyle::RVStyle().para[rpSubKeyword];
        while (shared.tabs.size() < tabs)
            shared.tabs << shared.left * int(shared.tabs.size() + 2);
        for (int i = 0; i < tabs; ++i)
            keyword.AddTab(style, i ? -1 : para);
        keyword.AddText(text, style, tabs ? -1 : para, id);
    } else {
        keyword.AddText(text, style, para, id);
    }
    if (first && row.deleted) {
        keyword.AddText(" (", rtLevel1, -1);
        keyword.AddText(tr("Deleted"), rtStrikeOut, -1);
        keyword.AddText(")", rtLevel1, -1);
    }
    if (compressed_.contains(row.moduleID))
        content.AddText(tr("More..."), rtLink, para, id);
    else
        try {
            content.AddStream(item.data);
        } catch (const RichStreamError &) {
            content.AddText(tr("This text is damaged and not shown whole. Open the record to read it."), rtHighLight);
        }
    if (first && !row.importedFrom.isEmpty())
        content.AddText(row.importedFrom, rtEconomyItalic);
    if (first)
        table.Cell(line, 4).AddPicture(SignPicture(row), rpText);
}

void TfrmJournalOverView::OpenRow(DataRowID id)
{
    const DataRowPtr row = journal_.rows->FindDataRow(id);
    if (row && !journal_.IsOwn(*row))
        MessageDlgDefault(OtherRegistration(row->patientID), mtInformation, mbOK);
    else if (row)
        ExecuteCommand(this, OpenFrameText(IntToModuleID(row->moduleID), mcView, vsView, id));
}

void TfrmJournalOverView::SelectKeywords()
{
    QStringList others;
    {
        const WaitCursor wait;
        QSet<QString> found;
        for (const DataRowPtr &row : *journal_.rows)
            for (const TZVDataRowItem &item : row->GetItems())
                if (const QString keyword = item.keyword.trimmed(); !keyword.isEmpty() && !keywords_.contains(keyword))
                    found << keyword;
        others = found.values();
    }
    TFormJourEditKeywordFilter dialog(this, keywords_, others);
    if (dialog.ShowModal() == mrOk) {
        keywords_ = dialog.GetChosen();
        cbKeywordFilter->setAccessibleName(cbKeywordFilter->text() + ": " + keywords_.join(", "));     // who reads the paper does not see which
    }
    journal_.PassError();
}

void TfrmJournalOverView::FillPrintDataSet(Recordset &rows, const TZVReportManager &manager)
{
    const WaitCursor wait;
    const PaperLetters letters;
    RichDocument text;
    Recordset head(QList<FieldDef>{{"JournalTypeID", FieldType::Integer}, {"UnitID", FieldType::Integer}, {"OwnedBy", FieldType::Integer},
                                   {"SignedBy", FieldType::Integer},
                                   {"DataDate", FieldType::DateTime}, {"SignedDate", FieldType::DateTime},
                                   {"DataRowID", FieldType::Integer}, {"Version", FieldType::Integer},
                                   {"Private", FieldType::Boolean}, {"UseTime", FieldType::Boolean}, {"FirstSignedVersion", FieldType::Integer},
                                   {"Draft", FieldType::Boolean}, {"Deleted", FieldType::Boolean}, {"ImportedFrom", FieldType::Memo}});
    TZVJournalEntryIterator entries = CreateEntryIterator();
    for (TZVJournalEntry entry; entries.Next(entry);)
        for (const DataRowPtr &row : entry.rows) {
            head.Append();
            head.Set("JournalTypeID", row->caseBookID);
            head.Set("UnitID", row->unitID);
            head.Set("OwnedBy", row->ownedBy);
            if (row->signedBy) {
                head.Set("SignedBy", row->signedBy);
                head.Set("SignedDate", row->signedDate);
            }
            head.Set("DataDate", row->dataDate);
            head.Set("DataRowID", row->id);
            head.Set("Version", row->version);
            head.Set("Private", row->isPrivate);
            head.Set("UseTime", row->useTime);
            head.Set("FirstSignedVersion", row->firstSignedVersion);
            head.Set("Draft", row->draft);
            head.Set("Deleted", row->deleted);
            head.Set("ImportedFrom", row->importedFrom);
            head.Post();
            for (const TZVDataRowItem &item : journal_.ItemsForPaper(*row)) {
                text.Load(item.data);
                rows.Append();
                rows.Set("UnitId", row->unitID);
                rows.Set("Keyword", item.keyword);
                rows.Set("SubKeyword", item.subKeyword);
                rows.Set("Journal", QVariant(text.SaveRTF()));
                rows.Post();
                manager.FillJournalFields(rows, head);
            }
        }
    journal_.PassError();           // better no printout than one in which a record is missing
}

TFormJourEditKeywordFilter::TFormJourEditKeywordFilter(QWidget *owner, const QStringList &chosen, const QStringList &others)
    : TZVStoredPosForm(owner, "JourEditKeywordFilter"), SrcList(Named<QListWidget>("SrcList")), DstList(Named<QListWidget>("DstList")),
      IncludeBtn(ui::button("IncludeBtn", ">")),
      IncAllBtn(ui::button("IncAllBtn", ">>")), ExcludeBtn(ui::button("ExcludeBtn", "<")), ExAllBtn(ui::button("ExAllBtn", "<<"))
{
    using namespace ui;
    setWindowTitle(tr("Select keywords"));
    helpContext = HelpContext(109007);
    SrcList->setSortingEnabled(true);
    SrcList->addItems(others);
    DstList->addItems(chosen);
    setLayout(column(row(above(tr("Keywords:"), SrcList), column(stretch(), IncludeBtn, IncAllBtn, ExcludeBtn, ExAllBtn, stretch()),
                         above(tr("Selected keywords:"), DstList)),
                     ButtonRow({.okName = "OKBtn", .cancelName = "CancelBtn", .helpName = "HelpBtn"})));
    for (const auto &[from, to, one, all] : {std::tuple(SrcList, DstList, IncludeBtn, IncAllBtn), {DstList, SrcList, ExcludeBtn, ExAllBtn}}) {
        from->setSelectionMode(QAbstractItemView::ExtendedSelection);
        on(from, &QListWidget::itemDoubleClicked, this, [=, this] { Move(from, to, false); });
        on(one, &QPushButton::clicked, this, [=, this] { Move(from, to, false); });
        on(all, &QPushButton::clicked, this, [=, this] { Move(from, to, true); });
    }
    UpdateButtons();
}

QStringList TFormJourEditKeywordFilter::GetChosen() const
{
    QStringList chosen;
    for (int i = 0; i < DstList->count(); ++i)
        chosen << DstList->item(i)->text();
    return chosen;
}

void TFormJourEditKeywordFilter::Move(QListWidget *from, QListWidget *to, bool all)
{
    QList<QListWidgetItem *> lines;
    for (int i = 0; i < from->count(); ++i)
        if (all || from->item(i)->isSelected())
            lines << from->item(i);
    const int first = lines.isEmpty() ? 0 : from->row(lines.first());
    if (!all)
        std::ranges::reverse(lines);
    for (QListWidgetItem *const line : lines)
        to->addItem(from->takeItem(from->row(line)));
    from->setFocus();
    from->setCurrentRow(std::min(first, from->count() - 1), QItemSelectionModel::ClearAndSelect);
    UpdateButtons();
}

void TFormJourEditKeywordFilter::UpdateButtons()
{
    for (QPushButton *const button : {IncludeBtn, IncAllBtn})
        button->setEnabled(SrcList->count());
    for (QPushButton *const button : {ExcludeBtn, ExAllBtn})
        button->setEnabled(DstList->count());
}

#include "moc_journal_overview.cpp"
