#include "modules/worklists/tracking/docwatch_overview.h"
#include "controls/fields/numberfield.h"
#include "controls/imagelists.h"
#include "controls/layout.h"
#include "controls/richtext/richpreview.h"
#include "core/base/dates.h"
#include "core/session/ask.h"
#include "frames/casebookcommands.h"
#include "frames/docwatch.h"
#include "framework/customsettings.h"
#include "modules/record/documentrows.h"
#include "modules/worklists/worklistmodule.h"

namespace {
enum { colDate, colPriority, colName, colAddress, colDue, colLeft, colPerson, colSign, colPatient };
enum { allTrackers, noTracker };
constexpr int usualLimit = 300;

// Empty or 0 for the usual limit.
class HitsBox : public NumberBox<QSpinBox> {
    QValidator::State Read(QString &text, int &at) const override { return text.isEmpty() ? QValidator::Acceptable : NumberBox::Read(text, at); }
};

QWidget *Panel(const char *name, QLayout *contents)
{
    auto *const panel = new QWidget;
    panel->setObjectName(name);
    contents->setContentsMargins(0, 0, 0, 0);
    panel->setLayout(contents);
    return panel;
}

QString PatientText(const TrackedDocument &document)
{
    return document.codeNumber.isEmpty() ? document.patientName : document.NumberText() + ", " + document.patientName;
}

QString AboutDocument(const TrackedDocument &document)
{
    return PatientText(document) + '\n' + DateToDisplayString(false, document.dataDate) + "  " + document.name;
}

void SortByDate(std::vector<TrackedDocument> &documents, bool descending)
{
    std::ranges::stable_sort(documents, {}, [&](const TrackedDocument &document) { return document.dataDate.Value() * (descending ? -1 : 1); });
}
}

QList<Column<TrackedDocument>> TfrmDocWatchOverView::Columns()
{
    using D = TrackedDocument;
    const auto none = [](const D &) { return QString(); };
    return {{"DataDate", tr("Date"), 110, &D::dataDate, [](const D &d) { return DateToDisplayString(false, d.dataDate); }},
            Column<D>("VPrio", {}, 23, &D::priority, none).Images(&ImageModule2().Common_Images16, [](const D &d) { return UrgencyImage(d.priority); }),
            {"DocName", tr("Document"), 120, &D::name, [](const D &d) { return Document::Title(d.name, d.type); }},
            Column<D>("Address", tr("Address"), 120, &D::addressName, [](const D &d) {
                const QString address = d.addressName.trimmed(), person = d.personName.trimmed();
                return address + (address.isEmpty() || person.isEmpty() ? "" : ", ") + person;
            }).ByText(),
            {"DoneBefore", tr("Due"), 63, &D::doneBefore, [](const D &d) { return DateToDisplayString(false, d.doneBefore); }},
            Column<D>("Left", tr("Left"), 40, &D::doneBefore, [this](const D &d) {
                return ShownView() == Status || d.doneBefore.IsEmpty() ? QString() : QString::number(DaysLeft(d.doneBefore));
            }).Images(&ImageModule2().DocWatch_Action16, [this](const D &d) { return ShownView() == Status && d.tracker ? 0 : -1; }),
            Column<D>("UserID", tr("Tracker"), 43, &D::tracker, [this](const D &d) {
                return ShownView() == Status ? FrameData()->GetUser(d.ownedBy).initial : d.tracker ? FrameData()->GetUserByUserID(d.tracker).initial : QString();
            }).ByText(),
            Column<D>("Sign", tr("Sign"), 28, &D::signedBy, none).Images(&ImageModule2().Common_Sign14, [](const D &d) {
                const int state = GetSignStateImageIndex(d.version, d.firstSignedVersion, d.signedBy.value, d.draft);
                return state == 3 ? -1 : state;
            }),
            Column<D>("Patient", tr("Patient"), 160, &D::patientName, PatientText).AutoWidth()};
}

