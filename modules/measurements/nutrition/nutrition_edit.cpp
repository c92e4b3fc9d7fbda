#include "modules/measurements/nutrition/nutrition_edit.h"
#include "controls/fields/monthcalendar.h"
#include "controls/fields/typedfield.h"

TfrmNutritionEdit::TfrmNutritionEdit(QWidget *parent)
    : RecordEdit(parent, tr("New Nutrition"), tr("Edit Nutrition")), graph_(new TNutritionGraph),
      ComboBoxOccasion(ui::MakeField<QComboBox>("ComboBoxOccasion", {}, ui::Wide::Date)), NewBtn(ui::button("NewBtn", tr("&New"))),
      DeleteBtn(ui::button("DeleteBtn", tr("&Delete")))
{
    using namespace ui;
    using N = Nutrition;
    helpContext = 30002;
    picksRecords = true;
    graph_->setFixedSize(graph_->sizeHint());
    ComboBoxOccasion->addItem({}, QString());
    for (const auto &[code, text] : TZVNutritionData::Occasions())
        ComboBoxOccasion->addItem(text, code);
    TZVTreeList *const list = RecordList("IntervalList", {{"FromDate", tr("From"), 100, &N::from}, Column<N>("ToDate", tr("To"), 100, &N::to).AutoWidth()});
    list->setFixedHeight(4 * 24);
    IntervalBox = group(tr("Edit Interval"), row(bind("FromDate", tr("&From:"), &N::from), bind("ToDate", tr("&To:"), &N::to)),
                        line(tr("Occasion:"), ComboBoxOccasion),
                        row(bind("BreastMilk", tr("&Breast milk"), &N::breastMilk),
                            bind("MothersMilkSubstitute", tr("&Mother's milk substitute"), &N::substitute)),
                        row(bind("NormalDiet", tr("No&rmal diet"), &N::normalDiet), bind("SpecialDiet", tr("&Special diet"), &N::specialDiet),
                            bind("ADVitamines", tr("&D-vitamines"), &N::vitamines)),
                        row(bind("Other", tr("&Other..."), &N::other), bind(MakeField<QLineEdit>("OtherText", {}, Wide::Name), {}, &N::otherText)),
                        bind(MakeField<QPlainTextEdit>("Comments"), tr("&Comment:"), &N::comment));
    bind.FieldOf(&N::otherText)->setAccessibleName(tr("Other text"));
    QLayout *const beside = column(NewBtn, DeleteBtn);
    beside->setContentsMargins(0, 0, 0, 0);
    SetForm(page(group(tr("Nutrition Graph"), areas(graph_)), group(tr("Add&ed intervals"), areas(row(list, beside))), IntervalBox));
    // Two letters are used twice. Whoever means the vitamines must not lose the period, and whoever means Save must not tick a diet.
    DeleteBtn->setShortcut({});
    bind.FieldOf<QCheckBox>(&N::specialDiet)->setShortcut({});

    on(NewBtn, &QPushButton::clicked, this, [this] {
        AddInterval();
        bind.FieldOf(&N::from)->setFocus();
    });
    on(DeleteBtn, &QPushButton::clicked, this, [this] { RemoveRecord(); });
    for (void (QComboBox::*const chosen)(int) : {&QComboBox::activated, &QComboBox::currentIndexChanged})
        on(ComboBoxOccasion, chosen, this, [this] {
            record.occasion = ComboBoxOccasion->currentData().toString();
            Store();
        });
    auto *const from = bind.FieldOf<TZVDropDownMonthCalendar>(&N::from), *const to = bind.FieldOf<TZVDropDownMonthCalendar>(&N::to);
    // The other day goes along in sight, when one was chosen or its field is left: half a date would drag it behind the user's back.
    for (const auto &[typed, other] : {std::pair(from, to), std::pair(to, from)}) {
        const auto follow = [from, to, typed, other] {
            if (from->IsDateEmpty() || to->IsDateEmpty() || from->GetDate() <= to->GetDate())
                return;
            other->SetDate(typed->GetDate());
            TypedField::Mark(typed, false);
            if (other->hasFocus())                          // what is typed there now takes its place
                other->selectAll();
        };
        on(typed, &TZVDropDownMonthCalendar::PopUpClose, this, follow);
        on(qApp, &QApplication::focusChanged, this, [typed, follow](QWidget *left, QWidget *now) {
            if (left == typed && typed->isVisible() && now && now->window() == typed->window())        // not for a message
                follow();
        });
    }
}

