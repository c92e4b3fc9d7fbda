#include "modules/lab/order/order_edit.h"
#include "controls/fields/monthcalendar.h"
#include "controls/fields/termeditors.h"
#include "controls/fields/timepicker.h"
#include "controls/fields/typedfield.h"
#include "controls/pickpage.h"
#include "core/base/dates.h"
#include "modules/lab/catalogpage.h"
#include "modules/lab/lab_codes.h"
#include "modules/lab/lab_settings.h"
#include "modules/lab/order/order_analyses.h"

using namespace ui;

namespace {
QLabel *Remark(const char *name)
{
    auto *const label = new QLabel;
    label->setObjectName(name);
    return label;
}

void SetWarning(QWidget *widget, bool on)
{
    QPalette palette;
    if (on)
        palette.setColor(widget->foregroundRole(), Look().warning);
    widget->setPalette(palette);
}
}

TfrmLabOrderEdit::TfrmLabOrderEdit(QWidget *parent)
    : LabEdit(parent, LabCatalog::forOrders, tr("New lab order"), tr("Edit lab order")), catalogPage_(new LabCatalogPage(catalog, true)),
      ordered_(new LabOrderedPage(catalog)), addInfo_(new LabAddInfoPage(catalog)), copyTo_(new LabCopyToPage),
      AdvGrMedi(new LabMedicationGrid(tr("Start date"), tr("End date"))), cmbPriority(new CodeComboBox("cmbPriority", CoExamCodes::PriorityCodes())),
      cmbReferredBy(new LabUserBox("cmbReferredBy")), cmbReplyTo(new LabUserBox("cmbReplyTo")),
      ddcWantedDate(MakeField<TZVDropDownMonthCalendar>("ddcWantedDate")), tpWantedTime(new TZVTimePicker), btnAddAna(button("btnAddAna", ">>")),
      btnRemoveAna(button("btnRemoveAna", "<<")), sbAttention(button("sbAttention", {})),
      outputs_(new Outputs(*this, *frmNotatInfo1, tr("Send"), tr("Print"))),
      lblSentstatus(Remark("lblSentstatus")), lblSentDate(Remark("lblSentDate")),
      lblOrderId(Remark("lblOrderId"))
{
    helpContext = 4002;
    SetCanPrint(true);
    tpWantedTime->setObjectName("tpWantedTime");
    tpWantedTime->SetAllowBlank(true);
    NeedDay(ddcWantedDate, tpWantedTime);
    sbAttention->setIcon(Icon("attention"));
    SetWarning(sbAttention, true);
    SetForm(ForPicking(page(row(line(tr("Laboratory:"), cmbLab), line(tr("Priority:"), cmbPriority), stretch()),
                            row(line(tr("Referred by:"), cmbReferredBy), line(tr("Reply to:"), cmbReplyTo), sbAttention, stretch()),
                            TwoLines(bind_("memComment", tr("Comment:"), &LabOrder::comment)), MakeWorkPanel())));
    for (const ui::Tool &tool : QList<ui::Tool>{nullptr, outputs_->cbSend, outputs_->cbPrint, nullptr, lblOrderId, lblSentstatus, lblSentDate}) {
        ui::AddTool(ToolBar(), tool);
        if (auto *const label = qobject_cast<QLabel *>(tool.widget))
            label->setIndent(8);
    }
    outputs_->cbSend->setEnabled(false);
    ConnectPages();
}

