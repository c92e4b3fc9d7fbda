#include <QtDBus>
#include <QtWidgets>
#include "reportplugin.h"

// An export file of the cash register. The number of the form is that of a summation; its lines come from a query through the hub, and
// the file goes back the same way.

namespace {
const QString guid = "{5E0C1F4A-7C0B-4B0E-9B53-1D5B2C9A2401}";
enum { done = 0, dialogOpen = 2, macroRuns = 6 };

// The rows that the hub answers, which have the form of ReportRecords. It knows the three types that the query has.
QList<QVariantList> ReadRows(const QByteArray &data)
{
    enum { text = 0, integer = 2 };
    QDataStream in(data);
    in.setByteOrder(QDataStream::LittleEndian);
    const auto get = [&]<class T>(T value) { return in >> value, value; };
    const auto bytes = [&] { return in.device()->read(std::max(0, get(0))); };
    QList<int> types;
    get(0);
    for (int count = get(0); count > 0 && !in.atEnd(); --count) {
        bytes();
        types << get(0);
        get(0);
    }
    QList<QVariantList> rows;
    while (!in.atEnd()) {
        get(qint8());
        bytes();
        QVariantList &row = rows.emplace_back();
        for (const int type : types)
            row << (!get(false) ? QVariant() : type == text ? QVariant(QString::fromUtf8(bytes())) : type == integer ? QVariant(get(0)) : QVariant(get(0.0)));
    }
    return rows;
}

QString FileOf(const QList<QVariantList> &rows)
{
    static const QRegularExpression separators(R"([;\[\]{}\r\n])");       // of the file, and of the command that carries it
    QString file = "Datum;Kvitto;Betalsätt;Artikel;Konto;Benämning;Belopp;Moms\r\n";
    for (const QVariantList &row : rows) {
        if (!row[2].isValid())      // a session without payments
            continue;
        QStringList fields;
        for (const QVariant &value : row.mid(1))
            fields << (value.typeId() == QMetaType::Double ? QString::number(value.toDouble(), 'f', 2) : value.toString().replace(separators, " "));
        file += fields.join(';') + "\r\n";
    }
    return file;
}

class ExportForm : public QLabel {
public:
    ExportForm(QWidget *panel, int summation) : QLabel(panel), panel_(panel), summation_(summation)
    {
        setWindowTitle("Bokföring");
        setObjectName("lblState");
        setTextFormat(Qt::PlainText);
        setWordWrap(true);
        resize(520, 60);
        if (summation < 1) {
            End("Filen skapas från en summering i kassan.");
            return;
        }
        setText(QString("Skapar filen för summering %1...").arg(summation));
        Call("/ZRKReportPlugin", "zarvik.IZRKReportPlugin", "ExecuteQuery", {guid, "Lines", QString("Summation=%1\nReport=%2").arg(summation).arg(guid)},
             [this](const QVariant &answer) { Answer(ReadRows(answer.toByteArray())); });
    }

private:
    void Answer(const QList<QVariantList> &rows)
    {
        if (rows.isEmpty())
            return End(QString("Ingen fil skapades: det finns ingen summering %1 att bokföra.").arg(summation_));
        Send(QString("[ECLOGFILE;%1;%2;Bokföring;READY;{BDATA}%3{EDATA}]").arg(summation_).arg(rows[0][0].toInt()).arg(FileOf(rows)));
    }

    void Send(const QString &command)
    {
        Call("/ZRKServer", "zarvik.IZRKServer", "Execute", {command}, [=, this](const QVariant &answer) {
            const int result = answer.toInt();
            if (result == dialogOpen || result == macroRuns)
                return QTimer::singleShot(300, this, [=, this] { Send(command); });
            if (result != done)
                return End(QString("Filen togs inte emot (svar %1).").arg(result));
            ReportMessage close("ZV_DLL_CLOSEREPORT");
            QCoreApplication::sendEvent(panel_, &close);
        });
    }

    // Never waits: the hub calls back into the client that this form stands in.
    void Call(const char *path, const char *interface, const char *method, const QVariantList &arguments, const std::function<void(const QVariant &)> &then)
    {
        QDBusMessage message = QDBusMessage::createMethodCall("zarvik.ZRKIntSrv", path, interface, method);
        message.setArguments(arguments);
        auto *const call = new QDBusPendingCallWatcher(QDBusConnection::sessionBus().asyncCall(message, std::numeric_limits<int>::max()), this);
        const auto answered = [=, this] {
            call->isError() ? End("Ingen fil skapades: " + call->error().message()) : then(call->reply().arguments().value(0));
        };
        if (call->isFinished())     // without a bus no signal comes
            QTimer::singleShot(0, this, answered);
        else
            connect(call, &QDBusPendingCallWatcher::finished, this, answered);
    }

    void End(const QString &text)
    {
        setText(text);
        ReportMessage ready("ZV_DLL_READYTODOREPORT", true);        // or "Close" stays off
        QCoreApplication::sendEvent(panel_, &ready);
    }

    QWidget *const panel_;
    const int summation_;
};
}

void Version(int &major, int &minor)
{
    major = 3;
    minor = 0;
}

QWidget *GetWinHandle_3(QWidget *panel, QWidget *, int form) { return new ExportForm(panel, form); }
int GetGUID_3(int, char16_t *text, int &length) { return ReportAnswer(guid, text, length); }
int GetRunParamInfo_3(char16_t *text, int &length) { return ReportAnswer(QString("Bokföring=0"), text, length); }
int GetFormInfo_3(int, char16_t *text, int &length) { return ReportAnswer("GUID=" + guid, text, length); }
