#include "modules/lab/result/result_view.h"
#include "controls/cursors.h"
#include "controls/imagefile.h"
#include "controls/layout.h"
#include "controls/richtext/richpreview.h"
#include "controls/style.h"
#include "core/base/clinicforms.h"
#include "core/base/text.h"
#include "frames/editframebase.h"
#include "modules/lab/lab_codes.h"
#include "modules/lab/lab_data.h"
#include "modules/record/printedrows.h"

namespace {
constexpr int keyStep = 15, leastWidth = 350, roomOfLabels = 230;
constexpr QSize roomOnPaper{640, 600};
}

// The screen has labels beside the values. Paper has no tables in tables, and nothing to click.
struct TViewResult::Sheet {
    bool isPaper;
    std::function<RichWriter(const QString &label)> row;
    std::function<void(const QString &label, const QString &text)> text;
};

TViewResult::TViewResult(TZVParty *party, DataRowID id, int version) : PreView(new TfrmDataRowPreViewRich(this)), party_(party)
{
    setLayout(ui::areas(PreView));
    PreView->OnJump = [this](TRichView *, int attachment, const QString &) { Jump(attachment); };
    PreView->RichView1->installEventFilter(this);
    PreView->RichView1->viewport()->installEventFilter(this);
    Show(id, version);
}

void TViewResult::Show(DataRowID id, int version)
{
    const RecordRows rows = FromLabRows(Ask(&ILab::GetLabResultVersion, id, version));
    CheckPatientOfRow(*party_, rows, RowOwner::Person);
    if (head_.IsOpen() && head_.Int("Version") != rows.Int("Version"))
        folded_.clear();                // another version can have other attachments
    head_ = rows;
    PreView->setHidden(rows.IsEmpty());
    if (rows.IsEmpty())
        return;
    result_ = LabResult::Read(rows);
    Load();
}

void TViewResult::Load()
{
    PreView->setMinimumWidth(leastWidth);
    PreView->BeginUpdate();
    PreView->SetImage(Icon("labresult"));
    PreView->SetCaption(tr("View labresult"));
    PreView->LoadDataRowInfo(head_);
    Write({false, [this](const QString &label) { return PreView->AddTableRow(label); },
           [this](const QString &label, const QString &text) { PreView->AddTextRow(label, text); }});
    PreView->EndUpdate();
}

void TViewResult::Write(const Sheet &sheet) const
{
    const auto unlessEmpty = [&](const QString &label, const QString &text) {
        if (!text.isEmpty())
            sheet.text(label, text);
    };
    // One of thirty values would stand below the edge, and "Sign" above it. Paper is read to its end, and what is withdrawn tells nothing.
    QStringList marked;
    for (const TSampleResultRec &sample : result_.samples)
        for (const TAnaResultRec &one : sample.analyses)
            if (one.IsPathological())
                marked << '*' + JoinFilled({one.analysis, one.result, one.unit}, " ");
    if (!marked.isEmpty() && !sheet.isPaper && result_.status.trimmed() != "D")
        sheet.row(tr("Pathological:")).AddText(marked.join(", "), rtHighLight);
    if (result_.lab)
        sheet.text(tr("From:"), result_.lab->Lines());
    sheet.text(tr("Priority:"), result_.IsUrgent() ? tr("Urgent") : tr("Routine"));
    if (!result_.status.trimmed().isEmpty())
        sheet.text(tr("Status:"), CoEdifactCodes::TextOf(result_.status));
    int attachment = 0;
    for (const TSampleResultRec &sample : result_.samples) {
        sheet.text(tr("Sample:"), sample.Text());
        unlessEmpty(tr("Group Comment:"), sample.groupComment);
        for (const TAnaResultRec &analysis : sample.analyses)
            WriteAnalysis(sheet, analysis, attachment);
    }
    unlessEmpty(tr("Obs. Comment:"), result_.observersComment);
    unlessEmpty(tr("Anamnesis:"), result_.anamnesis);
    unlessEmpty(tr("Medication:"), MedicationText(result_.medication));
    sheet.text(tr("Referred by:"), FrameData()->GetUser(result_.referredBy).name);
    unlessEmpty(tr("Copy to:"), CopyToText(result_.copyTo));
    unlessEmpty(tr("Comment:"), result_.comment);
}

