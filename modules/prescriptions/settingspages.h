#pragma once
#include "controls/fields/colorbox.h"
#include "modules/prescriptions/graph.h"
#include "modules/record/recordsettings.h"

// The settings of a module of prescriptions stand on several pages. One of them is that of the graph.
template<class S> class PrescriptionSettings : public RecordSettings<S> {
public:
    QString GetPageCaption(int index) const override { return pages_.value(index).caption; }
    void ShowPage(int index) override
    {
        if (index < 0 || index >= pages_.size())
            throw Error(MedicationGraph::tr("Index out of range"));
        for (const Page &page : pages_)
            page.widget->setVisible(page.widget == pages_[index].widget);
        this->helpContext = pages_[index].help;
    }

protected:
    PrescriptionSettings(QWidget *parent, const QString &caption) : RecordSettings<S>(parent, caption) { this->setLayout(ui::MakeAreas({})); }

    // In the constructor
    void AddPage(const QString &caption, int help, ui::Items fields)
    {
        auto *const page = new QWidget;
        page->setLayout(ui::MakeColumn(fields));
        this->layout()->addWidget(page);
        pages_ << Page{caption, help, page};
        this->subPages = int(pages_.size());
        ShowPage(0);
    }
    void AddGraphPage(int help, const QString &noColor = {})        // which only a module has whose graph always opens at "x 1"
    {
        using Graph = MedicationGraph;
        const auto color = [&](int number, const QString &kind) {
            auto *const box = new ColorComboBox("cxColorCombo" + QString::number(number));
            if (!noColor.isEmpty())
                box->setPlaceholderText(noColor);
            return this->bind(box, kind, GraphSettings::Colors()[number - 1]);
        };
        const auto colors = [&](const QString &title, int first) {
            return ui::MakeGroup(title, {color(first, Graph::tr("Continuous:")), color(first + 1, Graph::tr("When necessary:")),
                                         color(first + 2, Graph::tr("Temporary:"))});
        };
        const auto zoom = [&](const char *name, int times) { return this->bind(name, QString("x %1").arg(times), &S::zoom, times - 1); };
        AddPage(Graph::tr("Graph"), help,
                {colors(Graph::tr("Current:"), 1), colors(Graph::tr("Expired:"), 4),
                 noColor.isEmpty() ? ui::MakeGroup(Graph::tr("Zoom"), {zoom("rdoX1", 1), zoom("rdoX2", 2), zoom("rdoX3", 3)}) : ui::stretch(),
                 ui::stretch()});
    }

private:
    struct Page {
        QString caption;
        int help = 0;
        QWidget *widget = nullptr;
    };
    QList<Page> pages_;
};
