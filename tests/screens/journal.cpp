#include "framework/settingsdialog.h"
#include "modules/journal/datarowprivacy_overview.h"
#include "modules/journal/journal_data.h"
#include "modules/journal/journal_overview.h"
#include "modules/journal/journal_settings.h"
#include "tests/screens/screens.h"
#include "tests/support/casebooknotes.h"
#include "tests/support/run/run.h"
#include "tests/support/window/window.h"

namespace {
std::function<QWidget *()> Journal(int patient, const QString &command, std::function<void(QWidget &)> use = {})
{
    return [=] {
        RegisterModuleDataClass<CaseBookNotes>();
        return FrameOf<TZVJournalData>(patient, command, use)();
    };
}

void ByTime(QWidget &frame)
{
    auto &view = static_cast<TfrmJournalOverView &>(frame);
    view.ToggleSlidePanel();
    QTest::qWait(50);
    Trigger(frame, "rbDateTimeView");
    Trigger(frame, "cbTextFilter");
    Type(frame, "EditFilterText", "a");
    Trigger(frame, "btnUpdate");
    QTest::qWait(100);
}

void Choose(QWidget &frame)
{
    auto &entries = static_cast<TfrmDataRowPrivacyOverView &>(frame);
    entries.ToggleSlidePanel();
    entries.TreeList->GetRow(0)->SetChecked(true);
    entries.TogglePreView();
}

const Screen read("journal", Journal(601, "miJournal;mcOverView;-1:", [](QWidget &) { QTest::qWait(100); }), {1024, 600});
const Screen byTime("journal-time", Journal(4711, "miJournal;mcOverView;-1:", ByTime), {1024, 700});
const Screen entries("casebook-entries", Journal(4711, "miJournal;mcCustom1;-1:", Choose), {1024, 600});
const Screen mini("journal-mini", Journal(601, "miJournal;mcMini;"), {300, 110});
const Screen keywords("journal-keywords", [] { return new TFormJourEditKeywordFilter(nullptr, {"Anamnes"}, {"Status", "Blodtryck", "Temperatur"}); });
const Screen settings("journal-settings", InCaseBook([](OpenCaseBook &) {
    auto *const dialog = new TfrmSettings;
    auto *const page = new TZVJournalSettingsFrame(nullptr);
    page->SetModuleID(miJournal);
    dialog->AddPage(page);
    return dialog;
}), {800, 640});
}
