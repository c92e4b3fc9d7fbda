#pragma once
#include "controls/layout.h"
#include "core/base/recordset.h"
#include "formats/registers/settings.h"
#include "framework/settingsframe.h"
#include "framework/storedposform.h"

class TZVTreeList;

struct AutoCorrectionEntry {
    QString key;                            // the short string that the user types
    QString substitute;                     // the text that replaces it
};

class TZVAutoCorrEdit : public TZVStoredPosForm {
    Q_OBJECT

public:
    explicit TZVAutoCorrEdit(QWidget *owner);

    QStringList listKeys;                   // the other entries' short strings; none may come twice
    void SetEntry(const AutoCorrectionEntry &entry);
    AutoCorrectionEntry GetEntry();

private:
    void FieldsChanged();
    bool KeyIsUnique();

    AutoCorrectionEntry entry_;
    Bind<AutoCorrectionEntry> bind_;
    QLineEdit *Edit1;
};

// The page on which a user keeps his list of automatic corrections. Changes are stored when the settings dialog is confirmed.
class TZVAutoCorrectionSettingsFrame : public TZVSettingsFrame {
    Q_OBJECT

public:
    explicit TZVAutoCorrectionSettingsFrame(QWidget *parent = nullptr);

    void LoadSettings() override;
    bool ValidateSettings() override;
    void SaveSettings() override;
    void CancelSettings() override {}
    QIcon GetImage() const override;

private:
    void LoadEntries();
    void SaveEntries();
    void ShowEntries(const QString &selected = {});
    void EntrySelected();
    bool GoToSelected();                    // false: none is selected
    QStringList FillKeyList(const QString &exclude = {}) const;
    void EditEntry(bool isNew);
    void Delete();
    void Export();
    void Import();
    void ImportRegister(const ZRKData::TXMLRegAutoCorrection &element);

    Recordset entries_;                     // KeySequence, Substitute, UserID
    TZVTreeList *grid_;
    QPlainTextEdit *xDBMemo1;
    QPushButton *btnEdit, *btnRemoveAutoCorr;
};
