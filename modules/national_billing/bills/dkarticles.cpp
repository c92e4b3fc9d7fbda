#include "modules/national_billing/bills/dkarticles.h"
#include "modules/national_billing/bills/dkpreviews.h"
#include "modules/national_billing/bills/dkprint.h"

namespace {
QString ArticleCommand(TModuleClass kind, TViewState state, const QString &parameters)
{
    return OpenFrameText(miEconomyDk, kind, state, DataRowID(-1), parameters.isEmpty() ? "Module|Articles" : "Module|Articles:" + parameters);
}

bool MayChangeArticles()
{
    return FrameData()->adminLevel > 0;
}

bool IsLocal(const DkArticle &article)
{
    return IsJ(article.local);
}

QString DefaultSpeciality()
{
    const DkAgreement agreement = TEconomyDk::GetAgreements().value(TEconomyDkSettings::GetDefaultAgreement());
    return agreement.id ? agreement.Speciality() : QString();
}
}

QList<Column<DkArticle>> TfrmEconomyDkMyWorkArticles::Columns()
{
    using A = DkArticle;
    const auto fixed = [](std::optional<Amount> A::*amount) { return [amount](const A &row) { return row.*amount ? FixedText(*(row.*amount)) : QString(); }; };
    const auto percent = [](double A::*share, std::optional<Amount> A::*of) {
        return [=](const A &row) { return row.*of ? FixedText(Amount(row.*share)) : QString(); };
    };
    return {{"nr", tr("ArticleNr"), 70, &A::nr, [](const A &row) { return QString::number(row.nr); }},
            Column<A>("code", tr("InconvenienceCode"), 70, &A::inconvenienceCode).AutoWidth(),
            {"group", tr("ArticleGroup"), 70, &A::group},
            {"main", tr("MainArticle"), 30, &A::mainArticle, [](const A &row) { return YesNoText(IsJ(row.mainArticle)); }},
            {"local", tr("Local"), 30, &A::local, [](const A &row) { return YesNoText(IsLocal(row)); }},
            {"base", tr("ReimbursementBase"), 70, &A::reimbursementBase, fixed(&A::reimbursementBase)},
            {"factor", tr("ReimbursementFactor"), 50, &A::reimbursementFactor, percent(&A::reimbursementFactor, &A::reimbursementBase)},
            {"fee", tr("PatientFee"), 50, &A::patientFee, fixed(&A::patientFee)},
            {"tax", tr("TaxPercentage"), 50, &A::taxPercentage, percent(&A::taxPercentage, &A::patientFee)}};
}

TfrmEconomyDkMyWorkArticles::TfrmEconomyDkMyWorkArticles(QWidget *parent)
    : ListOf(parent, tr("Articles (DK)"), Columns(), [](const DkArticle &row) { return RowKey(ArticleKeyText(row.Key())); }, {}, "btnCancel"),
      edtArticleCode(ui::MakeField<QLineEdit>("edtArticleCode", {}, ui::Wide::Choice)),
      cbxSpeciality(ui::MakeField<QComboBox>("cbxSpeciality", {}, ui::Wide::Choice))
{
    helpContext = 125001;
    SetCanPrint(true);
    Rows.look = [](const DkArticle &article, TZVTreeListRow &row) {
        if (!IsLocal(article))          // a disabled row could not be ticked for printing
            row.GetFont().color = Look().quiet;
    };
    AddTool(ttNew, [this] { btnNewClick(); });
    AddTool(ttEdit, WithCurrent([this](const DkArticle &row) { ExecuteCommand(ArticleCommand(mcEdit, vsEdit, ArticleKeyText(row.Key()))); }));
    AddTool(ttView, [this] { View(); });
    AddTool(ttDelete, [this] { btnDeleteClick(); });
    AddSettingsTool();
    QPushButton *const update = ui::button("btnUpdate", tr("Update"));
    ShowSlidePanel(ui::column(ui::group(tr("Selection"), ui::line(tr("Articlecode"), edtArticleCode), ui::line(tr("Speciality"), cbxSpeciality), update),
                              ui::stretch()));
    on(update, &QPushButton::clicked, this, [this] {
        Refresh();
        if (!edtArticleCode->hasSelectedText())         // a line edit drops its selection with the focus
            TreeList->setFocus();
    });
    on(cbxSpeciality, &QComboBox::currentIndexChanged, this, [this] { Refresh(); });
    TreeList->SubTreeList->WhyEmpty = [this] { return cbxSpeciality->currentIndex() >= 0 ? QString() : tr("Choose a speciality at the right, in \"Selection\"."); };
    on(TreeList->SubTreeList, &TZVCustomcxTreeList::KeyDown, this, [this](QKeyEvent *key) {
        if (key->key() == Qt::Key_Delete)
            Tool("btnDelete")->trigger();
    });
    Events().SetOnReceiveString([this](TModuleID sender, const QString &text) {
        const TZVParamList change(text);
        if (sender != miEconomyDk || change.GetValue("Part") != "Articles")
            return;
        if (change.GetValue("Action") != "Update")
            FillSpecialities(SelectedCode(cbxSpeciality), true);
        ReloadSoon();
    });
}

void TfrmEconomyDkMyWorkArticles::InitFrame()
{
    FillSpecialities(DefaultSpeciality(), false);
    Propose(cbxSpeciality);
    ListOf::InitFrame();
}

void TfrmEconomyDkMyWorkArticles::PrivateUpdate(int value)
{
    ListOf::PrivateUpdate(value);
    if (value != dpAgreements)
        return;
    FillSpecialities(DefaultSpeciality(), false);
    ReloadSoon();
}

