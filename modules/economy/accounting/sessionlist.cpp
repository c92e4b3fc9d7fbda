#include "modules/economy/accounting/sessionlist.h"
#include "controls/layout.h"
#include "controls/lists/onpicked.h"
#include "core/base/clinicforms.h"
#include "core/base/savefile.h"
#include "core/facade/economy/ecclient.h"
#include "core/facade/economy/ecreport.h"
#include "core/session/ask.h"
#include "frames/addresses/addressformlist.h"
#include "modules/economy/accounting/paymentdata.h"
#include "modules/economy/accounting/paymentgrid.h"
#include "modules/economy/session/ecprint.h"
#include "modules/economy/session/economyfunctions.h"

using namespace ui;

namespace {
constexpr char storedOptions[] = "SHOWLISTCOLUMNS";
const DateTime largestDate(QDate(9999, 12, 31));

struct ListLayout {
    Q_DECLARE_TR_FUNCTIONS(ListLayout)

public:
    using Columns = QList<PaymentGrid::ListColumn>;

    // Both views show these alike, but for some captions.
    static Columns OfPatient(bool articles)
    {
        return {{"CodeNumber", tr("Code number"), 90, "ShowCodeNUmber"}, {"BirthDate", tr("Birth date"), 70, "ShowBirthDate"},
                {"PatientName", tr("Patient"), 120, "ShowPatientName"}, {"PhoneNumber", tr("Phone"), 80, "ShowPhone"}, {"CareOf", tr("C/O"), 80, "ShowCareOf"},
                {"Address1", tr("Address1X"), 105, "ShowAddress"}, {"Address2", tr("Address2X"), 80, "ShowAddress"},
                {"PatientZipCode", articles ? tr("Zip code") : tr("Curr zip code"), 55, "ShowPatientZip"},
                {"PatientCity", articles ? tr("Curr city") : tr("Current city"), 70, "ShowPatientCity"},
                {"PatientState", articles ? tr("Curr state") : tr("Current state"), 70, "ShowPatientState"},
                {"Country", articles ? tr("CountryX") : tr("Current country"), 65, "ShowCountry"},
                {articles ? "PatientZipCode" : "ZipCode", tr("Zip code"), 55, "ShowZipCode"}, {"City", articles ? tr("CityX") : tr("cityX"), 70, "ShowTransactionCity"},
                {"CityCode", tr("City code"), 55, "ShowTransactionCityCode"}, {"State", tr("StateX"), 70, "ShowTransactionState"},
                {"District", tr("DistrictX"), 70, "ShowTransactionState"}, {"StateCode", tr("State code"), 55, "ShowTransactionStateCode"},
                {"DistrictCode", tr("District code"), 55, "ShowTransactionStateCode"}, {"AddressName", tr("Company"), 105, "ShowCompany"},
                {"RelativeName", tr("Relative"), 105, "ShowRelative"}, {"PaymentTypeName", tr("Payment type"), 75, "ShowPaymentType"},
                {"PaymentItem", tr("Payment item"), 80, "ShowPaymentItem"}};
    }

    static Columns OfPayments()
    {
        return Columns{{"TrDateFloor", tr("Date"), 70, "ShowTrDate"}, {"Number", "#", 40, "ShowNumber"},
                       {"CanceledRefundStatus", tr("Status"), 65}} + OfPatient(false)
            + Columns{{"SubFee", tr("Fee"), 70, "ShowSubFee"}, {"SubTax", tr("VAT"), 65, "ShowTax"}, {"SubComp", tr("Reimb."), 70, "ShowSubComp"},
                      {"CreatedByName", tr("Cashier"), 95, "ShowCreatedByName"}, {"Initial", tr("InitialX"), 40, "ShowInitial"},
                      {"CashRegName", tr("Cash register"), 80, "ShowCashRegName"}, {"TrSessionID", tr("Session ID"), 55, "ShowSessionID"},
                      {"Comment", tr("CommentX"), 130, "ShowComment"}};
    }

