#include "modules/sickleave/swedish/sicklist_view.h"
#include "controls/layout.h"
#include "controls/recordheader.h"
#include "controls/richtext/columns.h"
#include "controls/richtext/richpreview.h"
#include "controls/style.h"
#include "core/base/clinicforms.h"
#include "core/base/library.h"
#include "core/session/codenumber.h"
#include "core/session/toolbuttons.h"
#include "formats/xml/xmltransform.h"
#include "frames/rowcommand.h"
#include "frames/web/webview.h"
#include "framework/customsettings.h"
#include "modules/sickleave/swedish/certificate.h"
#include "modules/sickleave/swedish/sicklist_dialogs.h"

namespace {
QByteArray StyleSheet(const QString &version, bool compressed)
{
    const QString name = compressed ? "ZRKSickListXSLComp" : "ZRKSickListXSL";
    QByteArray sheet;
    if (ReadLibraryEntry({}, name + version.trimmed(), sheet) != LibraryRead && ReadLibraryEntry({}, name + "2007_1", sheet) != LibraryRead)
        throw Error(TfrmSickListView::tr("Function LoadLibrary failed: Zrkresource.dll"));
    return sheet;
}

// The browser has a tab stop at every eighth blank: results would stand below another day. Until the text is HTML, signs tell how wide the
// cells of a table are.
constexpr QChar cellWidth(0xE000), cellBegin(0xE001), cellEnd(0xE002);

QString WithCells(const QString &text)
{
    constexpr int room = 600;
    QStringList lines = FoldedTable(QString(text).remove('\r').split('\n'), room);
    const QList<int> columns = ColumnsOf(lines);
    for (QString &line : lines) {
        QStringList cells = line.split('\t');
        for (qsizetype i = 0; i + 1 < cells.size() && IsRow(line); ++i)
            cells[i] = cellWidth + QString::number(columns[i] - columns.value(i - 1)) + cellBegin + cells[i] + cellEnd;
        line = IsRow(line) ? cells.join(QString()) : line;
    }
    return lines.join('\n');
}

void MarkCells(const TXMLDocument &document)
{
    for (QList<TXMLNode> left{document.DocumentElement()}; !left.isEmpty();) {     // however deep
        const TXMLNode node = left.takeLast();
        const TXMLNodeList inside = node.ChildNodes();
        if (inside.Count() == 1 && inside.Items(0).NodeName() == "#text" && node.NodeText().contains('\t'))
            node.SetNodeText(WithCells(node.NodeText()));
        for (const TXMLNode child : inside)
            if (child.IsElement())
                left << child;
    }
}

QString InBody(QString html, const QString &first, const QString &last)
{
    if (const qsizetype body = html.indexOf("<body"); body >= 0)
        html.insert(html.indexOf('>', body) + 1, first);
    else
        html.prepend(first);
    const qsizetype end = html.lastIndexOf("</body>");
    return html.insert(end < 0 ? html.size() : end, last);
}
}

QString CertificateHtml(const SickList &certificate, bool compressed)
{
    QString more;
    if (!certificate.comment.isEmpty())     // not a text area, which would scroll
        more = QString("<table border=\"0\" class=\"part\"><tr><td valign=\"top\"><span class=\"header\">%1</span></td></tr>"
                       "<tr><td valign=\"top\"><div class=\"text\" style=\"white-space: pre-wrap\">%2</div></td></tr></table>")
                   .arg(TfrmSickListView::tr("Kommentar:"), WithCells(certificate.comment).toHtmlEscaped());
    if (certificate.deleted)
        more += QString("<div style=\"position: absolute; width: 514px; top: 50px; font: bold 90px tahoma, sans-serif; color: red; "
                        "opacity: 0.6; text-align: center;\"><H1 style=\"font-size: inherit\">%1</H1></div>").arg(TfrmSickListView::tr("Deleted"));
    more += QString("<style>@media screen { body, td, .header, .header250, .header400 { background-color: %1; color: %2 } "
                    ".part { border-color: %3 } } body { border-style: none }</style>")
                .arg(Look().base.name(), Look().text.name(), Look().hairline.name());
    const TXMLDocument document = LoadCertificateXML(certificate.xmlData);
    MarkCells(document);
    static const QRegularExpression cell(cellWidth + QString("(\\d+)") + cellBegin);
    return InBody(TransformXML(document, StyleSheet(certificate.certificateVersion, compressed)), {}, more)
        .replace(cell, "<span style=\"display: inline-block; width: \\1px\">").replace(cellEnd, "</span>");
}

