#include "modules/prescriptions/danish/prescdk_common.h"
#include "controls/layout.h"
#include "controls/richtext/copiedtext.h"
#include "core/base/files.h"
#include "core/facade/prescriptions/prescdk.h"
#include "core/session/ask.h"
#include "modules/prescriptions/common.h"

namespace {
struct Texts {
    Q_DECLARE_TR_FUNCTIONS(PrescriptionDkCommon)
};
std::optional<QStringList> QvrUrlList;
}

// Nothing is asked of a service here, so the first address is the one.
DrugDatabase ConnectQvr()
{
    if (!QvrUrlList)
        QvrUrlList = DrugServiceUrls(Ask(&IPrescDk::GetQvrSettings));
    if (QvrUrlList->isEmpty()) {
        MessageDlgDefault(Texts::tr("QVR server-settings not found."), mtError, mbOK);
        MessageDlgDefault(Texts::tr("QVR server connection failed."), mtError, mbOK);
        return {};
    }
    const WaitCursor wait;
    const QString &url = QvrUrlList->first();
    const bool isWorkbook = !url.compare("QVR.xls", Qt::CaseInsensitive) || url.startsWith("QVR.xls//", Qt::CaseInsensitive);
    return isWorkbook ? MakeQVRDummy(url.mid(9, 2000)) : MakeQVRObj(url);
}

void ForgetQvrUrls()
{
    QvrUrlList.reset();
}

void ShowQvrInfo(qvrWebSoap &database)
{
    const auto version = database.getQVRVersion();
    if (!version)
        return;
    const QString address = QvrUrlList->first();
    const QUrl url(address);
    const QStringList lines{Texts::tr("QVR Url :"), "  " + (url.userInfo().isEmpty() ? address : url.toString(QUrl::RemoveUserInfo)), {},
                            Texts::tr("Id version : ") + version->VersionId, Texts::tr("QVR version : ") + version->VersionQVR,
                            Texts::tr("LMS version : ") + version->VersionLMS, Texts::tr("Euro version : ") + version->VersionEuro,
                            Texts::tr("HK version : ") + version->VersionHK, {}};
    MessageDlgDefault(lines.join("\r\n"), mtInformation, mbOK);
}

bool IsLimitedMode()
{
    return !QFileInfo::exists(FindFile(QCoreApplication::applicationDirPath() + '/', "LimitPrescriptionDk.not"));
}

void FillOutputTypeComboDk(QComboBox *combo, bool noElectronic)
{
    combo->clear();
    combo->addItem(Texts::tr("None"), int(outNone));
    combo->addItem(Texts::tr("Printer"), int(outPrinter));
    if (!noElectronic)
        combo->addItem(Texts::tr("e-Prescription"), int(outElectronic));
}

QString FindForbiddenChars(const QString &text)
{
    return QString("$@[\\]{}|£½¼¤").removeIf([&](QChar forbidden) { return !text.contains(forbidden); });
}

PatternBox::PatternBox(const char *name)
{
    setObjectName(name);
    AllowTyping(this);
    setSizeAdjustPolicy(AdjustToMinimumContentsLengthWithIcon);
    setSizePolicy(QSizePolicy::Expanding, QSizePolicy::Fixed);
}

void PatternBox::Offer(const QList<qvr::DosagePattern> &patterns)
{
    for (const qvr::DosagePattern &pattern : patterns)
        addItem(pattern.DosageText.trimmed(), pattern.DosageId);
    setCurrentIndex(count() == 1 ? 0 : -1);
}

void PatternBox::Offer(const QList<qvr::IndicationPattern> &patterns)
{
    for (const qvr::IndicationPattern &pattern : patterns)
        addItem(pattern.IndicationText.trimmed(), pattern.IndicationId);
    setCurrentIndex(count() == 1 ? 0 : -1);
}

void PatternBox::Show(const QString &text)
{
    setCurrentIndex(findText(text.trimmed()));
    ui::SetFieldValue(lineEdit(), text);
}

void PatternBox::Write(Recordset &row, const QString &field) const
{
    const QString text = currentText().trimmed();
    const int pattern = findText(text);         // Qt makes it the current one only when the focus leaves
    row.Set(field, text);
    SetFieldAsVariant(row, field + "Code", itemData(pattern), pattern < 0);
}
