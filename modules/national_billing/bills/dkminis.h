#pragma once
#include "frames/minis.h"

// How many bills wait, for each agreement of the user.
class TfrmEconomyDkMiniBillsToDo : public GridMini {
    Q_OBJECT

public:
    explicit TfrmEconomyDkMiniBillsToDo(QWidget *parent);
    void Activate() override;

protected:
    QList<MiniGroup> Load(int limit) override;
};

// What a table of the turnover would look like. Its figures are made up, as its caption says.
class TfrmEconomyDkMiniTurnOver : public GridMini {
    Q_OBJECT

public:
    explicit TfrmEconomyDkMiniTurnOver(QWidget *parent);
    void Activate() override;

protected:
    QList<MiniGroup> Load(int limit) override;

private:
    void ChooseAgreement(const QWidget *button);
    QComboBox *const cbxAgreement;      // never shown: it holds the choice
};
