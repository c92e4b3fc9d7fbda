#include "modules/communication/messages/communication_pages.h"
#include "core/base/dates.h"
#include "core/base/momenttext.h"
#include "core/base/msgdialogs.h"
#include "core/facade/communication.h"
#include "core/session/ask.h"
#include "core/session/colours.h"
#include "core/session/framedata.h"
#include "formats/messages/messagetext.h"
#include "framework/storefrom.h"
#include "modules/communication/messages/communication_data.h"
#include <QPrintDialog>
#include <QPrinter>

namespace {
struct MessagePages {
    Q_DECLARE_TR_FUNCTIONS(MessagePages)
};

// An element to a line; a text that is no XML stays as it is.
QString Indented(const QString &text)
{
    if (text.contains("<!DOCTYPE") || HasEndlessTag(text))
        return text;
    QString indented;
    QXmlStreamReader reader(text);
    QXmlStreamWriter writer(&indented);
    writer.setAutoFormatting(true);
    writer.setAutoFormattingIndent(2);
    for (int depth = 0; !reader.atEnd();) {
        reader.readNext();
        depth += reader.isStartElement() - reader.isEndElement();
        if (reader.hasError() || depth > 100)
            return text;
        if (!reader.isWhitespace() && !reader.isStartDocument())
            writer.writeCurrentToken(reader);
    }
    return indented.trimmed();
}

// An attached file is one endless word, and laying that out would stop the program for minutes.
QString InShortLines(const QString &text)
{
    constexpr int longest = 2000, piece = 100;
    QString broken;
    for (const QStringView line : QStringView(text).split('\n')) {
        const qsizetype step = line.size() > longest ? piece : longest;
        for (qsizetype at = 0; at == 0 || at < line.size(); at += step)
            broken.append(line.mid(at, step)).append('\n');
    }
    return broken;
}
}

QString TextOf(const TXMLNode &node, const char *child)
{
    try {
        return node.HasChild(child) ? node.Child(child).NodeText() : QString();
    } catch (const Error &) {
        return {};
    }
}

DateTime SentTime(const ZRKMessage::TXMLEnvelope &envelope)
{
    try {
        const QString created = envelope.Message().Created();
        return created.isEmpty() ? EmptyDate : XMLToDateTime(created);
    } catch (const ConvertError &) {
        return EmptyDate;
    }
}

QString WithSilence(const QString &caption)
{
    const DateTime since = Ask(&ICommunication::GetFolderSilence);
    const QString time = since.Day() == Today() ? QLocale().toString(since.ToQTime(), QLocale::ShortFormat) : DateToDisplayString(false, since);
    return since.IsEmpty() ? caption : MessagePages::tr("%1 - folder not answering since %2").arg(caption, time);
}

QString CreatorName(const Recordset &row)
{
    return FrameData()->GetUser(row.Get<UserDataID>("CreatedBy")).name;
}

QLabel *TextLabel(const QByteArray &name, const QString &text)
{
    QLabel *const label = ui::MakeField<QLabel>(name);
    label->setText(text);
    return label;
}

void SetLabelLook(QLabel *label, bool bold, bool highlighted)
{
    label->setFont(TextFont(bold ? TextStyle::Bold : TextStyle::Normal));
    QPalette palette;
    if (highlighted)
        for (const QPalette::ColorRole role : {QPalette::WindowText, QPalette::Text})       // which one counts depends on the page it is put on
            palette.setColor(role, FrameData()->Colors().Div().GetHighLightTextColor());
    label->setPalette(palette);
}

QLayout *SideBySide(QWidget *left, QWidget *right)
{
    auto *const both = new QHBoxLayout;
    both->setContentsMargins(0, 10, 0, 0);
    both->setSpacing(16);
    both->addWidget(left, 1);
    both->addWidget(right, 1);
    return both;
}

QComboBox *MakeFilter(const char *name)
{
    auto *const filter = ui::MakeField<QComboBox>(name);
    filter->addItem(MessagePages::tr("<All>"));
    return filter;
}

ShownDays::ShownDays() : drDateFrom(ui::MakeField<TZVDropDownMonthCalendar>("drDateFrom")), drDateTo(ui::MakeField<TZVDropDownMonthCalendar>("drDateTo"))
{
    for (TZVDropDownMonthCalendar *const field : {drDateFrom, drDateTo})
        field->SetAllowEmpty(false);
    drDateFrom->SetDate(Today().AddDays(-7));
    drDateTo->SetDate(Today());
}

