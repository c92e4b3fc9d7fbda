#include "framework/login.h"
#include "controls/layout.h"
#include "controls/style.h"
#include "core/base/version.h"
#include "core/facade/errors.h"
#include "core/facade/sessionfacade.h"
#include "core/session/framedata.h"
#include <pwd.h>
#include <unistd.h>

namespace {
constexpr char program[] = "ZRKClient";

QString ProgramVersion()
{
    return GetExeFileVersion().section('.', 0, 1);
}

template<class Widget> Widget *NewField(const char *name)
{
    return static_cast<Widget *>(ui::MakeField(name, {}, QMetaType::fromType<QString>(), ui::Wide::Name));
}

QLineEdit *PasswordEdit(const char *name)
{
    auto *edit = NewField<QLineEdit>(name);
    edit->setEchoMode(QLineEdit::Password);
    return edit;
}

QLabel *WarningLabel(const char *name)
{
    auto *label = new QLabel;
    label->setObjectName(name);
    label->setTextFormat(Qt::PlainText);
    label->setWordWrap(true);
    label->setForegroundRole(QPalette::WindowText);
    QPalette palette = label->palette();
    palette.setColor(QPalette::WindowText, Look().warning);
    label->setPalette(palette);
    label->hide();
    return label;
}

void Show(QLabel *label, const QString &text)
{
    label->setText(text);
    label->setVisible(!text.isEmpty());
}
}

TfrmLogin::TfrmLogin(QWidget *owner) : TZVStoredPosForm(owner, "frmLogin")
{
    using namespace ui;
    setWindowTitle(tr("Log in"));
    edtSite = NewField<QLineEdit>("edtSite");
    edtUser = NewField<QLineEdit>("edtUser");
    edtPassword = PasswordEdit("edtPassword");
    cmbUnit = NewField<QComboBox>("cmbUnit");
    lblMessage = WarningLabel("lblMessage");
    lvSampleUsers = new QTreeWidget;
    lvSampleUsers->setObjectName("lvSampleUsers");
    lvSampleUsers->setColumnCount(4);
    lvSampleUsers->setHeaderHidden(true);
    lvSampleUsers->setRootIsDecorated(false);
    lvSampleUsers->setUniformRowHeights(true);
    lvSampleUsers->header()->setSectionResizeMode(QHeaderView::ResizeToContents);
    lvSampleUsers->setHorizontalScrollBarPolicy(Qt::ScrollBarAlwaysOff);
    grpSampleUsers = group(tr("Sample clinic: choose a user"), lvSampleUsers);
    setLayout(column(title(tr("ZRK")), lblMessage,
                     line(tr("&Site:"), edtSite), line(tr("&User name:"), edtUser), line(tr("&Password:"), edtPassword), line(tr("U&nit:"), cmbUnit),
                     grpSampleUsers, ButtonRow({.okCaption = tr("Log in"), .helpName = nullptr})));

    guarded(this, [this] { store_.SetLoginName(TZVLogInSettings::path); });
    settings_ = TZVCustomSettings(store_.GetRoot(), TZVLogInSettings::path).Read<TZVLogInSettings>();
    edtSite->setText(settings_.site.isEmpty() ? "localhost" : settings_.site);
    edtUser->setText(settings_.user);
    OfferUnits();

    on(edtUser, &QLineEdit::textChanged, this, &TfrmLogin::OfferUnits);
    for (QLineEdit *edit : {edtUser, edtPassword, edtSite})
        on(edit, &QLineEdit::textChanged, this, &TfrmLogin::Discard);       // the session was another's
    on(edtSite, &QLineEdit::editingFinished, this, &TfrmLogin::LoadSampleUsers);
    on(lvSampleUsers, &QTreeWidget::itemClicked, this, &TfrmLogin::FillInSampleUser);      // comes also for the user who is selected already
    // With the arrow keys, too, the fields show which user Enter would log in.
    on(lvSampleUsers, &QTreeWidget::itemSelectionChanged, this, [this] {
        if (const auto chosen = lvSampleUsers->selectedItems(); !chosen.isEmpty())
            FillInSampleUser(chosen.first());
    });
    on(lvSampleUsers, &QTreeWidget::itemDoubleClicked, OKButton(), &QPushButton::click);
    LoadSampleUsers();
    (edtUser->text().isEmpty() ? edtUser : edtPassword)->setFocus();
}

void TfrmLogin::SetMessage(const QString &text)
{
    Show(lblMessage, text);
    CancelButton()->setText(tr("Exit ZRK"));
}

