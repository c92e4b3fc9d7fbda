#include "controls/recordheader.h"
#include "controls/fields/getdate.h"
#include "controls/imagelists.h"
#include "controls/layout.h"
#include "controls/popup.h"
#include "controls/style.h"
#include "core/base/dates.h"
#include "core/facade/errors.h"
#include "core/facade/frameset.h"

TfrmNotatInfo::TfrmNotatInfo(QWidget *parent) : QWidget(parent)
{
    auto *lines = new QVBoxLayout(this);
    lines->setContentsMargins(0, 0, 0, 0);
    lines->setSpacing(0);
    lblImported_ = new QLabel;
    lblImported_->setObjectName("lblImportedFrom");
    lblImported_->setTextFormat(Qt::PlainText);
    lblImported_->setWordWrap(true);
    lblImported_->setContentsMargins(12, 5, 12, 0);
    lblImported_->hide();
    lines->addWidget(lblImported_);
    auto *values = new QWidget;
    values->setFixedHeight(46);
    lines->addWidget(values);
    auto *line = new QHBoxLayout(values);
    line->setContentsMargins(12 - TZVDropFormLabel::margin, 5, 12, 3);
    line->setSpacing(24);
    auto add = [&](const char *name, const QString &caption) {
        auto *label = new TZVDropFormLabel;
        label->setObjectName(name);
        label->SetShowButton(false);
        QLayout *value = ui::above(caption, label).layout;
        value->itemAt(0)->widget()->setContentsMargins(TZVDropFormLabel::margin, 0, 0, 0);
        line->addLayout(value);
        return label;
    };
    lblDate_ = add("lblDate", tr("Documentation date"));
    lblLiable_ = add("lblLiable", tr("Liable"));
    lblUnit_ = add("lblUnit", tr("Unit"));
    lblCaseBook_ = add("lblCaseBook", tr("Casebook"));
    lblVersion_ = add("lblVersion", tr("Version"));
    line->addStretch(1);
    lblSign_ = new TZVDropFormLabel;
    lblSign_->setObjectName("lblSign");
    line->addWidget(lblSign_);
    for (TZVDropFormLabel *label : {lblDate_, lblLiable_}) {
        on(label, &DropControl::PopUp, this, &TfrmNotatInfo::ShowDateForm);
        on(label, &DropControl::CloseUp, this, &TfrmNotatInfo::ApplyDatePopup);
    }
    on(lblVersion_, &DropControl::PopUp, this, &TfrmNotatInfo::ShowVersions);
    on(lblSign_, &DropControl::PopUp, this, &TfrmNotatInfo::ShowSignatures);
    setSizePolicy(QSizePolicy::Preferred, QSizePolicy::Fixed);
    hide();
}

void TfrmNotatInfo::LoadFromRecordset(const Recordset &row)
{
    const auto number = [&](const char *field) { return row.HasField(QString::fromLatin1(field)) ? row.Int(field) : 0; };
    const auto moment = [&](const char *field) { return row.HasField(QString::fromLatin1(field)) ? row.Date(field) : EmptyDate; };
    row_ = DataRowID(number("DataRowID"));
    caseBook_ = CaseBookID(number("JournalTypeID"));
    unit_ = UnitID(number("UnitId"));
    liable_ = UserDataID(number("OwnedBy"));
    date_ = moment("DataDate");
    useTime_ = number("UseTime");
    deleted_ = number("Deleted");
    version_ = latest_ = number("Version");
    created_ = moment("Created");
    createdBy_ = UserDataID(number("CreatedBy"));
    signState_ = GetSignStateImageIndex(version_, number("FirstSignedVersion"), number("SignedBy"), number("Draft"));
    // Author and unit of an imported record are those of the user who has filed it here, so its origin stands in front.
    lblImported_->setText(row.HasField(u"ImportedFrom") ? row.Text("ImportedFrom") : QString());
    lblImported_->setVisible(!lblImported_->text().isEmpty());
    changed_ = false;
    if (!read_.contains(row_) || createdBy_ == party_->GetFrameData()->user.userDataID)
        read_[row_] = version_;
    versions_ = {};
    if (row_ && !editMode_)                             // editors offer no other versions
        ReadVersions();
    ShowValues();
    setVisible(bool(row_));                             // a new row has no header yet
}

void TfrmNotatInfo::ReadVersions()
{
    const TZVFrameData &session = *party_->GetFrameData();
    versions_ = CoFrameSet::CreateRemote(session.host)->GetDataRowVersions(session.ticket, row_);
    for (versions_.First(); !versions_.Eof(); versions_.Next())
        latest_ = std::max(latest_, versions_.Int("Version"));
}

// It counts as read, so it is shown from its beginning, also when the user had scrolled down in it.
void TfrmNotatInfo::Show(int version)
{
    const int before = std::exchange(version_, version);
    try {
        if (onVersionChange_)
            onVersionChange_();
    } catch (...) {
        version_ = before;                              // the former version is still shown
        throw;
    }
    if (parentWidget())
        for (QScrollArea *const page : parentWidget()->findChildren<QScrollArea *>())
            page->ensureVisible(0, 0, 0, 0);
    read_[row_] = version_;
}

void TfrmNotatInfo::Sign(const std::function<void(int version)> &sign)
{
    try {
        sign(read_.value(row_));
    } catch (const FacadeError &refusal) {
        if (refusal.Number() != erSignNotLastVersion)
            throw;
        ReadVersions();
        Show(latest_);
        throw Error(tr("Somebody else has changed this since it was shown to you, so it was not signed. Read it first."));
    }
}

