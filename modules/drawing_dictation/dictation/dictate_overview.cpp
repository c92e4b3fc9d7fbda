#include "modules/drawing_dictation/dictation/dictate_overview.h"
#include "controls/richtext/richpreview.h"
#include "core/base/dates.h"
#include "core/session/codenumber.h"
#include "frames/casebookcommands.h"

using namespace ui;

namespace {
QString DateText(const Dictation &dictation)
{
    return DateToDisplayString(dictation.useTime, dictation.dataDate);
}

QString HeadingOf(int status)
{
    return StatusCodeToText(StatusIndexToCode(status));
}
}

TfrmDictateOverView::TfrmDictateOverView(QWidget *parent, bool ofUnit)
    : RecordOverview(parent, tr("Dictation")), ofUnit_(ofUnit), chkbxShowAll(MakeField<QCheckBox>("chkbxShowAll", tr("Show completed dictations"))),
      ComboBox1(MakeField<QComboBox>("ComboBox1"))
{
    helpContext = 12001;
    SetMessageFlags(hfAnyParty);
    AddTool("btnUse", " ", "dictation", [this] {
        if (const Dictation *const dictation = Current())
            Module().WorkWithDictation(this, dictation->id);
        ReloadSoon();
    }, ttEdit, "btnDelete");
    AddTool("btnOpenJournal", tr("&Open casebook..."), "casebook", [this] { OpenDictationsCaseBook(); }, ttView, "btnDelete")->setVisible(ofUnit);
    for (const char *tool : {"btnNew", "btnEdit", "btnView"})
        Tool(tool)->setVisible(!ofUnit);
    Tool("btnSettings")->setText(tr("Settings..."));            // Alt+T transcribes
    SetColumns(Columns());
    Rows->group = [](const Dictation &dictation) { return StatusCodeToText(dictation.status); };

    ComboBox1->addItem(tr("All"));
    const Item caseBookType = above(tr("Casebook type:"), ComboBox1);
    auto *const types = new QWidget;
    types->setLayout(areas(caseBookType));
    ShowSlidePanel(column(DateOrder("rdTimeDec", "rdTimeInc"), group(tr("Selection"), chkbxShowAll, types), stretch()));
    SetHidesRows(chkbxShowAll, false);
    chkbxShowAll->setVisible(!ofUnit);
    types->setVisible(ofUnit);
    on(chkbxShowAll, &QCheckBox::toggled, this, [this] { Refresh(); });
    on(ComboBox1, &QComboBox::currentIndexChanged, this, [this] { Refresh(); });
    // The recorder follows the selection also while the preview is closed; who runs down the list loads only where he stops.
    TreeList->SubTreeList->SetSelectRowTimer(true);
    on(ZVPreViewSlide1, &TZVPreViewSlide::ChangeState, this, [this] { TreeList->SubTreeList->SetSelectRowTimer(true); });
}

QList<Column<Dictation>> TfrmDictateOverView::Columns() const
{
    using D = Dictation;
    using C = Column<D>;
    const auto priorityImage = [](const D &d) {
        constexpr int high = 2, low = 3;
        return d.priority == "H" ? high : d.priority == "L" ? low : -1;
    };
    C priority = C("Priority", tr("Priority"), 30, &D::priority, [](const D &) { return QString(); }).Images(&ImageModule2().Common_Images16, priorityImage);
    priority.order = Column<D>("Rank", {}, 0, &D::priority, [](const D &d) { return QString::number(QString("HML").indexOf(d.priority)); }).ByText().order;
    QList<C> columns{{"DataDate", tr("Date"), 115, &D::dataDate, DateText},
                     priority,
                     {"Name", ofUnit_ ? tr("Type") : tr("Template"), 115, &D::name},
                     {"Duration", tr("Length"), 60, &D::duration, [](const D &d) { return DictationLengthText(d.duration); }}};
    if (ofUnit_)
        columns << C("JournalName", tr("Casebook"), 90, &D::journalName)
                << C("Patient", tr("Patient"), 200, &D::patientName,
                     [](const D &d) { return FormatCodeNumber(d.codeNumber, d.codeNumberType, d.birthDate) + "  " + d.patientName; })
                << C("OwnedBy", tr("Responsible"), 90, &D::ownedBy, [](const D &d) { return FrameData()->GetUser(d.ownedBy).name; }).ByText();
    else
        columns << InitColumn(30) << SignColumn(30);
    return columns << C("Comment", tr("Comment"), 100, &D::comment, [](const D &d) { return d.comment.simplified(); }).AutoWidth();
}

