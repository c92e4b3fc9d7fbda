#include "controls/layout.h"
#include "controls/paint.h"
#include "controls/style.h"
#include "tests/framework/workspace.h"
#include "tests/screens/screens.h"

namespace {
// Their numbers are free in this program, where the real modules are too.
class Page : public TZVToolFrame {
public:
    Page(QWidget *parent, const QString &caption) : TZVToolFrame(parent)
    {
        auto *const text = new QPlainTextEdit;
        setWindowTitle(caption);
        setLayout(ui::areas(ui::toolBar({ui::action("btnCancel", tr("Close"), "close"), nullptr, ui::action("btnNew", tr("&New"), "new"),
                                         ui::action("btnEdit", tr("&Edit"), "edit")}), text));
        connect(text, &QPlainTextEdit::textChanged, this, [this] { DataChanged(); });
    }
};

template<int id> class Module : public TestModule {
public:
    static constexpr ModuleInfo module{TModuleID(id), mfCaseBook};
    explicit Module(QObject *container) : TestModule(container, module)
    {
        SetImage(Icon(id == miAccident ? "warning" : "diagnosis"));
        SetCaption(id == miAccident ? tr("Warnings") : tr("Diagnoses"));
        overview->setText(GetCaption());
        overview->setIcon(GetImage());
    }
    QWidget *CreateFrame(QWidget *parent, const TZVOpenModuleCommand &command, QObject *) override
    {
        return new Page(parent, command.GetFrameKind() == mcNew ? tr("New diagnosis") : GetCaption());
    }
    void AttachModuleBar(TZVImageViewList *bar) override
    {
        TestModule::AttachModuleBar(bar);
        bar->AddActionButton(id, id == miAccident, overview);
    }
};

class Casebook : public QWidget {
public:
    Casebook()
    {
        RegisterModuleDataClass<Module<miAudiometry>>();
        RegisterModuleDataClass<Module<miAccident>>();
        for (const int module : {miAudiometry, miAccident})         // those of other screens would ask a server
            all_.sessionFacade->modules.AddRow({module});
        all_.rights.Load("localhost", Ticket("secret"), {});
        SetWorkspace(this, ckCaseBook);
        (new QVBoxLayout(this))->addWidget(&all_.window);
        TZVFramesetContainer *const container = all_.Add(ckCaseBook);
        all_.Show(container);
        container->ExecuteCommand("miAccident;mcOverView;-1:");
        container->ExecuteCommand("miAudiometry;mcOverView;-1:");
        container->SplitActivePage(true);
        container->ExecuteCommand("miAudiometry;mcNew;vsNew:-1:");
        container->GetActiveFrame()->findChild<QPlainTextEdit *>()->setPlainText("Astma");
    }

private:
    Workspace all_;
};

const Screen casebook("container", [] { return new Casebook; }, {1024, 700});
}
