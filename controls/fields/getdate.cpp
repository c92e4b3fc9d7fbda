#include "controls/fields/getdate.h"
#include "controls/fields/monthcalendar.h"
#include "controls/fields/timepicker.h"
#include "controls/layout.h"
#include "controls/style.h"
#include "core/base/dates.h"
#include "core/facade/frameset.h"
#include "core/session/codenumber.h"

namespace {
const QString askAlways = "dbUser\\Module\\frmWorkFor";
}

TfrmGetDate_WokFor::TfrmGetDate_WokFor(QWidget *parent) : QWidget(parent)
{
    using namespace ui;
    message_ = new QLabel;
    message_->setTextFormat(Qt::PlainText);
    message_->setWordWrap(true);
    message_->hide();
    date_ = new TZVDropDownMonthCalendar;
    date_->setObjectName("edtDate");
    date_->setMaximumWidth(int(Wide::Date));
    time_ = new TZVTimePicker;
    time_->setObjectName("edtTime");
    auto tick = [](const char *name, const QString &caption) {
        auto *box = new QCheckBox(caption);
        box->setObjectName(name);
        return box;
    };
    useTime_ = tick("chkUseTime", tr("With &time"));
    private_ = tick("chkPrivate", tr("&Private to the patient"));
    defaultInNew_ = tick("chkDefault", tr("&Default when opening a casebook"));
    ask_ = tick("chkAsk", tr("A&sk whenever a casebook is opened"));
    persons_ = new QListWidget;
    persons_->setObjectName("lstWorkFor");
    ok_ = button("btnOk", tr("OK"));
    ok_->setDefault(true);
    cancel_ = button("btnCancel", tr("Cancel"));
    setLayout(column(message_, row(line(tr("D&ate:"), date_), useTime_, time_), line(tr("Document &for:"), persons_), private_, defaultInNew_, ask_,
                     buttons(ok_, cancel_)));
    layout()->setContentsMargins(16, 16, 16, 16);
    SetUseTime(false);
    SetPrivateOption(0);
    SetMode(3);

    on(useTime_, &QCheckBox::toggled, time_, &QWidget::setEnabled);
    on(persons_, &QListWidget::currentRowChanged, this, [this](int row) { ok_->setEnabled(row >= 0 || persons_->count() == 0); });
    on(persons_, &QListWidget::itemDoubleClicked, this, &TfrmGetDate_WokFor::Accept);
    on(ok_, &QPushButton::clicked, this, &TfrmGetDate_WokFor::Accept);
    on(cancel_, &QPushButton::clicked, this, [this] { CloseHost(this, mrCancel); });
}

void TfrmGetDate_WokFor::SetDateTime(DateTime date)
{
    date_->SetDate(date);
    time_->SetTime(date.ToQTime());
}

void TfrmGetDate_WokFor::SetUseTime(bool on)
{
    useTime_->setChecked(on);
    time_->setEnabled(on);
}

void TfrmGetDate_WokFor::SetPatientPrivate(bool on)
{
    private_->setChecked(on);
}

void TfrmGetDate_WokFor::SetPrivateOption(int containerKind)
{
    private_->setVisible(containerKind == 2);
}

void TfrmGetDate_WokFor::SetOKOnly(bool cancelAllowed)
{
    cancel_->setVisible(cancelAllowed);
}

void TfrmGetDate_WokFor::SetMode(int mode)
{
    defaultInNew_->setVisible(mode != 3);
    defaultInNew_->setChecked(mode == 1);
    defaultInNew_->setEnabled(mode != 1);
    ask_->setVisible(mode != 3);
}

void TfrmGetDate_WokFor::SetMessage(const QString &text)
{
    message_->setText(QString(text).replace("\r\n", "\n"));
    message_->setVisible(!text.isEmpty());
}

void TfrmGetDate_WokFor::Init()
{
    if (session_->settings)
        if (const TRegItem *item = session_->settings->FindItem(askAlways))
            ask_->setChecked(item->GetValueAsString() == "1");
    if (patient_ && message_->text().isEmpty())
        SetMessage(NameAndNumber(session_->LoadPerson(patient_)));
    // A colleague with a new name or title has another UserDataID, and is the same person.
    const UserID same = workFor_ ? session_->GetUser(workFor_).userID : UserID();
    persons_->clear();
    Recordset users = CoFrameSet::CreateRemote(session_->host)->GetWorkForUsersInUnit(session_->ticket, session_->unitID, caseBook_);
    for (users.First(); !users.Eof(); users.Next()) {
        const TZVPerson user = TZVPerson::FromRow(users);
        auto *line = new QListWidgetItem(Icon("patient"), user.name.endsWith(user.title) ? user.name : user.name + ", " + user.title, persons_);
        line->setData(Qt::UserRole, user.userDataID.value);
        if (same && user.userID == same)
            persons_->setCurrentItem(line);
    }
    const bool chosen = persons_->currentRow() >= 0 || persons_->count() == 0;
    if (!chosen)
        persons_->setCurrentIndex({});          // or the focus alone would choose the first one
    ok_->setEnabled(chosen);
    persons_->scrollToItem(persons_->currentItem());
    setFocusProxy(chosen ? static_cast<QWidget *>(date_) : persons_);
    date_->selectAll();                         // Qt does it in a dialog, but not where this drops down
}

void TfrmGetDate_WokFor::Accept()
{
    if (!ok_->isEnabled())
        return;
    if (session_->settings && !ask_->isHidden()) {
        const TRegItem *item = session_->settings->FindItem(askAlways);
        if (ask_->isChecked() != (item && item->GetValueAsString() == "1"))
            session_->settings->GetItem(askAlways)->SetValue(ask_->isChecked() ? "1" : "0");
    }
    CloseHost(this, mrOk);
}

DateTime TfrmGetDate_WokFor::GetDateTime() const
{
    return useTime_->isChecked() ? DateTime(date_->GetDate().ToQDate(), time_->GetTime()) : date_->GetDate();
}

// Who takes the present time has chosen none: the next record is written later.
DateTime TfrmGetDate_WokFor::GetChosen() const
{
    const DateTime date = GetDateTime();
    if (DiffMinutes(date, opened_) >= 0 && date <= Now())
        return Today();
    return GetUseTime() && date == Today() ? DateTime(date.ToQDate(), QTime(0, 0, 1)) : date;          // midnight was typed
}

bool TfrmGetDate_WokFor::GetUseTime() const { return useTime_->isChecked(); }
bool TfrmGetDate_WokFor::GetPatientPrivate() const { return private_->isChecked(); }
bool TfrmGetDate_WokFor::GetDefaultInNew() const { return defaultInNew_->isChecked(); }

UserDataID TfrmGetDate_WokFor::GetWorkForUser() const
{
    const QListWidgetItem *line = persons_->currentItem();
    return line ? UserDataID(line->data(Qt::UserRole).toInt()) : UserDataID(-1);
}
