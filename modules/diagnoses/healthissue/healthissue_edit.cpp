#include "modules/diagnoses/healthissue/healthissue_edit.h"
#include "core/base/dates.h"
#include "core/facade/healthissue.h"
#include "framework/customsettings.h"

namespace {
QString ProposedDebut() { return DateTimeToXMLDate(Today()); }

// What is typed takes the place of the proposed day, after a click as after Tab: it would stand as "2026-12-282019".
class GivesWay : public QObject {
public:
    explicit GivesWay(QLineEdit *field) : QObject(field), field_(field) { field->installEventFilter(this); }

protected:
    bool eventFilter(QObject *, QEvent *event) override
    {
        if (event->type() == QEvent::FocusIn)
            wasEntered_ = static_cast<QFocusEvent *>(event)->reason() == Qt::MouseFocusReason;
        else if (event->type() == QEvent::MouseButtonRelease && std::exchange(wasEntered_, false) && !field_->hasSelectedText()
                 && field_->text() == ProposedDebut())
            field_->selectAll();
        return false;
    }

private:
    QLineEdit *const field_;
    bool wasEntered_ = false;           // by this click; the next one places the cursor
};
}

TfrmHealthIssuesEdit::TfrmHealthIssuesEdit(QWidget *parent) : RecordEdit(parent, tr("New health issue"), tr("Edit health issue"))
{
    using namespace ui;
    using H = HealthIssue;
    helpContext = 22002;
    cmbRegisters = MakeField<QComboBox>("cmbRegisters");
    cmbIssueType = MakeField<QComboBox>("cmbIssueType");
    TreeList = SourceList("TreeList");
    SetPickForm(column(group(tr("Health Issues:"), line(tr("Registers:"), cmbRegisters), TreeList)),
                group(tr("Selected health issues:"), RecordList("GridView", {Column<H>("Name", tr("Name"), 100, &H::name).AutoWidth()})),
                button("btnDelete", tr("&Delete")),
                column(bind("edtDebut", tr("Debut:"), &H::startDate, Wide::LongChoice), bind("edtTo", tr("Ended:"), &H::endDate, Wide::LongChoice),
                       bind(cmbIssueType, tr("Issue type:"), &H::issueType),
                       row(bind("rdoPublic", tr("Public"), &H::isPublic, true), bind("rdoNoTracking", tr("Not on tracking"), &H::isPublic, false)),
                       bind("memComment", tr("Comment:"), &H::comment)),
                [this](const TZVTreeListRow &item) {
                    record.name = item.GetText(0);
                    record.itemID = item.GetData();
                    record.listID = cmbRegisters->currentData().toInt();
                    record.startDate = ProposedDebut();
                });
    new GivesWay(bind.FieldOf<QLineEdit>(&H::startDate));
    on(cmbRegisters, &QComboBox::currentIndexChanged, this, [this] {
        if (IsIdle())
            LoadRegister();
    });
}

void TfrmHealthIssuesEdit::LoadUserSettings(TRegItem *settings)
{
    RecordEdit::LoadUserSettings(settings);
    lastRegister_ = TZVCustomSettings(settings).Read<TZVHealthIssueSettings>().lastRegister;
}

void TfrmHealthIssuesEdit::SaveUserSettings(TRegItem *settings)
{
    RecordEdit::SaveUserSettings(settings);
    const TZVCustomSettings node(settings);
    auto stored = node.Read<TZVHealthIssueSettings>();
    if (cmbRegisters->currentIndex() >= 0)
        stored.lastRegister = cmbRegisters->currentData().toInt();
    node.Write(stored);
}

void TfrmHealthIssuesEdit::FillChoices()
{
    const auto fill = [](QComboBox *box, Recordset rows, const char *key, const char *name) {
        for (; !rows.Eof(); rows.Next())
            if (rows.Bool("Active"))
                box->addItem(rows.Text(name), rows.Int(key));
    };
    cmbIssueType->addItem(QString(), 0);
    fill(cmbIssueType, Ask(&IHealthIssue::GetIssueTypes), "TermID", "TermName");
    cmbRegisters->setEnabled(IsNew());
    if (!IsNew())
        return;
    fill(cmbRegisters, Ask(&IAdminHealthIssues::GetRegisters, GetParty()->GetCaseBookID()), "HealthIssuesListID", "Name");
    cmbRegisters->setCurrentIndex(cmbRegisters->findData(lastRegister_));
    LoadRegister();
}

void TfrmHealthIssuesEdit::LoadRegister()
{
    const WaitCursor wait;
    const UpdateLock lock(TreeList);
    TreeList->Clear();
    if (cmbRegisters->currentIndex() < 0)
        return;
    for (Recordset items = Ask(&IAdminHealthIssues::GetRegisterItems, cmbRegisters->currentData().toInt()); !items.Eof(); items.Next())
        if (items.Bool("Active"))
            TreeList->AddRow(0, false, items.Text("Name"))->SetData(items.Int("HealthIssuesItemID"));
    TreeList->SelectFirstRow();
}

// A stored health issue shows its register and its type also when they are no longer offered. One from another clinic has the text of its
// type alone.
void TfrmHealthIssuesEdit::ShowRecord()
{
    RecordEdit::ShowRecord();
    cmbIssueType->setItemText(0, record.issueType ? QString() : record.issueTypeText);
    if (record.issueType && cmbIssueType->findData(record.issueType.value) < 0) {
        const Busy busy(this);
        cmbIssueType->addItem(record.issueTypeText, record.issueType.value);
        bind.Show(record);
    }
    if (!IsNew()) {
        const Busy busy(this);
        cmbRegisters->clear();
        cmbRegisters->addItem(record.registerName, record.listID);
    }
}

void TfrmHealthIssuesEdit::StoreInputs()
{
    const TermID before = record.issueType;
    bind.Read(record);
    if (record.issueType != before)
        record.issueTypeText = cmbIssueType->currentText();
    Store();
}

#include "moc_healthissue_edit.cpp"
