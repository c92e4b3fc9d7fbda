#pragma once
#include "controls/layout.h"
#include "framework/customsettings.h"
#include "framework/settingsframe.h"

class TRichView;

// How a user writes and reads case-book notes.
struct TZVBookMemoSettings {
    enum { saved = -7 };                // what frames and modules hear when the settings were changed
    enum TitleType { ttNone, ttTemplate, ttDefault };
    enum Templates { tmNone = 0, tmAsk = 1, tmUseLast = 10 };

    int templateDialogBehaviour = -1;
    int defaultTitleType = ttDefault;
    QString defaultCaption = QCoreApplication::translate("TZVBookMemoSettings", "CaseBook Note");
    bool doAutoCorr = false;
    int keyWordIndent = 10, keyWordValueIndent = 260;           // in pixels: of each level, and of the column of the values
    bool showInputControlButtonKeywords = true, showInputControlButtonValues = true;

    static auto Fields()
    {
        using S = TZVBookMemoSettings;
        return std::tuple{
            Field{"TemplateDialogBehaviour", &S::templateDialogBehaviour}, Field{"DefaultTitle\\Type", &S::defaultTitleType},
            Field{"DefaultTitle\\DefaultCaption", &S::defaultCaption}, Field{"CBM_Binary_DoAutoCorr", &S::doAutoCorr},
            Field{"CBM_Integer_KeyWordIndent", &S::keyWordIndent}, Field{"CBM_Integer_KeyWordValueIndent", &S::keyWordValueIndent},
            Field{"ShowInputControlButtonKeywords", &S::showInputControlButtonKeywords},
            Field{"ShowInputControlButtonValues", &S::showInputControlButtonValues}};
    }

    static TZVCustomSettings Node();
    static TZVBookMemoSettings Load() { return Node().Read<TZVBookMemoSettings>(); }
    static QString GetTemplateDialogDefault(CaseBookID caseBook);       // the template that was chosen last
    static void SetTemplateDialogDefault(CaseBookID caseBook, const QString &name);

    // How the parts of a note look, in the sheet that all texts share.
    static void LoadStyles();
    static void SaveStyles();
};

class TZVBookMemoSettingsFrame : public TZVSettingsFrame {
    Q_OBJECT

public:
    explicit TZVBookMemoSettingsFrame(QWidget *parent);

    QString GetPageCaption(int index) const override { return index == 0 ? tr("Font") : index == 1 ? tr("Title etc.") : QString(); }
    void ShowPage(int index) override;
    void LoadSettings() override;
    void SaveSettings() override;
    void CancelSettings() override;

protected:
    bool eventFilter(QObject *object, QEvent *event) override;  // a click into the sample chooses that part

private:
    QWidget *MakeFontPage();
    QWidget *MakeTitlePage();
    void DrawSample();
    void ZVComboBox1Change();           // another part of the text was chosen
    void CurrentStyleChanged();
    void ShowColor(const QColor &color);                // one that is not in the list is added
    void UpdateCaption();

    QWidget *TabSheet2, *TabSheet4;
    TRichView *RichView1 = nullptr;
    QComboBox *ZVComboBox1 = nullptr, *ZVComboBox2 = nullptr, *cxColorComboBox1 = nullptr;
    QSpinBox *cxSpinEdit1 = nullptr;
    QLabel *Label1 = nullptr;
    QToolButton *sbBold = nullptr, *sbItalic = nullptr;
    Bind<TZVBookMemoSettings> bind_;
    bool showing_ = false;              // the fields are filled, not changed by the user
};
