#pragma once
#include "reports/page.h"

class QPrinter;

// Which pages are wanted. The report manager shares one among its prints, so that the next dialog offers the last choice.
struct TppPageRequest {
    enum PageSetting { psAll, psSinglePage, psPageList };
    PageSetting setting = psAll;
    QList<int> pages;                   // of a list, in the order in which the user wrote them

    static QList<int> ReadPages(const QString &text);       // "1,3,5-12"; what is no number is passed over
    QString PageText() const;
    QList<int> Wanted(int pageCount, int currentPage) const;
};

struct TppPrinterSetup {
    QString printerName, jobName;       // the name is read by everybody at the queue: no patient's
    int copies = 1;
    bool collation = true;
    std::shared_ptr<QPrinter> printer;  // with the properties that the user has chosen for it
};

// What makes pages: a report, or a file with pages that were laid out before.
class TppProducer {
public:
    virtual ~TppProducer() = default;

    virtual void Start() = 0;           // reads its data as they are now
    virtual int PageCount() = 0;
    virtual Page GetPage(int number) = 0;                   // from 1
    virtual QStringList Faults() const { return {}; }       // of its template, on the pages made so far
    QString remark;                     // stands above each page that has no place for it: a draft, deleted
    Page RemarkedPage(int number);

    enum DeviceType { Printer, ArchiveFile, PDFFile, TextFile };
    DeviceType device = Printer;
    QString fileName;                   // of a device that is a file
    bool showPrintDialog = true, allowPrintToFile = false, allowPrintToArchive = false;
    TppPrinterSetup printerSetup;
    TppPageRequest pageRequest;
    int currentPage = 1;                // that the viewer shows

    bool Print();                       // false when the user stops it, also for what would be missing; throws when the device fails

private:
    bool PrintPages(const std::function<bool(const Page &page)> &next, const std::function<void()> &finish);
};

// How the last print of the program went. Only whole printouts are logged: a list of pages is a second try after a paper jam.
struct LastPrint {
    bool finished = false, pageList = false;
};
const LastPrint &GetLastPrint();

// The printers of this computer; a test puts others in their place.
struct PrinterDoor {
    std::function<QStringList()> names;
    std::function<QString()> standard;
    std::function<void(const TppPrinterSetup &setup, const std::vector<Page> &pages)> print;       // throws when the printer does not take them
    std::function<bool(const QStringList &faults, const QStringList &cut)> mayPrint;               // although something will be missing
};
PrinterDoor &Printers();
QString MissingText(const QStringList &faults, const QStringList &cut);     // for the user
std::shared_ptr<QPrinter> OpenPrinter(const QString &name);
