#include "modules/planner/planner_data.h"
#include "core/base/msgdialogs.h"
#include "modules/planner/minis/plannerminis.h"
#include "modules/planner/patient/patientoverview.h"
#include "modules/planner/reception/appointmentview.h"
#include "modules/planner/reception/reception.h"
#include "modules/planner/settings/plannersettingspage.h"
#include "modules/planner/templates/templatesframe.h"
#include "modules/planner/waiting/waitingedit.h"
#include "modules/planner/waiting/waitinglist.h"
#include "modules/planner/waiting/waitingview.h"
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
        if (!IsMyWork())
            return new TfrmPlannerMiniCaseBook(parent);
        if (command.param.GetText().contains("MMUserDay"))
            return new TfrmPlannerMiniMyWork(parent);
        return command.param.GetText().contains("MMWLWork") ? new TfrmPlannerMiniWaitList(parent) : nullptr;
    case mcSettings:
        return new TZVplannerSettingsFrame(parent);
    case mcOverView: {
        const QString type = params.GetValue("OverViewType"), view = params.GetValue("StoredViewName");
        if (!IsMyWork())
            return new TfrmplannerPatientOverview(parent);
        if (type == "WaitingList")
            return new TfrmplannerWaitingList(parent);
        if (type == "Reception")
            return new TfrmplannerReception(parent);
        if (type == "TemplatesEdit")
            return new TfrmPlannerTemplates(parent);
        if (!view.isEmpty() && view != temporaryViewName && !FindStoredView(view))
            return refuse(tr("The stored view '%1' that's in your startlist has been deleted.\r\nPlease recreate your startlist.").arg(view), mtWarning);
        return new TfrmplannerOverView(parent);
    }
    case mcNew:
    case mcEdit:
        if (!IsMyWork())
            return OpenInMyWork(command), nullptr;
        if (params.GetValue("EditType") == "eWaitingItem")
            return new TfrmPlanerWaitEdit(parent);
        if (params.GetValue("EditType") == "ePlannerItem")
            return new TfrmplannerEdit(parent);
        return refuse(command.GetFrameKind() == mcNew ? tr("Tjoflong! Anropet till edit saknar CEditParamName")
                                                      : tr("Error in macro, Please remove planner from old macro."));
    case mcView:
        if (params.GetValue("ViewType") == "vPlannerItem")
            return new TfrmPlannerAppointmentView(parent);
        if (params.GetValue("ViewType") == "vWaitingItem")
            return new TfrmPlannerWaitingView(parent);
        return refuse(tr("Tjoflong! Anropet till edit saknar CViewParamName"));
    default:
        return nullptr;
    }
}
