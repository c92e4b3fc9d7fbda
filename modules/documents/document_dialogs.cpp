#include "modules/documents/document_dialogs.h"
#include "controls/fields/monthcalendar.h"
#include "controls/layout.h"
#include "controls/secondclick.h"
#include "controls/uihelpers.h"
#include "core/facade/document.h"
#include "core/session/ask.h"

TZVDocLinc::TZVDocLinc(QWidget *owner, DataRowID parent, const QString &parentCaption)
    : TZVStoredPosForm(owner, "ZVDocLinc"), parent_(parent), lbxLincDoc(new QListWidget), cxTLAllDoc(new TZVTreeList),
      btnAdd(ui::button("btnAdd", tr("&Add"))), btnRemove(ui::button("btnRemove", tr("&Remove")))
{
    using namespace ui;
    setWindowTitle(tr("Linked documents"));
    helpContext = HelpContext(8009);
    lbxLincDoc->setObjectName("lbxLincDoc");
    cxTLAllDoc->setObjectName("cxTLAllDoc");
    cxTLAllDoc->AddColumn(tr("Date"), 107);
    cxTLAllDoc->AddColumn(tr("Name"), 120).SetAutoWidth(true);
    cxTLAllDoc->AddColumn(tr("Address"), 120).SetAutoWidth(true);       // a day can bring two answers of one name
    cxTLAllDoc->SubTreeList->SetSortByHeader(false);
    cxTLAllDoc->setMinimumWidth(420);           // the address is seen at once
    QLabel *const caption = title(parentCaption);
    caption->setObjectName("lblParentDoc");
    caption->setTextFormat(Qt::PlainText);
    setLayout(column(caption,
                     row(above(tr("&Linked documents:"), lbxLincDoc), areas(stretch(), btnAdd, btnRemove, stretch()), above(tr("All &documents:"), cxTLAllDoc)),
                     ButtonRow({.cancelCaption = tr("Close"), .okName = nullptr, .cancelName = "btnClose"})));
    resize(860, 420);
    on(btnAdd, &QPushButton::clicked, this, &TZVDocLinc::Add);
    on(btnRemove, &QPushButton::clicked, this, &TZVDocLinc::Remove);
    on(lbxLincDoc, &QListWidget::itemDoubleClicked, btnRemove, [this] { btnRemove->click(); });
    on(cxTLAllDoc->SubTreeList, &TZVCustomcxTreeList::RowDblClick, btnAdd, [this] { btnAdd->click(); });
    on(cxTLAllDoc->SubTreeList, &TZVCustomcxTreeList::FocusedNodeChanged, this, [this] { btnAdd->setEnabled(bool(Chosen())); });
    LoadLinked();
}

void TZVDocLinc::AddGroup(const QString &caption)
{
    cxTLAllDoc->AddRow(0, true, caption)->SetRowKind(rkGroup);
}

void TZVDocLinc::AddDocument(DataRowID id, const QString &date, const QString &name, const QString &address)
{
    TZVTreeListRow *const row = cxTLAllDoc->AddRow(1, false, date);
    row->GetCell(1)->SetText(name);
    row->GetCell(2)->SetText(address);
    row->SetTag(id.value);
    if (row->GetParent()->GetChildCount() == 1)
        cxTLAllDoc->ExpandRows();
}

DataRowID TZVDocLinc::Chosen() const
{
    const TZVTreeListRow *const row = cxTLAllDoc->GetFocusedRow();
    return DataRowID(row ? row->GetTag() : 0);
}

void TZVDocLinc::LoadLinked()
{
    lbxLincDoc->clear();
    for (Recordset linked = Ask(&IDocument::GetLinkedDocuments, parent_); !linked.Eof(); linked.Next()) {
        const auto id = linked.Get<DataRowID>("DataRowID");
        const Recordset document = Ask(&IDocument::GetDocumentInfo, id)[0];
        (new QListWidgetItem(document.Text("DataDate") + ' ' + document.Text("DocName"), lbxLincDoc))->setData(Qt::UserRole, id.value);
    }
    lbxLincDoc->setCurrentRow(0);
    btnRemove->setEnabled(lbxLincDoc->count());
    btnAdd->setEnabled(false);
}

void TZVDocLinc::Add()
{
    const DataRowID id = Chosen();
    if (id == parent_) {
        MessageDlgDefault(tr("You cannot link the document to itself!"), mtInformation, mbOK);
        return;
    }
    if (Ask(&IDocument::GetParentDocument, id)) {
        if (MessageDlgHelp(tr("This document is already attached to another parentdocument. Do you want to continue?"), mtConfirmation,
                           mbOK | mbCancel, {}, mbCancel) != mrOk)
            return;
    } else if (!Ask(&IDocument::GetLinkedDocuments, id).IsEmpty()) {
        MessageDlgDefault(tr("This document is the parentdocument to other documents!"), mtInformation, mbOK);
        return;
    }
    Ask(&IDocument::SetParentDocument, id, parent_);
    LoadLinked();
}

