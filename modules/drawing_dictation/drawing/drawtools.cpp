#include "modules/drawing_dictation/drawing/drawtools.h"
#include "controls/imagefile.h"
#include "controls/layout.h"
#include "controls/pane.h"
#include "controls/style.h"

using namespace ui;

namespace {
enum { TabSymbols, TabTreatment, TabAcupuncture };
constexpr QSize symbolBox(48, 48);

QIcon IconOf(const QImage &picture)
{
    return QPixmap::fromImage(picture);
}

QComboBox *NarrowCombo(const char *name, const DrawNames &names = {})
{
    QComboBox *const box = NamesCombo(name, names);
    box->setMinimumWidth(int(Wide::Date));
    box->setSizeAdjustPolicy(QComboBox::AdjustToMinimumContentsLengthWithIcon);
    return box;
}
}

DrawToolPanel::DrawToolPanel()
{
    QToolButton *const pen = ToolButton("ButtonToolPen", tr("Pen"), Icon("penfree"), dtFreePen),
        *const area = ToolButton("ButtonToolArea", tr("Area"), Icon("areafree"), dtFreeArea);
    OfferShapes(pen, "PopupPen", dtFreePen, {{tr("Free"), "penfree"}, {tr("Rectangle"), "penrectangle"}, {tr("Ellipse"), "penellipse"},
                                             {tr("Line"), "penline"}, {tr("Arrow"), "penarrow"}});
    OfferShapes(area, "PopupArea", dtFreeArea, {{tr("Free"), "areafree"}, {tr("Rectangle"), "arearectangle"}, {tr("Ellipse"), "areaellipse"}});
    QToolButton *const ultra = ToolButton("sbtnUltra", tr("Ultrasound"), IconOf(KeyedBitmap(ResourceBitmap("DRAWULTRA"))), dtUltra);
    QToolButton *const tens = ToolButton("sbtnTens", tr("TENS"), IconOf(KeyedBitmap(ResourceBitmap("DRAWTENS"))), dtTens);
    for (QToolButton *const treatment : {ultra, tens})
        treatment->setToolButtonStyle(Qt::ToolButtonTextBesideIcon);
    cxPageObjects->setObjectName("cxPageObjects");
    cxPageObjects->addTab(MakeSymbolPage(), tr("Symbols"));
    cxPageObjects->addTab(pane(column(row(ultra, tens, stretch()), stretch()), 8), tr("Treatments"));
    cxPageObjects->addTab(MakeNeedlePage(), tr("Acupuncture"));
    cxPageObjects->setUsesScrollButtons(false);
    setLayout(column(group(tr("Graphic tools"), row(pen, area, ToolButton("ButtonToolText", tr("Text"), Icon("drawtext"), dtText),
                                                    ToolButton("ButtonToolSelect", tr("Select"), Icon("pointer"), dtSelect), stretch())),
                     group(tr("Graphic settings"), column(style_)), cxPageObjects, stretch()));
    layout()->setContentsMargins(0, 0, 0, 0);
    on(tools_, &QButtonGroup::idClicked, this, &DrawToolPanel::SetTool);
    on(style_, &DrawStyleFields::Changed, this, &DrawToolPanel::StyleChanged);
}

QToolButton *DrawToolPanel::ToolButton(const char *name, const QString &caption, const QIcon &icon, int tool)
{
    auto *const button = new QToolButton;
    button->setObjectName(name);
    button->setText(caption);
    button->setToolTip(caption);
    button->setIcon(icon);
    button->setIconSize({24, 24});
    button->setCheckable(true);
    tools_->addButton(button, tool);
    return button;
}

