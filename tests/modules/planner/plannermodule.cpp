#include "controls/richtext/richpreview.h"
#include "modules/planner/controls/dayplanner.h"
#include "modules/planner/data/plannersettings.h"
#include "tests/modules/planner/bookingdesk.h"
#include "tests/support/print/testprinter.h"
#include "tests/support/run/run.h"

using namespace booking;
using Data = TZVplannerData;

namespace {
TSPPlanItem *Loaded(const QString &id)
{
    Data::ReloadRows(GetAppointment(id).items);
    return Data::GetPlannerSource()->FindItemByID(id);
}

QString Book(const Desk::Exchange &request)
{
    Data::SaveTransferAppointments(request);
    return request.Appointment().AppointmentDetail().Items(0).ID();
}

QStringList ViewMenu(TZVplannerData &module)
{
    QStringList names;
    for (const QAction *const action : module.GetMainMenu(ckMyWork)->mnuVisa->findChild<QMenu *>("Planner1")->actions().mid(5))
        names << action->text();
    return names;
}
}

class TestPlannerModule : public QObject {
    Q_OBJECT

private slots:
    void withoutABookNothingIsOffered()
    {
        Desk desk("nils");
        QVERIFY(!desk.Module().act0FNewAppointment->isEnabled() && !desk.Module().act0FNewWaiting->isEnabled());
        QVERIFY(desk.work.GetNavigator()->findItems("My planner", Qt::MatchRecursive).isEmpty());
        QVERIFY(!desk.Module().ReceiveSendTo(desk.work.GetParty()->WriteExchangeParty(), "act4CSendTo_Planner"));
    }

    void storedViewsOfTwoDesks()
    {
        Desk desk;
        const auto save = [](const char *name, int unit = 3) {
            Data::SaveStoredView({.name = name, .plannerType = ptFreeSlots, .timeScaleAuto = true, .resources = {{UnitID(unit), room1}}});
        };
        save("A\\B & C[]");
        save("Södra", 4);
        std::unique_ptr<TRegItem> other = LoadDbSettings("dbUser");         // he is logged in at another desk, too
        save("Team");
        Data::RebuildStoredViewMenu();
        QCOMPARE(ViewMenu(desk.Module()), (QStringList{"A\\B && C[]", "Team"}));           // Anna has no book at the southern unit
        TZVplannerData atNextStart(&desk.work);
        QCOMPARE(ViewMenu(atNextStart), ViewMenu(desk.Module()));
        const TzvStoredPlannerView view = Data::GetStoredViews().first();
        QVERIFY(view.name == "A\\B & C[]" && view.plannerType == ptFreeSlots && view.timeScaleAuto && view.resources.value(0).resourceID == room1);

        Data::WriteView(view, TZVCustomSettings(other.get(), "Module\\miPlanner\\PlannerViews\\View_Week"));
        SaveDbSettings(*other);
        Data::DeleteStoredView("team");
        QCOMPARE(Data::GetStoredViews().size(), 2);
        other = LoadDbSettings("dbUser");
        QCOMPARE(other->FindItem("Module\\miPlanner\\PlannerViews")->Count(), 3);
        Answers answers;
        QVERIFY(!desk.Open<TZVFrame>("miPlanner;mcOverView;-1:StoredViewName|Team"));
        QCOMPARE(answers.texts, QStringList{"The stored view 'Team' that's in your startlist has been deleted.\r\nPlease recreate your startlist."});
    }

    void aCutOneMovesWithAllItHas()
    {
        Desk desk;
        const auto request = desk.Request(June(19, 7));
        const auto patient = request.Appointment().AppointmentDetail().Items(0).Patient().Items(0);
        patient.SetUseSMSNotify(true);
        patient.SetCellPhoneNUmber("0701");
        patient.SetSMSDeltaDays(2);
        request.Datarow().Add().SetRowID(desk.clinic.Add(220, {{"Name", "Eksem"}}, karl).value);
        const QString id = Book(request);

        const auto cut = desk.Module().FillAppointmentRequest(Loaded(id), "ClipBoardCut");
        const AppointmentDetail detail = cut.Appointment().AppointmentDetail().Items(0);
        detail.User().Clear();
        detail.Resource().Add().SetID(12);
        detail.SetStartTime(DateTimeToXML(June(21, 7)));
        detail.SetEndTime(DateTimeToXML(June(21, 8)));
        QCOMPARE(Book(cut), id);
        const PlannerRows moved = GetAppointment(id);
        QVERIFY(moved.items.IsNull("UserID") && moved.items.Int("TmResourceID") == 12);
        QCOMPARE(moved.patients.Date("SMSNotifyDate").Day(), June(19));
        QCOMPARE(moved.patients.Text("SMSPhoneNumber"), "0701");
        QCOMPARE(moved.links.RecordCount(), 1);
        QVERIFY(!Data::GetPlannerSource()->FindItemByID(id));       // gone from its former day
    }

