#include "modules/journal/keywordedit.h"
#include "modules/journal/spellchecker.h"
#include "tests/screens/screens.h"

namespace {
const Screen dialog("spellchecker", [] {
    auto *const note = new TZVKeyWordRVEdit;
    note->InsertText("Anamnes\tOnt i vänsetr knä sedan fallet i trappan för tre veckor sedan, värst på morgonen och efter vila.");
    auto *const dialog = new TfrmModalSpellChecker(nullptr, note->RichViewEdit);
    QObject::connect(dialog, &QObject::destroyed, note, &QObject::deleteLater);
    return dialog;
});
}