void TfrmLogin::SetReLogin(const QString &userName)
{
    reLogin_ = true;
    edtUser->setText(userName);         // this user, and not the last one who has logged in here
    if (const TZVFrameData *session = FrameData()) {
        edtSite->setText(session->host);
        cmbUnit->clear();
        cmbUnit->addItem(session->unitName);
    }
    edtSite->setReadOnly(true);
    cmbUnit->setEnabled(false);
    // Empty for a user who had logged in by the account of the operating system, and must type the name now. In any case it must be the same user.
    edtUser->setReadOnly(!userName.isEmpty());
    grpSampleUsers->hide();
    (userName.isEmpty() ? edtUser : edtPassword)->setFocus();
}

// Offers the units of the last login, but only to the same user. Others are asked for theirs after the login.
void TfrmLogin::OfferUnits()
{
    if (reLogin_)
        return;
    cmbUnit->clear();
    if (edtUser->text().trimmed().compare(settings_.user, Qt::CaseInsensitive) == 0 && !settings_.user.isEmpty())
        cmbUnit->addItems(settings_.units);
    cmbUnit->setCurrentText(settings_.unit);
    cmbUnit->setEnabled(cmbUnit->count() > 1);
}

QString TfrmLogin::GetUserName() const
{
    return edtUser->text().trimmed();
}

void TfrmLogin::LoadSampleUsers()
{
    lvSampleUsers->clear();
    try {
        const WaitCursor wait;
        Recordset users = CoSessionFacade::CreateRemote(edtSite->text().trimmed())->GetSampleUsers();
        for (users.First(); !users.Eof(); users.Next()) {
            auto *item = new QTreeWidgetItem(lvSampleUsers, {users.Text("LoginName"), users.Text("Name"), users.Text("Title"), users.Text("UnitName")});
            item->setIcon(0, Icon("user"));
            item->setData(0, Qt::UserRole, users.Text("Password"));
        }
    } catch (const std::exception &) {
        // The server cannot be reached. The login that follows reports it.
    }
    const int count = lvSampleUsers->topLevelItemCount();
    grpSampleUsers->setVisible(count && !reLogin_);
    lvSampleUsers->setFixedHeight(count * lvSampleUsers->sizeHintForRow(0) + 2 * lvSampleUsers->frameWidth());
}

void TfrmLogin::FillInSampleUser(QTreeWidgetItem *item)
{
    edtUser->setText(item->text(0));
    edtPassword->setText(item->data(0, Qt::UserRole).toString());
}

void TfrmLogin::Refuse(const QString &text, QWidget *field)
{
    Show(lblMessage, text);
    resize(width(), std::max(height(), layout()->totalHeightForWidth(width())));       // a long message would squeeze the fields
    field->setFocus();
    if (auto *edit = qobject_cast<QLineEdit *>(field))
        edit->selectAll();
}

// Asks for the new password twice, until both are the same. Empty when the user cancels.
QString TfrmLogin::AskNewPassword(const QString &reason)
{
    using namespace ui;
    QDialog dialog(this);
    dialog.setObjectName("frmNewPassword");
    dialog.setWindowTitle(tr("New password"));
    QLineEdit *edtNew = PasswordEdit("edtNew"), *edtRepeat = PasswordEdit("edtRepeat");
    QLabel *lblReason = WarningLabel("lblReason");
    QPushButton *ok = button("btnOK", tr("OK")), *cancel = button("btnCancel", tr("Cancel"));
    dialog.setLayout(column(title(tr("New password")), lblReason, line(tr("&New password:"), edtNew), line(tr("&Repeat it:"), edtRepeat), buttons(ok, cancel)));
    ok->setDefault(true);
    Show(lblReason, reason);
    edtNew->setFocus();
    on(cancel, &QPushButton::clicked, &dialog, &QDialog::reject);
    on(ok, &QPushButton::clicked, &dialog, [&] {
        if (!edtNew->text().isEmpty() && edtNew->text() == edtRepeat->text())
            return dialog.accept();
        Show(lblReason, tr("The two passwords are not the same."));
        edtNew->setFocus();
        edtNew->selectAll();
    });
    return dialog.exec() == QDialog::Accepted ? edtNew->text() : QString();
}

// Empty when the user gives up.
QString TfrmLogin::ChangePassword(ISessionFacade &server, const QString &password, QString reason)
{
    for (;;) {
        const QString changed = AskNewPassword(reason);
        if (changed.isEmpty())
            return {};
        try {
            const WaitCursor wait;
            server.ChangePassword(GetUserName(), password, changed);
            return changed;
        } catch (const FacadeError &e) {
            if (e.Number() != erPasswordTooWeak)
                throw;
            reason = e.Text();
        }
    }
}

