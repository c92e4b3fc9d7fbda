#include "modules/economy/cashregister/economy_overview.h"
#include "controls/layout.h"
#include "controls/pane.h"
#include "controls/richtext/richpreview.h"
#include "core/base/convert.h"
#include "core/base/dates.h"
#include "core/facade/economy/ecclient.h"
#include "core/session/ask.h"
#include "framework/macrocommand.h"
#include "modules/economy/accounting/accounting.h"
#include "modules/economy/accounting/sessionlist.h"
#include "modules/economy/cashregister/patientarea.h"
#include "modules/economy/cashregister/unitchooser.h"
#include "modules/economy/module/economy_data.h"
#include "modules/economy/reports/genericreport.h"

namespace {
constexpr int leastSummaryHeight = 200;

QSplitter *Splitter(Qt::Orientation way, const QList<QWidget *> &parts)
{
    auto *const splitter = new QSplitter(way);
    splitter->setChildrenCollapsible(false);
    for (QWidget *const part : parts)
        splitter->addWidget(part);
    return splitter;
}

int Number(const TZVParamList &params, const char *name)
{
    return params.GetValue(name).trimmed().toInt();
}

// Commands name a user by either of his numbers.
UserID UserOf(int number)
{
    return AnyUserID(UserDataID(number)).IsUserData() ? FrameData()->GetUser(UserDataID(number)).userID : UserID(number);
}
}

TfrmeconomyOverView::TfrmeconomyOverView(QWidget *parent)
    : TZVSlideFrame(parent), units_(new EcUnitChooser(session_, settings_)), articles_(new EcArticlePanel(catalogue_, session_, settings_, options_, units_)),
      patient_(new EcPatientArea(this, session_, settings_, catalogue_, units_, articles_)), cxGridNewReceipt(new TZVTreeList),
      lines_(cxGridNewReceipt,
             {Column<TTrArticle>("ArticleName", tr("Article"), 70, &TTrArticle::articleName,
                                 [](const TTrArticle &line) { return (line.ecArticleCode.trimmed() + ' ' + line.articleName).trimmed(); }).AutoWidth(),
              {"Fee", tr("Fee"), 64, &TTrArticle::fee},
              {"Compensation", tr("Reimb."), 64, &TTrArticle::compensation},
              {"ArticleDate", tr("Visit date"), 64, &TTrArticle::articleDate},
              Column<TTrArticle>("PayingPart", {}, 46, &TTrArticle::payingPart,
                                 [](const TTrArticle &line) { return line.payingPart == ppOther ? tr("Other") : tr("Patient"); }).ByText()},
             &TTrArticle::articleIndex)
{
    setWindowTitle(tr("Cash register"));
    helpContext = 113001;
    PageControl1 = new QTabWidget;
    PageControl1->setObjectName("PageControl1");
    PageControl1->setDocumentMode(true);
    PageControl1->setProperty("onlyShownPage", true);       // a patient who pays does not wait for the accounting
    PageControl1->addTab(MainPage(), tr("New payment"));
    PageControl1->addTab(ui::pane(ui::areas()), tr("Accounting"));
    PageControl1->addTab(ui::pane(ui::areas()), tr("Payment list"));
    PageControl1->setTabVisible(PageControl1->addTab(ui::pane(ui::areas()), tr("Reports")), false);
    PageControl1->hide();
    SetWorkSpace(ui::toolBar({}), PageControl1);
    MakeTools();

    CheckBoxEnablePositionChange = ui::MakeField<QCheckBox>("CheckBoxEnablePositionChange", tr("Enable position changes"));
    CheckBoxEnablePositionChange->setToolTip(tr("Enables you to change the length of the lists"));
    QPushButton *const defaults = ui::button("ButtonDefaultLayout", tr("Restore default sizes"));
    PanelSlideSettingMain = ui::group(tr("Interface option"), CheckBoxEnablePositionChange, defaults);
    PanelSlideListSetting = ui::pane(ui::areas());
    PanelSlideListSetting->hide();
    ShowSlidePanel(ui::column(PanelSlideSettingMain, PanelSlideListSetting, ui::stretch()));
    ZVSlidePanel->SetOpenWidth(260);
    const auto allowMoving = [this](bool allowed) {
        for (const QSplitter *splitter : {columns_, middle_, right_})
            for (int i = 1; i < splitter->count(); ++i)
                splitter->handle(i)->setEnabled(allowed);
    };
    allowMoving(false);
    for (const QSplitter *splitter : {columns_, middle_, right_})
        on(splitter, &QSplitter::splitterMoved, this, [this, splitter] { KeepDraggedSize(splitter); });
    columns_->installEventFilter(this);
    on(CheckBoxEnablePositionChange, &QCheckBox::toggled, this, allowMoving);
    on(defaults, &QPushButton::clicked, this, [this] {
        options_.leftPanelWidth = options_.middlePanelWidth = -1;
        SaveSizes();
        articles_->RestoreDefaultSizes();
        ApplyLayout();
    });

    PopupMenu1 = new QMenu(this);
    ActionAddArtToNewReceipt = PopupMenu1->addAction(tr("Add to new receipt"));
    ActionAddArtToNewReceipt->setObjectName("ActionAddArtToNewReceipt");
    PopupMenu1->addMenu(articles_->MenuArticleLists);
    on(ActionAddArtToNewReceipt, &QAction::triggered, this, [this] { collect_(); });

    articles_->choice.newPayment = [this] { return CurrentPayment(); };
    articles_->OnAddArticle = [this](const EcArticle &article, bool keepChoice) { return AddArticle(article, keepChoice); };
    articles_->OnAddStructure = [this](const EcStructureArticle &combined) { return AddStructureArticle(combined); };
    articles_->OnRegister = [this](bool fromItemChoice) { RegisterNewPayment(fromItemChoice); };
    articles_->OnBegin = [this] { ReadCatalogue(); };
    articles_->OnCheckResponsible = [this] { return CheckResponsible(); };
    articles_->OnEscape = [this] { Escape(); };
    on(units_, &EcUnitChooser::Done, articles_, &EcArticlePanel::FocusArticleList);
    on(units_, &EcUnitChooser::Applied, this, [this] {
        articles_->ApplyEcUnit();
        UpdateToolButtons();
    });
    on(patient_->ButtonGroupRegistration, &QPushButton::clicked, this, &TfrmeconomyOverView::ButtonGroupRegistrationClick);
    on(PageControl1, &QTabWidget::currentChanged, this, &TfrmeconomyOverView::PageControl1Change);
}

