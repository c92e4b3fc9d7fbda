#include "framework/frame.h"
#include "modules/school_health/absence/absence_data.h"
#include "modules/school_health/classes/classadmin_data.h"
#include "modules/school_health/classes/classdialogs.h"
#include "modules/school_health/classes/mentordialogs.h"
#include "modules/school_health/classes/pupilpage.h"
#include "modules/school_health/classes/schoolnotes.h"
#include "tests/screens/screens.h"
#include "tests/support/window/window.h"

namespace {
const auto classes = FrameOf<TZVClassAdminData>, absence = FrameOf<TZVAbsenceData>;
constexpr AddressID north{6};

void ChooseSchool(QWidget &frame)
{
    static_cast<TZVFrame &>(frame).ToggleSlidePanel();
    Type(frame, "cboSchoolYear", "2023/2024");
    Type(frame, "cboSchool", "Norra skolan");
}

const Screen overview("school-classes", classes(0, "miClassAdmin;mcOverView;-1:", ChooseSchool), {1024, 600});
const Screen admin("school-admin",
                   classes(0, "miClassAdmin;mcNew;vsNew:-1:6:1:1",
                           [](QWidget &frame) { static_cast<TZVFrame &>(frame).ToggleSlidePanel(); }), {1024, 600});
const Screen note("school-note", classes(0, "miClassAdmin;mcCustom1;vsNew:-1:6:1:1", {}), {1024, 400});
const Screen attendance("school-attendance", classes(4711, "miClassAdmin;mcOverView;-1:", {}), {1024, 300});
const Screen mini("school-mini", classes(4711, "miClassAdmin;mcMini;MMAll", {}), {401, 96});
const Screen year("school-year", InCaseBook([](OpenCaseBook &) { return new TfrmSchoolYear(nullptr); }));
const Screen activities("school-activities", InCaseBook([](OpenCaseBook &) { return new TSchoolNotes(nullptr, north, SchoolYearID(1)); }), {640, 520});
const Screen contact("school-contact", InCaseBook([](OpenCaseBook &) { return new TSchoolFormTeacherNew(nullptr, SchoolClassID(1), north, Today(), Today(), Today(), 4); }), {520, 560});
const Screen page("school-pupilpage", InCaseBook([](OpenCaseBook &) { return new TfrmClassAdminPlugIn(nullptr); }), {640, 400});
const Screen ofSchool("absence-school", absence(0, "miAbsence;mcOverView;-1:", ChooseSchool), {1024, 400});
const Screen ofPupil("absence-pupil", absence(4711, "miAbsence;mcOverView;-1:", {}), {1024, 300});
const Screen edit("absence-edit", absence(4711, "miAbsence;mcEdit;vsEdit:1:", {}), {1024, 600});
}