TfrmCommunication_XML::TfrmCommunication_XML(const char *name)
{
    setObjectName(name);
    setReadOnly(true);
    setFrameShape(QFrame::NoFrame);
    setTabChangesFocus(true);
    setTextInteractionFlags(Qt::TextSelectableByMouse | Qt::TextSelectableByKeyboard);
}

void TfrmCommunication_XML::ShowXML(const QString &text)
{
    const WaitCursor wait;
    setPlainText(InShortLines(Indented(WithoutCredentials(StripElementContent(text, "ZRKCasebook")))));
}

void TfrmCommunication_XML::Print()
{
    const QPointer alive = this;
    QPrinter printer(QPrinter::HighResolution);
    if (QPrintDialog(&printer, window()).exec() == QDialog::Accepted && alive)
        PrintTo(printer);
}

void TfrmCommunication_XML::PrintTo(QPrinter &printer) const
{
    const WaitCursor wait;
    QTextDocument paper;
    paper.setDefaultFont(font());
    paper.setPlainText(toPlainText());
    paper.print(&printer);
    if (printer.printerState() == QPrinter::Error)
        throw Error(MessagePages::tr("The message could not be printed."));
}

MessageLogList::MessageLogList(const char *name, const QList<std::pair<QString, int>> &columns)
{
    setObjectName(name);
    for (const auto &[caption, width] : columns)
        AddColumn(caption, width).SetSingleLine(true);
    GetColumn(GetColCount() - 1)->SetAutoWidth(true);
}

void MessageLogList::ShowLog(Recordset entries, const std::function<QStringList(const Recordset &)> &texts)
{
    const UpdateLock lock(this);
    Clear();
    for (entries.First(); !entries.Eof(); entries.Next()) {
        TZVTreeListRow *const row = AddRow(0, false, MomentText(entries.Date("Created")));
        int column = 0;
        for (const QString &text : texts(entries))
            row->GetCell(++column)->SetText(text);
    }
    FitColumns();
}

bool StoreComment(QWidget *owner, const QString &caption, const QString &comment, const std::function<void(const QString &)> &store, const QString &whose)
{
    TZVStoredPosForm dialog(owner, "frmComments");
    dialog.setWindowTitle(caption);
    dialog.helpContext = HelpContext(112001);
    auto *const memComments = ui::MakeField<QPlainTextEdit>("memComments");
    memComments->setPlainText(comment);
    QLabel *const lblWhose = TextLabel("lblWhose", whose);
    lblWhose->setHidden(whose.isEmpty());
    dialog.setLayout(ui::column(lblWhose, memComments, dialog.ButtonRow()));
    if (!dialog.PositionRestored())
        dialog.resize(420, 240);
    return StoreFrom(dialog, [&] { store(ui::FieldText(memComments)); });
}

QStringList WhoseIs(const ZRKMessage::TXMLZRKMessage &root)
{
    const TXMLNode patient = root.Header().Patient();
    QStringList lines;
    for (const auto &[caption, text] : {std::pair{MessagePages::tr("Patient:"), (TextOf(patient, "CodeNumber") + ' ' + TextOf(patient, "Name")).trimmed()},
                                        {MessagePages::tr("From:"), TextOf(root.Envelope().FromSystem(), "Name")}})
        if (!text.isEmpty())            // some laboratories name nobody, only the order
            lines << caption + ' ' + text;
    return lines;
}

void TellRejected(const QStringList &details, bool isSenderTold)
{
    const QString told = isSenderTold ? MessagePages::tr("The sender is told that it was rejected.")
                                      : MessagePages::tr("The sender is not told. Somebody must call there, and ask for it again if it is needed.");
    MessageDlgDefault((QStringList{MessagePages::tr("The message is rejected."), {}} + details + QStringList(told)).join("\r\n"), mtWarning, mbOK);
}

bool RejectMessage(QWidget *owner, int message, const QString &comment)
{
    bool isTold = false;
    const auto reject = [&](const QString &reason) { isTold = TZVCommunicationData::SetInMessageStatus(message, msRejected, reason); };
    const auto root = GetZRKMessage(LoadXMLText(std::get<2>(Ask(&ICommunication::GetInMessageInfo, message))));
    // In the inbox two results of one laboratory and day differ by the time alone.
    if (!StoreComment(owner, MessagePages::tr("Reject message"), comment, reject, WhoseIs(root).join('\n')))
        return false;
    if (!isTold && !QStringList{"ZRKReceipt", "ZRKAddress"}.contains(root.Envelope().Message().Type()))        // these are about no patient
        TellRejected(WhoseIs(root), false);
    return true;
}
