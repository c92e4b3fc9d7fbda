#include "controls/paint.h"
#include "controls/style.h"
#include "modules/journal/keywordedit.h"
#include "tests/screens/screens.h"

namespace {
QWidget *Note()
{
    auto *const edit = new TZVKeyWordRVEdit;
    edit->OnIsValidValue = [](TParagraph &, const QString &text, bool &isValid) { isValid = !text.isEmpty() && text != "38.5"; };
    edit->KeywordTagStrings = NoteTagStrings;
    int first = 0, after = 0;
    edit->LoadTaggedParagraphs({
        {"Anamnes", 1101, 1, "", "Ont i vänster knä sedan fallet i <em>trappan</em> för tre veckor sedan. Värst på morgonen och efter vila, bättre när hon har gått "
                                 "en stund. Har tagit 2 tabletter om dagen i en vecka utan säker effekt."},
        {"Status", 1102, 1, ""},
        {"Smärta", 1103, 2, "Lätt", "sedan i går\r\nCO<sub>2</sub> 5,2 kPa, 10<sup>9</sup>/l, <strike>penicillin</strike>", kvtCustom},
        {"Temperatur", 1105, 2, "38,5", "", kvtCustom},
        {"Temperatur", 1105, 2, "38.5", "", kvtCustom},
        {"Mycket lång rubrik som går över kolumnen", 0, 1, "", "Text"},
        {"", 0, 0, "", "Återbesök om två veckor."}}, first, true, after);
    edit->SmartPopupProperties()->setIcon(Icon("down"));
    edit->SetSmartPopupVisible(true);
    edit->GotoParaValueStart(2);
    return edit;
}

const Screen note("keywordedit", Note, {760, 480});
}