    static Columns OfArticles(const QString &ecUnit)
    {
        return Columns{{"TrDateFloor", tr("Date"), 70, "ShowTrDate"}, {"Number", tr("NumberX"), 40, "ShowNumber"},
                       {"CanceledRefundedStatus", tr("Status"), 65}, {"ArticleDate", tr("Visit date"), 70, "ShowArticleDate"},
                       {"EcArticleID", tr("EcArticleID"), 50, "ShowEcArticleID"}, {"EcArticleCode", tr("Art no"), 50, "ShowEcArticleCode"},
                       {"ArticleName", tr("Article"), 110, "ShowArticle"}, {"StatusItemName", tr("Pat status"), 65, "ShowStatusItemName"}}
            + OfPatient(true)
            + Columns{{"SubFee", tr("Fee"), 70, "ShowSubFee"}, {"SubTax", tr("VAT"), 65}, {"SubComp", tr("Reimb"), 70, "ShowSubComp"},
                      {"Account", tr("AccountX"), 55, "ShowAccount"}, {"EcUnitName", ecUnit, 90, "ShowEconomyUnit"}, {"UnitName", tr("Unit"), 90},
                      {"OwnedByName", tr("Resp. care provider"), 95, "ShowEcArtOwnedBy"}, {"CreatedByName", tr("Art. created by"), 95, "ShowCreatedByName"},
                      {"Cashier", tr("CashierX"), 95, "ShowCreatedByName"}, {"CashierInitial", tr("Init"), 40, "ShowInitial"},
                      {"CashRegName", tr("Cash register"), 80, "ShowCashRegName"}, {"TrSessionID", tr("SessionID"), 55, "ShowSessionID"}};
    }

    static Columns OfDetails(const QString &ecUnit)
    {
        return {{"EcArticleCode", tr("Art no"), 50}, {"ArticleName", tr("Article"), 110}, {"ArticleDate", tr("Visit date"), 70}, {"SubFee", tr("Fee"), 70},
                {"SubComp", tr("Reimb"), 70}, {"StatusItemName", tr("Pat status"), 60}, {"EcUnitName", ecUnit, 85}, {"UnitName", tr("Unit"), 80},
                {"OwnedByName", tr("Owned by"), 85}, {"Account", tr("AccountX"), 55}, {"CreatedByName", tr("Created by"), 85}, {"Created", tr("Created"), 95}};
    }

    enum Section { View, Payment, Patient, Article };
    struct Option {
        const char *key;
        QString caption;
        Section section;
        bool atFirst = false;
    };

    // In the order in which they are stored.
    static QList<Option> Options(const QString &ecUnit)
    {
        return {{"ShowTrDate", tr("Registration date"), Payment, true}, {"ShowZipCode", tr("Zip code"), Payment}, {"ShowNumber", tr("Number"), Payment, true},
                {"ShowInitial", tr("Initial"), Payment}, {"ShowCodeNUmber", tr("Code number"), Patient, true}, {"ShowBirthDate", tr("Birth date"), Patient},
                {"ShowPatientName", tr("Patient name"), Patient, true}, {"ShowPhone", tr("Phone"), Patient}, {"ShowAddress", tr("Address"), Patient},
                {"ShowPatientZip", tr("Zip code"), Patient}, {"ShowPatientCity", tr("City (current)"), Patient},
                {"ShowCountry", tr("Country (current)"), Patient},
                {"ShowPatientState", tr("State (current)"), Patient}, {"ShowPaymentType", tr("Payment type"), Payment, true},
                {"ShowPaymentItem", tr("Payment item"), Payment}, {"ShowCompany", tr("Company"), Payment, true}, {"ShowTax", tr("Tax"), Payment},
                {"ShowSubFee", tr("Fee"), Payment, true}, {"ShowSubComp", tr("Reimbursement"), Payment}, {"ShowCareOf", tr("Care of"), Patient},
                {"ShowSessionID", tr("Session ID"), Payment}, {"ShowComment", tr("Comment"), Payment}, {"ShowCreatedByName", tr("Cashier"), Payment, true},
                {"ShowEnableFilter", tr("Enable filter"), View}, {"ShowEnableGrouping", tr("Enable grouping"), View},
                {"ShowViewAsArticle", tr("View as articles"), View},
                {"ShowArticleDate", tr("Visit date"), Article}, {"ShowEcArticleID", tr("EcArticleID"), Article}, {"ShowAccount", tr("Account"), Article},
                {"ShowEconomyUnit", ecUnit, Article}, {"ShowArticle", tr("Article"), Article, true}, {"ShowEcArtOwnedBy", tr("Resp. care provider"), Article},
                {"ShowCashRegName", tr("Cash register"), Payment}, {"ShowRelative", tr("Relative"), Payment}, {"ShowEcArticleCode", tr("Article no"), Article},
                {"ShowStatusItemName", tr("Patient status"), Article}, {"ShowTransactionCity", tr("City"), Payment},
                {"ShowTransactionState", tr("State/Distr"), Payment}, {"ShowTransactionStateCode", tr("Code") + " (" + tr("State/Distr") + ')', Payment},
                {"ShowTransactionCityCode", tr("Code") + " (" + tr("City") + ')', Payment}};
    }
};

class TFormSelectPrintOutOption : public TZVStoredPosForm {
    Q_DECLARE_TR_FUNCTIONS(TFormSelectPrintOutOption)

public:
    QCheckBox *const CheckBoxPrinter = MakeField<QCheckBox>("CheckBoxPrinter", tr("To printer"));
    QLabel *const LabelExcelFile = MakeField<QLabel>("LabelExcelFile"), *const LabelTextFile = MakeField<QLabel>("LabelTextFile");      // empty: not wanted

