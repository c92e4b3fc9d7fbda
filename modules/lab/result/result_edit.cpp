#include "modules/lab/result/result_edit.h"
#include "controls/fields/typedfield.h"
#include "controls/pickpage.h"
#include "modules/lab/catalogpage.h"
#include "modules/lab/lab_codes.h"
#include "modules/lab/lab_pages.h"
#include "modules/lab/result/result_samples.h"

using namespace ui;

namespace {
enum { tabAnalyses, tabAnamnesis, tabCopyTo };

QWidget *Pane(QLayout *contents)
{
    auto *const pane = new QWidget;
    pane->setLayout(contents);
    contents->setContentsMargins({});
    return pane;
}
}

TfrmLabResultEdit::TfrmLabResultEdit(QWidget *parent)
    : LabEdit(parent, LabCatalog::forResults, tr("New lab result"), tr("Edit lab result")), catalogPage_(new LabCatalogPage(catalog, false)),
      samples_(new LabSamplesPage(catalog)), copyTo_(new LabCopyToPage), AdvGrMedi(new LabMedicationGrid(tr("From"), tr("To"))),
      cmbStatus(new CodeComboBox("cmbStatus", CoEdifactCodes::Create())), cmbPriority(new CodeComboBox("cmbPriority", CoExamCodes::PriorityCodes())),
      cmbReferredBy(new LabUserBox("cmbReferredBy")), btnAddAna(button("btnAddAna", tr("Add >>"))), btnRemoveAna(button("btnRemoveAna", tr("<< Remove")))
{
    helpContext = 4009;
    header_ = MakeHeader();
    SetForm(ForPicking(page(header_, MakeWorkPanel())));
    AddTools();

    const auto changed = [this] { DataChanged(); };
    bind_.OnChanged(this, changed);
    for (const QComboBox *const box : std::initializer_list<QComboBox *>{cmbStatus, cmbPriority, cmbReferredBy})
        on(box, &QComboBox::currentIndexChanged, this, changed);
    on(AdvGrMedi, &TZVTreeList::Modified, this, changed);
    on(copyTo_, &LabCopyToPage::Modified, this, changed);
    on(samples_, &LabSamplesPage::Modified, this, changed);
    on(samples_, &LabSamplesPage::ShownChanged, this, [this] { UpdatePanes(); });
    on(pgcResult, &QTabWidget::currentChanged, this, [this] { UpdatePanes(); });
    on(btnAddAna, &QPushButton::clicked, catalogPage_, &LabCatalogPage::Add);
    on(btnRemoveAna, &QPushButton::clicked, samples_, &LabSamplesPage::Remove);
    on(catalogPage_, &LabCatalogPage::ChoiceChanged, this, [this] { btnAddAna->setEnabled(catalogPage_->CanAdd()); });
    on(catalogPage_, &LabCatalogPage::Picked, this, [this](const TAnaCataRec &offered) { samples_->Add(offered, GetParty()->GetDate()); });
}

QWidget *TfrmLabResultEdit::MakeHeader()
{
    const Item comment = bind_("memComment", tr("Comment:"), &LabResult::comment);
    comment.widget->setFixedHeight(2 * 24);
    QWidget *const header = Pane(column(row(line(tr("Laboratory:"), cmbLab), bind_("edtLID", tr("LID:"), &LabResult::lid, Wide::LongChoice), stretch()),
                                        row(line(tr("Status:"), cmbStatus), line(tr("Priority:"), cmbPriority), stretch()), comment));
    header->setSizePolicy(QSizePolicy::Preferred, QSizePolicy::Maximum);
    return header;
}

QWidget *TfrmLabResultEdit::MakeWorkPanel()
{
    const auto memo = [this](const char *name, const QString &caption, auto member) {
        QWidget *const field = bind_(name, {}, member).widget;
        field->setMinimumHeight(2 * 24);
        return above(caption, field);
    };
    AdvGrMedi->setMinimumHeight(24 + 3 * 20);
    pgcResult->setObjectName("pgcResult");
    pgcResult->addTab(samples_, tr("S&elected analyses"));
    pgcResult->addTab(TabPage(column(memo("memAnamnes", tr("Anamnesis:"), &LabResult::anamnesis), above(tr("Medication:"), AdvGrMedi),
                                     line(tr("Referred by:"), cmbReferredBy), memo("memObsComment", tr("Obs. Comment:"), &LabResult::observersComment))),
                      tr("Anamnesis, medication e.d."));
    pgcResult->addTab(copyTo_, tr("Copy to"));
    catalogPane_ = Pane(row(catalogPage_, column(stretch(), btnAddAna, btnRemoveAna, stretch())));
    catalogPane_->hide();
    auto *const halves = new QHBoxLayout;
    halves->addWidget(catalogPane_, 1);
    halves->addWidget(pgcResult, 1);
    QWidget *const panel = Pane(halves);
    panel->setMinimumHeight(310);
    panel->setSizePolicy(QSizePolicy::Expanding, QSizePolicy::Ignored);
    return panel;
}

