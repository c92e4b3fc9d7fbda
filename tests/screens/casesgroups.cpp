#include "framework/frame.h"
#include "modules/cases_groups/cardreader/cardreader_data.h"
#include "modules/cases_groups/cases/case_dialogs.h"
#include "modules/cases_groups/cases/case_settings.h"
#include "modules/cases_groups/groups/groups_appcards.h"
#include "modules/cases_groups/groups/groups_dialogs.h"
#include "modules/cases_groups/procedures/measure_picker.h"
#include "tests/screens/screens.h"
#include "tests/support/treelines.h"
#include "tests/support/window/window.h"

namespace {
const auto cases = FrameOf<TZVCaseData>;
const auto groups = FrameOf<TZVGroupsData>;
const QString knee = "{00000019-0000-4000-8000-000000000001}";
const QSize page(1024, 600);

std::function<void(QWidget &)> Unfold(const QStringList &texts)
{
    return [=](QWidget &overview) {
        TZVTreeListRow *row = nullptr;
        for (const QString &text : texts)
            row = Pick(ListNamed(overview, "TreeList"), text, row);
        static_cast<TZVFrame &>(overview).TogglePreView();
    };
}

void SecondPage(QWidget &editor)
{
    editor.findChild<QTabWidget *>("PageControl1")->setCurrentIndex(1);
    if (TZVTreeList *const occasions = ListNamed(editor, "tlOccasion"))
        Pick(occasions, "Kontroll");
}

QWidget *Templates(OpenCaseBook &casebook)
{
    casebook.session.adminLevel = 1;
    auto *const settings = new TZVCaseSettingsFrame(nullptr);
    settings->parameters = "-1:7";
    settings->LoadSettings();
    Pick(ListNamed(*settings, "tlTemplates"), "Knä");
    Pick(ListNamed(*settings, "tlOccasion"), "Kontroll");
    return settings;
}

template<class F> std::function<QWidget *()> Dialog(F make)
{
    return InCaseBook([=](OpenCaseBook &casebook) {
        QWidget *const dialog = make(casebook);
        dialog->setWindowFlags(Qt::Widget);
        return dialog;
    });
}

const Screen screens[] = {
    {"case-overview", cases(514, "miCasePlan;mcOverView;-1:", Unfold({"Kontroll"})), page},
    {"case-mywork", cases(0, "miCasePlan;mcOverView;-1:", Unfold({"Knäbesvär"})), page},
    {"case-new", cases(0, "miCasePlan;mcNew;vsNew:-1:", {}), page},
    {"case-edit", cases(514, "miCasePlan;mcEdit;vsEdit:-1:CaseGUID|" + knee, {}), page},
    {"case-plan", cases(514, "miCasePlan;mcEdit;vsEdit:-1:CaseGUID|" + knee, SecondPage), page},
    {"case-view", cases(514, "miCasePlan;mcView;vsView:-1:IPGUID|" + knee, {}), page},
    {"case-mini", cases(0, "miCasePlan;mcMini;", {}), {300, 100}},
    {"case-templates", InCaseBook(Templates), {620, 500}},
    {"case-activity", Dialog([](OpenCaseBook &) { return new TZVActivity(nullptr, CaseBookID(7)); })},
    {"groups-overview", groups(0, "miGroups;mcOverView;-1:", Unfold({"Members", "Appointments", "Att leva"})), page},
    {"groups-edit", groups(0, "miGroups;mcEdit;vsEdit:1:Groups|True", {}), page},
    {"groups-data", groups(0, "miGroups;mcEdit;vsEdit:1:Groups|True", SecondPage), page},
    {"groups-meeting-new", groups(0, "miGroups;mcNew;vsNew:1:Appoints|True", {}), page},
    {"groups-meeting-edit", groups(0, "miGroups;mcEdit;vsEdit:2:Appoints|True", {}), page},
    {"groups-meeting-view", groups(0, "miGroups;mcView;vsView:2:Appoints|True", {}), page},
    {"groups-attendance", groups(0, "miGroups;mcNew;vsNew:1:Presence|True", {}), page},
    {"groups-mini", groups(514, "miGroups;mcMini;", {}), {300, 100}},
    {"groups-repeats", Dialog([](OpenCaseBook &) { return new TAppRepeats(nullptr, Today()); })},
    {"groups-contact", Dialog([](OpenCaseBook &) { return new TZVGroupContact(nullptr, CaseBookID(7), TermID(1201)); }), {420, 460}},
    {"groups-procedure", Dialog([](OpenCaseBook &) { return new TZVGroupMeasure(nullptr, CaseBookID(7), {"T11", "Knäträning i grupp", 1}, {}); }), {440, 580}},
    {"groups-cards", Dialog([](OpenCaseBook &casebook) {
         auto *const cards = new TZVAppCards(nullptr, &casebook.party);
         cards->Prepare(2);
         return cards;
     }), {480, 420}},
    {"cardreader-overview", FrameOf<TZVCardReaderData>(0, "miCardReader;mcOverView;-1:"), page},
};
}
