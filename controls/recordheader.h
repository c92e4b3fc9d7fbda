#pragma once
#include "core/session/party.h"

class TZVDropFormLabel;
class TZVfrmPopUp;

// The line below editors and views with the owner of the record, its date and its signatures. It is hidden until a record is shown. In edit
// mode the user can choose another date or owner for the record, otherwise look at its other versions.
class TfrmNotatInfo : public QWidget, public IRecordHeader {
    Q_OBJECT
public:
    explicit TfrmNotatInfo(QWidget *parent = nullptr);

    void SetParty(const TZVParty *party) { party_ = party; }
    void LoadFromRecordset(const Recordset &row);       // the current row; what the user had changed here is forgotten

    void SetEditMode(bool on) override;
    DataRowID GetDataRowID() const { return row_; }
    CaseBookID GetCaseBookID() const override { return caseBook_; }
    int GetVersion() const { return version_; }
    int GetChosenVersion() const { return IsLatestVersion() ? -1 : version_; }       // -1: the newest, also when there is a further one
    bool IsLatestVersion() const override { return version_ >= latest_; }
    void Sign(const std::function<void(int version)> &sign);     // what the user has read; when that no longer holds, he is shown what does
    void ForgetRead() { read_.clear(); }                // the user opens the records anew
    bool IsDeleted() const override { return deleted_; }
    DateTime GetDataDate() const { return useTime_ ? date_ : date_.Day(); }
    UserDataID GetLiableID() const override { return liable_; }
    bool GetChanged() const { return changed_; }        // the user has chosen another date or person, or whether the time counts
    void WriteChanges(Recordset &row) const;            // only if GetChanged(): date and owner that the user has not changed stay

    void SetOnChange(std::function<void()> handler) { onChange_ = std::move(handler); }
    void SetOnDateChange(std::function<void()> handler) { onDateChange_ = std::move(handler); }
    void SetOnVersionChange(std::function<void()> handler) { onVersionChange_ = std::move(handler); }    // the frame then shows GetVersion(), its first page

signals:
    void Click();

protected:
    void mousePressEvent(QMouseEvent *event) override;
    void paintEvent(QPaintEvent *event) override;

private:
    void ReadVersions();
    void Show(int version);
    void ShowValues();
    void ShowDateForm(TZVfrmPopUp *form);
    void ApplyDatePopup(TZVfrmPopUp *form);
    void ShowVersions(TZVfrmPopUp *form);
    void ShowSignatures(TZVfrmPopUp *form);

    const TZVParty *party_ = nullptr;
    TZVDropFormLabel *lblDate_, *lblLiable_, *lblUnit_, *lblCaseBook_, *lblVersion_, *lblSign_;
    QLabel *lblImported_;
    std::function<void()> onChange_, onDateChange_, onVersionChange_;
    Recordset versions_;
    QHash<DataRowID, int> read_;
    DataRowID row_;
    CaseBookID caseBook_;
    UnitID unit_;
    UserDataID liable_, createdBy_;
    DateTime date_, created_;
    int version_ = 0, latest_ = 0, signState_ = 3;
    bool useTime_ = false, deleted_ = false, editMode_ = false, changed_ = false;
};
