#include "modules/economy/cashregister/patientarea.h"
#include "controls/imagelists.h"
#include "controls/layout.h"
#include "controls/linktext.h"
#include "core/base/convert.h"
#include "core/base/dates.h"
#include "core/facade/economy/ecclient.h"
#include "core/session/registrations.h"
#include "frames/addresses/addressformlist.h"
#include "frames/patientcards.h"
#include "framework/storefrom.h"
#include "modules/economy/cashregister/economy_overview.h"
#include "modules/economy/cashregister/unitchooser.h"
#include "modules/economy/dialogs/selectdialogs.h"
#include "modules/economy/fees/feedialogs.h"
#include "shell/definedmacros.h"

using namespace ui;

namespace {
enum EconomyImage { imCompany, imPatient, imAlert = 3 };
enum StatusColumn { scName, scInfo };

QString Lines(QStringList lines)
{
    lines.removeIf([](const QString &line) { return line.trimmed().isEmpty(); });
    return lines.join('\n');
}

// No line for an empty text.
void ShowText(QLabel *label, const QString &text)
{
    label->setText(text);
    label->setVisible(!text.isEmpty());
}

QScrollArea *NarrowPage(QVBoxLayout *contents)
{
    auto *const inner = new QWidget;
    contents->setContentsMargins(8, 8, 8, 8);
    inner->setLayout(contents);
    auto *const page = new QScrollArea;
    page->setFrameShape(QFrame::NoFrame);
    page->setFocusPolicy(Qt::NoFocus);
    page->setWidgetResizable(true);
    page->setWidget(inner);
    inner->setBackgroundRole(QPalette::Base);
    return page;
}
}

EcPatientArea::EcPatientArea(TfrmeconomyOverView *frame, TThisEcSession &session, const IXMLEcModuleCommonSettings &settings,
                             const EcCatalogue &catalogue, EcUnitChooser *units, EcArticlePanel *articles)
    : ButtonGroupRegistration(button("ButtonGroupRegistration", tr("Group"))), ZVTreeListPendingArticle(new TZVTreeList), frame_(frame), session_(session),
      settings_(settings), catalogue_(catalogue), units_(units), articles_(articles)
{
    setObjectName("PageControlPatientStuff");
    setElideMode(Qt::ElideRight);
    tabBar()->setFont(TextFont(TextStyle::Small));      // four tabs in a narrow panel
    addTab(patientPage_ = PatientPage(), tr("Patient"));
    addTab(previousPage_ = PreviousPage(), tr("Previ&ous registrations"));
    addTab(pendingPage_ = PendingPage(), tr("P&ending article"));
    addTab(presetPage_ = PresetPage(), tr("Patient info"));
    ShowCard();
    ShowCompany();
    ShowPresets();
    on(this, &QTabWidget::currentChanged, this, &EcPatientArea::RefreshPage);
}

QPushButton *EcPatientArea::Button(const char *name, const QString &caption, const std::function<void()> &handler)
{
    QPushButton *const made = button(name, caption);
    on(made, &QPushButton::clicked, this, [handler] { handler(); });
    return made;
}

void EcPatientArea::EnableButtons(std::initializer_list<const char *> names, bool on)
{
    for (const char *name : names)
        findChild<QPushButton *>(name)->setEnabled(on);
}

