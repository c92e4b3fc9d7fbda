#include "formats/messages/zrkmessage.h"
#include "modules/cases_groups/groups/groups_appedit.h"
#include "modules/cases_groups/groups/groups_data.h"
#include "modules/planner/overview/planneroverview.h"
#include "modules/planner/patient/bookingrows.h"
#include "tests/modules/planner/bookingdesk.h"
#include "tests/support/run/run.h"
#include <random>

using namespace booking;

namespace {
DateTime July(int day, int hour = 0, int minute = 0) { return DateTime(QDate(2024, 7, day), QTime(hour, minute)); }

// What the receptionist has on paper beside the program: who comes when, to whom.
struct Visit {
    QString id;
    int patient = 0;
    DateTime start;
    int minutes = 30;
    QList<int> keys;
    bool cancelled = false, reminded = true;        // where there is time left for it
    bool isMeeting = false;                         // of a group
    int series = 0;

    QString Text() const
    {
        QStringList columns;
        for (const int key : keys)
            columns << QString::number(key);
        columns.sort();
        return QString("%1 %2 %3 min with %4%5").arg(patient).arg(DateTimeToXML(start)).arg(minutes).arg(columns.join('+'), cancelled ? " cancelled" : "");
    }
};

// A morning at the reception, with the book and its editor, while Bo books at a desk of his own.
class Reception {
public:
    explicit Reception(uint seed) : random_(seed), bo_(desk.clinic.Login("bo", 3))
    {
        desk.clinic.Run("DELETE FROM TmPeriodItem");        // a new visit would take the length of its slot
        desk.clinic.Run("UPDATE TmItem SET Deleted = 1 WHERE UnitID = 3 AND AppStop > ?", {Today()});
        for (const int patient : patients_)
            desk.clinic.Run("UPDATE Patient SET MobilePhone = ? WHERE PatientID = ?", {QString("070-%1").arg(patient), patient});
        book_ = desk.Open<TfrmplannerOverView>("miPlanner;mcOverView;-1:");
        grid_ = book_->DayPlanner;
        book_->ZVSlidePanel->SetPanelState(spFixed);
        auto *const offered = book_->findChild<QListWidget *>("cxLstAvailResources");
        for (const char *const name : {"Bo Strand", "Rum 1"}) {
            offered->setCurrentItem(offered->findItems(name, Qt::MatchStartsWith).value(0));
            Trigger(*book_, "btnSelect");
        }
        book_->findChild<QAction *>("actSetDayRes30min")->trigger();
        Type(*book_, "cxteDayCount", "2");
        Type(*book_, "ZVDropDownMonthCalendar1", QLocale().toString(July(1).ToQDate(), RegionalFormats().shortDate));
        before_ = SetAnswerer([this](const Question &question) {
            texts_ << question.text;
            const bool consents = !leaves_ && question.buttons != mbOK && (always_ || Any(4));
            agreed_ &= consents;
            return leaves_ ? mrYes : !consents ? question.Harmless() : question.buttons & mbYes ? mrYes : mrOk;
        });
    }
    ~Reception() { SetAnswerer(before_); }

    // Answers what is wrong afterwards.
    QString Step()
    {
        texts_.clear();
        agreed_ = true;
        const QStringList before = Doubles();
        const int kind = visits_.size() < 3 ? 0 : Any(9);
        switch (kind) {
        case 0: case 1: Book(); break;
        case 2: Edit(); break;
        case 3: Drag(); break;
        case 4: Paste(true); break;
        case 5: Paste(false); break;
        case 6: Cancel(); break;
        case 7: Meet(); break;
        default: OtherDesk();
        }
        if (!Any(4))
            book_->Refresh();
        QApplication::processEvents();

        QStringList wrong;
        for (const QString &twice : Doubles())
            if (!before.contains(twice) && texts_.filter("This appointment is overlapping").filter(twice.section(':', 0, 0) + '.').isEmpty())
                wrong << "taken twice unseen: " + twice;
        wrong << Difference("stored", Stored(), Texts()) << Difference("called", Called(), Expected());
        wrong.removeAll({});
        return wrong.isEmpty() ? QString() : QString("step %1, %2\n%3").arg(kind).arg(texts_.join(" | "), wrong.join('\n'));
    }

