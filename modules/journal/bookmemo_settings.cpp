#include "modules/journal/bookmemo_settings.h"
#include "controls/fields/choicebox.h"
#include "controls/fields/numberfield.h"
#include "controls/richtext/richview.h"
#include "controls/style.h"
#include "core/session/framedata.h"
#include "framework/modulesettings.h"
#include "modules/journal/bookmemo_data.h"

namespace {
constexpr int parts = rtStrikeOut + 1;                  // text styles that a note uses, from the first

// As the program has them, before a user has changed any.
const QList<RichTextStyle> &UsualStyles()
{
    static const QList<RichTextStyle> usual = TdmRichViewStyle::RVStyle().text.first(parts);
    return usual;
}

QString PathOf(const RichTextStyle &style) { return "CBMfontStyles\\Style_" + style.name + '\\'; }

QString AttributesOf(const RichTextStyle &style)
{
    QString text = "Styles : ";
    for (const auto &[on, name] : {std::pair(style.bold, "Bold "), {style.italic, "Italic "}, {style.underline, "Underline "}, {style.strikeOut, "StrikeOut "}})
        text += on ? name : "";
    return text;
}

QColor &ShownColor(RichTextStyle &style) { return style.name == "KeyWord_EmhasizedText" ? style.background : style.color; }

QString FontOf(const RichTextStyle &style) { return style.font.isEmpty() ? QApplication::font().family() : style.font; }
}

TZVCustomSettings TZVBookMemoSettings::Node()
{
    return ModuleSettings(miBookMemo);
}

QString TZVBookMemoSettings::GetTemplateDialogDefault(CaseBookID caseBook)
{
    return Node().ReadString("TemplateDialogDefault_" + QString::number(caseBook.value), {});
}

void TZVBookMemoSettings::SetTemplateDialogDefault(CaseBookID caseBook, const QString &name)
{
    Node().WriteString("TemplateDialogDefault_" + QString::number(caseBook.value), name);
}

void TZVBookMemoSettings::LoadStyles()
{
    const TZVCustomSettings node = Node();
    QList<RichTextStyle> &styles = TdmRichViewStyle::RVStyle().text;
    std::ranges::copy(UsualStyles(), styles.begin());   // those of the user before are gone
    TdmRichViewStyle::ApplyFramesetColors(Look());
    for (int i = 0; i < parts; ++i) {
        RichTextStyle &style = styles[i];
        const QString path = PathOf(style);
        style.size = node.ReadInteger(path + "Size", int(style.size));
        style.font = node.ReadString(path + "FontName", style.font);
        // -1: that of all texts, also where the program has another
        style.color = node.ReadInteger(path + "Color", 0) == -1 ? QColor() : node.ReadColor(path + "Color", style.color);
        style.background = node.ReadColor(path + "BackColor", style.background);
        const QString attributes = node.ReadString(path + "Style", AttributesOf(style));
        style.bold = attributes.contains("Bold");
        style.italic = attributes.contains("Italic");
        style.underline = attributes.contains("Underline");
        style.strikeOut = attributes.contains("StrikeOut");
    }
}

// Only what somebody has chosen: the rest follows the look of the program.
void TZVBookMemoSettings::SaveStyles()
{
    const TZVCustomSettings node = Node();
    auto write = [&](const QString &path, const auto &value, const auto &usual, const QVariant &stored) {
        if (value != usual || node.ReadValue(path, {}).isValid())
            node.WriteValue(path, stored);
    };
    auto number = [](const QColor &color) { return color.isValid() ? color.red() | color.green() << 8 | color.blue() << 16 : -1; };
    for (int i = 0; i < parts; ++i) {
        const RichTextStyle &style = TdmRichViewStyle::RVStyle().text[i];
        RichTextStyle usual = UsualStyles()[i];
        if (style.jump)
            usual.color = Look().accent;
        const QString path = PathOf(style);
        write(path + "Size", style.size, usual.size, int(style.size));
        write(path + "FontName", style.font, usual.font, style.font);
        write(path + "Color", style.color, usual.color, number(style.color));
        write(path + "BackColor", style.background, usual.background, number(style.background));
        write(path + "Style", AttributesOf(style), AttributesOf(usual), AttributesOf(style));
    }
}

// The page

