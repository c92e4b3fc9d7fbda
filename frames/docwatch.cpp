#include "frames/docwatch.h"
#include "controls/fields/monthcalendar.h"
#include "controls/layout.h"
#include "controls/uihelpers.h"
#include "core/base/messages.h"
#include "core/facade/document.h"
#include "core/session/ask.h"
#include "core/session/together.h"
#include "frames/rowfilters.h"

QString TrackingText(const Recordset &tracking)
{
    if (tracking.IsEmpty())
        return {};
    QString text;
    if (tracking.Int("UserID") > 0)
        text = TDocWatch::tr("by") + ' ' + FrameData()->GetUserByUserID(tracking.Get<UserID>("UserID")).name + ' ';
    text += TDocWatch::tr("from") + ' ' + tracking.Text("WatchFrom");
    if (!tracking.IsNull("DoneBefore"))
        text += ' ' + TDocWatch::tr("due") + ' ' + tracking.Text("DoneBefore");
    if (const QString comment = tracking.Text("Comment").trimmed(); !comment.isEmpty())
        text += "\r\n" + comment;
    return text;
}

TDocWatch::TDocWatch(QWidget *parent)
    : QWidget(parent), cbxWatch(ui::MakeField<QCheckBox>("cbxWatch", tr("&To be tracked by:"))),
      cbWatch(ui::MakeField<QComboBox>("cbWatch", {}, ui::Wide::LongChoice)),
      dtpFrom(ui::MakeField<TZVDropDownMonthCalendar>("dtpFrom")), dtpReadyBef(ui::MakeField<TZVDropDownMonthCalendar>("dtpReadyBef")),
      memWComm(ui::MakeField<QPlainTextEdit>("memWComm"))
{
    using namespace ui;
    dtpFrom->SetAllowEmpty(false);
    dtpReadyBef->SetAllowEmpty(true);
    setLayout(areas(form(row(cbxWatch, cbWatch), line(tr("From:"), dtpFrom), line(tr("Due:"), dtpReadyBef), line(tr("Comment to tracking:"), memWComm))));
    setFocusProxy(cbxWatch);
    TakeTick();
    on(cbxWatch, &QCheckBox::toggled, this, &TDocWatch::TakeTick);
    auto *const changes = new Changes;
    changes->setParent(this);
    for (QWidget *const field : std::initializer_list<QWidget *>{cbxWatch, cbWatch, dtpFrom, dtpReadyBef, memWComm})
        changes->Watch(field);
    on(changes, &Changes::Changed, this, [this] {
        if (loading_)
            return;
        modified_ = true;
        emit Changed();
    });
}

void TDocWatch::TakeTick()
{
    const bool tracked = cbxWatch->isChecked();
    cbWatch->setEnabled(tracked);
    for (QWidget *const field : std::initializer_list<QWidget *>{dtpFrom, dtpReadyBef, memWComm})
        EnableWithCaption(field, tracked);
    if (tracked && cbWatch->currentIndex() <= 0)
        cbWatch->setCurrentIndex(std::max(0, cbWatch->findData(workFor_.value)));
}

void TDocWatch::LoadWatch(const TZVParty &party, DataRowID document, CaseBookID caseBook)
{
    const QScopedValueRollback loading(loading_, true);
    Recordset users = Ask(&IDocument::GetWatchUsers, FrameData()->unitID, caseBook);
    const Recordset tracking = Ask(&IDocument::GetDocumentWatch, document);
    loaded_ = tracking.Save();
    workFor_ = party.workFor.userID;
    modified_ = false;
    cbWatch->clear();
    cbWatch->addItem(QString(), 0);
    for (; !users.Eof(); users.Next())
        cbWatch->addItem(users.Text("Name"), users.Int("UserID"));
    cbxWatch->setChecked(!tracking.IsEmpty());
    if (tracking.IsEmpty())
        return dtpFrom->SetDate(Today());
    // The list does not offer users of other units and those who have left, but one of them may be tracking the document.
    const auto user = tracking.Get<UserID>("UserID");
    if (cbWatch->findData(user.value) < 0)
        cbWatch->addItem(FrameData()->GetUserByUserID(user).name, user.value);
    cbWatch->setCurrentIndex(cbWatch->findData(user.value));
    dtpFrom->SetDate(tracking.Date("WatchFrom"));
    dtpReadyBef->SetDate(tracking.Date("DoneBefore"));
    ui::SetFieldValue(memWComm, tracking.Text("Comment"));
}

void TDocWatch::SaveWatch(DataRowID document)
{
    if (!modified_)
        return;
    Recordset tracking = Ask(&IDocument::GetDocumentWatch, document);
    if (const QByteArray now = tracking.Save(); std::exchange(loaded_, now) != now)
        throw FacadeError::RowChanged(tr("Somebody else has changed the tracking of this document since you opened it, so nothing was saved. "
                                         "If you save again, yours takes the place of this tracking:") + ' ' + (tracking.IsEmpty() ? tr("none") : TrackingText(tracking)));
    if (cbxWatch->isChecked()) {
        const QString comment = ui::FieldText(memWComm);
        tracking.Edit();
        tracking.Set("DataRowID", document);
        SetFieldAsVariant(tracking, "UserID", cbWatch->currentData(), !cbWatch->currentData().toInt());
        tracking.Set("WatchFrom", dtpFrom->IsDateEmpty() ? Today() : dtpFrom->GetDate());
        tracking.Set("DoneBefore", DateOrEmpty(dtpReadyBef));
        SetFieldAsVariant(tracking, "Comment", comment, comment.trimmed().isEmpty());
        tracking.Post();
    } else {
        DeleteAllRecords(tracking);
    }
    Ask(&IDocument::SaveDocumentWatch, tracking);
    Together::Then([this] {
        modified_ = false;
        PostAppMessage({.number = amNotifyCode, .value = ncDocWatchChanged});
    });
}

TDocWatchForm::TDocWatchForm(QWidget *owner, const TZVParty &party, DataRowID document, CaseBookID caseBook, const QString &about)
    : TZVStoredPosForm(owner, "DocWatchForm"), Watch(new TDocWatch)
{
    setWindowTitle(tr("Document tracking"));
    helpContext = HelpContext(8010);
    auto *const lblDocument = new QLabel(about);
    lblDocument->setObjectName("lblDocument");
    lblDocument->setTextFormat(Qt::PlainText);
    lblDocument->setWordWrap(true);
    lblDocument->setVisible(!about.isEmpty());
    setLayout(ui::column(lblDocument, Watch, ButtonRow({.onOK = [this, document] {
        if (!Watch->IsModified())
            return done(unchanged), false;
        Watch->SaveWatch(document);
        return true;
    }})));
    Watch->LoadWatch(party, document, caseBook);
}

void TDocWatchForm::reject()
{
    if (!Watch->IsModified() || MessageDlgHelp(tr("Do you want to cancel without saving?"), mtConfirmation, mbYes | mbNo, {}, mbNo) == mrYes)
        QDialog::reject();
}

#include "moc_docwatch.cpp"
