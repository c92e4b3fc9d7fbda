#pragma once
#include "modules/lab/lab_records.h"

class TZVTreeList;
class TZVTreeListRow;

// One analysis that a laboratory offers.
struct TAnaCataRec {
    QString analysis, specimen, specimenCode, unit, externalCode, infoURL, description;
    Amount cost;
    bool resultOnly = false;
    QStringList locations, locationCodes;
    QList<int> categories;                              // terms
    QList<int> infoTypes;                               // what the laboratory wants to know; places in the catalogue

    static constexpr auto Fields()
    {
        using A = TAnaCataRec;
        return std::tuple{Field{"Analysis", &A::analysis}, Field{"Specimen", &A::specimen}, Field{"SpecimenCode", &A::specimenCode},
                          Field{"Unit", &A::unit}, Field{"ExternalCode", &A::externalCode}, Field{"InfoURL", &A::infoURL},
                          Field{"Description", &A::description}, Field{"Cost", &A::cost}, Field{"ResultOnly", &A::resultOnly}};
    }
};

// A catalogue of a laboratory, with what can be ordered or what can be answered.
class LabCatalog {
public:
    enum Use { forOrders, forResults };
    struct Group {
        QString name, description;
        QList<int> members;                             // places among the analyses
    };

    LabCatalog() = default;                             // of a laboratory that has none
    LabCatalog(int catalog, Use use);
    const TAnaCataRec *Find(const QString &analysis) const;

    // Groups above their analyses; a row of that tree stands for one analysis, or for all of its group.
    void FillGroupTree(TZVTreeList &tree, bool collapsed) const;
    std::vector<TAnaCataRec> AnalysesOf(const TZVTreeListRow *row) const;

    std::vector<TAnaCataRec> analyses;                  // by name
    std::vector<Group> groups;
    std::vector<TZVAddInfoType> infoTypes;
    QMap<int, QString> categories;
    QStringList specimens, locations;                   // sorted; each once, none empty

private:
    QHash<QString, int> places_;
};
