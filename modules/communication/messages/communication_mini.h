#pragma once
#include "frames/minis.h"

// How many messages of each type are unprocessed, or not sent.
class TfrmCommunicationMini : public GridMini {
    Q_OBJECT

public:
    TfrmCommunicationMini(QWidget *parent, bool isOutbox);
    void Activate() override { OpenFrame(mcOverView, vsNone, DataRowID(-1), isOutbox_ ? "Outbox" : "Inbox"); }

private:
    QList<MiniGroup> Load(int limit) override;
    const bool isOutbox_;
};

class TfrmCommunicationMiniToSend : public GridMini {
    Q_OBJECT

public:
    explicit TfrmCommunicationMiniToSend(QWidget *parent);
    void Activate() override { OpenFrame(mcOverView, vsNone, DataRowID(-1), "ToSend"); }
    void Notify(int message, TModuleID sender, int value) override;

private:
    QList<MiniGroup> Load(int limit) override;
};