QWidget *EcPatientArea::PatientPage()
{
    LabelPatientName = MakeField<QLabel>("LabelPatientName");
    LabelPersonalId = MakeField<QLabel>("LabelPersonalId");
    LabelAddress = MakeField<QLabel>("LabelAddress");
    LabelCareOf = MakeField<QLabel>("LabelCareOf");
    LabelPhone = MakeField<QLabel>("LabelPhone");
    LabelCompanyName = MakeField<QLabel>("LabelCompanyName");
    on(LabelPatientName, &QLabel::linkActivated, this, [this] { ViewPatientInfo(session_.payment.patientID); });
    on(LabelCompanyName, &QLabel::linkActivated, this, [this] { frame_->OpenCompanyInvoice(0, {}); });
    const auto picture = [this](const char *name, int image) {
        auto *const label = new QLabel;
        label->setObjectName(name);
        label->setPixmap(ZVImageModule().Economy_16.Get(image).pixmap(24));
        label->setAlignment(Qt::AlignTop);
        label->installEventFilter(this);
        return label;
    };
    QPushButton *const patient = Button("ButtonOpenPatient", tr("&Patient"), [this] {
        SelectPatient();
        StartDialogue(false);
    });
    QVBoxLayout *const card = areas(LabelPatientName, LabelPersonalId, LabelCareOf, LabelAddress, LabelPhone);

    cxGridPatientRebate = new TZVTreeList;
    cxGridPatientRebate->setObjectName("cxGridPatientRebate");
    cxGridPatientRebate->AddColumn({}, 90).SetAutoWidth(true).SetImages(&ZVImageModule().Economy_16);
    cxGridPatientRebate->AddColumn({}, 90);
    cxGridPatientRebate->SubTreeList->setHeaderHidden(true);
    on(cxGridPatientRebate->SubTreeList, &TZVCustomcxTreeList::RowDblClick, this, [this] { ApplyStatusFilter(true); });
    GroupBoxRebateInfo = group(tr("Patient status"), cxGridPatientRebate, row(Button("ButtonEditRebate", tr("Edit"), [this] { EditRebates(); })));
    GroupBoxRebateInfo->setObjectName("GroupBoxRebateInfo");
    GroupBoxRebateInfo->hide();

    return NarrowPage(column(
        group(tr("Patient information"), row(picture("ImagePatient", imPatient), card),
              row(patient, Button("ButtonClosePatient", tr("Clear"), [this] { ClearPatient(false); }), ButtonGroupRegistration),
              row(picture("ImageCompany", imCompany), LabelCompanyName),
              row(Button("ButtonOpenCompany", tr("Company"), [this] { ChooseCompany(); }),
                  Button("ButtonCloseCompany", tr("Clear"), [this] { ClearCompany(); }))),
        GroupBoxRebateInfo, stretch()));
}

bool EcPatientArea::eventFilter(QObject *object, QEvent *event)
{
    if (event->type() == QEvent::MouseButtonDblClick && object->objectName().startsWith("Image"))
        if (auto *const opens = findChild<QPushButton *>(object->objectName().replace("Image", "ButtonOpen")); opens->isVisible())
            opens->click();
    return QTabWidget::eventFilter(object, event);
}

// Name and address may have been changed in the casebook meanwhile.
void EcPatientArea::showEvent(QShowEvent *event)
{
    QTabWidget::showEvent(event);
    if (session_.payment.patientID)
        guarded(this, [this] {
            session_.ReadPatient(session_.payment.patientID);
            ShowCard();
        });
}

QWidget *EcPatientArea::PresetPage()
{
    LabelPresetCompany = MakeField<QLabel>("LabelPresetCompany");
    LabelPresetRelative = MakeField<QLabel>("LabelPresetRelative");
    on(LabelPresetCompany, &QLabel::linkActivated, this, [this] { frame_->OpenCompanyInvoice(0, {}); });
    QPushButton *const relative = Button("ButtonSelectPresetRelative", tr("Select relative"), [this] {
        if (SelectRelative())
            SavePresetPayingParty({}, session_.payment.relative.id);
        ShowPresets();
    });
    return NarrowPage(column(
        group(tr("Other paying party"), above(tr("Company"), LabelPresetCompany),
              row(Button("ButtonSelectPresetCompany", tr("Select company"), [this] { SelectPresetCompany(); }),
                  Button("ButtonClearPresetCompany", tr("Clear"), [this] { ClearPreset(true); })),
              above(tr("Relative"), LabelPresetRelative), row(relative, Button("ButtonClearPresetRelative", tr("Clear"), [this] { ClearPreset(false); }))),
        stretch()));
}

