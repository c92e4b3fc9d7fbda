#include "modules/prescriptions/password.h"
#include "controls/layout.h"
#include "controls/outside.h"
#include "controls/style.h"
#include "core/facade/prescriptions/prescsv.h"
#include "core/session/ask.h"
#include <security/pam_appl.h>

TZVCheckPassword::TZVCheckPassword(QWidget *owner, SystemCheck system) : TZVStoredPosForm(owner, "ZVCheckPassword"), system_(system)
{
    using namespace ui;
    setWindowTitle(tr("Confirm password"));
    useStoredSize = false;
    const Recordset names = Ask(&IPrescSV::GetLoginNames);
    hasSingleSignOn_ = !names.Text("SSOName").isEmpty();
    systemName_ = names.Text(hasSingleSignOn_ ? "SSOName" : "LoginName");
    auto *const Image1 = new QLabel;
    Image1->setPixmap(Icon("warning").pixmap(32));
    EditUserName = MakeField<QLineEdit>("EditUserName", {}, Wide::LongChoice);
    EditUserName->setText(names.Text("LoginName"));
    EditUserName->setEnabled(false);
    EditPassword = MakeField<QLineEdit>("EditPassword", {}, Wide::LongChoice);
    EditPassword->setEchoMode(QLineEdit::Password);
    setLayout(column(row(Image1, new QLabel(tr("Please confirm your password.")), stretch()), line(tr("Username:"), EditUserName),
                     line(tr("Password:"), EditPassword), ButtonRow({.onOK = [this] { return Confirm(); }, .helpName = nullptr})));
    OKButton()->setEnabled(false);
    on(EditPassword, &QLineEdit::textChanged, this, [this](const QString &text) { OKButton()->setEnabled(!text.isEmpty()); });
}

bool TZVCheckPassword::Confirm()
{
    const QString password = EditPassword->text();
    const auto byServer = [&] { return Ask(&IPrescSV::CheckPassword, EditUserName->text(), password); };
    const auto bySystem = [&] { return AskOutside(tr("Waiting for the password check..."), std::bind(system_, systemName_, password)); };
    // Each counts the other's password as a failed login, so the one whose password the user is used to is asked first.
    if (const WaitCursor wait; hasSingleSignOn_ ? bySystem() || byServer() : byServer() || bySystem())
        return true;
    MessageDlgDefault(tr("The password is incorrect. Please retype your password."), mtError, mbOK);
    EditPassword->clear();
    EditPassword->setFocus();
    return false;
}

namespace {
// PAM frees the answers.
int AnswerWithPassword(int count, const pam_message **questions, pam_response **answers, void *password)
{
    *answers = static_cast<pam_response *>(calloc(size_t(count), sizeof(pam_response)));
    if (!*answers)
        return PAM_BUF_ERR;
    for (int i = 0; i < count; ++i)
        if (questions[i]->msg_style == PAM_PROMPT_ECHO_OFF)
            (*answers)[i].resp = strdup(static_cast<const char *>(password));
    return PAM_SUCCESS;
}
}

bool ValidateLoginPassword(const QString &loginName, const QString &password)
{
    const QByteArray user = loginName.mid(loginName.indexOf('\\') + 1).toLocal8Bit();
    QByteArray secret = password.toLocal8Bit();
    if (secret.isEmpty() || user.isEmpty())
        return false;
    const pam_conv conversation{AnswerWithPassword, secret.data()};
    pam_handle_t *pam = nullptr;
    if (pam_start("zrk", user.constData(), &conversation, &pam) != PAM_SUCCESS)
        return false;
    void (*const noDelay)(int, unsigned, void *) = [](int, unsigned, void *) {};        // the window would freeze for seconds
    pam_set_item(pam, PAM_FAIL_DELAY, reinterpret_cast<const void *>(noDelay));
    int status = pam_authenticate(pam, PAM_SILENT | PAM_DISALLOW_NULL_AUTHTOK);
    if (status == PAM_SUCCESS)          // the password of one who has left is still right
        status = pam_acct_mgmt(pam, PAM_SILENT | PAM_DISALLOW_NULL_AUTHTOK);
    pam_end(pam, status);
    secret.fill('\0');
    return status == PAM_SUCCESS;
}

#include "moc_password.cpp"
