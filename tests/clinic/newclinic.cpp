#include "controls/lists/treelist.h"
#include "core/facade/editpatient.h"
#include "core/session/ask.h"
#include "framework/miniframe.h"
#include "tests/clinic/visitor.h"

// A real clinic on its first morning: the model and the file of each area are loaded, the administrator logs in and registers a patient.
class TestNewClinic : public QObject {
    Q_OBJECT

    struct Clinic {
        Server server;
        const StoreCopy copy{server.Tables()};
        const SilThread drugService;
        TfrmMain window;
        QTimer closer;
        int templates = 0;              // of documents, in the dialog that offers them

        Clinic()
        {
            QStringList files;
            for (const char *const folder : {"clinic", "clinic/countries"})
                for (const QFileInfo &file : QDir(ResourceFile(folder)).entryInfoList({"*.json"}))
                    files << file.filePath();
            QFile model(ResourceFile("clinic/model.json"));
            QTemporaryFile own;
            if (!model.open(QFile::ReadOnly) || !own.open() || !own.write(model.readAll().replace(R"("Password": "")", R"("Password": "first one")")) || !own.flush())
                throw Error(model.errorString() + own.errorString());
            files.replaceInStrings(model.fileName(), own.fileName());
            server.Use("localhost", copy.Open());
            Store &store = server.StoreOf("localhost");
            LoadFiles(server, store, files);
            store.Begin(true);
            store.Run("UPDATE DrugService SET URLList = CASE Name WHEN 'DK' THEN 'QVR.xls' ELSE ? END", {drugService.address});
            store.Commit();
            ForgetSilUrls();

            InstallErrorHandler();
            connect(&closer, &QTimer::timeout, &window, [this] {
                auto *const dialog = qobject_cast<QDialog *>(QApplication::activeModalWidget());
                if (dialog && dialog->objectName() == "DocChoose")
                    templates = dialog->findChild<TZVTreeList *>()->GetRowCount();
                if (dialog)
                    dialog->reject();
            });
            closer.start(5);
            TUserRec user;
            user.host = "localhost";
            user.unitID = UnitID(1);
            user.ticket = OpenSession(store, UserID(1), user.unitID);
            const auto session = CoSessionFacade::CreateRemote(user.host);
            const auto [level, person] = session->SelectUnit(user.ticket, user.unitID);
            user.userID = person.Get<UserDataID>("UserDataID");
            user.sessionText = session->GetSessionText(user.ticket);
            window.resize(1280, 800);
            window.session->StartSession(user, level);
            window.show();

            Recordset patient = Ask(&IEditPatient::GetPatient, PatientID());
            patient.Edit();
            patient.Set("Name", "Prov, Tolvan");
            patient.Set("CodeNumberType", "C");
            patient.Set("CodeNumber", "191212121212");
            patient.Post();
            window.ExecuteCommandText(QString("Journal:1:%1#").arg(Ask(&IEditPatient::SavePatient, patient).value));
            for (int round = 0; round == 0 || (round < 20 && !window.GetActiveContainer()->GetMacroSteps().isEmpty()); ++round)
                QApplication::processEvents();
        }
        ~Clinic()
        {
            ForgetSilUrls();
            SetErrorHandler({});
        }
    };

    static int Offered(const QWidget &page, const char *name)
    {
        if (const auto *const choice = page.findChild<QComboBox *>(name))
            return choice->count();
        if (const auto *const list = page.findChild<TZVTreeList *>(name))
            return list->GetRowCount();
        const auto *const view = page.findChild<QAbstractItemView *>(name);
        return view ? view->model()->rowCount() : 0;
    }

private slots:
    void initTestCase() { RegisterModules(); }

