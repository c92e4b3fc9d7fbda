#include "controls/dragobject.h"
#include "controls/previewslide.h"
#include "core/base/clinicclock.h"
#include "core/base/dates.h"
#include "modules/planner/data/plannercalls.h"
#include "modules/planner/data/unitscache.h"
#include "modules/planner/overview/planneroverview.h"
#include "modules/planner/overview/resourceselect.h"
#include "modules/planner/overview/smalldialogs.h"
#include "modules/planner/patient/bookingrows.h"
#include "modules/planner/planner_exchange.h"
#include "modules/planner/waiting/waitingplace.h"
#include "tests/support/casebooks.h"
#include "tests/support/paintedtexts.h"
#include "tests/support/print/testprinter.h"
#include "tests/support/run/answers.h"
#include "tests/support/run/run.h"
#include "tests/support/window/window.h"
#include <QSvgGenerator>

namespace {
const QString perWithAnna = "{0000000A-0000-4000-8000-000000000003}", karl = "{0000000A-0000-4000-8000-000000000005}";

DateTime June(int day, int hour = 0, int minute = 0) { return {QDate(2024, 6, day), QTime(hour, minute)}; }

struct OpenBook : CaseBooks {
    explicit OpenBook(int day, const QString &login = "anna", const QStringList &before = {}) : CaseBooks({}, login)
    {
        for (const QString &change : before)
            clinic.Run(change);
        Show(0, 0);
        book = Open<TfrmplannerOverView>("miPlanner;mcOverView;-1:");
        grid = book->DayPlanner;
        book->ZVSlidePanel->SetPanelState(spFixed);
        GoTo(day);
    }

    void GoTo(int day) { Type(*book, "ZVDropDownMonthCalendar1", QLocale().toString(June(day).ToQDate(), RegionalFormats().shortDate)); }
    void Add(const QString &name)
    {
        auto *const list = book->findChild<QListWidget *>("cxLstAvailResources");
        list->setCurrentItem(list->findItems(name, Qt::MatchStartsWith).value(0));
        Trigger(*book, "btnSelect");
    }
    QPoint At(int col, int hour, int minute = 0) const { return grid->CellRect(col, grid->RowOf(QTime(hour, minute))).center(); }
    void Click(int col, int hour, int minute = 0)
    {
        grid->SetTopRow(grid->RowOf(QTime(hour - 1, 0)));
        QTest::mouseClick(grid->viewport(), Qt::LeftButton, {}, At(col, hour, minute));
    }
    void ClickBand() { QTest::mouseClick(grid->viewport(), Qt::LeftButton, {}, grid->CellRect(0, TSPBasePlanner::allDayRow).center()); }
    void MoveMouse(QPoint to)
    {
        QMouseEvent move(QEvent::MouseMove, to, grid->viewport()->mapToGlobal(to), Qt::NoButton, Qt::LeftButton, {});
        QApplication::sendEvent(grid->viewport(), &move);
    }
    void Key(Qt::Key key, Qt::KeyboardModifiers modifiers = {})
    {
        QTest::keyClick(grid, key, modifiers);
        QApplication::processEvents();
    }
    QString Blocks(int day) const
    {
        QStringList blocks;
        for (const TSPPlanItem *block : grid->Source()->TemplateItems())
            if (block->StartTime().Day() == June(day) && block->ResourceID() == 12)
                blocks << block->StartTime().ToQTime().toString("HH:mm ") + block->Text() + ' ' + QString::number(block->SlotCount());
        blocks.sort();
        return blocks.join(", ");
    }

    TfrmplannerOverView *book;
    TSPDayPlanner *grid;
};

DateTime StoredStart(const QString &id) { return GetAppointment(id).items.Date("AppStart"); }
}

class TestPlannerBook : public QObject {
    Q_OBJECT

private slots:
    void initTestCase() { RegisterModuleDataClass<TZVplannerData>(); }

    // The next patient would be booked into time that is taken.
    void aDayThatCouldNotBeReadIsNotFree()
    {
        OpenBook desk(27);
        const auto isTold = [&] { return PaintedTexts(*desk.grid->viewport()).texts.contains("This could not be read."); };
        const auto isTaken = [&] { return desk.grid->ItemAtCell(desk.grid->RowOf(QTime(11, 0)), 0); };
        QVERIFY(isTaken() && !isTold());
        const auto server = CoTmClient::Provide([](const QString &) -> std::shared_ptr<ITmClient> { throw ServerError(erNotConnected); });
        const auto end = qScopeGuard([&] { RemoteClasses::Provide(ITmClient::remoteName, server); });
        Answers told;
        QVERIFY_THROWS_EXCEPTION(FacadeError, desk.book->Refresh());
        QVERIFY(isTold());
        desk.GoTo(28);
        QVERIFY(isTold());
        desk.Click(0, 11);
        desk.Key(Qt::Key_Down);
        QVERIFY(desk.grid->FocusRow() < desk.grid->RowOf(QTime(11, 0)));
        desk.GoTo(27);
        QVERIFY(isTold());
        RemoteClasses::Provide(ITmClient::remoteName, server);
        PostAppMessage({.number = amDataRowsChanged, .sender = miAll});
        QTRY_VERIFY(isTaken());
        QVERIFY(!isTold());
    }

    // "There is no time before February" would be wrong as well.
    void aMonthWhoseFreeSlotsCouldNotBeReadIsNotFull()
    {
        OpenBook desk(27);
        const auto tells = [&](const QString &text) { return PaintedTexts(*desk.book->MonthPlanner->viewport()).texts.join('\n').contains(text); };
        const auto server = CoTmClient::Provide([](const QString &) -> std::shared_ptr<ITmClient> { throw ServerError(erNotConnected); });
        const auto end = qScopeGuard([&] { RemoteClasses::Provide(ITmClient::remoteName, server); });
        {
            Answers told;
            Trigger(*desk.book, "rdoFreeSlots");
        }
        QVERIFY(tells("This could not be read."));
        RemoteClasses::Provide(ITmClient::remoteName, server);
        PostAppMessage({.number = amDataRowsChanged, .sender = miAll});
        QTRY_VERIFY(tells(" Besök"));
        QVERIFY(!tells("This could not be read."));
    }

