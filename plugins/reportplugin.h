#pragma once

// For makers of reports: what the library of a report exports, and how its form talks with the client. Include <QtWidgets> before this
// file, which needs nothing else. README.md tells the rest.

#define REPORT_EXPORT extern "C" Q_DECL_EXPORT

// The version of the interface, 1 to 3. The first names have no ending, the others "_2" and "_3". A second number other than 0: the
// report has tool buttons (2 and 3 only). A library without this function has version 1.
REPORT_EXPORT void Version(int &major, int &minor);

// The new form with this number; the client deletes it.
REPORT_EXPORT QWidget *GetWinHandle(QWidget *frame, QWidget *mainWindow, int form);
REPORT_EXPORT QWidget *GetWinHandle_2(QWidget *panel, QWidget *mainWindow, int form);
REPORT_EXPORT QWidget *GetWinHandle_3(QWidget *panel, QWidget *mainWindow, int form);
REPORT_EXPORT void UnLoadForm_2(int form);                  // of versions 2 and 3: before that, for whoever deletes it himself

// Texts: 8 bits in versions 1 and 2, UTF-16 in version 3. The 8 bits are Windows-1252, unless the clinic has set another code page, or UTF-8
// where an answer begins with its mark (EF BB BF): it has every letter. "length" is the room for characters, and then how many there are. The
// client asks again, with more room, after 0 and a greater length: ReportAnswer does it.
#define REPORT_TEXTS(version, Char)                                                                                                          \
    REPORT_EXPORT int GetGUID##version(int form, Char *text, int &length);              /* of the report: {...} */                          \
    REPORT_EXPORT int GetRunParamInfo##version(Char *text, int &length);                /* its forms: lines "caption=number" */             \
    REPORT_EXPORT int GetFormInfo##version(int form, Char *text, int &length);          /* about a form: lines "name=value", one of "GUID" */ \
    REPORT_EXPORT int GetParamList##version(int form, const Char *query, Char *text, int &length);      /* of a query: lines "name=value" */ \
    REPORT_EXPORT int GetSelectionList##version(int form, Char *text, int &length);     /* what was chosen: lines "name=value" */           \
    REPORT_EXPORT int GetXRecordList##version(int form, Char *text, int &length);       /* names of further rows: "Units;Codes" */          \
    REPORT_EXPORT int GetTemplateName##version(int form, Char *text, int &length);
REPORT_TEXTS(, char)
REPORT_TEXTS(_2, char)
REPORT_TEXTS(_3, char16_t)

// The rows: a ReportRecords file. Version 1 names one that it has made, and the client deletes it; the others write the file that they are
// told. Without rows of its own a report of version 1 has those of a query on the server. Further rows that it does not have come
// from the query of their name, in all versions.
REPORT_EXPORT int GetQueryName(int form, char *text, int &length);
REPORT_EXPORT int GetRecord(int form, char *fileName, int &length);
REPORT_EXPORT int GetRecord_2(int form, const char *fileName, int &length);
REPORT_EXPORT int GetRecord_3(int form, const char16_t *fileName, int &length);
REPORT_EXPORT int GetXRecord(int form, const char *name, char *fileName, int &length);
REPORT_EXPORT int GetXRecord_2(int form, const char16_t *name, const char16_t *fileName);
REPORT_EXPORT int GetXRecord_3(int form, const char16_t *name, const char16_t *fileName);

// Tool buttons: lines "name=caption". The report switches them by the function that it is given, with lines "name=1" or "name=0".
using ReportButtonState = bool (*)(void *client, const char16_t *lines, int unused);
REPORT_EXPORT int GetButtons_2(int form, char *text, int &length);
REPORT_EXPORT int GetButtons_3(int form, char16_t *text, int &length);
REPORT_EXPORT void ExecuteButton_2(int form, const char *name);
REPORT_EXPORT void ExecuteButton_3(int form, const char16_t *name);
REPORT_EXPORT void ConnectCallBackButtonState_2(int form, void *client, ReportButtonState set);
REPORT_EXPORT void ConnectCallBackButtonState_3(int form, void *client, ReportButtonState set);

// return ReportAnswer(edtName->text().toLatin1(), text, length);
template<class Text, class Char> int ReportAnswer(const Text &answer, Char *text, int &length)
{
    const int room = std::exchange(length, int(answer.size()));
    if (length > room)
        return 0;
    memcpy(text, answer.constData(), length * sizeof(Char));
    return 1;
}

// What client and form tell each other: an event with a name or a number, and two values.
//   to the form:  "DLL_INIT", "ZV_DLL_INIT"    it is shown (versions 1; 2 and 3)
//                 45062                        a key was pressed in it: Qt's key and modifiers. With a result above 0 it goes no further
//   to the panel: "ZV_DLL_READYTODOREPORT"     the report can be made when the first value is not 0 (version 1 is always ready)
//                 "ZV_DLL_INIT"                the form has other fields now: the first one gets the focus
//                 45082, 45131                 the same, or with Shift the last one
//                 "ZV_DLL_CLOSEREPORT"         the user is done with it
// Where the focus is the client knows: "DLL_FOCUS", "ZV_DLL_FOCUS" and 45083 can be left out.
class ReportMessage : public QEvent {
public:
    static constexpr Type type = Type(0xB000);
    explicit ReportMessage(const QByteArray &name, qintptr first = 0, qintptr second = 0) : QEvent(type), name(name), first(first), second(second) {}
    explicit ReportMessage(int number, qintptr first = 0, qintptr second = 0) : QEvent(type), number(number), first(first), second(second) {}

    const QByteArray name;
    const int number = 0;
    const qintptr first, second;
    qintptr result = 0;
};

// Rows for a report, in the form in which the client reads them. The values are of the types named here, or invalid for none.
class ReportRecords {
public:
    enum Type { Text = 1, Integer = 2, Number = 4, Truth = 6, Date = 7 };      // QString, int, double, bool, QDateTime

    explicit ReportRecords(const QList<std::pair<QString, Type>> &fields)
    {
        out_.setByteOrder(QDataStream::LittleEndian);
        out_ << 0x5A525331 << int(fields.size());
        for (const auto &[name, type] : fields) {
            Put(name);
            out_ << int(type) << 0;
            types_ << type;
        }
    }
    void Add(const QVariantList &row)
    {
        out_ << qint8(0) << 0;
        for (int i = 0; i < types_.size(); ++i) {
            const QVariant value = row.value(i);
            out_ << value.isValid();
            if (!value.isValid())
                continue;
            switch (types_[i]) {
            case Text: Put(value.toString()); break;
            case Integer: out_ << value.toInt(); break;
            case Number: out_ << value.toDouble(); break;
            case Truth: out_ << value.toBool(); break;
            case Date: out_ << QDateTime(QDate(1899, 12, 30), QTime()).daysTo(value.toDateTime()) + value.toTime().msecsSinceStartOfDay() / 86400000.0; break;
            }
        }
    }
    bool Save(const QString &fileName) const
    {
        QFile file(fileName);
        return file.open(QFile::WriteOnly) && file.write(data_) == data_.size() && file.flush();
    }

private:
    void Put(const QString &text)
    {
        const QByteArray bytes = text.toUtf8();
        out_ << int(bytes.size());
        out_.writeRawData(bytes.constData(), int(bytes.size()));
    }

    QByteArray data_;
    QDataStream out_{&data_, QIODevice::WriteOnly};
    QList<Type> types_;
};
