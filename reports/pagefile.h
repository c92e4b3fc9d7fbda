#pragma once
#include "core/base/error.h"
#include "reports/page.h"

class PageFileError : public Error {
public:
    using Error::Error;
};

// Laid-out pages in a file, as filled forms and the results of reports are kept: texts with their places, so that they look the same
// after decades. Writing replaces the file only when all pages are in it.
class PageFileWriter {
public:
    explicit PageFileWriter(const QString &fileName);
    void Add(const Page &page);
    void Finish();

private:
    QSaveFile file_;
    int count_ = 0;
};

// Such files also come from other clinics: nothing in them is trusted. Throws PageFileError.
class PageFileReader {
public:
    explicit PageFileReader(const QString &fileName);
    int PageCount() const { return int(pages_.size()); }
    Page ReadPage(int number) const;        // from 1

private:
    QByteArray data_;
    std::vector<QByteArrayView> pages_;
};