    Desk desk;

private:
    int Any(int count) { return int(random_() % uint(count)); }
    DateTime AnyTime() { return July(1 + Any(2), 8 + Any(4), 30 * Any(2)); }
    DateTime AnyDay() { return Any(6) ? July(1 + Any(2)) : Today(); }           // today it is too late for a reminder
    Visit &AnyVisit()
    {
        for (;;)
            if (Visit &visit = visits_[size_t(Any(int(visits_.size())))]; !visit.isMeeting)
                return visit;
    }

    void Book()
    {
        const QList<QList<int>> with{{anna}, {bo}, {room1}, {anna, room1}};
        Visit made{.patient = patients_[Any(3)], .start = DateTime(AnyDay().ToQDate(), AnyTime().ToQTime()), .keys = with[Any(4)]};
        Visit next = made;
        next.start = July(made.start.Day() == July(1) ? 2 : 1).AddMinutes(DiffMinutes(made.start, made.start.Day()));
        const auto request = desk.Request(made.start, made.keys, {made.patient});
        if (!Any(4)) {
            made.series = next.series = int(visits_.size()) + 1;
            const AppointmentDetail detail = request.Appointment().AppointmentDetail().Add();
            detail.SetStartTime(DateTimeToXML(next.start));
            detail.SetEndTime(DateTimeToXML(next.start.AddMinutes(next.minutes)));
            for (const int key : next.keys)
                AddDetailResource(detail, key);
            detail.Patient().Add().SetID(next.patient);
        }
        TfrmplannerEdit *const editor = desk.New(request);
        if (!editor || !agreed_)
            return;
        editor->findChild<QTabWidget *>("PageControl1")->setCurrentWidget(editor->findChild<QWidget *>("tsSMSReminder"));
        if (auto *const list = editor->findChild<TZVTreeList *>("cxTreeList1"); list->GetRow(0)->GetTicked(0) && !Any(4)) {
            QTreeView *const tree = list->SubTreeList;
            QTest::mouseClick(tree->viewport(), Qt::LeftButton, {}, tree->visualRect(tree->model()->index(0, 0)).center());
            made.reminded = next.reminded = false;
        }
        if (!Any(3))
            OtherDesk();
        if (!Save(*editor))
            return;
        Add(made);
        if (made.series)
            Add(next);
    }

    void Edit()
    {
        Visit &visit = AnyVisit();
        if (visit.series)
            return AddToSeries(visit);
        const Visit read = visit;
        TfrmplannerEdit *const editor = desk.Edit(visit.id);
        const DateTime day = Any(2) ? read.start.Day() : AnyDay();
        const QTime time(8 + Any(4), 30 * Any(2));
        Type(*editor, "AppDate", DateToDisplayString(false, day));
        Type(*editor, "DateTimePicker1", time.toString("HH:mm"));
        if (!Any(3))
            OtherDesk();
        if (const DateTime start(day.ToQDate(), time); Save(*editor) && start != read.start)
            Move(visit, start, read.keys);
    }

    // One more takes part in all that are not cancelled; in this one he books it again.
    void AddToSeries(Visit &visit)
    {
        const auto more = std::ranges::find_if(names_, [&](const auto &column) { return !visit.keys.contains(column.first); });
        if (more == names_.end())
            return;
        TfrmplannerEdit *const editor = desk.Edit(visit.id);
        AnswerDialog([&](QWidget &dialog) {
            auto *const offered = dialog.findChild<QListWidget *>("cxLstAvailResources");
            offered->setCurrentItem(offered->findItems(more->second, Qt::MatchExactly).value(0));
            Trigger(dialog, "btnSelect");
            static_cast<QDialog &>(dialog).accept();
        });
        Trigger(*editor, "btnAddResource");
        if (!Save(*editor))
            return;
        const QList<int> keys = visit.keys + QList{more->first};
        visit.cancelled = false;
        for (Visit &one : visits_)
            if (one.series == visit.series && !one.cancelled)
                one.keys = keys;
    }