    void cancellingNamesThePatientAndFreesHisTime()
    {
        OpenBook desk(27);
        desk.Click(0, 11);
        QString named;
        AnswerDialog([&](QWidget &dialog) {
            if (const auto *const memo = dialog.findChild<QPlainTextEdit *>())
                named = memo->toPlainText();
            dialog.findChild<QListWidget *>("lstTerm")->setCurrentRow(0);
            Trigger(dialog, "btnOK");
        });
        QVERIFY(Trigger(*desk.book, "btnCanceled"));
        QVERIFY2(named.startsWith(DateTimeToShortString(June(27, 11))) && named.contains("Persson, Karl"), qPrintable(named));
        const QRect cell = desk.grid->CellRect(0, desk.grid->RowOf(QTime(11, 0)));
        const auto click = [&](int part) {
            QTest::mouseClick(desk.grid->viewport(), Qt::LeftButton, {}, {cell.left() + cell.width() * part / 4, cell.center().y()});
            return std::pair(desk.grid->SelectedCount(), desk.grid->HasCellSelection());
        };
        QCOMPARE(click(3).first, 1);
        QCOMPARE(click(1), std::pair(0, true));
    }

    void viewsAndScales()
    {
        OpenBook desk(16);
        TSPDayPlanner &grid = *desk.grid;
        QCOMPARE(grid.GetCellDates(0, grid.TopRow()).end, June(16, 8, 20));
        for (const TSPTimeScale expected : {ts30Minutes, ts1Hour, ts1Hour}) {
            QWheelEvent wheel({9, 9}, {9, 9}, {}, {0, -120}, {}, Qt::ControlModifier, Qt::NoScrollPhase, false);
            QApplication::sendEvent(grid.viewport(), &wheel);
            QCOMPARE(grid.TimeScale(), expected);
        }
        QVERIFY(Trigger(*desk.book, "rdoWorkWeek"));
        QCOMPARE(grid.ShownDays().start, June(10));
        QCOMPARE(grid.ShownDays().end, June(14));
        QVERIFY(Trigger(*desk.book, "btnNext2"));
        QVERIFY(Trigger(*desk.book, "rdoDay"));
        QVERIFY(Type(*desk.book, "cxteDayCount", "7"));
        desk.Add("Bo Strand");
        desk.Add("Rum 1");
        QVERIFY(Trigger(*desk.book, "tbtnViewMode"));
        QCOMPARE(grid.ColumnCount(), 21);
        QCOMPARE(grid.GetCellDates(5, 0).start, June(18));
        QCOMPARE(grid.GetCellResource(5, 0)->resourceID, firstRoomKey + 12);
        QVERIFY(grid.ItemAtCell(9, 5)->title.contains("Holm"));

        AnswerDialog([](QWidget &dialog) {
            dialog.findChild<QComboBox *>()->setEditText("Team");
            Trigger(dialog, "OKBtn");
        });
        QVERIFY(Trigger(*desk.book, "btnSavePlannerLayout"));
        QCOMPARE(desk.book->windowTitle(), "Planner:Team");
        desk.book->CloseFrame();
        QApplication::processEvents();
        const auto *again = desk.Open<TfrmplannerOverView>("miPlanner;mcOverView;-1:StoredViewName|Team");
        QCOMPARE(again->DayPlanner->ColumnCount(), 21);
        QCOMPARE(again->DayPlanner->GroupBy(), grDate);
        TZVplannerData::RenameStoredView("Team", "Norr");
        QCOMPARE(again->windowTitle(), "Planner:Norr");
    }

    // On each of its days, also on one that was seen before.
    void aBookThatIsOpenedAnewShowsWhatIsStored()
    {
        OpenBook desk(18);
        desk.clinic.Run("UPDATE Patient SET Name = 'Alm, Per' WHERE PatientID = 4711");
        desk.book->CloseFrame();
        QCoreApplication::sendPostedEvents(nullptr, QEvent::DeferredDelete);
        desk.book = desk.Open<TfrmplannerOverView>("miPlanner;mcOverView;-1:");
        desk.GoTo(18);
        QVERIFY(desk.book->DayPlanner->Source()->FindItemByID(perWithAnna)->title.startsWith("Alm, Per"));
    }

    void aMoveAsksAndChecksEveryParticipant()
    {
        OpenBook desk(18);
        desk.Add("Bo Strand");
        ReserveTime(UnitID(3), firstRoomKey + 12, June(18, 11), June(18, 12));
        const auto move = [&](int col, int hour, std::initializer_list<TModalResult> replies) {
            Answers answers(replies);
            desk.Click(0, 9);
            desk.grid->Drop(desk.grid, desk.At(col, hour));
            return answers.texts;
        };
        const QStringList asked = move(0, 10, {mrNo});
        QVERIFY2(asked.value(0).contains("Holm") && asked.value(0).endsWith("10:00-10:30  Norra enheten : Anna Berg"), qPrintable(asked.join('|')));
        QCOMPARE(move(0, 9, {}), QStringList());        // a click that slipped
        QVERIFY(move(0, 11, {mrYes, mrCancel}).value(1).contains("user/resource Rum 1."));
        QVERIFY(move(1, 10, {mrYes}).value(1).startsWith("You can't Paste or Move"));
        QCOMPARE(desk.book->CurrentItem()->StartTime(), June(18, 9));
        QCOMPARE(StoredStart(perWithAnna), June(18, 9));
        QCOMPARE(move(0, 10, {mrYes}).size(), 1);
        QCOMPARE(StoredStart("{0000000A-0000-4000-8000-000000000004}"), June(18, 10));
        QCOMPARE(desk.book->CurrentItem()->id, perWithAnna);
    }