// The panels refer to the session, the settings and the catalogue, which would be gone before them.
TfrmeconomyOverView::~TfrmeconomyOverView()
{
    PageControl1->disconnect(this);
    articles_->disconnect(articles_);
    delete articles_->PanelItemList;
    delete PageControl1;
}

void TfrmeconomyOverView::MakeTools()
{
    AddTool("btnAvbryt", tr("&Close"), "close", [this] { CloseFrame(); });
    AddTool("ToolButtonStartDialogue", tr("&Start"), "play", [this] { patient_->StartDialogue(true); });
    AddTool("ToolButtonSessionHistory", tr("Session history"), "clock", [this] { OpenEconomyFrame("SessionHistory", {{"SessionID", "0"}}); });
    AddTool("ToolButtonReports", tr("Reports"), "report", [this] { OpenCustomerReports(0); });
    AddTool("ToolButtonCompanyOverview", tr("Company list"), "company", [this] { OpenEconomyFrame("CompanyOverview"); });
    AddTool("ToolButtonViewCompany", tr("View Company invoice"), "view", [this] { OpenCompanyInvoice(0, {}); });
    AddTool("ToolButtonOpenClaimBasis", tr("Open Claim basis"), "document", [this] {
        TellOfEndedAgreements();
        ExecuteCommand(EconomyCommand("ClaimBasisView", {{"EcModuleID", QString::number(session_.ecModuleID)},
                                                         {"EcContractID", QString::number(units_->CurrentEcUnit().ecContractID)},
                                                         {"EcModuleName", session_.ecModuleName}}));
    });
    AddTool("ToolButtonOpenCaseBook", tr("Open casebook"), "casebook", [this] {
        TZVMacroCommand step;
        step.journal.SetPartyID(CaseBookID(-1));
        step.journal.SetCaseBookID(session_.payment.patientID);
        ExecuteCommand(step.GetText());
    })->setVisible(false);
    AddTool("ToolButtonHotKeyGuide", tr("Hot key guide"), "key", [] { TFormHotKeys().ShowModal(); });
    AddTool("ToolButtonAddByItem", tr("Select ite&m"), "choice", [this] { articles_->ShowItemSelection(); });
    AddTool("ToolButtonAgreement", tr("A&greement"), "sign", [this] { units_->SelectAgreement(); });
    AddTool("btnSettings", tr("Settings..."), "settings", [this] {
        TZVParamList params;
        params.Add("EcModuleID", QString::number(session_.ecModuleID));
        params.Add("EcModuleName", session_.ecModuleName.trimmed());
        params.Add("ReqAdminLevel", QString::number(settings_.AdminLevelForConfigureMode()));
        ShowSettings(params.GetText());
    });
}

