#include "modules/lab/radiology/structured.h"
#include "controls/basics.h"
#include "controls/fields/termeditors.h"
#include "controls/lists/datecells.h"
#include "controls/lists/treelist.h"
#include "controls/richtext/richpreview.h"
#include "core/base/dates.h"
#include "core/facade/document.h"
#include "frames/framediagnosis.h"
#include "framework/frame.h"
#include "shell/definedmacros.h"
#include "shell/printing/reportmanager.h"

namespace {
const QStringList locationCodes{"N", "L", "R", "B"};
}

void StructuredFrame::PrintRows(const QString &report, const std::vector<std::pair<QString, Recordset>> &rows) const
{
    TZVReportManager manager(party_, report);
    manager.unitID = DocumentInfo.Get<UnitID>("UnitID");        // the answer goes there, whoever prints it again
    if (const AddressID address = Editor().GetAddressID(); address.value > 0)
        manager.SetAddressID(address);
    manager.AddMainDataSet(rows.front().first, rows.front().second);
    for (size_t place = 1; place < rows.size(); ++place)
        manager.AddXDataset(rows[place].first, rows[place].second);
    manager.AddXDataset("DocumentInfo", DocumentInfo);
    manager.Execute();
}

QStringList StructuredFrame::LocationTexts()
{
    return {tr("None"), tr("Left"), tr("Right"), tr("Both")};
}

int StructuredFrame::LocationCodeToIndex(const QString &code)
{
    return std::max(0, int(locationCodes.indexOf(code)));
}

QString StructuredFrame::LocationIndexToCode(int index)
{
    return locationCodes.value(index, locationCodes.first());
}

StructuredEditor::StructuredEditor(QWidget *owner, TZVParty *party, const QString &messageType, bool onlyActiveType)
    : StructuredFrame(owner, party), host_(owner), messageType_(messageType), onlyActiveType_(onlyActiveType)
{
    Active = true;
    on(&changes_, &ui::Changes::Changed, this, [this] { SetModified(); });
    CheckReceiverMessageType();
}

void StructuredEditor::LoadFromStream(const QByteArray &content)
{
    const auto filling = Filling();
    loaded_ = true;
    if (!content.isEmpty())
        Load(content);
}

void StructuredEditor::AddressChanged(AddressID, const Recordset &, const Recordset &)
{
    CheckReceiverMessageType();
    DoCanSendChanged();
}

void StructuredEditor::CheckReceiverMessageType()
{
    receiverAccepts_ = false;
    if (const AddressID address = Editor().GetAddressID(); address.value > 0)
        for (Recordset types = Ask(&IDocument::GetMessageTypes, address); !types.Eof(); types.Next())
            receiverAccepts_ |= types.Text("MsgType") == messageType_ && (types.Bool("Active") || !onlyActiveType_);
}

void StructuredEditor::Watch(std::initializer_list<QWidget *> fields)
{
    for (QWidget *const field : fields)
        changes_.Watch(field);
}

void StructuredEditor::ShareHeight(std::initializer_list<QWidget *> fields, int leastLines)
{
    for (QWidget *const field : fields) {
        field->setMinimumHeight(leastLines * field->fontMetrics().lineSpacing() + 12);
        QSizePolicy policy(QSizePolicy::Expanding, QSizePolicy::Ignored);
        policy.setVerticalStretch(1);
        field->setSizePolicy(policy);
    }
}

void StructuredEditor::OpenLink(const TZVHyperLinkLabel &link) const
{
    TZVURLMacroCommand page;
    page.URL = link.GetURL();
    page.Caption = link.GetCaption();
    if (auto *const frame = qobject_cast<TZVFrame *>(host_); frame && !page.URL.isEmpty())
        frame->ExecuteCommand(page.GetCommandText());
}

QString StructuredEditor::WithAddress(const QString &heading, const QString &address)
{
    return address.trimmed().isEmpty() ? heading : heading + ", " + address;
}

StructuredView::StructuredView(QWidget *owner, TZVParty *party) : StructuredFrame(owner, party), PreView(new TfrmPreViewRich)
{
    PreView->Head->hide();
    PreView->setMinimumWidth(350);
    setLayout(ui::column(PreView, ui::stretch()));
}

void StructuredView::LoadFromStream(const QByteArray &content)
{
    if (content.isEmpty())
        return;
    PreView->BeginUpdate();
    Show(content);                      // half of a damaged one is not shown as if it were the whole
    PreView->EndUpdate();
}