TfrmSickListView::TfrmSickListView(QWidget *parent) : RecordView(parent, tr("View Sickleave (SV)"), new QWidget), WebBrowser1(new WebView)
{
    helpContext = 14004;
    WebBrowser1->setObjectName("WebBrowser1");
    workSpace->setLayout(ui::areas(PreView, WebBrowser1));
    PreView->setSizePolicy(QSizePolicy::Preferred, QSizePolicy::Maximum);
    WebBrowser1->setSizePolicy(QSizePolicy::Expanding, QSizePolicy::Expanding);

    QAction *const btnExtend = ui::action("btnExtend", tr("Extend"), "repeat");
    SetToolTag(btnExtend, ttNewFromSelected);
    btnToggleView = ui::action("btnToggleView", tr("View compressed"), "filter");
    for (QAction *const tool : {btnExtend, btnToggleView})
        ui::AddTool(ToolBar(), tool);
    on(btnExtend, &QAction::triggered, this, [this] { ReplaceFrame(*this, OpenFrameText(GetModuleID(), mcNew, vsNew, dataRowID, "Extend")); });
    on(btnToggleView, &QAction::triggered, this, [this] {
        SetCompressed(!compressed_);
        WebBrowser1->ShowHtml(CertificateHtml(shown_, compressed_));
        WebBrowser1->setFocus();
    });
}

void TfrmSickListView::InitFrame()
{
    RecordView::InitFrame();
    WebBrowser1->setFocus();        // the arrow keys scroll the page; in the header they would bring an older version
}

void TfrmSickListView::LoadUserSettings(TRegItem *settings)
{
    RecordView::LoadUserSettings(settings);
    SetCompressed(TZVCustomSettings(settings).Read<TZVSickListSettings>().compressedView);
}

void TfrmSickListView::SetCompressed(bool on)
{
    compressed_ = on;
    btnToggleView->setText(on ? tr("View all") : tr("View compressed"));
}

void TfrmSickListView::ShowVersion(int version)
{
    const WaitCursor wait;
    const RecordRows record = Module().GetRow(dataRowID, version);
    if (record.IsEmpty())
        return CloseFrame();
    Module().CheckPatient(record);
    shown_ = FromRow<SickList>(record);
    PreView->BeginUpdate();
    PreView->SetImage(Module().GetImage());
    PreView->SetCaption(Module().GetCaption());
    PreView->LoadDataRowInfo(record);
    PreView->EndUpdate();
    frmNotatInfo1->LoadFromRecordset(record);
    UpdateButtons();
    QString html;
    const auto show = qScopeGuard([&] { WebBrowser1->ShowHtml(html); });       // a version that cannot be read must not look like the one before
    html = CertificateHtml(shown_, compressed_);
}

QString TfrmSickListView::PrintedHtml() const
{
    const ClinicForms forms;
    const TZVPatient &patient = GetParty()->GetPatient();
    const TZVPerson &careGiver = GetParty()->workFor, &issuer = FrameData()->GetUser(shown_.ownedBy);
    const auto line = [](const QString &caption, const QString &text) { return "<tr><td>" + (caption + ' ' + text).toHtmlEscaped() + "</td></tr>"; };
    // On paper a former version would pass for what holds now. It may have been changed or deleted at another desk since.
    const RecordRows now = Module().GetRow(dataRowID);
    const int last = now.Int("Version");
    const TZVUnit &unit = FrameData()->GetUnit(shown_.unitID);
    QStringList sender{unit.name, unit.address1, unit.address2, (unit.zipCode + ' ' + unit.city).trimmed(), unit.phoneNumber};
    sender.removeAll(QString());
    SickList certificate = shown_;
    certificate.deleted = now.Bool("Deleted");
    certificate.comment.clear();        // what colleagues note for each other
    const QString former = shown_.version < last ? line(tr("Version %1 of %2").arg(shown_.version).arg(last), {}) : QString();
    // The head of a table comes again on every page, and a whole certificate takes two.
    return InBody(CertificateHtml(certificate, compressed_),
                  "<table class=\"zrkheader\" width=\"100%\"><thead>" + line(tr("Patient:"), patient.name + ", " + IdentityText(patient)) + former
                      + line(tr("Vårdgivare:"), careGiver.name + ", " + careGiver.title)
                      + line(tr("Enhet:"), FrameData()->GetUnit(FrameData()->unitID).name)
                      // The care giver and the unit above are those who print it, perhaps years later.
                      + line(tr("Utfärdat:"), DateToDisplayString(shown_.useTime, shown_.dataDate) + ", " + issuer.name + ", " + issuer.title + ", "
                                                  + sender.join(", "))
                      + "</thead><tr><td>", "</td></tr></table>");
}

void TfrmSickListView::Print()
{
    WebBrowser1->Print(PrintedHtml());
}

#include "moc_sicklist_view.cpp"