QWidget *TfrmeconomyOverView::MainPage()
{
    QPushButton *const visitDate = ui::button("BitBtn1", tr("Visit date"));
    visitDate->setIcon(Icon("calendar"));
    on(visitDate, &QPushButton::clicked, this, [this] {
        TFormVisitdate dialog(session_.GetVisitDate());
        if (dialog.ShowModal() == mrOk)     // "today" must not turn into yesterday in a register that stays open overnight
            session_.visitDate = dialog.GetDate().Day() == Today() ? EmptyDate : dialog.GetDate().Day();
        ShowVisitDate();
        patient_->ListPatientStatus();
    });
    LabelVisitDate = ui::MakeField<QLabel>("LabelVisitDate");
    RichViewOriginalClaim = new TRichView;
    RichViewOriginalClaim->setObjectName("RichViewOriginalClaim");
    RichViewOriginalClaim->hide();
    PanelPaymentSummary = PaymentSummary();
    lowerMiddle_ = ui::pane(ui::areas(PanelPaymentSummary, RichViewOriginalClaim));
    upperRight_ = ui::pane(ui::areas());
    lowerRight_ = ui::pane(ui::areas());
    lowerMiddle_->setMinimumHeight(leastSummaryHeight);
    lowerRight_->setMinimumHeight(leastSummaryHeight);
    middle_ = Splitter(Qt::Vertical, {articles_, lowerMiddle_});
    right_ = Splitter(Qt::Vertical, {upperRight_, lowerRight_});
    middle_->setStretchFactor(0, 1);
    right_->setStretchFactor(0, 1);
    middle_->setFrameShape(QFrame::StyledPanel);
    right_->setFrameShape(QFrame::StyledPanel);

    ui::AddRow(units_->findChild<QFormLayout *>(), ui::CaptionedField(articles_->ComboBoxEcCategory, tr("Article &list:")));
    QVBoxLayout *const left = ui::areas(ui::pane(ui::areas(units_), 8), patient_);
    left->setStretch(1, 1);
    columns_ = Splitter(Qt::Horizontal, {ui::pane(left), middle_, right_});

    auto *const top = new QHBoxLayout;
    top->addWidget(visitDate);
    top->addWidget(LabelVisitDate);
    top->addSpacing(16);
    top->addWidget(units_->LabelSelectedContract, 1);
    top->addStretch();
    top->setContentsMargins(8, 4, 8, 4);
    QVBoxLayout *const page = ui::areas(ui::pane(top), ScrollPreview(columns_));
    page->setStretch(1, 1);
    return ui::pane(page);
}

void TfrmeconomyOverView::InitFrame()
{
    TZVSlideFrame::InitFrame();
    if (!Open())
        return CloseFrame();
    Events().SetOnReceiveString([this](TModuleID, const QString &text) { WhenNoDialog([this, text] { patient_->PatientTextPayload(text); }); });
    ShowVisitDate();
    ShowCaption();
    UpdateNewPaymentPanel();
    UpdateToolButtons();
    PageControl1->show();
    opened_ = patient_->opened = true;
    QTimer::singleShot(0, this, &TfrmeconomyOverView::FocusStartControl);       // when the container has shown the page
}

