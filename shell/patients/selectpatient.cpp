#include "shell/patients/selectpatient.h"
#include "controls/fields/choicebox.h"
#include "controls/imagelists.h"
#include "controls/layout.h"
#include "controls/style.h"
#include "core/facade/frameset.h"
#include "core/session/party.h"
#include "framework/customsettings.h"
#include "framework/module.h"
#include "shell/patients/getpatientframe.h"

namespace {
// The pictures of its entries only show in the open list.
class ImageCombo : public ChoiceBox {
public:
    explicit ImageCombo(const char *name)
    {
        setObjectName(name);
        setMinimumWidth(int(ui::Wide::Choice));
    }

protected:
    void initStyleOption(QStyleOptionComboBox *option) const override
    {
        QComboBox::initStyleOption(option);
        option->currentIcon = {};
    }
};

TZVCustomSettings Settings()
{
    return TZVCustomSettings(FrameData()->settings.get(), TUserModFramesetSettings::path);
}

constexpr int isUserMacro = Qt::UserRole + 1;
}

TfrmSelectPatient::TfrmSelectPatient(const PatientSelection &start)
    : TZVStoredPosForm(nullptr, !start.findPatient ? "getPatient2" : start.selectCaseBook ? "getPatient1" : "getPatient3"), start_(start),
      PageControl(new QTabWidget), cmbCaseBook(new ImageCombo("cmbCaseBook")), cmbSelectMacro(new ImageCombo("cmbSelectMacro"))
{
    using namespace ui;
    setWindowTitle(tr("Open casebook/Find patient"));
    PageControl->setObjectName("PageControl");
    PageControl->setProperty("onlyShownPage", true);        // a wrong year on another page must not lead away from the chosen patient
    auto *const pnlOpenCasebook = title({});
    pnlOpenCasebook->setObjectName("pnlOpenCasebook");
    auto *const lstCaseBook = new QListView;
    lstCaseBook->setObjectName("lstCaseBook");
    const Item choices = start_.findPatient ? row(line(tr("&Casebook:"), cmbCaseBook), line(tr("&Macro:"), cmbSelectMacro))
        : line(tr("&Macro:"), cmbSelectMacro);
    const auto help = [this] { CurrentPage() ? CurrentPage()->ShowHelp() : ShowHelp(); };
    setLayout(column(pnlOpenCasebook, PageControl, lstCaseBook, choices, ButtonRow({.onOK = [this] { return Accept(); }, .onHelp = help})));
    const int casebooks = int(FrameData()->GetContainers().size()) - 1;
    pnlOpenCasebook->setText((casebooks == 1 ? tr("There is %s open casebook") : tr("There are %s open casebooks")).replace("%s", QString::number(casebooks)));
    pnlOpenCasebook->setVisible(start_.findPatient && start_.selectCaseBook && casebooks > 0);
    PageControl->setVisible(start_.findPatient);
    lstCaseBook->setVisible(!start_.findPatient);
    if (!start_.findPatient)
        cmbCaseBook->setParent(this);       // it only holds the entries of the list, and without a parent it would be a window
    cmbCaseBook->setVisible(start_.selectCaseBook && start_.findPatient);
    cmbSelectMacro->setVisible(start_.selectCaseBook);

    auto *const act01Preview = new QAction(this);
    act01Preview->setObjectName("act01Preview");
    act01Preview->setShortcut(start_.previewShortCut);
    addAction(act01Preview);
    on(act01Preview, &QAction::triggered, this, [this] {
        if (CurrentPage())
            CurrentPage()->ShowPreview();
    });
    on(cmbCaseBook, &QComboBox::currentIndexChanged, this, &TfrmSelectPatient::CaseBookChosen);

    if (start_.findPatient)
        AddPages();
    if (start_.selectCaseBook) {
        macros_ = std::make_unique<TMactoListCommand>();
        FillMacroCombo();
        FillCaseBooks();
    }
    if (!start_.findPatient) {
        // The list is another view of the same choice.
        lstCaseBook->setModel(cmbCaseBook->model());
        lstCaseBook->setCurrentIndex(cmbCaseBook->model()->index(cmbCaseBook->currentIndex(), 0));
        on(lstCaseBook->selectionModel(), &QItemSelectionModel::currentChanged, this,
           [this](const QModelIndex &index) { cmbCaseBook->setCurrentIndex(index.row()); });
        on(lstCaseBook, &QListView::doubleClicked, OKButton(), &QPushButton::click);
        lstCaseBook->setFocus();
    }
    if (PageControl->count())
        ChooseStartPage();
    UpdateButtons();
    if (!PositionRestored())
        resize(start_.findPatient ? QSize(620, start_.selectCaseBook ? 660 : 600) : QSize(270, 228));
    // A search can end the dialog, so it has to be there.
    if (PageControl->count() && (!start_.searchText.isEmpty() || start_.patientData))
        QMetaObject::invokeMethod(this, [this] { guarded(this, [this] { StartSearch(); }); }, Qt::QueuedConnection);
}

