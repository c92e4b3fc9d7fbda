#include "controls/fields/termeditors.h"
#include "controls/layout.h"
#include "controls/lists/rowmodel.h"
#include "controls/style.h"
#include "core/base/amount.h"
#include "tests/support/run/answers.h"
#include "tests/support/run/run.h"

class TestTreeCells : public QObject {
    Q_OBJECT

    enum { Name, Quantity, Benefit, Main, Price, Until };
    std::unique_ptr<QDialog> form_;
    TZVTreeList *list_ = nullptr;
    QStringList edits_;

    static void Type(const QString &text)
    {
        for (const QChar c : text)
            QTest::keyClick(QApplication::focusWidget(), c.toLatin1());
    }
    static void Press(Qt::Key key, Qt::KeyboardModifiers held = {})
    {
        QTest::keyClick(QApplication::focusWidget(), key, held);
        QCoreApplication::processEvents();
    }
    void Click(int row, int column)
    {
        const QTreeView *grid = list_->SubTreeList;
        QTest::mouseClick(grid->viewport(), Qt::LeftButton, {}, grid->visualRect(grid->model()->index(row, column)).center());
    }
    QString Text(int row, int column) const { return list_->GetRow(row)->GetText(column); }

private slots:
    // Packages: the second has no benefit to choose and no tick, the third one choice more.
    void init()
    {
        form_ = std::make_unique<QDialog>();
        list_ = new TZVTreeList;
        list_->AddColumn("Name", 80);
        list_->AddColumn("Quantity", 60).SetInput(CellInput::Masked("\\d{1,3}"));
        list_->AddColumn("Benefit", 60).SetInput(CellInput::OneOf({"No", "Yes"}));
        list_->AddColumn("Main", 50).SetInput(CellInput::Tick);
        list_->AddColumn("Price", 60).SetInput(CellInput::Amount);
        list_->OnCanEdit = [](const TZVTreeListRow *row, int column, CellInput &input) {
            if (row->GetText(Name) == "C")
                input.values << "Partly";
            return row->GetText(Name) != "B" || (column != Benefit && column != Main);
        };
        for (const char *name : {"A", "B", "C"})
            list_->AddRow(0, false, name);
        edits_.clear();
        on(list_, &TZVTreeList::CellEdited, this, [this](TZVTreeListRow *row, int column, const QString &before) {
            edits_ << row->GetText(Name) + ": " + before + '>' + row->GetText(column);
        });
        QPushButton *ok = ui::button("btnOK", "OK");
        ok->setDefault(true);
        on(ok, &QPushButton::clicked, form_.get(), &QDialog::accept);
        form_->setLayout(ui::column(list_, ok));
        form_->resize(600, 300);
        form_->show();
        form_->activateWindow();
        QVERIFY(QTest::qWaitForWindowActive(form_.get()));
        list_->setFocus();
        list_->SetSelectedRow(0);
    }
    void cleanup() { form_.reset(); }

    void byKeyboardAlone()
    {
        QSignalSpy modified(list_, &TZVTreeList::Modified), moved(list_->SubTreeList, &TZVCustomcxTreeList::FocusedNodeChanged);
        Type("123");
        QVERIFY(modified.size() == 1 && edits_.isEmpty());
        Press(Qt::Key_Tab);
        Type("y");
        Press(Qt::Key_Right);
        Type(" ");
        QVERIFY(list_->GetRow(0)->GetTicked(Main) && moved.isEmpty());
        Press(Qt::Key_Right);
        Type("7.5");
        Press(Qt::Key_Tab);
        Type("2");
        Press(Qt::Key_Tab);                             // past the two that are refused
        Type("8");
        Press(Qt::Key_Down);
        Press(Qt::Key_F2);
        Press(Qt::Key_Return);
        Press(Qt::Key_Backtab, Qt::ShiftModifier);
        Type("p");
        Press(Qt::Key_Tab);
        Press(Qt::Key_Tab);
        QCOMPARE(edits_, QStringList({"A: >123", "A: >Yes", "A: >Yes", "A: >7,50", "B: >2", "B: >8,00", "C: >Partly"}));
        QCOMPARE(QApplication::focusWidget()->objectName(), "btnOK");
    }

    // The first quantity of a renewed drug was lost: its list had no row yet that could take it.
    void whoComesByTabTypesIntoTheFirstRowThatTakesIt()
    {
        for (const bool isLocked : {false, true}) {
            const QString before = Text(1, Quantity);
            list_->SubTreeList->selectionModel()->clear();
            form_->findChild<QWidget *>("btnOK")->setFocus();
            list_->GetRow(0)->SetEnabled(false);
            list_->SetReadOnly(isLocked);
            Press(Qt::Key_Backtab, Qt::ShiftModifier);
            QCOMPARE(list_->GetSelectedRow(), isLocked ? -1 : 1);
            Type("3");
            Press(Qt::Key_Return);
            QCOMPARE(Text(1, Quantity), isLocked ? before : "3");
        }
    }

