#include "modules/measurements/statuscheck/status_table.h"
#include "controls/fields/monthcalendar.h"
#include "controls/imagelists.h"
#include "controls/layout.h"
#include "controls/richtext/richpreview.h"
#include "core/base/clinicforms.h"
#include "core/base/dates.h"
#include "core/facade/statuscheck.h"

namespace {
void OfferTemplates(TemplateTicks &list, CaseBookID caseBook, const QList<int> &prechosen)
{
    Recordset forms = Ask(&IStatusCheck::GetTemplates, caseBook);
    for (forms.SetSort("TermName ASC"); !forms.Eof(); forms.Next())
        list.Add(forms.Text("TermName"), forms.Int("TermID"), prechosen.contains(forms.Int("TermID")));
}
}

TfrmStatusTable::TfrmStatusTable(QWidget *parent)
    : OfModule(parent, tr("Statuscheck table"), "btnClose", "chkGrpTemplates", 210), cmbView(ui::MakeField<QComboBox>("cmbView", {}, ui::Wide::LongChoice))
{
    helpContext = 20007;
    const auto withValue = [this](std::function<void(DataRowID, int)> work) {
        return [this, work] {
            if (const ValueTable::Value *const value = StrGrid->Current())
                work(value->record, value->version);
        };
    };
    // Also after a refusal: who has read what a colleague has changed can sign or delete it then.
    const auto refreshed = [this] { return qScopeGuard([this] { guarded(this, [this] { Refresh(); }); }); };
    AddTool(ttNew, [this] { OpenFrame(mcNew, vsNew); });
    AddTool(ttEdit, withValue([this](DataRowID id, int) { OpenFrame(mcEdit, vsEdit, id); }));
    AddTool(ttView, withValue([this](DataRowID id, int) { OpenFrame(mcView, vsView, id); }));
    AddTool(ttSign, withValue([=, this](DataRowID id, int version) {
        const auto refresh = refreshed();
        Module().SignRow(id, version);
        PostDataRowSigned(id);
    }));
    AddTool(ttDelete, withValue([=, this](DataRowID id, int version) {
        const StatusCheck check = Module().Read(Module().GetRow(id)).front();       // a column can have values of several
        const QString which = DateToDisplayString(check.useTime, check.dataDate) + "  " + check.formName;
        if (MessageDlgHelp(tr("Do you want to delete selected registration?") + "\r\n\r\n" + which, mtConfirmation, mbOK | mbCancel, {}, mbCancel) != mrOk)
            return;
        const auto deletes = Module().AskToDelete({{id, which}});
        if (!deletes)
            return;
        const auto refresh = refreshed();
        deletes(id, version);
        PostDataRowDeleted(id);
    }));
    OfferSettings();
    cmbView->addItems({tr("One registration/date"), tr("All registrations")});
    ShowSelection(ui::column(ui::above(tr("View:"), cmbView)));
    StrGrid->HintOf = [this](const ValueTable::Value &value) { return values_[value.source].itemComment; };
    on(ZVDropDownFrom, &QLineEdit::editingFinished, this, [this] { CheckDates(ZVDropDownFrom, tr("From date cant be set later then to date")); });
    on(ZVDropDownTo, &QLineEdit::editingFinished, this, [this] { CheckDates(ZVDropDownTo, tr("To date cant be set earlier then from date")); });
}

// After the focus has gone where the user sent it: a message in the middle of that would lose his click.
void TfrmStatusTable::CheckDates(QWidget *left, const QString &message)
{
    if (From() <= To() || std::exchange(isTelling_, true))
        return;
    QMetaObject::invokeMethod(this, [=, this] {
        const QPointer alive = this;
        if (isVisible() && From() > To())
            MessageDlgDefault(message, mtInformation, mbOK);
        if (!alive)
            return;
        left->setFocus();
        isTelling_ = false;
    }, Qt::QueuedConnection);
}

void TfrmStatusTable::FillTemplateList(const QList<int> &prechosen)
{
    OfferTemplates(*templates, GetParty()->GetCaseBookID(), prechosen);
}