void TfrmDictateOverView::LoadUserSettings(TRegItem *settings)
{
    RecordOverview::LoadUserSettings(settings);
    const Busy busy(this);
    chkbxShowAll->setChecked(!ofUnit_ && TZVDictateData::ReadOption("ShowAllDictatesInOverView", false));
    ChooseOrder(TZVDictateData::ReadOption("SortDictatesDescending", false) ? newestFirst : oldestFirst);
    if (ofUnit_)
        for (Recordset types = Ask(&IDictate::GetJournalTypes, FrameData()->unitID); !types.Eof(); types.Next())
            ComboBox1->addItem(types.Text("Name"), types.Int("JournalTypeID"));
}

void TfrmDictateOverView::SaveUserSettings(TRegItem *settings)
{
    RecordOverview::SaveUserSettings(settings);
    const TZVCustomSettings node(settings);
    if (!ofUnit_)
        TZVDictateData::WriteOption(node, "ShowAllDictatesInOverView", chkbxShowAll->isChecked());
    TZVDictateData::WriteOption(node, "SortDictatesDescending", order == newestFirst);
    for (int i = 0; const TZVTreeListRow *const row = TreeList->GetRow(i); ++i)
        for (int status = dsStarted; row->GetRowKind() == rkGroup && status <= dsTranscribed; ++status)
            if (row->GetText(0) == HeadingOf(status))
                TZVDictateData::WriteOption(node, ExpandedOption(status), row->GetExpanded());
}

RecordRows TfrmDictateOverView::LoadRows()
{
    return ofUnit_ ? RecordRows(Ask(&IDictate::GetUnitDictations, FrameData()->unitID)) : RecordOverview::LoadRows();
}

void TfrmDictateOverView::ShowRows(const RecordRows &rows)
{
    const int last = chkbxShowAll->isChecked() ? dsTranscribed : dsTranscribing;
    Rows->headings.clear();
    for (int status = dsStarted; status <= last; ++status)
        Rows->headings.push_back({HeadingOf(status), TZVDictateData::ReadOption(ExpandedOption(status), true), true});
    const CaseBookID only(ComboBox1->currentData().toInt());
    std::vector<Dictation> dictations = Module().Read(rows);
    std::erase_if(dictations, [&](const Dictation &d) { return StatusCodeToIndex(d.status) > last || (only && d.caseBookID != only); });
    Rows->Load(std::move(dictations));
}

void TfrmDictateOverView::UpdateButtons()
{
    RecordOverview::UpdateButtons();
    const QString use = Current() ? DictationUseCaption(Current()->status) : Tool("btnUse")->text().trimmed();
    Tool("btnUse")->setVisible(!use.isEmpty());
    if (!use.isEmpty())
        Tool("btnUse")->setText(use);
}

void TfrmDictateOverView::UpdatePreView()
{
    if (Current() && IsPreViewOpen()) {
        const RecordRows row = Module().GetRow(Current()->id);
        TZVDictateData::ShowDictation(*PreView, row, FrameData()->GetUser(row.Get<UserDataID>("CreatedBy")).name);
    } else {
        PreView->ClearPreview();
    }
    TakeRecorder();
}

void TfrmDictateOverView::TakeRecorder()
{
    if (!Current())
        Module().Eject(tape_);
    else if (HasFocus())
        Module().Insert(tape_, Dictation(*Current()));
}

void TfrmDictateOverView::BeforeClose()
{
    RecordOverview::BeforeClose();
    if (HasFocus() && IsInitialised())
        guarded(this, [this] { TakeRecorder(); });
}

void TfrmDictateOverView::View()
{
    if (!ofUnit_)
        RecordOverview::View();
}