    void enterAndEscapeEndOnlyTheEdit()
    {
        QSignalSpy commands(list_->SubTreeList, &TZVCustomcxTreeList::KeyDown);
        Press(Qt::Key_F2);
        Type("5");
        Press(Qt::Key_Return);
        Press(Qt::Key_F2);
        Press(Qt::Key_Delete);
        Press(Qt::Key_Escape);
        QCOMPARE(edits_, QStringList{"A: >5"});
        QVERIFY(form_->isVisible() && list_->hasFocus() && commands.size() == 2);
        Press(Qt::Key_Return);
        QVERIFY(!form_->isVisible());
    }

    void typingOnLeavesWhatHasJustBeenTyped()
    {
        Type("12");
        Press(Qt::Key_Return);
        Type("7");
        QCOMPARE(edits_, QStringList{"A: >12"});
        Press(Qt::Key_Right);
        Press(Qt::Key_Left);
        Type("3");
        Press(Qt::Key_Return);
        Press(Qt::Key_F2);
        Type("4");
        Click(2, Quantity);
        Type("5");
        Press(Qt::Key_Down);                            // there is no row below
        Type("6");
        QCOMPARE(edits_, QStringList({"A: >12", "A: 12>3", "A: 3>4", "C: >5"}));
        QVERIFY(list_->hasFocus());
        // An emptied cell has nothing to lose, and who has opened a cell again and left it knows where he is.
        Press(Qt::Key_F2);
        Press(Qt::Key_Delete);
        Press(Qt::Key_Return);
        Type("7");
        Press(Qt::Key_Return);
        Press(Qt::Key_F2);
        Press(Qt::Key_Escape);
        Type("8");
        list_->CommitCell();
        QCOMPARE(edits_.mid(4), QStringList({"C: 5>", "C: >7", "C: 7>8"}));
    }

    // The name and number of another value: 6,4 became the unit of the one before.
    void whatIsTypedBehindTheLastCellGoesIntoNoOther()
    {
        Type("71");
        Press(Qt::Key_Return);
        for (const char *text : {"9", "y"}) {
            Type(text);
            Press(Qt::Key_Tab);
        }
        QCOMPARE(edits_, QStringList{"A: >71"});
        Press(Qt::Key_Tab);
        Type("y");
        Press(Qt::Key_Return);
        QCOMPARE(edits_, QStringList({"A: >71", "A: >Yes"}));
    }

    void whoComesBackFromAnotherWindowGoesOnInTheCell()
    {
        const auto lookAway = [this](bool isModal) {
            QDialog other;
            other.setModal(isModal);
            other.show();
            other.activateWindow();
            QVERIFY(QTest::qWaitForWindowActive(&other));
            other.close();
            form_->activateWindow();
            QVERIFY(QTest::qWaitForWindowActive(form_.get()));
            QTRY_VERIFY(list_->SubTreeList->indexWidget(list_->SubTreeList->currentIndex()));
        };
        Type("1");
        QWidget *const cell = QApplication::focusWidget();
        QMenu menu;
        menu.addAction("Find patient");
        menu.popup({});
        form_->findChild<QWidget *>("btnOK")->setFocus(Qt::MenuBarFocusReason);         // as Alt+F does
        QVERIFY(cell->isVisible());
        menu.close();
        cell->setFocus(Qt::MenuBarFocusReason);
        lookAway(false);
        Press(Qt::Key_3);
        lookAway(true);
        Press(Qt::Key_1);
        Press(Qt::Key_Return);
        QCOMPARE(Text(0, Quantity), "131");
        Press(Qt::Key_F2);
        lookAway(false);
        QCOMPARE(static_cast<QLineEdit *>(QApplication::focusWidget())->selectedText(), "131");        // what is typed takes its place, as before
    }

    void byMouse()
    {
        Click(2, Quantity);
        Type("4");
        Click(0, Main);
        Click(1, Main);
        Click(0, Name);
        QVERIFY(list_->hasFocus());
        list_->SetReadOnly(true);
        Click(0, Main);
        Click(0, Quantity);
        Type("9");
        QVERIFY(!list_->EditCell(list_->GetRow(0), Quantity));
        QCOMPARE(edits_, QStringList({"C: >4", "A: >Yes"}));
    }

