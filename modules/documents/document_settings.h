#pragma once
#include "frames/inkframe.h"
#include "modules/record/recordsettings.h"

struct TZVDocumentSettings {
    enum ViewMode { byHeadline, byDate, noHeadline };

    int docGroupId = 0;                 // of the template chosen last
    bool editSlide = true, viewSlide = true;            // the slide panels stay open
    bool focusFirstAtta = false;
    QString imageDir, multiFileDir;
    bool inkEnabled = false;
    QColor inkColor = Qt::black, maskColor = Qt::yellow;
    int inkWidth = 1, maskWidth = 10;
    bool newStarts = true;              // with the choice of a template
    int nodesToExp = 0;
    QString resolution = "150";
    bool saveSend = false;
    bool sortOrder = false;             // newest first
    int viewMode = byHeadline;

    TZVInkSettings Ink() const { return {inkEnabled, inkColor, inkWidth, maskColor, maskWidth}; }
    double Resolution() const;          // dots per inch
    void SetResolution(double value) { resolution = QString::number(value); }

    static auto Fields()
    {
        using S = TZVDocumentSettings;
        return std::tuple{
            Field{"DocGroupId", &S::docGroupId}, Field{"EditSlide", &S::editSlide}, Field{"FocusFirstAtta", &S::focusFirstAtta},
            Field{"ImageDir", &S::imageDir}, Field{"InkColor", &S::inkColor}, Field{"InkEnabled", &S::inkEnabled},
            Field{"InkWidth", &S::inkWidth}, Field{"MaskColor", &S::maskColor}, Field{"MaskWidth", &S::maskWidth},
            Field{"MultiFileDir", &S::multiFileDir}, Field{"NewStarts", &S::newStarts}, Field{"NodesToExp", &S::nodesToExp},
            Field{"Resolution", &S::resolution}, Field{"SaveSend", &S::saveSend}, Field{"SortOrder", &S::sortOrder},
            Field{"ViewMode", &S::viewMode}, Field{"ViewSlide", &S::viewSlide}};
    }

    static TZVDocumentSettings Load();
    void Save() const;                  // of what was loaded just before: other frames write here too
};

class TZVDocumentSettingsFrame : public RecordSettings<TZVDocumentSettings> {
    Q_OBJECT

public:
    explicit TZVDocumentSettingsFrame(QWidget *parent);

    QString GetPageCaption(int index) const override;
    void ShowPage(int index) override;
    void LoadSettings() override;
    void SaveSettings() override;

private:
    QStackedWidget *const pages_;
    QComboBox *const inkColor_, *const maskColor_;
};
