#include "modules/cases_groups/cases/case_dialogs.h"
#include "controls/fields/monthcalendar.h"
#include "framework/macrodialogs.h"

using namespace ui;

CaseStepDialog::CaseStepDialog(QWidget *owner, const char *name, const QString &caption, int help) : TZVStoredPosForm(owner, name)
{
    setWindowTitle(caption);
    helpContext = HelpContext(help);
}

void CaseStepDialog::SetForm(const char *okName, const QString &refusal, Items fields)
{
    const auto check = [this, refusal] {
        return refusal.isEmpty() || !bind.FieldOf<QLineEdit>(&CaseStep::name)->text().isEmpty() || bind.Refuse(&CaseStep::name, refusal, mtConfirmation);
    };
    QVBoxLayout *const all = MakeColumn(fields);
    all->addLayout(ButtonRow({.onOK = check, .okName = okName, .helpName = "ButtonHelp"}));
    setLayout(all);
    bind.FieldOf(&CaseStep::name)->setFocus();
}

Item CaseStepDialog::NameField()
{
    const Item field = bind("edtName", tr("Name:"), &CaseStep::name, Wide::Page);
    SetFieldSize(bind.FieldOf(&CaseStep::name), 100);
    return field;
}

Item CaseStepDialog::StatusField()
{
    const auto choice = [this](const char *name, int status) { return bind(name, TZVCaseData::StatusText(status), &CaseStep::status, status); };
    return line(tr("&Status"), choice("rdoActive", caseActive), choice("rdoPending", casePending), choice("rdoEnded", caseEnded));
}

Item CaseStepDialog::ModuleField(CaseBookID caseBook, bool kindFirst, QPushButton *add, QPushButton *clear)
{
    kindFirst_ = kindFirst;
    edtModule_ = MakeField<QLineEdit>("edtModule", {}, Wide::Page);
    edtModule_->setReadOnly(true);
    edtModule_->setFocusPolicy(Qt::NoFocus);
    edtModule_->setMinimumWidth(int(Wide::LongChoice));
    on(add, &QPushButton::clicked, this, [this, caseBook] {
        TfrmMacroCommand chooser(this);
        chooser.SetFilterKind(ckCaseBook);
        chooser.SetCommandSource(caseBook);
        if (chooser.ShowModal() != mrOk)
            return;
        command_ = chooser.GetSelectedCommand();
        ShowCommand(chooser.GetSelectedModule(), chooser.GetSelectedCaption());
    });
    on(clear, &QPushButton::clicked, this, [this] {
        command_.clear();
        edtModule_->clear();
    });
    return line(tr("Module:"), edtModule_, add, clear);
}

void CaseStepDialog::ShowCommand(const QString &moduleCaption, const QString &kindCaption)
{
    edtModule_->setText(kindFirst_ ? kindCaption + ' ' + moduleCaption : moduleCaption + ' ' + kindCaption);
}

bool CaseStepDialog::Edit(CaseStep &step)
{
    bind.Show(step);
    command_ = step.command;
    if (edtModule_) {
        QString moduleCaption, kindCaption;
        ParseMacroCaption(command_, moduleCaption, kindCaption);
        ShowCommand(moduleCaption, kindCaption);
    }
    if (ShowModal() != mrOk)
        return false;
    bind.Read(step);
    step.command = command_;
    if (const auto *const date = findChild<TZVDropDownMonthCalendar *>(); date && date->IsDateEmpty())
        step.date = EmptyDate;
    return true;
}

TZVNewOccasion::TZVNewOccasion(QWidget *owner) : CaseStepDialog(owner, "ZVNewOccasion", tr("Occasion"), 124011)
{
    SetForm("btnOK", tr("Give the occasion a name"),
            {NameField(), bind("calDate", tr("Date:"), &CaseStep::date), StatusField(), bind("chkDeviation", tr("Set Deviation"), &CaseStep::deviation),
             bind("memComment", tr("Comment:"), &CaseStep::comment)});
}

TZVActivity::TZVActivity(QWidget *owner, CaseBookID caseBook) : CaseStepDialog(owner, "ZVActivity", tr("Activity"), 124009)
{
    SetForm("btnOk", tr("Give the activity a name"),
            {NameField(), bind("calDate", tr("Date:"), &CaseStep::date), StatusField(), bind("chkDeviation", tr("Set deviation"), &CaseStep::deviation),
             ModuleField(caseBook, true, button("btnModule", tr("&Add Module")), button("btnClearModule", tr("&Clear Module"))),
             bind("memComment", tr("Comment:"), &CaseStep::comment)});
}

TfrmTemplates::TfrmTemplates(QWidget *owner) : CaseStepDialog(owner, "frmTemplates", tr("Case template"), 124013)
{
    SetForm("btnOk", {}, {NameField(), bind("memDescription", tr("Description:"), &CaseStep::comment)});
}

TfrmOccasionTemplate::TfrmOccasionTemplate(QWidget *owner) : CaseStepDialog(owner, "frmOccasionTemplate", tr("Occasion"), 124012)
{
    SetForm("btnOk", {}, {NameField(), bind("memComment", tr("Description:"), &CaseStep::comment)});
}

TfrmActivityTemplate::TfrmActivityTemplate(QWidget *owner, CaseBookID caseBook) : CaseStepDialog(owner, "frmActivityTemplate", tr("Activity"), 124010)
{
    SetForm("btnOk", {}, {NameField(), ModuleField(caseBook, false, button("ButtonAdd", tr("&Add module")), button("ButtonClear", tr("Cl&ear module"))),
                          bind("memComment", tr("Description:"), &CaseStep::comment)});
}

TfrmOverviewComment::TfrmOverviewComment(QWidget *owner, const QString &comment, std::function<void(const QString &)> store)
    : TZVStoredPosForm(owner, "frmOverviewComment")
{
    setWindowTitle(tr("Case comment"));
    helpContext = HelpContext(124001);
    auto *const memComment = MakeField<QPlainTextEdit>("memComment");
    memComment->setAccessibleName(windowTitle());
    SetFieldValue(memComment, comment);
    setLayout(column(memComment, ButtonRow({.onOK = [memComment, store = std::move(store)] { return store(FieldText(memComment)), true; },
                                            .okCaption = tr("&Ok"), .cancelCaption = tr("&Cancel"), .helpCaption = tr("&Help"), .okName = "btnOk"})));
}

#include "moc_case_dialogs.cpp"
