#include "modules/prescriptions/lineseditor.h"
#include "controls/fields/searchfield.h"
#include "controls/fields/termeditors.h"
#include "controls/imagelists.h"
#include "controls/layout.h"
#include "controls/lists/treelist.h"
#include "controls/recordheader.h"
#include "controls/style.h"
#include "frames/addresses/addressformlist.h"
#include "modules/prescriptions/aids/aid_lines.h"
#include "modules/prescriptions/drugseditor.h"
#include "modules/prescriptions/printdialog.h"
#include "modules/record/privacy.h"

LinesEditor::LinesEditor(QWidget *parent, const QString &caption, const QString &send, const QString &print)
    : EditFrameBase(parent, caption), pnlContainer(new QStackedWidget), TreeListDrugArt(new TZVTreeList),
      cxCurrencyAmount(ui::MakeField<QLineEdit>("cxCurrencyAmount")), frmNotatInfo1(new TfrmNotatInfo),
      outputs_(new Outputs(*this, *frmNotatInfo1, send, print))
{
    using Grid = TZVCustomcxTreeList;
    pnlContainer->setObjectName("pnlContainer");
    pnlContainer->setSizePolicy(QSizePolicy::Ignored, QSizePolicy::Ignored);
    pnlContainer->addWidget(new QWidget);               // in front when there is nothing to show
    TreeListDrugArt->setObjectName("TreeListDrugArt");
    TreeListDrugArt->AddColumn({}, 100).SetAutoWidth(true).SetImages(&ImageModule2().Prescription_EditImages12);
    TreeListDrugArt->SubTreeList->setHeaderHidden(true);
    TreeListDrugArt->SubTreeList->setUniformRowHeights(false);         // the strength stands at the end of a long name
    cxCurrencyAmount->setReadOnly(true);
    cxCurrencyAmount->setFocusPolicy(Qt::ClickFocus);
    cxCurrencyAmount->setAlignment(Qt::AlignRight);
    frmNotatInfo1->setObjectName("frmNotatInfo1");
    frmNotatInfo1->SetEditMode(true);
    frmNotatInfo1->SetOnChange([this] { DataChanged(); });

    const auto showFocused = [this] {
        if (QWidget *const line = FocusedLine(); line && IsIdle())
            ShowPage(line);
    };
    on(TreeListDrugArt->SubTreeList, &Grid::Enter, this, showFocused);
    on(TreeListDrugArt->SubTreeList, &Grid::FocusedNodeChanged, this, showFocused);
    on(TreeListDrugArt->SubTreeList, &Grid::KeyDown, this, [this](QKeyEvent *key) {
        if (key->key() != Qt::Key_Delete || !Tool("btnDelete")->isEnabled())
            return;
        key->accept();
        DeleteLine();
    });
}

void LinesEditor::SetPanel(QLayout *panel)
{
    struct Panel : QWidget {
        QSize sizeHint() const override { return minimumSizeHint().expandedTo({leastWidth, 0}); }
        int leastWidth = 220;
    };
    auto *const pnlDrugs = new Panel;
    auto *const pnlBack = new QWidget;
    pnlDrugs->setLayout(panel);
    pnlDrugs->leastWidth = pnlDrugs->sizeHint().width();
    pnlDrugs->setSizePolicy(QSizePolicy::Fixed, QSizePolicy::Preferred);
    auto *const halves = new QHBoxLayout(pnlBack);
    halves->setContentsMargins(0, 0, 0, 0);
    halves->setSpacing(0);
    halves->addWidget(pnlContainer, 1);
    halves->addWidget(pnlDrugs);
    SetPage(pnlBack);
    layout()->addWidget(frmNotatInfo1);
}

// The pages ask the frame also while they lose the focus.
void LinesEditor::DeletePages()
{
    BeginBusy();
    TreeListDrugArt->SubTreeList->disconnect(this);
    for (QObject *const page : pnlContainer->children())
        page->disconnect(this);
    pnlContainer->hide();
    delete pnlContainer;
}

void LinesEditor::ShowPage(QWidget *page)
{
    // The focus of a page that goes would pass on to the list, and that brings its own line to the front.
    if (page != pnlContainer->currentWidget() && pnlContainer->isAncestorOf(focusWidget()))
        setFocus();
    pnlContainer->setCurrentWidget(page);
    if (page != FocusedLine())
        FocusPage(page);
    UpdateButtons();
}

void LinesEditor::FocusLine(int index)
{
    TreeListDrugArt->SetSelectedRow(index);
    if (QWidget *const line = FocusedLine())
        ShowPage(line);
}