    void aReminderFollowsTheVisit()
    {
        Desk desk;
        const auto request = desk.Request(June(15, 18));        // today
        const auto patient = request.Appointment().AppointmentDetail().Items(0).Patient().Items(0);
        patient.SetUseSMSNotify(true);
        patient.SetCellPhoneNUmber("0701");
        patient.SetSMSDeltaDays(0);
        const QString id = Book(request);
        const auto reminded = [](const QString &visit) { return GetAppointment(visit).patients.Date("SMSNotifyDate"); };
        QVERIFY(reminded(id) > Now() && reminded(id) < June(15, 18));
        const auto pasted = [&](const char *type, DateTime start) {
            const auto document = desk.Module().FillAppointmentRequest(Loaded(id), type);
            const AppointmentDetail detail = document.Appointment().AppointmentDetail().Items(0);
            detail.SetStartTime(DateTimeToXML(start));
            detail.SetEndTime(DateTimeToXML(start.AddMinutes(30)));
            if (QString(type) == "ClipBoardCopy")
                detail.SetID({});
            return Book(document);
        };
        QCOMPARE(reminded(pasted("ClipBoardCut", June(20, 7))).Day(), June(19));
        const QString past = pasted("ClipBoardCopy", June(12, 7));
        QVERIFY(past != id && reminded(past).IsEmpty());
        TSPPlanItem *const dragged = Loaded(id);
        dragged->MoveBy(5);
        Data::SaveChangedItem(dragged);
        QCOMPARE(reminded(id).Day(), June(24));
    }

    void aLinkedOneChangesInAllColumns()
    {
        Desk desk;
        TSPDayPlanner planner;
        planner.SetSource(Data::GetPlannerSource());
        planner.SetDate(June(18));
        for (const int key : {anna, room1, anna})
            Data::AddPlannerResource(&planner, UnitID(3), key);
        QCOMPARE(planner.Resources().size(), 2);
        const QString link = Loaded(persInRoom)->linkID;
        const auto count = [&](auto property) {
            return std::ranges::count_if(planner.Source()->Items(),
                                         [&](const TSPPlanItem *item) { return item->linkID == link && std::invoke(property, item); });
        };
        const auto toggle = [&](TModalResult answer) {
            Answers notice{answer};
            planner.ClearSelectedItems();
            planner.SelectItemByID(persInRoom);
            desk.Module().ToggleCancelAppointment(nullptr, &planner);
            return count(&TSPPlanItem::Cancelled);
        };
        QCOMPARE(toggle(mrAbort), 0);
        AnswerDialog([](QWidget &dialog) {
            dialog.findChild<QListWidget *>()->setCurrentRow(0);
            Trigger(dialog, "btnOK");
        });
        QCOMPARE(toggle(mrOk), 2);
        QCOMPARE(toggle(mrOk), 0);

        planner.SelectItemByID(persInRoom);
        Data::ToggleArrived(&planner);
        QCOMPARE(count(&TSPPlanItem::Arrived), 2);
        TSPPlanItem *const dragged = Loaded(persInRoom);
        dragged->MoveBy(1 / 24.0);
        dragged->SetResourceID(bo);
        Data::SaveChangedItem(dragged);
        QCOMPARE(count([](const TSPPlanItem *item) { return item->StartTime() == June(18, 10); }), 2);
        const auto arrived = [&] { return desk.clinic.Value("SELECT COUNT(*) FROM TmItem WHERE TmItemLinkID = ? AND Arrived = 1", {link}).toInt(); };
        QCOMPARE(arrived(), 2);
        CancelLinkedAppointments(link, 13001);
        TSPPlanItem *const postponed = Loaded(persInRoom);
        postponed->MoveBy(1);
        Data::SaveChangedItem(postponed);
        QCOMPARE(arrived(), 0);
        QCOMPARE(count(&TSPPlanItem::Cancelled), 0);
        TSPPlanItem *const shown = Loaded(persInRoom);
        CancelLinkedAppointments(link, 13001);          // at another desk
        shown->MoveBy(1);
        Data::SaveChangedItem(shown);
        QCOMPARE(count(&TSPPlanItem::Cancelled), 2);
        Data::DeleteAppointment(persInRoom);
        QCOMPARE(count([](const TSPPlanItem *) { return true; }), 0);
    }

