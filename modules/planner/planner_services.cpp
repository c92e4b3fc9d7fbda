#include "modules/planner/planner_shared.h"
#include "core/base/age.h"
#include "core/base/dates.h"
#include "core/base/readingorder.h"
#include "core/facade/errors.h"
#include "modules/planner/controls/baseplanner.h"
#include "modules/planner/data/plannercalls.h"
#include "modules/planner/data/plannerutils.h"
#include "modules/planner/overview/resourceselect.h"
#include "modules/planner/planner_exchange.h"

namespace {
constexpr int templateRecordSize = 21;

QString OneLine(QString text)
{
    for (QChar &c : text)
        if (QStringView(u"\r\n\v\f\u2028\u2029\u2026").contains(c))
            c = ' ';
    return text;
}

QString PatientText(const TZVPatient &patient, const TZVPlannerSettings &settings)
{
    QString code;
    if (settings.patCodeDisplay == pcPhoneNumber)
        code = patient.deceased ? TZVplannerData::tr("Decesed") : patient.homePhone.isEmpty() ? patient.mobilePhone : patient.homePhone;
    else if (settings.patCodeDisplay == pcBirthDate && !patient.birthDate.IsEmpty())
        code = patient.GetBirthDateText();
    else if (settings.patCodeDisplay != pcNothing)
        code = patient.GetCodeNumberText();
    QString text = WithinLine(FormatPatientName(patient)) + (code.isEmpty() ? QString() : ",  " + code);
    if (patient.deceased && settings.patCodeDisplay != pcPhoneNumber)       // or his family is asked why he does not come
        text += ", " + TZVplannerData::tr("Decesed");
    if (settings.showPatAge && !patient.birthDate.IsEmpty()) {
        const int years = AgeInYears(patient.birthDate, Today());
        text += ", " + (years == 1 ? TZVplannerData::tr("1 year") : TZVplannerData::tr("%1 years").arg(years));
    }
    return text;
}

QColor NextColor(const QColor &c)
{
    return c.red() < 255     ? QColor(c.red() + 1, c.green(), c.blue())
           : c.green() < 255 ? QColor(255, c.green() + 1, c.blue()) : QColor(255, 255, c.blue() + 1);
}

void AddType(QComboBox *combo, const QString &name, int code, const QColor &color)
{
    QPixmap box(16, 12);
    box.fill(color);
    combo->addItem(box, name, code);
    combo->setItemData(combo->count() - 1, color, TZVplannerData::slotColorRole);
}
}

TZVplannerData::Shared::Shared() = default;
TZVplannerData::Shared::~Shared() = default;

TZVPlannerSource *TZVplannerData::GetPlannerSource()
{
    std::unique_ptr<TZVPlannerSource> &source = Globals().source;
    if (!source) {
        source = std::make_unique<TZVPlannerSource>();
        source->OnFillItem = FillPlanItemTexts;
        source->OnGetItemUnitName = GetItemUnitName;
        source->OnPostItem = SaveChangedItem;
    }
    return source.get();
}

TZVPlannerSettings TZVplannerData::GetPlannerSettings()
{
    return TZVPlannerSettings::Load();
}

TzvUnitsCache *TZVplannerData::GetUnitsCache()
{
    std::unique_ptr<TzvUnitsCache> &units = Globals().units;
    if (!units)
        units = std::make_unique<TzvUnitsCache>();
    return units.get();
}

bool TZVplannerData::HasUsableUnit()
{
    return !GetUnitsCache()->Units().isEmpty();
}

// Types

int TZVplannerData::GetSlotCodeCount()
{
    return int(GetPlannerSource()->SlotCodes().size());
}

const TzvSlotCode *TZVplannerData::GetSlotCodeByIndex(int index)
{
    return index >= 0 && index < GetSlotCodeCount() ? &GetPlannerSource()->SlotCodes()[index] : nullptr;
}

const TzvSlotCode *TZVplannerData::GetSlotCode(int code)
{
    return GetPlannerSource()->FindSlotCode(code);
}

void TZVplannerData::FillSlotCodeColors(QComboBox *combo)
{
    AddType(combo, tr("<No type>"), noCode, combo->palette().midlight().color());
    for (const TzvSlotCode &code : GetPlannerSource()->SlotCodes())
        if (code.active)
            AddSlotCodeColor(combo, code);
}

