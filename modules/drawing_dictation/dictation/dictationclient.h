#pragma once
#include "core/base/files.h"
#include "plugins/dictation/dictationserver.h"

// A temporary sound file, which a dictation system can be kept from changing.
class TZVDictationFile : public TZVTempFile {
public:
    TZVDictationFile() : TZVTempFile("wav") {}

    bool IsReadOnly() const { return !(QFile::permissions(GetFileName()) & QFile::WriteOwner); }
    void SetReadOnly(bool on);
    void LoadFromStream(QIODevice &source);
};

// The recording of one frame.
class TzvDictationTape : public QObject {
public:
    enum State { Changed = 2, Stored, Empty };

    explicit TzvDictationTape(bool readOnly);
    ~TzvDictationTape() override;

    const bool isReadOnly;              // it is only played
    State state = Empty;
    QString name;                       // which recording it holds
    int position = 0, length = 0;       // as the system told when it closed the tape; the length in seconds
    std::function<void()> OnModified;   // the system has begun to change it

    const QString &GetFileName() const { return file_.GetFileName(); }
    bool LoadFromStream(QIODevice &source);     // true when there is sound
    QByteArray Sound() const;                   // of a tape that is not open

private:
    TZVDictationFile file_;
};

using DictationServers = std::vector<std::unique_ptr<IZRKDictationServer>>;
DictationServers EnumDictationServers();        // the listed libraries of the folder "dictation" beside the program

// The one dictation system of a program run, its panel, and the tape that it has open. Without a system all is as with one, but for
// the sound.
class TzvDictationClient : public IDictationHost {
    Q_DECLARE_TR_FUNCTIONS(TzvDictationClient)

public:
    static TzvDictationClient &Instance();
    static void End();                          // the next one is asked for the user's choice anew
    static inline std::function<DictationServers()> installed = EnumDictationServers;
    static QString NoServerName() { return tr("Don't use any dictation hardware"); }

    virtual ~TzvDictationClient();

    QStringList GetServerNames();
    bool EnsureServer();                        // connects the system that the user has chosen
    IZRKDictationServer *GetServer() const { return server_; }
    void PlacePanel(QWidget *holder);           // it shows there while a tape is open

    bool OpenTape(TzvDictationTape &tape);      // in place of the one that is open
    void CloseCurrentTape();
    TzvDictationTape *GetCurrentTape() const { return current_; }

    int Modified(bool changed) override;
    int GetParentWindow(QWidget *&panel) override { return panel = panel_, 0; }
    int GetApplicationWindow(QWidget *&window) override { return window = panel_->window(), 0; }
    int GetUserName(QString &name) override;
    int GetWorkstationName(QString &name) override;
    int RecordingStarted() override { return 0; }
    int RecordingStopped() override { return 0; }
    int PlayingStarted() override { return 0; }
    int PlayingStopped() override { return 0; }

private:
    TzvDictationClient();
    void ShowPanel();

    QWidget *const panel_;
    std::optional<DictationServers> servers_;   // made once
    IZRKDictationServer *server_ = nullptr;
    TzvDictationTape *current_ = nullptr;
};

// A module's place for the panel in a tool bar. The window deletes it when it likes; the panel lives on.
class DictationHolder : public QWidget {
public:
    DictationHolder();
    ~DictationHolder() override;
};