bool TfrmeconomyOverView::Open()
{
    const TZVModuleParamCommand command(GetCommandParams());
    const TZVParamList &params = command.params;
    if (!session_.LoadFromCommand(command))
        return false;
    session_.claimEditMode = params.GetValue("EcCashRegID").isEmpty();
    if (session_.claimEditMode && params.GetValue("TrArticleClaimID").isEmpty())
        return false;
    if (!session_.claimEditMode) {
        const auto &registers = TZVEconomyData::CashRegisterList();
        const auto own = std::ranges::find_if(registers, [this](const TModuleAndCashRegItem &one) {
            return one.ecCashRegID == session_.ecCashRegID && one.ecModuleID == session_.ecModuleID;
        });
        if (own == registers.end()) {
            MessageDlgCaption(tr("Open cash register"),
                              tr("You do not have access to selected cash register %1 at current unit.").arg(session_.ecCashRegName.trimmed()),
                              mtInformation, mbOK, {}, mbOK);
            return false;
        }
        // Without the patient: a macro would bring this one back every morning.
        commandText = TZVMacroCommand(TZVEconomyData::CashRegisterCommand(*own)).module.GetText();
    }
    if (session_.ecModuleName.isEmpty())
        session_.ecModuleName = Ask(&IEcClient::GetEcModule, session_.ecModuleID).Text("Name");
    settings_ = LoadEcModuleCommonSettings(session_.ecModuleID);
    patientDialogueOfModule_ = settings_.OpenPatientDialogueOnReset();
    whoAndWhereOfModule_ = settings_.OpenWhoAndWhereDialogueOnReset();
    ReadOptions();
    const UserID workFor = GetParty() ? GetParty()->workFor.userID : UserID();
    units_->liableUserID = settings_.SetUserAsLiableIfInList() && workFor ? workFor : FrameData()->user.userID;
    if (!units_->Load() || !catalogue_.Load(session_.ecModuleID, session_.ecCashRegID) || !FindFeeArticles())
        return false;

    articles_->FillArticleLists();
    PageControl1->widget(NewPaymentPage)->addActions(articles_->MenuArticleLists->actions());
    if (const int agreement = units_->CurrentEcUnit().ecContractID; units_->Agreement(agreement).IsOpen())
        units_->ApplyAgreementUnits(agreement);
    units_->ApplyEcUnit();
    articles_->LoadSizes(TZVEconomySettings::Node(session_.ecModuleID));
    ApplyLayout();
    patient_->ClearPatientCard();
    if (const PatientID patient(Number(params, "EcPatientID")); patient)
        patient_->ShowPatient(patient);
    patient_->ShowCompany();
    patient_->patientDialogPending = !session_.payment.patientID;

    if (!session_.claimEditMode) {
        session_.OpenSession();
        return true;
    }
    PageControl1->setTabText(NewPaymentPage, tr("Change claim"));
    PageControl1->setTabVisible(AccountingPage, false);
    PageControl1->setTabVisible(PaymentListPage, false);
    Tool("btnAvbryt")->setVisible(false);
    return LoadClaimFromCommand(params);
}

bool TfrmeconomyOverView::FindFeeArticles()
{
    const auto find = [this](int function, int &ecArticleID, const QString &missing) {
        const EcArticle *const article = catalogue_.ArticleWithFunction(function);
        if (article)
            ecArticleID = article->ecArticleID;
        else
            MessageDlgCaption(tr("Cash register"), missing, mtError, mbOK, {}, mbOK);
        return article != nullptr;
    };
    if (settings_.EcFeeCalculate() == 1) {
        Recordset rules;
        for (Recordset list = Ask(&IEcClient::GetFeeCalculationList, session_.ecModuleID); !list.Eof(); list.Next()) {
            const Recordset rule = Ask(&IEcClient::GetFeeCalculation, list.Int("EcFeeCalculateID"));
            if (!rules.IsOpen())
                CopyDataSetStructure(rule, rules);
            rules.Append();
            CopyFieldValues(rules, rule, {"EcFeeCalculateID", "Name", "Expr", "ExprVar", "VAT", "FeeIncludesVAT"});
            rules.Post();
        }
        if (rules.IsEmpty())
            return TellTableEmpty("ADOEcFeeCalculate"), false;
        rules.First();
        if (!find(ifCalculatedFee, feeCalcArticleID_, tr("Article for fee calculation not found.")))
            return false;
        ADOEcFeeCalculate = rules;
    }
    return !settings_.EnableEditableFee() || find(ifEditableFee, editableFeeArticleID_, tr("Article for editable fee not found."));
}

bool TfrmeconomyOverView::MatchesCommand(const TZVModuleParamCommand &command)
{
    if (!opened_)
        return false;
    const TZVParamList params = command.params;
    PatientID patient(Number(params, "EcPatientID"));
    UserID careProvider;
    bool matches = false;
    if (!params.GetValue("ModuleOrigin").trimmed().isEmpty()) {
        patient = PatientID(Number(params, "PatientID"));
        matches = Number(params, "ModuleOrigin") == miPlanner && patient && !session_.claimEditMode;
        if (const int user = Number(params, "UserID"); user > 0 && settings_.SetUserAsLiableIfInList())
            careProvider = UserOf(user);
    } else if (params.GetValue("Name").trimmed() == "CashRegister" && Number(params, "EcModuleID") == session_.ecModuleID) {
        matches = session_.claimEditMode ? Number(params, "TrArticleClaimID") > 0 : Number(params, "EcCashRegID") == session_.ecCashRegID;
    }
    if (!matches)
        return false;

    // After the container has brought the frame to the front: the questions are about what it shows, and may close it.
    QTimer::singleShot(0, this, [=, this] {
        WhenNoDialog([=, this] {
            if (PageControl1->currentIndex() != NewPaymentPage)
                PageControl1->setCurrentIndex(NewPaymentPage);
            else if (!session_.claimEditMode && !OpenSessionIfClosed())
                CloseFrame();
            if (!owner.close)
                return;
            if (session_.claimEditMode)
                DropNewPayment();
            patient_->ChangePatient(patient, careProvider);
            if (session_.claimEditMode && !LoadClaimFromCommand(params))
                CloseFrame();
        });
    });
    return true;
}

