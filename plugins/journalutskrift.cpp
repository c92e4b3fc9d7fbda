#include <QtWidgets>

// Prints the order to copy a casebook: whose, which, and for whom. A real printout asks the clinic's server for the records, with the
// ticket. The client calls it with the texts below, each with a zero at its end; 0 means that nothing was printed.
extern "C" int Run(const char16_t *patients, const char16_t *ticket, const char16_t *host, const char16_t *caseBook, const char16_t *unit, const char16_t *receiver,
                   const char16_t *modules, const char16_t *comment)
{
    const std::pair<const char *, const char16_t *> lines[] = {{"Mottagare", receiver}, {"Patienter", patients}, {"Journal", caseBook}, {"Moduler", modules}, {"Enhet", unit},
                                                               {"Server", host}, {"Kommentar", comment}};
    QString text = "<h1>Journalkopia</h1><table cellpadding='4'>";
    for (const auto &[caption, value] : lines)
        text += QString("<tr><td>%1</td><td>%2</td></tr>").arg(QString::fromUtf8(caption), QString::fromUtf16(value).toHtmlEscaped());
    QTextDocument document;
    document.setHtml(text + "</table>");
    const QDir folder(QStandardPaths::writableLocation(QStandardPaths::DocumentsLocation));
    folder.mkpath(".");
    QSaveFile file(folder.filePath("Journalkopia " + QDateTime::currentDateTime().toString("yyyy-MM-dd HHmmss") + ".pdf"));
    if (!*ticket || !file.open(QFile::WriteOnly))
        return 0;
    QPdfWriter writer(&file);
    document.print(&writer);
    return file.commit();
}