    // The book is read once, and another desk may have booked since: twelve looks free here.
    void everyWayToATakenTimeAsks()
    {
        OpenBook desk(27);
        const auto bookElsewhere = [] {
            PlannerRows rows = NewAppointment();
            rows.items.Append();
            for (const auto &[field, value] : {std::pair{"UnitID", 3}, {"UserID", 12}})
                rows.items.Set(field, value);
            rows.items.Set("AppStart", June(27, 12));
            rows.items.Set("AppStop", June(27, 12, 20));
            rows.items.Post();
            SaveAppointment(rows);
        };
        const auto pasteAfter = [&](Qt::Key key) {
            desk.Key(key, Qt::ControlModifier);
            desk.Click(0, 12);
            desk.Key(Qt::Key_V, Qt::ControlModifier);
        };
        const auto takeBack = [&] {
            desk.clinic.Run("UPDATE TmItem SET CancelType = 13001, AppStart = ?, AppStop = ? WHERE TmItemID = ?", {June(27, 12), June(27, 12, 15), karl});
            SetCancelType(karl, uncancel);
        };
        const std::pair<bool, std::function<void()>> ways[] = {{true, [&] { desk.grid->Drop(desk.grid, desk.At(0, 12)); }},
            {false, [&] { pasteAfter(Qt::Key_C); }}, {false, [&] { pasteAfter(Qt::Key_X); }}, {false, takeBack}};
        for (const auto &[confirms, way] : ways)
            for (const TModalResult reply : {mrCancel, mrOk}) {
                desk.clinic.Run("UPDATE TmItem SET Deleted = 1 WHERE AppStart = ?", {June(27, 12)});
                desk.clinic.Run("UPDATE TmItem SET AppStart = ?, AppStop = ?, CancelType = NULL, Deleted = 0 WHERE TmItemID = ?",
                                {June(27, 11), June(27, 11, 15), karl});
                QApplication::processEvents();          // the book hears of the former one
                desk.book->Refresh();
                desk.Click(0, 11);
                bookElsewhere();
                Answers answers{confirms ? mrYes : reply, reply};
                way();
                QVERIFY2(answers.texts.value(answers.texts.size() - 1).startsWith("This appointment is overlapping"), qPrintable(answers.texts.join('|')));
                QCOMPARE(desk.clinic.Value("SELECT COUNT(*) FROM TmItem WHERE AppStart = ? AND CancelType IS NULL AND Deleted = 0", {June(27, 12)}).toInt(),
                         reply == mrOk ? 2 : 1);
            }
    }

    void whatAColleagueHasMovedStaysWhereItIs()
    {
        OpenBook desk(27);
        const auto moveTo = [](DateTime start) {
            PlannerRows rows = GetAppointment(karl);
            rows.items.Set("AppStart", start);
            rows.items.Set("AppStop", start.AddMinutes(15));
            SaveAppointment(rows);
        };
        const auto cancel = [&] {
            AnswerDialog([](QWidget &dialog) {
                dialog.findChild<QListWidget *>("lstTerm")->setCurrentRow(0);
                Trigger(dialog, "btnOK");
            });
            Trigger(*desk.book, "btnCanceled");
        };
        const std::pair<TModalResult, std::function<void()>> commands[] = {{mrYes, [&] { desk.grid->Drop(desk.grid, desk.At(0, 14)); }},
                                                                           {mrOk, [&] { desk.Key(Qt::Key_Delete); }},
                                                                           {mrOk, [&] { desk.Key(Qt::Key_X, Qt::ControlModifier); }},
                                                                           {mrOk, [&] { Trigger(*desk.book, "btnArrived"); }}, {mrOk, cancel}};
        const auto giveTo = [](int patient) {
            PlannerRows rows = GetAppointment(karl);
            rows.patients.Delete();
            rows.patients.Append();
            rows.patients.Set("PatientID", patient);
            rows.patients.Post();
            rows.items.Set("Why", QString("Patient %1").arg(patient));
            rows.items.Post();
            SaveAppointment(rows);
        };
        for (const auto &[reply, command] : commands)
            for (const bool isMoved : {true, false}) {
                moveTo(June(27, 11));
                desk.book->Refresh();
                desk.Click(0, 11);
                isMoved ? moveTo(June(28, 9)) : giveTo(GetAppointmentPatientID(karl).value == 515 ? 516 : 515);
                Answers answers{reply, mrOk};
                command();
                QVERIFY2(answers.texts.value(answers.texts.size() - 1).endsWith("has been changed by Anna Berg meanwhile."),
                         qPrintable(answers.texts.join('|')));
                const Recordset stored = GetAppointment(karl).items;
                QCOMPARE(stored.Date("AppStart"), isMoved ? June(28, 9) : June(27, 11));
                QVERIFY(!stored.Bool("Deleted") && !stored.Bool("Arrived") && stored.IsNull("CancelType"));
                QCOMPARE(!desk.grid->ItemAtCell(desk.grid->RowOf(QTime(11, 0)), 0), isMoved);
            }
        // When the book is read again, the one who has got the time has not been chosen.
        desk.Click(0, 11);
        desk.book->Refresh();
        QTRY_VERIFY(desk.book->CurrentItem());
        giveTo(GetAppointmentPatientID(karl).value == 515 ? 516 : 515);
        desk.book->Refresh();
        QTRY_VERIFY(!desk.book->CurrentItem());
    }