    TFormSelectPrintOutOption() : TZVStoredPosForm(nullptr, "FormSelectPrintOutOption")
    {
        setWindowTitle(tr("Select print out"));
        helpContext = HelpContext(113030);
        CheckBoxPrinter->setChecked(true);
        setLayout(column(group(tr("Print out options"), CheckBoxPrinter,
                               ToFile("CheckBoxExcel", tr("To Excel file:"), LabelExcelFile, "xls", tr("Excel files (*.xls)")), LabelExcelFile,
                               ToFile("CheckBoxText", tr("To Standard Text file:"), LabelTextFile, "txt", tr("Text files (*.txt)")), LabelTextFile),
                         stretch(), ButtonRow()));
        resize(440, 0);
    }

private:
    QCheckBox *ToFile(const char *name, const QString &caption, QLabel *path, const QString &extension, const QString &filter)
    {
        auto *const box = MakeField<QCheckBox>(name, caption);
        on(box, &QCheckBox::toggled, this, [=, this](bool wanted) {
            path->clear();
            if (!wanted)
                return;
            QFileDialog dialog(this, {}, {}, filter);
            dialog.setAcceptMode(QFileDialog::AcceptSave);
            dialog.setDefaultSuffix(extension);
            if (dialog.exec())
                path->setText(dialog.selectedFiles().value(0));
            else
                box->setChecked(false);
        });
        return box;
    }
};
}

TFrameSessionList::TFrameSessionList(int ecModuleID, TZVParty *party, const IXMLEcModuleCommonSettings &settings)
    : PanelListSettings(new QWidget), PopupMenu(new QMenu(this)), ecModuleID_(ecModuleID), party_(party), settings_(settings), LabelListType(title({})),
      lblNotRead(new QLabel(tr("This could not be read."))),
      paymentGrid_(new PaymentGrid("cxGridPayments", ListLayout::OfPayments())),
      detailGrid_(new PaymentGrid("cxGridPaymentArticles", ListLayout::OfDetails(FormatCashRegisterUnitName(settings.EcUnitCaption())))),
      articleGrid_(new PaymentGrid("cxGridArticleView", ListLayout::OfArticles(FormatCashRegisterUnitName(settings.EcUnitCaption()))))
{
    setObjectName("FrameSessionList");
    LabelListType->setObjectName("LabelListType");
    MakeOptions();
    QPushButton *const view = button("ButtonViewPayment", tr("View payment"));
    lblNotRead->setObjectName("lblNotRead");
    lblNotRead->hide();
    const Item head = row(LabelListType, lblNotRead, stretch(), view);
    head.layout->setContentsMargins(8, 6, 8, 6);
    auto *const lists = new QSplitter(Qt::Vertical);
    lists->setChildrenCollapsible(false);
    for (PaymentGrid *const grid : {paymentGrid_, detailGrid_, articleGrid_}) {
        lists->addWidget(grid);
        OnPicked(grid->List, this, [this] { ViewPayment(); });
    }
    lists->setSizes({3000, 1000, 4000});
    QVBoxLayout *const all = areas(head, lists);
    all->setStretch(1, 1);
    setLayout(all);
    detailGrid_->Arrange({}, false, false);
    ShowView({});
    on(view, &QPushButton::clicked, this, &TFrameSessionList::ViewPayment);
    on(PopupMenu->addAction(tr("View payment")), &QAction::triggered, this, &TFrameSessionList::ViewPayment);
    on(paymentGrid_->List->SubTreeList, &TZVCustomcxTreeList::FocusedNodeChanged, this, &TFrameSessionList::ShowDetails);
}

