#include "core/facade/contact.h"
#include "modules/patients/contact/contact_edit.h"
#include "modules/patients/contact/contact_overview.h"
#include "tests/screens/screens.h"
#include "tests/support/casebooks.h"
#include "tests/support/window/window.h"
#include <QTest>

namespace {
const auto frame = FrameOf<TZVKontaktData>;

QWidget *Reminder(OpenCaseBook &casebook)
{
    auto *const dialog = new TZVContactNew(nullptr, CoContact::CreateRemote("localhost")->GetContactTypes(casebook.session.ticket, CaseBookID(23)));
    auto *const types = dialog->findChild<TZVTreeList *>();
    types->SetSelectedRow(1);
    QTest::keyClick(types->SubTreeList, Qt::Key_Return);
    return dialog;
}

const Screen overview("contact-overview", frame(4711, "miContact;mcOverView;-1:", [](QWidget &list) {
    static_cast<TfrmKontaktOverView &>(list).TreeList->SetSelectedRow(1);
    static_cast<TfrmKontaktOverView &>(list).TogglePreView();
}), {1024, 600});
const Screen newOne("contact-new", frame(4711, "miContact;mcNew;vsNew:-1:", {}), {1024, 600});
const Screen edit("contact-edit", frame(4711, "miContact;mcEdit;vsEdit:802:", {}), {1024, 600});
const Screen mini("contact-mini", frame(4711, "miContact;mcMini;", {}), {420, 90});
const Screen reminder("contact-reminder", InCaseBook(Reminder));
}
