#include "shell/printing/reportdialogs.h"
#include "controls/layout.h"
#include "controls/lists/treelist.h"
#include "core/base/dates.h"
#include "core/facade/errors.h"
#include "core/facade/report.h"
#include "core/session/party.h"

TZVReportDialog::TZVReportDialog() : TZVStoredPosForm(nullptr, "ReportDialog"), lbReportList_(new QListWidget)
{
    setWindowTitle(tr("Print"));
    helpContext = HelpContext(103);
    lbReportList_->setObjectName("lbReportList");
    auto *btnPrint = ui::button("btnPrint", tr("&Print"));
    btnDesign_ = ui::button("btnDesign", tr("&Design"));
    btnPrint->setDefault(true);
    setLayout(ui::column(lbReportList_,
                         ButtonRow({.cancelCaption = tr("Close"), .okName = nullptr, .cancelName = "btnClose",
                                    .first = {btnPrint, btnDesign_}})));
    on(btnPrint, &QPushButton::clicked, this, [this] {
        if (const QListWidgetItem *item = lbReportList_->currentItem(); item && print_)
            print_(item->data(Qt::UserRole).toInt(), item->text());
        done(mrOk);
    });
    on(btnDesign_, &QPushButton::clicked, this, [this] { done(mrYes); });
}

void TZVReportDialog::AddReport(int reportDef, const QString &name)
{
    auto *item = new QListWidgetItem(name, lbReportList_);
    item->setData(Qt::UserRole, reportDef);
    if (lbReportList_->count() == 1)
        lbReportList_->setCurrentRow(0);
}

TZVReportAdminDialog::TZVReportAdminDialog(const TZVParty &party, Mode mode, const QString &reportName, Handler handler)
    : TZVStoredPosForm(nullptr, "ReportAdminDialog"), party_(party), mode_(mode), reportName_(reportName), handler_(std::move(handler)),
      lvRepo_(new TZVTreeList),
      cbxHideInactive_(new QCheckBox(tr("Hide inactive")))
{
    setWindowTitle(mode == Forms ? tr("Forms design") : tr("Edit printouts"));
    helpContext = HelpContext(102);
    lvRepo_->setObjectName("lvRepo");
    lvRepo_->AddColumn(tr("Name"), 200).SetAutoWidth(true);
    lvRepo_->AddColumn(tr("State"), 75);
    lvRepo_->AddColumn(tr("Changed"), 90);
    cbxHideInactive_->setObjectName("cbxHideInactive");
    const auto add = [this](const char *name, const QString &caption, auto handler, bool needsEntry = true) {
        QPushButton *button = ui::button(name, caption);
        button->setAutoDefault(false);
        on(button, &QPushButton::clicked, this, handler);
        if (needsEntry)
            forEntry_ << button;
        return button;
    };
    auto *btnDesign = add("btnDesign", tr("&Design"), &TZVReportAdminDialog::Design), *btnEdit = add("btnEdit", tr("&Edit"), &TZVReportAdminDialog::Edit);
    auto *btnPrint = add("btnPrint", tr("Print"), [this] { handler_(Current().id, Current().name, true, nullptr); });
    auto *btnNew = add("btnNew", tr("&New"), [this] { AddNew({}); }, false), *btnCopy = add("btnCopy", tr("New &copy"), [this] { AddNew(Current()); });
    auto *btnDelete = add("btnDelete", tr("De&lete"), &TZVReportAdminDialog::Delete);
    auto *btnClose = add("btnClose", tr("Close"), &QDialog::reject, false), *btnHelp = add("btnHelp", tr("Help"), &TZVStoredPosForm::ShowHelp, false);
    setLayout(ui::column(ui::row(lvRepo_, ui::column(btnDesign, btnEdit, btnPrint, btnNew, btnCopy, btnDelete, ui::stretch())),
                         cbxHideInactive_, ui::buttons(btnClose, btnHelp)));
    if (!PositionRestored())
        resize(620, 420);
    on(cbxHideInactive_, &QCheckBox::toggled, this, [this] { Load(0); });
    on(lvRepo_->SubTreeList, &TZVCustomcxTreeList::FocusedNodeChanged, this, [this](const TZVTreeListRow *row) {
        for (QPushButton *const button : std::as_const(forEntry_))
            button->setEnabled(row);
    });
    Load(0);
}

void TZVReportAdminDialog::Load(int selected)
{
    const TZVFrameData &session = *party_.GetFrameData();
    const auto facade = CoReport::CreateRemote(session.host);
    const UpdateLock lock(lvRepo_);
    lvRepo_->Clear();
    entries_.clear();
    for (Recordset rows = mode_ == Forms ? facade->GetForms(session.ticket) : facade->GetReportDefs(session.ticket, reportName_); !rows.Eof(); rows.Next()) {
        const Entry entry{rows.Int(0), rows.Text(1), rows.Bool("Active")};
        if (cbxHideInactive_->isChecked() && !entry.active)
            continue;
        entries_ << entry;
        TZVTreeListRow *row = lvRepo_->AddRow(0, false, entry.name);
        row->GetCell(1)->SetText(entry.active ? tr("Active") : QString());
        row->GetCell(2)->SetText(DateToDisplayString(false, rows.Date("Modified")));
    }
    Select(selected);
}

void TZVReportAdminDialog::Select(int index)
{
    for (QPushButton *button : std::as_const(forEntry_))
        button->setEnabled(!entries_.isEmpty());
    if (entries_.isEmpty())
        return;
    lvRepo_->SetSelectedRow(std::clamp(index, 0, int(entries_.size()) - 1));
    lvRepo_->SubTreeList->setFocus();
}