// The button goes on with the shape that was chosen last.
void DrawToolPanel::OfferShapes(QToolButton *button, const char *name, int firstTool, const QList<std::pair<QString, const char *>> &shapes)
{
    auto *const menu = new QMenu(button);
    menu->setObjectName(name);
    for (int tool = firstTool; const auto &[caption, icon] : shapes) {
        QAction *const action = menu->addAction(Icon(icon), caption);
        action->setObjectName(icon);
        on(action, &QAction::triggered, this, [=, this] {
            button->setIcon(action->icon());
            tools_->setId(button, tool);
            SetTool(tool);
        });
        ++tool;
    }
    button->setMenu(menu);
    button->setPopupMode(QToolButton::MenuButtonPopup);
}

QWidget *DrawToolPanel::MakeSymbolPage()
{
    cxComboSymbol = NarrowCombo("cxComboSymbol");
    cxComboSymbolRotate = NarrowCombo("cxComboSymbolRotate", DrawTypes::Rotations());
    ImageSymbol = ToolButton("ImageSymbol", tr("Click image to add symbol."), {}, dtSymbol);
    ImageSymbol->setIconSize(symbolBox);
    cxLabelSymbolSize = MakeField<QLabel>("cxLabelSymbolSize");
    QPushButton *const update = button("ButtonUpdateSymbol", tr("Update"));
    for (QComboBox *const box : {cxComboSymbol, cxComboSymbolRotate})
        on(box, &QComboBox::currentIndexChanged, this, [this] {
            if (updating_)
                return;
            settings->symbolID = cxComboSymbol->currentData().toInt();
            settings->symbolRotate = cxComboSymbolRotate->currentData().toInt();
            ShowSymbol();
        });
    on(update, &QPushButton::clicked, this, &DrawToolPanel::UpdateSymbol);
    return pane(column(line(tr("Select symbol"), cxComboSymbol), line(tr("Rotate"), cxComboSymbolRotate),
                       row(ImageSymbol, cxLabelSymbolSize), buttons(update), stretch()), 8);
}

QWidget *DrawToolPanel::MakeNeedlePage()
{
    sbtnNeedle = ToolButton("sbtnNeedle", tr("Needle"), {}, dtNeedle);
    sbtnNeedle->setIconSize({36, 36});
    cxCheckFreeNeedle = MakeField<QCheckBox>("cxCheckFreeNeedle", tr("Free needle"));
    cxCheckLargeNeedles = MakeField<QCheckBox>("cxCheckLargeNeedles", tr("Large needles"));
    ComboNeedleArrowDirection = NarrowCombo("ComboNeedleArrowDirection", DrawTypes::Directions());
    ComboMeridian = NarrowCombo("ComboMeridian");
    ComboPoint = NarrowCombo("ComboPoint");
    ButtonAddNeedle = button("ButtonAddNeedle", tr("Add"));
    ButtonUpdateNeedle = button("ButtonUpdateNeedle", tr("Update"));

    on(ComboMeridian, &QComboBox::currentIndexChanged, this, &DrawToolPanel::FillPoints);
    on(ComboPoint, &QComboBox::currentIndexChanged, this, [this] { UpdateNeedleButtons(!updating_); });
    on(ComboNeedleArrowDirection, &QComboBox::currentIndexChanged, this, [this] {
        if (updating_)
            return;
        settings->needleArrowDirection = ComboNeedleArrowDirection->currentData().toInt();
        ShowNeedleGlyph();
        UpdateNeedleButtons(true);
    });
    on(cxCheckFreeNeedle, &QCheckBox::toggled, this, [this](bool free) {
        ComboMeridian->setEnabled(!free);
        ComboPoint->setEnabled(!free);
        if (updating_)
            return;
        settings->freeNeedle = free;
        if (auto *const needle = Selected<TDrawNeedle>()) {
            needle->SetArrowDirection(settings->needleArrowDirection);
            needle->SetFree(free);
            ShowNeedle(*needle);
            canvas_->CurrentChanged();
        }
        ShowNeedleGlyph();
        UpdateNeedleButtons(false);
    });
    on(cxCheckLargeNeedles, &QCheckBox::toggled, this, [this](bool large) { settings->largeNeedles = large; });
    on(ButtonAddNeedle, &QPushButton::clicked, this, &DrawToolPanel::AddNeedle);
    on(ButtonUpdateNeedle, &QPushButton::clicked, this, &DrawToolPanel::UpdateNeedle);
    return pane(column(row(sbtnNeedle, pane(column(cxCheckFreeNeedle, cxCheckLargeNeedles), 0), stretch()),
                       line(tr("Arrow direction"), ComboNeedleArrowDirection),
                       line(tr("Meridian"), ComboMeridian), line(tr("Point"), ComboPoint), buttons(ButtonAddNeedle, ButtonUpdateNeedle)), 8);
}