// What is typed at once would else go to another drug or article.
void LinesEditor::BeginStored(int sortOrder)
{
    Recordset lines = stored_.children.value(0);
    if (sortOrder > 0 && lines.IsOpen() && lines.Locate("SortOrder", sortOrder) && lines.RecNo() <= TreeListDrugArt->GetRowCount())
        BeginLine(lines.RecNo() - 1);
}

const TZVPerson &LinesEditor::Prescriber() const
{
    return IsNew() ? GetParty()->workFor : FrameData()->GetUser(frmNotatInfo1->GetLiableID());
}

QVariantList LinesEditor::Paper() const
{
    QVariantList says{Prescriber().userDataID.value};
    const Recordset rows = PrintRows();
    for (int row = 0; row < rows.RowCount(); ++row)
        for (int field = 0; field < rows.FieldCount(); ++field)
            if (rows.Fields()[field].name != unprinted)
                says << rows.ValueAt(row, field);
    return says;
}

void LinesEditor::ShowStored(const RecordRows &stored, const QString &caption)
{
    stored_ = stored;
    setWindowTitle(caption);
    for (const QString &tool : newTools)
        ToolBar()->findChild<QAction *>(tool)->setVisible(false);
    cxCurrencyAmount->hide();
    frmNotatInfo1->LoadFromRecordset(stored_);
}

void LinesEditor::UpdateButtons()
{
    if (!GetParty())
        return;
    UpdateNoteButtons(*frmNotatInfo1);
    Tool("btnSearch")->setEnabled(searchPage && !Searches());
    Tool("btnPrescribe")->setEnabled(Searches() && CanPrescribe());
    Tool("btnDelete")->setEnabled(TreeListDrugArt->GetRowCount() > (IsNew() ? 0 : outputs_->cbSend->isEnabled() ? 1 : INT_MAX));
}

template<class DataClass, class Line> void LinesEditorOf<DataClass, Line>::SetPanel(QLayout *panel)
{
    LinesEditor::SetPanel(panel);
    this->AddTool(ttSign, [this] {
        if (Line *const line = FocusedLine(); !line || line->Commit())      // what is still being typed is something to save
            this->SignAndClose([this] { this->Module().SignRow(this->dataRowID, this->frmNotatInfo1->GetVersion()); });
    });
    this->ToolBar()->addSeparator()->setObjectName("btnSeparator2");
}

template<class DataClass, class Line> bool LinesEditorOf<DataClass, Line>::MatchesCommand(const TZVModuleParamCommand &command)
{
    const bool isShown = LinesEditor::MatchesCommand(command);
    if (isShown)
        this->BeginStored(std::exchange(this->Module().ChosenLine, 0));
    return isShown;
}

template<class DataClass, class Line> void LinesEditorOf<DataClass, Line>::AddLine(Line *line)
{
    this->pnlContainer->addWidget(line);
    lines_ << line;
    this->TreeListDrugArt->AddRow();
    on(line, &Line::Modified, this, [this] { this->DataChanged(); });
    on(line, &Line::SummaryChanged, this, [this] { ShowSummary(); });
    ShowSummary();
}

template<class DataClass, class Line> Line *LinesEditorOf<DataClass, Line>::FocusedLine() const
{
    return lines_.value(this->TreeListDrugArt->GetSelectedRow());
}

template<class DataClass, class Line> void LinesEditorOf<DataClass, Line>::DeleteLine()
{
    const int index = int(lines_.indexOf(FocusedLine()));
    if (index < 0)
        return;
    RemoveLine(index);
    LinesChanged();
    if (!this->IsNew())
        this->DataChanged();
    if (!lines_.isEmpty())
        return this->BeginLine(std::max(0, index - 1));
    this->ShowPage(this->searchPage);
    EndPrivate(*this);
    this->DataSaved();
}

template<class DataClass, class Line> void LinesEditorOf<DataClass, Line>::RemoveLine(int index)
{
    const Busy busy(this);
    this->TreeListDrugArt->setFocus();
    this->TreeListDrugArt->DeleteRow(index);
    delete lines_.takeAt(index);
}