void TZVplannerData::AddSlotCodeColor(QComboBox *combo, const TzvSlotCode &code)
{
    const auto isTaken = [&](const QColor &color) { return combo->findData(color, slotColorRole) >= 0; };
    QColor color = code.color;
    while (isTaken(color) && color != Qt::white)
        color = NextColor(color);
    while (isTaken(color) && color.red() > 0)
        color.setRed(color.red() - 1);
    // A cell knows its type by the text.
    AddType(combo, combo->findText(code.name) < 0 ? code.name : QString("%1 (%2)").arg(code.name, QString::number(code.tmCodeID)), code.tmCodeID, color);
}

// Waiting lists

const QList<TZVplannerData::WaitList> &TZVplannerData::GetWaitLists()
{
    std::map<int, QList<WaitList>> &known = Globals().waitLists;
    const UnitID unit = FrameData()->unitID;
    if (!known.contains(unit.value)) {
        QList<WaitList> read;
        for (Recordset rows = Ask(&ITmWaitList::GetWaitLists, unit); !rows.Eof(); rows.Next())
            read.append({rows.Int("TmWaitListID"), rows.Text("Name")});
        known[unit.value] = read;
    }
    return known[unit.value];
}

QString TZVplannerData::GetWaitListName(int list)
{
    const auto found = std::ranges::find(GetWaitLists(), list, &WaitList::id);
    return found == GetWaitLists().end() ? QString() : found->name;
}

// Units and resources

bool TZVplannerData::CanReceiveAppointment(const Exchange &document, const TSPPlannerResource *column)
{
    return GetUnitsCache()->FindUnit(column ? column->unitID : UnitID(ChildNumber(document.Party().Unit(), "ID")));
}

void TZVplannerData::AddPlannerResource(TSPBasePlanner *planner, UnitID unit, int key)
{
    const TzvPlannerResource *const resource = GetUnitsCache()->FindResource(unit, key);
    if (!resource || planner->IndexOfResource(unit, key) >= 0)
        return;
    TSPPlannerResource column;
    AssignPlannerResource(&column, resource);
    planner->AddResource(column);
    planner->RequestData();
}

void TZVplannerData::AssignPlannerResource(TSPPlannerResource *column, const TzvPlannerResource *resource)
{
    column->unitID = resource->unitID;
    column->resourceID = resource->id;
    column->resourceType = resource->ResourceType();
    column->name = resource->unitName + " : " + resource->name;
    column->shortName = resource->IsRoom() ? resource->name : resource->person.initial;
}

void TZVplannerData::FillResourceSelect(TFrmZvResourceSelect *select)
{
    const TzvUnitCache *const unit = GetUnitsCache()->FindUnit(select->selectedUnitID);
    if (!unit)
        return;
    select->ClearAvailable();
    for (const TzvPlannerResource &resource : unit->Resources())
        if (resource.active)
            select->AddAvailableResource(&resource);
}

void TZVplannerData::FillUnitCombo(QComboBox *combo)
{
    Recordset units = Ask(&ITmClient::GetUnits);
    units.SetSort("Name ASC");
    combo->clear();
    for (; !units.Eof(); units.Next())
        if (const TzvUnitCache *const unit = GetUnitsCache()->FindUnit(units.Get<UnitID>("UnitID")))
            combo->addItem(unit->name, unit->unitID.value);
}

// Items

void TZVplannerData::GetItemUnitName(const TSPPlanItem *item, QString &text)
{
    // Who has no book there still reads where his colleague is.
    const TzvUnitCache *const unit = GetUnitsCache()->FindUnit(item->GetUnitID());
    text = unit ? unit->name : FrameData()->GetUnit(item->GetUnitID()).name;
}

void TZVplannerData::FillPlanItemTexts(TSPPlanItem *item, const Recordset &row)
{
    const TZVPlannerSettings settings = GetPlannerSettings();
    const int count = row.Int("PatientCount");
    const QString todo = settings.appShowToDo && !row.Text("Todo").trimmed().isEmpty() ? OneLine(row.Text("Todo")) : QString();
    if (!count) {
        item->title = row.Text("Why");
        item->details = todo;
        return;
    }
    item->title = count == 1 ? PatientText(PatientOfAppointment(row), settings) : QString::number(count) + ' ' + tr("Patients");
    item->details = settings.appWhy ? OneLine(row.Text("Why")) : QString();
    if (!todo.isEmpty() && row.Text("Description") != tr("Tentative"))
        item->details += "\r\n" + todo;
}