    void previewsTellWhatIsStored()
    {
        Desk desk;
        TfrmPreViewRich preview;
        const auto text = [&] { return preview.RichView1->toPlainText(); };
        QVERIFY(!desk.Module().ShowAppointmentPreview(preview, persInRoom).IsEmpty());
        QVERIFY(preview.Head->GetColumn(0)->GetCaption().contains("Holm, Per"));
        for (const char *const part : {"Norra enheten", "Anna Berg", "Rum 1", "08-465 004 48", "Duration : 00:30"})
            QVERIFY2(text().contains(part), part);

        Answers answers;
        QVERIFY(desk.Module().ShowAppointmentPreview(preview, "{0000000A-0000-4000-8000-000000000001}").IsEmpty());      // Karin's private one
        QCOMPARE(answers.texts, QStringList{"Appointment is not avalible"});
        QVERIFY(!text().contains("Holm"));

        desk.clinic.Run("UPDATE TmItem SET TmItemSerialID = ? WHERE TmItemID IN (?, ?)", {karlsPlace, persInRoom, karls});
        desk.clinic.Run("UPDATE TmItem SET CancelType = 13001 WHERE TmItemID = ?", {persInRoom});
        desk.Module().ShowAppointmentPreview(preview, karls, pmFocusIcons);
        QVERIFY(text().contains(DateTimeToShortString(June(18, 9))) && text().contains(DateTimeToShortString(June(27, 11))));
        QCOMPARE(text().count("Canceled"), 1);      // or somebody tells the patient to come then
        QVERIFY(preview.Links.values().contains("ViewItem:" + karls) && preview.Links.values().contains("FocusPlannerItem:" + karls));

        BookPlace(karlsPlace, karls);
        desk.Module().ShowWaitingItemPreview(preview, karlsPlace, true);
        QVERIFY(text().contains("Sjukgymnastik") && text().contains("Persson, Karl") && text().contains("Booked"));
    }

    void openingTheCaseBookMarksArrivedWhenTheUserWantsIt()
    {
        Desk desk;
        const auto open = [&](int patient = per) {
            desk.Show(0, 0);
            desk.Module().ShowAppointment(nullptr, Loaded(persInRoom)->id);
            auto *const preview = desk.work.GetActiveFrame()->findChild<TfrmPreViewRich *>();
            preview->OnJump(preview->RichView1, patient, QString("Journal:7:%1#").arg(patient));
            return desk.clinic.Value("SELECT COUNT(*) FROM TmItem WHERE Arrived = 1 AND TmItemLinkID IS NOT NULL").toInt();
        };
        QCOMPARE(open(), 0);
        TZVPlannerSettings settings = Data::GetPlannerSettings();
        settings.patArrivedOnOpenCaseBook = true;
        settings.Save();
        QCOMPARE(open(), 0);        // nobody has come three days early
        desk.clinic.Run("UPDATE TmItem SET AppStart = ?, AppStop = ? WHERE TmItemLinkID IS NOT NULL", {June(15, 9), June(15, 10)});
        desk.clinic.Run("UPDATE TmItem SET CancelType = 13001 WHERE TmItemLinkID IS NOT NULL");
        QCOMPARE(open(), 0);
        desk.clinic.Run("UPDATE TmItem SET CancelType = NULL WHERE TmItemLinkID IS NOT NULL");
        QCOMPARE(open(karl), 0);    // had the time before a colleague gave it to Per
        QCOMPARE(open(), 2);
    }

    void cardsGoToTheLiving()
    {
        Desk desk;
        const QString id = Book(desk.Request(June(19, 15), {anna, room1}, {olle, karl, maria}));
        desk.clinic.Run("UPDATE TmItem SET TmCodeID = 3 WHERE TmItemID = ?", {id});
        TestPrinter printer;
        Answers answers;
        AnswerDialog([](QWidget &dialog) { dialog.close(); });
        desk.Module().PrintAppointmentCard(id);
        QVERIFY(!printer.jobs && !Loaded(id)->Notified());

        answers.texts.clear();
        TestPrinter::Confirm();
        desk.Module().PrintAppointmentCard(id);
        QCOMPARE(answers.texts, QStringList{"You can't send an appointment card to Lund, Olle. The patient is registered as deceased."});
        QCOMPARE(printer.jobs, 2);
        QVERIFY2(printer.words.contains("15:00 - 15:30 Type Telefon") && printer.words.contains("Rum 1") && printer.words.contains("Anna Berg"),
                 qPrintable(printer.words));
        QVERIFY(printer.words.contains("Persson, Karl") != printer.words.contains("Nilsson, Maria"));
        for (Recordset rows = desk.Booked(); !rows.Eof(); rows.Next())
            QVERIFY(Data::GetPlannerSource()->FindItemByID(rows.Text("TmItemID"))->Notified());
        TZVPlannerSettings settings = Data::GetPlannerSettings();
        settings.patNotifyByDefault = true;
        settings.Save();            // for new ones
        Loaded(id)->MoveBy(1);      // their cards name another day now
        Data::SaveChangedItem(Data::GetPlannerSource()->FindItemByID(id));
        QVERIFY(!GetAppointment(id).items.Bool("Notified"));
    }