void EcPatientArea::ApplyLayout()
{
    const bool claim = session_.claimEditMode;
    setTabVisible(indexOf(previousPage_), !claim);
    setTabVisible(indexOf(pendingPage_), !claim && !settings_.DisableSaveOnlyArticle());
    setTabVisible(indexOf(presetPage_), !claim);
    for (const char *name : {"ButtonOpenPatient", "ButtonClosePatient", "ButtonGroupRegistration"})
        findChild<QPushButton *>(name)->setVisible(!claim);
    cxGridPrevRegistrations->GetColumn(reimbursementColumn)->SetVisible(IsSwePrivate(settings_));
    ShowPatientStatus();
}

// The patient

bool EcPatientArea::SelectPatient()
{
    const PatientID patient = ChoosePatient();
    if (!patient)
        return false;
    const TArticleArray *const payment = frame_->CurrentPayment();
    // Pending articles leave with their patient anyway.
    if (payment && payment->lastPatient && payment->lastPatient != patient && !std::ranges::all_of(payment->articles, &TTrArticle::stored)) {
        const QString question = tr("The new payment was begun for another patient. Shall the chosen patient take over its articles? \"No\" removes them.");
        const TModalResult keep = MessageDlgCaption(tr("New payment"), question, mtConfirmation, mbYes | mbNo | mbCancel, {}, mbCancel);
        if (keep == mrNo)
            DiscardPayment();
        else if (keep != mrYes)
            return false;
    }
    ShowPatient(patient);
    return true;
}

void EcPatientArea::DiscardPayment()
{
    frame_->DiscardNewPayment();
    articles_->ResetItemSelection();
    articles_->AskForItems(0);
}

void EcPatientArea::ShowPatient(PatientID patient)
{
    articles_->ClearNameSearchIfMarked();
    if (patient != session_.payment.patientID)
        ZVTreeListPendingArticle->Clear();
    if (!ShowPatientIdentity(patient))
        return;
    ShowPatientStatus();
    if (settings_.CheckForPendingArticle() && isTabVisible(indexOf(pendingPage_)) && !session_.claimEditMode) {
        ADOPendingArticle = Ask(&IEcClient::GetPendingArticles, session_.ecModuleID, session_.payment.patientID);
        const QSignalBlocker quiet(this);       // the page would read them again
        setCurrentWidget(ADOPendingArticle.IsEmpty() ? patientPage_ : pendingPage_);
        ShowPendingArticles();
        if (!ADOPendingArticle.IsEmpty())
            return;
    } else {
        RefreshPage();
    }
    frame_->FocusStartControl();
}

bool EcPatientArea::ShowPatientIdentity(PatientID patient)
{
    // The patient before has left the session, whatever happens now: he must not stay on the card.
    try {
        session_.LoadPatient(patient, settings_.PatientCodesRequired());
    } catch (...) {
        ClearPatient(patientDialogPending);
        throw;
    }
    if (!session_.payment.patientID) {
        ClearPatient(patientDialogPending);
        ViewPatientInfo(patient);
        return false;
    }
    ShowCard();
    patientDialogPending = false;
    if (session_.claimEditMode)
        return true;
    frame_->FollowPatient();
    ShowPresets();
    ShowCompany();
    frame_->UpdateToolButtons();
    units_->FollowAgreements();
    units_->ApplyAgreementOfAddress(session_.Company().addressID);
    return true;
}

void EcPatientArea::ShowCard()
{
    if (!session_.payment.patientID)
        return ClearPatientCard();
    const TPayingParty patient = FillPayingParty(session_.payment.patientID, {}, 0);       // the address of his invoice
    SetLinkText(LabelPatientName, session_.payment.patientName);
    LabelPatientName->setFont(TextFont(TextStyle::Title));
    ShowText(LabelPersonalId, session_.payment.personalId);
    ShowText(LabelCareOf, patient.careOf.trimmed().isEmpty() ? QString() : tr("C/O:") + ' ' + patient.careOf);
    ShowText(LabelAddress, Lines({patient.address1, QString(patient.zipCode + ' ' + patient.city).trimmed()}));
    ShowText(LabelPhone, session_.payment.phoneNumber);
    for (QLabel *const whose : findChildren<QLabel *>("LabelWhose"))
        whose->setText(session_.payment.patientName + "  " + session_.payment.personalId);
}