// A dialog of the register works on the new payment and its patient: what comes from outside waits until it is answered.
void TfrmeconomyOverView::WhenNoDialog(const std::function<void()> &work)
{
    if (QApplication::activeModalWidget())
        QTimer::singleShot(100, this, [this, work] { WhenNoDialog(work); });
    else
        guarded(this, work);
}

void TfrmeconomyOverView::ReadOptions()
{
    static_cast<TZVEconomySettings &>(options_) = TZVEconomySettings::Load(session_.ecModuleID);
    const int needed = settings_.AdminLevelForConfigureMode(), level = FrameData()->adminLevel;
    options_.configureMode &= !session_.claimEditMode && (needed == 0 || level == 2 || (needed == 1 && level == 1));
    const bool selling = !options_.configureMode;
    options_.filterItemList = selling && settings_.FilterItemList();
    options_.saveArtWithOutQ = selling && settings_.SaveArtWithOutQ();
    settings_.SetOpenWhoAndWhereDialogueOnReset(selling && whoAndWhereOfModule_);
    const int own = options_.openPatientDialogueOnReset;
    settings_.SetOpenPatientDialogueOnReset(own == options_.Open || (own != options_.DoNotOpen && selling && patientDialogueOfModule_));
}

void TfrmeconomyOverView::LoadFrameSettings()
{
    if (articleArray_ && MessageDlgCaption(tr("Refresh"), tr("Do you want to cancel current regsitration ?"), mtConfirmation, mbYes | mbNo, {}, mbNo) != mrYes)
        return;
    const bool filtered = options_.filterItemList;
    ReadOptions();
    DiscardNewPayment();
    ApplyLayout();
    if (filtered != options_.filterItemList)
        Escape();
    SetCanRefresh(false);
}

void TfrmeconomyOverView::PrivateUpdate(int value)
{
    TZVSlideFrame::PrivateUpdate(value);
    if (opened_)
        WhenNoDialog([this] { LoadFrameSettings(); });
}

// Also when the answer to a saving was lost, and the cashier is asked to look whether it was saved. The other pages are read when they are shown.
void TfrmeconomyOverView::UpdateAllDataRows()
{
    TZVSlideFrame::UpdateAllDataRows();
    if (!opened_ || session_.claimEditMode)
        return;
    if (PageControl1->currentIndex() == NewPaymentPage)
        patient_->ReloadPayments();
    else if (PageControl1->currentIndex() == AccountingPage)
        accounting_->LoadSession(session_.trSessionID, session_.ecCashRegID);
    else if (PageControl1->currentIndex() == PaymentListPage)
        sessionList_->Reload();
}

void TfrmeconomyOverView::SaveLocalSettings(TRegItem *settings)
{
    TZVSlideFrame::SaveLocalSettings(settings);
    if (opened_)
        articles_->SaveSizes(TZVEconomySettings::Node(session_.ecModuleID));
}

// Only what the user drags is kept: a page that was split or small for a while must not leave its lists squeezed.
void TfrmeconomyOverView::KeepDraggedSize(const QSplitter *splitter)
{
    if (splitter == columns_) {
        options_.leftPanelWidth = columns_->widget(0)->width();
        options_.middlePanelWidth = middle_->width();
    } else {
        (splitter == middle_ ? options_.articleListHeight : options_.itemListHeight) = splitter->widget(0)->height();
    }
    SaveSizes();
}

void TfrmeconomyOverView::SaveSizes()
{
    TZVEconomySettings stored = TZVEconomySettings::Load(session_.ecModuleID);
    stored.leftPanelWidth = options_.leftPanelWidth;
    stored.middlePanelWidth = options_.middlePanelWidth;
    stored.articleListHeight = options_.articleListHeight;
    stored.itemListHeight = options_.itemListHeight;
    stored.Save(session_.ecModuleID);
}