void TViewResult::WriteAnalysis(const Sheet &sheet, const TAnaResultRec &analysis, int &attachment) const
{
    const int style = analysis.IsPathological() ? rtHighLight : rtText;
    const RichTable table = sheet.row(tr("Analysis:")).AddTable(1, 3);
    table.SetWidths(QTextLength::PercentageLength, {33, 33, 33});
    table.SetSpacing(3, 0);
    table.SetBorder(1, Look().grid);
    table.Cell(0, 0).AddText(analysis.IsPathological() ? '*' + analysis.analysis : analysis.analysis, style);
    table.Cell(0, 1).AddText(JoinFilled({analysis.result, analysis.unit}, " "), style);
    table.Cell(0, 2).AddText(analysis.range.isEmpty() ? QString() : '(' + analysis.range + ')', style);

    if (const QString status = analysis.StatusRemark(); !status.isEmpty())
        sheet.row({}).AddText(status, style);

    const auto attach = [&](const QString &folded, const std::function<void(RichWriter &)> &show) {
        const int tag = analysis.resultExtID ? ++attachment : -1;
        const bool isOpen = tag > 0 && !folded_.contains(tag);
        RichWriter writer = sheet.row({});
        if (!sheet.isPaper)
            writer.AddText(isOpen ? tr("Less..") : folded, rtLink, rpText, tag);
        else if (!isOpen)
            writer.AddText(folded);
        if (isOpen)
            show(writer);
    };
    if (!analysis.resultText.isEmpty())
        attach(tr("More... See attached text."), [&](RichWriter &writer) { writer.AddText(analysis.resultText, rtMonoSpace); });
    if (!analysis.resultImage.isEmpty())
        attach(tr("More... See attached image."), [&](RichWriter &writer) {
            try {
                for (int page = 0, pages = 1; page < pages; ++page) {
                    ImageFile file = ReadImageFile(analysis.resultImage, page);
                    QImage &picture = file.image;
                    pages = file.pages;
                    if (sheet.isPaper)
                        picture.setDevicePixelRatio(std::max({1.0, double(picture.width()) / roomOnPaper.width(),
                                                              double(picture.height()) / roomOnPaper.height()}));
                    else                // the text would cut it off; the page scrolls
                        PreView->setMinimumWidth(std::max(PreView->minimumWidth(), picture.width() + roomOfLabels));
                    writer.AddPicture(picture, rpText);
                }
            } catch (const Error &) {
                writer.AddText(tr("The image cannot be shown."));
            }
        });
    if (!analysis.analysisComment.isEmpty())
        sheet.row({}).AddText(analysis.analysisComment, style);
}

void TViewResult::Jump(int attachment)
{
    if (attachment < 1)
        return;
    if (!folded_.remove(attachment))
        folded_ << attachment;
    QScrollArea *const box = ScrollBox();
    const QPoint place = box ? QPoint(box->horizontalScrollBar()->value(), box->verticalScrollBar()->value()) : QPoint();
    Load();
    PreView->RichView1->setFocus();
    if (box)                            // when the page has taken its new height
        QTimer::singleShot(0, box, [box, place] {
            box->horizontalScrollBar()->setValue(place.x());
            box->verticalScrollBar()->setValue(place.y());
        });
}

QScrollArea *TViewResult::ScrollBox() const
{
    for (QWidget *above = parentWidget(); above; above = above->parentWidget())
        if (auto *const box = qobject_cast<QScrollArea *>(above))
            return box;
    return nullptr;
}