void TfrmLabResultEdit::AddTools()
{
    ToolBar()->addSeparator();
    AddTool("btnDelete", tr("&Delete "), "delete", [this] { samples_->Remove(); });
    AddTool("btnCatalog", tr("P&ick from register"), "keywords", [this] {
        if (TypedField::Check(samples_))        // what is picked gets the day of the sample
            OpenCatalog(catalogPane_->isHidden());
    })->setToolTip(tr("Show catalog"));
    AddTool("btnStructure", tr("Hide result s&tructure"), nullptr, [this] {
        showsStructure_ = !showsStructure_;
        UpdatePanes();
    });
    AddTool("btnHeader", tr("Hide &header"), nullptr, [this] {
        header_->setVisible(header_->isHidden());
        UpdatePanes();
    });
    AddTool("btnDelImage", tr("Delete image"), "delete", [this] { samples_->DeleteImage(); });
}

void TfrmLabResultEdit::InitFrame()
{
    LabEdit::InitFrame();
    OpenCatalog(IsNew() && !result_.orderID && HasCatalog());
}

void TfrmLabResultEdit::FillChoices()
{
    cmbReferredBy->LoadUsers(*GetParty());
}

void TfrmLabResultEdit::Open()
{
    std::optional<LabOrder> order;
    if (!FindAnsweredOrder(order))
        return;
    result_ = LabResult::Read(rows);
    const LabRecord *const withLab = order ? static_cast<LabRecord *>(&*order) : IsNew() ? nullptr : &result_;
    if (!LoadLabs(withLab, {tr("No labs"), tr("No analysis-register"), mtError}))
        return;
    if (order) {
        result_.orderID = order->id;
        result_.priority = order->priority;
        result_.comment = order->comment;
        result_.anamnesis = order->anamnesis;
        result_.referredBy = order->referredBy;
        result_.medication = order->medication;
        result_.samples = SamplesToAnswer(*order, GetParty()->GetDate());
    } else if (IsNew()) {
        result_.priority = CoExamCodes::routine;
    }
    if (withLab)
        cmbReferredBy->SelectUser(result_.referredBy);
    bind_.ApplySizes(rows);
    bind_.Show(result_);
    cmbStatus->SetCode(result_.status);
    cmbPriority->SetCode(result_.priority);
    AdvGrMedi->Show(result_.medication);
    copyTo_->Show(rows.children[lcCopyTo]);
    samples_->ApplySizes(rows);
    samples_->Show(result_.samples);
}

void TfrmLabResultEdit::ShowCatalog()
{
    catalogPage_->ShowCatalog();
    samples_->ShowFocused();            // the locations are those of the catalogue
}

bool TfrmLabResultEdit::HasAnalyses() const
{
    return !samples_->Samples().empty();
}

void TfrmLabResultEdit::DropAnalyses()
{
    samples_->Show({});
}

// One either picks analyses or writes their values: there is no room for both.
void TfrmLabResultEdit::OpenCatalog(bool open)
{
    catalogPane_->setVisible(open);
    showsStructure_ |= open;
    pgcResult->setCurrentIndex(tabAnalyses);
    for (const int tab : {tabAnamnesis, tabCopyTo})
        pgcResult->setTabVisible(tab, !open);
    UpdatePanes();
    open ? catalogPage_->setFocus() : samples_->setFocus();
}

void TfrmLabResultEdit::UpdatePanes()
{
    const bool picks = !catalogPane_->isHidden(), onAnalyses = pgcResult->currentIndex() == tabAnalyses;
    samples_->ShowPanes(showsStructure_, !picks);
    btnRemoveAna->setEnabled(HasAnalyses());
    Tool("btnDelete")->setEnabled(HasAnalyses() && onAnalyses);         // not what is out of sight
    Tool("btnCatalog")->setEnabled(HasCatalog());
    Tool("btnCatalog")->setText(picks ? tr("&Input results") : tr("P&ick from register"));
    Tool("btnStructure")->setEnabled(!picks && pgcResult->currentIndex() != tabAnamnesis);
    Tool("btnStructure")->setText(showsStructure_ ? tr("Hide result s&tructure") : tr("Show result s&tructure"));
    Tool("btnHeader")->setText(header_->isHidden() ? tr("Show &header") : tr("Hide &header"));
    Tool("btnDelImage")->setVisible(!picks && onAnalyses && samples_->ShowsImage());
}

bool TfrmLabResultEdit::Check()
{
    if (!HasAnalyses()) {
        MessageDlgDefault(tr("Analysis required"), mtError, mbOK);
        return false;
    }
    if (AdvGrMedi->CheckDates())
        return true;
    OpenCatalog(false);
    pgcResult->setCurrentIndex(tabAnamnesis);
    AdvGrMedi->setFocus();
    return false;
}

void TfrmLabResultEdit::Write(RecordRows &copy)
{
    LabResult result = result_;
    bind_.Read(result);
    result.lid = result.lid.trimmed();
    result.status = cmbStatus->GetCode();
    result.priority = cmbPriority->GetCode();
    result.referredBy = cmbReferredBy->GetUser();
    ToRow(result, copy);
    WriteSamples(copy, samples_->Samples());
    copy.children[lcMedication] = Rewritten(copy.children[lcMedication], AdvGrMedi->Read());
    copy.children[lcCopyTo] = Rewritten(copy.children[lcCopyTo], copyTo_->Read());
}

#include "moc_result_edit.cpp"
