#include <QtWidgets>
#include "clinictime.h"
#include "datefield.h"
#include "reportplugin.h"

// Version 3: a period, and how often each diagnosis was made in it, which the server counts.

namespace {
QPointer<DateField> edtFrom, edtTo;
QPointer<QCheckBox> chkChronic;
}

void Version(int &major, int &minor)
{
    major = 3;
    minor = 0;
}

QWidget *GetWinHandle_3(QWidget *panel, QWidget *, int)
{
    auto *const form = new QWidget(panel);
    form->setWindowTitle("Diagnosstatistik");
    edtFrom = new DateField(ClinicTime().date().addYears(-5));
    edtTo = new DateField(ClinicTime().date());
    chkChronic = new QCheckBox("Bara &kroniska");
    edtFrom->setObjectName("edtFrom");
    edtTo->setObjectName("edtTo");
    chkChronic->setObjectName("chkChronic");
    auto *const layout = new QFormLayout(form);
    layout->setContentsMargins({});
    layout->addRow("&Från:", edtFrom);
    layout->addRow("&Till:", edtTo);
    layout->addRow(chkChronic);
    form->resize(300, 120);
    const auto check = [panel] {
        ReportMessage ready("ZV_DLL_READYTODOREPORT", edtFrom->Date().isValid() && edtTo->Date().isValid() && edtFrom->Date() <= edtTo->Date());
        QCoreApplication::sendEvent(panel, &ready);
    };
    QObject::connect(edtFrom, &QLineEdit::textChanged, form, check);
    QObject::connect(edtTo, &QLineEdit::textChanged, form, check);
    check();
    return form;
}

int GetGUID_3(int, char16_t *text, int &length) { return ReportAnswer(QString("{5E0C1F4A-7C0B-4B0E-9B53-1D5B2C9A0003}"), text, length); }
int GetRunParamInfo_3(char16_t *text, int &length) { return ReportAnswer(QString("Diagnosstatistik=0"), text, length); }
int GetFormInfo_3(int, char16_t *text, int &length) { return ReportAnswer(QString("GUID={5E0C1F4A-7C0B-4B0E-9B53-1D5B2C9A0003}"), text, length); }
int GetTemplateName_3(int, char16_t *text, int &length) { return ReportAnswer(QString("Tabell"), text, length); }
int GetXRecordList_3(int, char16_t *text, int &length) { return ReportAnswer(QString("Diagnoses"), text, length); }

int GetParamList_3(int, const char16_t *query, char16_t *text, int &length)
{
    if (!*query)
        return ReportAnswer(QString(), text, length);
    return ReportAnswer(QString("From=%1\nTo=%2T24\nChronic=%3").arg(edtFrom->Date().toString(Qt::ISODate),
                                                                     edtTo->Date().toString(Qt::ISODate)).arg(int(chkChronic->isChecked())),
                        text, length);
}

int GetRecord_3(int, const char16_t *fileName, int &)
{
    ReportRecords records({{"FromDay", ReportRecords::Date}, {"ToDay", ReportRecords::Date}, {"Chosen", ReportRecords::Text}});
    records.Add({edtFrom->Date().startOfDay(), edtTo->Date().startOfDay(), chkChronic->isChecked() ? "Bara kroniska" : ""});
    return records.Save(QString::fromUtf16(fileName));
}
