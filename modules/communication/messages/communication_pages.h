#pragma once
#include "controls/fields/monthcalendar.h"
#include "controls/layout.h"
#include "controls/lists/treelist.h"
#include "formats/messages/zrkmessage.h"

// What the frames of incoming and outgoing messages share.

class QPrinter;

// A message is another system's text. These read it without adding elements, and never fail.
QString TextOf(const TXMLNode &node, const char *child);                // empty unless the child holds a text
DateTime SentTime(const ZRKMessage::TXMLEnvelope &envelope);            // empty when it names no readable one

QString CreatorName(const Recordset &row);                              // of its CreatedBy
QLabel *TextLabel(const QByteArray &name, const QString &text);
void SetLabelLook(QLabel *label, bool bold, bool highlighted);
QString WithSilence(const QString &caption);                            // of a list that may lack the newest, since the message folder does not answer
QLayout *SideBySide(QWidget *left, QWidget *right);                     // two groups to be compared, equally wide

QComboBox *MakeFilter(const char *name);                                // with "<All>"

// The days that a list of messages shows: at first the last week.
class ShownDays {
public:
    ShownDays();
    TZVDropDownMonthCalendar *const drDateFrom, *const drDateTo;
};

// The text of a message, in a view that loads and runs nothing. Credentials and a packed casebook are left out.
class TfrmCommunication_XML : public QPlainTextEdit {
public:
    explicit TfrmCommunication_XML(const char *name);
    void ShowXML(const QString &text);
    void Print();
    void PrintTo(QPrinter &printer) const;
};

// A log: the time of each entry, then the given columns.
class MessageLogList : public TZVTreeList {
public:
    MessageLogList(const char *name, const QList<std::pair<QString, int>> &columns);
    void ShowLog(Recordset entries, const std::function<QStringList(const Recordset &entry)> &texts);
};

// A dialog for a comment, which is stored when it closes. False when the user gives up.
bool StoreComment(QWidget *owner, const QString &caption, const QString &comment, const std::function<void(const QString &comment)> &store,
                  const QString &whose = {});

QStringList WhoseIs(const ZRKMessage::TXMLZRKMessage &root);            // its patient and its sender
// Nobody else will see it any more, so whoever has rejected it has to know what is missing and whom to call.
void TellRejected(const QStringList &details, bool isSenderTold);
// Rejects it with the comment that the user writes, and tells him when he must call. False when he gives up.
bool RejectMessage(QWidget *owner, int message, const QString &comment);
