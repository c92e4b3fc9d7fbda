#pragma once
#include "modules/lab/radiology/radiologyorder_edit.h"
#include "modules/lab/radiology/radiologyresult_edit.h"
#include "modules/lab/radiology/referral_edit.h"
#include "modules/lab/radiology/structured_views.h"

// For the document module's table of structured attachments: extension, name, editor, view.
template<class Kind> QList<Kind> RadiologyAndReferralKinds()
{
    const auto make = []<class Frame>(std::type_identity<Frame>, auto... more) {
        return [=](QWidget *owner, TZVParty *party) { return new Frame(owner, party, more...); };
    };
    const auto name = [](const char *text) { return QCoreApplication::translate("StructuredFrame", text); };
    using std::type_identity;
    return {{"~R1", name(QT_TRANSLATE_NOOP("StructuredFrame", "Radiology order")), make(type_identity<TZVRadiologyOrder1>()),
             make(type_identity<TFrameRadOrderView>())},
            {"~R2", name(QT_TRANSLATE_NOOP("StructuredFrame", "Radiology result")), make(type_identity<TZVRadiologyResult>()),
             make(type_identity<TFrameRadResultView>())},
            {"~G1", name(QT_TRANSLATE_NOOP("StructuredFrame", "General referral")), make(type_identity<TZVGenRefOrder>()),
             make(type_identity<TFrameGenRefView>(), true)},
            {"~G2", name(QT_TRANSLATE_NOOP("StructuredFrame", "General referral, answer")), make(type_identity<TZVGenRefAnswer>()),
             make(type_identity<TFrameGenRefView>(), false)}};
}
