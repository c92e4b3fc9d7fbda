#include "modules/prescriptions/swedish/prescwatch.h"
#include "controls/navigator.h"
#include "core/base/readingorder.h"
#include "core/facade/errors.h"
#include "core/facade/prescriptions/prescsvwatch.h"
#include "core/session/likeness.h"
#include "frames/casebookcommands.h"
#include "modules/prescriptions/common.h"
#include "modules/record/previews.h"
#include "modules/record/recordoverview.h"

namespace {
enum { colDate, colName, colDosage, colInit, colSign };

bool Concerns(TModuleID sender)
{
    return sender == miPrescription || sender == miAidProvisions || sender == miPrescWatch || sender == miAll;
}

// Which prescription has a drug instead does not change what the pharmacy hears, nor does a folder that answers again.
QString TextOf(Recordset notes)
{
    QStringList texts;
    for (notes.First(); !notes.Eof(); notes.Next())
        if (const QStringList there{notes.Text("Former"), notes.Text("ToBeCorrected"), notes.Text("Warnings")}; !notes.Bool("IsReadOut") || !there.join("").isEmpty())
            texts << notes.Text("DataRowID") << notes.Text("IsReadOut") << there;
    return texts.join(' ');
}
}

TZVPrescWatchData::TZVPrescWatchData(QObject *container) : TZVdaModule(container, module)
{
    SetCaption(tr("Telephone prescriptions (SV)"));
    SetImage(Icon("phoneprescription"));
    act0BViewPrescWatch = AddAction("act0BViewPrescWatch", "catOverView", tr("Phone prescriptions (SV)"), tr("Prescriptions to call in to pharmacy"),
                                    Icon("phoneprescription"), [this] { OpenFrame(mcOverView); });
    MainMenu->mnuVisa->addAction(act0BViewPrescWatch);
    MoveMenuItemToCategory(act0BViewPrescWatch, mcaTracking);
}

QWidget *TZVPrescWatchData::CreateFrame(QWidget *parent, const TZVOpenModuleCommand &command, QObject *)
{
    switch (command.GetFrameKind()) {
    case mcMini: return new TfrmPrescWatchMini(parent);
    case mcOverView: return new TfrmPrescWatchOverView(parent);
    default: return nullptr;
    }
}

void TZVPrescWatchData::AddNavigatorNode(TZVCustomTreeNavigator &navigator)
{
    navigator.AddModuleItem(ngTracking, GetModuleID(), nullptr, -1, act0BViewPrescWatch);
}

void TZVPrescWatchData::GetModuleCommands(int, CaseBookID, TZVOpenModuleCommandList &commands)
{
    AddModuleMenuCommand(commands, TZVdaModule::tr("Overview"), mcOverView);
}

TfrmPrescWatchOverView::TfrmPrescWatchOverView(QWidget *parent, QWidget *previews)
    : ListFrame(parent, tr("Telephone prescriptions (SV)"), static_cast<QWidget *>(ScrollPreview(previews))), previews_(previews)
{
    using namespace ui;
    helpContext = 115001;
    SetMessageFlags(hfAnyParty | hfCaseBookModules | hfOthersSigned | hfOthersUpdated | hfOthersNew | hfOthersDeleted);
    previews->setLayout(areas());
    AddTool("btnEdit", tr("Ready / Sign"), "done", [this] { Ready(); }, ttEdit);
    AddTool("btnView", tr("View"), "view", [this] { View(); }, ttView);
    TreeList->SetOptions(tgoChecked | tgoKeepOpen);
    TreeList->SubTreeList->SetSortByHeader(false);
    TreeList->SubTreeList->setUniformRowHeights(false);         // "when necessary" stands at the end of a dosage
    TreeList->AddColumn(tr("Date"), 140);
    TreeList->AddColumn(tr("Name"), 180).SetAutoWidth(true);
    TreeList->AddColumn(tr("Dosage"), 80).SetAutoWidth(true);
    TreeList->AddColumn(tr("Init"), 30);
    TreeList->AddColumn(tr("Sign"), 30).SetImages(&ImageModule2().Common_Sign14);
    auto *const rdoPatient = MakeField<QRadioButton>("rdoPatient", tr("Patient"));
    rdoPharmacy = MakeField<QRadioButton>("rdoPharmacy", tr("Pharmacy"));
    ShowSlidePanel(column(group(tr("Sort order"), rdoPatient, rdoPharmacy), stretch()));
    rdoPharmacy->setChecked(true);
    on(rdoPharmacy, &QRadioButton::toggled, this, [this] { Refresh(); });
    // The whole prescription leaves the list: a drug that nobody has telephoned yet would go with it unseen.
    on(TreeList->SubTreeList, &TZVCustomcxTreeList::RowCheck, this, [](TZVTreeListRow *row) {
        for (int i = 0; i < row->GetParent()->GetChildCount(); ++i)
            row->GetParent()->GetChild(i)->SetChecked(row->GetChecked());
    });
}

