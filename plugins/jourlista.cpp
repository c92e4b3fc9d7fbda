#include <QtWidgets>
#include "clinictime.h"
#include "datefield.h"
#include "reportplugin.h"

// Version 2: rows that the user types, a tool button to add one and another to remove it.

namespace {
QPointer<QWidget> panel;
QPointer<DateField> edtDate;
QPointer<QLineEdit> edtName;
QPointer<QTreeWidget> lstDuties;
std::function<void(const QString &lines)> setButtons = [](const QString &) {};

bool CanAdd() { return edtDate->Date().isValid() && !edtName->text().trimmed().isEmpty(); }

void Update()
{
    setButtons(QString("btnAdd=%1\nbtnRemove=%2").arg(CanAdd()).arg(!lstDuties->selectedItems().isEmpty()));
    ReportMessage ready("ZV_DLL_READYTODOREPORT", lstDuties->topLevelItemCount() > 0);
    QCoreApplication::sendEvent(panel, &ready);
}

void Add()
{
    if (!CanAdd())
        return;
    new QTreeWidgetItem(lstDuties, {edtDate->Date().toString(Qt::ISODate), edtName->text().trimmed()});
    lstDuties->sortItems(0, Qt::AscendingOrder);
    edtDate->SetDate(edtDate->Date().addDays(1));
    edtName->clear();
    edtName->setFocus();
    Update();
}
}

void Version(int &major, int &minor)
{
    major = 2;
    minor = 1;
}

QWidget *GetWinHandle_2(QWidget *host, QWidget *, int)
{
    panel = host;
    auto *const form = new QWidget(host);
    form->setWindowTitle("Jourlista");
    edtDate = new DateField(ClinicTime().date());
    edtName = new QLineEdit;
    lstDuties = new QTreeWidget;
    edtDate->setObjectName("edtDate");
    edtName->setObjectName("edtName");
    lstDuties->setObjectName("lstDuties");
    edtName->setProperty("order", 0);
    edtDate->setProperty("order", 1);
    lstDuties->setProperty("order", 2);
    lstDuties->setHeaderLabels({"Datum", "Jourhavande"});
    lstDuties->setRootIsDecorated(false);
    auto *const layout = new QFormLayout(form);
    layout->setContentsMargins({});
    layout->addRow("&Datum:", edtDate);
    layout->addRow("&Jourhavande:", edtName);
    layout->addRow(lstDuties);
    QObject::connect(edtDate, &QLineEdit::textChanged, form, &Update);
    QObject::connect(edtName, &QLineEdit::textChanged, form, &Update);
    QObject::connect(edtName, &QLineEdit::returnPressed, form, &Add);
    QObject::connect(lstDuties, &QTreeWidget::itemSelectionChanged, form, &Update);
    form->resize(360, 300);
    return form;
}

int GetGUID_2(int, char *text, int &length) { return ReportAnswer(QByteArray("{5E0C1F4A-7C0B-4B0E-9B53-1D5B2C9A0002}"), text, length); }
int GetRunParamInfo_2(char *text, int &length) { return ReportAnswer(QByteArray("Jourlista=0"), text, length); }
int GetFormInfo_2(int, char *text, int &length) { return ReportAnswer(QByteArray("GUID={5E0C1F4A-7C0B-4B0E-9B53-1D5B2C9A0002}"), text, length); }
int GetTemplateName_2(int, char *text, int &length) { return ReportAnswer(QByteArray("Lista"), text, length); }

int GetRecord_2(int, const char *fileName, int &)
{
    ReportRecords records({{"Day", ReportRecords::Date}, {"Name", ReportRecords::Text}});
    for (int i = 0; i < lstDuties->topLevelItemCount(); ++i)
        records.Add({QDate::fromString(lstDuties->topLevelItem(i)->text(0), Qt::ISODate).startOfDay(), lstDuties->topLevelItem(i)->text(1)});
    return records.Save(QFile::decodeName(fileName));
}

int GetButtons_2(int, char *text, int &length) { return ReportAnswer(QString("btnAdd=Lä&gg till\nbtnRemove=Ta &bort").toLatin1(), text, length); }

void ConnectCallBackButtonState_2(int, void *client, ReportButtonState set)
{
    setButtons = [=](const QString &lines) { set(client, reinterpret_cast<const char16_t *>(lines.utf16()), 0); };
    Update();
}

void ExecuteButton_2(int, const char *name)
{
    if (qstrcmp(name, "btnAdd") == 0)
        return Add();
    qDeleteAll(lstDuties->selectedItems());
    Update();
}
