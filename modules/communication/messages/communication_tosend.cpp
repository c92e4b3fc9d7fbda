#include "modules/communication/messages/communication_tosend.h"
#include "controls/layout.h"
#include "core/facade/errors.h"
#include "frames/drugnews.h"
#include "modules/communication/messages/communication_data.h"

namespace {
constexpr int colDescription = 6;
}

TfrmCommunicationToSend::TfrmCommunicationToSend(QWidget *parent)
    : KeepsOrder(parent, tr("To send"), {.personCaption = tr("Created by"), .person = &WaitingRecord::createdBy, .headingForEachTime = true,
                                         .showsTimes = true, .runsDefaultMacro = true}),
      cmbCreatedBy(MakeFilterBox("cmbCreatedBy", {tr("All"), tr("Me"), tr("Other")})),
      cmbSendFor(MakeFilterBox("cmbSendFor", {tr("Send my own"), tr("Contrasend for")})), cmbSendForName(MakeFilterBox("cmbSendForName"))
{
    using namespace ui;
    helpContext = 112005;
    SetMessageFlags(hfOthersUpdated | hfOthersNew | hfOthersDeleted | hfAnyParty | hfCaseBookModules);
    ReloadAlsoOn(amPrivateUpdate);          // "Restore" in the outbox puts prescriptions on the list
    AddTool("btnSend", tr("Send"), "tosend", [this] { SendChecked(); }, ttSign);
    AddOpenTool();
    AddSettingsTool();
    KeepOrder(&TZVCommunicationSettings::outBoxSortDateIndex, order_);
    TreeList->AddColumn(tr("Description"), 100).SetAutoWidth(true);
    TreeList->SubTreeList->setUniformRowHeights(false);         // what the patient can fetch already stands at the end
    ShowSlidePanel(column(
        SortOrder(),
        group(tr("Selection"), above(tr("Casebook type:"), cmbJournalSelect), above(tr("Patient:"), cmbPatientSelect), above(tr("Created by:"), cmbCreatedBy)),
        group(tr("Send"), cmbSendFor, above(tr("Send for:"), cmbSendForName)),
        stretch()));
    TreeList->SubTreeList->WhyEmpty = [this] {
        return cmbSendFor->currentIndex() ? QString()
                                          : tr("Your own records stand here. Those that you may send for others are chosen at the right, in \"Send\".");
    };
    EnableWithCaption(cmbSendForName, false);

    on(cmbSendFor, &QComboBox::currentIndexChanged, this, [this] {
        EnableWithCaption(cmbSendForName, cmbSendFor->currentIndex() == 1);
        cmbCreatedBy->setEnabled(cmbSendFor->currentIndex() == 0);
        const Busy busy(this);
        for (QComboBox *const list : {cmbJournalSelect, cmbPatientSelect, cmbSendForName})
            list->setCurrentIndex(0);
    });
    on(cmbCreatedBy, &QComboBox::currentIndexChanged, this, [this](int writer) {
        setWindowTitle(tr("To send") + (writer == byMe ? '-' + tr("Data written by me") : writer == byOthers ? '-' + tr("Data written by other") : QString()));
    });
    for (QComboBox *const list : {cmbCreatedBy, cmbSendFor, cmbSendForName})
        on(list, &QComboBox::currentIndexChanged, this, [this] { Reload(); });
}

void TfrmCommunicationToSend::Notify(int message, TModuleID sender, int value)
{
    if (message == amPrivateUpdate || message == amDataRowsChanged || IsSendingModule(GetParty(), sender))
        KeepsOrder::Notify(message, sender, value);
}

void TfrmCommunicationToSend::Fill()
{
    const WaitCursor wait;
    Recordset rows = Ask(cmbSendFor->currentIndex() == 0 ? &ICommunication::GetOwnRowsToSend : &ICommunication::GetRowsToSendForOthers);
    auto records = FromRows<WaitingRecord>(rows);
    CountCaseBooks(records);
    FilterByPersons(records, cmbSendForName, cmbCreatedBy);
    const UpdateLock lock(TreeList);            // the columns are fitted to all texts
    Show(std::move(records));
    for (TZVTreeListRow *row = TreeList->GetRow(0); row; row = row->GetNext())
        if (const WaitingRecord *const record = RecordOf(row); record && rows.Locate("DataRowID", record->id)) {
            const QString open = rows.Text("Open"), given = rows.Text("Given");
            QStringList texts;
            if (!open.isEmpty() || given.isEmpty())             // else the message was about a dosage that was given up
                texts << (open.isEmpty() ? QString() : open + ": ") + rows.Text("Description");
            if (!given.isEmpty())
                texts << tr("Already prescribed: %1").arg(given);
            row->GetCell(colDescription)->SetText(texts.join(". "));
            known_[record->id] = rows.Int("MsgOutID");
        }
}

void TfrmCommunicationToSend::SendChecked()
{
    std::vector<TZVTreeListRow *> chosen = TreeList->GetCheckedRows();
    if (chosen.empty() && RecordOf(TreeList->GetFocusedRow()))
        chosen = {TreeList->GetFocusedRow()};
    const auto tell = qScopeGuard([this] { PostPrivateUpdate(0); });
    // The list then shows what the server still has: a record that was refused, or only queued again, stays.
    ChangeRows([&] {
        const Busy busy(this);          // nothing reloads the rows meanwhile
        const TZVTreeListRow *left = nullptr;
        for (auto row = chosen.rbegin(); row != chosen.rend(); ++row) {
            TreeList->SetSelectedRow((*row)->GetIndex());       // a module's question does not say which patient it is about
            UpdatePreView();
            if (!SendRow(**row))
                left = *row;
        }
        if (left)
            TreeList->SetSelectedRow(left->GetIndex());
        return !left;
    });
    TreeList->setFocus();
}

bool TfrmCommunicationToSend::SendRow(const TZVTreeListRow &row)
{
    const WaitingRecord &record = *RecordOf(&row);
    TZVdaModule *const module = GetParty()->FindModule(record.module);
    if (!module)
        return false;
    const QueuedSending sending{record.id, record.version, known_[record.id]};
    // The receiver would call him, and his family read it. Certificates and answers can be meant so.
    const auto mayLeave = [&] {
        const TZVPerson patient = FrameData()->LoadPerson(record.patientID);
        return !patient.deceased
               || MessageDlgHelp(tr("%1 is deceased.").arg(patient.name) + "\r\n" + tr("Do you want to send this all the same?"), mtWarning, mbYes | mbNo, {}, mbNo)
                      == mrYes;
    };
    // Before he is asked for password and receiver. It may be gone from the list since he has read that, as when its only drug was stopped.
    if (const Sent sent = GetSent(record.id, record.version); !sent.refusal.isEmpty() && (sent.waitsFor || sent.state != Sent::thisVersion)) {
        MessageDlgDefault(DrugNews::WhoSends(sent, sent.refusal), mtWarning, mbOK);
        return false;
    } else if (sent.waitsFor && !sent.maySend) {
        const QString who = DrugNews::WhoSends(sent);
        MessageDlgDefault(who.isEmpty() ? ServerErrorText(erMustBeSentByOwner) : who, mtInformation, mbOK);
        return false;
    } else if (sent.waitsFor && mayLeave() && module->ProcessDataRow(record.id)) {
        return true;
    }
    if (!GetSent(record.id).waitsFor)
        MessageDlgDefault(tr("Datarow removed from to send list"), mtInformation, mbOK);
    return false;
}

#include "moc_communication_tosend.cpp"