    void Meet()
    {
        Visit meeting{.start = AnyTime(), .minutes = 60, .reminded = false, .isMeeting = true};
        auto *const editor = desk.Open<TfrmGroupsAppEdit>("miGroups;mcNew;vsNew:1:Appoints|True");
        Type(*editor, "dpStartDate", DateToDisplayString(false, meeting.start));
        Type(*editor, "tpStartTime", meeting.start.ToQTime().toString("HH:mm"));
        if (!Any(3))
            OtherDesk();
        if (!Save(*editor))
            return;
        Recordset rows = Read();
        for (rows.First(); !rows.Eof(); rows.Next())
            if (rows.Int("GrAppointmentID") == desk.clinic.Value("SELECT MAX(GrAppointmentId) FROM GrAppointment").toInt())
                meeting.keys << ResourceKeyOf(rows);
        visits_.push_back(meeting);
    }

    bool Save(TZVFrame &editor)
    {
        Trigger(editor, "btnSave");
        if (agreed_)
            return true;
        const QScopedValueRollback leaving(leaves_, true);
        editor.CloseFrame();
        QApplication::processEvents();
        return false;
    }

    void Drag()
    {
        Visit &visit = AnyVisit();
        const bool isAsShown = Select(visit);
        grid_->SetTopRow(grid_->RowOf({7, 0}));
        const DateTime start = AnyTime();
        const int key = Any(2) ? visit.keys[0] : QList{anna, bo, room1}[Any(3)];
        if (!grid_->SelectedItem())
            return;
        const DateTime shown = grid_->SelectedItem()->StartTime();
        const QRect cell = grid_->CellRect(ColumnOf(shown, grid_->SelectedItem()->ResourceID()), grid_->RowOf(shown.ToQTime()));
        QTest::mouseClick(grid_->viewport(), Qt::LeftButton, {}, cell.center() + QPoint(grid_->SelectedItem()->Cancelled() ? cell.width() / 4 : 0, 0));
        if (!grid_->SelectedItem() || grid_->SelectedItem()->id != visit.id)        // another one lies there, too
            return;
        grid_->Drop(grid_, grid_->CellRect(ColumnOf(start, key), grid_->RowOf(start.ToQTime())).center());
        if (agreed_ && isAsShown)
            Move(visit, start, visit.keys.size() > 1 ? visit.keys : QList{key});
    }

    void Paste(bool cuts)
    {
        Visit &visit = AnyVisit();
        const bool isAsShown = Select(visit);
        const DateTime start = AnyTime();
        const int key = visit.keys[0], column = ColumnOf(start, key), row = grid_->RowOf(start.ToQTime());
        const TSPPlanItem *const there = grid_->ItemAtCell(row, column);
        if (!grid_->SelectedItem() || (there && !there->Cancelled()))
            return;
        grid_->setFocus();
        cuts ? book_->ClipboardCut() : book_->ClipboardCopy();
        if (!agreed_)           // he was told that it is another one now
            return;
        grid_->ClearSelectedItems();
        grid_->SetSelection({column, row}, {column, row});
        book_->ClipboardPaste();
        if (!agreed_)
            return;
        if (cuts && isAsShown)
            Move(visit, start, visit.keys);
        Visit copy = visit;
        copy.start = start;
        copy.cancelled = false;
        copy.series = 0;
        if (!cuts)
            Add(copy);
    }

    void Cancel()
    {
        Visit &visit = AnyVisit();
        if (visit.cancelled && Any(2)) {            // in the reception's list
            SetCancelType(visit.id, uncancel);
            visit.cancelled = !agreed_;
            return;
        }
        const bool isAsShown = Select(visit);
        if (!grid_->SelectedItem())
            return;
        const bool cancels = !grid_->SelectedItem()->Cancelled();
        const QScopedValueRollback always(always_, cancels);
        if (cancels)
            AnswerDialog([](QWidget &dialog) {
                dialog.findChild<QListWidget *>()->setCurrentRow(0);
                Trigger(dialog, "btnOK");
            });
        desk.Module().ToggleCancelAppointment(book_, grid_);
        if (agreed_ && isAsShown)
            visit.cancelled = cancels;
    }

