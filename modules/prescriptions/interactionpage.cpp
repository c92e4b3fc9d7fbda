#include "modules/prescriptions/interactionpage.h"
#include "controls/layout.h"
#include "controls/richtext/richview.h"

QStringList TZVInteractionList::DrugIDs() const
{
    QStringList ids;
    for (const InteractionDrug &drug : *this)
        ids << drug.drugID;
    ids.removeAll({});
    return ids;
}

InteractionPage::InteractionPage(std::function<TZVInteractionList()> drugList)
    : DrugList(std::move(drugList)), rvDrug(new TRichView), rvInter(new TRichView), rb1(ui::MakeField<QRadioButton>("rb1", tr("Sort by drug"))),
      rb2(ui::MakeField<QRadioButton>("rb2", tr("Sort by classification")))
{
    using namespace ui;
    rvDrug->setObjectName("rvDrug");
    rvDrug->setVerticalScrollBarPolicy(Qt::ScrollBarAlwaysOff);
    rvDrug->setFixedHeight(4 * rvDrug->fontMetrics().lineSpacing() + 8);
    rvInter->setObjectName("rvInter");
    setLayout(column(rvDrug, row(rb1, rb2), rvInter));
    setFocusProxy(rvInter);
    on(rb2, &QRadioButton::toggled, this, &InteractionPage::Display);
}

void InteractionPage::SetSortOrder(int order)
{
    (order == 1 ? rb2 : rb1)->setChecked(true);
}

void InteractionPage::ShowInteractions(const QString &drug, const QStringList &atcLines, const QList<TZVInteractionItem> &items)
{
    rvDrug->Clear();
    rvDrug->Writer().AddText(drug, rtTitle10Bold, rpDrug);
    for (const QString &line : atcLines)
        rvDrug->Writer().AddText(line, rtText, rpDrug);
    items_ = items;
    Display();
}

void InteractionPage::Display()
{
    std::ranges::stable_sort(items_, [this](const TZVInteractionItem &a, const TZVInteractionItem &b) {
        return rb2->isChecked() ? a.Class().toUpper() > b.Class().toUpper() : a.name.toLower().localeAwareCompare(b.name.toLower()) < 0;
    });
    rvInter->Clear();
    RichWriter writer = rvInter->Writer();
    for (const TZVInteractionItem &item : items_) {
        writer.AddText(' ' + item.Class() + ' ', item.severity == "C" ? rtClassC : item.severity == "D" ? rtClassD : rtTitle10Bold, rpDrug);
        writer.AddText("  " + item.name + ", " + item.form, rtTitle10Bold, -1);
        writer.AddText(item.text, rtText, rpDrug);
        writer.AddText({}, rtText, rpDrug);
    }
    rvInter->moveCursor(QTextCursor::Start);
}

#include "moc_interactionpage.cpp"