QWidget *TfrmLabOrderEdit::MakeWorkPanel()
{
    const auto memo = [this](const char *name, const QString &caption, auto member) {
        QWidget *const field = bind_(name, {}, member).widget;
        field->setMinimumHeight(2 * 24);
        return above(caption, field);
    };
    AdvGrMedi->setMinimumHeight(24 + 3 * 20);
    pgcOrder->setObjectName("pgcOrder");
    pgcOrder->addTab(ordered_, tr("S&elected analyses"));
    pgcOrder->addTab(addInfo_, tr("Additional info"));
    auto *const wanted = new QWidget;
    wanted->setLayout(row(ddcWantedDate, tpWantedTime));
    wanted->layout()->setContentsMargins(0, 0, 0, 0);
    wanted->setFocusProxy(ddcWantedDate);
    pgcOrder->addTab(TabPage(column(above(tr("Requested sample time:"), wanted),
                                    memo("memAnamnes", tr("Anamnesis:"), &LabOrder::anamnesis), above(tr("Medication:"), AdvGrMedi),
                                    memo("memObsComment", tr("Referral comment:"), &LabOrder::referralComment))), tr("Anamnesis, medication e.d."));
    pgcOrder->addTab(copyTo_, tr("Copy to"));
    pgcOrder->setTabVisible(pgcOrder->indexOf(addInfo_), false);
    btnAddAna->setToolTip(tr("Add"));
    btnRemoveAna->setToolTip(tr("Remove"));
    for (QPushButton *const arrow : {btnAddAna, btnRemoveAna})
        arrow->setFixedWidth(36);
    auto *const panel = new QWidget;
    auto *const halves = new QHBoxLayout(panel);
    QLayout *const arrows = column(stretch(), btnAddAna, btnRemoveAna, stretch());
    for (QLayout *const box : {arrows, static_cast<QLayout *>(halves)})
        box->setContentsMargins(0, 0, 0, 0);
    halves->addWidget(catalogPage_, 2);
    halves->addLayout(arrows);
    halves->addWidget(pgcOrder, 3);
    panel->setSizePolicy(QSizePolicy::Expanding, QSizePolicy::Expanding);
    return panel;
}

void TfrmLabOrderEdit::ConnectPages()
{
    const auto changed = [this] { DataChanged(); };
    bind_.OnChanged(this, changed);
    for (const QComboBox *const box : std::initializer_list<QComboBox *>{cmbPriority, cmbReferredBy, cmbReplyTo})
        on(box, &QComboBox::currentIndexChanged, this, changed);
    on(ddcWantedDate, &QLineEdit::textChanged, this, changed);
    on(tpWantedTime, &TZVTimePicker::Change, this, changed);
    on(AdvGrMedi, &TZVTreeList::Modified, this, changed);
    on(copyTo_, &LabCopyToPage::Modified, this, changed);
    on(ordered_, &LabOrderedPage::Modified, this, changed);
    on(addInfo_, &LabAddInfoPage::Modified, this, changed);

    on(btnAddAna, &QPushButton::clicked, catalogPage_, &LabCatalogPage::Add);
    on(btnRemoveAna, &QPushButton::clicked, ordered_, &LabOrderedPage::RemoveAnalysis);
    on(catalogPage_, &LabCatalogPage::ChoiceChanged, this, [this] { btnAddAna->setEnabled(catalogPage_->CanAdd()); });
    on(catalogPage_, &LabCatalogPage::OpenCommand, this, [this](const QString &command) { ExecuteCommand(command); });
    on(catalogPage_, &LabCatalogPage::Picked, this, [this](const TAnaCataRec &analysis) {
        ordered_->AddAnalysis(analysis);
        addInfo_->AddInfoTypesForAnalysis(analysis);
    });
    on(ordered_, &LabOrderedPage::Gone, addInfo_, &LabAddInfoPage::RemoveAnalysisFromAddInfo);
    on(addInfo_, &LabAddInfoPage::RowsChanged, this, [this] {
        const int tab = pgcOrder->indexOf(addInfo_);
        const bool asks = !addInfo_->Rows().empty();
        if (!asks && pgcOrder->currentIndex() == tab)
            pgcOrder->setCurrentWidget(ordered_);
        pgcOrder->setTabIcon(tab, asks ? Icon("info") : QIcon());
        if (pgcOrder->isTabVisible(tab) != asks)
            pgcOrder->setTabVisible(tab, asks);
    });
    on(pgcOrder, &QTabWidget::currentChanged, this, [this] {
        if (pgcOrder->currentWidget() == ordered_ && IsIdle())
            ordered_->setFocus();
    });
    on(sbAttention, &QPushButton::clicked, this, [this] { ExecuteCommand(OpenFrameText(miAttention, mcOverView)); });
}