bool TfrmeconomyOverView::eventFilter(QObject *object, QEvent *event)
{
    if (object == columns_ && event->type() == QEvent::Resize)
        ApplySizes();
    return TZVSlideFrame::eventFilter(object, event);
}

void TfrmeconomyOverView::ApplyLayout()
{
    const bool claims = IsSwePrivate(settings_), itemList = settings_.ShowItemList(), onTheRight = options_.paymentSummaryOnLowerRight;
    Tool("ToolButtonAddByItem")->setVisible(!itemList);
    for (const char *name : {"ToolButtonViewCompany", "ToolButtonCompanyOverview"})
        Tool(name)->setVisible(!claims);
    for (const char *name : {"ToolButtonOpenClaimBasis", "ToolButtonAgreement"})
        Tool(name)->setVisible(claims);
    units_->LabelSelectedContract->setVisible(claims);
    cxGridNewReceipt->GetColumn(2)->SetVisible(claims);
    ButtonRegister->setVisible(!options_.configureMode);
    LabelNewReceiptTotal->setText(options_.configureMode ? tr("Added articles") : tr("New pa&yment"));

    QLayout *const lower = (onTheRight ? lowerRight_ : lowerMiddle_)->layout();
    lower->addWidget(PanelPaymentSummary);
    lower->addWidget(RichViewOriginalClaim);
    RichViewOriginalClaim->setVisible(session_.claimEditMode);
    if (itemList)
        upperRight_->layout()->addWidget(articles_->PanelItemList);
    lowerMiddle_->setVisible(!onTheRight);
    lowerRight_->setVisible(onTheRight);
    upperRight_->setVisible(itemList);
    right_->setVisible(itemList || onTheRight);

    units_->ApplyLayout();
    patient_->ApplyLayout();
    articles_->ApplyLayout();
    UpdateNewPaymentPanel();
    ApplySizes();
}

void TfrmeconomyOverView::ApplySizes()
{
    const int width = columns_->width(), height = columns_->height();
    const auto stored = [=](int size, int least, int standard) { return size > least ? std::min(size, std::max(width, height)) : standard; };
    const int right = right_->isHidden() ? 0 : options_.paymentSummaryOnLowerRight ? width * 35 / 100 : width * 20 / 100;
    const int left = stored(options_.leftPanelWidth, 80, std::max(width * 39 / 100, columns_->widget(0)->minimumSizeHint().width()));
    const int middle = stored(options_.middlePanelWidth, 80, width - left - right);
    columns_->setSizes({left, middle, std::max(width - left - middle, 1)});
    for (const auto &[splitter, size] : {std::pair(middle_, options_.articleListHeight), std::pair(right_, options_.itemListHeight)}) {
        const int upper = std::min(stored(size, 100, height * 6 / 10), height - leastSummaryHeight);
        splitter->setSizes({upper, height - upper});
    }
}

void TfrmeconomyOverView::ShowCaption()
{
    const QString state = session_.claimEditMode ? " - " + tr("Edit of claim")
                                                 : " / " + session_.ecCashRegName.trimmed() + ' ' + (session_.sessionOpen ? tr("Open") : tr("Closed"));
    setWindowTitle(tr("Cash register") + " - " + session_.ecModuleName.trimmed() + state);
}

void TfrmeconomyOverView::ShowVisitDate()
{
    const bool today = session_.GetVisitDate().Day() == Today();
    LabelVisitDate->setText(today ? tr("Today") : DateToDisplayString(false, session_.GetVisitDate()));
    LabelVisitDate->setFont(TextFont(today ? TextStyle::Normal : TextStyle::Bold));
    QPalette colours = LabelVisitDate->palette();
    colours.setColor(LabelVisitDate->foregroundRole(), today ? Look().text : Look().warning);
    LabelVisitDate->setPalette(colours);
}

void TfrmeconomyOverView::UpdateToolButtons()
{
    Tool("ToolButtonOpenCaseBook")->setEnabled(bool(session_.payment.patientID));
    Tool("ToolButtonViewCompany")->setEnabled(bool(session_.Company().addressID));
    Tool("ToolButtonOpenClaimBasis")->setEnabled(units_->HasAgreement());
}

void TfrmeconomyOverView::FocusStartControl()
{
    if (!units_->TakeStartFocus())
        articles_->FocusArticleList();
}