    void whoIsMovedToAnotherUnitHasNotBeenTold()
    {
        Desk desk("bo");
        desk.clinic.Run("UPDATE TmItem SET Notified = 1 WHERE TmItemID = ?", {karls});
        TSPPlanItem *const dragged = Loaded(karls);
        dragged->SetUnitID(UnitID(4));
        dragged->SetResourceID(bo);
        Data::SaveChangedItem(dragged);
        const Recordset now = GetAppointment(karls).items;
        QVERIFY(now.Int("UnitID") == 4 && !now.Bool("Notified"));
    }

    // Karl came without papers the second time.
    void whoIsRegisteredTwiceIsWrittenToOnceWhereHeLives()
    {
        Desk desk;
        constexpr int karlsDouble = 519;
        const QString id = Book(desk.Request(June(19, 15), {anna}, {karlsDouble, karl}));
        desk.clinic.Run("UPDATE PatientAddress SET CareOf = 'Fam. Ek' WHERE PatientID = ?", {karl});
        desk.clinic.Run("UPDATE Unit SET Address2 = 'Hus B' WHERE UnitID = 3");
        TestPrinter printer;
        TestPrinter::Confirm();
        desk.Module().PrintAppointmentCard(id);
        QCOMPARE(printer.jobs, 1);
        for (const char *const text : {"Persson, Karl C/O Fam. Ek Hamngatan 41", "Norra vägen 3 Hus B"})
            QVERIFY2(printer.words.contains(text), qPrintable(printer.words));
        desk.clinic.Run("UPDATE Patient SET Deceased = 1 WHERE PatientID = ?", {karlsDouble});
        const Answers answers;
        desk.Module().PrintAppointmentCard(id);
        QCOMPARE(answers.texts, QStringList{"You can't send an appointment card to Persson, Karl. The patient is registered as deceased."});
        QCOMPARE(printer.jobs, 1);
    }

    void theCardOfAnotherTimeNotifiesNobody()
    {
        Desk desk;
        Loaded(karls)->MoveBy(1);
        Data::SaveChangedItem(Data::GetPlannerSource()->FindItemByID(karls));
        TestPrinter printer;
        TestPrinter::Confirm();
        desk.Module().PrintAppointmentCard(karls, 1);
        QVERIFY(printer.jobs == 1 && !GetAppointment(karls).items.Bool("Notified"));
        QVERIFY2(printer.words.contains("Version 1 of 2"), qPrintable(printer.words));

        Data::DeleteAppointment(karls);
        Answers sure{mrYes};
        TestPrinter::Confirm();
        desk.Module().PrintAppointmentCard(karls);
        QVERIFY2(printer.words.contains("Deleted"), qPrintable(printer.words));
    }

    void waitingPrintouts()
    {
        Desk desk;
        TestPrinter printer;
        const PlannerRows siblings = GetWaitingItem("{0000000C-0000-4000-8000-000000000003}");
        for (const char *const report : {"Waiting_Call1", "Waiting_Card1"}) {
            TestPrinter::Confirm();
            QVERIFY(desk.Module().PrintWaitingItems(report, siblings.items, siblings.patients));
            QVERIFY(printer.words.contains("Sjukgymnastik") && printer.words.contains("Ek, "));
        }
        QVERIFY(!printer.words.contains("Deceased"));
        desk.clinic.Run("UPDATE Patient SET Deceased = 1 WHERE PatientID = 516");
        const PlannerRows karls = GetWaitingItem("{0000000C-0000-4000-8000-000000000001}");
        TestPrinter::Confirm();
        QVERIFY(desk.Module().PrintWaitingItems("Waiting_Card1", karls.items, karls.patients));
        QVERIFY2(printer.words.contains("Deceased"), qPrintable(printer.words));
        TestPrinter::Confirm();
        QVERIFY(desk.Module().PrintWaitingItems("Waiting_List1", Ask(&ITmWaitList::GetWaitingListPrint, 7)));
        QCOMPARE(printer.jobs, 6);
        QVERIFY(printer.words.contains("Alm, Rita") && printer.words.contains("Persson, Karl"));
    }
};

TEST_CLASS(TestPlannerModule)
#include "plannermodule.moc"
