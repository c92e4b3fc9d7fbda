#pragma once
#include "core/session/userrights.h"
#include "framework/container.h"
#include "framework/module.h"
#include "tests/support/clinic/sampleclinic.h"

// A user at work with the sample clinic: casebooks in real containers, with the modules that the test has registered.
//     CaseBooks desk;
//     auto *overview = desk.Open<TfrmWarningOverView>("miWarning;mcOverView;-1:");         // of Karl Persson
//     QVERIFY(Trigger(*overview, "btnNew"));
class CaseBooks {
public:
    explicit CaseBooks(const std::function<void(Server &server)> &more = {}, const QString &login = "anna") : clinic(more), session(clinic, login)
    {
        session.SetOnGetContainers([this] {
            QList<IFramesetContainer *> all;
            for (const auto &container : containers_)
                all << container.get();
            return all;
        });
        window.resize(1024, 700);
        window.show();
    }

    // Shows another casebook; those before it stay open. What pops up meanwhile is closed, unless the test asks for it.
    TZVFramesetContainer &Show(int patient, int casebook = 7, bool popUps = false)
    {
        containers_.push_back(std::make_unique<TZVFramesetContainer>(casebook ? ckCaseBook : ckMyWork));
        TZVFramesetContainer &container = *containers_.back();
        auto party = std::make_unique<TZVParty>();
        if (casebook) {
            session.Open(*party, patient, casebook);
        } else {
            party->SetFrameData(&session);
            party->workFor = session.user;
        }
        container.SetParty(std::move(party));
        container.events.isActive = [this, &container] { return active == &container; };
        container.SetNavigatorPanel(&navigators_);
        container.SetImageViewPanel(&bars_);
        window.layout()->addWidget(&container);
        QTimer closer;
        QObject::connect(&closer, &QTimer::timeout, &closer, [] {
            if (QWidget *const popUp = QApplication::activeModalWidget())
                popUp->close();
        });
        if (!popUps)
            closer.start(0);
        GoTo(container);
        container.FirstActivation();
        QApplication::processEvents();
        return container;
    }
    void GoTo(TZVFramesetContainer &container)
    {
        if (active)
            active->hide();
        active = &container;
        container.show();
    }

    // Runs the command in the shown casebook and answers the frame in front.
    template<class Frame> Frame *Open(const QString &command)
    {
        if (!active)
            Show(516);
        active->ExecuteCommand(command);
        QApplication::processEvents();
        return qobject_cast<Frame *>(active->GetActiveFrame());
    }

    SampleClinic clinic;
    SampleSession session;
    class Window : public QWidget {
    public:
        Window() { (new QVBoxLayout(this))->setContentsMargins(0, 0, 0, 0); }
    } window;
    TZVFramesetContainer *active = nullptr;

private:
    QWidget navigators_, bars_;
    std::vector<std::unique_ptr<TZVFramesetContainer>> containers_;
};