QString TZVplannerData::GetPatientText(const TZVPatient &patient)
{
    return PatientText(patient, GetPlannerSettings());
}

void TZVplannerData::SetPlanItemPatientText(TSPPlanItem *item, const TZVPatient &patient)
{
    item->title = GetPatientText(patient);
}

void TZVplannerData::SaveChangedItem(TSPPlanItem *item)
{
    // The reloads free the item.
    const QString id = item->id;
    const UnitID unit = item->GetUnitID();
    const int key = item->ResourceID();
    const DateTime start = item->StartTime(), end = item->EndTime();
    const bool wasCancelled = item->Cancelled();
    auto [items, patients, links] = IsPlannerID(id) ? GetAppointment(id) : PlannerRows();
    if (items.IsEmpty() || items.Bool("Deleted")) {
        QApplication::beep();
        return GetPlannerSource()->RefreshResource(key, start, end);
    }
    const DateTime former = items.Date("AppStart");
    const int shift = DaysBetween(former, start);
    const bool linked = IsPlannerID(items.Text("TmItemLinkID"));
    if (linked)
        items = GetLinkedAppointments(items.Text("TmItemLinkID"));
    const Recordset before = items.Clone();
    const bool comesAfterAll = wasCancelled && IsBookedAnew(before, {key}, start);      // but not who has cancelled since the book was read
    for (; !items.Eof(); items.Next()) {
        bool isAsTold = !comesAfterAll && items.Date("AppStart") == start;
        if (!linked || items.RecordCount() == 1) {
            isAsTold &= items.Get<UnitID>("UnitID") == unit;
            items.Set("UnitID", unit);
            SetRowResource(items, key);
        }
        if (!isAsTold)
            items.Set("Notified", false);
        if (comesAfterAll)
            items.Clear("CancelType");
        if (shift)              // he is expected anew
            items.Set("Arrived", false);
        items.Set("AppStart", start);
        items.Set("AppStop", end);
    }
    for (; start != former && !patients.Eof(); patients.Next())
        if (IsPlannerID(patients.Text("SMSReminderID")))
            patients.Set("SMSNotifyDate", MovedNotifyTime(ReminderDays(patients, former), start));
    const auto reload = [&] {
        const TSPCustomSource::Update update(GetPlannerSource());
        GetPlannerSource()->RefreshResource(key, start, end);      // a linked one does not stay in the column where it was dropped
        ReloadRows(before);
        ReloadRows(items);
    };
    try {
        SaveAppointment({items, patients, links});
    } catch (const FacadeError &) {
        reload();           // or the book would show a move that was not stored
        throw;
    }
    reload();
}

// Template cycles on the clipboard

bool TZVplannerData::CopyTemplateToClipboard(const TzvTemplatePeriod *cycle, quint8 flag)
{
    QByteArray record;
    QDataStream out(&record, QIODevice::WriteOnly);
    out.setByteOrder(QDataStream::LittleEndian);
    out << qint32(cycle->tmPeriodID) << qint32(cycle->resourceID) << qint32(cycle->unitID.value) << qint64(cycle->FromDate().Value()) << flag;
    auto *const data = new QMimeData;
    data->setText(cycle->name);
    data->setData(templateFormat, record);
    QGuiApplication::clipboard()->setMimeData(data);
    return true;
}

bool TZVplannerData::GetTemplateFromClipboard(TzvTemplatePeriod *&cycle, quint8 &flag, TZVPlannerSource *source)
{
    if (!CanPasteTemplate())
        return false;
    const QByteArray record = QGuiApplication::clipboard()->mimeData()->data(templateFormat);
    if (record.size() < templateRecordSize)
        return false;
    cycle = (source ? source : GetPlannerSource())->FindTemplatePeriod(qFromLittleEndian<qint32>(record.constData()));
    flag = quint8(record[templateRecordSize - 1]);
    return true;
}

bool TZVplannerData::CanPasteTemplate()
{
    const QMimeData *const data = QGuiApplication::clipboard()->mimeData();
    return data && data->hasFormat(templateFormat);
}
