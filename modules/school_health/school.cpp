#include "modules/school_health/school.h"
#include "controls/fields/monthcalendar.h"
#include "controls/richtext/richpreview.h"
#include "controls/style.h"
#include "core/base/dates.h"
#include "core/session/codenumber.h"
#include "core/session/colours.h"
#include "frames/selection.h"
#include "shell/printing/reportmanager.h"

namespace school {
QComboBox *Choice(const char *name, ui::Wide width)
{
    return ui::MakeField<QComboBox>(name, {}, width);
}

void AddChoices(QComboBox *choice, Recordset rows, const char *idField, const char *nameField)
{
    for (rows.First(); !rows.Eof(); rows.Next())
        choice->addItem(rows.Text(nameField), rows.Int(idField));
    choice->setCurrentIndex(-1);
}

void FillChoice(QComboBox *choice, const Recordset &rows, const char *idField, const char *nameField)
{
    choice->clear();
    AddChoices(choice, rows, idField, nameField);
}

void FillSchools(QComboBox *choice, Recordset schools)
{
    choice->clear();
    for (schools.First(); !schools.Eof(); schools.Next())
        if (schools.Bool("SchoolActive"))
            choice->addItem(schools.Text("Name"), schools.Int("AddressID"));
    choice->setCurrentIndex(-1);
}

QString WhatToChoose(const QComboBox *school)
{
    return HasChoice(school) ? QString() : QCoreApplication::translate("School", "Choose a school at the right, in \"Selection\".");
}

void FillClasses(QComboBox *choice, SchoolYearID year, AddressID school, const QString &all)
{
    choice->clear();
    if (!year || !school)
        return;
    if (!all.isEmpty())
        choice->addItem(all, 0);
    AddChoices(choice, Ask(&IClassAdmin::GetSchoolClasses, year, school, false), "ClassID");
}

GenderChoice::GenderChoice() : QGroupBox(tr("Gender"))
{
    setObjectName("rdoKon");
    auto *const form = new QVBoxLayout;
    form->setContentsMargins(0, 0, 0, 0);
    for (const auto &[name, caption] : {std::pair("rdoAll", tr("&All")), {"rdoGirls", tr("&Girls")}, {"rdoBoys", tr("&Boys")}}) {
        auto *const button = ui::MakeField<QRadioButton>(name, caption);
        buttons_.addButton(button, int(buttons_.buttons().size()));
        form->addWidget(button);
        SetHidesRows(button, buttons_.id(button) > 0);
    }
    setLayout(form);
    SetIndex(0);
    connect(&buttons_, &QButtonGroup::idClicked, this, &GenderChoice::Click);
}

void GenderChoice::SetIndex(int index)
{
    if (QAbstractButton *const button = buttons_.button(index))
        button->setChecked(true);
}

bool GenderChoice::Shows(const QString &sex) const
{
    return GetIndex() == 0 || sex.trimmed() == (GetIndex() == 1 ? "F" : "M");
}

QString GenderChoice::Text() const
{
    return GetIndex() == 0 ? QString() : buttons_.checkedButton()->text().remove('&');
}

Recordset SchoolsOfSession()
{
    const Recordset own = Ask(&IClassAdmin::GetUnitSchools, FrameData()->unitID);
    return own.IsEmpty() ? Ask(&IClassAdmin::GetSchools) : own;
}

Recordset WithRowDeleted(Recordset row, int version)
{
    if (row.IsEmpty())              // somebody was faster
        return row;
    if (version >= 0)
        row.Set("RowVersion", version);
    row.Delete();
    return row;
}

bool Tell(const QString &text)
{
    MessageDlgDefault(text, mtInformation, mbOK);
    return false;
}

QString DayText(DateTime day)
{
    return DateToDisplayString(false, day);
}

QString PeriodText(const Recordset &row, const QString &between)
{
    return DayText(row.Date("StartDate")) + between + DayText(row.Date("EndDate"));
}

bool Holds(const Recordset &period, DateTime day)
{
    return period.Date("StartDate").Day() <= day && (period.IsNull("EndDate") || day <= period.Date("EndDate"));
}

bool Overlaps(const Recordset &one, const Recordset &other)
{
    return one.Date("StartDate") <= other.Date("EndDate") && other.Date("StartDate") <= one.Date("EndDate");
}

QString CodeNumberText(const Recordset &pupil)
{
    return FormatCodeNumber(pupil.Text("CodeNumber"), pupil.Text("CodeNumberType"), pupil.Date("BirthDate"));
}

int SexImage(const QString &sex)
{
    return sex.trimmed() == "M" ? 32 : sex.trimmed() == "F" ? 33 : -1;
}

ListFont HighLightFont()
{
    return {.color = FrameData()->Colors().Div().GetHighLightTextColor()};
}

void SetHead(TfrmPreViewRich &preview, const char *icon, const QString &caption)
{
    preview.Head->SetCols(3);
    preview.Head->SetImage(Icon(icon));
    preview.Head->GetColumn(0)->SetCaption(caption);
}

Recordset PrintDataSet(const QList<FieldDef> &fields)
{
    Recordset rows;
    TZVReportManager::AddJournalFieldDefs(rows);
    for (const FieldDef &field : fields)
        rows.AddField(field);
    return rows;
}

void CopyFields(Recordset &printed, const Recordset &row, const QList<std::pair<const char *, const char *>> &toFrom)
{
    for (const auto &[to, from] : toFrom)
        if (!row.IsNull(from))
            printed.Set(to, row.Value(from));
}
}

#include "moc_school.cpp"