TFrameSessionList::~TFrameSessionList()
{
    paymentGrid_->List->SubTreeList->disconnect(this);
}

void TFrameSessionList::MakeOptions()
{
    TZVVarArray stored;
    TZVEconomySettings::LocalNode().ReadStrings(storedOptions, stored);
    QPushButton *const update = button("ButtonUpdateList", tr("Update"));
    on(update, &QPushButton::clicked, this, &TFrameSessionList::Update);
    const std::array sections{areas(), areas(), areas(), areas()};
    for (const ListLayout::Option &option : ListLayout::Options(FormatCashRegisterUnitName(settings_.EcUnitCaption()))) {
        QCheckBox *const box = options_.emplace_back(MakeField<QCheckBox>(option.key, option.caption));
        box->setChecked(stored.empty() ? option.atFirst : std::ranges::count(stored, QVariant(option.key)) > 0);
        box->setProperty("ofArticles", option.section == ListLayout::Article);
        sections[option.section]->addWidget(box);
    }
    QVBoxLayout *const all = column(row(update), sections[ListLayout::View], group(tr("Payment"), sections[ListLayout::Payment]),
                                    group(tr("Patient"), sections[ListLayout::Patient]), group(tr("Article"), sections[ListLayout::Article]));
    all->setContentsMargins(0, 0, 0, 0);
    PanelListSettings->setLayout(all);
    on(this, &QObject::destroyed, PanelListSettings, &QObject::deleteLater);
}

bool TFrameSessionList::IsChecked(const char *key) const
{
    return PanelListSettings->findChild<QCheckBox *>(key)->isChecked();
}

void TFrameSessionList::ViewAsArticles()
{
    PanelListSettings->findChild<QCheckBox *>("ShowViewAsArticle")->setChecked(true);
    ShowView(FilteredArticles());
}

void TFrameSessionList::LoadList(const SessionListQuery &query)
{
    const WaitCursor wait;
    query_ = query;
    lblNotRead->show();         // until it is: the payments, or none, are those of before
    const auto [payments, articles] = query.mode == SessionListQuery::Payments ? Ask(&IEcReport::GetTransactionLists, query.ids)
        : query.mode == SessionListQuery::Session ? Ask(&IEcClient::GetTransactionList, ecModuleID_, DateTime(0), largestDate, query.trSessionID)
                                                  : Ask(&IEcClient::GetTransactionList, ecModuleID_, query.fromDate, query.toDate, 0);
    auto data = std::make_unique<PaymentData>(payments, articles, Ask(&IEcClient::GetPaymentTypes, ecModuleID_, false));
    const QString limitedTo = FilteredArticles();       // the last that can fail: the grids read from the former data until they show the new
    for (PaymentGrid *const grid : {paymentGrid_, detailGrid_, articleGrid_})
        grid->List->Clear();
    data_ = std::move(data);
    ShowView(limitedTo);
    lblNotRead->hide();
}