// Pages

TZVGetPatientFrame *TfrmSelectPatient::CurrentPage() const
{
    return qobject_cast<TZVGetPatientFrame *>(PageControl->currentWidget());
}

void TfrmSelectPatient::AddPages()
{
    for (TZVdaModule *const module : FrameData()->GetFirstContainerModules()) {
        if (!(module->GetModuleFlags() & mfGetPatient) || module->GetModuleID() == miNone)
            continue;
        auto *const page = qobject_cast<TZVGetPatientFrame *>(module->CreateModuleFrame(this, TZVOpenModuleCommand(module->GetModuleID(), mcGetPatient)));
        if (!page)
            continue;
        page->choosesCaseBook = start_.selectCaseBook;
        page->initialCaseBookID = start_.caseBookID;
        page->patientData = start_.patientData;
        PageControl->insertTab(page->PlaceFirst() ? 0 : PageControl->count(), page, page->windowTitle());
        on(page, &TZVGetPatientFrame::OnChange, this, [=, this] { PageChanged(page); });
    }
}

void TfrmSelectPatient::ChooseStartPage()
{
    const int module = Settings().Read<TUserModFramesetSettings>().defaultModuleTab;
    int first = 0;
    for (int i = 0; i < PageControl->count(); ++i)
        if (static_cast<TZVGetPatientFrame *>(PageControl->widget(i))->GetModuleID() == module)
            first = i;
    PageControl->setCurrentIndex(first);
    ActivatePage();
    on(PageControl, &QTabWidget::currentChanged, this, &TfrmSelectPatient::ActivatePage);
    on(qApp, &QApplication::focusChanged, this, [this](QWidget *old, QWidget *now) {
        if (PageControl->isAncestorOf(now) && isAncestorOf(old) && !PageControl->isAncestorOf(old))         // not from another window, or a drop-down list
            CurrentPage()->EnterPage();
    });
}

void TfrmSelectPatient::ActivatePage()
{
    helpContext = HelpContext(CurrentPage()->helpContext);
    CurrentPage()->Activate();
    UpdateButtons();
}

void TfrmSelectPatient::StartSearch()
{
    PageControl->setCurrentIndex(0);
    CurrentPage()->searchText = start_.searchText;
    CurrentPage()->Search();
}

void TfrmSelectPatient::PageChanged(TZVGetPatientFrame *page)
{
    if (page != CurrentPage())
        return;
    UpdateButtons();
    if (page->IsCaseBookProposed() && page->IsSelectionValid()) {
        const CaseBookID proposed = page->GetCaseBookID() == CaseBookID(-1) ? start_.caseBookID : page->GetCaseBookID();
        if (const int index = cmbCaseBook->findData(proposed.value); index >= 0)
            cmbCaseBook->setCurrentIndex(index);
    }
    ChooseMacro();
    if (page->IsConfirmed() && !LeadToCaseBook())
        OKButton()->click();
}

bool TfrmSelectPatient::LeadToCaseBook()
{
    if (OKButton()->isEnabled() || !cmbCaseBook->isEnabled() || !cmbCaseBook->isVisible())
        return false;
    cmbCaseBook->setFocus();
    return true;
}

void TfrmSelectPatient::keyPressEvent(QKeyEvent *event)
{
    if ((event->key() != Qt::Key_Return && event->key() != Qt::Key_Enter) || !LeadToCaseBook())
        TZVStoredPosForm::keyPressEvent(event);
}

// Casebook and macro

void TfrmSelectPatient::FillCaseBooks()
{
    const WaitCursor wait;
    Recordset types = CoFrameSet::CreateRemote(FrameData()->host)->GetJournalTypes(FrameData()->ticket, FrameData()->unitID);
    const auto add = [this](const QString &name, CaseBookID id) {
        cmbCaseBook->addItem(start_.findPatient && id == start_.caseBookID ? Icon("folderopen") : QIcon(), name, id.value);
    };
    {
        const QSignalBlocker quiet(cmbCaseBook);
        add(tr("[Patient administration]"), patientAdministration);
        for (types.First(); !types.Eof(); types.Next())
            add(types.Text("Name"), types.Get<CaseBookID>("JournalTypeID"));
        cmbCaseBook->setCurrentIndex(-1);       // a list begins with its first entry, which nobody has chosen
    }
    cmbCaseBook->setCurrentIndex(start_.findPatient && cmbCaseBook->count() == 1 ? 0 : cmbCaseBook->findData(start_.caseBookID.value));
}

void TfrmSelectPatient::CaseBookChosen()
{
    const CaseBookID chosen(cmbCaseBook->currentIndex() < 0 ? -1 : cmbCaseBook->currentData().toInt());
    if (chosen != caseBookID_) {
        caseBookID_ = chosen;
        for (int i = 0; i < PageControl->count(); ++i)
            static_cast<TZVGetPatientFrame *>(PageControl->widget(i))->SetCaseBookID(chosen);
        FillMacroCombo();
    }
    UpdateButtons();
}

