#pragma once
#include "core/base/recordset.h"
#include "shell/printing/formhost.h"

// How plug-ins write lists: lines of a name, "=" and a value.
struct NamedValue {
    QString name, value;
};
QList<NamedValue> ReadNamedValues(const QString &lines);

// The rows of a file that a plug-in has written, which is deleted. Closed, with a message, when it is empty.
Recordset TakeRecordFile(const QString &fileName, const QString &emptyMessage);

// A loaded report plug-in in one version of the interface (plugins/reportplugin.h): its forms, and what it answers about the one that is
// shown. A function that its library does not export answers nothing.
class TZVBaseFormLoader {
public:
    TZVBaseFormLoader(const CheckedLibrary &library, TDllFormHost &host, const char *suffix) : library_(library), host_(host), suffix_(suffix) {}
    virtual ~TZVBaseFormLoader() = default;

    void ShowForm(int form, QWidget *frame);
    void CloseForm();

    QUuid GetGUID() const { return QUuid(Ask("GetGUID", form_)); }
    QString GetRunParamInfo() const { return Ask("GetRunParamInfo"); }      // captions and numbers of its forms
    QString GetFormInfo(int form) const { return Ask("GetFormInfo", form); }
    virtual QString GetQueryName() const { return {}; }         // on the server, for rows that the plug-in does not have
    QString GetParamList(const QString &query) const { return Ask("GetParamList", form_, query); }
    Recordset GetSelectionRecordset() const;            // one row with what the user has chosen; closed without any
    virtual QString GetRecordName() const = 0;          // a file with the rows, which is the caller's; empty without any
    QString GetXRecordList() const { return Ask("GetXRecordList", form_); }
    Recordset GetXRecord(const QString &name) const;    // closed without any
    QString GetTemplateName() const { return Ask("GetTemplateName", form_); }


    QString GetButtons() const { return Ask("GetButtons", form_); }         // names and captions
    virtual void ConnectCallBackButtonState(void *client) {}                // who hears when they are switched
    virtual void ExecuteButton(const QString &name) {}

protected:
    virtual QWidget *GetWinHandle(QWidget *frame) = 0;
    virtual void UnLoadForm() {}
    virtual QString GetXRecordName(const QString &name) const = 0;
    QString Ask(const char *function) const;
    QString Ask(const char *function, int form) const;
    QString Ask(const char *function, int form, const QString &about) const;
    template<class F> F *Find(const char *function) const { return library_.Find<F>(function + suffix_); }

    const CheckedLibrary &library_;
    TDllFormHost &host_;
    const QByteArray suffix_;
    int form_ = -1;
};

// What a run frame holds of a report plug-in: at most one, which it loads, shows and unloads.
class TZVReportLoader : public QObject {
    Q_OBJECT

public:
    TZVReportLoader(QWidget *frame, QToolBar *toolBar);         // the tool bar gets the plug-in's buttons
    ~TZVReportLoader() override;

    // Set by the frame
    bool checkStringFormat = false;                     // warns an author whose texts are of another version
    std::function<void(const QString &text)> OnLog;
    TDllFormHost *const Host;                           // the frame's from now on; tells when the report can be made, and when the user is done with it

    enum Result { Loaded, Refused, Failed };            // refused: nobody vouches for it
    Result LoadDll(const QString &fileName);            // tells the user when it fails
    void UnloadDll();
    void ShowForm(int form);
    TZVBaseFormLoader *FormLoader() const { return formLoader_.get(); }         // none without a loaded plug-in
    QString GetVersion() const { return QString("%1.%2").arg(major_).arg(minor_); }
    void SetButtonStates(const QString &lines);         // the plug-in switches its buttons: "1" is on

private:
    QAction *FindButton(const QString &name) const;

    QWidget *const frame_;
    QToolBar *const toolBar_;
    std::shared_ptr<const CheckedLibrary> library_;
    std::unique_ptr<TZVBaseFormLoader> formLoader_;
    int major_ = 0, minor_ = 0;
};