void TfrmPrescWatchOverView::Notify(int message, TModuleID sender, int value)
{
    if (Concerns(sender))
        ListFrame::Notify(message, sender, value);
}

void TfrmPrescWatchOverView::Fill()
{
    const WaitCursor wait;
    const bool byPharmacy = rdoPharmacy->isChecked();
    Recordset rows = Ask(&IPrescSVWatch::GetWatchList, FrameData()->unitID);
    rows.SetSort(byPharmacy ? "PharmacyName ASC, Name ASC" : "Name ASC, PatientID DESC");
    TZVTreeListRow *top = nullptr;
    const UpdateLock lock(TreeList);
    TreeList->Clear();
    waiting_.clear();
    for (QString lastKey; !rows.Eof(); rows.Next()) {
        const TZVPerson person = TZVPerson::FromRow(rows);
        const QString name = rows.Text("PharmacyName"), phone = rows.Text("PharmacyPhone"), comment = rows.Text("Comment").simplified();
        const QString patient = WithinLine(person.name) + ' ' + person.GetCodeNumberText();
        const QString pharmacy = name.isEmpty() ? tr("No pharmacy choosen") : phone.isEmpty() && !byPharmacy ? name + ' ' : name + ", " + tr("Phone: ") + phone;
        if (const QString key = byPharmacy ? pharmacy : rows.Text("PatientID"); std::exchange(lastKey, key) != key) {
            top = TreeList->AddRow(0, true, byPharmacy ? pharmacy : patient);
            top->SetRowKind(rkGroup);
        }
        TZVTreeListRow *const heading = top->AddChild((byPharmacy ? patient : pharmacy) + (comment.isEmpty() ? QString() : ", " + comment));
        heading->SetRowKind(rkGroup);
        heading->SetExpanded(true);
        heading->SetData(int(waiting_.size()));
        waiting_ << Waiting{rows.Get<DataRowID>("DataRowID"), rows.Int("Version"), rows.Int("FirstSignedVersion") > 0, person.patientID,
                            rows.Get<CaseBookID>("JournalTypeID"), TModuleID(rows.Int("ModuleID"))};
        AddLines(*heading, waiting_.last());
    }
}