    // Nobody asks Bo, so he never gets a time that is taken.
    void OtherDesk()
    {
        const auto server = CoTmClient::CreateRemote("localhost");
        Visit *const visit = visits_.empty() || !Any(3) ? nullptr : &AnyVisit();
        Visit next = visit ? *visit : Visit{.patient = patients_[Any(3)], .start = AnyTime(), .keys = {Any(2) ? anna : bo}, .reminded = false};
        auto rows = visit ? server->GetItem(bo_, visit->id) : server->BlankItem(bo_);
        if (visit && !rows[0].IsNull("TmItemLinkID"))
            rows[0] = server->GetLinkedItems(bo_, rows[0].Text("TmItemLinkID"));
        if (visit && Any(2))
            next.cancelled = true;
        else if (visit)
            next.start = DateTime(visit->start.ToQDate(), AnyTime().ToQTime());
        if (!visit) {
            rows[0].Append();
            rows[0].Set("UnitID", 3);
            rows[0].Set("UserID", next.keys[0]);
            rows[1].Append();
            rows[1].Set("PatientID", next.patient);
            rows[1].Post();
        }
        for (rows[0].First(); !rows[0].Eof(); rows[0].Next()) {
            rows[0].Set("AppStart", next.start);
            rows[0].Set("AppStop", next.start.AddMinutes(next.minutes));
            if (next.cancelled)
                rows[0].Set("CancelType", 13001);
            rows[0].Post();
        }
        try {
            server->SaveItem(bo_, rows[0], rows[1], rows[2], {});
        } catch (const FacadeError &error) {
            if (!error.IsRowChanged())
                throw;
            return;
        }
        visit ? void(*visit = next) : Add(next);
    }

    void Add(Visit visit)
    {
        visit.id.clear();
        Find(visits_.emplace_back(visit));
    }
    void Find(Visit &visit)
    {
        QStringList known;
        for (const Visit &one : visits_)
            if (&one != &visit)
                known << one.id;
        Recordset rows = Read();
        for (rows.First(); !rows.Eof(); rows.Next())
            if (rows.Int("PatientID") == visit.patient && rows.Date("AppStart") == visit.start && !known.contains(rows.Text("TmItemID"))
                && visit.keys[0] == ResourceKeyOf(rows))
                visit.id = rows.Text("TmItemID");
    }
    static void Move(Visit &visit, DateTime start, const QList<int> &keys)
    {
        visit.cancelled &= visit.start == start && visit.keys == keys;
        visit.start = start;
        visit.keys = keys;
    }

    // Whether the book shows the visit as it is.
    bool Select(const Visit &visit)
    {
        grid_->ClearSelectedItems();
        grid_->SelectItemByID(visit.id);
        const TSPPlanItem *const item = grid_->SelectedItem();
        return item && item->StartTime() == visit.start && item->Cancelled() == visit.cancelled && visit.keys.contains(item->ResourceID());
    }
    int ColumnOf(DateTime start, int key) const
    {
        for (int column = 0; column < grid_->ColumnCount(); ++column)
            if (grid_->GetCellDates(column, 0).start.Day() == start.Day() && grid_->GetCellResource(column, 0)->resourceID == key)
                return column;
        return -1;
    }

    // Of each two who come at the same time to the same one: to whom, and who.
    QStringList Doubles() const
    {
        QStringList doubles;
        for (const Visit &one : visits_)
            for (const Visit &other : visits_)
                for (const int key : one.keys)
                    if (&one < &other && !one.cancelled && !other.cancelled && other.keys.contains(key) && one.start < other.start.AddMinutes(other.minutes)
                        && other.start < one.start.AddMinutes(one.minutes))
                        doubles << names_.at(key) + ": " + one.id + ' ' + DateTimeToXML(one.start) + ", " + other.id + ' ' + DateTimeToXML(other.start);
        return doubles;
    }

