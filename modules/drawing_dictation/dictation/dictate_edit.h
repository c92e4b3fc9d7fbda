#pragma once
#include "modules/drawing_dictation/dictation/dictate_data.h"
#include "modules/record/recordedit.h"

// A casebook has one: there is one recorder. The command for another dictation takes its place.
class TfrmDictateEdit : public RecordEdit<TZVDictateData> {
    Q_OBJECT

public:
    explicit TfrmDictateEdit(QWidget *parent);

    void PrivateUpdate(int) override { if (HasFocus()) TakeRecorder(); }
    void InitFrame() override;
    bool MatchesCommand(const TZVModuleParamCommand &command) override;
    void BeforeClose() override;
    void SaveLocalSettings(TRegItem *settings) override;

protected:
    void FillChoices() override;
    void ShowRecord() override;
    void StoreInputs() override;
    bool MayBeSaved() override;
    DataRowID StoreRows() override;
    void Stored(DataRowID) override;

private:
    QString RememberedTemplateKey() const;      // empty unless the user wants it remembered
    bool FollowTranscription();                 // false: a colleague has changed more than that
    RecordRows Apart();
    void TakeRecorder();
    void RunPendingCommand();

    QComboBox *const ComboBox1;
    QListWidget *const ListBox1;
    TzvDictationTape tape_{false};
    QString pickedTemplate_, pendingCommand_;
    DataRowID storedApart_;
    bool asDraft_ = false, isClosed_ = false;
};
