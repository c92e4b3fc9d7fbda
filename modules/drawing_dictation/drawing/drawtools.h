#pragma once
#include "framework/customsettings.h"
#include "modules/drawing_dictation/drawing/drawcanvas.h"

// The panel beside the editor's images: the tool, how new objects look, symbols, treatments and needles. What the user changes here
// also changes the selected object.
class DrawToolPanel : public QWidget {
    Q_OBJECT

public:
    DrawToolPanel();
    const std::shared_ptr<TDrawGraphicSettings> settings = std::make_shared<TDrawGraphicSettings>();

    void LoadSettings();                // the user's, and the symbols
    void SaveSettings(const TZVCustomSettings &stored) const;
    void Connect(TFrameDrawImage *canvas);          // once for each
    void SetCanvas(TFrameDrawImage *canvas);        // the one in front; none for the first tab
    void SetTool(int tool);

private:
    QToolButton *ToolButton(const char *name, const QString &caption, const QIcon &icon, int tool);
    void OfferShapes(QToolButton *button, const char *name, int firstTool, const QList<std::pair<QString, const char *>> &shapes);
    QWidget *MakeSymbolPage();
    QWidget *MakeNeedlePage();
    template<class Kind> Kind *Selected() const { return canvas_ ? canvas_->Selected<Kind>() : nullptr; }

    void StyleChanged(DrawStyleFields::Part part);
    void ShowSelected();
    void FillSymbols();
    void ShowSymbol();
    void ShowSymbolColor();             // of one that takes it
    void UpdateSymbol();
    void FillPoints();
    void ShowNeedle(const TDrawNeedle &needle);
    void ShowNeedleGlyph();
    void UpdateNeedleButtons(bool changed);
    void AddNeedle();
    void UpdateNeedle();

    QPointer<TFrameDrawImage> canvas_;
    bool updating_ = false, remember_ = false;      // updating: the fields are being filled, not changed by the user
    QButtonGroup *const tools_ = new QButtonGroup(this);        // by the tool that each chooses
    DrawStyleFields *const style_ = new DrawStyleFields("cxColor", "cxComboPenSize");
    QTabWidget *const cxPageObjects = new QTabWidget;
    QComboBox *cxComboSymbol, *cxComboSymbolRotate, *ComboNeedleArrowDirection, *ComboMeridian, *ComboPoint;
    QToolButton *ImageSymbol, *sbtnNeedle;
    QLabel *cxLabelSymbolSize;
    QCheckBox *cxCheckFreeNeedle, *cxCheckLargeNeedles;
    QPushButton *ButtonAddNeedle, *ButtonUpdateNeedle;
};