void TfrmeconomyOverView::Escape()
{
    articles_->ResetSelectionAndSearch();
    patient_->StartDialogue(false);
}

void TfrmeconomyOverView::EscapePressed(bool &handled)
{
    handled = PageControl1->currentIndex() == NewPaymentPage;
    if (!handled)
        return;
    FocusStartControl();                // from the pending articles, too
    Escape();
}

void TfrmeconomyOverView::PageControl1Change()
{
    if (session_.claimEditMode)
        return;
    if (!accounting_) {
        accounting_ = new TFrameAccounting(session_.ecCashRegID, session_.ecCashRegName, true, session_.ecModuleID, session_.ecModuleName);
        accounting_->OnSessionClosed = [this] {
            session_.sessionOpen = false;
            ShowCaption();
        };
        accounting_->OnDefinedReport = [this](int, const QString &, int trSessionID, const QString &, int) { OpenCustomerReports(trSessionID); };
        PageControl1->widget(ReportsPage)->layout()->addWidget(report_ = new TFrameGenericReport);
        accounting_->OnStandardReport = [this](const TCurrentAccounting &figures, const Recordset &events, const SessionReportOptions &options) {
            report_->ShowSessionReport(figures, events, options, [this] { ShowReportsPage(); });
        };
        PageControl1->widget(AccountingPage)->layout()->addWidget(ScrollPreview(accounting_));
        sessionList_ = new TFrameSessionList(session_.ecModuleID, GetParty(), settings_);
        sessionList_->Handlers = patient_->Handlers();
        PageControl1->widget(PaymentListPage)->layout()->addWidget(sessionList_);
        PanelSlideListSetting->layout()->addWidget(sessionList_->PanelListSettings);
    }
    const int page = PageControl1->currentIndex();
    PanelSlideSettingMain->setVisible(page == NewPaymentPage);
    PanelSlideListSetting->setVisible(page == PaymentListPage);
    SetCanPrint(page == PaymentListPage || page == ReportsPage);
    SetCanRefresh(false);
    if (page == ReportsPage)
        return;
    if (page == NewPaymentPage)
        return OpenSessionIfClosed() ? FocusStartControl() : CloseFrame();

    const WaitCursor wait;
    session_.IsSessionStillOpen();
    ShowCaption();
    if (page == AccountingPage)
        accounting_->LoadSession(session_.trSessionID, session_.ecCashRegID);
    else
        LoadPaymentList();
}

void TfrmeconomyOverView::ShowReportsPage()
{
    PageControl1->setTabVisible(ReportsPage, true);
    PageControl1->setCurrentIndex(ReportsPage);
}

void TfrmeconomyOverView::LoadPaymentList()
{
    sessionList_->ArticleFilter = report_->PaymentListFilter();
    sessionList_->LoadList({.trSessionID = session_.trSessionID, .ecCashRegID = session_.ecCashRegID, .cashRegName = session_.ecCashRegName});
}

// False when the session is closed and the user leaves it so.
bool TfrmeconomyOverView::OpenSessionIfClosed()
{
    if (!session_.IsSessionStillOpen()) {
        ShowCaption();
        if (MessageDlgCaption(tr("Open cash register"), tr("Selected cash register is closed. Do you want to open new session?"), mtConfirmation,
                              mbYes | mbNo, {}, mbYes) == mrYes)
            session_.OpenSession();
    }
    ShowCaption();
    return session_.sessionOpen;
}

void TfrmeconomyOverView::Refresh()
{
    if (PageControl1->currentIndex() == NewPaymentPage)
        LoadFrameSettings();
    else if (PageControl1->currentIndex() == PaymentListPage)
        LoadPaymentList();
    SetCanRefresh(false);
}

void TfrmeconomyOverView::Print()
{
    if (PageControl1->currentIndex() == PaymentListPage) {
        LoadPaymentList();      // a colleague takes payments too
        sessionList_->PrintList();
    } else if (PageControl1->currentIndex() == ReportsPage) {
        report_->PrintReport();
    }
}

QMenu *TfrmeconomyOverView::GetPopupMenu(QWidget *sender)
{
    if (PageControl1->currentIndex() != NewPaymentPage)
        return PageControl1->currentIndex() == PaymentListPage ? sessionList_->PopupMenu : nullptr;
    collect_ = articles_->Collector(sender);
    if (patient_->ZVTreeListPendingArticle->isAncestorOf(sender))
        collect_ = [this] { patient_->AddPendingToPayment(); };
    ActionAddArtToNewReceipt->setEnabled(bool(collect_));
    return PopupMenu1;
}