TZVBookMemoSettingsFrame::TZVBookMemoSettingsFrame(QWidget *parent) : TZVSettingsFrame(parent)
{
    setWindowTitle(tr("Casebook note"));
    subPages = 2;
    TabSheet2 = MakeFontPage();
    TabSheet4 = MakeTitlePage();
    auto *const box = new QVBoxLayout(this);
    box->addWidget(TabSheet2);
    box->addWidget(TabSheet4);
    ShowPage(0);
}

void TZVBookMemoSettingsFrame::ShowPage(int index)
{
    TabSheet2->setVisible(index == 0);
    TabSheet4->setVisible(index == 1);
    helpContext = index == 1 ? 5007 : 5006;
}

QWidget *TZVBookMemoSettingsFrame::MakeFontPage()
{
    using namespace ui;
    auto make = [](auto *field, const char *name) {
        field->setObjectName(name);
        return field;
    };
    ZVComboBox1 = make(new ChoiceBox, "ZVComboBox1");
    ZVComboBox1->addItems({tr("Title"), tr("Keyword first level"), tr("Keyword second level"), tr("Keyword third level"),
                           tr("Keyword fourth level and up"), tr("Values"),
                           tr("Normal text"), tr("Selected text"), tr("Hyperlinks"), tr("Lowered text"), tr("Raised text"), tr("Crossed over")});
    ZVComboBox1->setCurrentIndex(-1);
    ZVComboBox2 = make(new ChoiceBox, "ZVComboBox2");
    ZVComboBox2->addItems(QFontDatabase::families());
    ZVComboBox2->setCurrentIndex(-1);
    cxSpinEdit1 = ui::MakeField<QSpinBox>("cxSpinEdit1");
    cxSpinEdit1->setRange(1, 99);                       // what is typed counts when it is complete
    cxSpinEdit1->setValue(10);
    cxSpinEdit1->setKeyboardTracking(false);
    cxColorComboBox1 = make(new ChoiceBox, "cxColorComboBox1");
    cxColorComboBox1->setIconSize({60, 14});
    for (const char *color : {"", "#000000", "#808080", "#C0C0C0", "#FFFFFF", "#800000", "#FF0000", "#808000", "#FFFF00", "#008000",
                              "#00FF00", "#008080", "#00FFFF",
                              "#000080", "#0000FF", "#800080", "#FF00FF"})
        ShowColor(QColor(color));
    cxColorComboBox1->setCurrentIndex(-1);
    for (const auto &[button, name, icon, hint] : {std::tuple(&sbBold, "sbBold", "bold", tr("Bold")), {&sbItalic, "sbItalic", "italic", tr("Italic")}}) {
        *button = make(new QToolButton, name);
        (*button)->setCheckable(true);
        (*button)->setIcon(Icon(icon));
        (*button)->setToolTip(hint);
        (*button)->setFocusPolicy(Qt::StrongFocus);
        on(*button, &QToolButton::clicked, this, &TZVBookMemoSettingsFrame::CurrentStyleChanged);
    }
    for (QWidget *const field : std::initializer_list<QWidget *>{ZVComboBox2, cxSpinEdit1, cxColorComboBox1, sbBold, sbItalic})
        field->setEnabled(false);
    RichView1 = make(new TRichView, "RichView1");
    RichView1->viewport()->installEventFilter(this);

    auto *const page = new QWidget;
    const Item color = line(tr("Color:  "), cxColorComboBox1);
    page->setLayout(column(line(tr("Part of text:"), ZVComboBox1), line(tr("Font:"), ZVComboBox2, cxSpinEdit1, sbBold, sbItalic), color, RichView1));
    page->layout()->setContentsMargins(0, 0, 0, 0);
    Label1 = CaptionOf(cxColorComboBox1);
    on(ZVComboBox1, &QComboBox::currentIndexChanged, this, &TZVBookMemoSettingsFrame::ZVComboBox1Change);
    on(ZVComboBox2, &QComboBox::currentIndexChanged, this, &TZVBookMemoSettingsFrame::CurrentStyleChanged);
    on(cxColorComboBox1, &QComboBox::currentIndexChanged, this, &TZVBookMemoSettingsFrame::CurrentStyleChanged);
    on(cxSpinEdit1, &QSpinBox::valueChanged, this, &TZVBookMemoSettingsFrame::CurrentStyleChanged);
    return page;
}

