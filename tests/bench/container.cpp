#include "tests/framework/workspace.h"
#include "tests/support/run/run.h"

namespace {
template<int... id> void RegisterAll(std::integer_sequence<int, id...>)
{
    (RegisterModuleDataClass<NumberedModule<id + 1, mfCaseBook>>(), ...);
}
}

// The framework's own part in opening casebooks and going from one to the other; what modules read comes on top.
class BenchContainer : public QObject {
    Q_OBJECT

private slots:
    void initTestCase() { RegisterAll(std::make_integer_sequence<int, 30>()); }

    void firstActivation()
    {
        Workspace all;
        QBENCHMARK {
            all.Show(all.Add(ckCaseBook));
            QCoreApplication::processEvents();
        }
        QCOMPARE(all.shown->GetDataModules().size(), 30);
    }

    void switchCasebooks()
    {
        Workspace all;
        for (int patient = 1; patient <= 15; ++patient) {
            all.Show(all.Add(ckCaseBook, patient));
            for (int module = 1; module <= 5; ++module)
                all.shown->ExecuteCommand(OpenFrameText(TModuleID(module), mcOverView));
        }
        size_t next = 0;
        QBENCHMARK {
            all.Show(all.containers[next++ % all.containers.size()].get());
            QCoreApplication::processEvents();
        }
    }

    void hundredMessagesTo200Listeners()
    {
        Workspace all;
        all.Show(all.Add(ckCaseBook));
        for (int i = 0; i < 170; ++i)       // and 30 modules
            all.shown->ExecuteCommand(OpenFrameText(miLab, mcOverView, vsNone, DataRowID(i)));
        QBENCHMARK_ONCE {
            for (int i = 0; i < 100; ++i)
                all.shown->FindModule(miLab)->PostDataRowUpdated(DataRowID(i));
            QCoreApplication::processEvents();
        }
    }
};

TEST_CLASS(BenchContainer)
#include "container.moc"
