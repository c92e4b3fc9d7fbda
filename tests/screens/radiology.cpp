#include "controls/lists/treelist.h"
#include "modules/documents/document_data.h"
#include "modules/lab/radiology/kinds.h"
#include "tests/screens/screens.h"

namespace {
std::function<QWidget *()> Attachment(const char *how, int document, int page = 0)
{
    return [=] {
        TZVDocumentData::StructuredKinds = RadiologyAndReferralKinds<StructuredKind>();
        return FrameOf<TZVDocumentData>(516, QString("miDocument;%1:%2:").arg(how).arg(document), [page](QWidget &frame) {
            frame.findChild<TZVTreeList *>("cxTLDoc")->SetSelectedRow(1);
            if (page)
                frame.findChild<QTabWidget *>("PageControl")->setCurrentIndex(page);
        })();
    };
}

const Screen order("radiology-order", Attachment("mcEdit;vsEdit", 1011), {1024, 700});
const Screen info("radiology-order-info", Attachment("mcEdit;vsEdit", 1011, 1), {1024, 700});
const Screen result("radiology-result", Attachment("mcEdit;vsEdit", 1012), {1024, 700});
const Screen referral("referral", Attachment("mcEdit;vsEdit", 1013), {1024, 700});
const Screen answer("referral-answer", Attachment("mcEdit;vsEdit", 1014), {1024, 700});
const Screen orderView("radiology-order-view", Attachment("mcView;vsView", 1011), {1024, 500});
const Screen resultView("radiology-result-view", Attachment("mcView;vsView", 1012), {1024, 500});
}
