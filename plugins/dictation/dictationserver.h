#pragma once

// How the client and a dictation system talk, after <QtWidgets>. All calls come on the window's thread. Each answers 0, or a negative
// number when it has failed; no exception may pass. The library exports
//     extern "C" IZRKDictationServer *CreateDictationServer();

class IDictationHost {
public:
    virtual int Modified(bool changed) = 0;                     // as soon as the system begins to change the open recording
    virtual int GetParentWindow(QWidget *&panel) = 0;           // in a tool bar; the system adds its controls to its layout
    virtual int GetApplicationWindow(QWidget *&window) = 0;
    virtual int GetUserName(QString &name) = 0;
    virtual int GetWorkstationName(QString &name) = 0;          // unit, "_", computer
    // A system may tell of these; the client has no use for them.
    virtual int RecordingStarted() = 0;
    virtual int RecordingStopped() = 0;
    virtual int PlayingStarted() = 0;
    virtual int PlayingStopped() = 0;

protected:
    ~IDictationHost() = default;
};

class IZRKDictationServer {
public:
    virtual int GetName(QString &name) = 0;                     // asked of every system that is installed: before Initialize it does nothing
    virtual int SetHost(IDictationHost *host) = 0;
    virtual int OpenFile(const QString &fileName, bool mayRecord, int &result) = 0;     // it may be empty; no name only shows the controls
    virtual int CloseFile(int &result) = 0;                     // afterwards the file holds all that was recorded
    virtual int CanRecord(bool &can) = 0;
    // What the system's own buttons do; the client calls none of them.
    virtual int Record() = 0;
    virtual int Play() = 0;
    virtual int Stop() = 0;
    virtual int Initialize(int &result) = 0;
    virtual int GetPosition(int &position) = 0;                 // in the system's own unit; 0 is the start
    virtual int SetPosition(int position) = 0;
    virtual int GetLength(int &seconds) = 0;

    virtual ~IZRKDictationServer() = default;
};