void DrawToolPanel::LoadSettings()
{
    const auto usual = TZVDrawSettings::Load();
    const QScopedValueRollback updating(updating_, true);
    remember_ = usual.rememberSettings;
    style_->Show(usual);
    static_cast<DrawStyle &>(*settings) = style_->Read();
    SelectValue(cxComboSymbolRotate, usual.symbolRotate);
    SelectValue(ComboNeedleArrowDirection, usual.acuArrowDirection);
    settings->symbolRotate = cxComboSymbolRotate->currentData().toInt();
    settings->needleArrowDirection = ComboNeedleArrowDirection->currentData().toInt();
    cxCheckLargeNeedles->setChecked(usual.useLargeNeedles);
    settings->symbolID = usual.symbolID;
    FillSymbols();
    if (cxComboSymbol->currentIndex() < 0)          // no longer offered
        cxComboSymbol->setCurrentIndex(0);
    settings->symbolID = cxComboSymbol->currentData().toInt();
    if (cxComboSymbol->count())
        ShowSymbol();
    ShowNeedleGlyph();
    SetTool(dtSelect);
}

void DrawToolPanel::SaveSettings(const TZVCustomSettings &stored) const
{
    auto usual = stored.Read<TZVDrawSettings>();
    usual.symbolID = settings->symbolID;
    usual.symbolRotate = settings->symbolRotate;
    usual.acuArrowDirection = settings->needleArrowDirection;
    if (remember_ && usual.rememberSettings)
        static_cast<DrawStyle &>(usual) = *settings;
    stored.Write(usual);
}

void DrawToolPanel::Connect(TFrameDrawImage *canvas)
{
    on(canvas, &TFrameDrawImage::SelectToolWanted, this, [this] { SetTool(dtSelect); });
    on(canvas, &TFrameDrawImage::Select, this, &DrawToolPanel::ShowSelected);
    on(canvas, &TFrameDrawImage::NeedleAt, this, &DrawToolPanel::ShowNeedle);
    on(canvas, &TFrameDrawImage::SelectionState, this, [this] { UpdateNeedleButtons(false); });
    on(canvas, &TFrameDrawImage::Change, this, [this] { UpdateNeedleButtons(false); });
    on(cxCheckLargeNeedles, &QCheckBox::toggled, canvas, &TFrameDrawImage::ResizeNeedles);
}

void DrawToolPanel::SetCanvas(TFrameDrawImage *canvas)
{
    if (canvas_)
        canvas_->DeselectAll();
    canvas_ = canvas;
    const QScopedValueRollback updating(updating_, true);
    const bool hasNeedles = canvas && canvas->imageType == acupunctureImage;
    setEnabled(canvas);
    FillSymbols();                      // opening an image may have brought further ones
    if (!hasNeedles)
        cxPageObjects->setCurrentIndex(cxComboSymbol->count() ? TabSymbols : TabTreatment);
    cxPageObjects->setTabEnabled(TabAcupuncture, hasNeedles);
    cxPageObjects->setTabEnabled(TabSymbols, cxComboSymbol->count());
    ComboMeridian->clear();
    if (!canvas)
        return;
    for (const AcupuncturePoint &point : canvas->Points())
        if (ComboMeridian->findText(point.meridian) < 0)
            ComboMeridian->addItem(point.meridian);
    if (settings->tool == dtNeedle && !hasNeedles)
        SetTool(dtSelect);
    canvas->ToolChanged();
}