void TfrmNutritionEdit::FillChoices()
{
    birth_ = Module().BirthDate();
    stored_ = Module().GetPatientNutrition();
    graph_->SetBirthDate(birth_);
    DateTime earliest = std::min(birth_, Today());
    for (const Nutrition &period : stored_)                 // its day stands there as it is stored, also when the birth date was corrected since
        earliest = std::min(earliest, period.from);
    for (const auto member : {&Nutrition::from, &Nutrition::to}) {
        TZVMonthCalendar *const calendar = bind.FieldOf<TZVDropDownMonthCalendar>(member)->GetCalendar();
        if (!birth_.IsEmpty())
            calendar->SetMinDate(earliest);
        calendar->SetMaxDate(Today());
    }
}

void TfrmNutritionEdit::InitFrame()
{
    RecordEdit::InitFrame();
    if (IsNew()) {
        const Busy proposal(this);
        AddInterval();
    }
    bind.FieldOf(&Nutrition::from)->setFocus();
}

void TfrmNutritionEdit::AddInterval()
{
    DateTime from = birth_.IsEmpty() ? Today() : birth_;
    if (!rows.IsEmpty())
        from = Module().Read(rows).back().to.AddDays(1);
    else if (!stored_.empty())
        from = std::ranges::max(stored_, {}, &Nutrition::to).to;
    AddRecord();
    record.from = std::min(from, Today()).Day();
    record.to = Today();
    Store();
    ShowRecordNo(rows.RecordCount());
}

void TfrmNutritionEdit::ShowRecord()
{
    RecordEdit::ShowRecord();
    const QSignalBlocker quiet(ComboBoxOccasion);
    ComboBoxOccasion->setCurrentIndex(std::max(ComboBoxOccasion->findData(record.occasion), 0));
    ShowGraph();
}

void TfrmNutritionEdit::StoreInputs()
{
    RecordEdit::StoreInputs();
    ShowGraph();
}

bool TfrmNutritionEdit::MayBeSaved()
{
    for (const auto member : {&Nutrition::from, &Nutrition::to})
        if ((record.*member).IsEmpty())
            return Refuse(member, tr("A period needs both its dates."));
    if (record.to < record.from)                            // saved without leaving the field
        return Refuse(bind.FieldOf(&Nutrition::from)->hasFocus() ? &Nutrition::from : &Nutrition::to, tr("The period ends before it begins."));
    if (!record.other && !record.otherText.isEmpty()) {     // not before: a tick can be taken away by mistake
        record.otherText.clear();
        Store();
    }
    return true;
}

void TfrmNutritionEdit::ShowGraph()
{
    bind.FieldOf(&Nutrition::otherText)->setEnabled(record.other);
    graph_->ClearIntervals();
    for (const Nutrition &period : stored_)
        if (IsNew() || period.id != dataRowID)
            graph_->AddInterval({period});
    for (int number = 1; const Nutrition &period : Module().Read(rows))
        graph_->AddInterval({period, true, number++ == rows.RecNo()});
}

void TfrmNutritionEdit::UpdateButtons()
{
    RecordEdit::UpdateButtons();
    NewBtn->setEnabled(IsNew());
    DeleteBtn->setEnabled(IsNew() && !rows.IsEmpty());
    IntervalBox->setEnabled(!rows.IsEmpty());
}

void TfrmNutritionEdit::PrivateUpdate(int value)
{
    RecordEdit::PrivateUpdate(value);
    graph_->SetColors(TZVNutritionSettings::Load());
}

#include "moc_nutrition_edit.cpp"