void TZVDocLinc::Remove()
{
    if (const QListWidgetItem *const item = lbxLincDoc->currentItem()) {
        Ask(&IDocument::SetParentDocument, DataRowID(item->data(Qt::UserRole).toInt()), DataRowID());
        SecondClickGuard::CommandDone();
        LoadLinked();
    }
}

TDocChoose::TDocChoose(QWidget *owner, CaseBookID caseBook, int group)
    : TZVStoredPosForm(owner, "DocChoose"), cbxLinc(ui::MakeField<QCheckBox>("cbxLinc", tr("&Link new document to:"))),
      lblDocName(ui::MakeField<QLabel>("lblDocName")), GroupID(group), cxTLDoc(new TZVTreeList), memDescr(ui::MakeField<QPlainTextEdit>("memDescr"))
{
    using namespace ui;
    setWindowTitle(tr("Select document template"));
    helpContext = HelpContext(8008);
    cxTLDoc->setObjectName("cxTLDoc");
    cxTLDoc->AddColumn({}, 250).SetAutoWidth(true);
    cxTLDoc->SubTreeList->setHeaderHidden(true);
    cxTLDoc->SubTreeList->SetIncSearch(0, true);
    memDescr->setReadOnly(true);
    const auto take = [this] {
        TemplateID = cxTLDoc->GetFocusedRow()->GetTag();
        GroupID = cxTLDoc->GetFocusedRow()->GetParent()->GetTag();
        return true;
    };
    QVBoxLayout *const all = column(cxTLDoc, above(tr("Description:"), memDescr), row(cbxLinc, lblDocName),
                                    ButtonRow({.onOK = take, .cancelCaption = tr("None")}));
    all->setStretch(0, 3);
    all->setStretch(1, 1);
    setLayout(all);
    resize(420, 480);
    OKButton()->setEnabled(false);
    on(cxTLDoc->SubTreeList, &TZVCustomcxTreeList::FocusedNodeChanged, this, [this](const TZVTreeListRow *row) {
        const bool isTemplate = row && row->GetParent();
        memDescr->setPlainText(isTemplate ? std::any_cast<QString>(row->GetObject()) : QString());
        OKButton()->setEnabled(isTemplate);
    });
    on(cxTLDoc->SubTreeList, &TZVCustomcxTreeList::RowDblClick, this, [this] { OKButton()->click(); });

    int chosen = 0;
    for (Recordset groups = Ask(&IDocument::GetTemplateGroups, caseBook); !groups.Eof(); groups.Next()) {
        const int id = groups.Int("DocGroupID");
        TZVTreeListRow *const top = cxTLDoc->AddRow(0, id == group, groups.Text("Name"));
        top->SetTag(id);
        if (id == group)
            chosen = top->GetIndex();
        for (Recordset templates = Ask(&IDocument::GetGroupTemplates, id); !templates.Eof(); templates.Next())
            if (templates.Text("Type").trimmed().isEmpty()) {
                TZVTreeListRow *const row = top->AddChild(templates.Text("Name"));
                row->SetTag(templates.Int("DocTypeID"));
                row->SetObject(templates.Text("Description"));
            }
    }
    cxTLDoc->ExpandRows();
    cxTLDoc->SetSelectedRow(chosen);
}

TfrDocPrOptions::TfrDocPrOptions(Recordset &documents)
{
    using namespace ui;
    auto *const from = MakeField<TZVDropDownMonthCalendar>("dtpFrom"), *const to = MakeField<TZVDropDownMonthCalendar>("dtpTo");
    auto *const descending = MakeField<QRadioButton>("rbDateDesc", tr("Date descending"));
    auto *const ascending = MakeField<QRadioButton>("rbDateAsc", tr("Date ascending"));
    setLayout(areas(group(tr("Document specific"), line(tr("From:"), from), line(tr("To:"), to), row(descending, ascending))));
    descending->setChecked(true);
    documents.SetSort("DataDate DESC");
    to->SetDate(documents.Date("DataDate"));
    documents.Last();
    from->SetDate(documents.Date("DataDate"));

    const auto apply = [=, &documents] {
        const DateTime first = DateOrEmpty(from), last = DateOrEmpty(to);
        documents.SetOnFilterRecord([first, last](const Recordset &row) {
            const DateTime day = row.Date("DataDate").Day();
            return (first.IsEmpty() || day >= first) && (last.IsEmpty() || day <= last);
        });
        documents.SetFiltered(true);
        documents.SetSort(descending->isChecked() ? "DataDate DESC" : "DataDate ASC");
    };
    apply();
    on(from, &QLineEdit::textChanged, this, apply);
    on(to, &QLineEdit::textChanged, this, apply);
    on(descending, &QRadioButton::toggled, this, apply);
}

#include "moc_document_dialogs.cpp"
