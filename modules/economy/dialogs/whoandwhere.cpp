#include "modules/economy/dialogs/whoandwhere.h"
#include "controls/layout.h"
#include "framework/storedposform.h"
#include "modules/economy/dialogs/datagrid.h"

using namespace ui;

namespace {
class TFormWhoAndWhere : public TZVStoredPosForm {
    Q_DECLARE_TR_FUNCTIONS(TFormWhoAndWhere)

public:
    TFormWhoAndWhere(const IXMLEcModuleCommonSettings &settings, const Recordset &ecUnits, const Recordset &careProviders,
                     const Recordset &units, UserID proposed)
        : TZVStoredPosForm(nullptr, "FormWhoAndWhere"), proposed_(proposed),
          steps_{{{ecUnits, "EcUnitID", settings.EcUnitCaption() + ':', true},
                  {careProviders, "UserID", tr("Resp. care provider:"), settings.ShowLiable()},
                  {units, "UnitID", tr("ZRK unit:"), settings.ShowZRKUnit() && settings.ResetAndPopZRKUnit()}}}
    {
        setWindowTitle(tr("By whom and where"));
        helpContext = HelpContext(113033);
        QFormLayout *const selected = form();
        for (Step &step : steps_)
            if (step.used) {
                step.value = MakeField<QLabel>(step.key);
                step.value->setFont(TextFont(TextStyle::Bold));
                AddRow(selected, line(step.prompt, step.value));
            }
        QPushButton *const back = button("ButtonBack", tr("Back"));
        setLayout(column(group(tr("Selected"), selected), LabelListPrompt, grid_, ButtonRow({.onOK = [this] { return Take(); }, .first = {back}})));
        grid_->OnChoose(this, [this] { Advance(); });
        on(back, &QPushButton::clicked, this, &TFormWhoAndWhere::Back);
        on(grid_->SubTreeList, &TZVCustomcxTreeList::KeyDown, this, [this](QKeyEvent *key) {
            if (key->key() == Qt::Key_Backspace) {
                key->accept();
                Back();
            }
        });
        ShowStep(EcUnit);
        resize(440, 440);
    }

    WhoAndWhere Result() const { return {steps_[EcUnit].id, UserID(steps_[CareProvider].id), UnitID(steps_[Unit].id)}; }

private:
    enum { EcUnit, CareProvider, Unit };
    struct Step {
        Recordset rows;
        const char *key;
        QString prompt;
        bool used;
        QLabel *value = nullptr;
        int id = 0;
    };

    void ShowStep(int step)
    {
        step_ = step;
        steps_[step].id = 0;
        steps_[step].value->clear();
        LabelListPrompt->setText(steps_[step].prompt);
        grid_->Show(steps_[step].rows);
        if (step == CareProvider)
            grid_->Locate("UserID", proposed_.value);
        grid_->setFocus();
    }

    bool Take()
    {
        const TZVTreeListRow *const row = grid_->GetFocusedRow();
        steps_[step_].id = grid_->Current().Int(steps_[step_].key);
        if (row)
            steps_[step_].value->setText(row->GetText(0));
        return row || !grid_->GetRowCount();
    }

    void Advance()
    {
        Take();
        for (int next = step_ + 1; next <= Unit; ++next) {
            Step &step = steps_[next];
            step.rows.SetFilter(QString("EcUnitID = %1").arg(steps_[EcUnit].id));
            step.rows.SetFiltered(true);
            if (step.used && !step.rows.IsEmpty() && (next != CareProvider || proposed_))
                return ShowStep(next);
        }
        accept();
    }

    void Back() { ShowStep(steps_[CareProvider].id ? CareProvider : EcUnit); }

    const UserID proposed_;
    std::array<Step, 3> steps_;
    int step_ = EcUnit;
    QLabel *const LabelListPrompt = MakeField<QLabel>("LabelListPrompt");
    DataGrid *const grid_ = new DataGrid("cxGrid1",
                                         {{{}, {}, 0,
                                           [](const Recordset &row) { return row.Text(row.HasField(u"Name") ? "Name" : "EcUnitName"); }}});
};
}

std::optional<WhoAndWhere> SelectWhoAndWhere(const IXMLEcModuleCommonSettings &settings, const Recordset &ecUnits, const Recordset &careProviders,
                                             const Recordset &units, UserID proposed)
{
    if (!settings.ShowLiable() && !settings.ShowZRKUnit())
        return {};
    TFormWhoAndWhere dialog(settings, ecUnits, careProviders, units, proposed);
    return dialog.ShowModal() == mrOk ? std::optional(dialog.Result()) : std::nullopt;
}
