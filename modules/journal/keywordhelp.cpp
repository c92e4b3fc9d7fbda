#include "modules/journal/keywordhelp.h"
#include "controls/layout.h"
#include "controls/richtext/richedit.h"
#include "controls/style.h"

namespace {
enum { hsText, hsBold };

RichStyleSheet *Sheet()
{
    static RichStyleSheet *const sheet = [] {
        auto *const sheet = new RichStyleSheet(qApp);
        sheet->text << RichTextStyle{.name = "Normal text"} << RichTextStyle{.name = "Heading", .bold = true};
        sheet->para << RichParaStyle{.name = "Paragraph Style"} << RichParaStyle{.name = "Centered", .before = 12, .alignment = Qt::AlignHCenter};
        return sheet;
    }();
    return sheet;
}

QString InputName(TermInput input)
{
    switch (input) {
    case TermInput::Text: return KeywordHelp::tr("Text");
    case TermInput::Mask: return KeywordHelp::tr("Mask");
    case TermInput::MultipleValues: return KeywordHelp::tr("Multiple values");
    case TermInput::SingleValue: return KeywordHelp::tr("Single value");
    case TermInput::Number: return KeywordHelp::tr("Numeric");
    case TermInput::Date: return KeywordHelp::tr("Date");
    case TermInput::None: break;
    }
    return {};
}
}

KeywordHelp::KeywordHelp() : TRichView(nullptr, Sheet())
{
    setObjectName("rvKeywordInfo");
    setFrameShape(QFrame::NoFrame);
    setFocusPolicy(Qt::NoFocus);                        // the user goes on writing
    viewport()->setAutoFillBackground(false);
}

QString KeywordHelp::InputIcon(TermInput input)
{
    switch (input) {
    case TermInput::Text: return "textnormal";
    case TermInput::Mask: return "symbol";
    case TermInput::MultipleValues: return "statuscheck";
    case TermInput::SingleValue: return "choice";
    case TermInput::Number: return "measurement";
    case TermInput::Date: return "calendar";
    case TermInput::None: break;
    }
    return {};
}

QString KeywordHelp::InputHint()
{
    return tr("Use CTRL-SPACE to show input control.");
}

void KeywordHelp::ShowTerm(const TzvTerm &term, bool withType)
{
    Clear();
    Writer().AddText(term.termName, hsBold, 0);
    if (!term.description.isEmpty())
        Writer().AddText(term.description, hsText, 0);
    const QString icon = InputIcon(term.inputType);
    setToolTip(withType && !icon.isEmpty() ? InputHint() : QString());
    if (!withType || icon.isEmpty())
        return;
    Writer().AddPicture(Icon(icon).pixmap(QSize(16, 16), devicePixelRatioF()).toImage(), 1);
    Writer().AddText("  " + InputName(term.inputType), hsText, -1);
}

void KeywordHelp::ShowEditingTips()
{
    Clear();
    setToolTip({});
    for (const auto &[key, rest] : {std::pair(tr("TAB"), tr(" after initial text to turn it into a keyword.")),
                                    {tr("TAB"), tr(" before keyword to control keyword level.")},
                                    {tr("ENTER"), tr(" to end a paragraph.")}, {tr("SHIFT-ENTER"), tr(" to get a new line within the same paragraph.")},
                                    {tr("SHIFT-ENTER OR ENTER"), tr(" after a keyword value.")}, {tr("CTRL-SPACE"), tr(" to show input control.")}}) {
        if (!Document().IsBlank())
            Writer().AddText({}, hsText, 0);
        Writer().AddText(tr("Use "), hsText, 0);
        Writer().AddText(key, hsBold, -1);
        Writer().AddText(rest, hsText, -1);
    }
}

TextFindDialog::TextFindDialog(QWidget *owner, bool replaces)
    : QDialog(owner), edtFind_(new QLineEdit), chkWholeWord_(new QCheckBox(tr("&Whole word"))),
      chkMatchCase_(new QCheckBox(tr("&Match case")))
{
    using namespace ui;
    setWindowTitle(replaces ? tr("Replace") : tr("Find"));
    setAttribute(Qt::WA_DeleteOnClose);
    edtFind_->setObjectName("edtFind");
    chkWholeWord_->setObjectName("chkWholeWord");
    chkMatchCase_->setObjectName("chkMatchCase");
    QPushButton *const next = button("btnFindNext", tr("&Find next")), *const cancel = button("btnCancel", tr("Cancel"));
    next->setDefault(true);
    next->setEnabled(false);
    QList<QPushButton *> needText{next};
    on(next, &QPushButton::clicked, this, [this] { OnFind(edtFind_->text(), Options()); });
    on(cancel, &QPushButton::clicked, this, &QDialog::close);
    if (replaces) {
        auto *const with = new QLineEdit;
        with->setObjectName("edtReplace");
        QPushButton *const one = button("btnReplace", tr("&Replace")), *const all = button("btnReplaceAll", tr("Replace &all"));
        for (QPushButton *const replace : {one, all}) {
            replace->setEnabled(false);
            on(replace, &QPushButton::clicked, this, [=, this] { OnReplace(edtFind_->text(), Options(), with->text(), replace == all); });
        }
        needText << one << all;
        setLayout(column(line(tr("Fi&nd what:"), edtFind_), line(tr("Re&place with:"), with), chkWholeWord_, chkMatchCase_, buttons(next, one, all, cancel)));
    } else {
        auto *const down = new QRadioButton(tr("&Down"));
        rbUp_ = new QRadioButton(tr("&Up"));
        rbUp_->setObjectName("rbUp");
        down->setChecked(true);
        setLayout(column(line(tr("Fi&nd what:"), edtFind_), line(tr("Direction:"), rbUp_, down), chkWholeWord_, chkMatchCase_, buttons(next, cancel)));
    }
    on(edtFind_, &QLineEdit::textChanged, this, [needText](const QString &text) {
        for (QPushButton *const button : needText)
            button->setEnabled(!text.isEmpty());
    });
}

int TextFindDialog::Options() const
{
    return (chkMatchCase_->isChecked() ? TZVRichViewEdit::soMatchCase : 0) | (rbUp_ && rbUp_->isChecked() ? 0 : TZVRichViewEdit::soDown)
        | (chkWholeWord_->isChecked() ? TZVRichViewEdit::soWholeWord : 0);
}

#include "moc_keywordhelp.cpp"