// A password that has run out is changed on the way.
void TfrmLogin::LogIn()
{
    host_ = edtSite->text().trimmed();
    const auto server = CoSessionFacade::CreateRemote(host_);
    for (QString password = edtPassword->text(); ticket_.IsEmpty() && !password.isEmpty();) {
        QString reason;
        try {
            const WaitCursor wait;
            ticket_ = server->Login(GetUserName(), password, program, ProgramVersion());
            units_ = server->GetUnits(ticket_);
        } catch (const FacadeError &e) {
            if (e.Number() != erMustChangePassword && e.Number() != erPasswordExpired)
                throw;
            password = ChangePassword(*server, password, e.Text());
        }
    }
}

// False when the user has to choose first.
bool TfrmLogin::ChooseUnit()
{
    if (reLogin_ && FrameData() ? units_.Locate("UnitID", FrameData()->unitID) : units_.Locate("Name", cmbUnit->currentText()))
        return true;
    if (reLogin_ || units_.IsEmpty()) {
        Refuse(units_.IsEmpty() ? tr("You work at no unit.") : tr("You no longer work at this unit."), edtUser);
        return false;
    }
    cmbUnit->clear();
    for (units_.First(); !units_.Eof(); units_.Next())
        cmbUnit->addItem(units_.Text("Name"));
    units_.First();
    if (units_.RecordCount() == 1)
        return true;
    cmbUnit->setCurrentIndex(-1);
    cmbUnit->setEnabled(true);
    Refuse(tr("Choose the unit where you work today."), cmbUnit);
    return false;
}

void TfrmLogin::accept()
{
    if (GetUserName().isEmpty())
        return Refuse(tr("Type your user name."), edtUser);
    if (edtPassword->text().isEmpty())
        return Refuse(tr("Type your password."), edtPassword);
    try {
        if (ticket_.IsEmpty())
            LogIn();
        if (ticket_.IsEmpty() || !ChooseUnit())
            return;
        if (const TZVFrameData *session = FrameData(); session && reLogin_) {
            int level = 0;
            TZVPerson person;
            LoadLoginUser(host_, ticket_, GetUnitID(), level, person);
            if (person.userID != session->user.userID) {
                Discard();
                return Refuse(tr("Only %1 can go on here: the open casebooks wait for the same user.").arg(session->user.name), edtUser);
            }
        }
    } catch (const FacadeError &e) {
        Discard();
        return Refuse(e.Text(), e.Number() == erNotConnected ? edtSite : edtPassword);
    }
    guarded(this, [this] { StoreLogin(); });
    QDialog::accept();
}

void TfrmLogin::reject()
{
    Discard();
    QDialog::reject();
}

void TfrmLogin::Discard()
{
    if (!ticket_.IsEmpty())
        LogoutSession(host_, ticket_);
}

void TfrmLogin::StoreLogin()
{
    settings_.site = host_;
    settings_.user = GetUserName();
    settings_.unit = GetUnitName();
    settings_.units.clear();
    Recordset units = units_;
    for (units.First(); !units.Eof(); units.Next())
        settings_.units << units.Text("Name");
    TZVCustomSettings(store_.GetRoot(), TZVLogInSettings::path).Write(settings_);
    store_.SaveAll(*store_.GetRoot());
}

QString GetWindowsLogonName()
{
    const passwd *account = getpwuid(geteuid());
    return QSysInfo::machineHostName() + '\\' + (account ? QString::fromLocal8Bit(account->pw_name) : QString());
}

bool FindLoginUnit(const QString &host, const Ticket &ticket, const QString &unitName, UnitID &unit)
{
    Recordset units = CoSessionFacade::CreateRemote(host)->GetUnits(ticket);
    if (!units.Locate("Name", unitName))
        return false;
    unit = units.Get<UnitID>("UnitID");
    return true;
}

void LoadLoginUser(const QString &host, const Ticket &ticket, UnitID unit, int &adminLevel, TZVPerson &person)
{
    const auto [level, user] = CoSessionFacade::CreateRemote(host)->SelectUnit(ticket, unit);
    adminLevel = level;
    person = TZVPerson::FromRow(user);
}

void LogoutSession(const QString &host, Ticket &ticket)
{
    try {
        CoSessionFacade::CreateRemote(host)->Logout(ticket);
    } catch (const std::exception &) {
        // Not reported: an unused session ends by itself.
    }
    ticket = Ticket();
}