void TfrmEconomyDkMyWorkArticles::FillSpecialities(const QString &chosen, bool elseFirst)
{
    FillSpecialityCombo(cbxSpeciality, true);
    if (!SelectSpeciality(cbxSpeciality, chosen) && elseFirst)
        SelectSpeciality(cbxSpeciality, cbxSpeciality->itemData(0).toString());
}

std::vector<DkArticle> TfrmEconomyDkMyWorkArticles::Load()
{
    const WaitCursor wait;
    QString pattern = edtArticleCode->text();
    const Recordset found = TEconomyDk::SearchArticles(SelectedSpecialityType(cbxSpeciality), SelectedSpecialityNr(cbxSpeciality), pattern);
    if (pattern.trimmed() == edtArticleCode->text().trimmed() + '%' && pattern != "%") {
        edtArticleCode->setText(pattern);
        edtArticleCode->setSelection(int(pattern.size()) - 1, 1);
    }
    return FromRows<DkArticle>(found);
}

void TfrmEconomyDkMyWorkArticles::Preview(const DkArticle &row)
{
    ShowArticlePreview(*PreView, ArticleKeyText(row.Key()), dpList);
}

void TfrmEconomyDkMyWorkArticles::Open(const DkArticle &row)
{
    ExecuteCommand(ArticleCommand(mcView, vsView, ArticleKeyText(row.Key())));
}

void TfrmEconomyDkMyWorkArticles::UpdateButtons()
{
    const bool hasRow = Current() && MayChangeArticles();
    GetParty()->UpdateOverViewToolBar(ToolBar(), hasRow, GetModuleID(), hasRow ? 0 : -1);
    if (std::ranges::none_of(Rows.Chosen(), [](const DkArticle *row) { return IsLocal(*row); }))
        Tool("btnDelete")->setEnabled(false);
}

void TfrmEconomyDkMyWorkArticles::btnNewClick()
{
    TZVParamList speciality;
    if (cbxSpeciality->currentIndex() >= 0) {
        speciality.Add("SpecialityType", SelectedSpecialityType(cbxSpeciality));
        speciality.Add("SpecialityNr", SelectedSpecialityNr(cbxSpeciality));
    }
    ExecuteCommand(ArticleCommand(mcNew, vsNew, speciality.GetText()));
}

void TfrmEconomyDkMyWorkArticles::btnDeleteClick()
{
    std::vector<DkArticle> chosen = ChosenRows();
    const bool hadOthers = std::erase_if(chosen, std::not_fn(IsLocal));
    if (chosen.empty())
        return void(MessageDlgDefault(tr("The chosen operation can not be executed since no local articles has been selected!"), mtWarning, mbOK));
    if (hadOthers && MessageDlgHelp(tr("The chosen operation can not be executed for non-local article(s)! Do you want to continue?"), mtWarning,
                                    mbYes | mbNo, {}, mbNo) != mrYes)
        return;
    for (TZVTreeListRow *const row : TreeList->GetCheckedRows())
        row->SetChecked(IsLocal(*Rows.Get(row)));
    const QString one = tr("Do you want to delete selected registration?");
    if (!Confirm(one, chosen.size() == 1 ? one : tr("Do you want to delete %s registrations?")))
        return;
    ChangeRows([&] {
        QString all;
        Recordset stored = TEconomyDk::SearchArticles(chosen[0].specialityType, chosen[0].specialityNr, all);
        int count = 0;
        for (const DkArticle &article : chosen)
            if (stored.Locate("ArticleNr;InconvenienceCode", QVariantList{article.nr, article.inconvenienceCode})) {
                stored.Delete();
                ++count;
            }
        Ask(&IEDkClient::SaveArticles, stored);
        PostArticleChange(Events(), count, "Delete", ArticleKeyText(chosen[0].Key()));
        FillSpecialities(SelectedCode(cbxSpeciality), true);
    });
}

void TfrmEconomyDkMyWorkArticles::Print()
{
    const char *const report = "EconomyDk_Article_List";
    if (TreeList->GetCheckedCount()) {
        PrintArticles(GetParty(), report, CheckedRows());
        return;
    }
    const auto told = ReadForPaper();
    PrintArticles(GetParty(), report, Rows.Records());
}

// View

TfrmEconomyDkViewArticle::TfrmEconomyDkViewArticle(QWidget *parent) : OfModule(parent, tr("View Article (DK)"))
{
    helpContext = 125004;
    SetCanPrint(true);
}

QString TfrmEconomyDkViewArticle::KeyText() const
{
    return ArticleKeyOfParams(TZVModuleParamCommand(GetCommandParams()).GetParamText());
}

Recordset TfrmEconomyDkViewArticle::ShowRow(int)
{
    ShowArticlePreview(*PreView, KeyText(), dpView);
    return TEconomyDk::GetArticle(ParseArticleKeyText(KeyText()));
}

void TfrmEconomyDkViewArticle::UpdateButtons()
{
    ViewFrame::UpdateButtons();
    if (!MayChangeArticles())
        Tool("btnEdit")->setEnabled(false);
}

void TfrmEconomyDkViewArticle::Edit()
{
    ReplaceFrame(*this, ArticleCommand(mcEdit, vsEdit, KeyText()));
}

void TfrmEconomyDkViewArticle::Print()
{
    const DkArticleKey key = ParseArticleKeyText(KeyText());
    PrintArticles(GetParty(), "EconomyDk_Card1", FromRows<DkArticle>(TEconomyDk::GetArticle(key)), FromRows<DkArticleCode>(TEconomyDk::GetArticleCode(key)));
}

#include "moc_dkarticles.cpp"