void DrawToolPanel::SetTool(int tool)
{
    settings->tool = tool;
    tools_->button(tool)->setChecked(true);
    if (!canvas_)
        return;
    canvas_->CloseMagnifier();
    canvas_->DeselectAll();
    canvas_->ToolChanged();
}

// Only what was changed: the lists cannot show every value that an object may have.
void DrawToolPanel::StyleChanged(DrawStyleFields::Part part)
{
    const DrawStyle style = style_->Read();
    auto *const graphic = Selected<TDrawGraphic>();
    auto *const pen = Selected<TDrawPen>();
    auto *const text = Selected<TDrawText>();
    bool applied = false;
    const auto take = [&]<class Kind, class Value, class Own>(Value DrawStyle::*setting, Kind *to, Own member) {
        (*settings).*setting = style.*setting;
        if ((applied = to))
            to->*member = style.*setting;
    };
    switch (part) {
    case DrawStyleFields::Color:
        settings->color = style.color;
        settings->alpha = style.alpha;
        if ((applied = graphic))
            graphic->color = style.Argb();
        ShowSymbolColor();
        break;
    case DrawStyleFields::PenWidth: take(&DrawStyle::penWidth, pen, &TDrawPen::penWidth); break;
    case DrawStyleFields::PenStyle: take(&DrawStyle::penStyle, pen, &TDrawPen::penStyle); break;
    case DrawStyleFields::Pattern: take(&DrawStyle::areaPattern, Selected<TDrawArea>(), &TDrawArea::pattern); break;
    case DrawStyleFields::FontName: take(&DrawStyle::fontName, text, &TDrawText::fontName); break;
    case DrawStyleFields::FontSize: take(&DrawStyle::fontSize, text, &TDrawText::fontSize); break;
    case DrawStyleFields::FontStyle: take(&DrawStyle::fontStyle, text, &TDrawText::fontStyle); break;
    }
    if (text)
        text->Measure();
    if (applied)
        canvas_->CurrentChanged();
}

void DrawToolPanel::ShowSelected()
{
    const QScopedValueRollback updating(updating_, true);
    style_->Show(*settings);
    ShowSymbolColor();
    if (Selected<TDrawSymbol>()) {
        FillSymbols();
        SelectValue(cxComboSymbolRotate, settings->symbolRotate);
        ShowSymbol();
    } else if (const auto *const needle = Selected<TDrawNeedle>()) {
        ShowNeedle(*needle);
        ShowNeedleGlyph();
    }
}

// Symbols

void DrawToolPanel::FillSymbols()
{
    cxComboSymbol->clear();
    for (const DrawSymbolRow &symbol : SymbolDataSet())
        if (symbol.active)
            cxComboSymbol->addItem(symbol.name, symbol.id);
    cxComboSymbol->setCurrentIndex(cxComboSymbol->findData(settings->symbolID));
}

void DrawToolPanel::ShowSymbol()
{
    if (SymbolDataSet().empty()) {
        MessageDlgDefault(tr("No symbols loaded"), mtInformation, mbOK);
        return;
    }
    const DrawSymbolRow symbol = FindDrawSymbol(settings->symbolID).value_or(SymbolDataSet().front());
    settings->symbolID = symbol.id;
    cxComboSymbol->setToolTip(symbol.description.isEmpty() ? QString() : tr("Comment:") + "\r\n" + symbol.description);
    try {
        QImage picture = Turned(ReadImageFile(symbol.picture).image, settings->symbolRotate);
        if (symbol.IsTransparent())
            picture = symbol.IsBW() ? KeyedBitmap(picture, settings->Argb()) : KeyedBitmap(picture);
        const bool isScaled = picture.size().boundedTo(symbolBox) != picture.size();
        ImageSymbol->setIcon(IconOf(picture));
        cxLabelSymbolSize->setText(tr("%1x%2 pixels").arg(picture.width()).arg(picture.height()) + (isScaled ? ' ' + tr("(Scaled)") : QString()));
        settings->symbolCursor = QCursor(QPixmap::fromImage(picture), 0, 0);
    } catch (const Error &error) {
        ImageSymbol->setIcon({});
        MessageDlgDefault("LoadSymbolGlyphByID\r\n" + error.Text(), mtError, mbOK);
    }
    if (canvas_)
        canvas_->ToolChanged();
}

