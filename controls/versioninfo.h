#pragma once
#include "core/base/moduleid.h"
#include "core/base/recordset.h"

class TZVDropFormLabel;
class TZVfrmPopUp;

// Number, author and date of the shown version of a record that has no data-row header, such as a case or an appointment.
class TfrmVersionInfo : public QWidget {
    Q_OBJECT
public:
    explicit TfrmVersionInfo(QWidget *parent = nullptr);

    void SetFieldNames(const QString &version, const QString &author, const QString &date);      // at first "Version", "CreatedBy", "Created"
    void SetViewState(TViewState state) { SetShowButton(state == vsView); }     // other versions can be looked at only while reading
    void SetShowButton(bool on);
    void ShowVersion(const Recordset &row);

    int GetVersion() const { return version_; }         // shown, or just chosen
    bool IsLatestVersion() const;                       // also for a new record
    bool IsDeleted() const { return deleted_; }
    bool CanEdit() const { return !deleted_ && IsLatestVersion(); }

    // All versions of the record; a closed recordset when there are none to choose from.
    std::function<Recordset()> OnNeedVersonRecord;
    void SetonVerChange(std::function<void(int version)> handler) { onVerChange_ = std::move(handler); }    // the owner loads and shows it

signals:
    void Click();

protected:
    void mousePressEvent(QMouseEvent *event) override;
    void paintEvent(QPaintEvent *event) override;

private:
    void FillVersions(TZVfrmPopUp *form);
    TZVDropFormLabel *label_;
    QLabel *deletedMark_;
    QString versionField_ = "Version", authorField_ = "CreatedBy", dateField_ = "Created";
    std::function<void(int version)> onVerChange_;
    int version_ = 0;
    mutable std::optional<int> latest_;                 // not known before somebody asks
    bool deleted_ = false, choosing_ = false;
};