QWidget *TZVBookMemoSettingsFrame::MakeTitlePage()
{
    using namespace ui;
    using S = TZVBookMemoSettings;
    auto *const page = new QWidget;
    const Item usual = bind_("RadioButton2", tr("Default"), &S::defaultTitleType, S::ttDefault), caption = bind_("DefaultCaption", {}, &S::defaultCaption);
    page->setLayout(column(
        group(tr("Title"),
              bind_("RadioButton1", tr("Use the template-name"), &S::defaultTitleType, S::ttTemplate),
              row(usual, caption),
              bind_("RadioButton3", tr("None"), &S::defaultTitleType, S::ttNone)),
        group(tr("Template dialogue"),
              bind_("rbtnRememberLastTemplate", tr("Show template dialogue"), &S::templateDialogBehaviour, S::tmAsk),
              bind_("rbtnImidiateTemplateGrab", tr("Use last template directly without dialogue"), &S::templateDialogBehaviour, S::tmUseLast),
              bind_("RadioButton6", tr("No template"), &S::templateDialogBehaviour, S::tmNone)),
        group(tr("Keyword"),
              bind_("edtKeyWordIndent", tr("Indenting subkeywords:"), &S::keyWordIndent),
              bind_("edtKeyWordValueIndent", tr("Keyword column-width:"), &S::keyWordValueIndent),
              bind_("cbAutoCorr", tr("&Autocorrection"), &S::doAutoCorr)),
        group(tr("Show input control button for"),
              bind_("cbInputControlButtonKeywords", tr("Keywords"), &S::showInputControlButtonKeywords),
              bind_("cbInputControlButtonValues", tr("Values"), &S::showInputControlButtonValues)),
        stretch()));
    page->layout()->setContentsMargins(0, 0, 0, 0);
    for (const auto &[member, digits] : {std::pair(&S::keyWordIndent, 2), {&S::keyWordValueIndent, 3}})
        SetMask(bind_.FieldOf<QLineEdit>(member), QString("\\d{0,%1}").arg(digits));
    bind_.OnChanged(this, [this] {
        SetModified();
        UpdateCaption();
    });
    on(static_cast<QRadioButton *>(usual.widget), &QRadioButton::clicked, caption.widget, [field = caption.widget] { field->setFocus(); });
    return page;
}

void TZVBookMemoSettingsFrame::UpdateCaption()
{
    TZVBookMemoSettings shown = TZVBookMemoSettings::Load();
    bind_.Read(shown);
    bind_.FieldOf(&TZVBookMemoSettings::defaultCaption)->setEnabled(shown.defaultTitleType == shown.ttDefault);
}

void TZVBookMemoSettingsFrame::LoadSettings()
{
    if (!IsLoaded()) {
        auto settings = TZVBookMemoSettings::Load();
        int &templates = settings.templateDialogBehaviour;
        templates = templates > 9 ? settings.tmUseLast : templates > 0 && templates % 2 ? settings.tmAsk : settings.tmNone;
        bind_.Show(settings);
        UpdateCaption();
        DrawSample();
    }
    TZVSettingsFrame::LoadSettings();
}

void TZVBookMemoSettingsFrame::SaveSettings()
{
    cxSpinEdit1->interpretText();
    if (!IsModified())
        return;
    const auto stored = TZVBookMemoSettings::Load();
    auto settings = stored;
    bind_.Read(settings);
    if (bind_.FieldOf<QLineEdit>(&TZVBookMemoSettings::keyWordIndent)->text().isEmpty())
        settings.keyWordIndent = stored.keyWordIndent;
    if (bind_.FieldOf<QLineEdit>(&TZVBookMemoSettings::keyWordValueIndent)->text().isEmpty())
        settings.keyWordValueIndent = stored.keyWordValueIndent;
    TZVBookMemoSettings::Node().Write(settings);
    TZVBookMemoSettings::SaveStyles();
    SetModified(false);
    PostPrivateUpdate(TZVBookMemoSettings::saved);
    PostUpdateRichView();
}

void TZVBookMemoSettingsFrame::CancelSettings()
{
    if (!IsModified())
        return;
    TZVBookMemoSettings::LoadStyles();
    PostUpdateRichView();
}