void DrawToolPanel::ShowSymbolColor()
{
    if (const auto symbol = FindDrawSymbol(settings->symbolID); symbol && symbol->IsBW() && !ImageSymbol->icon().isNull())
        ShowSymbol();
}

void DrawToolPanel::UpdateSymbol()
{
    if (auto *const symbol = Selected<TDrawSymbol>()) {
        symbol->symbolID = settings->symbolID;
        symbol->rotate = settings->symbolRotate;
        symbol->LoadPicture();
        canvas_->CurrentChanged();
    }
}

// Needles

void DrawToolPanel::FillPoints()
{
    const QSignalBlocker quiet(ComboPoint);
    ComboPoint->clear();
    for (const AcupuncturePoint &point : canvas_ ? canvas_->Points() : AcupuncturePoints())
        if (ComboMeridian->currentIndex() >= 0 && point.meridian == ComboMeridian->currentText() && ComboPoint->findData(point.point) < 0)
            ComboPoint->addItem(QString::number(point.point), point.point);
    ComboPoint->setCurrentIndex(-1);
    UpdateNeedleButtons(!updating_);
}

void DrawToolPanel::ShowNeedle(const TDrawNeedle &needle)
{
    const QScopedValueRollback updating(updating_, true);
    ComboMeridian->setCurrentIndex(ComboMeridian->findText(needle.meridian));
    ComboPoint->setCurrentIndex(ComboPoint->findData(needle.point));
    SelectValue(ComboNeedleArrowDirection, settings->needleArrowDirection = needle.ArrowDirection());
    cxCheckFreeNeedle->setChecked(settings->freeNeedle = needle.IsFree());
}

void DrawToolPanel::ShowNeedleGlyph()
{
    sbtnNeedle->setIcon(IconOf(TDrawNeedle::Glyph(settings->needleArrowDirection)));
    if (canvas_)
        canvas_->ToolChanged();
}

void DrawToolPanel::UpdateNeedleButtons(bool changed)
{
    const bool hasPoint = canvas_ && ComboPoint->currentIndex() >= 0 && !cxCheckFreeNeedle->isChecked();
    const auto sitsThere = [this](const std::unique_ptr<TDrawGraphic> &graphic) {
        const auto *const needle = dynamic_cast<TDrawNeedle *>(graphic.get());
        return needle && needle->meridian == ComboMeridian->currentText() && needle->point == ComboPoint->currentData().toInt();
    };
    ButtonAddNeedle->setEnabled(hasPoint && std::ranges::none_of(canvas_->Items(), sitsThere));
    ButtonUpdateNeedle->setEnabled(changed && Selected<TDrawNeedle>() && (hasPoint || cxCheckFreeNeedle->isChecked()));
}

void DrawToolPanel::AddNeedle()
{
    auto needle = std::make_unique<TDrawNeedle>(QPointF(10, 10), *settings, canvas_->Points());
    needle->TieTo(ComboMeridian->currentText(), ComboPoint->currentData().toInt());
    canvas_->AddGraphic(std::move(needle));
    canvas_->CurrentChanged();
}

void DrawToolPanel::UpdateNeedle()
{
    auto *const needle = Selected<TDrawNeedle>();
    if (!needle)
        return;
    needle->SetArrowDirection(settings->needleArrowDirection);
    if (!needle->IsFree())
        needle->TieTo(ComboMeridian->currentText(), ComboPoint->currentData().toInt());
    canvas_->CurrentChanged();
}

#include "moc_drawtools.cpp"