void TfrmLabOrderEdit::InitFrame()
{
    LabEdit::InitFrame();
    if (catalogPage_->isEnabled())
        catalogPage_->setFocus();
    if (order_.id)
        outputs_->ShowStored(tr("This order has been sent."), mtInformation, true);
}

void TfrmLabOrderEdit::FillChoices()
{
    cmbReferredBy->LoadUsers(*GetParty());
    cmbReplyTo->LoadUsers(*GetParty());
    outputs_->cbPrint->setEnabled(TZVReportManager::HasPrintouts("Lab_OrderCard1"));
    outputs_->Propose(outputs_->cbPrint, outputs_->cbPrint->isEnabled() && IsNew() && TZVLabSettings::Load().savePrint);
    ShowAttentions();
}

void TfrmLabOrderEdit::ShowAttentions()
{
    Recordset attentions = Module().OfPatient(&ILab::GetPatientAttentions, "BP");
    QStringList hints;
    if (attentions.Locate("Category", QVariant("B")))
        hints << tr("Contagious blood");
    if (attentions.Locate("Category", QVariant("P")))
        hints << tr("Pregnancy");
    sbAttention->setToolTip(hints.join('\n'));
    sbAttention->setText(hints.join(", "));
    sbAttention->setVisible(!hints.isEmpty());
}

void TfrmLabOrderEdit::Open()
{
    order_ = LabOrder::Read(rows);
    bind_.Show(order_);
    copyTo_->Show(rows.children[lcCopyTo]);
    if (!LoadLabs(IsNew() ? nullptr : &order_, {tr("No Labs"), tr("No analysis-registers"), mtError}) || IsNew())
        return;
    lblOrderId->setText(tr("Order Id:") + ' ' + QString::number(order_.id.value));
    ShowSentStatus();
    cmbPriority->SetCode(order_.priority);
    cmbReferredBy->SelectUser(order_.referredBy);
    cmbReplyTo->SelectUser(order_.replyTo);
    const DateTime wanted = order_.requestedSampleTime;
    ddcWantedDate->SetDate(wanted.Day());
    tpWantedTime->SetTime(wanted == wanted.Day() ? QTime() : wanted.ToQTime());
    AdvGrMedi->Show(order_.medication);
    ordered_->Show(order_.analyses);
    addInfo_->Show(order_.info);
    addInfo_->TieToCatalog(order_.analyses);
}

void TfrmLabOrderEdit::ShowSentStatus()
{
    const Sent sent = outputs_->OutBox();
    const bool isSent = sent.state == Sent::thisVersion && sent.hasLeft;
    lblSentstatus->setText(StateText(sent, tr("This order has been sent.")));
    lblSentDate->setText(DateTimeToShortString(sent.time));
    SetWarning(lblSentstatus, isSent);
    SetWarning(lblSentDate, isSent);
}

void TfrmLabOrderEdit::ShowCatalog()
{
    catalogPage_->setEnabled(HasCatalog());
    catalogPage_->ShowCatalog();
    addInfo_->TieToCatalog(ordered_->Analyses());
    outputs_->cbSend->setEnabled(ChosenLab().sendEnabled);      // what the user has clicked stays: he may only have looked at another laboratory
    if (IsNew() && outputs_->IsProposed(outputs_->cbSend) && TZVLabSettings::Load().saveSend)
        outputs_->Propose(outputs_->cbSend, outputs_->cbSend->isEnabled());
}

bool TfrmLabOrderEdit::HasAnalyses() const
{
    return !ordered_->Analyses().empty();
}

void TfrmLabOrderEdit::DropAnalyses()
{
    ordered_->Show({});
    addInfo_->Show({});
    pgcOrder->setCurrentWidget(ordered_);
    UpdateButtons();
}

void TfrmLabOrderEdit::UpdateButtons()
{
    LabEdit::UpdateButtons();
    btnRemoveAna->setEnabled(HasAnalyses());
}