TZVReportAdminDialog::Entry TZVReportAdminDialog::Current() const
{
    return entries_.value(lvRepo_->GetSelectedRow());
}

Recordset TZVReportAdminDialog::Find(int id) const
{
    const TZVFrameData &session = *party_.GetFrameData();
    const auto facade = CoReport::CreateRemote(session.host);
    return mode_ == Forms ? facade->GetForm(session.ticket, id) : facade->GetReportDef(session.ticket, id);
}

Recordset TZVReportAdminDialog::Read(int id) const
{
    const Recordset record = Find(id);
    if (record.IsEmpty())
        throw Error(tr("Somebody else has deleted it in the meantime."));
    return record;
}

void TZVReportAdminDialog::Save(const Recordset &record) const
{
    const TZVFrameData &session = *party_.GetFrameData();
    const auto facade = CoReport::CreateRemote(session.host);
    mode_ == Forms ? facade->SaveForm(session.ticket, record) : facade->SaveReportDef(session.ticket, record);
}

// Without a template the designer could not open: there is nothing to save. After an error, such as a session that has ended meanwhile,
// the question comes again: hours of work would be gone.
bool SaveDesigned(QObject *owner, const QByteArray &designed, const std::function<void()> &save)
{
    bool saved = false;
    while (!saved && !designed.isEmpty() && MessageDlgDefault(TZVReportAdminDialog::tr("Do you want to save changes?"), mtConfirmation, mbYes | mbNo) == mrYes)
        guarded(owner, [&] {
            save();
            saved = true;
        });
    return saved;
}

void TZVReportAdminDialog::AddDesigned(const QString &name, bool active, const QByteArray &designed) const
{
    Recordset record = Find(0);
    record.Append();
    if (mode_ == Printouts)
        record.Set("ReportName", reportName_);
    record.Set(mode_ == Forms ? "FormName" : "Name", name);
    record.Set("Active", active);
    record.Set(mode_ == Forms ? "Form" : "Template", QVariant(designed));
    record.Post();
    Save(record);
}

void TZVReportAdminDialog::Design()
{
    const int index = lvRepo_->GetSelectedRow();
    const Entry entry = Current();
    const char *const field = mode_ == Forms ? "Form" : "Template";
    Recordset record = Read(entry.id);
    QByteArray designed;
    handler_(entry.id, entry.name, false, &designed);
    const auto save = [&] {
        record.Set(field, QVariant(designed));
        record.Post();
        try {
            Save(record);
        } catch (const FacadeError &error) {        // hours of work on both sides: neither is written over
            if (!error.IsRowChanged() && error.Number() != erNoRecordAffected)
                throw;
            AddDesigned(entry.name, false, designed);       // of two active ones everybody who prints would have to choose
            MessageDlgDefault(tr("Somebody else has changed or deleted it in the meantime.\r\nWhat you have designed is stored as a new one, which is not active yet."),
                              mtInformation, mbOK);
        }
    };
    if (SaveDesigned(this, designed, save))
        Load(index);
    Select(index);
}

void TZVReportAdminDialog::Edit()
{
    const int index = lvRepo_->GetSelectedRow();
    const Entry entry = Current();
    TZVRepoPropDlg dialog(this, entry.name, entry.active);
    if (dialog.ShowModal() == mrOk) {
        Recordset record = Read(entry.id);
        record.Edit();
        record.Set(mode_ == Forms ? "FormName" : "Name", dialog.GetName());
        record.Set("Active", dialog.GetActive());
        record.Post();
        Save(record);
        Load(index);
    }
    Select(index);
}

// Empty, or beginning as the model: that stays as it is.
void TZVReportAdminDialog::AddNew(const Entry &model)
{
    const int index = lvRepo_->GetSelectedRow();
    TZVRepoPropDlg dialog(this, model.name, model.active);
    if (dialog.ShowModal() != mrOk)
        return;
    QByteArray designed;
    handler_(model.id, dialog.GetName(), false, &designed);
    if (!SaveDesigned(this, designed, [&] { AddDesigned(dialog.GetName(), dialog.GetActive(), designed); }))
        return Select(index);
    Load(0);
    Select(int(std::ranges::max_element(entries_, {}, &Entry::id) - entries_.begin()));     // the list is in the order of the names
}

void TZVReportAdminDialog::Delete()
{
    if (MessageDlgCaption({}, tr("Do you want to delete selected printout?"), mtConfirmation, mbYes | mbNo, {}, mbNo) != mrYes)
        return;
    Recordset record = Read(Current().id);
    record.Delete();
    try {
        Save(record);
    } catch (const FacadeError &error) {
        if (mode_ != Forms || error.Number() != erNoRecordAffected)
            throw;
        MessageDlgDefault(tr("Cannot delete form"), mtError, mbOK);
    }
    Load(0);
}

TZVRepoPropDlg::TZVRepoPropDlg(QWidget *owner, const QString &name, bool active)
    : TZVStoredPosForm(owner, "RepoPropDlg"), edtRepoName_(new QLineEdit(name)), cbxActive_(new QCheckBox(tr("Active")))
{
    setWindowTitle(tr("Printouts"));
    helpContext = HelpContext(101);
    edtRepoName_->setObjectName("edtRepoName");
    ui::SetFieldSize(edtRepoName_, 100);
    cbxActive_->setObjectName("cbxActive");
    cbxActive_->setChecked(active);
    setLayout(ui::column(ui::line(tr("Name:"), edtRepoName_), cbxActive_, ButtonRow()));
}