    Recordset Read()
    {
        desk.clinic.store.Begin(false);
        const auto end = qScopeGuard([this] { desk.clinic.store.Rollback(); });
        return desk.clinic.store.Read("SELECT t.*, x.PatientID FROM TmItem t LEFT JOIN TmItemPatient x ON x.TmItemID = t.TmItemID AND x.TmItemVersion = t.TmItemVersion "
                                      "WHERE t.UnitID = 3 AND t.AppStop > ? AND t.Deleted = 0", {Today()});
    }
    QStringList Stored()
    {
        std::map<QString, Visit> stored;
        Recordset rows = Read();
        for (rows.First(); !rows.Eof(); rows.Next()) {
            Visit &visit = stored[rows.Text(rows.IsNull("TmItemLinkID") ? "TmItemID" : "TmItemLinkID")];
            visit.patient = rows.Int("PatientID");
            visit.start = rows.Date("AppStart").Day().AddMinutes(DiffMinutes(rows.Date("AppStart"), rows.Date("AppStart").Day()));
            visit.minutes = DiffMinutes(rows.Date("AppStop"), visit.start);
            visit.cancelled = !rows.IsNull("CancelType");
            visit.keys << ResourceKeyOf(rows);
        }
        QStringList texts;
        for (const auto &[id, visit] : stored)
            texts << visit.Text();
        return texts;
    }
    QStringList Texts() const
    {
        QStringList texts;
        for (const Visit &visit : visits_)
            texts << visit.Text();
        return texts;
    }

    // The telephones that the service for SMS would ring, and for which time.
    QStringList Called()
    {
        for (int id; (id = desk.clinic.Value("SELECT MIN(MsgOutID) FROM MessageOut WHERE MsgOutID > ?", {message_}).toInt());) {
            const auto sent = GetZRKMessage(LoadXMLText(desk.clinic.Value("SELECT Msg FROM MessageOut WHERE MsgOutID = ?", {message_ = id}).toString()));
            const auto reminder = sent.Body().ZRKAppointmentReminder();
            if (reminder.Function() == "Del")
                called_.remove(reminder.ID());
            else if (reminder.Function() == "Add")
                called_[reminder.ID()] = reminder.PhoneNumber() + ' ' + DateTimeToXML(XMLToDateTime(reminder.AppointmentDate()));
        }
        return called_.values();
    }
    QStringList Expected() const
    {
        QStringList expected;
        for (const Visit &visit : visits_)
            if (!visit.cancelled && visit.reminded && visit.start > July(1))
                expected << QString("070-%1 ").arg(visit.patient) + DateTimeToXML(visit.start);
        return expected;
    }
    static QString Difference(const QString &what, QStringList is, QStringList own)
    {
        is.sort();
        own.sort();
        return is == own ? QString() : QString("%1:\n  %2\non paper:\n  %3").arg(what, is.join("\n  "), own.join("\n  "));
    }

    static constexpr std::array patients_{maria, karl, per};
    const std::map<int, QString> names_{{anna, "Anna Berg"}, {bo, "Bo Strand"}, {room1, "Rum 1"}};
    std::mt19937 random_;
    const Ticket bo_;
    TfrmplannerOverView *book_ = nullptr;
    TSPDayPlanner *grid_ = nullptr;
    Answerer before_;
    std::deque<Visit> visits_;         // they keep their places
    QStringList texts_;
    QMap<QString, QString> called_;
    int message_ = 0;
    bool agreed_ = true, always_ = false, leaves_ = false;
};
}

class TestRandomBook : public QObject {
    Q_OBJECT

private slots:
    void initTestCase() { RegisterModuleDataClass<TZVGroupsData>(); }

    void nobodyIsCalledToATimeThatIsNotHis_data()
    {
        QTest::addColumn<uint>("seed");
        for (const uint seed : {5u, 7u, 20u})
            QTest::addRow("%u", seed) << seed;
    }
    void nobodyIsCalledToATimeThatIsNotHis()
    {
        QFETCH(const uint, seed);
        Reception reception(seed);
        for (int step = 0; step < 30; ++step) {
            const QString wrong = reception.Step();
            QVERIFY2(wrong.isEmpty(), qPrintable(QString("after %1 steps: ").arg(step) + wrong));
        }
    }
};

TEST_CLASS(TestRandomBook)
#include "randombook.moc"
