#include "controls/fields/termeditors.h"
#include "controls/fields/typedfield.h"
#include "tests/support/run/answers.h"
#include "tests/support/run/run.h"

class TestTermEditors : public QObject {
    Q_OBJECT

    static QWidget *Edit(QTableWidget &table, int row)
    {
        table.setCurrentCell(row, 0);
        table.editItem(table.item(row, 0));
        QWidget *editor = table.viewport()->findChild<QWidget *>(QString(), Qt::FindDirectChildrenOnly);
        QTest::qWait(1);
        return editor;
    }

private slots:
    void typed_data()
    {
        QTest::addColumn<int>("kind");
        QTest::addColumn<QString>("stored");
        QTest::addColumn<QString>("typed");         // "!" is Delete
        QTest::addColumn<QString>("after");
        const QString mask = "[A-Z]\\d{2}";
        QTest::newRow("text") << int(CellInput::Text) << "old" << "new" << "new";
        QTest::newRow("read only") << int(CellInput::ReadOnly) << "old" << "new" << "old";
        QTest::newRow("mask") << int(CellInput::Mask) << "" << "J10" << "J10";
        QTest::newRow("half a code") << int(CellInput::Mask) << "J10" << "J1" << "J1";
        QTest::newRow("stored against the mask") << int(CellInput::Mask) << "none yet" << "" << "none yet";
        QTest::newRow("number") << int(CellInput::Number) << "" << "-12.50" << "-12,50";
        QTest::newRow("amount") << int(CellInput::Amount) << "" << "-12.50" << "-12,50";
        QTest::newRow("amount as a list shows it") << int(CellInput::Amount) << "1 200,00 kr" << "" << "1 200,00 kr";
        QTest::newRow("amount cleared") << int(CellInput::Amount) << "1 200,00 kr" << "-" << "";
        QTest::newRow("date") << int(CellInput::Date) << "2024-06-14" << "+3" << "2024-06-17";
        QTest::newRow("no date") << int(CellInput::Date) << "spring 2019" << "" << "spring 2019";
        QTest::newRow("date cleared") << int(CellInput::Date) << "2024-06-14" << "!" << "";
        QTest::newRow("next value") << int(CellInput::SingleValue) << "Red" << " " << "Green";
        QTest::newRow("first after last") << int(CellInput::SingleValue) << "Green" << " " << "Red";
        QTest::newRow("value by letter") << int(CellInput::SingleValue) << "Red" << "g" << "Green";
        QTest::newRow("value by its name") << int(CellInput::SingleValue) << "Red" << "green-blue b" << "Green-blue B";
        QTest::newRow("blank behind a name") << int(CellInput::SingleValue) << "Red" << "green " << "Green";
        QTest::newRow("value no longer offered") << int(CellInput::SingleValue) << "Blue" << "" << "Blue";
        QTest::newRow("value cleared") << int(CellInput::SingleValue) << "Blue" << "!" << "";
        QTest::newRow("values untouched") << int(CellInput::MultipleValues) << "Blue; Red" << "" << "Blue; Red";
    }
    void typed()
    {
        QFETCH(int, kind);
        QFETCH(QString, stored);
        QFETCH(QString, typed);
        QFETCH(QString, after);
        QTableWidget table(2, 1);
        table.setItem(0, 0, new QTableWidgetItem(stored));
        table.setItem(1, 0, new QTableWidgetItem("below"));
        TZVTermEditor delegate(&table);
        delegate.SetOnGetValues([&](const QModelIndex &) {
            CellInput input = CellInput::Kind(kind);
            input.mask = "[A-Z]\\d{2}";
            input.values = QStringList{"Red", "Green"};
            if (typed.size() > 1)
                input.values << "Green-blue A" << "Green-blue B";
            return input;
        });
        QSignalSpy changes(&delegate, &TZVTermEditor::Change);
        table.show();
        table.activateWindow();
        QWidget *editor = Edit(table, 0);
        QVERIFY(editor);
        for (QChar c : typed)
            c == '!' ? QTest::keyClick(editor, Qt::Key_Delete) : QTest::keyClick(editor, c.toLatin1());
        QTest::keyClick(editor, Qt::Key_Down);          // to the cell below
        QTRY_COMPARE(table.currentRow(), 1);
        QCOMPARE(table.item(0, 0)->text(), after);
        QCOMPARE(changes.size(), stored == after ? 0 : 1);
    }

    void aWordThatIsNoValueKeepsItsCellOpen()
    {
        QTableWidget table(2, 1);
        table.setItem(0, 0, new QTableWidgetItem);
        table.setItem(1, 0, new QTableWidgetItem("below"));
        TZVTermEditor delegate(&table);
        delegate.SetOnGetValues([](const QModelIndex &) { return CellInput::OneOf({"Gott", "Nedsatt"}); });
        table.show();
        table.activateWindow();
        QWidget *const editor = Edit(table, 0);
        const Answers told;
        const std::pair<const char *, std::function<void()>> ways[] = {
            {"Down", [&] { QTest::keyClick(editor, Qt::Key_Down); }},
            {"Tab", [&] { QTest::keyClick(editor, Qt::Key_Tab); }},
            {"Enter", [&] { QTest::keyClick(editor, Qt::Key_Return); }},
            {"a click", [&] { QTest::mouseClick(table.viewport(), Qt::LeftButton, {}, table.visualItemRect(table.item(1, 0)).center()); }},
            {"Save", [&] { CommitOpenCells(&table), TypedField::Check(&table); }}};
        for (const auto &[way, leave] : ways) {
            QTest::keyClicks(editor, "nedstt");         // in place of the one before, which is marked
            leave();
            QTest::qWait(1);
            QCOMPARE(std::tuple(way, table.indexWidget(table.currentIndex()), table.currentRow()), std::tuple(way, editor, 0));
        }
        QCOMPARE(told.texts, QStringList(std::size(ways), "1: 'nedstt' cannot be entered here."));
        QTest::keyClicks(editor, "ned");
        QTest::qWait(1100);
        QTest::keyClick(editor, 's');
        QTest::keyClick(editor, Qt::Key_Return);
        QTRY_COMPARE(table.item(0, 0)->text(), "Nedsatt");
    }