// The arrow keys and a drag move the page.
bool TViewResult::eventFilter(QObject *, QEvent *event)
{
    const bool isMouse = event->type() == QEvent::MouseButtonPress || event->type() == QEvent::MouseMove;
    if ((!isMouse && event->type() != QEvent::KeyPress) || !ScrollBox())
        return false;
    QScrollBar *const across = ScrollBox()->horizontalScrollBar(), *const down = ScrollBox()->verticalScrollBar();
    QPoint step;
    if (isMouse) {
        const auto *const mouse = static_cast<QMouseEvent *>(event);
        const QPoint at = mouse->globalPosition().toPoint(), before = std::exchange(grabbed_, at);
        if (event->type() == QEvent::MouseButtonPress || !(mouse->buttons() & Qt::LeftButton) || !(across->maximum() || down->maximum()))
            return false;
        PreView->RichView1->viewport()->setCursor(CursorOf(crDrawHand));
        step = before - at;
    } else {
        const int key = static_cast<QKeyEvent *>(event)->key();
        step = keyStep * QPoint((key == Qt::Key_Right) - (key == Qt::Key_Left), (key == Qt::Key_Down) - (key == Qt::Key_Up));
    }
    across->setValue(across->value() + step.x());
    down->setValue(down->value() + step.y());
    return isMouse || !step.isNull();
}

bool TViewResult::Print(bool direct)
{
    if (head_.IsEmpty())
        return false;
    RichDocument paper;
    std::optional<ClinicForms> forms(std::in_place);
    Write({true, [&](const QString &) { return paper.Writer(); }, [&](const QString &label, const QString &text) {
        paper.Writer().AddText(label + ' ', rtTitle10Bold);
        paper.Writer().AddText(text, rtText, text.contains('\n') ? rpText : -1);
    }});
    forms.reset();
    Recordset fields(QList<FieldDef>{{"Result", FieldType::Blob}});
    fields.AddRow({paper.SaveRTF()});
    TZVReportManager manager(party_, "Lab_ResultCard1");
    const Recordset printed = PrintedRows(manager, fields, head_);
    manager.AddMainDataSet("Lab_Result", printed);
    manager.SetDirectPrint(direct);
    manager.SetKeepLastReport(true);
    return manager.Execute();
}

void OfferResultModes(QToolBar *bar, QAction *button, const char *simpleName, const char *fullName, const std::function<void(QString)> &open)
{
    auto *const menu = new QMenu(bar);
    for (const bool simple : {true, false}) {
        QAction *const mode = menu->addAction(simple ? TViewResult::tr("Simple mode") : TViewResult::tr("Full mode"));
        mode->setObjectName(simple ? simpleName : fullName);
        on(mode, &QAction::triggered, menu, [open, simple] { open(TZVLabData::results + QString(simple ? ":Simple|True" : "")); });
    }
    button->setMenu(menu);
    static_cast<QToolButton *>(bar->widgetForAction(button))->setPopupMode(QToolButton::InstantPopup);
}

bool HasTimeSerie()
{
    return std::ranges::any_of(FrameData()->GetFirstContainerModules(), [](const TZVdaModule *module) { return module->GetModuleID() == miTimeSerie; });
}

QString AnalysisNamesXml(QStringList names)
{
    for (QString &name : names)
        name = "<a>" + EscapeXML(name.trimmed()) + "</a>\r\n";
    names.sort(Qt::CaseInsensitive);
    names.removeDuplicates();
    return names.join(QString());
}

QString AnalysisNamesXml(DataRowID result)
{
    QStringList names;
    for (Recordset each = Ask(&ILab::GetResultAnalyses, result); !each.Eof(); each.Next())
        names << each.Text("Analysis");
    return AnalysisNamesXml(names);
}

void OpenTimeSerie(TZVModuleFrame &frame, const QString &namesXml)
{
    TZVParamList parameters;
    parameters.SetValue("FromLab", namesXml);
    if (!namesXml.isEmpty())
        frame.ExecuteCommand(OpenFrameText(miTimeSerie, mcOverView, vsNone, DataRowID(-1), parameters.GetText()));
}

#include "moc_result_view.cpp"
