#include <QtWidgets>
#include "reportplugin.h"

// Version 1: a form with one field, and rows from a query on the server.

static QPointer<QLineEdit> edtName;

QWidget *GetWinHandle(QWidget *, QWidget *, int)
{
    auto *const form = new QWidget;
    form->setWindowTitle("Patientlista");
    edtName = new QLineEdit;
    edtName->setObjectName("edtName");
    auto *const layout = new QFormLayout(form);
    layout->setContentsMargins({});
    layout->addRow("&Namnet börjar med:", edtName);
    form->resize(340, 24);
    return form;
}

int GetGUID(int, char *text, int &length) { return ReportAnswer(QByteArray("{5E0C1F4A-7C0B-4B0E-9B53-1D5B2C9A0001}"), text, length); }
int GetRunParamInfo(char *text, int &length) { return ReportAnswer(QByteArray("Patientlista=0"), text, length); }
int GetFormInfo(int, char *text, int &length) { return ReportAnswer(QByteArray("GUID={5E0C1F4A-7C0B-4B0E-9B53-1D5B2C9A0001}"), text, length); }
int GetTemplateName(int, char *text, int &length) { return ReportAnswer(QByteArray("Lista"), text, length); }
int GetQueryName(int, char *text, int &length) { return ReportAnswer(QByteArray("Patients"), text, length); }

static QByteArray Named(const QString &name) { return "\xEF\xBB\xBFName=" + name.toUtf8(); }      // Jānis, too

// As names are stored to be searched: "sjoberg" for "Sjöberg".
static QString Folded(const QString &name)
{
    static const QRegularExpression accents("\\p{M}");
    return name.normalized(QString::NormalizationForm_D).remove(accents).simplified().toCaseFolded()
        .replace(u'æ', u'a').replace(u'ø', u'o').replace(u'ł', u'l').replace(u'đ', u'd');
}

int GetParamList(int, const char *, char *text, int &length)
{
    return ReportAnswer(Named(Folded(edtName->text())), text, length);
}

int GetSelectionList(int, char *text, int &length)
{
    return ReportAnswer(Named(edtName->text().simplified()), text, length);
}