void TFrameSessionList::ShowView(const QString &articles)
{
    const WaitCursor wait;
    asArticles_ = IsChecked("ShowViewAsArticle");
    for (QCheckBox *const box : std::as_const(options_))
        box->setEnabled(asArticles_ ? box->objectName() != "ShowTax" : !box->property("ofArticles").toBool());
    LabelListType->setText((query_.listName.isEmpty() ? tr("Payment list") : query_.listName) + (asArticles_ ? tr(" - articles") : tr(" - payments"))
                           + (articles.isEmpty() ? QString() : " (" + articles + ')'));
    paymentGrid_->setVisible(!asArticles_);
    detailGrid_->setVisible(!asArticles_);
    articleGrid_->setVisible(asArticles_);
    for (PaymentGrid *const grid : {paymentGrid_, articleGrid_}) {
        grid->List->Clear();
        grid->Arrange([this](const char *key) { return IsChecked(key); }, IsChecked("ShowEnableGrouping"), IsChecked("ShowEnableFilter"));
    }
    PaymentGrid *const shown = asArticles_ ? articleGrid_ : paymentGrid_;
    setFocusProxy(shown);
    if (data_)
        shown->Show(data_->Rows(asArticles_, ArticleFilter),
                    [this](const QString &field) { return asArticles_ ? data_->OfArticle(field) : data_->OfPayment(field); });
    ShowDetails();
}

// Those to which the list is limited, also when none of them was sold: an empty list must not pass for a day without payments.
QString TFrameSessionList::FilteredArticles() const
{
    QStringList names;
    if (!ArticleFilter.isEmpty())
        for (Recordset articles = Ask(&IEcClient::GetArticles, ecModuleID_); !articles.Eof(); articles.Next())
            if (ArticleFilter.contains(articles.Int("EcArticleID")))
                names << articles.Text("Name");
    return names.join(", ");
}

void TFrameSessionList::ShowDetails()
{
    const int payment = paymentGrid_->CurrentRow();
    if (data_)
        detailGrid_->Show(payment < 0 ? std::vector<int>() : data_->ArticlesOf({payment}), [this](const QString &field) { return data_->OfArticle(field); });
}

void TFrameSessionList::Update()
{
    ShowView(FilteredArticles());
    TZVVarArray keys;
    for (const QCheckBox *const box : std::as_const(options_))
        if (box->isChecked())
            keys.push_back(box->objectName());
    TZVEconomySettings::LocalNode().WriteStrings(storedOptions, keys);
}

// -1 when none is chosen
int TFrameSessionList::CurrentPayment() const
{
    const int article = articleGrid_->CurrentRow();
    return !asArticles_ ? paymentGrid_->CurrentRow() : article < 0 ? -1 : data_->PaymentOf(article);
}

void TFrameSessionList::Reload()
{
    if (query_.mode == SessionListQuery::Session && !query_.trSessionID)        // it has not been asked for any list yet
        return;
    const int payment = CurrentPayment(), trMainID = payment < 0 ? 0 : data_->OfPayment("TrMainID")(payment).toInt();
    LoadList(query_);
    (asArticles_ ? articleGrid_ : paymentGrid_)->SelectRow([&](int row) {
        const int shown = asArticles_ ? data_->PaymentOf(row) : row;
        return shown >= 0 && data_->OfPayment("TrMainID")(shown).toInt() == trMainID;
    });
}

void TFrameSessionList::ViewPayment()
{
    const int payment = CurrentPayment();
    if (payment < 0)
        return;
    bool corrected = false;
    ReceiptHandlers handlers = Handlers;
    if (Handlers.OnRefund)
        handlers.OnRefund = [&](auto... values) { return corrected = Handlers.OnRefund(values...); };
    if (Handlers.OnCancel)
        handlers.OnCancel = [&](auto... values) { return corrected = Handlers.OnCancel(values...); };
    ShowTransaction(data_->OfPayment("TrMainID")(payment).toInt(), party_, data_->OfPayment("CashRegName")(payment).toString(), handlers, &settings_);
    if (corrected)              // what is printed or counted next must not have the money that was given back
        Reload();
}

void TFrameSessionList::PrintList()
{
    TFormSelectPrintOutOption dialog;
    if (!data_ || dialog.ShowModal() != mrOk)
        return;
    for (const auto &[file, convert] : {std::pair(dialog.LabelExcelFile->text(), &TableAsExcel), {dialog.LabelTextFile->text(), &TableAsText}})
        if (!file.isEmpty()) {
            const WaitCursor wait;
            SaveFile(file, convert((asArticles_ ? articleGrid_ : paymentGrid_)->Table()));
        }
    if (dialog.CheckBoxPrinter->isChecked())
        Print();
}