    void tabGoesFromALongTextToTheNextCell()
    {
        list_->AddColumn("Comment", 80).SetInput(CellInput::Memo);
        QVERIFY(list_->EditCell(list_->GetRow(0), Until));
        Type("x");
        Press(Qt::Key_Tab);
        Type("7");
        Press(Qt::Key_Down);
        QCOMPARE(edits_, QStringList({"A: >x", "B: >7"}));
    }

    // Typed on, the next value looked for another entry there, and the row was saved without it.
    void anEntryTakenFromTheOpenListIsSettled()
    {
        const auto press = [](Qt::Key key) { return [key](QAbstractItemView *entries) { QTest::keyClick(entries, key); }; };
        const auto click = [](int entry) {
            return [entry](QAbstractItemView *entries) {
                QTest::mouseClick(entries->viewport(), Qt::LeftButton, {}, entries->visualRect(entries->model()->index(entry, 0)).topLeft() + QPoint(9, 9));
            };
        };
        const std::tuple<const char *, std::function<void(QAbstractItemView *)>, QStringList, bool> cases[] = {
            {"y, Enter", press(Qt::Key_Return), {"A: No>Yes"}, false}, {"y, Tab", press(Qt::Key_Tab), {"A: No>Yes"}, true},
            {"a click", click(1), {"A: No>Yes"}, false}, {"Enter", press(Qt::Key_Return), {}, false},
            {"Tab", press(Qt::Key_Tab), {}, true}, {"a click on the same", click(0), {}, false}};
        QSignalSpy closed(list_->SubTreeList->itemDelegate(), &QAbstractItemDelegate::closeEditor);
        for (const auto &[way, take, edits, isNextOpen] : cases) {
            list_->GetRow(0)->GetCell(Benefit)->SetText("No");
            Click(0, Benefit);
            QCoreApplication::processEvents();
            auto *const entries = qobject_cast<QListView *>(QApplication::focusWidget());
            QVERIFY(entries);
            if (*way == 'y')
                Type("y");
            closed.clear();
            take(entries);
            form_->activateWindow();                    // no window manager does it when the list closes
            QCoreApplication::processEvents();
            const auto isByEnter = [](const QVariantList &end) { return end[1].value<QAbstractItemDelegate::EndEditHint>() == QAbstractItemDelegate::SubmitModelCache; };
            QCOMPARE(std::tuple(way, std::exchange(edits_, {}), std::ranges::count_if(closed, isByEnter)), std::tuple(way, edits, isNextOpen ? 0 : 1));
            QCOMPARE(std::tuple(way, bool(qobject_cast<QLineEdit *>(QApplication::focusWidget()))), std::tuple(way, isNextOpen));
            QVERIFY2(isNextOpen || list_->hasFocus(), way);
            list_->CancelCell();
        }
        QVERIFY(form_->isVisible());
    }

    void aClickBesideTheOpenListGoesIntoTheCellThatWasClicked()
    {
        for (const int column : {Main, Quantity}) {
            Click(0, Benefit);
            QCoreApplication::processEvents();
            Type("y");
            const QWidget *const rows = list_->SubTreeList->viewport();
            const QPoint cell = list_->SubTreeList->visualRect(list_->SubTreeList->model()->index(2, column)).center();
            for (const auto half : {QTest::MousePress, QTest::MouseRelease}) {
                QTest::mouseEvent(half, form_->windowHandle(), Qt::LeftButton, {}, rows->mapTo(form_.get(), cell));
                form_->activateWindow();
                QCoreApplication::processEvents();
            }
        }
        Type("7");
        Press(Qt::Key_Return);
        QCOMPARE(edits_, QStringList({"A: >Yes", "C: >Yes", "C: >7"}));
    }

    void aDayTakenFromTheCalendarLeavesTheCellOpen()
    {
        list_->AddColumn("Until", 80).SetInput(CellInput::Date);
        list_->GetRow(0)->GetCell(Until)->SetText("2024-06-14");
        QVERIFY(list_->EditCell(list_->GetRow(0), Until));
        Press(Qt::Key_Down, Qt::AltModifier);
        QTRY_VERIFY(QApplication::focusWidget() && QApplication::focusWidget()->window() != form_.get());
        Press(Qt::Key_Right);
        Press(Qt::Key_Return);
        QTRY_VERIFY(qobject_cast<QLineEdit *>(QApplication::focusWidget()));
        Press(Qt::Key_Return);
        QCOMPARE(edits_, QStringList{"A: 2024-06-14>2024-06-15"});
        QVERIFY(form_->isVisible());
    }