// Only one line is in front. What the patient must not have is told in the list as well, or it is saved unseen with the next one.
template<class DataClass, class Line> void LinesEditorOf<DataClass, Line>::ShowSummary()
{
    constexpr int interactionImage = 1, warningImage = 2;
    Amount cost;
    for (int i = 0; i < lines_.size(); ++i) {
        const Line &line = *lines_[i];
        TZVTreeListCell &cell = *this->TreeListDrugArt->GetCell(0, i);
        cell.SetText(line.DisplayName().isEmpty() ? LinesEditor::tr("[New]") : line.DisplayName());
        cell.SetImageIndex(line.HasInteraction() ? interactionImage : line.HasWarning() ? warningImage : -1);
        cell.GetFont().color = line.HasWarning() ? Look().warning : QColor();
        cost += line.GetLineCost();
    }
    this->TreeListDrugArt->SubTreeList->doItemsLayout();        // a longer name needs more lines
    this->cxCurrencyAmount->setText(MoneyText(cost));
}

template<class DataClass, class Line> bool LinesEditorOf<DataClass, Line>::ValidateLines()
{
    if (this->Searches() && !lines_.isEmpty() && !SearchField::IsLeftOnPurpose())
        return false;
    const int focused = this->TreeListDrugArt->GetSelectedRow();
    CommitOpenCells(this);
    for (int i = 0; i < lines_.size(); ++i) {
        this->FocusLine(i);
        if (!lines_[i]->Commit() || !MayBeSaved(*lines_[i]))
            return false;
    }
    this->FocusLine(focused);
    return !lines_.isEmpty();
}

template<class Editor> WithForm<Editor>::WithForm(QWidget *parent, const QString &caption)
    : Editor(parent, caption), EditInfo(ui::MakeField<QLineEdit>("EditInfo")), lblPharmacy(ui::MakeField<QLabel>("lblPharmacy")),
      cmbOutput(ui::MakeField<QComboBox>("cmbOutput")),
      cbShowPSettings(ui::MakeField<QCheckBox>("cbShowPSettings", LinesEditor::tr("Show printer settings")))
{
    on(EditInfo, &QLineEdit::textChanged, this, [this] {
        if (this->TreeListDrugArt->GetRowCount())
            this->DataChanged();
    });
}

template<class Editor> void WithForm<Editor>::ProposeInfo(const QString &information)
{
    if (EditInfo->text() == std::exchange(proposedInfo_, information))
        EditInfo->setText(information);
}

template<class Editor> void WithForm<Editor>::ShowPharmacy(AddressID pharmacy)
{
    lblPharmacy->setText(pharmacy ? TZVAddressFormList(this).GetAddressField(pharmacy, "Called") : QString());
    lblPharmacy->setToolTip(lblPharmacy->text().toHtmlEscaped());
}

template<class Editor> Sent WithForm<Editor>::ShowSent(TMsgDlgType kind)
{
    const Sent sent = this->outputs_->ShowStored(LinesEditor::tr("This prescriptionset has been sent."), kind);
    this->outputs_->cbSend->setEnabled(Output() == outElectronic && (sent.state == Sent::never || sent.waitsFor));
    return sent;
}

template<class Editor> void WithForm<Editor>::AskToSend(bool isElectronic)
{
    Outputs &outputs = *this->outputs_;
    const QString question = LinesEditor::tr("The pharmacy does not have this prescription.") + "\r\n" + LinesEditor::tr("Do you want to send it now?");
    const bool isProposed = outputs.IsProposed(outputs.cbSend);        // else he has agreed, and it could not leave
    outputs.cbSend->setEnabled(isElectronic);
    outputs.cbSend->setChecked(isElectronic);
    outputs.AskAgain(LinesEditor::tr("Would you like to send modified prescriptions ?"), LinesEditor::tr("Do you wish to resend this version ?"),
                     isProposed ? question : QString(), [this](const Sent &sent) { return Refusal(sent); });
}

template<class Editor> bool WithForm<Editor>::WantsPaper() const
{
    return !this->IsPrinted() && (this->IsNew() || MessageDlgDefault(LinesEditor::tr("Would you like to print modified prescriptions ?"),
                                                                    mtConfirmation, mbYes | mbNo) == mrYes);
}

template<class Editor> bool WithForm<Editor>::PrintBy(PaperFormsDialog &dialog)
{
    dialog.alwaysShow = cbShowPSettings->isChecked();
    dialog.prescriber = this->Prescriber().userDataID;
    dialog.mayPrint = [this] { return MayGiveOut(); };
    if (!dialog.Execute())
        return false;
    EditInfo->setText(dialog.header.Text("PrescribersComment"));        // the record says what the paper says
    this->TakePrinted();
    return true;
}

template class LinesEditorOf<MedicationModule, DrugLine>;
template class LinesEditorOf<TZVAidData, TZVAid>;
template class WithForm<LinesEditorOf<TZVAidData, TZVAid>>;
template class WithForm<DrugsEditor>;

#include "moc_lineseditor.cpp"