    void resizingAndEsc()
    {
        OpenBook desk(27);
        desk.Click(0, 11);
        const QRect row = desk.grid->CellRect(0, desk.grid->RowOf(QTime(11, 0)));
        const QPoint edge(row.center().x(), row.top() + row.height() * 3 / 4 - 1);
        QTest::mousePress(desk.grid->viewport(), Qt::LeftButton, {}, edge);
        desk.MoveMouse(desk.At(0, 12));
        QCOMPARE(desk.book->CurrentItem()->EndTime(), June(27, 12, 15));
        desk.Key(Qt::Key_Escape);
        QTest::mouseRelease(desk.grid->viewport(), Qt::LeftButton, {}, desk.At(0, 12));
        QCOMPARE(desk.book->CurrentItem()->EndTime(), June(27, 11, 15));

        Answers answers{mrYes};
        QTest::mousePress(desk.grid->viewport(), Qt::LeftButton, {}, edge);
        desk.MoveMouse(desk.At(0, 11, 20));
        QTest::mouseRelease(desk.grid->viewport(), Qt::LeftButton, {}, desk.At(0, 11, 20));
        QCOMPARE(GetAppointment(karl).items.Date("AppStop"), June(27, 11, 35));
    }

    void copyCutAndPaste()
    {
        OpenBook desk(27);
        desk.Add("Bo Strand");
        const auto pasteAt = [&](int col, int hour) {
            desk.Click(col, hour);
            desk.Key(Qt::Key_V, Qt::ControlModifier);
            return desk.grid->ItemAtCell(desk.grid->RowOf(QTime(hour, 0)), col);
        };
        desk.Click(0, 11);
        desk.Key(Qt::Key_C, Qt::ControlModifier);
        const TSPPlanItem *copy = pasteAt(1, 12);
        QVERIFY(copy && copy->id != karl && copy->title.contains("Persson"));

        desk.Click(0, 11);
        desk.Key(Qt::Key_X, Qt::ControlModifier);
        desk.GoTo(28);
        QCOMPARE(pasteAt(0, 14)->id, karl);
        const auto left = TZVFrameData::GetExchangeFromClipboard();
        QCOMPARE(left.Type() + left.Appointment().PrimaryAppointmentID(), "ClipBoardCopy");
        QVERIFY(pasteAt(0, 15)->id != karl);
        QCOMPARE(StoredStart(karl), June(28, 14));
        desk.GoTo(27);
        QVERIFY(!desk.grid->ItemAtCell(desk.grid->RowOf(QTime(11, 0)), 0));

        QVERIFY(Trigger(*desk.book, "actSetPlannerMonth"));
        TSPMonthPlanner &month = *desk.book->MonthPlanner;
        for (const int day : {25, 26}) {
            const int cell = qRound(June(day) - month.ShownDays().start);
            QTest::mouseClick(month.viewport(), Qt::LeftButton, {}, month.CellRect(cell % 7, cell / 7).topLeft() + QPoint(4, 4));
            QTest::keyClick(&month, Qt::Key_V, Qt::ControlModifier);
            QCOMPARE(desk.clinic.Value("SELECT COUNT(*) FROM TmItem WHERE Deleted = 0 AND UserID = 12 AND AppStart = ?", {June(day, 14)}).toInt(), 1);
        }
    }

    void ofSeveralNoneIsTakenForTheFirst()
    {
        OpenBook desk(27);
        desk.Click(0, 11);
        desk.Key(Qt::Key_C, Qt::ControlModifier);
        desk.Click(0, 13);
        desk.Key(Qt::Key_V, Qt::ControlModifier);
        desk.Click(0, 11);
        QTest::mouseClick(desk.grid->viewport(), Qt::LeftButton, Qt::ControlModifier, desk.At(0, 13));
        QCOMPARE(desk.grid->SelectedCount(), 2);
        Answers told;
        desk.Key(Qt::Key_X, Qt::ControlModifier);
        QCOMPARE(told.texts, QStringList{"Only one appointment at a time can be cut or copied."});
        QCOMPARE(TZVFrameData::GetExchangeFromClipboard().Type(), "ClipBoardCopy");
        for (const char *const name : {"btnArrived", "btnCanceled", "btnOpenCaseBook", "btnPrintAppointmentCard", "tbtnEdit", "tbtnDelete"})
            QVERIFY2(!desk.book->findChild<QAction *>(name)->isEnabled(), name);
        QVERIFY(!desk.book->CanPaste().value_or(false));
    }

    void aCutAppointmentMovesAsItIsNowToWhereTheMenuWasOpened()
    {
        OpenBook desk(27);
        desk.Click(0, 11);
        desk.Key(Qt::Key_X, Qt::ControlModifier);
        PlannerRows rows = GetAppointment(karl);
        rows.items.Set("CancelType", 13001);
        rows.items.Set("Why", "Ring");
        SaveAppointment(rows);
        const auto pasteAt = [&](int hour) {
            desk.Click(0, 12);
            QTest::mouseClick(desk.grid->viewport(), Qt::RightButton, {}, desk.At(0, hour));
            desk.book->ClipboardPaste();
        };
        {
            Answers answers{mrNo};
            pasteAt(14);
            QVERIFY(answers.texts.value(0).contains("is canceled") && StoredStart(karl) == June(27, 11));
        }
        TZVPlannerSettings settings = TZVplannerData::GetPlannerSettings();
        settings.patNotifyByDefault = true;
        settings.Save();
        Answers again{mrYes};
        pasteAt(14);
        QCOMPARE(StoredStart(karl), June(27, 14));
        QVERIFY(GetAppointment(karl).items.IsNull("CancelType"));       // with another time he comes after all
        QVERIFY(!GetAppointment(karl).items.Bool("Notified"));          // but has to hear of it
        QCOMPARE(GetAppointment(karl).items.Text("Why"), "Ring");

        desk.Click(0, 14);
        desk.Key(Qt::Key_X, Qt::ControlModifier);
        rows = GetAppointment(karl);
        rows.patients.Set("PatientID", 515);
        rows.items.Set("Why", "");
        SaveAppointment(rows);
        desk.clinic.Run("UPDATE TmItem SET CreatedBy = (SELECT UserDataID FROM UserAccount WHERE UserID = 13) WHERE TmItemID = ?", {karl});
        Answers told;
        pasteAt(10);
        QVERIFY2(told.texts.value(0).endsWith("has been changed by Bo Strand meanwhile."), qPrintable(told.texts.join('|')));
        QCOMPARE(StoredStart(karl), June(27, 14));                      // nobody has told the other patient of ten

        desk.Click(0, 14);
        desk.Key(Qt::Key_X, Qt::ControlModifier);
        rows = GetAppointment(karl);
        rows.items.Set("AppStart", June(27, 13));
        SaveAppointment(rows);
        told.texts.clear();
        pasteAt(15);
        QCOMPARE(told.texts, QStringList());                            // his own change
        QCOMPARE(StoredStart(karl), June(27, 15));
    }

