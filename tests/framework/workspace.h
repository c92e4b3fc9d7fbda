#pragma once
#include "core/facade/sessionfacade.h"
#include "core/session/party.h"
#include "core/session/userrights.h"
#include "formats/messages/moduledataexchange.h"
#include "framework/container.h"
#include "framework/module.h"
#include "framework/toolframe.h"
#include "tests/core/session/fakeserver.h"

struct FakeCaseBooks : FakeFrameSet {
    Recordset views;
    std::pair<bool, bool> OpenCasebook(const Ticket &, PatientID, CaseBookID) override { return {true, false}; }
    void SaveUnitViews(const Ticket &, PatientID, CaseBookID, const Recordset &chosen) override { views = chosen; }
    void CloseCasebook(const Ticket &, PatientID, CaseBookID) override { ++calls["CloseCasebook"]; }
};

// A main window with containers and a few modules that write down what happens to them.
struct FakeSession : FakeSessionFacade {
    Recordset modules{QList<FieldDef>{{"ModuleID", FieldType::Integer}}};
    Recordset GetModuleRights(const Ticket &) override { return modules; }
    Recordset GetJournalTypeModules(const Ticket &, CaseBookID) override { return Recordset(modules.Fields()); }
};

class TestFrame : public TZVToolFrame {
public:
    explicit TestFrame(QWidget *parent) : TZVToolFrame(parent), edit(new QPlainTextEdit)
    {
        (new QVBoxLayout(this))->addWidget(edit);
        connect(edit, &QPlainTextEdit::textChanged, this, [this] { DataChanged(); });
    }
    void InitFrame() override
    {
        TZVToolFrame::InitFrame();
        if (GetCommandParams().contains("nothing"))
            return CloseFrame();
        if (GetCommandParams().contains("broken"))
            throw std::runtime_error("broken");
        edit->setFocus();
        setWindowTitle(GetCommandParams());
    }
    bool Save() override
    {
        TZVToolFrame::Save();
        saved << edit->toPlainText();
        if (edit->toPlainText() == "refused")
            return false;
        DataSaved();
        return true;
    }
    void DataRowUpdated(TModuleID, DataRowID id) override { updated << id.value; }

    void FillTransferData(const Exchange &records) override
    {
        const auto row = records.Datarow().Add();
        row.SetPatientID(GetParty()->GetPatient().patientID.value);
        row.SetModuleID(GetModuleID());
    }
    bool PasteDataRows(const Exchange &records) override { return pasted += records.Datarow().Count(); }

    int pasted = 0;
    QPlainTextEdit *edit;
    QList<int> updated;
    static inline QStringList saved;
};

class TestModule : public TZVdaModule {
public:
    TestModule(QObject *container, const ModuleInfo &info) : TZVdaModule(container, info)
    {
        SetCaption(ModuleIDToName(info.id));
        create = AddAction("act07New", "catNew", GetCaption(), {}, {}, [this] { OpenFrame(mcNew, vsNew); });
        overview = AddAction("act07View", "catOverView", GetCaption(), {}, {}, [this] { OpenFrame(mcOverView); });
        MainMenu->mnuCreate->addAction(create);
        MainMenu->mnuVisa->addAction(overview);
    }
    ~TestModule() override { log << "gone " + GetCaption(); }
    QWidget *CreateFrame(QWidget *parent, const TZVOpenModuleCommand &command, QObject *) override
    {
        return command.GetFrameKind() == mcPopUp ? nullptr : new TestFrame(parent);
    }
    void AddNavigatorNode(TZVCustomTreeNavigator &navigator) override { navigator.AddModuleItem(ngCasebook, GetModuleID(), create, -1, overview); }
    void Activate() override
    {
        TZVdaModule::Activate();
        log << "activate " + GetCaption();
        if (failing == GetModuleID())
            throw std::runtime_error("broken");
    }
    void Deactivate(bool popUps) override { log << QString("opened %1 %2").arg(GetCaption()).arg(popUps); }
    bool CanChangeContainer() override { return refusing != GetModuleID(); }
    void TimerTick() override
    {
        log << "tick " + GetCaption();
        if (failing == GetModuleID())
            throw std::runtime_error("broken");
    }

    QAction *create, *overview;
    static inline QStringList log;
    static inline int refusing = 0, failing = 0;
};

template<int id, int flags> class NumberedModule : public TestModule {
public:
    static constexpr ModuleInfo module{TModuleID(id), flags};
    explicit NumberedModule(QObject *container) : TestModule(container, module) {}
};

// The session, its rights and the window.
class Workspace {
public:
    Workspace()
    {
        CoFrameSet::Provide([this](const QString &) { return frameSet; });
        CoSessionFacade::Provide([this](const QString &) { return sessionFacade; });
        session.settings = std::make_unique<TRegItem>("settings");
        rights.Load("localhost", Ticket("secret"), {});
        TestModule::log.clear();
        TestFrame::saved.clear();
        newMenu = window.menuBar()->addMenu("&New");
        overviews = window.menuBar()->addMenu("&Overviews");
        auto *const all = new QWidget;
        auto *const row = new QHBoxLayout(all);
        row->addWidget(navigators = new QWidget);
        row->addWidget(stack = new QWidget, 1);
        new QVBoxLayout(navigators);
        new QVBoxLayout(stack);
        window.setCentralWidget(all);
        window.resize(900, 600);
        window.show();
        window.activateWindow();
        QApplication::processEvents();
    }
    ~Workspace()
    {
        containers.clear();
        CoFrameSet::Provide({});
        CoSessionFacade::Provide({});
    }

    TZVFramesetContainer *Add(int kind, int patient = 514, bool deceased = false)
    {
        auto party = std::make_unique<TZVParty>();
        party->SetFrameData(&session);
        if (kind != ckMyWork) {
            TZVPatient person;
            person.patientID = PatientID(patient);
            person.name = "Berg, Anna";
            person.deceased = deceased;
            party->SetPatient(person);
            party->SetCaseBookID(CaseBookID(kind == ckCaseBook ? 5 : -100));
        }
        containers.push_back(std::make_unique<TZVFramesetContainer>(kind, stack));
        TZVFramesetContainer *const container = containers.back().get();
        container->SetParty(std::move(party));
        container->SetNavigatorPanel(navigators);
        container->SetImageViewPanel(navigators);
        container->SetModuleMenus(newMenu, overviews);
        container->events.isActive = [this, container] { return shown == container; };
        container->events.command = [this](const QString &text) { commands << text; };
        stack->layout()->addWidget(container);
        return container;
    }
    void Show(TZVFramesetContainer *container)
    {
        if (shown)
            shown->hide();
        shown = container;
        container->FirstActivation();
        container->show();
    }
    static QStringList Captions(const QMenu *menu)
    {
        QStringList captions;
        for (const QAction *action : menu->actions())
            captions << action->text();
        return captions;
    }

    const std::shared_ptr<FakeCaseBooks> frameSet = std::make_shared<FakeCaseBooks>();
    const std::shared_ptr<FakeSession> sessionFacade = std::make_shared<FakeSession>();
    TZVFrameData session;
    TZVUserRights rights;
    QMainWindow window;
    QMenu *newMenu, *overviews;
    QWidget *navigators, *stack;
    TZVFramesetContainer *shown = nullptr;
    std::vector<std::unique_ptr<TZVFramesetContainer>> containers;
    QStringList commands;
};