void TfrmPrescWatchOverView::AddLines(TZVTreeListRow &heading, Waiting &waiting)
{
    const bool isDrug = waiting.module == miPrescription;
    Recordset head, lines, notes;
    if (isDrug) {
        const auto form = Ask(&IPrescSVWatch::GetPrescription, waiting.id);
        head = form[0], lines = form[1], notes = Ask(&IPrescSVWatch::GetStoppedDrugs, waiting.id);
        waiting.notes = TextOf(notes);
    } else {
        const auto aid = Ask(&IPrescSVWatch::GetAidPrescription, waiting.id);
        head = aid[0], lines = aid[1];
    }
    for (; !lines.Eof(); lines.Next()) {
        TZVTreeListRow *const row = heading.AddChild(ShownText(head.Date("DataDate").ToQDate()));
        row->SetData(heading.GetData());
        const QStringList texts = isDrug ? QStringList{lines.Text("Form"), StrengthText(lines.Text("Strength"), lines.Text("StrengthUnit"),
                                                                                        lines.Double("StrengthNum"))}
                                         : QStringList{lines.Text("Characteristic"), lines.Text("Size")};
        row->GetCell(colName)->SetText(lines.Text("Name") + ", " + texts.join(", "));
        if (isDrug) {           // what stands here is read out to the pharmacy
            const bool isNoted = notes.Locate("DataRowID", lines.Int("PrescDataRowID"));
            QStringList warnings;
            if (const QString against = isNoted ? notes.Text("Warnings") : QString(); !against.isEmpty())          // maybe only since it was written
                warnings << tr("The patient is warned against this: %1").arg(QString(against).replace("\r\n", ", "));
            for (const char *const field : {"Former", "ToBeCorrected"})
                if (const QString former = isNoted ? notes.Text(field) : QString(); !former.isEmpty())
                    warnings << tr("The pharmacy still has %1").arg(former);
            if (isNoted && !notes.Text("ToBeCorrected").isEmpty())
                warnings << tr("A correction of that prescription waits in the outbox");
            if (isNoted && notes.Bool("MayHaveLeft"))
                warnings << tr("The message folder does not answer. Ask the pharmacy whether it has this already");
            row->GetCell(colDosage)->SetText(!isNoted || notes.Bool("IsReadOut") ? DosageInList(lines.Text("ShortDosage"), lines.Text("Dosage"))
                                             : notes.Bool("IsInAnother") ? tr("In another prescription now") : tr("Discontinued, or another dosage now"));
            for (const QString &text : std::as_const(warnings)) {               // behind a long dosage they would be cut off
                TZVTreeListRow *const warning = row->AddChild(text);
                warning->SetRowKind(rkGroup);
                warning->SetData(heading.GetData());
                row->SetExpanded(true);
            }
        }
        if (lines.RecNo() > 1)
            continue;
        const int state = GetSignStateImageIndex(head.Int("Version"), head.Int("FirstSignedVersion"), head.Int("SignedBy"), false);
        row->GetCell(colInit)->SetText(InitialsOf(head.Get<UserDataID>("OwnedBy")));
        row->GetCell(colSign)->SetImageIndex(state == 3 ? -1 : state);
    }
}

std::optional<TfrmPrescWatchOverView::Waiting> TfrmPrescWatchOverView::Current() const
{
    const TZVTreeListRow *const row = TreeList->GetFocusedRow();
    return row && row->GetData() >= 0 ? std::optional(waiting_[row->GetData()]) : std::nullopt;
}

// A choice stands for what was told to the pharmacy, so it goes when the prescription is changed or a drug is stopped.
RowKey TfrmPrescWatchOverView::KeyOf(const TZVTreeListRow &row) const
{
    if (row.GetData() < 0)              // a pharmacy, or a patient
        return {};
    const Waiting &waiting = waiting_[row.GetData()];
    return QString("%1 %2 %3 %4").arg(waiting.id.value).arg(waiting.version).arg(waiting.notes, row.GetText(row.GetLevel() > 2 ? colDate : colName));
}

// The ticked ones, each once; else the current one.
QList<TfrmPrescWatchOverView::Waiting> TfrmPrescWatchOverView::Chosen() const
{
    QList<Waiting> chosen;
    for (const TZVTreeListRow *const row : TreeList->GetCheckedRows())
        if (row->GetData() >= 0 && (chosen.isEmpty() || chosen.last().id != waiting_[row->GetData()].id))
            chosen << waiting_[row->GetData()];
    if (chosen.isEmpty() && Current())
        chosen << *Current();
    return chosen;
}

