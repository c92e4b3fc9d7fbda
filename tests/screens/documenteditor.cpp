#include "modules/documents/document_data.h"
#include "tests/screens/screens.h"

namespace {
const auto frame = FrameOf<TZVDocumentData>;

const Screen header("document-edit", frame(515, "miDocument;mcEdit;vsEdit:902:", {}), {1024, 700});
const Screen letter("document-new", frame(515, "miDocument;mcNew;vsNew:-1:TemplateId|1", {}), {1024, 700});
}