void EcPatientArea::ClearPatientCard()
{
    SetLinkText(LabelPatientName, {});
    LabelPatientName->setFont(TextFont(TextStyle::Normal));
    LabelPatientName->setText(tr("Patient not selected"));
    for (QLabel *const label : {LabelPersonalId, LabelCareOf, LabelAddress, LabelPhone})
        ShowText(label, {});
    for (QLabel *const whose : findChildren<QLabel *>("LabelWhose"))
        whose->setText(LabelPatientName->text());
}

void EcPatientArea::ClearPatient(bool pending)
{
    session_.payment = {};
    ClearPatientCard();
    if (!session_.claimEditMode) {
        ShowPresets();
        ShowCompany();
        frame_->FollowPatient();
        setCurrentWidget(patientPage_);         // the lists are read when their pages are shown again
        frame_->UpdateToolButtons();
    }
    ShowPatientStatus();
    patientDialogPending = pending;
    articles_->ClearNameSearchIfMarked();
    if (!session_.claimEditMode)
        guarded(this, [this] {
            units_->FollowAgreements();
            units_->ApplyAgreementOfAddress(session_.Company().addressID);
        });
}

void EcPatientArea::ChangePatient(PatientID patient, UserID careProvider)
{
    const auto select = [&] {
        if (careProvider)
            units_->SelectCareProvider(units_->liableUserID = careProvider);
    };
    if (patient == session_.payment.patientID || (!patient && !session_.payment.patientID))
        return select();
    if (frame_->CurrentPayment()) {
        if (MessageDlgCaption(tr("New payment"), tr("Do you want to cancel current?"), mtConfirmation, mbYes | mbNo, {}, mbNo) != mrYes)
            return;
        DiscardPayment();
    }
    select();
    if (patient)
        ShowPatient(patient);
    else
        ClearPatient(false);
    StartDialogue(false);
}

void EcPatientArea::PatientTextPayload(const QString &text)
{
    // Behind a dialog a payment may be half registered: it stays with its patient.
    if (!text.contains("PATIENTID|", Qt::CaseInsensitive) || QApplication::activeModalWidget() || session_.claimEditMode)
        return;
    if (const QString number = text.section('|', 1).left(100); !number.isEmpty())
        if (const PatientID patient(VarToInt(number)); patient)
            ChangePatient(patient);
}

void EcPatientArea::ViewPatientInfo(PatientID patient)
{
    TZVViewPatientInfoMacroCommand command;
    command.patientID = patient;
    if (patient)
        frame_->ExecuteCommand(command.GetCommandText());
}

void EcPatientArea::StartDialogue(bool force)
{
    if (session_.claimEditMode || !opened)
        return;
    if (patientDialogPending && (force || settings_.OpenPatientDialogueOnReset()))
        SelectPatient();
    if ((force || (settings_.OpenWhoAndWhereDialogueOnReset() && !patientDialogPending && !whoAndWhereDone)) && units_->AskWhoAndWhere())
        whoAndWhereDone = true;
    // What is pending comes first. The window is not active yet when the choice of a patient has just closed.
    else if (window()->focusWidget() != ZVTreeListPendingArticle->SubTreeList || currentWidget() != pendingPage_)
        frame_->FocusStartControl();
}

// Who pays

bool EcPatientArea::ChooseCompanyAddress(bool preset)
{
    TZVAddressFormList addresses(this);
    if (addresses.ShowModal() != mrOk || !addresses.ChosenAddressID)
        return false;
    if (preset)
        SavePresetPayingParty(addresses.ChosenAddressID, 0);
    session_.SetPayingParty(addresses.ChosenAddressID, preset);
    return true;
}