void TfrmPrescWatchOverView::UpdateButtons()
{
    const QList<Waiting> chosen = Chosen();
    GetParty()->UpdateOverViewToolBar(ToolBar(), !chosen.isEmpty(), GetModuleID(), chosen.isEmpty() ? -1 : chosen.first().id.value);
    Tool("btnView")->setEnabled(Current().has_value());
    SetCanCopyLink(Current().has_value());
}

void TfrmPrescWatchOverView::UpdatePreView()
{
    delete preview_;
    if (const auto current = Current(); current && IsPreViewOpen() && (preview_ = PreviewOf(GetParty()->FindModule(current->module), current->id)))
        previews_->layout()->addWidget(preview_);
}

void TfrmPrescWatchOverView::View()
{
    if (const auto current = Current())
        ExecuteCommand(OpenRecordCommand(current->patient, current->caseBook, current->module, current->id));
}

void TfrmPrescWatchOverView::Ready()
{
    const QList<Waiting> chosen = Chosen();
    ChangeRows([&] {
        for (const Waiting &waiting : chosen) {
            // What was telephoned is what the screen says: a newer version, or one with a drug that has another dosage or has left since, has to stay on the list.
            const bool isDrug = waiting.module == miPrescription;
            const Recordset head = isDrug ? Ask(&IPrescSVWatch::GetPrescription, waiting.id)[0] : Ask(&IPrescSVWatch::GetAidPrescription, waiting.id)[0];
            if (head.Bool("Deleted") || head.Int("Version") != waiting.version
                || (isDrug && TextOf(Ask(&IPrescSVWatch::GetStoppedDrugs, waiting.id)) != waiting.notes)) {
                MessageDlgDefault(tr("The prescription for %1 is no longer as the list had it. Tell the pharmacy what has changed.")
                                      .arg(DescribePerson(FrameData()->LoadPerson(waiting.patient))), mtWarning, mbOK);
                continue;
            }
            Ask(isDrug ? &IPrescSVWatch::SetPrescriptionReady : &IPrescSVWatch::SetAidPrescriptionReady, waiting.id);
            PostDataRowDeleted(waiting.id);
            if (waiting.wasSigned)
                continue;
            try {
                Ask(&IPrescSVWatch::SignPrescription, waiting.id, waiting.version);
                PostDataRowSigned(waiting.id);
            } catch (const FacadeError &error) {
                if (error.Number() != erMayNotSign)     // a secretary telephones; the prescriber signs later
                    throw;
            }
        }
    });
}

void TfrmPrescWatchOverView::GetDataRowLinks(TZVDataRowLinkList &links)
{
    ListFrame::GetDataRowLinks(links);
    for (const Waiting &waiting : Chosen())
        *links.AddLink() = {waiting.caseBook, waiting.id, waiting.patient, waiting.module};
}

TfrmPrescWatchMini::TfrmPrescWatchMini(QWidget *parent) : GridMini(parent, tr("Telephone prescriptions (SV)"))
{
    SetMessageFlags(hfAnyParty | hfOthersUpdated | hfOthersNew | hfOthersDeleted);
}

void TfrmPrescWatchMini::Notify(int message, TModuleID sender, int value)
{
    if (Concerns(sender))
        GridMini::Notify(message, sender, value);
}

QList<MiniGroup> TfrmPrescWatchMini::Load(int)
{
    MiniGroup group{.widths = {220, 40}, .rows = {QStringList{tr("Total"), QString()}}, .moreText = tr("mer...")};
    group.SetFont({.bold = true});
    int total = 0;
    for (Recordset counts = Ask(&IPrescSVWatch::GetPharmacyCounts, FrameData()->unitID); !counts.Eof(); counts.Next()) {
        total += counts.Int("Count");
        group.rows << QStringList{counts.Text("Name").isEmpty() ? tr("No pharmacy choosen") : counts.Text("Name"), counts.Text("Count")};
    }
    group.rows[0][1] = QString::number(total);
    return {group};
}

#include "moc_prescwatch.cpp"