void TfrmSelectPatient::FillMacroCombo()
{
    cmbSelectMacro->clear();
    cmbSelectMacro->addItem(tr("[No macro]"));
    defaultMacro_ = 0;
    if (caseBookID_ == CaseBookID(-1))
        return;
    const MacroPlace place(caseBookID_);
    const ImageList &images = ImageModule2().Common_Images16;
    for (const bool user : {true, false}) {
        const QString standard = macros_->GetDefaultMacro(user, place);
        const bool overridden = defaultMacro_ > 0;
        for (const QString &id : macros_->GetAttached(user, place)) {
            const bool isDefault = id == standard;
            const int image = user ? isDefault ? 56 : 34 : !isDefault ? 39 : overridden ? 58 : 57;
            if (isDefault && !overridden)
                defaultMacro_ = cmbSelectMacro->count();
            cmbSelectMacro->addItem(images.Get(image), macros_->FindMacroByName(user, place.kind, id), id);
            cmbSelectMacro->setItemData(cmbSelectMacro->count() - 1, user, isUserMacro);
        }
    }
    ChooseMacro();
}

void TfrmSelectPatient::ChooseMacro()
{
    const PatientID patient = GetPatientIDs().value(0, PatientID(-1));
    const QList<IFramesetContainer *> containers = FrameData()->GetContainers().mid(1);
    const bool isOpen = std::ranges::any_of(containers, [&](const IFramesetContainer *container) {
        return container->GetParty()->GetPatient().patientID == patient && container->GetParty()->GetCaseBookID() == caseBookID_;
    });
    cmbSelectMacro->setCurrentIndex(isOpen || !Settings().Read<TUserModFramesetSettings>().runDefaultMacro ? 0 : defaultMacro_);
}

// What was chosen

QList<PatientID> TfrmSelectPatient::GetPatientIDs() const
{
    return CurrentPage() ? CurrentPage()->GetPatientIDs() : start_.patientIDs;
}

QString TfrmSelectPatient::GetMacro() const
{
    const QString id = cmbSelectMacro->currentData().toString();
    return id.isEmpty() ? id : macros_->GetMacroCommandCaption(cmbSelectMacro->currentData(isUserMacro).toBool(), MacroPlace(caseBookID_).kind, id);
}

int TfrmSelectPatient::GetPatientStatus(PatientID id) const
{
    return CurrentPage() ? CurrentPage()->GetPatientStatus(id) : 7;
}

QString TfrmSelectPatient::GetPatientText(PatientID id) const
{
    return CurrentPage() ? CurrentPage()->GetPatientText(id) : QString();
}

void TfrmSelectPatient::UpdateButtons()
{
    const bool valid = CurrentPage() ? CurrentPage()->IsSelectionValid() : start_.patientData || start_.patientIDs.value(0);
    cmbCaseBook->setEnabled(valid);
    cmbSelectMacro->setEnabled(valid);
    OKButton()->setEnabled(valid && (!start_.selectCaseBook || caseBookID_ != CaseBookID(-1)));
}

bool TfrmSelectPatient::Accept()
{
    UpdateButtons();
    if (!OKButton()->isEnabled())
        return false;
    auto settings = Settings().Read<TUserModFramesetSettings>();
    if (CurrentPage() && settings.useAutoTab) {
        settings.defaultModuleTab = CurrentPage()->GetModuleID();
        Settings().Write(settings);
    }
    return true;
}

// Double registrations

TFormDoubbleRegDia::TFormDoubbleRegDia(const QString &chosen, const QString &partner)
    : TZVStoredPosForm(nullptr, "FormDoubbleRegDia"), rbutMaster(new QRadioButton(partner)), rbutChild(new QRadioButton(chosen))
{
    using namespace ui;
    helpContext = HelpContext(104007);
    setWindowTitle(tr("Double registered"));
    const QString text = partner.isEmpty()
        ? tr("The patient %1 id double registered\n One should not usually use this patient/casebook. Do you still want to get %1?").arg(chosen)
        : tr("The patient %1 is a double registration of %2.\n In normal circumstanses one should use the casebook for %2").arg(chosen, partner);
    auto *const Label1 = new QLabel(text), *const picture = new QLabel;
    Label1->setObjectName("Label1");
    Label1->setTextFormat(Qt::PlainText);
    Label1->setWordWrap(true);
    picture->setPixmap(Icon("personinactive").pixmap(32));
    rbutMaster->setObjectName("rbutMaster");
    rbutChild->setObjectName("rbutChild");
    rbutMaster->setIcon(Icon("patient"));
    rbutChild->setIcon(Icon("personinactive"));
    QGroupBox *const Panel1 = group(tr("Select patient:"), rbutMaster, rbutChild);
    setLayout(column(row(picture, Label1), Panel1, ButtonRow()));
    Panel1->setVisible(!partner.isEmpty());
    (partner.isEmpty() ? rbutChild : rbutMaster)->setChecked(true);
    OKButton()->setFocus();
}

#include "moc_selectpatient.cpp"