ValueTable TfrmStatusTable::BuildTable()
{
    ValueTable table;
    std::map<std::pair<TermID, TermID>, std::vector<int>> rowsOf;       // a form may ask the same twice, as the pulse before and after exercise
    for (const auto &[form, name] : templates->Ticked()) {
        table.rows.push_back({.name = name, .isHeading = true});
        for (Recordset items = Ask(&IStatusCheck::GetTemplateItems, TermID(form)); !items.Eof(); items.Next()) {
            rowsOf[{TermID(form), items.Get<TermID>("TermID")}].push_back(int(table.rows.size()));
            table.rows.push_back({items.Text("TermName")});
        }
    }
    std::vector<StatusValue> values = Module().GetValues();
    std::erase_if(values, [&, from = From(), to = To()](const StatusValue &value) {
        return !rowsOf.contains({value.form, value.term}) || value.dataDate < from || value.dataDate.Day() > to;
    });
    const bool byDay = cmbView->currentIndex() == 0;
    const auto columnOf = [byDay](const StatusValue &value) { return byDay ? value.dataDate.Day().Value() : value.id.value; };
    std::map<std::pair<DataRowID, TermID>, size_t> before;      // values of the term that a check has further up
    for (int i = 0; i < int(values.size()); ++i) {
        const StatusValue &value = values[i];
        const std::vector<int> &rows = rowsOf[{value.form, value.term}];
        const int row = rows[std::min(before[{value.id, value.term}]++, rows.size() - 1)];
        if (!i || columnOf(value) != columnOf(values[i - 1]))
            table.columns.push_back(value.dataDate.Day());
        // Also an item that was left empty: the size of one wound must not stand with the place of another.
        table.Put({.text = value.value, .date = value.dataDate, .record = value.id, .version = value.version, .row = row, .source = i, .isMarked = value.isRemark,
                   .hasComment = !value.itemComment.isEmpty(), .ofOtherCaseBook = value.caseBookID != GetParty()->GetCaseBookID()});
    }
    values_ = std::move(values);
    return table;
}

void TfrmStatusTable::UpdateToolBar()
{
    const ValueTable::Value *const value = StrGrid->Current();
    GetParty()->UpdateOverViewToolBar(ToolBar(), value && !value->ofOtherCaseBook, GetModuleID(), value ? value->record.value : -1);
}

QWidget *TfrmStatusTable::MakePreview(const ValueTable::Value &value)
{
    const RecordRows rows = Module().GetRow(value.record);
    auto preview = std::make_unique<TfrmDataRowPreViewRich>();
    const auto add = [&](const QString &label, const QString &text) {
        if (!text.isEmpty())
            preview->AddTextRow(label + ':', text);
    };
    preview->BeginUpdate();
    preview->SetImage(Module().GetImage());
    preview->SetCaption(Module().Info().caption);
    preview->LoadDataRowInfo(rows);
    for (const StatusCheck &check : Module().Read(rows))
        for (const StatusItem &item : check.items)
            if (item.sortOrder == values_[value.source].sortOrder) {
                add(tr("Template"), check.formName);
                add(tr("Item name"), item.name);
                add(tr("Item value"), item.value);
                add(tr("Item comment"), item.comment);
                add(tr("Comment"), check.comment);
            }
    preview->EndUpdate();
    return preview.release();
}

void TfrmStatusTable::Print()
{
    const auto told = ReadForPaper();
    Recordset printed(QList<FieldDef>{{"Date", FieldType::String, 10}, {"Template", FieldType::String, 100}, {"ItemName", FieldType::String, 100},
                                      {"ItemValue", FieldType::String, 250}, {"ItemComment", FieldType::Memo}, {"RemarkItem", FieldType::String, 10},
                                      {"Rowcomment", FieldType::Memo}, {"RowID", FieldType::Integer}, {"State", FieldType::String, 100}});
    const auto stateOf = [](const StatusValue &value) {
        const QString signature = SignStateText(GetSignStateImageIndex(value.version, value.firstSignedVersion, value.signedBy.value, value.draft));
        return value.isPrivate ? signature + ", " + tr("Private") : signature;
    };
    // Paper cannot show that a day has several checks: it has them all.
    for (const StatusValue &value : StrGrid->Table().columns.empty() ? std::vector<StatusValue>() : values_)
        printed.AddRow({DateOnPaper(false, value.dataDate.Day()), value.formName, value.name, value.value, value.itemComment,
                        value.isRemark ? "-1" : "0",
                        value.comment, value.id.value, stateOf(value)});
    printed.First();
    TZVReportManager manager(GetParty(), "Status_Grid1");
    manager.AddMainDataSet("Status", printed);
    manager.Execute();
}

TZVStatusSettingsFrame::TZVStatusSettingsFrame(QWidget *parent) : OverTimeSettingsFrame(parent, miStatus, tr("Status Check"))
{
    using namespace ui;
    helpContext = 20006;
    setLayout(column(group(tr("Default templates"), line(tr("Casebooks:"), cbxCaseBookNames), line(tr("Template:"), GroupChkListBox)),
                     group(tr("Show"), line(tr("# months back (0 shows everything):"), spStart))));
}

Recordset TZVStatusSettingsFrame::GetCaseBooks()
{
    return Ask(&IStatusCheck::GetCaseBookTypes, FrameData()->unitID);
}

void TZVStatusSettingsFrame::AddTemplates(CaseBookID caseBook, const QList<int> &prechosen)
{
    OfferTemplates(*GroupChkListBox, caseBook, prechosen);
}

#include "moc_status_table.cpp"
