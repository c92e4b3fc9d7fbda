#pragma once
#include "allmodules.h"
#include "core/base/resources.h"
#include "framework/module.h"
#include "server/loader.h"
#include "shell/overviews/overviewpanel.h"
#include "shell/window/help.h"
#include "tests/support/run/run.h"
#include "tests/support/samplesil.h"
#include "tests/support/window/mainwindow.h"

constexpr int patientWithHistory = 530, patientOfChildCare = 513;
inline int PatientOfTest() { return qEnvironmentVariableIntValue("ZRK_PATIENT"); }

// Somebody who opens one page after the other, in "My work" (patient 0) or in a casebook. What is wrong with them is noted in "faults".
class Visitor : public QObject {
    MainWindow client_;
    const SampleSil sil_{client_.clinic};
    Answerer before_;
    QTimer closer_;

public:
    TfrmMain &window = client_.window;
    SampleClinic &clinic = client_.clinic;
    TZVFramesetContainer *container = nullptr;

    QStringList faults;
    QString doing;
    int opened = 0;                     // frames
    int asked = 0;                      // questions, refusals and dialogs
    enum { Nothing, FirstRow, LastRow } takes = Nothing;        // of the lists in the dialogs that come before a page

    Visitor(const QString &user, int patient) : client_(user)
    {
        const DateTime now = Now();
        LoadFiles(clinic.server, clinic.store, {ResourceFile("sample/30-history.json")});
        SetNow(now);
        clinic.Run("INSERT INTO EcCashRegUser (EcCashRegID, UserID) VALUES (3, 12)");       // only its claims have an agreement
        SetErrorHandler([this](QObject *, std::exception_ptr error) {
            try {
                std::rethrow_exception(error);
            } catch (const std::exception &thrown) {
                faults << doing + ": " + thrown.what();
            }
        });
        before_ = SetAnswerer([this](const Question &question) {
            ++asked;
            return !takes ? question.Harmless() : question.buttons & mbYes ? mrYes : mrOk;
        });
        connect(&closer_, &QTimer::timeout, this, [this] {
            auto *const dialog = qobject_cast<QDialog *>(QApplication::activeModalWidget());
            asked += bool(dialog);
            if (dialog && takes && !dialog->property("accepted").toBool()) {
                dialog->setProperty("accepted", true);
                QMetaObject::invokeMethod(dialog, [this, dialog] { Accept(*dialog); }, Qt::QueuedConnection);       // it may ask something itself
            } else if (dialog)
                dialog->done(QDialog::Rejected);
        });
        closer_.start(5);
        if (patient)
            client_.Open(QString("Journal:%1:%2#").arg(patient == patientOfChildCare ? 9 : 7).arg(patient));
        container = window.GetActiveContainer();
        if (std::max(container->GetParty()->GetPatient().patientID.value, 0) != patient)
            faults << "the casebook does not open";
    }
    ~Visitor() override
    {
        SetAnswerer(before_);
        InstallErrorHandler();
    }

    QList<TZVdaModule *> Modules() const
    {
        QList<TZVdaModule *> modules = container->GetDataModules();
        modules.removeIf([](const TZVdaModule *module) { return !module->TakesPart(); });
        return modules;
    }
    static QList<QPointer<QAction>> Entries(const QMenu *menu)          // a page that opens can make them anew
    {
        QList<QPointer<QAction>> entries;
        for (QAction *const action : menu->actions())
            entries << (action->menu() ? Entries(action->menu()) : QList{QPointer(action)});
        return entries;
    }
    // A dialog that comes before the page is cancelled at first; then its list is answered.
    void Choose(const QPointer<QAction> &entry)
    {
        for (const auto row : {Nothing, FirstRow, LastRow})
            if (entry && Frames().isEmpty()) {
                CloseAll();             // it may have gone to "My work"
                takes = row;
                entry->trigger();
                QApplication::processEvents();
            }
        takes = Nothing;
    }
    QList<TZVFrame *> Frames() const
    {
        QList<TZVFrame *> frames;
        for (const TZVFramesetContainer *const shown : Containers())
            frames << shown->GetFrames();
        return frames;
    }

    // A frame may ask something first, say why it cannot be opened, or open in "My work".
    bool Try(const QString &what, const std::function<void()> &open, const std::function<void(TZVFrame &frame)> &look = {})
    {
        doing = what;
        guarded(nullptr, open);
        QApplication::processEvents();
        bool opens = false;
        for (TZVFramesetContainer *const shown : Containers()) {
            for (TZVFrame *const frame : shown->GetFrames()) {
                ++opened;
                if (!frame->IsInitialised() || frame->windowTitle().isEmpty() || frame->findChildren<QWidget *>().isEmpty())
                    faults << what + ": an empty page";
                for (const TZVPanel *const panel : frame->findChildren<TZVPanel *>())
                    if (panel->GetText().contains("The module is not enabled!"))
                        faults << what + ": a panel without its module";
                if (HelpPage(frame->helpContext).isEmpty())
                    faults << what + ": its help page is missing";
                if (look)
                    look(*frame);
            }
            if (shown->GetFrames().size() < shown->PageCount())
                faults << what + ": a page without a frame";
            opens = opens || shown->PageCount();
            shown->GetTabControl()->grab();
        }
        CloseAll();
        return opens;
    }
    QList<TZVFramesetContainer *> Containers() const { return window.containers->GetContainers(); }
    void CloseAll()
    {
        for (TZVFramesetContainer *const shown : Containers()) {
            shown->AbortMacro();
            shown->CloseAllPages();
        }
        QCoreApplication::sendPostedEvents(nullptr, QEvent::DeferredDelete);
        window.SwitchToContainer(int(window.containers->GetContainers().indexOf(container)));
    }

    // What a page prints by Qt's own dialog, as web pages do
    static QString PrintedFile() { return QDir::homePath() + "/paper.pdf"; }

private:
    void Accept(QDialog &dialog) const
    {
        if (Type(dialog, "printers", "Print to File (PDF)"))
            Type(dialog, "filename", PrintedFile());
        if (Type(dialog, "edtName", "Holm, Per Erik"))            // a patient
            Trigger(dialog, "btnSearch");
        else if (auto *const list = dialog.findChild<TZVTreeList *>())
            list->SetSelectedRow(takes == FirstRow ? 0 : list->GetRowCount() - 1);
        if (!Trigger(dialog, "btnOK"))
            dialog.accept();
    }
};