void EcPatientArea::ChooseCompany(AddressID known)
{
    known ? session_.SetPayingParty(known, true) : void(ChooseCompanyAddress(false));       // one that nobody chose leaves with the patient
    ShowCompany();
    frame_->UpdateToolButtons();
    units_->ApplyAgreementOfAddress(session_.Company().addressID);
}

void EcPatientArea::ClearCompany()
{
    session_.ClearPayingParty();
    ShowCompany();
    frame_->UpdateToolButtons();
    units_->ApplyAgreementOfAddress({});
}

void EcPatientArea::ShowCompany()
{
    SetLinkText(LabelCompanyName, session_.Company().name);
}

void EcPatientArea::SelectPresetCompany()
{
    if (!ChooseCompanyAddress(true))
        return;
    ShowPresets();
    ShowCompany();
    frame_->UpdateToolButtons();
    units_->ApplyAgreementOfAddress(session_.Company().addressID);
}

bool EcPatientArea::SelectRelative()
{
    Recordset relatives = Ask(&IEcClient::GetPatientRelatives, session_.payment.patientID);
    if (relatives.IsEmpty()) {
        MessageDlgCaption(tr("Select relative"), tr("No relative found for current patient."), mtInformation, mbOK, {}, mbOK);
        return false;
    }
    if (relatives.RecordCount() > 1) {
        TFormSelectRelative dialog(relatives);
        if (dialog.ShowModal() != mrOk)
            return false;
        relatives = dialog.Current();
    }
    session_.SetRelative(relatives.Int("RelativeID"));
    return session_.payment.relative.id > 0;
}

// Compared with what is stored: the session may have the same payer for this one payment only.
void EcPatientArea::SavePresetPayingParty(AddressID address, int relative)
{
    Recordset preset = Ask(&IEcClient::GetPatientPayingParty, session_.payment.patientID);
    if (address ? preset.Get<AddressID>("AddressID") == address : preset.Int("RelativeID") == relative)
        return;
    if (preset.IsEmpty()) {
        preset = Ask(&IEcClient::NewPatientPayingParty);
        preset.Append();
        preset.Set("PatientID", session_.payment.patientID);
    }
    preset.Set(address ? "AddressID" : "RelativeID", address ? address.value : relative);
    preset.Post();
    Ask(&IEcClient::SavePatientPayingParty, preset);
}

void EcPatientArea::ClearPreset(bool company)
{
    Recordset preset = Ask(&IEcClient::GetPatientPayingParty, session_.payment.patientID);
    if (preset.IsEmpty())
        return;
    preset.Clear(company ? "AddressID" : "RelativeID");
    preset.Post();
    Ask(&IEcClient::SavePatientPayingParty, preset);
    if (!company)
        session_.payment.relative = {};
    else if (session_.payment.company.addressID)
        ClearCompany();
    ShowPresets();
}

void EcPatientArea::ShowPresets()
{
    const EcCompany &company = session_.payment.company;
    SetLinkText(LabelPresetCompany, company.name);
    if (company.addressID)
        LabelPresetCompany->setText(LabelPresetCompany->text() + "<br>" + Lines(company.address).toHtmlEscaped().replace('\n', "<br>"));
    const EcRelative &relative = session_.payment.relative;
    LabelPresetRelative->setText(Lines(QStringList{relative.name} + relative.address));
    EnableButtons({"ButtonSelectPresetCompany", "ButtonClearPresetCompany", "ButtonSelectPresetRelative", "ButtonClearPresetRelative"},
                  bool(session_.payment.patientID));
}

// What bears on the patient's fees

void EcPatientArea::ShowPatientStatus()
{
    ListPatientStatus();
    ApplyStatusFilter(false);
}

