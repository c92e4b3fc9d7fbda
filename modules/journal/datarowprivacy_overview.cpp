#include "modules/journal/datarowprivacy_overview.h"
#include "controls/imagelists.h"
#include "controls/layout.h"
#include "core/base/dates.h"
#include "core/base/msgdialogs.h"
#include "core/facade/journal.h"
#include "core/session/colours.h"
#include "core/session/party.h"
#include "framework/captions.h"
#include "modules/record/previews.h"
#include "modules/journal/journal_data.h"

QList<Column<JournalRow>> TfrmDataRowPrivacyOverView::Columns()
{
    using R = JournalRow;
    const auto none = [](const R &) { return QString(); };
    return {{"DataDate", tr("Date"), 130, &R::dataDate, [](const R &r) { return DateToDisplayString(r.useTime, r.dataDate); }},
            Column<R>("Private", {}, 25, &R::isPrivate, none).Images(&ImageModule2().Common_Images16, [](const R &r) { return r.isPrivate ? 38 : -1; }),
            Column<R>("ModuleID", tr("Module"), 120, &R::moduleID, [](const R &r) { return CaseBookModuleNames(r.moduleID); }).ByText(),
            Column<R>("OwnedBy", tr("Init"), 100, &R::ownedBy, [](const R &r) { return FrameData()->GetUser(r.ownedBy).name; }).ByText().AutoWidth(),
            Column<R>("Sign", tr("Sign"), 30, &R::signedBy, none).Images(&ImageModule2().Common_Sign14, [](const R &r) {
                const int state = GetSignStateImageIndex(r.version, r.firstSignedVersion, r.signedBy.value, false);
                return state == 3 ? -1 : state;
            }),
            Column<R>("UnitID", tr("Unit"), 120, &R::unitID, [](const R &r) { return FrameData()->GetUnit(r.unitID).name; }).ByText()};
}

TfrmDataRowPrivacyOverView::TfrmDataRowPrivacyOverView(QWidget *parent, TZVJournalData &journal)
    : ListFrame(parent, tr("Casebook entries"), ScrollPreview(new TfrmPreViewRich), "btnCancel"), journal_(journal),
      rows_(TreeList, Columns(), &JournalRow::id),
      preview_(ZVPreViewSlide1->findChild<QScrollArea *>())
{
    using namespace ui;
    AddTool("btnView", tr("&View"), "view", [this] { View(); }, ttView);
    const auto choice = [this](const char *name, const QString &caption, bool on = false) {
        auto *const button = new QRadioButton(caption);
        button->setObjectName(name);
        button->setChecked(on);
        ::on(button, &QRadioButton::toggled, this, [this](bool checked) {
            if (checked)
                Refresh();
        });
        return button;
    };
    cbxGroup = new QCheckBox(tr("Group by module"));
    cbxGroup->setObjectName("cbxGroup");
    SetHidesRows(cbxGroup, false);
    btnSetSelectedPrivate = button("btnSetSelectedPrivate", tr("Set selected private"));
    btnUnSetPrivate = button("btnUnSetPrivate", tr("Set selected not private"));
    ShowSlidePanel(column(
        group(tr("Sort order"), rdoAscending = choice("rdoAscending", tr("Date ascending")), choice("rdoDescending", tr("Date descending"), true)),
        group(tr("Selection"), choice("rdoAll", tr("Show all"), true), rdoHidePublic = choice("rdoHidePublic", tr("Hide public")),
              rdoHidePrivate = choice("rdoHidePrivate", tr("Hide private")), cbxGroup),
        btnSetSelectedPrivate, btnUnSetPrivate, stretch()));
    for (QRadioButton *const hide : {rdoHidePublic, rdoHidePrivate})
        SetHidesRows(hide, true);
    on(cbxGroup, &QCheckBox::toggled, this, [this] { Refresh(); });
    on(btnSetSelectedPrivate, &QPushButton::clicked, this, [this] { SetPrivate(true); });
    on(btnUnSetPrivate, &QPushButton::clicked, this, [this] { SetPrivate(false); });
    on(TreeList->SubTreeList, &TZVCustomcxTreeList::RowCheck, this, [this] { UpdateButtons(); });
    rows_.look = [](const JournalRow &row, TZVTreeListRow &line) {
        if (row.deleted) {
            line.GetFont().strikeOut = true;
            line.GetFont().color = FrameData()->Colors().Div().GetHighLightTextColor();
        }
    };
}

