#include "controls/style.h"
#include "core/facade/diagnose.h"
#include "frames/framediagnosis.h"
#include "frames/selectcasebook.h"
#include "frames/selectusersdialog.h"
#include "modules/diagnoses/warning/warning_data.h"
#include "modules/record/previews.h"
#include "tests/screens/screens.h"
#include "tests/support/casebooks.h"

namespace {
PatientDiagnoses Diagnoses(OpenCaseBook &book)
{
    book.clinic.Add(20, {{"Code", "S72.001A"}, {"Name", "Fraktur på lårbenshalsen, sluten, höger sida, första besöket"}, {"MainDia", true}}, 516);
    return PatientDiagnoses::Of(book.party, &IDiagnose::GetPatientDiagnoses);
}

QWidget *DiagnosisDialog(OpenCaseBook &book)
{
    auto *const dialog = new TFormGetPatDia;
    dialog->LoadDiagnoses(Diagnoses(book));
    return dialog;
}

QWidget *DiagnosisList(OpenCaseBook &book)
{
    auto *const list = new QListView;
    auto *const combo = new DiagnosisCombo(list);
    combo->hide();
    combo->Load(Diagnoses(book));
    list->setModel(combo->model());
    list->setItemDelegate(combo->itemDelegate());
    list->setCurrentIndex(combo->model()->index(2, 0));
    return list;
}

QWidget *Users(OpenCaseBook &)
{
    auto *const dialog = new TfrmSelectUsers;
    dialog->SetSelectedUsers({{"Bo Strand", UserID(13)}});
    return dialog;
}

QWidget *Links()
{
    struct Keeper : QObject { CaseBooks desk; };
    RegisterModuleDataClass<TZVWarningData>();
    auto *const keeper = new Keeper;
    keeper->desk.window.hide();
    Recordset links(QList<FieldDef>{{"ModuleID", FieldType::Integer}, {"JournalTypeID", FieldType::Integer},
                                    {"DataRowID", FieldType::Integer}, {"PatientID", FieldType::Integer}});
    links.AddRow({3, 7, 3002, 514});
    links.AddRow({3, 11, 3002, 514});
    auto *const preview = new TfrmPreViewRich;
    preview->BeginUpdate();
    AddPersonLine(*preview, PatientID(514), true);
    AddAttachmentLinks(*preview, Icon("clip"), links, keeper->desk.Show(0, 0).GetParty()->GetModules(), true, links);
    preview->EndUpdate();
    QWidget *const area = ScrollPreview(preview);
    keeper->setParent(area);
    return area;
}

const Screen diagnosis("patients-diagnosis", InCaseBook(DiagnosisDialog));
const Screen list("patients-diagnosis-list", InCaseBook(DiagnosisList), {600, 200});
const Screen caseBook("select-casebook", InCaseBook([](OpenCaseBook &) { return new TfrmSelectCasebook; }));
const Screen users("select-users-dialog", InCaseBook(Users));
const Screen links("linked-records", Links, {700, 300});
}