void TfrmDictateOverView::OpenDictationsCaseBook()
{
    if (const Dictation *const dictation = Current())
        ExecuteCommand(OpenCaseBookCommand(dictation->patientID, dictation->caseBookID, true));
}

void TfrmDictateOverView::Print()
{
    RecordRows rows = LoadRows();
    rows.SetSort(order);
    Module().PrintList(rows, ofUnit_ ? "Dictate_List_User1" : QString());
}

TfrmDictateMini::TfrmDictateMini(QWidget *parent) : RecordMini(parent, tr("Dictations"))
{
    SetMessageFlags(hfAnyParty);
}

QList<MiniGroup> TfrmDictateMini::Load(int limit)
{
    SetAllowsNew(!Module().IsMyWork());
    if (Module().IsMyWork()) {
        const bool completed = MiniOption() == "2";
        setWindowTitle(completed ? tr("Untranscribed dictations") : tr("Started dictations"));
        MiniGroup group{.widths = {100, 60}};
        for (Recordset counts = Ask(&IDictate::GetDictationCounts, FrameData()->unitID, StatusIndexToCode(completed ? dsCompleted : dsStarted));
             !counts.Eof(); counts.Next())
            group.rows << QStringList{counts.Text("Journalname"), counts.Text("CountByJournal")};
        return {group};
    }
    setWindowTitle(tr("Dictation"));
    MiniGroup group{.widths = {110, 60, 40, 30, 130}};
    for (const Dictation &d : FromRows<Dictation>(Module().OfPatient(&IDictate::GetPatientDictations, limit)))
        group.rows << QStringList{DateText(d), d.name, DictationLengthText(d.duration), InitialsOf(d.ownedBy), StatusCodeToText(d.status)};
    return {group};
}

TZVDictateSettingsFrame::TZVDictateSettingsFrame(QWidget *parent)
    : TZVSettingsFrame(parent),
      cboxRemeberTemplateType(MakeField<QCheckBox>("cboxRemeberTemplateType", tr("Remember and suggest the last used template in each casebook type."))),
      choices_(form()), radgrpDictServers(group(tr("Dictation systems "), choices_)), systems_(new QButtonGroup(this))
{
    setWindowTitle(tr("Dictation"));
    helpContext = 12006;
    setLayout(column(group(tr("Templates"), cboxRemeberTemplateType), radgrpDictServers, stretch()));
    on(cboxRemeberTemplateType, &QCheckBox::toggled, this, [this] { SetModified(); });
    on(systems_, &QButtonGroup::idToggled, this, [this] {
        isSystemChanged_ = IsLoaded();
        SetModified();
    });
}

void TZVDictateSettingsFrame::LoadSettings()
{
    if (IsLoaded())
        return;
    names_ = QStringList{TzvDictationClient::NoServerName()} + TzvDictationClient::Instance().GetServerNames();
    for (int i = 0; i < names_.size(); ++i) {
        systems_->addButton(MakeField<QRadioButton>("rdoSystem" + QByteArray::number(i), QString(names_[i]).replace('&', "&&")), i);
        AddRow(choices_, systems_->button(i));
    }
    systems_->button(std::max(0, int(names_.indexOf(TZVDictateData::Settings().ReadString("DictationServerName", {})))))->setChecked(true);
    radgrpDictServers->setVisible(names_.size() > 1);
    cboxRemeberTemplateType->setChecked(TZVDictateData::ReadOption("RemeberTemplateType", false));
    TZVSettingsFrame::LoadSettings();
}

void TZVDictateSettingsFrame::SaveSettings()
{
    if (!IsModified())
        return;
    TZVDictateData::WriteOption(TZVDictateData::Settings(), "RemeberTemplateType", cboxRemeberTemplateType->isChecked());
    TZVDictateData::Settings().WriteString("DictationServerName", names_.value(systems_->checkedId()));
    SetModified(false);
    PostPrivateUpdate(0);               // an open page gets the recorder that was chosen
    if (std::exchange(isSystemChanged_, false) && TzvDictationClient::Instance().GetServer())
        MessageDlgDefault(tr("The Dictation Server is already initiated. You need\r\nto restart ZRK for a change/removal of the Server."), mtInformation, mbOK);
}

#include "moc_dictate_overview.cpp"
