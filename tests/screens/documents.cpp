#include "frames/docwatch.h"
#include "modules/documents/docframes.h"
#include "modules/documents/document_dialogs.h"
#include "modules/documents/document_overview.h"
#include "tests/screens/screens.h"
#include "tests/support/casebooks.h"

namespace {
const auto frame = FrameOf<TZVDocumentData>;

std::function<QWidget *()> Held(std::function<QWidget *(TZVParty &party)> make)
{
    return [=] {
        struct Holder : QWidget { CaseBooks desk; };
        auto *const holder = new Holder;
        QWidget *const shown = make(*holder->desk.Show(515).GetParty());
        shown->setWindowFlags(Qt::Widget);
        (new QVBoxLayout(holder))->addWidget(shown);
        shown->show();
        return holder;
    };
}

std::function<QWidget *()> Form(const char *name)
{
    return Held([name](TZVParty &party) {
        auto *const form = new TFormInput(nullptr, &party);
        form->DocumentInfo = PrepareDocumentPrintDataSet();
        Recordset forms = Ask(&IDocument::GetDocForms);
        forms.Locate("FormName", QString(name));
        form->LoadForm(forms.Int("DocFormID"));
        return form;
    });
}

void OpenAll(QWidget &overview)
{
    auto &list = static_cast<TfrmDocumentOverView &>(overview);
    list.ZVSlidePanel->SetPanelState(spFixed);
    list.TreeList->SetSelectedRow(3);
    list.ZVPreViewSlide1->PreViewButton->SetMiniMized(false);
}

const Screen overview("document-overview", frame(515, "miDocument;mcOverView;-1:", OpenAll), {1024, 600});
const Screen view("document-view", frame(515, "miDocument;mcView;vsView:902:", {}), {1024, 600});
const Screen mini("document-mini", frame(515, "miDocument;mcMini;", {}), {400, 100});
const Screen tracking("document-tracking", Held([](TZVParty &party) { return new TDocWatchForm(nullptr, party, DataRowID(904), CaseBookID(7)); }));
const Screen chooser("document-templates", Held([](TZVParty &) { return new TDocChoose(nullptr, CaseBookID(7), 1); }), {420, 480});
const Screen form("document-form", Form("Hälsointyg"), {800, 500});
const Screen certificate("document-certificate", Form("Certificate"), {800, 700});
}
