#pragma once
#include "framework/overviewstore.h"
#include "framework/settingsframe.h"

// Common overviews, and where they are offered: in casebooks of a type, or in "My work" of a unit.
class TSettingsCommonMyWork : public QWidget {
    Q_OBJECT

public:
    explicit TSettingsCommonMyWork(bool ofUnits);

    void LoadContent();
    bool IsModified() const;                            // something is offered elsewhere than before
    void SaveAssignments();

signals:
    void DefinitionsChanged();                          // stored already

private:
    TOverviewKind ListKind() const { return ofUnits_ ? ovMyWorkCommon : ovCommon; }
    OverviewEntry SelectedEntry() const;                // number 0: none
    TOverviewKind SelectedKind() const;
    void AddPlace(const QString &name, int id, const QList<OverviewEntry> &overviews);
    void FillList();
    void UpdateButtons();
    void Assign();
    void Remove();
    void Design(const OverviewEntry &entry, TOverviewKind kind);
    void ChangeName();
    void Delete();
    QStringList GetUsage() const;                       // the places of the selected overview
    static QString NumbersOf(const QTreeWidgetItem *place);

    const bool ofUnits_;
    QTreeWidget *const treeOverViewConnectType;
    QListWidget *const lstCommonOverView;
    QPushButton *const btnLeft, *const btnRight, *const btnChangeCommon, *const btnChangeNameCommon, *const btnDeleteCommon;
};

// The user's own overviews; administrators also have the common ones.
class TfrmOverViewSettings : public TZVSettingsFrame {
    Q_OBJECT

public:
    explicit TfrmOverViewSettings(QWidget *parent);

    QString GetPageCaption(int index) const override;
    void ShowPage(int index) override;
    void LoadSettings() override;
    void SaveSettings() override;
    void CancelSettings() override {}

private:
    void FillPrivateTree();
    void UpdateButtons();
    TOverviewKind SelectedKind() const;                 // none without a selection
    OverviewEntry SelectedEntry() const;
    void Design(const OverviewEntry &entry);
    void ChangeName();
    void Delete();
    void NotifyOverviews(int change, TOverviewKind kind);

    QTreeWidget *const treePrivateOverview;
    QPushButton *const btnNewPrivate, *const btnChangePrivate, *const btnChangeNamePrivate, *const btnDeletePrivate;
    QList<QWidget *> pages_;
    TSettingsCommonMyWork *common_[2] = {};             // of casebooks, of units
};