    void aNewTextMayAskTheUser()
    {
        QWidget window;
        QLineEdit next(&window);
        window.show();
        const std::pair<const char *, std::function<void(QWidget *)>> ways[] = {
            {"another window", [&](QWidget *editor) { QTest::keyClicks(editor, "X1"), next.setFocus(), window.activateWindow(); }},
            {"Enter", [](QWidget *editor) { QTest::keyClicks(editor, "X1"), QTest::keyClick(editor, Qt::Key_Return); }},
            {"the open list", [](QWidget *editor) {
                for (const Qt::Key key : {Qt::Key_F4, Qt::Key_Down, Qt::Key_Return})
                    QTest::keyClick(key == Qt::Key_F4 ? editor : QApplication::focusWidget(), key);
            }}};
        for (const auto &[way, leave] : ways) {
            QTableWidget table(2, 1);
            table.setItem(0, 0, new QTableWidgetItem);
            table.setItem(1, 0, new QTableWidgetItem);
            TZVTermEditor delegate(&table);
            const CellInput input = *way == 't' ? CellInput::OneOf({"X1"}) : CellInput::Text;
            delegate.SetOnGetValues([&](const QModelIndex &) { return input; });
            table.show();
            table.activateWindow();
            const QPointer<QWidget> editor = Edit(table, 0);
            bool isThere = false;
            connect(&table, &QTableWidget::itemChanged, &table, [&] {
                table.setCurrentCell(1, 0);             // as the focus does that a message box takes and gives back
                QTest::qWait(20);
                isThere = editor;
            });
            leave(editor);
            QTRY_COMPARE(table.item(0, 0)->text(), "X1");
            QVERIFY2(isThere, way);
            QTRY_VERIFY(!editor);
        }
    }

    void tickAndOwnValue()
    {
        QTableWidget table(2, 1);
        table.setItem(0, 0, new QTableWidgetItem);
        table.setItem(1, 0, new QTableWidgetItem("Red"));
        TZVTermEditor delegate(&table);
        delegate.SetOnGetValues([](const QModelIndex &cell) { return cell.row() ? CellInput::OneOf({"Red", "Green"}, true) : CellInput::Tick; });
        QSignalSpy changes(&delegate, &TZVTermEditor::Change);
        table.show();
        QTest::mouseClick(table.viewport(), Qt::LeftButton, {}, table.visualItemRect(table.item(0, 0)).center());
        QVERIFY(IsTickText(table.item(0, 0)->text()));
        QTest::keyClick(&table, Qt::Key_Space);
        QVERIFY(!IsTickText(table.item(0, 0)->text()));
        QTest::keyClicks(Edit(table, 1), "Gr een");
        CommitOpenCells(&table);
        QCOMPARE(table.item(1, 0)->text(), "Gr een");
        QCOMPARE(changes.size(), 3);
    }

    void tickedValues()
    {
        QTableWidget table(1, 1);
        table.setItem(0, 0, new QTableWidgetItem("Blue; Red"));
        TZVTermEditor delegate(&table);
        delegate.SetOnGetValues([](const QModelIndex &) {
            CellInput input = CellInput::MultipleValues;
            input.values = QStringList{"Red", "Green", "Anti-C", "Anti-c", "1", "2", "12"};
            return input;
        });
        table.show();
        table.activateWindow();
        auto *editor = Edit(table, 0);
        QTest::keyClick(editor, Qt::Key_Down, Qt::AltModifier);
        QTRY_VERIFY(qobject_cast<QListWidget *>(QApplication::focusWidget()));
        auto *list = static_cast<QListWidget *>(QApplication::focusWidget());
        QCOMPARE(list->item(0)->checkState(), Qt::Checked);
        QTest::keyClick(list, Qt::Key_Space);
        QTest::keyClick(list, Qt::Key_Down);
        QTest::keyClick(list, Qt::Key_Space);
        QTest::keyClicks(list, "Anti-c 1 2 re 1");
        QTest::qWait(QApplication::keyboardInputInterval() + 50);
        QTest::keyClicks(list, "2 ");
        QTest::keyClick(list, Qt::Key_Return);
        QTRY_VERIFY(editor->hasFocus());                // the cell is still edited
        QTest::keyClick(editor, Qt::Key_Tab);
        QTRY_COMPARE(table.item(0, 0)->text(), "Blue;Green;Anti-c;1;2;Red;12");
    }
};

TEST_CLASS(TestTermEditors)
#include "termeditors.moc"
