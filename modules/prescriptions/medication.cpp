#include "modules/prescriptions/medication.h"
#include "core/session/framedata.h"
#include "framework/customsettings.h"
#include "modules/prescriptions/common.h"

static const QStringList deliveryTypes{"N", "P", "T", "E"};

void WritePrintedState(Recordset &printed, const PrescEntry &drug)
{
    const auto nameOf = [](UserDataID id) {
        const TZVPerson user = id ? FrameData()->GetUser(id) : TZVPerson();
        return user.title.trimmed().isEmpty() ? user.name : user.name + ", " + user.title;
    };
    // On paper what ends today has ended: the patient reads it at home.
    const bool ended = drug.IsOver() || (drug.endDate.isValid() && drug.endDate <= Today().ToQDate());
    const bool isHidden = !drug.IsOver() && drug.IsStopped();          // the new dosage, from the reader: the patient must not go back to the former
    printed.Set("Dosage", isHidden ? QCoreApplication::translate("Prescriptions", "Dosage changed") : drug.dosage);
    printed.Set("CanceledByName", nameOf(drug.canceledBy));
    printed.Set("DoseChangedByName", nameOf(drug.doseChangedBy));
    printed.Set("Sort", (ended ? 3 : 0) + (drug.whenNecessary ? 2 : drug.endDate.isValid() ? 3 : 1));
}

OutputType DeliveryTypeToOutputType(const QString &code)
{
    return OutputType(std::max(qsizetype(0), deliveryTypes.indexOf(code)));
}

QString OutputTypeToDeliveryType(int outputType)
{
    return deliveryTypes.value(outputType, "N");
}

QStringList DrugServiceUrls(const Recordset &settings)
{
    QStringList urls = settings.Text("URLList").trimmed().split(QRegularExpression("\\s*[\r\n]\\s*"), Qt::SkipEmptyParts);
    if (settings.Bool("Randomize") && urls.size() > 1)      // so that the workstations do not all ask the same one
        std::rotate(urls.begin(), urls.begin() + QRandomGenerator::global()->bounded(urls.size()), urls.end());
    return urls;
}

std::unique_ptr<TRegItem> GetPrescriberSettingsNode(UserDataID prescriber, UnitID unit, TModuleID module)
{
    TZVFrameData &session = *FrameData();
    const UserID user = session.GetUser(prescriber).userID;
    if (user == session.user.userID)
        return session.settings->CloneItem(ModuleSettingsPath(module));
    return user ? LoadSettingsForUser({session.host, session.ticket, user, unit}, ModuleSettingsPath(module), false) : nullptr;
}

double StrengthOf(float strengthNumeric)
{
    std::array<char, 32> digits;        // the fewest digits that no other number has
    const char *const end = std::to_chars(digits.data(), digits.data() + digits.size(), strengthNumeric).ptr;
    return QByteArrayView(digits.data(), end).toDouble();
}