    void whoeverTakesACancelledPatientExpectsHim()
    {
        OpenBook desk(27);
        desk.Add("Bo Strand");
        const std::function<void()> takes[] = {[&] { desk.grid->Drop(desk.grid, desk.At(1, 11)); },
                                               [&] {
                                                   desk.Key(Qt::Key_X, Qt::ControlModifier);
                                                   desk.Click(1, 11);
                                                   desk.Key(Qt::Key_V, Qt::ControlModifier);
                                               }};
        for (const auto &take : takes) {
            PlannerRows rows = GetAppointment(karl);
            rows.items.Set("UserID", 12);
            rows.items.Set("CancelType", 13002);        // she is ill
            SaveAppointment(rows);
            desk.book->Refresh();
            desk.Click(0, 11);
            QTest::mouseClick(desk.grid->viewport(), Qt::LeftButton, {}, desk.At(0, 11) + QPoint(desk.grid->CellRect(0, 0).width() / 4, 0));
            Answers answers{mrYes};
            take();
            const Recordset stored = GetAppointment(karl).items;
            QCOMPARE(stored.Int("UserID"), 13);
            QVERIFY(stored.IsNull("CancelType") && stored.Date("AppStart") == June(27, 11));
        }
    }

    void wholeDaysAndHoursDoNotMix()
    {
        OpenBook desk(27);
        desk.Click(0, 11);
        desk.Key(Qt::Key_X, Qt::ControlModifier);
        desk.ClickBand();
        desk.Key(Qt::Key_V, Qt::ControlModifier);
        QCOMPARE(StoredStart(karl), June(27, 11));

        PlannerRows rows = GetAppointment(karl);
        rows.items.Set("AppStart", AllDayTimes(June(27)).first);
        rows.items.Set("AppStop", AllDayTimes(June(27)).second);
        SaveAppointment(rows);
        desk.book->Refresh();
        desk.ClickBand();
        desk.Key(Qt::Key_X, Qt::ControlModifier);
        desk.GoTo(28);
        desk.Click(0, 10);
        desk.Key(Qt::Key_V, Qt::ControlModifier);
        QCOMPARE(StoredStart(karl), AllDayTimes(June(28)).first);
    }

    void aRoomIsNotPastedToAnotherUnit()
    {
        OpenBook desk(18, "bo");
        PlannerRows rows = GetAppointment(perWithAnna);
        rows.items.Set("UserID", 13);
        SaveAppointment(rows);
        desk.book->Refresh();
        auto *const units = desk.book->findChild<QComboBox *>("cmbUnits");
        units->setCurrentIndex(units->findData(4));
        emit units->activated(units->currentIndex());
        desk.Add("Bo Strand");
        desk.Click(0, 9);
        desk.Key(Qt::Key_X, Qt::ControlModifier);
        desk.Click(1, 11);
        desk.Key(Qt::Key_V, Qt::ControlModifier);
        QCOMPARE(StoredStart(perWithAnna), June(18, 9));
        desk.Click(0, 11);
        desk.Key(Qt::Key_V, Qt::ControlModifier);
        QCOMPARE(StoredStart(perWithAnna), June(18, 11));
    }

    void aWaitingPlaceIsBookedWhereItLands_data()
    {
        QTest::addColumn<QString>("place");
        QTest::addColumn<bool>("pasted");
        QTest::addColumn<QTime>("at");
        QTest::addColumn<QString>("booked");
        QTest::newRow("dropped on a slot") << "2" << false << QTime(8, 50) << "08:40-09:00 2";
        QTest::newRow("pasted on a slot") << "2" << true << QTime(8, 50) << "08:40-09:00 2";
        QTest::newRow("until midnight") << "4" << false << QTime(23, 0) << "23:00-00:00 0";
    }
    void aWaitingPlaceIsBookedWhereItLands()
    {
        QFETCH(QString, place);
        QFETCH(bool, pasted);
        QFETCH(QTime, at);
        OpenBook desk(17);
        desk.Add("Bo Strand");
        desk.book->findChild<QAction *>("actSetDayRes10min")->trigger();
        place = "{0000000C-0000-4000-8000-00000000000" + place + '}';
        const auto request = PlaceRequest(*desk.book->GetParty(), place);
        desk.Click(1, at.hour(), at.minute());
        if (pasted) {
            TZVFrameData::CopyExchangeToClipboard(request);
            desk.Key(Qt::Key_V, Qt::ControlModifier);
        } else {
            TzvDragObject object;
            object.SetExchangeNode(request);
            emit desk.grid->OnDragDrop(object, desk.At(1, at.hour(), at.minute()));
        }
        QTRY_VERIFY(desk.active->GetActiveFrame() != desk.book);
        QVERIFY(desk.active->GetActiveFrame()->Save());
        QTRY_VERIFY(GetWaitingItem(place).items.Bool("Booked"));
        const PlannerRows rows = GetAppointment(GetWaitingItem(place).items.Text("TmItemID"));
        QCOMPARE(rows.items.Int("UserID"), 13);
        QCOMPARE(rows.patients.Int("PatientID"), GetWaitingItem(place).patients.Int("PatientID"));
        QTEST(rows.items.Date("AppStart").ToQTime().toString("HH:mm-") + rows.items.Date("AppStop").ToQTime().toString("HH:mm ")
                  + QString::number(rows.items.Int("TmCodeID")), "booked");
    }

