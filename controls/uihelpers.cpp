#include "controls/uihelpers.h"
#include "controls/fields/monthcalendar.h"
#include "controls/layout.h"
#include "core/base/dates.h"
#include "core/base/msgdialogs.h"
#include "core/base/recordset.h"

void ApplyFieldSizesToEdits(const Recordset &rows, QWidget *frame)
{
    for (QWidget *edit : frame->findChildren<QWidget *>(QRegularExpression("^(edt|cmb).")))
        ui::SetFieldSize(edit, rows, edit->objectName().mid(3));
}

void SendMailTo(const QString &address, const QString &subject, const QString &body)
{
    // Each part is encoded by itself: an address from a register must not bring further receivers or files.
    QByteArray url = "mailto:" + QUrl::toPercentEncoding(address, "@");
    char sign = '?';
    for (const auto &[name, text] : {std::pair("subject=", subject), {"body=", body}})
        if (!text.isEmpty())
            url += std::exchange(sign, '&') + QByteArray(name) + QUrl::toPercentEncoding(text);
    if (!QDesktopServices::openUrl(QUrl::fromEncoded(url)))
        MessageDlgDefault(QCoreApplication::translate("UIHelpers", "There is no mail program that could be opened."), mtInformation, mbOK);
}

bool ConfirmDocumentationDate(bool askForOld, bool useTime, DateTime date)
{
    constexpr int daysBack = 21;
    const DateTime now = Now();
    if (date <= now && !(askForOld && date < now.AddDays(-daysBack)))
        return true;
    const QString text = QCoreApplication::translate("UIHelpers", "Do you want to change documentation date to: %s ?").replace("%s", DateToDisplayString(useTime, date));
    return MessageDlgHelp(text, mtConfirmation, mbYes | mbNo, {}, mbNo) != mrNo;
}

DateTime DateOrEmpty(const TZVDropDownMonthCalendar *field) { return field->IsDateEmpty() ? EmptyDate : field->GetDate(); }