TfrmDocWatchOverView::TfrmDocWatchOverView(QWidget *parent)
    : ListFrame(parent, tr("Document tracking"), new TfrmDataRowPreViewRich), Rows(TreeList, Columns(), KeyOfShown),
      cmbUser(MakeFilterBox("cmbUser")),
      cmbSignFor(MakeFilterBox("cmbSignFor", {tr("Sign for myself"), tr("Contrasign"), tr("Sign for others")})),
      cmbResponsible(MakeFilterBox("cmbResponsible", {tr("<All>")})), spinHits(new HitsBox),
      btnUpdate(ui::button("btnUpdate", tr("&Update"))), lblMoreRows(new QLabel(tr("All rows are not displayed!"))),
      rdoDescending(ui::MakeField<QRadioButton>("rdoDescending", tr("Date descending"))),
      rdoSDesc(ui::MakeField<QRadioButton>("rdoSDesc", tr("Date descending"))),
      rdoSAsc(ui::MakeField<QRadioButton>("rdoSAsc", tr("Date ascending")))
{
    using namespace ui;
    helpContext = 114001;
    SetMessageFlags(hfCaseBookRows | hfOthersSigned);
    Events().OnNotifyCode = [this](TModuleID, int code) {
        if (code == ncDocWatchChanged)
            ReloadSoon();
    };
    AddTool(ttView, [this] { Open(mcView); });
    AddTool("btnEdit", tr("Edit"), "edit", [this] { Open(mcEdit); }, ttEdit);
    AddTool(ttSign, [this] { btnSignClick(); });
    AddTool("btnWatch", tr("&Tracking..."), "tracking", [this] { btnWatchClick(); }, ttView);
    AddTool("btnOpenJrnl", tr("&Open casebook..."), "casebook", [this] {
        if (const TrackedDocument *const document = Rows.Current())
            ExecuteCommand(OpenCaseBookCommand(document->patientID, document->caseBookID, true));
    }, ttView);

    TreeList->GetColumn(colLeft)->SetAlignment(1);
    Rows.group = [this](const TrackedDocument &document) { return GroupOf(document); };
    Rows.look = [this](const TrackedDocument &document, TZVTreeListRow &row) {
        if (ShownView() != Status && DaysLeft(document.doneBefore) < 0)
            row.GetFont().color = OverdueColor();
    };

    auto *const rdoWatchV = MakeField<QRadioButton>("rdoWatchV", tr("Documents to track")),
        *const rdoSignV = MakeField<QRadioButton>("rdoSignV", tr("Documents to sign")),
               *const rdoStatusV = MakeField<QRadioButton>("rdoStatusV", tr("Per status")),
               *const rdoAscending = MakeField<QRadioButton>("rdoAscending", tr("Date ascending"));
    views_.addButton(rdoWatchV, Watch);
    views_.addButton(rdoSignV, ToSign);
    views_.addButton(rdoStatusV, Status);
    spinHits->setObjectName("spinHits");
    spinHits->setMaximumWidth(int(Wide::Number));
    spinHits->setRange(0, 999);
    spinHits->setSingleStep(25);
    spinHits->setValue(usualLimit);
    spinHits->setAccessibleName(tr("Max number of rows"));
    lblMoreRows->setObjectName("lblMoreRows");
    SetHidesRows(lblMoreRows, true);
    for (QRadioButton *const other : {rdoSignV, rdoStatusV})
        SetHidesRows(other, true);
    QPalette highlighted = lblMoreRows->palette();
    highlighted.setColor(QPalette::WindowText, OverdueColor());
    lblMoreRows->setPalette(highlighted);
    options_ = {Panel("pnlWatchOpt", column(group(tr("Selection"), above(tr("Responsible for tracking:"), cmbUser)),
                                            group(tr("Max number of rows"), row(spinHits, btnUpdate), lblMoreRows))),
                Panel("pnlSignOpt", column(group(tr("Sign"), cmbSignFor), group(tr("Sort order"), rdoDescending, rdoAscending))),
                Panel("pnlStatusOpt", column(group(tr("Responsible"), cmbResponsible), group(tr("Sort order"), rdoSDesc, rdoSAsc)))};
    ShowSlidePanel(column(rdoWatchV, rdoSignV, rdoStatusV, options_[Watch], options_[ToSign], options_[Status], stretch()));
    for (QRadioButton *const first : {rdoWatchV, rdoDescending, rdoSDesc})
        first->setChecked(true);
    lblMoreRows->hide();
    btnUpdate->setEnabled(false);

    on(&views_, &QButtonGroup::idClicked, this, [this] {
        viewByCommand_ = false;
        ShowView();
    });
    for (QComboBox *const box : {cmbUser, cmbSignFor, cmbResponsible})
        on(box, &QComboBox::currentIndexChanged, this, [this] { Refresh(); });
    for (QRadioButton *const order : {rdoDescending, rdoSDesc})
        on(order, &QRadioButton::toggled, this, [this] { Refresh(); });
    on(spinHits, &QSpinBox::valueChanged, this, [this] { btnUpdate->setEnabled(true); });
    on(btnUpdate, &QPushButton::clicked, this, [this] {
        if (!spinHits->value())
            spinHits->setValue(usualLimit);
        lblMoreRows->hide();
        btnUpdate->setEnabled(false);
        Refresh();
    });
}

void TfrmDocWatchOverView::LoadUserSettings(TRegItem *settings)
{
    ListFrame::LoadUserSettings(settings);
    const Busy busy(this);
    const auto stored = TZVCustomSettings(settings).Read<TZVDocWatchSettings>();
    (stored.sortOrder ? rdoSDesc : rdoSAsc)->setChecked(true);
    if (QAbstractButton *const view = views_.button(stored.viewOrder); view && !viewByCommand_)
        view->setChecked(true);
}

