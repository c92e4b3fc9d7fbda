#include "framework/settingsdialog.h"
#include "modules/journal/bookmemo_data.h"
#include "modules/journal/datarowprivacy_overview.h"
#include "modules/journal/journal_data.h"
#include "modules/journal/journal_overview.h"
#include "modules/journal/journal_settings.h"
#include "modules/journal/journalaccesslog.h"
#include "modules/journal/yellownote_overview.h"
#include "tests/screens/screens.h"
#include "tests/support/run/run.h"
#include "tests/support/window/window.h"

namespace {
std::function<QWidget *()> Journal(int patient, const QString &command, std::function<void(QWidget &)> use = {})
{
    return [=] {
        RegisterModuleDataClass<TZVBookMemoData>();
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
const Screen logs("logs", FrameOf<TZVJournalAccessLogData>(4711, "miJournalAccessLog;mcOverView;-1:", [](QWidget &frame) {
    static_cast<TZVSlideFrame &>(frame).ToggleSlidePanel();
    frame.findChild<QRadioButton *>("rdoDropRedList")->click();
}), {1024, 500});
const auto yellow = FrameOf<TZVYellowNoteData>;
const Screen notes("yellow-notes",
                   yellow(602, "miYellowNote;mcOverView;-1:",
                          [](QWidget &frame) { static_cast<TfrmYellowNoteOverView &>(frame).TogglePreView(); }), {1024, 500});
const Screen editNote("yellow-edit", yellow(602, "miYellowNote;mcEdit;vsEdit:1:", {}), {1024, 500});
const Screen viewNote("yellow-view", yellow(602, "miYellowNote;mcEdit;vsView:1:", {}), {1024, 500});
const Screen popUp("yellow-popup", InCaseBook([](OpenCaseBook &) {
    auto *const dialog = new TfrmYellowNotePopUp(nullptr, {{2, CaseBookID(7), UserDataID(100012), Now(), "Hund hemma. Ring på och vänta vid grinden."}, {1, {}, UserDataID(100013), Today(), "Ring före besök"}});
    dialog->setWindowFlags(Qt::Widget);
    return dialog;
}), {393, 252});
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