void TfrmDataRowPrivacyOverView::Fill()
{
    journal_.LoadJournal(false);
    const bool byModule = cbxGroup->isChecked(), ascending = rdoAscending->isChecked();
    TZVDataRowList sorted = *journal_.rows;
    sorted.Sort(byModule ? (ascending ? CompareModuleDateAscending : CompareModuleDateDescending) : ascending ? CompareDateAscending : CompareDateDescending);
    std::vector<JournalRow> shown;
    for (const DataRowPtr &row : sorted)
        if (journal_.IsOwn(*row) && row->caseBookID == GetParty()->GetCaseBookID() && !(rdoHidePublic->isChecked() && !row->isPrivate)
            && !(rdoHidePrivate->isChecked() && row->isPrivate))
            shown.push_back(*row);
    rows_.group = byModule ? [](const JournalRow &row) { return CaseBookModuleNames(row.moduleID); } : std::function<QString(const JournalRow &)>();
    rows_.Load(std::move(shown));
}

void TfrmDataRowPrivacyOverView::PrivateUpdate(int value)
{
    ListFrame::PrivateUpdate(value);
    if (value == 1)
        ReadAndTell([this] { journal_.ReloadIfStale(); });
    else
        Refresh();
}

void TfrmDataRowPrivacyOverView::UpdateAllDataRows()
{
    ListFrame::UpdateAllDataRows();
    ReadAndTell([this] { journal_.ReloadIfStale(); });
}

void TfrmDataRowPrivacyOverView::UpdateButtons()
{
    if (!GetParty())
        return;
    const JournalRow *const row = rows_.Current();
    GetParty()->UpdateOverViewToolBar(ToolBar(), row, GetModuleID(), row ? row->id.value : -1);
    for (QPushButton *const button : {btnSetSelectedPrivate, btnUnSetPrivate})
        button->setEnabled(TreeList->GetCheckedCount());
}

// The preview is that of the record's own module.
void TfrmDataRowPrivacyOverView::UpdatePreView()
{
    const JournalRow *const row = rows_.Current();
    TZVdaModule *const module = row && !ZVPreViewSlide1->PreViewButton->GetMiniMized() ? GetParty()->FindModule(row->moduleID) : nullptr;
    TfrmPreViewRich *const preview = module ? PreviewOf(module, row->id) : nullptr;
    preview_->setWidget(preview ? preview : new QWidget);
    preview_->widget()->setAutoFillBackground(false);
    if (preview)
        preview->OnJump = [this](TRichView *, int, const QString &command) { ExecuteCommand(this, command); };
}

void TfrmDataRowPrivacyOverView::UpdateRichView(TModuleID sender)
{
    ListFrame::UpdateRichView(sender);
    if (auto *const rich = qobject_cast<TfrmPreViewRich *>(preview_->widget()))
        rich->RichView1->Format();
}

void TfrmDataRowPrivacyOverView::View()
{
    if (const JournalRow *const row = rows_.Current())
        ExecuteCommand(this, OpenFrameText(IntToModuleID(row->moduleID), mcView, vsView, row->id));
}

void TfrmDataRowPrivacyOverView::SetPrivate(bool isPrivate)
{
    TZVFrameData &session = *GetParty()->GetFrameData();
    QList<DataRowID> ids;
    QStringList hidden, units;          // entries that whoever presses this loses, perhaps a warning among them
    for (const JournalRow *const row : rows_.Checked()) {
        ids << row->id;
        if (isPrivate && !row->isPrivate && row->unitID != session.unitID && session.GetUser(row->ownedBy).userID != session.user.userID) {
            hidden << DateToDisplayString(row->useTime, row->dataDate) + ' ' + CaseBookModuleNames(row->moduleID);
            units << session.GetUnit(row->unitID).name;
        }
    }
    units.removeDuplicates();
    if (hidden.size() > 10)
        hidden = hidden.mid(0, 10) << "...";
    QString question = tr("Do you want to change privacy status for selected entries ?");
    if (!hidden.isEmpty())
        question += "\r\n\r\n" + tr("These belong to %1, and only there can they be read then and be made public again:").arg(units.join(", "))
                    + "\r\n" + hidden.join("\r\n");
    if (ids.isEmpty() || MessageDlgCaption(windowTitle(), question, mtConfirmation, mbYes | mbNo, {}, mbNo) != mrYes)
        return;
    CoJournal::CreateRemote(session.host)->SetPrivate(session.ticket, ids, isPrivate);
    TreeList->UncheckAll();
    ReadAndTell([this] { journal_.Reload(); });         // what tells of a record's discontinuation was marked with it
}

#include "moc_datarowprivacy_overview.cpp"
