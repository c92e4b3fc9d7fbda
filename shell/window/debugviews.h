#pragma once

class TfrmMain;

// The menu "Debug", with which support sees what the client knows.
class DebugViews : public QObject {
    Q_OBJECT

public:
    explicit DebugViews(TfrmMain &main);

private:
    QString Container() const;
    QString Links() const;
    void SetWindowSize(int width, int height);

    TfrmMain &main_;
};