void TfrmNotatInfo::WriteChanges(Recordset &row) const
{
    if (!changed_)
        return;
    row.Set("OwnedBy", liable_);
    row.Set("DataDate", GetDataDate());
    row.Set("UseTime", useTime_);
}

void TfrmNotatInfo::SetEditMode(bool on)
{
    editMode_ = on;
    lblDate_->SetShowButton(on);
    lblLiable_->SetShowButton(on);
    lblVersion_->SetShowButton(!on && versions_.RecordCount() > 1);
    lblSign_->SetShowButton(!on && signState_ != 3 && signState_ != 4);
}

void TfrmNotatInfo::ShowValues()
{
    TZVFrameData &session = *party_->GetFrameData();
    const TZVPerson &liable = session.GetUser(liable_);
    lblDate_->setText(DateToDisplayString(useTime_, date_));
    lblLiable_->setText(liable.title.isEmpty() ? liable.name : liable.name + ", " + liable.title);
    lblUnit_->setText(session.GetUnit(unit_).name);
    lblCaseBook_->setText(session.GetCaseBookName(caseBook_));
    lblVersion_->setText(QString("%1  %2  %3").arg(version_).arg(DateTimeToShortString(created_), session.GetUser(createdBy_).initial));
    const QString state = deleted_ ? tr("Deleted") : SignStateText(signState_);
    lblSign_->setText(IsLatestVersion() ? state : tr("Older version") + " - " + state);
    lblSign_->setIcon(deleted_ ? Icon("delete") : Icon("sign" + QString::number(signState_)));
    lblSign_->SetDue(!IsLatestVersion() || (!deleted_ && (signState_ == 2 || signState_ == 3)));
    update();
    SetEditMode(editMode_);
}

void TfrmNotatInfo::ShowDateForm(TZVfrmPopUp *form)
{
    auto *choice = new TfrmGetDate_WokFor;
    choice->SetFrameData(party_->GetFrameData());
    choice->SetCaseBookID(caseBook_);
    choice->SetWorkForUser(liable_);
    choice->SetDateTime(date_);
    choice->SetUseTime(useTime_);
    choice->SetMode(3);
    choice->Init();
    form->SetContents(choice);
}

void TfrmNotatInfo::ApplyDatePopup(TZVfrmPopUp *form)
{
    const auto *choice = qobject_cast<TfrmGetDate_WokFor *>(form->GetContents());
    if (!choice || form->GetResult() != mrOk)
        return;
    TZVFrameData &session = *party_->GetFrameData();
    const DateTime date = choice->GetDateTime();
    const bool dateChanged = date != GetDataDate() || choice->GetUseTime() != useTime_;
    // A person with a new name or title has a new number. Choosing the same person again keeps the number in the record.
    const UserDataID chosen = choice->GetWorkForUser();
    const bool liableChanged = chosen.value > 0 && session.GetUser(chosen).userID != session.GetUser(liable_).userID;
    if (!dateChanged && !liableChanged)
        return;
    if (dateChanged) {
        date_ = date;
        useTime_ = choice->GetUseTime();
    }
    if (liableChanged)
        liable_ = chosen;
    changed_ = true;
    ShowValues();
    if (dateChanged && onDateChange_)
        onDateChange_();
    if (onChange_)
        onChange_();
}

void TfrmNotatInfo::ShowVersions(TZVfrmPopUp *form)
{
    TZVFrameData &session = *party_->GetFrameData();
    QList<QStringList> rows;
    QList<int> numbers;
    int current = 0;
    for (versions_.Last(); !versions_.Bof(); versions_.Prior()) {
        const int version = versions_.Int("Version");
        if (version == version_)
            current = int(rows.size());
        numbers << version;
        rows << QStringList{QString::number(version), DateTimeToShortString(versions_.Date("Created")),
                            session.GetUser(versions_.Get<UserDataID>("CreatedBy")).name};
    }
    SetPopUpRows(form, rows, current, [=, this](int row) { Show(numbers[row]); });
}

void TfrmNotatInfo::ShowSignatures(TZVfrmPopUp *form)
{
    TZVFrameData &session = *party_->GetFrameData();
    Recordset signatures = CoFrameSet::CreateRemote(session.host)->GetDataRowSignatures(session.ticket, row_);
    QList<QStringList> rows;
    for (signatures.Last(); !signatures.Bof(); signatures.Prior()) {
        const QString kind = signatures.Text("Kind");
        rows << QStringList{tr("Version %1").arg(signatures.Int("Version")), DateTimeToShortString(signatures.Date("SignedDate")),
                            session.GetUser(signatures.Get<UserDataID>("SignedBy")).name,
                            kind == "C" ? tr("Countersigned") : kind == "F" ? tr("Signed for the liable") : tr("Signed")};
    }
    SetPopUpRows(form, rows, 0);
}

void TfrmNotatInfo::mousePressEvent(QMouseEvent *)
{
    emit Click();
}

void TfrmNotatInfo::paintEvent(QPaintEvent *)
{
    QPainter painter(this);
    painter.fillRect(rect(), IsLatestVersion() ? Look().window : Look().dueFill);
    painter.fillRect(0, 0, width(), 1, IsLatestVersion() ? Look().hairline : Look().dueLine);
}