bool TfrmLabOrderEdit::Check()
{
    // The laboratory knows all that it reads.
    if (outputs_->cbSend->isChecked() && outputs_->IsProposed(outputs_->cbSend))
        if (const Sent sent = outputs_->OutBox(); sent.hasLeft && !sent.waitsFor) {
            const Recordset attentions = Module().OfPatient(&ILab::GetPatientAttentions, "BP");
            if (Module().OrderMessage(order_, attentions) == Module().OrderMessage(LabOrder::Read(Edited()), attentions))
                outputs_->Propose(outputs_->cbSend, false);
        }
    return CheckOrder(false);
}

bool TfrmLabOrderEdit::CheckOrder(bool onlyPrinted)
{
    if (!cmbReferredBy->GetUser() || !cmbReplyTo->GetUser())
        return Refuse(cmbReferredBy->GetUser() ? cmbReplyTo : cmbReferredBy, tr("Referred by / Reply to not stated."), mtInformation);
    if (!HasAnalyses())
        return MessageDlgDefault(tr("Analysis required"), mtInformation, mbOK), false;
    if (!AdvGrMedi->CheckDates() || !addInfo_->CheckDates())
        return false;
    const QString hasBeenSent = tr("This order has been sent.");
    const auto isTold = [&](const Sent &sent) { return lblSentstatus->text() == StateText(sent, hasBeenSent); };
    if (!onlyPrinted && !outputs_->MayLeaveAgain(hasBeenSent + ' ' + tr("The laboratory could do its analyses twice."), isTold))
        return false;
    if (!onlyPrinted && std::ranges::any_of(addInfo_->Rows(), [](const TZVAddInfoType &info) { return info.value.isEmpty(); })
        && MessageDlgHelp(tr("There is empty additional info. Save anyway ?"), mtConfirmation, mbYes | mbNo, {}, mbNo) != mrYes) {
        pgcOrder->setCurrentWidget(addInfo_);
        addInfo_->setFocus();
        return false;
    }
    QStringList withoutCode;
    for (const OrderedAnalysis &one : ordered_->Analyses())
        if (one.externalCode.isEmpty())
            withoutCode << one.analysis;
    if (!outputs_->Sends() || withoutCode.isEmpty())
        return true;
    MessageDlgDefault(tr("Analysis code is missing for ") + '\n' + withoutCode.join(", ") + '\n'
                      + tr("which is required for sending order."), mtInformation, mbOK);
    return false;
}

void TfrmLabOrderEdit::Write(RecordRows &copy)
{
    LabOrder order = order_;
    bind_.Read(order);
    order.priority = cmbPriority->GetCode();
    order.referredBy = cmbReferredBy->GetUser();
    order.replyTo = cmbReplyTo->GetUser();
    order.requestedSampleTime = ddcWantedDate->IsDateEmpty() ? EmptyDate : DateTime(ddcWantedDate->GetDate().ToQDate(), tpWantedTime->GetTime());
    ToRow(order, copy);
    copy.children[lcOrdered] = Rewritten(copy.children[lcOrdered], ordered_->Analyses());
    copy.children[lcInfo] = Rewritten(copy.children[lcInfo], addInfo_->Rows());
    copy.children[lcMedication] = Rewritten(copy.children[lcMedication], AdvGrMedi->Read());
    copy.children[lcCopyTo] = Rewritten(copy.children[lcCopyTo], copyTo_->Read());
}

void TfrmLabOrderEdit::Stored(DataRowID)
{
    if (frmNotatInfo1->GetVersion() == 1)               // a later save makes another one
        outputs_->TellIfUnsent();
}

void TfrmLabOrderEdit::Print()
{
    TypedField::Require(this);
    CommitOpenCells(this);
    if (!IsEdited() || !CheckOrder(true))
        return;
    TZVFrame::Save();                                   // asks for the day of a new record
    WriteHeads();                                       // nobody has signed what it says now
    Module().PrintLabOrder(Edited());
}

#include "moc_order_edit.cpp"
