#pragma once

class TfrmMain;

// Tells whose casebook is shown, for whom the user documents and for which day; and gives each kind of workspace its colours.
class MainCaption : public QObject {
    Q_OBJECT

public:
    explicit MainCaption(TfrmMain &main);

    void UpdateCaption();
    void UpdateWorkspaceColors();
    void ApplyColours();                                // of the session, to the whole program
    void LayoutPersonPanel();

protected:
    bool eventFilter(QObject *object, QEvent *e) override;

private:
    TfrmMain &main_;
};
