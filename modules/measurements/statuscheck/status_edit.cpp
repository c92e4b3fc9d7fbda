#include "modules/measurements/statuscheck/status_edit.h"
#include "controls/fields/choicebox.h"
#include "controls/fields/termeditors.h"
#include "controls/lists/datecells.h"
#include "core/facade/statuscheck.h"

namespace {
enum { colName, colValue, colComment, colRemark };
}

TfrmStatusEdit1::TfrmStatusEdit1(QWidget *parent)
    : RecordEdit(parent, tr("New status check"), tr("Edit status check")), cmbTemplateList(ui::MakeField<ChoiceBox>("cmbTemplateList", {}, ui::Wide::Name)),
      StatusGrid(new TZVTreeList), btnDefault(ui::action("btnDefault", tr("S&et default values"), "template"))
{
    using namespace ui;
    helpContext = 20002;
    StatusGrid->setObjectName("StatusGrid");
    StatusGrid->AddColumn({}, 170);
    StatusGrid->AddColumn(tr("Value"), 140).SetInput(CellInput::Text);
    StatusGrid->AddColumn(tr("Comment"), 100).SetInput(CellInput::Memo).SetSingleLine(true).SetAutoWidth(true);
    StatusGrid->AddColumn(tr("Remark"), 60).SetInput(CellInput::Tick);
    StatusGrid->SubTreeList->SetSortByHeader(false);
    StatusGrid->SubTreeList->setFrameShape(QFrame::StyledPanel);
    StatusGrid->setSizePolicy(QSizePolicy::Expanding, QSizePolicy::Expanding);
    StatusGrid->OnCanEdit = [](const TZVTreeListRow *row, int column, CellInput &input) {
        if (column == colValue) {
            input = FrameData()->GetTerm(TermID(row->GetTag()));
            input.maxLength = 250;
        }
        return input.kind != CellInput::ReadOnly;
    };
    SetForm(page(line(tr("Template:"), cmbTemplateList), StatusGrid, bind("memComment", tr("Comment:"), &StatusCheck::comment)), {btnDefault});
    QWidget *const comment = bind.FieldOf(&StatusCheck::comment);
    comment->setFixedHeight(5 * fontMetrics().lineSpacing());
    comment->setSizePolicy(QSizePolicy::Expanding, QSizePolicy::Fixed);        // the spare height is the items'
    on(cmbTemplateList, &ChoiceBox::Settled, this, &TfrmStatusEdit1::ChooseTemplate);
    on(cmbTemplateList, &ChoiceBox::Picked, this, [this] { StatusGrid->setFocus(); });
    on(btnDefault, &QAction::triggered, this, &TfrmStatusEdit1::SetDefaultValues);
    on(StatusGrid, &TZVTreeList::Modified, this, [this] { DataChanged(); });
    on(StatusGrid, &TZVTreeList::CellEdited, this, [this](TZVTreeListRow *row, int column, const QString &before) {
        if (column != colValue || row->GetText(colValue) != before)
            CellEdited(*row, column, before);
    });
    // Enter goes on to the next item, also from one that gets no value.
    const auto goOn = [this] { StatusGrid->SetSelectedRow(StatusGrid->GetSelectedRow() + 1); };
    on(StatusGrid->SubTreeList, &TZVCustomcxTreeList::KeyDown, this, [=](QKeyEvent *key) {
        if (key->key() == Qt::Key_Return || key->key() == Qt::Key_Enter)
            goOn();
    });
    on(StatusGrid->SubTreeList->itemDelegate(), &QAbstractItemDelegate::closeEditor, this, [=](QWidget *, QAbstractItemDelegate::EndEditHint hint) {
        if (hint == QAbstractItemDelegate::SubmitModelCache)
            goOn();
    });
}

void TfrmStatusEdit1::InitFrame()
{
    RecordEdit::InitFrame();
    if (IsNew()) {
        const TZVParamList params = TZVModuleParamCommand(GetCommandParams()).params;
        const QString name = params.GetValue("TermName");
        cmbTemplateList->setCurrentIndex(name.isEmpty() ? cmbTemplateList->findData(params.GetValue("Templateid").toInt()) : cmbTemplateList->findText(name));
        ChooseTemplate();
    }
    if (record.form)
        return StatusGrid->setFocus();
    QTimer::singleShot(0, cmbTemplateList, [box = cmbTemplateList] {
        if (box->isVisible() && box->currentIndex() < 0)
            box->showPopup();
    });
}

void TfrmStatusEdit1::Prepare(RecordRows &opened)
{
    const QSignalBlocker quiet(cmbTemplateList);
    cmbTemplateList->clear();
    cmbTemplateList->setEnabled(IsNew());
    if (!IsNew()) {
        cmbTemplateList->addItem(opened.Text("SectionName"), opened.Int("SectionID"));
        LoadTemplate(opened.Get<TermID>("SectionID"));
        return;
    }
    for (Recordset forms = Ask(&IStatusCheck::GetTemplates, GetParty()->GetCaseBookID()); !forms.Eof(); forms.Next())
        cmbTemplateList->addItem(forms.Text("TermName"), forms.Int("TermID"));
    cmbTemplateList->setCurrentIndex(-1);
}