Recordset TFrameSessionList::Header() const
{
    const auto days = [](const Recordset &rows, const char *field) {
        std::pair<QVariant, QVariant> range;
        std::set<DateTime> all;
        for (int row = 0, number = rows.Field(QString(field)); row < rows.RowCount(); ++row)
            all.insert(rows.ValueAt(row, number).value<DateTime>().Day());
        return all.empty() ? range : std::pair(QVariant::fromValue(*all.begin()), QVariant::fromValue(*all.rbegin()));
    };
    const auto [from, to] = days(data_->Payments, "TrDate");
    const auto [firstVisit, lastVisit] = days(data_->Articles, "ArticleDate");
    using enum FieldType;
    Recordset header({{"ListName", String, 50}, {"ApplicationName", String, 50}, {"Created", DateTime}, {"SessionID", Integer}, {"FromDate", DateTime},
                      {"ToDate", DateTime}, {"CashRegisterName", String, 50}, {"CashRegisterID", Integer}, {"CashRegisters", String, 500},
                      {"CashRegUnits", String, 500}, {"ResponsibleCareProviders", String, 500}, {"Cashiers", String, 500}, {"States", String, 500},
                      {"Cities", String, 500}, {"FirstArticleDate", DateTime}, {"LastArticleDate", DateTime}, {"Selection", String, 500},
                      {"Period", String, 50}});
    // A list of some payments must not pass for that of all.
    QStringList selection{query_.cashRegUnits, query_.responsibleCareProviders, query_.cashiers, query_.states, query_.companies,
                          query_.units, FilteredArticles(),
                          (asArticles_ ? articleGrid_ : paymentGrid_)->Choices()};
    selection.removeAll(QString());
    const QString period = query_.toDate.IsEmpty() ? QString() : DateOnPaper(false, query_.fromDate) + " - " + DateOnPaper(false, query_.toDate);
    header.AddRow({query_.listName, query_.applicationName, QVariant::fromValue(Now()), query_.trSessionID, from, to, query_.cashRegName, query_.ecCashRegID,
                   query_.cashRegisters, query_.cashRegUnits, query_.responsibleCareProviders, query_.cashiers, query_.states, QString(),
                   firstVisit, lastVisit, selection.join("; "), period});
    header.First();
    return header;
}

void TFrameSessionList::Print()
{
    std::optional<WaitCursor> wait(std::in_place);
    const std::vector<int> shown = (asArticles_ ? articleGrid_ : paymentGrid_)->ShownRows();
    const Recordset header = Header(), rows = data_->PrintRows(asArticles_, shown);
    const Recordset details = asArticles_ ? Recordset() : data_->PrintRows(true, data_->ArticlesOf(shown));
    const QString name = asArticles_ ? "Economy_TransListPerArticle" : "Economy_TransList";
    EcReportManager manager(party_, name, {});
    manager.AddMainDataSet(asArticles_ ? "ADODataSetArticleExtended" : "ADOTrMainList", rows);
    if (!asArticles_) {
        manager.AddRelaDataset("ADOTrArticleList", details);
        manager.SetMasterFields("TrmainID");
    }
    manager.AddXDataset("Header_Information", header);
    Recordset company({{"Name", FieldType::String, 50}, {"Address1", FieldType::String, 50}, {"Address2", FieldType::String, 50},
                       {"ZipCode", FieldType::String, 10}, {"City", FieldType::String, 10}, {"InvoiceNumber", FieldType::Integer}});
    if (const AddressID address = query_.companyAddressID) {
        TZVAddressFormList book(this);
        QVariantList values;
        for (const char *field : {"Name", "Address1", "Address2", "ZipCode", "City"})
            values << book.GetAddressField(address, field);
        company.AddRow(values << query_.invoiceNumber);
        company.First();
        manager.SetAddressID(address);
    }
    manager.AddXDataset("CompanyInvoice_Information", company);         // also without a row, so that one printout serves both
    wait.reset();
    if (asArticles_ && query_.reportDefID > 0)
        manager.PrintReportDef(query_.reportDefID, name);
    else
        manager.Execute();
}

#include "moc_sessionlist.cpp"
