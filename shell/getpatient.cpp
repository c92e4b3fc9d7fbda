#include "shell/getpatient.h"
#include "controls/layout.h"
#include "core/base/dates.h"
#include "core/facade/frameset.h"
#include "core/facade/getpatient.h"
#include "core/session/framedata.h"
#include "framework/customsettings.h"
#include "framework/storedposform.h"

namespace {
class Selection : public TZVStoredPosForm {
public:
    QLineEdit *const edtName = static_cast<QLineEdit *>(ui::MakeField("edtName", {}, QMetaType::fromType<QString>(), ui::Wide::Name));
    QTreeWidget *const lvPatients = new QTreeWidget;
    QComboBox *const cmbCaseBook = static_cast<QComboBox *>(ui::MakeField("cmbCaseBook", {}, QMetaType::fromType<QString>(), ui::Wide::LongChoice));
    QPushButton *const btnSearch = ui::button("btnSearch", tr("&Search")), *const btnOK = ui::button("btnOK", tr("OK")),
                *const btnCancel = ui::button("btnCancel", tr("Cancel"));

    Selection(bool find, bool caseBook) : TZVStoredPosForm(nullptr, find ? caseBook ? "getPatient1" : "getPatient3" : "getPatient2")
    {
        using namespace ui;
        setWindowTitle(tr("Open casebook/Find patient"));
        lvPatients->setObjectName("lvPatients");
        lvPatients->setHeaderLabels({tr("Name"), tr("Code number"), tr("Born")});
        lvPatients->setRootIsDecorated(false);
        lvPatients->header()->resizeSection(0, 240);
        Item search = line(tr("&Name:"), edtName, btnSearch), choice = line(tr("&Casebook:"), cmbCaseBook);
        auto *const all = column(search, lvPatients, choice, buttons(btnOK, btnCancel));
        setLayout(all);
        for (QWidget *const part : std::initializer_list<QWidget *>{edtName, CaptionOf(edtName), btnSearch, lvPatients})
            part->setVisible(find);
        cmbCaseBook->setVisible(caseBook);
        // Enter searches while a name is typed: it must not take the first patient found at once.
        (find ? btnSearch : btnOK)->setDefault(true);
        on(edtName, &QLineEdit::textEdited, this, [this] { btnSearch->setDefault(true); });
        on(btnSearch, &QPushButton::clicked, this, &Selection::Search);
        on(lvPatients, &QTreeWidget::itemSelectionChanged, this, [this] { btnOK->setEnabled(lvPatients->currentItem()); });
        on(lvPatients, &QTreeWidget::itemActivated, this, [this] { accept(); });
        on(btnOK, &QPushButton::clicked, this, [this] { accept(); });
        on(btnCancel, &QPushButton::clicked, this, &QDialog::reject);
        btnOK->setEnabled(!find);
        resize(550, 464);
    }
    void Search()
    {
        const WaitCursor wait;
        Recordset found = CoGetPatient::CreateRemote(FrameData()->host)->SearchPatients(FrameData()->ticket, edtName->text().trimmed(), EmptyDate, 200);
        lvPatients->clear();
        for (found.First(); !found.Eof(); found.Next()) {
            const TZVPerson person = TZVPerson::FromRow(found);
            auto *const line = new QTreeWidgetItem(lvPatients, {person.name, person.GetCodeNumberText(), person.GetBirthDateText()});
            line->setData(0, Qt::UserRole, person.patientID.value);
        }
        btnOK->setDefault(true);
        lvPatients->setCurrentItem(lvPatients->topLevelItem(0));
        (lvPatients->topLevelItemCount() ? static_cast<QWidget *>(lvPatients) : edtName)->setFocus();
    }
};
}

bool TGetPatientInterfaceImplementor::Execute()
{
    if (!findPatient_ && !selectCaseBook_)
        return false;
    TZVFrameData &session = *FrameData();
    const CaseBookID standard = UseDefaultCaseBook ? TUserModFramesetSettings::GetDefaultCaseBookID(session.settings.get(), session.unitID) : CaseBookID(-1);
    Selection dialog(findPatient_, selectCaseBook_);
    dialog.cmbCaseBook->addItem(Selection::tr("[Patient administration]"), patientAdministration.value);
    Recordset types = CoFrameSet::CreateRemote(session.host)->GetJournalTypes(session.ticket, session.unitID);
    for (types.First(); !types.Eof(); types.Next())
        dialog.cmbCaseBook->addItem(types.Text("Name"), types.Int("JournalTypeID"));
    const CaseBookID first = caseBook_ == CaseBookID(-1) ? standard : caseBook_;
    dialog.cmbCaseBook->setCurrentIndex(std::max(0, dialog.cmbCaseBook->findData(first.value)));
    dialog.edtName->setText(searchText_);
    if (!searchText_.isEmpty())
        dialog.Search();
    if (dialog.ShowModal() != mrOk)
        return false;
    if (findPatient_)
        patients_ = {PatientID(dialog.lvPatients->currentItem()->data(0, Qt::UserRole).toInt())};
    if (selectCaseBook_)
        caseBook_ = CaseBookID(dialog.cmbCaseBook->currentData().toInt());
    if (UseDefaultCaseBook && standard == CaseBookID(-1))
        TUserModFramesetSettings::SetDefaultCaseBookID(session.settings.get(), session.unitID, caseBook_);
    return !patients_.isEmpty();
}
