#pragma once
#include "framework/toolframe.h"
#include "reports/archivereader.h"

class TppViewer;

// The pages of a report in a file.
class TRpPlugInView : public QWidget {
    Q_OBJECT

public:
    explicit TRpPlugInView(QWidget *parent = nullptr);

    void ShowArchive(const QString &fileName);
    void Print();                                       // with a choice of files, without a preview

private:
    TppArchiveReader reader_;
    TppViewer *const viewer_;
};

// What a report plug-in has made. The file is the frame's.
class TfrmReportPluginView : public TZVToolFrame {
    Q_OBJECT

public:
    explicit TfrmReportPluginView(QWidget *parent);
    ~TfrmReportPluginView() override;

    void InitFrame() override;
    void Print() override;

private:
    TRpPlugInView *const view_;
    QString archiveFile_, templateName_;
};