    void buttonsFollowWhatIsInSight()
    {
        OpenBook desk(17, "bo");
        desk.Add("Karin Ek");
        desk.Click(1, 10);
        QVERIFY(desk.book->CurrentItem()->ContentHidden());
        QCOMPARE(desk.book->CurrentItem()->title + desk.book->CurrentItem()->details, "");
        QVERIFY(!Trigger(*desk.book, "btnView") && !Trigger(*desk.book, "tbtnDelete") && !*desk.book->CanCopy());
        QVERIFY(desk.grid->FindDisplayItem(desk.grid->ItemAtCell(desk.grid->RowOf(QTime(14, 0)), 0), -1, 0)->otherUnit);

        desk.Add("Anna Berg");
        desk.GoTo(18);
        desk.Click(2, 9);
        QVERIFY(Trigger(*desk.book, "btnArrived"));
        QVERIFY(desk.book->CurrentItem()->Arrived());
        desk.GoTo(19);
        QVERIFY(!Trigger(*desk.book, "tbtnDelete"));
        desk.GoTo(18);
        desk.Click(2, 8, 40);
        desk.Key(Qt::Key_Down);
        desk.Key(Qt::Key_Space);
        desk.clinic.Run("INSERT INTO TmItemPatient (TmItemID, TmItemVersion, PatientID) SELECT TmItemID, TmItemVersion, 515 FROM TmItemPatient WHERE PatientID <> 515 "
                        "AND TmItemID NOT IN (SELECT TmItemID FROM TmItemPatient WHERE PatientID = 515)");
        Answers answers{mrOk};
        desk.Key(Qt::Key_Delete);
        QVERIFY(answers.texts.value(0).startsWith("This will remove the appointment from all planners?"));
        QVERIFY2(answers.texts[0].contains("Nilsson, Maria"), qPrintable(answers.texts[0]));
        QCOMPARE(desk.clinic.Value("SELECT COUNT(*) FROM TmItem WHERE Deleted").toInt(), 2);
        QVERIFY(!desk.book->CurrentItem());

        // An editor that was left standing.
        ReserveTime(UnitID(3), 12, June(18, 15), June(18, 16));
        desk.book->Refresh();
        desk.Click(2, 15);
        QVERIFY(!Trigger(*desk.book, "tbtnDelete"));
        Answers more{mrCancel, mrOk};
        desk.Key(Qt::Key_Delete);
        QCOMPARE(desk.clinic.Value("SELECT COUNT(*) FROM TmReservation").toInt(), 1);
        desk.Key(Qt::Key_Delete);
        QCOMPARE(desk.clinic.Value("SELECT COUNT(*) FROM TmReservation").toInt(), 0);
        QVERIFY(!desk.grid->ItemAtCell(desk.grid->RowOf(QTime(15, 0)), 2));
    }

    void aBookThatWasOpenOverNightShowsTheNewDay()
    {
        OpenBook desk(15);
        const auto nextMorning = [&](int day) {
            SetNow(June(day, 8));
            desk.clinic.Run("UPDATE Session SET LastUse = ?", {UtcNow()});
            PostAppMessage({.number = amDataRowsChanged, .sender = miAll});
            QApplication::processEvents();
            return desk.grid->Date();
        };
        QCOMPARE(nextMorning(17), June(17));
        desk.GoTo(20);
        QCOMPARE(nextMorning(18), June(20));        // another day that somebody looked at

        desk.GoTo(18);
        QVERIFY(Trigger(*desk.book, "rdoWorkWeek"));
        desk.Click(0, 11);
        for (const int day : {20, 21, 22, 23})
            QCOMPARE(nextMorning(day), June(17));
        QCOMPARE(nextMorning(24), June(24));
    }

    void whoHasLeftIsOfferedWhileTimesAreBooked()
    {
        CaseBooks desk({}, "siv");
        desk.clinic.Run("UPDATE UserAccount SET Active = 0 WHERE LoginName <> 'siv'");
        desk.clinic.Run("UPDATE TmResource SET Active = 0");            // so are the patients of a room that is closed
        desk.Show(0, 0);
        const auto *const list = desk.Open<TfrmplannerOverView>("miPlanner;mcOverView;-1:")->findChild<QListWidget *>("cxLstAvailResources");
        QStringList offered;
        for (int i = 0; i < list->count(); ++i)
            offered << list->item(i)->text();
        QCOMPARE(offered.join(", "), "Siv Norén, Anna Berg, Bo Strand, Karin Ek, Rum 1, Rum 2");        // two others have no more appointments
    }

