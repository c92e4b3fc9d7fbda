#pragma once
#include "reports/pagefile.h"
#include "reports/producer.h"

// Shows and prints pages that were laid out before: a filled form, the result of a report.
class TppArchiveReader : public TppProducer {
public:
    void SetArchiveFileName(const QString &name) { file_ = name.isEmpty() ? nullptr : std::make_unique<PageFileReader>(name); }     // throws PageFileError

    void Start() override {}
    int PageCount() override { return file_ ? file_->PageCount() : 0; }
    Page GetPage(int number) override { return file_->ReadPage(number); }

private:
    std::unique_ptr<PageFileReader> file_;
};
