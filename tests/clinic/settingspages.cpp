#include "allmodules.h"
#include "controls/fields/choicebox.h"
#include "framework/settingsdialog.h"
#include "shell/window/framesetsettings.h"
#include "tests/support/run/run.h"
#include "tests/support/window/mainwindow.h"

// Every page of the settings dialog, from the program's own list of modules: what a user changes there is his, and stays.
class TestSettingsPages : public QObject {
    Q_OBJECT

    using Values = QMap<QString, QString>;

    static QString ValueOf(const QWidget *field)
    {
        if (const auto *const button = qobject_cast<const QAbstractButton *>(field); button && button->isCheckable())
            return button->isChecked() ? "on" : "off";
        if (const auto *const choice = qobject_cast<const QComboBox *>(field))
            return choice->currentText();
        if (const auto *const number = qobject_cast<const QAbstractSpinBox *>(field))
            return number->text();
        QString ticks;
        if (const auto *const list = qobject_cast<const QListWidget *>(field))
            for (int i = 0; i < list->count(); ++i)
                ticks += list->item(i)->data(Qt::CheckStateRole).toInt() ? '1' : '0';
        return ticks;
    }

    static void Change(QWidget *field)
    {
        // They choose of what the other fields tell.
        static const QStringList choosers{"cbxCaseBookNames", "cmbExamination", "cmbUnits", "cmbEcModule", "ZVComboBox1"};
        if (!field->isEnabled() || choosers.contains(field->objectName()))
            return;
        if (auto *const button = qobject_cast<QAbstractButton *>(field); button && button->isCheckable()) {
            button->click();
        } else if (auto *const choice = qobject_cast<QComboBox *>(field); choice && choice->count() > 1) {
            QTest::keyClick(choice, choice->currentIndex() + 1 < choice->count() ? Qt::Key_Down : Qt::Key_Up);
            ChoiceBox::Of(choice)->Settle();
        } else if (auto *const number = qobject_cast<QSpinBox *>(field)) {
            number->setValue(number->value() + (number->value() < number->maximum() ? 1 : -1));
        } else if (auto *const list = qobject_cast<QListWidget *>(field)) {
            for (int i = 0; i < list->count(); i += 2)
                if (QListWidgetItem *const item = list->item(i); item->data(Qt::CheckStateRole).isValid())
                    item->setCheckState(item->checkState() == Qt::Checked ? Qt::Unchecked : Qt::Checked);
        }
    }

    // Logs the user in, goes through all pages and answers what stands there, after the changes.
    static Values Visit(MainWindow &client, const QString &user, bool change)
    {
        client->containers->CloseAllContainers();
        client->session->Logout();
        client->frameData.reset();
        client.LogIn(user);
        Values shown;
        AnswerDialog([&](QWidget &dialog) {
            for (QTreeWidgetItemIterator item(dialog.findChild<QTreeWidget *>("treeSettings")); *item; ++item)
                (*item)->treeWidget()->setCurrentItem(*item);
            const QList<QWidget *> fields = dialog.findChild<QStackedWidget *>()->findChildren<QWidget *>();
            for (QWidget *const field : fields)
                if (change)
                    Change(field);
            for (const QWidget *const field : fields)
                if (const QString value = ValueOf(field); !field->objectName().isEmpty() && !value.isEmpty()) {
                    const QWidget *page = field;
                    while (!qobject_cast<const QStackedWidget *>(page->parentWidget()))
                        page = page->parentWidget();
                    shown[page->metaObject()->className() + ('.' + field->objectName())] = value;
                }
            Trigger(dialog, change ? "btnOK" : "btnCancel");
        });
        client->settings->ShowSettingsDialog(miNone, {});
        return shown;
    }

    static QStringList Differences(const Values &one, const Values &other)
    {
        QStringList differences;
        for (auto value = one.begin(); value != one.end(); ++value)
            if (other[value.key()] != *value)
                differences << value.key() + ": " + *value + " / " + other[value.key()];
        return differences;
    }

private slots:
    void initTestCase() { RegisterModules(); }

    void whatAUserChangesStaysAndIsHisOwn()
    {
        MainWindow client("anna");
        const Answers answers;
        const Values ofKarin = Visit(client, "karin", false), before = Visit(client, "anna", false), chosen = Visit(client, "anna", true);
        QVERIFY(Differences(before, chosen).size() > 150);
        QCOMPARE(Differences(chosen, Visit(client, "anna", false)).join('\n'), "");
        QCOMPARE(Differences(ofKarin, Visit(client, "karin", false)).join('\n'), "");
    }
};

TEST_CLASS(TestSettingsPages)
#include "settingspages.moc"
