#pragma once
#include "controls/popup.h"
#include "controls/richtext/richpreview.h"
#include "frames/minis.h"
#include "modules/child_health/childcare/childcare_data.h"
#include "modules/child_health/development/childdevelop_data.h"
#include "tests/support/casebooks.h"
#include "tests/support/print/testprinter.h"
#include "tests/support/run/answers.h"
#include "tests/support/run/run.h"
#include "tests/support/window/window.h"

// Lena with the casebook "Barn" of a child; patient 0 is "My work".
struct ChildDesk : CaseBooks {
    static constexpr int lisa = 512, hugo = 513;

    explicit ChildDesk(int patient = lisa, const QString &login = "lena") : CaseBooks({}, login)
    {
        RegisterModuleDataClass<TZVChildDevelopData>();
        RegisterModuleDataClass<TZVChildCareData>();
        Show(patient, patient ? 9 : 0);
    }
    template<class Frame> Frame *Front()
    {
        QApplication::processEvents();
        QApplication::processEvents();
        return qobject_cast<Frame *>(active->GetActiveFrame());
    }
    std::unique_ptr<TZVMiniFrame> Mini(const QString &command)
    {
        const TZVOpenModuleCommand open(command);
        std::unique_ptr<TZVMiniFrame> mini(static_cast<TZVMiniFrame *>(active->FindModule(open.GetModuleID())->CreateModuleFrame(nullptr, open)));
        mini->owner.isActive = [] { return true; };
        mini->resize(400, 200);
        mini->show();
        mini->LoadData();
        return mini;
    }
};

inline QString MiniLines(const QWidget &mini)
{
    QCoreApplication::sendPostedEvents(nullptr, QEvent::DeferredDelete);
    QStringList lines;
    for (TZVMiniStringGrid *const grid : mini.findChildren<TZVMiniStringGrid *>())
        for (int row = 0; row < grid->GetRowCount(); ++row)
            lines << QString(grid->GetText(0, row) + ' ' + grid->GetText(1, row) + ' ' + grid->GetText(2, row)).trimmed();
    return lines.join('|');
}

inline QString PreviewWords(const QWidget &frame) { return frame.findChild<TfrmPreViewRich *>()->RichView1->toPlainText().simplified(); }
inline bool IsToolOn(const QWidget &frame, const char *name) { return frame.findChild<QAction *>(name)->isEnabled(); }
inline QString ChoiceText(const QWidget &frame, const char *name) { return frame.findChild<QComboBox *>(name)->currentText(); }

// In a view, from the list that its version line drops down.
inline void ChooseFirstVersion(const QWidget &view)
{
    auto *const label = view.findChild<TZVDropFormLabel *>("lblVersion");
    label->DropDown();
    auto *const versions = qobject_cast<QAbstractItemView *>(label->GetPopUp()->GetContents());
    versions->setCurrentIndex(versions->model()->index(versions->model()->rowCount() - 1, 0));
    QTest::keyClick(versions, Qt::Key_Return);
    QApplication::processEvents();
}