void TfrmDocWatchOverView::SaveUserSettings(TRegItem *settings)
{
    ListFrame::SaveUserSettings(settings);
    const TZVCustomSettings node(settings);
    node.Write(TZVDocWatchSettings{rdoSDesc->isChecked(), viewByCommand_ ? node.Read<TZVDocWatchSettings>().viewOrder : ShownView()});
}

void TfrmDocWatchOverView::InitFrame()
{
    {
        const Busy busy(this);
        cmbUser->addItems({tr("All"), tr("No specific tracker")});
        for (Recordset users = Ask(&IDocWatch::GetTrackers, FrameData()->unitID); !users.Eof(); users.Next())
            cmbUser->addItem(users.Text("Name"), users.Int("UserID"));
        ChooseNumber(cmbUser, FrameData()->user.userID.value);
        TakeView(TZVModuleParamCommand(GetCommandParams()));
        ListFrame::InitFrame();         // reads the settings
    }
    ShowView();
}

bool TfrmDocWatchOverView::TakeView(const TZVModuleParamCommand &command)
{
    const bool status = !command.params.GetValue("Status").isEmpty();
    if (!status && command.params.GetValue("Watch").isEmpty())
        return false;
    views_.button(status ? Status : Watch)->setChecked(true);
    return viewByCommand_ = true;
}

bool TfrmDocWatchOverView::MatchesCommand(const TZVModuleParamCommand &command)
{
    TakeView(command) ? ShowView() : ReloadSoon();
    return true;
}

// The rows and ticks of the former view go first: "Sign" means something else in each.
void TfrmDocWatchOverView::ShowView()
{
    const ViewOrder view = ShownView();
    for (int i = 0; i < int(options_.size()); ++i)
        options_[i]->setVisible(i == view);
    Tool("btnSign")->setText(view == ToSign ? tr("Si&gn...") : tr("Si&gn"));
    setWindowTitle(tr("Document tracking") + " - " + (view == ToSign ? tr("All units") : FrameData()->unitName));
    TreeList->Clear();
    TreeList->GetColumn(colPriority)->SetVisible(view == Status);
    TreeList->GetColumn(colDue)->SetVisible(view != Status);
    TreeList->GetColumn(colLeft)->SetCaption(view == Status ? QString() : tr("Left")).SetWidth(view == Status ? 26 : 40);
    TreeList->GetColumn(colPerson)->SetCaption(view == Status ? tr("Resp") : tr("Tracker")).SetWidth(view == Status ? 30 : 43);
    TreeList->FitColumns();
    Refresh();
}

QString TfrmDocWatchOverView::GroupOf(const TrackedDocument &document) const
{
    const QString direction = document.direction == "I" ? tr("Incoming") : document.direction == "O" ? tr("Outgoing") : tr("Other");
    if (ShownView() == Status)
        return direction + '\n' + QStringList{tr("To evaluate"), tr("To confirm"), tr("To Answer"), tr("Not confirmed"),
                                              tr("Not Answered")}.value(document.rowType - 1);
    return ShownView() == Watch && document.watchFrom > Today() ? tr("Future") + '\n' + direction : direction;
}

void TfrmDocWatchOverView::Fill()
{
    std::vector<TrackedDocument> documents = ShownView() == Watch ? LoadTracked() : ShownView() == ToSign ? LoadToSign() : LoadStatus();
    std::ranges::stable_sort(documents, {}, [this](const TrackedDocument &document) {
        return std::tuple(ShownView() == Watch && document.watchFrom > Today(), document.direction == "I" ? 0 : document.direction == "O" ? 1 : 2, document.rowType);
    });
    Rows.headings = {{tr("Incoming")}, {tr("Outgoing")}, {tr("Other")}, {tr("Future"), false}};
    Rows.Load(std::move(documents));
}

std::vector<TrackedDocument> TfrmDocWatchOverView::LoadTracked()
{
    const UnitID unit = FrameData()->unitID;
    const int limit = spinHits->value() ? spinHits->value() : usualLimit;
    const Recordset rows = cmbUser->currentIndex() == allTrackers ? Ask(&IDocWatch::GetTrackedAll, unit, limit)
                           : cmbUser->currentIndex() == noTracker ? Ask(&IDocWatch::GetTrackedUnassigned, unit, limit)
                                                                  : Ask(&IDocWatch::GetTrackedForUser, unit, limit, UserID(ChosenNumber(cmbUser)));
    if (rows.RecordCount() == limit)
        lblMoreRows->show();
    return FromRows<TrackedDocument>(rows);
}

