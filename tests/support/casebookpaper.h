#pragma once
#include <QPrintPreviewDialog>

// For as long as it lives, the sample printout of casebooks writes into a folder of the test, and its preview is closed.
class CaseBookPaper {
public:
    CaseBookPaper()
    {
        SetDocuments(folder_.path());
        QObject::connect(&closer_, &QTimer::timeout, &closer_, [this] {
            auto *const preview = qobject_cast<QPrintPreviewDialog *>(QApplication::activeModalWidget());
            if (!preview)
                return;
            if (use)
                use(*preview);
            shown += preview->close();
        });
        closer_.start(5);
    }

    int shown = 0;
    std::function<void(QPrintPreviewDialog &preview)> use;              // before it is closed

    QFileInfoList Files() const { return QDir(folder_.path()).entryInfoList({"Journalkopia*.pdf"}, QDir::Files, QDir::Name); }
    QString Text() const { return Files().isEmpty() ? QString() : TextOf(Files().last().filePath()); }

    // A form feed ends each page.
    static QString TextOf(const QString &pdf, const char *as = "-layout")
    {
        QProcess reader;
        reader.start("pdftotext", {as, pdf, "-"});
        reader.waitForFinished();
        return QString::fromUtf8(reader.readAll()).normalized(QString::NormalizationForm_KC);
    }
    static void SetDocuments(const QString &folder)     // one that cannot be written lets the printing fail
    {
        QFile file(QStandardPaths::writableLocation(QStandardPaths::ConfigLocation) + "/user-dirs.dirs");
        if (file.open(QFile::WriteOnly))
            file.write("XDG_DOCUMENTS_DIR=\"" + folder.toUtf8() + "\"\n");
    }

private:
    QTemporaryDir folder_;
    QTimer closer_;
};