    void freeSlotsFollowABooking()
    {
        OpenBook desk(21);
        QVERIFY(Trigger(*desk.book, "rdoFreeSlots"));
        TSPMonthPlanner &month = *desk.book->MonthPlanner;
        QApplication::processEvents();
        QCOMPARE(month.FocusCellStart(), June(21));
        const QPoint friday = month.CellRect(month.FocusCol(), month.FocusRow()).center();
        QCOMPARE(month.HintAt(friday), "15  Besök\n");
        TSPPlanItem moved(month.Source());
        moved.Assign(*month.Source()->FindItemByID(karl));
        moved.id = karl;
        moved.SetTimes(June(21, 9), June(21, 9, 15));
        moved.Post();
        QCOMPARE(month.HintAt(friday), "14  Besök\n");
        QTest::mouseDClick(month.viewport(), Qt::LeftButton, {}, friday);
        QCOMPARE(desk.book->CurrentPlanner(), desk.grid);
        QCOMPARE(desk.grid->Date(), June(21));
    }

    void whoWasClickedInTheMonthIsBookedOnThatDay()
    {
        OpenBook desk(21);
        desk.Add("Bo Strand");
        QVERIFY(Trigger(*desk.book, "actSetPlannerMonth"));
        TSPMonthPlanner &month = *desk.book->MonthPlanner;
        const auto click = [&](int column, int day) {
            const int cell = qRound(June(day) - month.ShownDays().start), col = 7 * column + cell % 7;
            month.horizontalScrollBar()->setValue(col);
            QTest::mouseClick(month.viewport(), Qt::LeftButton, {}, month.CellRect(col, cell / 7).topLeft() + QPoint(4, 4));
        };
        Answers answers{mrOk, mrOk, mrOk, mrOk, mrOk, mrOk, mrOk};
        const auto offered = [&] {
            Trigger(*desk.book, "tbtnNew");
            QApplication::processEvents();
            const auto held = [&](const char *column) { return desk.clinic.Value(QString("SELECT %1 FROM TmReservation").arg(column)); };
            const std::pair time(held("UserID").toInt(), DateTime(held("AppStart").toDateTime()));
            if (desk.active->GetActiveFrame() != desk.book)
                desk.active->GetActiveFrame()->CloseFrame();
            return QTest::qWaitFor([&] { return held("COUNT(*)").toInt() == 0; }) ? time : std::pair(0, EmptyDate);
        };
        click(1, 25);
        QCOMPARE(offered(), std::pair(13, June(25, 8)));
        click(0, 26);
        QCOMPARE(offered(), std::pair(12, June(26, 8)));
        // A time that was chosen in the preview goes first, but not for another person or day.
        desk.book->ZVPreViewSlide1->PreViewButton->SetMiniMized(false);
        QTRY_VERIFY(desk.book->OneDayPlanner->isVisible() && desk.book->OneDayPlanner->Date() == June(26));
        const int hours = desk.book->OneDayPlanner->ColumnCount() / 24;
        QTest::mouseClick(desk.book->OneDayPlanner->viewport(), Qt::LeftButton, {}, desk.book->OneDayPlanner->CellRect(14 * hours, 0).center());
        QCOMPARE(offered(), std::pair(12, June(26, 14)));
        click(1, 26);
        QCOMPARE(offered(), std::pair(13, June(26, 8)));
        desk.book->OneDayPlanner->setFocus(Qt::TabFocusReason);             // he has chosen no time there
        QCOMPARE(offered(), std::pair(13, June(26, 8)));
        click(1, 27);
        QCOMPARE(offered(), std::pair(13, June(27, 8)));
        QTest::mouseDClick(month.viewport(), Qt::LeftButton, {}, month.CellRect(month.FocusCol(), month.FocusRow()).topLeft() + QPoint(4, 4));
        QCOMPARE(desk.book->CurrentPlanner(), desk.grid);
        QCOMPARE(offered(), std::pair(13, June(27, 8)));
    }

    void narrowColumnsTellTwoOfTheSameInitialsApart()
    {
        OpenBook desk(21, "anna", {"UPDATE UserData SET Initial = 'AB' WHERE Name = 'Karin Ek'"});
        for (const char *const name : {"Karin Ek", "Bo Strand", "Lena", "Nils", "Siv", "Rum 1", "Rum 2"})
            desk.Add(name);
        Trigger(*desk.book, "actSetPlannerWorkWeek");
        const QStringList painted = PaintedTexts(*desk.grid->viewport()).texts;
        QVERIFY2(painted.contains("Anna Berg") && painted.contains("Karin Ek") && painted.contains("BS"), qPrintable(painted.join('|')));
    }

    void theMonthNamesDaysAndPatientsInAnyNumberOfColumns()
    {
        OpenBook desk(21);
        QVERIFY(Trigger(*desk.book, "actSetPlannerMonth"));
        TSPMonthPlanner &month = *desk.book->MonthPlanner;
        for (const char *const name : {"", "Bo Strand", "Rum 1", "Karin Ek", "Siv Norén", "Rum 2"}) {
            if (*name)
                desk.Add(name);
            QApplication::processEvents();
            QBuffer svg;
            QSvgGenerator picture;
            picture.setOutputDevice(&svg);
            picture.setResolution(month.logicalDpiX());
            month.viewport()->render(&picture);
            static const QRegularExpression text("<text[^>]*>([^<]*)</text>");
            QStringList drawn;
            for (const QRegularExpressionMatch &found : text.globalMatch(QString::fromUtf8(svg.data()))) {
                drawn << found.captured(1).trimmed();
                QVERIFY2(!drawn.last().endsWith("…") || drawn.last().size() > 9, qPrintable(drawn.last()));
            }
            for (int day = 1; day <= 30; ++day)
                QVERIFY2(drawn.contains(QString::number(day)), qPrintable(drawn.join('|')));
            QVERIFY2(drawn.filter("Persson, K").size(), qPrintable(drawn.join('|')));
            month.setFocus();
            for (const Qt::Key key : {Qt::Key_End, Qt::Key_Home}) {
                QTest::keyClick(&month, key);
                QVERIFY(month.viewport()->rect().contains(month.CellRect(month.FocusCol(), month.FocusRow())));
            }
        }
    }