std::vector<TrackedDocument> TfrmDocWatchOverView::LoadToSign()
{
    const int signFor = cmbSignFor->currentIndex();
    auto documents = FromRows<TrackedDocument>(Ask(signFor == 0   ? &IDocWatch::GetDocumentsToSign
                                                   : signFor == 1 ? &IDocWatch::GetDocumentsToCountersign
                                                                  : &IDocWatch::GetDocumentsToSignForOthers));
    SortByDate(documents, rdoDescending->isChecked());
    return documents;
}

// A responsible person who has no more documents gives way to "<All>".
std::vector<TrackedDocument> TfrmDocWatchOverView::LoadStatus()
{
    auto documents = FromRows<TrackedDocument>(Ask(&IDocWatch::GetStatusList, FrameData()->unitID, 0, 0));
    const int chosen = ChosenNumber(cmbResponsible);
    cmbResponsible->clear();
    cmbResponsible->addItem(tr("<All>"));
    for (const TrackedDocument &document : documents)
        if (cmbResponsible->findData(document.ownerID.value) < 0)
            cmbResponsible->addItem(FrameData()->GetUser(document.ownedBy).name, document.ownerID.value);
    ChooseNumber(cmbResponsible, chosen);
    if (const UserID responsible{ChosenNumber(cmbResponsible)})
        std::erase_if(documents, [&](const TrackedDocument &document) { return document.ownerID != responsible; });
    SortByDate(documents, rdoSDesc->isChecked());
    return documents;
}

// A document that is not listed may belong here after its change, so any of them counts, also one that came as a message.
void TfrmDocWatchOverView::Notify(int message, TModuleID sender, int value)
{
    if (message == amDataRowsChanged || sender == miDocument || sender == miDocWatch)
        ListFrame::Notify(message, sender, value);
}

void TfrmDocWatchOverView::UpdateButtons()
{
    const TrackedDocument *const document = Rows.Current();
    GetParty()->UpdateOverViewToolBar(ToolBar(), document, GetModuleID(), document ? document->id.value : -1);
    if (document && ShownView() != Status && !document->type.trimmed().isEmpty())       // an answer is not tracked
        Tool("btnWatch")->setEnabled(false);
    SetCanCopyLink(document);
}

void TfrmDocWatchOverView::UpdatePreView()
{
    auto &preview = *static_cast<TfrmDataRowPreViewRich *>(RichPreView());
    if (!Rows.Current() || !IsPreViewOpen())
        return preview.ClearPreview();
    try {
        const DocumentRows rows = Ask(&IDocWatch::GetDocumentTracking, Rows.Current()->id);
        preview.BeginUpdate();
        const auto end = qScopeGuard([&] { preview.EndUpdate(); });
        preview.SetImage(Icon("tracking"));
        preview.SetCaption(tr("Document tracking"));
        preview.LoadDataRowInfo(rows.document);
        AddDocumentPreviewRows(preview, rows, DocumentPreview::Tracking, true);
    } catch (const std::exception &) {
        preview.ClearPreview();         // a message at every step through the list would make it useless
    }
}

void TfrmDocWatchOverView::Open(TModuleClass kind)
{
    if (const TrackedDocument *const document = Rows.Current())
        ExecuteCommand(OpenRecordCommand(document->patientID, document->caseBookID, miDocument, document->id, kind));
}

void TfrmDocWatchOverView::btnWatchClick()
{
    if (const TrackedDocument *const document = Rows.Current())
        TDocWatchForm(this, *GetParty(), document->id, document->caseBookID, AboutDocument(*document)).ShowModal();
    TreeList->setFocus();
}

void TfrmDocWatchOverView::btnSignClick()
{
    std::vector<TrackedDocument> documents;
    for (const TrackedDocument *const document : Rows.Chosen())
        documents.push_back(*document);
    const bool asks = ShownView() == ToSign;
    ChangeRows([&] {
        for (const TrackedDocument &document : documents) {
            if (asks) {
                TDocWatchForm form(this, *GetParty(), document.id, document.caseBookID, AboutDocument(document));
                form.OKButton()->setText(tr("Si&gn"));
                if (const int result = form.exec(); result != mrOk && result != TDocWatchForm::unchanged)
                    return false;
            }
            Ask(&IDocWatch::SignDocument, document.id, document.version);
            PostSigned(*this, miDocument, document);
        }
        return true;
    });
}

void TfrmDocWatchOverView::GetDataRowLinks(TZVDataRowLinkList &links)
{
    for (const TrackedDocument *const document : Rows.Chosen())
        *links.AddLink() = {document->caseBookID, document->id, document->patientID, miDocument, FrameData()->GetModuleCaption(miDocument)};
}

#include "moc_docwatch_overview.cpp"
