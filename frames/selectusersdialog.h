#pragma once
#include "frames/selectusers.h"
#include "framework/storedposform.h"

// The window around TframeSelectUsers. Set it up, give it a title, and after mrOk read GetSelectedUsers.
class TfrmSelectUsers : public TZVStoredPosForm {
    Q_OBJECT

public:
    explicit TfrmSelectUsers(QWidget *owner = nullptr);

    void SetEditable(bool on);                          // off: it can only be cancelled
    void SetMultiSelect(bool on) { frame_->SetMultiSelect(on); }
    void SetShowUnits(bool on) { frame_->SetShowUnits(on); }
    void SetOnlyUserUnits(bool on) { frame_->OnlyUserUnits = on; }
    void SetSelectedCaption(const QString &caption) { frame_->SetSelectedCaption(caption); }
    void SetSelectMessage(const QString &text) { frame_->SelectMessage = text; }        // "%s" is the name of the user who is selected already
    void SetSelectedUsers(const QList<std::pair<QString, UserID>> &users) { frame_->SetSelectedUsers(users); }
    QList<TZVSelectItem> GetSelectedUsers() const { return frame_->GetSelectedUsers(); }

    // Items that are no users: rooms, equipment.
    void SetOnFillUsers(std::function<void(TframeSelectUsers &frame)> handler) { frame_->OnFillUsers = std::move(handler); }
    TZVSelectItem &AddSelectedItem(const QString &name, int value) { return frame_->AddSelectedExtra(name, value); }
    int AddImage(const QPixmap &picture) { return frame_->AddImage(picture); }

protected:
    void showEvent(QShowEvent *event) override;

private:
    TframeSelectUsers *const frame_;
};