// A note with all parts that can be chosen but those that are rare.
void TZVBookMemoSettingsFrame::DrawSample()
{
    CaseBookMemo note;
    note.title = tr("Visit");
    note.keywords = {{.key = 1, .termName = tr("History"), .termValue = tr("Known")},
                     {.key = 2, .termName = tr("Knee"), .termValue = tr("Left"), .text = tr("Pain since a fall three weeks ago.\nBetter after a walk."), .level = 1},
                     {.key = 3, .termName = tr("Pain"), .text = tr("<em>Worse at night</em>, <strike>none at rest</strike>"), .level = 2},
                     {.key = 4, .termName = tr("Swelling"), .text = tr("None"), .level = 2},
                     {.key = 5, .termName = tr("Tests"), .text = tr("pCO<sub>2</sub> 5.2 kPa, leukocytes 9 x 10<sup>9</sup>/l"), .level = 2}};
    RichView1->Clear();
    WriteNote(*RichView1, note);
    RichView1->moveCursor(QTextCursor::Start);
}

bool TZVBookMemoSettingsFrame::eventFilter(QObject *object, QEvent *event)
{
    if (event->type() == QEvent::MouseButtonPress) {
        QTextCursor at = RichView1->cursorForPosition(static_cast<QMouseEvent *>(event)->pos());
        if (at.atBlockStart())
            at.movePosition(QTextCursor::NextCharacter);
        if (const int style = at.charFormat().intProperty(RichDocument::StyleNumber); style < ZVComboBox1->count())
            ZVComboBox1->setCurrentIndex(style);
    }
    return TZVSettingsFrame::eventFilter(object, event);
}

void TZVBookMemoSettingsFrame::ShowColor(const QColor &color)
{
    int index = 0;
    while (index < cxColorComboBox1->count() && cxColorComboBox1->itemData(index).value<QColor>() != color)
        ++index;
    if (index == cxColorComboBox1->count()) {
        QPixmap picture(cxColorComboBox1->iconSize());
        picture.fill(color.isValid() ? color : Look().text);
        cxColorComboBox1->addItem(picture, {}, color);
    }
    cxColorComboBox1->setCurrentIndex(index);
}

void TZVBookMemoSettingsFrame::ZVComboBox1Change()
{
    const int part = ZVComboBox1->currentIndex();
    if (part < 0)
        return;
    const QScopedValueRollback showing(showing_, true);
    RichTextStyle &style = TdmRichViewStyle::RVStyle().text[part];
    ZVComboBox2->setEnabled(part <= rtText);
    cxSpinEdit1->setEnabled(part <= rtText);
    cxColorComboBox1->setEnabled(part != rtSubscript && part != rtSuperscript);
    sbBold->setEnabled(true);
    sbItalic->setEnabled(true);
    const int font = ZVComboBox2->findText(FontOf(style));
    ZVComboBox2->setCurrentIndex(font >= 0 ? font : ZVComboBox2->findText(QApplication::font().family()));
    cxSpinEdit1->setValue(int(style.size));
    Label1->setText(part == rtEmphasized ? tr("Backcolor:  ") : tr("Color:  "));
    ShowColor(ShownColor(style));
    sbBold->setChecked(style.bold);
    sbItalic->setChecked(style.italic);
}

// Straight into the sheet: every open note shows it at once.
void TZVBookMemoSettingsFrame::CurrentStyleChanged()
{
    const int part = ZVComboBox1->currentIndex();
    if (showing_ || part < 0)
        return;
    const QScopedValueRollback showing(showing_, true);
    const auto [least, most] = part == rtTitle ? std::pair(8, 16) : part <= rtValue ? std::pair(8, 14) : std::pair(7, 13);
    cxSpinEdit1->setValue(std::clamp(cxSpinEdit1->value(), least, most));
    QList<RichTextStyle> &styles = TdmRichViewStyle::RVStyle().text;
    RichTextStyle &style = styles[part];
    if (ZVComboBox2->currentText() != FontOf(style))
        style.font = ZVComboBox2->currentText();
    style.size = cxSpinEdit1->value();
    ShownColor(style) = cxColorComboBox1->currentData().value<QColor>();
    style.bold = sbBold->isChecked();
    style.italic = sbItalic->isChecked();
    if (part == rtText) {
        for (const int same : {rtEmphasized, rtSubscript, rtSuperscript})
            styles[same].color = style.color;
        for (const int same : {rtEmphasized, rtLink, rtSubscript, rtSuperscript, rtStrikeOut})
            styles[same].size = style.size;
    }
    DrawSample();
    SetModified();
    PostUpdateRichView();
}

#include "moc_bookmemo_settings.cpp"