void TfrmeconomyOverView::OpenEconomyFrame(const QString &name, const QList<std::pair<QString, QString>> &further)
{
    const QList<std::pair<QString, QString>> own{{"EcModuleID", QString::number(session_.ecModuleID)}, {"EcModuleName", session_.ecModuleName},
                                                 {"EcCashRegID", QString::number(session_.ecCashRegID)}, {"EcCashRegName", session_.ecCashRegName}};
    ExecuteCommand(EconomyCommand(name, own + further));
}

// Their last visits are in no basis of the agreement that has followed.
void TfrmeconomyOverView::TellOfEndedAgreements()
{
    QStringList owing;
    for (Recordset agreements = Ask(&IEcClient::GetEcContracts, session_.ecModuleID, false); !agreements.Eof(); agreements.Next())
        if (!agreements.Bool("Active") && !Ask(&IEcClient::GetNewTrArticleClaims, agreements.Int("EcContractID"), Today()).IsEmpty())
            owing << agreements.Text("Name");
    if (!owing.isEmpty())
        MessageDlgCaption(tr("Claim basis"), tr("These agreements have ended, and still have something to claim: %1. \"Claim basis\" in the menu \"New\" offers them.")
                                                 .arg(owing.join(", ")), mtInformation, mbOK, {}, mbOK);
}

void TfrmeconomyOverView::OpenCustomerReports(int trSessionID)
{
    QList<std::pair<QString, QString>> params;
    if (trSessionID > 0)
        params.append({"TrSessionID", QString::number(trSessionID)});
    OpenEconomyFrame("CustReports", params);
}

void TfrmeconomyOverView::OpenCompanyInvoice(int trMainID, AddressID company)
{
    QList<std::pair<QString, QString>> params{{"SessionID", QString::number(session_.trSessionID)},
                                              {"AddressID", QString::number((company ? company : session_.Company().addressID).value)}};
    if (trMainID > 0)
        params.append({"TrMainID", QString::number(trMainID)});
    OpenEconomyFrame("CompanyInvoice", params);
}

void TfrmeconomyOverView::PaymentCorrected()
{
    ShowCaption();
    SetCanRefresh(PageControl1->currentIndex() == PaymentListPage);
}

bool TfrmeconomyOverView::LoadClaimFromCommand(const TZVParamList &params)
{
    const auto amount = [&](const char *name) { return ReadAmount(params.GetValue(name)); };
    claim_ = {VarToInt(params.GetValue("EcContractID")), VarToInt(params.GetValue("TrArticleClaimID")), Number(params, "Version"),
              amount("Fee").value_or(Amount())};
    TTrArticle original;
    original.ecUnitID = VarToInt(params.GetValue("EcUnitID"));
    original.ecUnitName = units_->EcUnitName(original.ecUnitID);
    original.ownedBy = UserDataID(Number(params, "OwnedByID"));
    original.ecArticleCode = params.GetValue("EcArticleCode");
    original.articleName = params.GetValue("EcArticleName");
    original.fee = claim_.fee;
    ShowClaim(tr("Original claim"), original, amount("ClaimedComp").value_or(Amount()));
    const double day = params.GetValue("VisitDate").replace(',', '.').toDouble();
    session_.visitDate = day > 0 ? DateTime(day).Day() : EmptyDate;
    ShowVisitDate();
    if (units_->KeepAgreement(claim_.ecContractID, Number(params, "ReimbursementLevel"), original.ecUnitID, UserOf(original.ownedBy.value)))
        return true;
    MessageDlgCaption(tr("Edit of claim"), tr("There are no active specialties connected to current agreement"), mtError, mbOK, {}, mbOK);
    return false;
}

void TfrmeconomyOverView::ShowClaim(const QString &title, const TTrArticle &line, Amount claimed)
{
    RichViewOriginalClaim->Clear();
    RichWriter text = RichViewOriginalClaim->Writer();
    text.AddText(title, rtTitle10Bold);
    text.AddText({});
    for (const auto &[caption, value] : {std::pair(tr("Article no"), line.ecArticleCode), {tr("Article"), line.articleName},
                                         {tr("Claimed amount"), MoneyText(claimed, 2)}, {tr("Fee"), MoneyText(line.fee, 2)},
                                         {tr("Resp. care provider"), GetUserName(line.ownedBy)}, {tr("Specialty"), line.ecUnitName}})
        text.AddText(caption + ": " + value);
}

#include "moc_economy_overview.cpp"