void EcPatientArea::ListPatientStatus()
{
    cxGridPatientRebate->Clear();
    const auto add = [this](const QString &name, const QString &info, bool alert, bool steersArticles = false) {
        TZVTreeListRow *const row = cxGridPatientRebate->AddRow(0, false, name);
        row->GetCell(scName)->SetImageIndex(alert ? imAlert : -1);
        row->GetCell(scInfo)->SetText(info);
        row->SetTag(steersArticles);
    };
    QSet<int> listed;
    if (session_.payment.patientID) {
        if (const QString age = AgeStatusText(); !age.isEmpty())
            add(age, {}, true);
        Recordset items = catalogue_.moduleItems, rebates = session_.payment.patientRebates, codes = session_.payment.patientEcCodes;
        const DateTime visit = session_.GetVisitDate().Day();           // a visit of December can be entered in January
        for (rebates.First(); !rebates.Eof(); rebates.Next()) {
            const int item = rebates.Int("EcItemID");
            const DateTime to = rebates.Date("ValidTo");
            if (listed.contains(item) || rebates.Date("ValidFrom").Day() > visit || (!to.IsEmpty() && to < visit) || !items.IsOpen()
                || !items.Locate("EcItemID", item))
                continue;
            listed << item;
            const QString marks = items.Text("PrimFuncPara");
            add(items.Text("EcItemName"), to.IsEmpty() ? QString() : tr("To") + ": " + DateToDisplayString(false, to),
                marks.contains("AlertLevel|1", Qt::CaseInsensitive), marks.contains("Filter|Y", Qt::CaseInsensitive));
        }
        for (codes.First(); !codes.Eof(); codes.Next())
            if (!codes.Text("Code").isEmpty())
                add(codes.Text("TermName"), codes.Text("Code"), codes.Bool("Alert"));
    }
    const int rows = cxGridPatientRebate->GetRowCount();
    cxGridPatientRebate->setFixedHeight(rows * std::max(20, cxGridPatientRebate->SubTreeList->sizeHintForRow(0)) + 6);
    GroupBoxRebateInfo->setVisible(rows);
    EnableButtons({"ButtonEditRebate"}, !listed.isEmpty());
}

QString EcPatientArea::AgeStatusText() const
{
    const EcAgeStatus status = session_.AgeStatus(settings_.ChildStatusUnderAge(), settings_.ElderlyStatusOverAge(), settings_.AgeLimitByYearOfBirth());
    return (status == ageChild ? settings_.ChildStatusFilterString() : status == ageElderly ? settings_.ElderlyStatusFilterString() : QString()).trimmed();
}

void EcPatientArea::ApplyStatusFilter(bool byDoubleClick)
{
    if (!session_.payment.patientID)
        return;
    QString search = !byDoubleClick && settings_.FilterOnAgeStatus() ? AgeStatusText() : QString();
    if (search.isEmpty() && articles_->currentIndex() == 0) {
        const TZVTreeListRow *row = byDoubleClick ? cxGridPatientRebate->GetFocusedRow() : nullptr;
        for (int i = 0; !row && i < cxGridPatientRebate->GetRowCount(); ++i)
            row = cxGridPatientRebate->GetRow(i)->GetTag() ? cxGridPatientRebate->GetRow(i) : nullptr;
        search = row ? row->GetText(scName).trimmed() : QString();
    }
    if (!search.isEmpty() || (byDoubleClick && !articles_->NameSearch().isEmpty()))
        articles_->SetNameSearch(search);
}

void EcPatientArea::EditRebates()
{
    const PatientID patient = session_.payment.patientID;
    const Recordset rebates = Ask(&IEcClient::GetPatientFeeCategories, patient, session_.ecModuleID);
    if (rebates.IsEmpty())
        return;
    const auto save = [&] {
        for (Recordset row = rebates; !row.Eof(); row.Next())
            CheckSamePerson(patient, row.Get<PatientID>("PatientID"));
        Ask(&IEcClient::SaveRebateStatus, rebates);
    };
    if (TFormEditPatientRebate dialog(rebates); StoreFrom(dialog, save))
        ShowPatient(patient);
}

#include "moc_patientarea.cpp"
