#pragma once
#include "controls/lists/treelist.h"
#include "controls/richtext/richview.h"
#include "modules/economy/cashregister/economy_overview.h"
#include "modules/economy/dialogs/datagrid.h"
#include "modules/economy/module/economy_data.h"
#include "tests/support/casebooks.h"
#include "tests/support/clinic/cashier.h"
#include "tests/support/print/testprinter.h"
#include "tests/support/run/answers.h"
#include "tests/support/window/window.h"
#include <QTest>

// A cashier at her register in "My work", and the dialogs that she will answer in turn.
class RegisterDesk {
public:
    using Step = std::function<void(QWidget &dialog)>;

    // Counts the errors that a test brings about on purpose.
    struct Errors {
        Errors() { SetErrorHandler([this](QObject *, std::exception_ptr) { ++count; }); }
        ~Errors() { SetErrorHandler({}); }
        mutable int count = 0;
    };

    explicit RegisterDesk(const QString &login = "siv") : desk(Registered(), login)
    {
        QObject::connect(&watch_, &QTimer::timeout, &watch_, [this] {
            QWidget *const dialog = QApplication::activeModalWidget();
            if (!dialog || answering_.contains(dialog))        // it comes to the front again between two dialogs that its answer has opened
                return;
            if (dialog->inherits("TZVppPrintDialog") || dialog->inherits("TZVReportDialog"))
                return Print(*dialog);
            seen << dialog->metaObject()->className();
            // From the event loop: a timer does not fire again while its own handler waits for a dialog.
            QMetaObject::invokeMethod(dialog, [this, dialog, step = steps_.isEmpty() ? Cancel : steps_.takeFirst()] {
                step(*dialog);
                answering_.removeOne(dialog);
            }, Qt::QueuedConnection);
            answering_ << dialog;
        });
        watch_.start(2);
    }

    void Set(const QString &setting, const QString &value = "true", int module = 1)
    {
        QString xml = desk.clinic.Value("SELECT Settings FROM EcModule WHERE EcModuleID = ?", {module}).toString();
        xml.remove(QRegularExpression(QString("<%1>[^<]*</%1>").arg(setting)));
        xml.replace("</EcModuleCommonSettings>", QString("<%1>%2</%1></EcModuleCommonSettings>").arg(setting, value));
        desk.clinic.Run("UPDATE EcModule SET Settings = ? WHERE EcModuleID = ?", {xml, module});
    }
    TfrmeconomyOverView *Open(int patient, int cashReg = 1, const QList<std::pair<QString, QString>> &more = {})
    {
        if (!desk.active)
            desk.Show(0, 0);
        QList<std::pair<QString, QString>> params{{"EcModuleID", cashReg == 1 || cashReg == 2 ? "1" : "2"}, {"EcModuleName", "Kassan"},
                                                  {"EcCashRegName", QString("Kassa %1").arg(cashReg)}, {"EcPatientID", QString::number(patient)}};
        if (cashReg)
            params.append({"EcCashRegID", QString::number(cashReg)});
        frame = desk.Open<TfrmeconomyOverView>(EconomyCommand("CashRegister", params + more));
        QApplication::processEvents();
        return frame;
    }

    void Expect(const QList<Step> &steps) { steps_ = steps, seen.clear(); }
    static void Cancel(QWidget &dialog) { static_cast<QDialog &>(dialog).reject(); }
    static void OK(QWidget &dialog)                     // with the first of several that are offered
    {
        if (auto *const list = dialog.findChild<DataGrid *>(); list && !list->GetFocusedRow())
            list->SelectFirstRow();
        static_cast<TZVStoredPosForm &>(dialog).OKButton()->click();
    }
    static Step Press(const char *button)               // by the first payment type, unless one is chosen
    {
        return [button](QWidget &dialog) {
            if (auto *const types = dialog.findChild<TZVTreeList *>("cxGridPaymentType"); types && !types->GetFocusedRow())
                types->SelectFirstRow();
            Trigger(dialog, button) ? void() : Cancel(dialog);
        };
    }

    TZVTreeList *List(const char *name) const
    {
        for (QWidget *const widget : QApplication::allWidgets())
            if (widget->objectName() == name)
                return qobject_cast<TZVTreeList *>(widget);
        return nullptr;
    }
    QStringList Texts(const char *name, int column) const
    {
        QStringList texts;
        for (int row = 0; row < List(name)->GetRowCount(); ++row)
            texts << List(name)->GetRow(row)->GetText(column);
        return texts;
    }
    void Key(const char *name, int column, const QString &row, Qt::Key key) const
    {
        if (!Texts(name, column).contains(row))
            QTest::qFail(qPrintable(row + " is not listed"), __FILE__, __LINE__);
        List(name)->SetSelectedRow(int(Texts(name, column).indexOf(row)));
        QTest::keyClick(List(name)->SubTreeList, key);
    }
    void Article(const QString &name, Qt::Key key = Qt::Key_Return) const { Key("cxGridArticle", 2, name, key); }
    void Item(const QString &name) const { Key("cxGridFilter", 0, name, Qt::Key_Return); }
    QStringList Lines() const { return Texts("cxGridNewReceipt", 0); }

    int Count(const QString &from) { return desk.clinic.Value("SELECT COUNT(*) FROM " + from).toInt(); }
    static Recordset Payment(int id) { return CoEcClient::CreateRemote("localhost")->GetTransaction(FrameData()->ticket, id); }
    Recordset Last() { return Payment(desk.clinic.Value("SELECT MAX(TrMainID) FROM TrMain").toInt()); }
    int NewPayments() { return Count("TrMain") - 6; }

    CaseBooks desk;
    TestPrinter printer;
    QPointer<TfrmeconomyOverView> frame;
    QStringList seen;                   // the classes of the dialogs since Expect, but for those of printing

private:
    static std::function<void(Server &)> Registered()
    {
        RegisterModuleDataClass<TZVEconomyData>();
        return {};
    }
    static void Print(QWidget &dialog)
    {
        for (QPushButton *const button : dialog.findChildren<QPushButton *>())
            if (button->isDefault())
                return void(QMetaObject::invokeMethod(button, "click", Qt::QueuedConnection));     // it may lead to a further dialog
    }

    QTimer watch_;
    QList<Step> steps_;
    QList<QPointer<QWidget>> answering_;
};