    void overridingADay_data()
    {
        QTest::addColumn<QTime>("start");
        QTest::addColumn<int>("length");
        QTest::addColumn<int>("count");
        QTest::addColumn<QString>("blocks");
        QTest::newRow("middle") << QTime(9, 0) << 10 << 6 << "08:00 Besök 4, 09:00 Telefon 6, 10:00 Besök 8";
        QTest::newRow("head") << QTime(8, 5) << 5 << 5 << "08:05 Telefon 5, 08:30 Besök 14";
        QTest::newRow("tail") << QTime(11, 20) << 30 << 2 << "08:00 Besök 13, 11:20 Telefon 2";
        QTest::newRow("inside a slot") << QTime(9, 5) << 5 << 1 << "08:00 Besök 16, 09:05 Telefon 1";
        QTest::newRow("all") << QTime(7, 0) << 60 << 6 << "07:00 Telefon 6";
        QTest::newRow("not over midnight") << QTime(23, 0) << 30 << 3 << "08:00 Besök 16, 23:00 Telefon 1";
    }
    void overridingADay()
    {
        QFETCH(QTime, start);
        QFETCH(int, length);
        QFETCH(int, count);
        OpenBook desk(19);
        desk.Click(0, 9);
        QVERIFY(!desk.book->findChild<QAction *>("actRemoveTemplate")->isEnabled());
        AnswerDialog([&](QWidget &dialog) {
            auto &block = static_cast<TFormTemplateOverride &>(dialog);
            block.SelectType(3);
            block.SetStart({June(19).ToQDate(), start});
            block.findChild<QSpinBox *>("SpinEditSlotDuration")->setValue(length);
            block.findChild<QSpinBox *>("SpinEditSlotCount")->setValue(count);
            Trigger(dialog, "btnOK");
        });
        desk.book->findChild<QAction *>("actSetTemplate")->trigger();
        QTEST(desk.Blocks(19), "blocks");
        desk.book->findChild<QAction *>("actRemoveTemplate")->trigger();
        QCOMPARE(desk.Blocks(19), "08:00 Besök 16");
    }

    void aDayKeepsItsTypeBesideAnotherOfItsName()
    {
        OpenBook desk(19, "anna", {"UPDATE TmCode SET Name = 'Telefon'", "UPDATE TmPeriodItem SET TmCodeID = 3"});
        desk.Click(0, 9);
        int type = 0;
        AnswerDialog([&](QWidget &dialog) {
            type = static_cast<TFormTemplateOverride &>(dialog).cxColorComboBox1->currentData().toInt();
            Trigger(dialog, "btnCancel");
        });
        desk.book->findChild<QAction *>("actSetTemplate")->trigger();
        QCOMPARE(type, 3);
    }

    void leaveThatAColleagueEntersIsSeenAfterRefresh()
    {
        OpenBook desk(19);
        QCOMPARE(desk.Blocks(19), "08:00 Besök 16");
        desk.clinic.Run("DELETE FROM TmPeriodItem");
        desk.book->Refresh();
        QCOMPARE(desk.Blocks(19), "");
    }

    void printsAListForEachColumnWithAppointments()
    {
        OpenBook desk(17);
        QVERIFY(Type(*desk.book, "cxteDayCount", "3"));
        desk.Add("Rum 1");
        TestPrinter printer;
        TestPrinter::Confirm();
        desk.book->Print();
        QCOMPARE(printer.jobs, 4);
        QVERIFY(printer.words.contains("Rum 1") && printer.words.contains("09:00-09:30 Holm, Per 20130512-T011 Besök: Astmakontroll")
                && !printer.words.contains("Provsson"));
        QVERIFY(Type(*desk.book, "cxteDayCount", "1"));
        desk.GoTo(9);
        Answers answers;
        desk.book->Print();
        QCOMPARE(answers.texts, QStringList("There are no appointments on these days."));
    }

    void theListAccountsForEveryTakenHour()
    {
        OpenBook desk(17);
        const auto book = [](DateTime start, DateTime end, const QString &description, const QString &why, const QList<int> &patients) {
            PlannerRows rows = NewAppointment();
            rows.items.Append();
            rows.items.Set("UnitID", 3);
            rows.items.Set("UserID", 13);
            rows.items.Set("AppStart", start);
            rows.items.Set("AppStop", end);
            rows.items.Set("Description", description);
            rows.items.Set("Why", why);
            rows.items.Set("Todo", why);
            for (const int patient : patients) {
                rows.patients.Append();
                rows.patients.Set("PatientID", patient);
            }
            SaveAppointment(rows);
        };
        book(June(17, 9), June(17, 10), "Besök", QString("Värk i <båda> knän, ā ø. ").repeated(12), {515, 516});
        book(AllDayTimes(June(17)).first, AllDayTimes(June(17)).second, "Kurs", {}, {});
        book(June(17, 11), June(17, 12), "Besök", "Kontroll", {516});
        book(June(17, 12), June(17, 13), "Besök", "Kontroll", {519});
        desk.Add("Bo Strand");
        TestPrinter printer;
        TestPrinter::Confirm();
        desk.book->Print();
        for (const char *row : {"All Day Kurs", "09:00-10:00 2 Patients",
                                "Patients Nilsson, Maria, 19940107-T066 Persson, Karl, 19510630-T055", "Persson, Karl 19510630-T055",
                                "Persson, Karl 1951-06-30", "14:00-15:00 Hidden content"})
            QVERIFY2(printer.words.contains(row), qPrintable(printer.words));
        QVERIFY(!printer.words.contains("Ozols"));
    }
};

TEST_CLASS(TestPlannerBook)
#include "plannerbook.moc"
