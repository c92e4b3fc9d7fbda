#include "frames/patientstyles.h"
#include "controls/style.h"

RichStyleSheet &PatientStyleSheet()
{
    static RichStyleSheet *const sheet = [] {
        auto *const s = new RichStyleSheet(qApp);
        for (const char *name : {"Normal text", "Heading", "Subheading", "Keywords", "Jump 1", "Jump 2", "Heading Underline", "ZRK_HigLight", "Jump 3"})
            s->text << RichTextStyle{.name = name};
        for (const char *name : {"Paragraph Style", "Centered", "Normal", "Heading", "SubHeading", "AddressesOther", "Normal RightAlign", "PatDeceased"})
            s->para << RichParaStyle{.name = name};
        s->text[ptHeading].bold = s->text[ptSubheading].bold = s->text[ptPatientLink].bold = true;
        s->text[ptUnderlined].underline = true;
        for (const int link : {ptSmallLink, ptPatientLink, ptMailLink})
            s->text[link].underline = s->text[link].jump = true;
        s->para[ppCentered].alignment = Qt::AlignHCenter;
        s->para[ppRight].alignment = Qt::AlignRight;
        for (const int line : {ppLine, ppHeading, ppSubheading, ppWarning})
            s->para[line].left = 12;
        s->para[ppAddress].left = 36;
        s->para[ppHeading].before = s->para[ppWarning].before = 12;
        s->para[ppSubheading].before = 6;
        s->para[ppHeading].after = s->para[ppWarning].after = 6;
        return s;
    }();
    const RichStyleSheet &shared = TdmRichViewStyle::RVStyle();
    for (const int link : {ptSmallLink, ptPatientLink, ptMailLink}) {
        sheet->text[link].color = shared.text[rtLink].color;
        sheet->text[link].hover = shared.text[rtLink].hover;
    }
    sheet->text[ptHighlight].color = shared.text[rtHighLight].color;
    sheet->para[ppHeading].background = Look().heading;
    sheet->para[ppWarning].background = Look().warningFill;
    return *sheet;
}
