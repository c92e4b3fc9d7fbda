#pragma once
#include "modules/drawing_dictation/dictation/dictate_data.h"
#include "modules/record/recordview.h"

// Shows and plays a dictation. Opened by the work button it is where the secretary transcribes.
class TfrmDictateView : public RecordView {
    Q_OBJECT

public:
    explicit TfrmDictateView(QWidget *parent);

    void PrivateUpdate(int) override { TakeRecorder(); }
    void InitFrame() override;
    bool MatchesCommand(const TZVModuleParamCommand &command) override;
    void BeforeClose() override;
    void DataRowUpdated(TModuleID sender, DataRowID id) override;

protected:
    TZVDictateData &Module() const { return static_cast<TZVDictateData &>(RecordView::Module()); }
    void ShowVersion(int version) override;
    void UpdateButtons() override;

private:
    bool IsTranscribing() const { return IsInMyWorkFlow(TZVModuleParamCommand(GetCommandParams())); }
    bool MayTakeUp();
    void EndTranscription();
    bool StoreStatus(RecordRows row, const QString &status);
    void TakeRecorder();

    QAction *const btnAssignToMySelf, *const btnEndTranscription;
    RecordRows shown_;
    TzvDictationTape tape_{true};
};
