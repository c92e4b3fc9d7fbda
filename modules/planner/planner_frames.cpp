#include "modules/planner/planner_data.h"
#include "core/base/msgdialogs.h"
#include "modules/planner/editor/planner_edit.h"
#include "modules/planner/overview/planneroverview.h"

QWidget *TZVplannerData::CreateFrame(QWidget *parent, const TZVOpenModuleCommand &command, QObject *)
{
    const TZVParamList &params = command.param.params;
    const auto refuse = [](const QString &why, TMsgDlgType type = mtError) -> QWidget * {
        MessageDlgDefault(why, type, mbOK);
        return nullptr;
    };
    switch (command.GetFrameKind()) {
    case mcMini:
        return nullptr;
    case mcSettings:
        return nullptr;
    case mcOverView: {
        const QString type = params.GetValue("OverViewType"), view = params.GetValue("StoredViewName");
        if (!IsMyWork())
            return nullptr;
        if (type == "WaitingList")
            return nullptr;
        if (type == "Reception")
            return nullptr;
        if (type == "TemplatesEdit")
            return nullptr;
        if (!view.isEmpty() && view != temporaryViewName && !FindStoredView(view))
            return refuse(tr("The stored view '%1' that's in your startlist has been deleted.\r\nPlease recreate your startlist.").arg(view), mtWarning);
        return new TfrmplannerOverView(parent);
    }
    case mcNew:
    case mcEdit:
        if (params.GetValue("EditType") == "eWaitingItem")
            return nullptr;
        if (params.GetValue("EditType") == "ePlannerItem")
            return new TfrmplannerEdit(parent);
        return refuse(command.GetFrameKind() == mcNew ? tr("Tjoflong! Anropet till edit saknar CEditParamName")
                                                      : tr("Error in macro, Please remove planner from old macro."));
    case mcView:
        if (params.GetValue("ViewType") == "vPlannerItem")
            return nullptr;
        if (params.GetValue("ViewType") == "vWaitingItem")
            return nullptr;
        return refuse(tr("Tjoflong! Anropet till edit saknar CViewParamName"));
    default:
        return nullptr;
    }
}
