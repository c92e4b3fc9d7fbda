#include "modules/measurements/nutrition/nutrition_overview.h"
#include "controls/fields/colorbox.h"

TfrmNutritionOverView::TfrmNutritionOverView(QWidget *parent) : RecordOverview(parent, tr("Nutrition")), graph_(new TNutritionGraph)
{
    using N = Nutrition;
    helpContext = 30001;
    QList<Column<N>> columns{{"FromDate", tr("From"), 80, &N::from}, {"ToDate", tr("To"), 80, &N::to},
                             {"Occasion", tr("Occasion"), 70, &N::from, &TZVNutritionData::OccasionText}};
    for (const NutritionKind &kind : TZVNutritionData::Kinds())
        columns.append({kind.field, kind.caption, 30, kind.given,
                        [given = kind.given](const N &period) { return QString(period.*given ? "X" : ""); }});
    SetColumns(columns + QList<Column<N>>{{"OtherText", tr("Other text"), 70, &N::otherText}, InitColumn(), SignColumn(),
                                          Column<N>("Comment", tr("Comment"), 100, &N::comment,
                                                    [](const N &period) { return period.comment.simplified(); }).AutoWidth()});
    graph_->setFixedHeight(180);
    static_cast<QBoxLayout *>(TreeList->parentWidget()->layout())->insertWidget(0, graph_);
    ShowSlidePanel(ui::column(DateOrder("RBtnDescending", "RBtnAscending"), ui::stretch()));
}

void TfrmNutritionOverView::Fill()
{
    graph_->SetBirthDate(Module().BirthDate());
    RecordOverview::Fill();
}

void TfrmNutritionOverView::UpdateButtons()
{
    RecordOverview::UpdateButtons();
    graph_->LoadIntervals(Rows->Records(), true, Current() ? Current()->id : DataRowID());
}

void TfrmNutritionOverView::PrivateUpdate(int value)
{
    RecordOverview::PrivateUpdate(value);
    graph_->SetColors(TZVNutritionSettings::Load());
}

TfrmNutritionMini::TfrmNutritionMini(QWidget *parent) : RecordMini(parent, tr("Nutrition")), graph_(new TNutritionGraph)
{
    ReloadAlsoOn(amPrivateUpdate);
    graph_->setSizePolicy(QSizePolicy::Ignored, QSizePolicy::Ignored);
    setLayout(ui::areas(graph_));
}

void TfrmNutritionMini::Show()
{
    graph_->SetBirthDate(Module().BirthDate());
    graph_->SetColors(TZVNutritionSettings::Load());
    graph_->LoadIntervals(Module().GetPatientNutrition(), false);
}

TZVNutritionSettingsFrame::TZVNutritionSettingsFrame(QWidget *parent) : RecordSettings(parent, tr("Nutrition"))
{
    using namespace ui;
    using S = TZVNutritionSettings;
    helpContext = 30006;
    QPushButton *const btnReset = button("btnReset", tr("Reset colors"));
    const auto color = [&](const char *name, const QString &caption, QColor S::*member) {
        auto *const box = new ColorComboBox(name);
        on(btnReset, &QPushButton::clicked, box, [=] { box->SetColor(S().*member); });
        return bind(box, caption, member);
    };
    setLayout(column(group(tr("Intervals"), color("cmbFocused", tr("Focused"), &S::InterFocCol), color("cmbEditable", tr("Editable"), &S::InterEditCol),
                           color("cmbNonEditable", tr("Non-editable"), &S::InterNonEditCol)),
                     group(tr("Graph"), color("cmbBackground", tr("Background"), &S::GraphBkgCol),
                           color("cmbTextAndLines", tr("Text and lines"), &S::GraphTAndLCol)),
                     row(btnReset), stretch()));
}

#include "moc_nutrition_overview.cpp"