// The rules belong to the item's term: the template may have changed since the check was written.
Recordset TfrmStatusEdit1::LoadTemplate(TermID form)
{
    Recordset items = Ask(&IStatusCheck::GetTemplateItems, form);
    const auto nameOf = [&](const char *field) { return items.IsNull(field) ? QString() : FrameData()->GetTerm(items.Get<TermID>(field)).termName; };
    rules_.clear();
    for (; !items.Eof(); items.Next())
        rules_[items.Get<TermID>("TermID")] = {nameOf("DefaultValue"), nameOf("RemarkValue")};
    items.First();
    return items;
}

void TfrmStatusEdit1::ChooseTemplate()
{
    const TermID form(cmbTemplateList->currentData().toInt());
    if (!IsNew() || !form || form == record.form)
        return;
    auto back = qScopeGuard([this, before = record.form] { cmbTemplateList->setCurrentIndex(cmbTemplateList->findData(before.value)); });
    if (HasUnsavedChanges() && MessageDlgHelp(tr("The values will be cleared. Continue?"), mtConfirmation, mbYes | mbNo, {}, mbNo) != mrYes)
        return;
    Recordset items(rows.children[0].Fields());
    for (Recordset offered = LoadTemplate(form); !offered.Eof(); offered.Next()) {
        items.Append();
        ToRow(StatusItem{.term = offered.Get<TermID>("TermID"), .name = offered.Text("TermName")}, items);
        items.Set("SortOrder", offered.RecNo() - 1);
        items.Post();
    }
    back.dismiss();
    rows.children = {items};
    record.form = form;
    record.formName = cmbTemplateList->currentText();
    record.comment.clear();
    Store();
    ShowAll();
    DataSaved();
}

void TfrmStatusEdit1::ShowRecord()
{
    RecordEdit::ShowRecord();
    const int current = std::max(StatusGrid->GetSelectedRow(), 0);
    {
        const UpdateLock lock(StatusGrid);
        StatusGrid->Clear();
        for (const StatusItem &item : record.items) {
            TZVTreeListRow *const row = StatusGrid->AddRow(0, false, item.name);
            row->SetTag(item.term.value);
            row->GetCell(colValue)->SetText(item.value);
            row->GetCell(colComment)->SetText(item.comment);
            row->SetTicked(colRemark, item.isRemark);
        }
    }
    StatusGrid->SetSelectedRow(current);
    StatusGrid->setEnabled(!record.items.empty());
    bind.FieldOf(&StatusCheck::comment)->setEnabled(record.form || !IsNew());
}

void TfrmStatusEdit1::UpdateButtons()
{
    RecordEdit::UpdateButtons();
    btnDefault->setEnabled(IsNew() && record.form);
}

// An answer that is no remark by itself leaves the tick of the user.
void TfrmStatusEdit1::CellEdited(TZVTreeListRow &row, int column, const QString &before)
{
    const QString remark = rules_[TermID(row.GetTag())].remark;
    if (const bool isRemark = row.GetText(colValue) == remark; column == colValue && !remark.isEmpty() && isRemark != (before == remark))
        row.SetTicked(colRemark, isRemark);
    StoreItem(row);
}

void TfrmStatusEdit1::StoreItem(const TZVTreeListRow &row)
{
    Recordset &items = rows.children[0];
    items.MoveTo(row.GetIndex() + 1);
    auto item = FromRow<StatusItem>(items);
    if (const TzvTerm &term = FrameData()->GetTerm(item.term); row.GetText(colValue) != term.ShownValue(item.value))
        item.value = term.StoredValue(row.GetText(colValue));
    item.comment = row.GetText(colComment);
    item.isRemark = row.GetTicked(colRemark);
    ToRow(item, items);
    items.Post();
    DataChanged();
}

void TfrmStatusEdit1::SetDefaultValues()
{
    CommitOpenCells(this);
    const TZVCustomcxTreeList *const cells = StatusGrid->SubTreeList;
    const TZVTreeListRow *const begun = cells->indexWidget(cells->currentIndex()) ? StatusGrid->GetFocusedRow() : nullptr;      // with a word that is no value
    for (TZVTreeListRow *row = StatusGrid->GetRow(0); row; row = row->GetNext()) {
        const TermID term(row->GetTag());
        if (rules_[term].standard.isEmpty() || FrameData()->GetTerm(term).inputType != TermInput::SingleValue)
            continue;
        const bool isWritten = !row->GetText(colValue).isEmpty() || !row->GetText(colComment).isEmpty();
        if (isWritten || row->GetTicked(colRemark) || row == begun)                 // or the opposite of the finding would be signed
            continue;
        row->GetCell(colValue)->SetText(rules_[term].standard);
        CellEdited(*row, colValue, {});
    }
    DataChanged();
}

bool TfrmStatusEdit1::MayBeSaved()
{
    if (!record.form && IsNew())
        return ui::Refuse(cmbTemplateList, tr("Choose a template."));
    const Recordset &items = rows.children[0];
    for (TZVTreeListRow *row = StatusGrid->GetRow(0); row; row = row->GetNext())        // a text from before its item was a date stays
        if (items.IsWritten(row->GetIndex(), items.Field(u"ItemValue")) && FrameData()->GetTerm(TermID(row->GetTag())).inputType == TermInput::Date
            && !CheckDateCell(*StatusGrid, row, colValue))
            return false;
    return true;
}

#include "moc_status_edit.cpp"
