#include "controls/versioninfo.h"
#include "controls/popup.h"
#include "controls/style.h"
#include "core/base/dates.h"
#include "core/session/framedata.h"

TfrmVersionInfo::TfrmVersionInfo(QWidget *parent) : QWidget(parent), label_(new TZVDropFormLabel), deletedMark_(new QLabel(tr("Deleted")))
{
    auto *line = new QHBoxLayout(this);
    line->setContentsMargins(12 - TZVDropFormLabel::margin, 3, 12, 2);
    line->addWidget(label_);
    line->addWidget(deletedMark_);
    line->addStretch(1);
    label_->setObjectName("lblVersion");
    deletedMark_->setObjectName("lblDeleted");
    deletedMark_->setFont(TextFont(TextStyle::Bold));
    deletedMark_->hide();
    on(label_, &DropControl::PopUp, this, &TfrmVersionInfo::FillVersions);
}

void TfrmVersionInfo::SetFieldNames(const QString &version, const QString &author, const QString &date)
{
    versionField_ = version;
    authorField_ = author;
    dateField_ = date;
}

void TfrmVersionInfo::SetShowButton(bool on)
{
    label_->SetShowButton(on);
}

void TfrmVersionInfo::ShowVersion(const Recordset &row)
{
    version_ = row.Int(versionField_);
    deleted_ = row.HasField(u"Deleted") && row.Bool("Deleted");
    if (!choosing_)
        latest_.reset();                                // another record may be shown now, or the same with a further version
    const TZVPerson &author = FrameData()->GetUser(row.Get<UserDataID>(authorField_));
    label_->setText(tr("No: %1  %2  %3").arg(QString::number(version_), author.name, DateTimeToShortString(row.Date(dateField_))));
    label_->SetDue(latest_ && version_ < *latest_);
    deletedMark_->setVisible(deleted_);
}

// The version that is shown first may be an old one, so the list of versions is read to find out.
bool TfrmVersionInfo::IsLatestVersion() const
{
    if (version_ == 0)
        return true;
    if (!latest_) {
        latest_ = version_;
        if (Recordset rows = OnNeedVersonRecord ? OnNeedVersonRecord() : Recordset(); rows.IsOpen())
            for (rows.First(); !rows.Eof(); rows.Next())
                latest_ = std::max(*latest_, rows.Int(versionField_));
    }
    return version_ >= *latest_;
}

void TfrmVersionInfo::FillVersions(TZVfrmPopUp *form)
{
    Recordset versions = OnNeedVersonRecord ? OnNeedVersonRecord() : Recordset();
    std::vector<std::pair<int, QStringList>> rows;
    if (versions.IsOpen())
        for (versions.First(); !versions.Eof(); versions.Next()) {
            const int version = versions.Int(versionField_);
            rows.emplace_back(version, QStringList{QString::number(version), DateTimeToShortString(versions.Date(dateField_)),
                                                   FrameData()->GetUser(versions.Get<UserDataID>(authorField_)).name});
        }
    std::ranges::stable_sort(rows, std::greater(), &std::pair<int, QStringList>::first);
    QList<QStringList> texts;
    int current = 0;
    for (const auto &[version, text] : rows) {
        if (version == version_)
            current = int(texts.size());
        texts << text;
    }
    if (!rows.empty())
        latest_ = rows.front().first;
    SetPopUpRows(form, texts, current, [=, this](int row) {
        if (rows[row].first == version_ || !onVerChange_)
            return;
        const int before = std::exchange(version_, rows[row].first);
        choosing_ = true;
        try {
            onVerChange_(version_);
        } catch (...) {
            choosing_ = false;
            version_ = before;                          // the former version is still shown
            throw;
        }
        choosing_ = false;
    });
}

void TfrmVersionInfo::mousePressEvent(QMouseEvent *)
{
    emit Click();
}

void TfrmVersionInfo::paintEvent(QPaintEvent *)
{
    QPainter painter(this);
    painter.fillRect(rect(), Look().window);
    painter.fillRect(0, 0, width(), 1, Look().hairline);
}