    void typedTextStaysWithItsRow()
    {
        Type("1");
        list_->SortBy(Name, Qt::DescendingOrder);
        QVERIFY(list_->EditCell(list_->GetRow(1), Quantity));
        Type("2");
        CommitOpenCells(form_.get());
        Type("3");
        list_->CancelCell();
        Type("4");
        list_->DeleteRow(1);
        list_->EditCell(list_->GetRow(0), Quantity);
        Type("5");
        {
            const UpdateLock lock(list_);
            list_->Clear();
            list_->AddRow(0, false, "Another patient's");
        }
        QCoreApplication::processEvents();
        QCOMPARE(edits_, QStringList({"A: >1", "B: >2"}));
        QCOMPARE(Text(0, Quantity), "");
        list_->EditCell(list_->GetRow(0), Quantity);
        Type("6");
        delete list_;                                   // with its frame, which must hear no more
        QCOMPARE(edits_.size(), 2);
    }

    void recordsLoadedAnewAtEachEdit()
    {
        struct Fee {
            int id;
            Amount own, other;
        };
        std::vector<Fee> fees{{1, Amount(1200)}, {2}};
        RowModel<Fee> rows(list_, {{"own", "Own", 80, &Fee::own}, {"other", "Other", 80, &Fee::other}}, &Fee::id);
        for (const int column : {0, 1})
            list_->GetColumn(column)->SetInput(CellInput::Amount);
        on(list_, &TZVTreeList::CellEdited, this, [&](TZVTreeListRow *row, int column) {
            Fee &fee = fees[row->GetData()];
            (column ? fee.other : fee.own) = ReadAmount(row->GetText(column)).value_or(Amount());
            rows.Load(fees);
        });
        rows.Load(fees);
        Click(0, 0);
        Press(Qt::Key_End);
        Type("5");
        Press(Qt::Key_Tab);
        Type("2");
        Press(Qt::Key_Tab);
        Type("3");
        Click(0, 1);
        QVERIFY(fees[0].own == Amount(1200.005) && fees[0].other == Amount(2) && fees[1].own == Amount(3));
        QCOMPARE(Text(1, 0).simplified(), "3,00 kr");
        QCOMPARE(qobject_cast<QLineEdit *>(QApplication::focusWidget())->text(), "2,00");
    }

    void aNumberThatDoesNotFitKeepsItsCellOpen()
    {
        auto *const other = new QLineEdit;
        form_->layout()->addWidget(other);
        Type("12");
        Press(Qt::Key_Return);
        Press(Qt::Key_F2);
        Answers answers;
        Type("2-3");
        const QPointer editor = qobject_cast<QLineEdit *>(QApplication::focusWidget());
        const std::function<void()> roads[] = {[] { Press(Qt::Key_Return); }, [] { Press(Qt::Key_Tab); }, [] { Press(Qt::Key_Down); },
                                               [&] { Click(1, Quantity); },
                                               [&] { QTest::mouseClick(form_->findChild<QPushButton *>(), Qt::LeftButton); }};
        for (const auto &leave : roads) {
            leave();
            QVERIFY(editor && editor->hasFocus() && editor->text() == "2-3" && editor->property("fault").toBool());
            QCOMPARE(std::exchange(answers.texts, {}), QStringList{"Quantity: '2-3' cannot be entered here."});
        }
        other->setFocus();
        list_->CommitCell();
        list_->EditCell(list_->GetRow(2), Quantity);
        QVERIFY(editor && editor->text() == "2-3" && form_->isVisible());
        editor->setFocus();
        editor->selectAll();
        Type("23");
        Press(Qt::Key_Return);
        QCOMPARE(edits_, QStringList({"A: >12", "A: 12>23"}));
    }

    void soDoesATextThatIsTooLong()
    {
        CellInput place = CellInput::OneOf({"arm", "leg"}, true);
        place.maxLength = 5;
        list_->AddColumn("Text", 80).SetInput(CellInput::OfLength(5));
        list_->AddColumn("Place", 80).SetInput(place);
        for (const int column : {5, 6}) {
            const auto typed = [] { return QApplication::focusWidget()->property(qobject_cast<QComboBox *>(QApplication::focusWidget()) ? "currentText" : "text").toString(); };
            QVERIFY(list_->EditCell(list_->GetRow(0), column));
            Type("right arm");
            Answers answers;
            Press(Qt::Key_Return);
            QCOMPARE(answers.texts.join("") + typed(), QString(column == 5 ? "Text" : "Place") + " can contain at most 5 characters.right arm");
            for (int letters = 0; letters < 4; ++letters)
                Press(Qt::Key_Backspace);
            Press(Qt::Key_Return);
            QCOMPARE(Text(0, column), "right");
        }
    }
};

TEST_CLASS(TestTreeCells)
#include "treecells.moc"
