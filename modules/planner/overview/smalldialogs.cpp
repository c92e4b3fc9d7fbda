#include "modules/planner/overview/smalldialogs.h"
#include "controls/fields/timepicker.h"
#include "controls/layout.h"
#include "controls/richtext/copiedtext.h"
#include "modules/planner/data/plannercalls.h"

TfrmCancelList::TfrmCancelList(QWidget *owner, const QString &appointments)
    : TZVStoredPosForm(owner, "frmCancelList"), lstTerm(new QListWidget)
{
    setWindowTitle(tr("Reason for cancellation"));
    helpContext = HelpContext(116017);
    lstTerm->setObjectName("lstTerm");
    if (appointments.isEmpty()) {
        setLayout(ui::column(lstTerm, ButtonRow()));
    } else {                            // a group's patients would push the reasons off the screen
        auto *const memAppointments = new QPlainTextEdit(appointments);
        memAppointments->setReadOnly(true);
        memAppointments->setMinimumWidth(480);
        setLayout(ui::column(memAppointments, lstTerm, ButtonRow()));
        lstTerm->setFocus();
    }
    for (Recordset reasons = Ask(&ITmClient::GetCancelReasons); !reasons.Eof(); reasons.Next())
        (new QListWidgetItem(reasons.Text("TermName"), lstTerm))->setData(Qt::UserRole, reasons.Int("TermID"));
    OKButton()->setEnabled(false);
    on(lstTerm, &QListWidget::itemSelectionChanged, this, [this] { OKButton()->setEnabled(GetReasonID() != -1); });
}

int TfrmCancelList::GetReasonID() const
{
    const QListWidgetItem *reason = lstTerm->selectedItems().value(0);
    return reason ? reason->data(Qt::UserRole).toInt() : -1;
}

TFormTemplateOverride::TFormTemplateOverride(QWidget *owner)
    : TZVStoredPosForm(owner, "FormTemplateOverride"), cxColorComboBox1(ui::MakeField<QComboBox>("cxColorComboBox1", {}, ui::Wide::LongChoice)),
      lblHeaderRow(ui::title({})), lblHeaderDate(ui::MakeField<QLabel>("lblHeaderDate")), StartTimePicker(new TZVTimePicker),
      EndTimePicker(new TZVTimePicker), SpinEditSlotDuration(ui::MakeField<QSpinBox>("SpinEditSlotDuration")),
      SpinEditSlotCount(ui::MakeField<QSpinBox>("SpinEditSlotCount"))
{
    using namespace ui;
    setWindowTitle(tr("Template Overide"));
    helpContext = HelpContext(116019);
    useStoredSize = false;
    lblHeaderRow->setObjectName("lblHeaderRow");
    lblHeaderRow->setTextFormat(Qt::PlainText);
    StartTimePicker->setObjectName("StartTimePicker");
    EndTimePicker->setObjectName("EndTimePicker");
    EndTimePicker->setEnabled(false);
    SpinEditSlotDuration->setRange(5, 120);
    SpinEditSlotDuration->setSingleStep(5);
    SpinEditSlotCount->setRange(1, 30);
    QPushButton *const btnClearThis = button("btnClearThis", tr("Set to empty day"));
    setLayout(column(lblHeaderRow, lblHeaderDate,
                     line(tr("Type:"), cxColorComboBox1, stretch()), line(tr("Start time:"), StartTimePicker, stretch()),
                     line(tr("Slot duration:"), SpinEditSlotDuration, stretch()), line(tr("Slot count:"), SpinEditSlotCount, stretch()),
                     line(tr("End time :"), EndTimePicker, stretch()), ButtonRow({.beforeHelp = {btnClearThis}})));
    on(btnClearThis, &QPushButton::clicked, this, [this] { done(emptyDay); });
    on(StartTimePicker, &TZVTimePicker::Change, this, &TFormTemplateOverride::FieldChanged);
    for (QSpinBox *spin : {SpinEditSlotDuration, SpinEditSlotCount}) {
        spin->findChild<QLineEdit *>()->setReadOnly(true);
        on(spin, &QSpinBox::valueChanged, this, &TFormTemplateOverride::FieldChanged);
    }
    ShowBlock();
}

void TFormTemplateOverride::SetStart(DateTime start)
{
    start_ = start;
    lblHeaderDate->setText(QLocale().toString(start.ToQDate(), QLocale::LongFormat));
    ShowBlock();
}

void TFormTemplateOverride::SetSlotDuration(int minutes)
{
    duration_ = std::clamp(minutes, SpinEditSlotDuration->minimum(), SpinEditSlotDuration->maximum());
    ShowBlock();
}

void TFormTemplateOverride::SetSlotCount(int count)
{
    count_ = std::clamp(count, SpinEditSlotCount->minimum(), SpinEditSlotCount->maximum());
    ShowBlock();
}

void TFormTemplateOverride::FieldChanged()
{
    if (showing_ || StartTimePicker->GetIsEmpty())
        return;
    const DateTime start(start_.ToQDate(), StartTimePicker->GetTime());
    const int duration = SpinEditSlotDuration->value(), count = SpinEditSlotCount->value();
    // A change that would carry the block over midnight is taken back.
    if (start.AddMinutes(duration * count) <= start.Day().AddDays(1))
        std::tie(start_, duration_, count_) = std::tuple(start, duration, count);
    ShowBlock();
}

void TFormTemplateOverride::ShowBlock()
{
    const QScopedValueRollback showing(showing_, true);
    if (StartTimePicker->GetIsEmpty() || StartTimePicker->GetTime() != start_.ToQTime())
        StartTimePicker->SetTime(start_.ToQTime());
    SpinEditSlotDuration->setValue(duration_);
    SpinEditSlotCount->setValue(count_);
    EndTimePicker->SetTime(GetEndTime().ToQTime());
}

TSaveNamedPlannerViewDlg::TSaveNamedPlannerViewDlg(QWidget *owner)
    : TZVStoredPosForm(owner, "SaveNamedPlannerViewDlg"), ZVComboBox1(ui::MakeField<QComboBox>("ZVComboBox1", {}, ui::Wide::LongChoice))
{
    using namespace ui;
    setWindowTitle(tr("Save named planner view"));
    helpContext = HelpContext(116016);
    useStoredSize = false;
    AllowTyping(ZVComboBox1);
    const auto mayOverwrite = [this] {
        // The settings tell no letter case apart.
        if (ZVComboBox1->findText(GetName(), Qt::MatchFixedString) < 0
            || MessageDlgDefault(tr("Do you want to overwrite this PlannerView?"), mtConfirmation, mbOK | mbCancel) == mrOk)
            return true;
        done(mrAbort);
        return false;
    };
    setLayout(column(tr("You can save any planner view and give it a name so that you can use it again."),
                     line(tr("Name for planner view:"), ZVComboBox1),
                     ButtonRow({.onOK = mayOverwrite, .okCaption = tr("Save"), .okName = "OKBtn", .cancelName = "CancelBtn", .helpName = "HelpBtn"})));
    OKButton()->setEnabled(false);
    on(ZVComboBox1, &QComboBox::editTextChanged, this, [this] { OKButton()->setEnabled(!GetName().isEmpty()); });
}

void TSaveNamedPlannerViewDlg::AddName(const QString &name)
{
    ZVComboBox1->addItem(name);
    ZVComboBox1->model()->sort(0);
    ZVComboBox1->setCurrentIndex(-1);
}
