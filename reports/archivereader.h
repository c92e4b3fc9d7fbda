#pragma once
#include "reports/pagefile.h"
#include "reports/producer.h"

// Shows and prints pages that were laid out before: a filled form, the result of a report.
class TppArchiveReader : public TppProducer {
public:
    void SetArchiveFileName(const QString &name) { file_ = name.isEmpty() ? nullptr : std::make_unique<PageFileReader>(name); }     // throws PageFileError

    void Start() override {}
    int PageCount() override { return file_ ? file_->PageCount() : 0; }
    Page GetPage(int number) override
    {
        Page page = file_->ReadPage(number);
        const double edge = 5 * unitsPerMillimeter;         // in the margin that a printer can still reach
        if (!remark.isEmpty())
            TextBlock(remark, PageFont({}, 9, true), 0, false).Draw(page, {edge, edge, page.size.width() - 2 * edge, edge}, Qt::AlignRight, Qt::black);
        return page;
    }

    QString remark;                     // stands above each page: what has become of it since it was laid out

private:
    std::unique_ptr<PageFileReader> file_;
};