TypedRows::TypedRows(const char *list, const char *add, const char *remove, QPushButton *first)
    : List(new TZVTreeList), remove_(ui::button(remove, tr("Remove")))
{
    List->setObjectName(list);
    List->SubTreeList->SetSortByHeader(false);
    List->setFixedHeight(104);
    QPushButton *const adds = ui::button(add, tr("Add"));
    QVBoxLayout *const buttons = ui::column(adds, remove_, ui::stretch());
    if (first)
        buttons->insertWidget(0, first);
    QLayout *const all = ui::row(List, buttons);
    all->setContentsMargins({});
    setLayout(all);
    setFocusProxy(List);
    setSizePolicy(QSizePolicy::Expanding, QSizePolicy::Fixed);
    remove_->setEnabled(false);

    on(List, &TZVTreeList::Modified, this, [this] { emit Changed(); });
    on(adds, &QPushButton::clicked, this, [this] {
        Append({});
        List->SetSelectedRow(List->GetRowCount() - 1);
        List->EditCell(List->GetFocusedRow(), 0);
        emit Changed();
    });
    on(remove_, &QPushButton::clicked, this, [this] {
        List->CancelCell();
        if (List->GetSelectedRow() >= 0)
            List->DeleteRow(List->GetSelectedRow());
        remove_->setEnabled(List->GetRowCount());
        emit Changed();
    });
}

void TypedRows::Append(const QStringList &texts)
{
    TZVTreeListRow *const row = List->AddRow();
    for (int column = 0; column < texts.size(); ++column)
        row->GetCell(column)->SetText(texts[column]);
    if (!List->GetFocusedRow())
        List->SetSelectedRow(0);
    remove_->setEnabled(true);
}

QList<QStringList> TypedRows::Rows() const
{
    List->CommitCell();
    QList<QStringList> rows(List->GetRowCount());
    for (int row = 0; row < rows.size(); ++row)
        for (int column = 0; column < List->GetColCount(); ++column)
            rows[row] << List->GetRow(row)->GetText(column);
    return rows;
}

TypedRows *MakeDiagnosisRows(const TZVParty &party)
{
    QPushButton *const find = ui::button("ButtonGetDiagnosis", TypedRows::tr("Find..."));
    auto *const rows = new TypedRows("cxTLDia", "ButtonAddDia", "ButtonRemoveDia", find);
    rows->List->AddColumn(TypedRows::tr("Name"), 140).SetAutoWidth(true).SetInput(CellInput::Text);
    rows->List->AddColumn(TypedRows::tr("Code"), 70).SetInput(CellInput::Text);
    ClearNamesOfOthers(rows->List, 1, 0);
    on(find, &QPushButton::clicked, rows, [rows, &party] {
        TFormGetPatDia dialog(rows);
        dialog.FrameDiagnosis1->SetNoDateInCombo(true);
        dialog.LoadDiagnoses(PatientDiagnoses::Of(party, &IDocument::GetPatientDiagnoses));
        if (dialog.ShowModal() != mrOk)
            return;
        rows->Append({dialog.FrameDiagnosis1->GetDiagnosisText(), dialog.FrameDiagnosis1->GetDiagnosisCode()});
        emit rows->Changed();
    });
    return rows;
}

bool CheckDiagnosisNames(const TypedRows &diagnoses)
{
    const QList<QStringList> rows = diagnoses.Rows();
    int lost = 0;
    while (lost < rows.size() && (rows[lost][1].trimmed().isEmpty() || !HasLostName(*diagnoses.List->GetRow(lost), 0)))
        ++lost;
    if (lost == rows.size())
        return true;
    MessageDlgDefault(TypedRows::tr("Diagnosis name must not be empty."), mtError, mbOK);
    // The editor shows this attachment after the refusal, and ends what is open there.
    QTimer::singleShot(0, diagnoses.List, [list = diagnoses.List, lost] {
        BringToFront(list);
        list->EditCell(list->GetRow(lost), 0);
    });
    return false;
}

DateTime ReadAttachmentDate(const QString &text)
{
    DateTime date(QDate::fromString(text.trimmed().section('T', 0, 0), Qt::ISODate));
    return !date.IsEmpty() || TryParseDate(text, date) ? date : EmptyDate;
}

QString AttachmentDateText(DateTime date)
{
    return date.ToQDate().toString(Qt::ISODate);
}

#include "moc_structured.cpp"
