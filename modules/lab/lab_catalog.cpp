#include "modules/lab/lab_catalog.h"
#include "controls/lists/rowmodel.h"
#include "core/session/ask.h"

namespace {
QStringList Sorted(QSet<QString> set)
{
    set.remove({});
    const std::vector<QString> texts(set.begin(), set.end());
    QStringList sorted;
    for (const int place : OrderOfTexts(texts))
        sorted << texts[place];
    return sorted;
}
}

LabCatalog::LabCatalog(int catalog, Use use)
{
    auto [offered, places, kinds, groupRows, members, types, asked] = Ask(&ILab::GetLabCatalog, catalog);
    analyses = FromRows<TAnaCataRec>(offered);
    if (use == forOrders)
        std::erase_if(analyses, std::mem_fn(&TAnaCataRec::resultOnly));
    QSet<QString> allSpecimens, allLocations;
    for (int place = 0; place < int(analyses.size()); ++place) {
        places_[analyses[place].analysis] = place;
        allSpecimens << analyses[place].specimen;
    }
    const auto forEach = [this](Recordset &rows, const std::function<void(int place)> &take) {
        const int name = rows.Field(u"Analysis");
        for (rows.First(); !rows.Eof(); rows.Next())
            if (const int place = places_.value(rows.Text(name), -1); place >= 0)
                take(place);
    };

    forEach(places, [&](int place) {
        analyses[place].locations << places.Text("Location");
        analyses[place].locationCodes << places.Text("Code");
        allLocations << places.Text("Location");
    });
    specimens = Sorted(allSpecimens);
    locations = Sorted(allLocations);
    forEach(kinds, [&, term = kinds.Field(u"TermID"), name = kinds.Field(u"TermName")](int place) {
        analyses[place].categories << kinds.Int(term);
        categories[kinds.Int(term)] = kinds.Text(name);
    });

    QHash<int, int> placeOf;
    for (groupRows.First(); !groupRows.Eof(); groupRows.Next())
        if (groupRows.Bool("Active") && groupRows.Bool(use == forOrders ? "OrderGroup" : "ResultGroup")) {
            placeOf[groupRows.Int("GroupID")] = int(groups.size());
            groups.push_back({groupRows.Text("Name"), groupRows.Text("Description")});
        }
    forEach(members, [&](int place) {
        if (const int group = placeOf.value(members.Int("GroupID"), -1); group >= 0)
            groups[group].members << place;
    });

    placeOf.clear();
    for (types.First(); !types.Eof(); types.Next()) {
        placeOf[types.Int("InfoTypeID")] = int(infoTypes.size());
        infoTypes.push_back({types.Text("Name"), types.Text("Code"), types.Text("InfoType"), types.Text("LimitLow"), types.Text("LimitHigh"),
                             types.Text("LimitUnit"), {}, types.Text("Items").remove('\r').split('\n', Qt::SkipEmptyParts)});
    }
    forEach(asked, [&](int place) {
        if (const int type = placeOf.value(asked.Int("InfoTypeID"), -1); type >= 0)
            analyses[place].infoTypes << type;
    });
}

const TAnaCataRec *LabCatalog::Find(const QString &analysis) const
{
    const int place = places_.value(analysis, -1);
    return place < 0 ? nullptr : &analyses[place];
}

void LabCatalog::FillGroupTree(TZVTreeList &tree, bool collapsed) const
{
    if (!tree.GetColCount()) {
        tree.AddColumn({}, 100).SetAutoWidth(true);
        tree.SubTreeList->setHeaderHidden(true);
    }
    {
        const UpdateLock lock(&tree);
        tree.Clear();
        for (int group = 0; group < int(groups.size()); ++group) {
            TZVTreeListRow *const row = tree.AddRow(0, !collapsed, groups[group].name);
            row->SetData(group);
            for (const int member : groups[group].members)
                row->AddChild(JoinFilled({analyses[member].analysis, analyses[member].specimen}))->SetData(member);
        }
    }
    tree.SelectFirstRow();
}

std::vector<TAnaCataRec> LabCatalog::AnalysesOf(const TZVTreeListRow *row) const
{
    std::vector<TAnaCataRec> chosen;
    if (row)
        for (const int place : row->GetParent() ? QList{row->GetData()} : groups[row->GetData()].members)
            chosen.push_back(analyses[place]);
    return chosen;
}