    void everyModuleIsAlive()
    {
        // What has to be chosen there, or nothing can be entered.
        const QMultiMap<QString, const char *> choices{
            {"Aid", "cmbRegisterCx"}, {"Appointment", "cxTreeList2"}, {"Bill (DK)", "cbxAgreement"}, {"Child care", "cboSchool"},
            {"Child care centre", "cboChildCareCenter"}, {"Class Note", "cboSchoolYear"}, {"Class Note", "cboSchool"}, {"Contact", "cxTLContacts"},
            {"Diagnosis", "cxtlDiaFolders"}, {"Draw", "lstImages"}, {"Draw", "cxComboSymbol"}, {"Health issue", "cmbRegisters"},
            {"Heredity", "TreeList"}, {"Order", "dbgAnalysis"}, {"Payment", "cxGridArticle"}, {"Place on waitinglist", "cmbWaitList"},
            {"Prescription", "cbRegister"}, {"Status check", "cmbTemplateList"}, {"Symbol", "cxSymbollistGrid"}, {"Vaccination", "TreeList"}};
        // Nothing is sold yet; the others need an agreement or a program of their own.
        const QStringList later{"Summation", "Claim basis", "New Bill (ZA)"};
        Clinic clinic;
        QStringList dead;
        for (const TZVFramesetContainer *const container : clinic.window.containers->GetContainers())
            if (container->GetFrames().isEmpty())
                dead << "first page";
        // With one of them alone, who takes drugs of another list seems to take none.
        for (const TModuleID drugs : {miPrescription, miPresc, miPrescriptionDk}) {
            const auto panels = clinic.window.GetActiveContainer()->GetActiveFrame()->findChildren<TZVMiniFrame *>();
            if (std::ranges::none_of(panels, [drugs](const TZVMiniFrame *panel) { return panel->GetModuleID() == drugs; }))
                dead << "first page: " + ModuleIDToName(drugs);
        }
        for (TZVFramesetContainer *const container : clinic.window.containers->GetContainers()) {
            const auto show = [&] { clinic.window.SwitchToContainer(int(clinic.window.containers->GetContainers().indexOf(container))); };
            for (TZVdaModule *const module : container->GetDataModules()) {
                const ModuleMenu *const menus = module->TakesPart() ? module->GetMainMenu(container->GetKind()) : nullptr;
                for (const QPointer<QAction> &entry : menus ? Visitor::Entries(menus->mnuCreate) : QList<QPointer<QAction>>()) {
                    const QString name = entry->text().remove('&');
                    if (later.contains(name) || (container->GetKind() == ckMyWork && name.endsWith("(DK)")))        // there it asks for the patient first
                        continue;
                    for (TZVFramesetContainer *const shown : clinic.window.containers->GetContainers())
                        shown->CloseAllPages();
                    QCoreApplication::sendPostedEvents(nullptr, QEvent::DeferredDelete);
                    show();
                    entry->trigger();
                    const TZVFrame *page = nullptr;
                    for (const QDeadlineTimer patience(10000); !page && !patience.hasExpired(); page = clinic.window.GetActiveContainer()->GetActiveFrame())
                        QApplication::processEvents();
                    if (!page)
                        dead << name;
                    else
                        for (const char *const choice : choices.values(name))
                            if (!Offered(*page, choice))
                                dead << name + ": " + choice;
                }
            }
        }
        QCOMPARE(dead.join('|'), "");
        QCOMPARE(clinic.templates, 4);          // letter, referral and radiology order below their group
        // Only completed bills are claimed, and the list offers no "Complete" for those of a general practice.
        Store &store = clinic.server.StoreOf("localhost");
        store.Begin(false);
        const int neverClaimed = store.Value("SELECT COUNT(*) FROM EDkAgreement a JOIN EDkAgreementSpeciality s ON s.AgreementID = a.AgreementID "
                                             "WHERE s.SpecialityNr = '80' AND COALESCE(a.AutoComplete, 0) = 0").toInt();
        store.Commit();
        QCOMPARE(neverClaimed, 0);
    }
};

TEST_CLASS(TestNewClinic)
#include "newclinic.moc"
