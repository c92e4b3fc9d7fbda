#pragma once
#include "core/base/moduleid.h"
#include "core/base/record.h"
#include "core/session/scheme.h"
#include "core/session/settings.h"

// Named values below one node of the settings tree. A name can reach further down: "\UnitID_5\DefaultCasebookID".
//
// Settings are best a struct with the defaults in it, which a settings page binds to its fields:
//     struct WarningSettings {
//         bool showEnded = false;
//         int days = 30;
//         static constexpr auto Fields() { return std::tuple{Field{"ShowEnded", &WarningSettings::showEnded}, Field{"Days", &WarningSettings::days}}; }
//     };
//     const auto settings = TZVCustomSettings(root, ModuleSettingsPath(miWarning)).Read<WarningSettings>();
class TZVCustomSettings {
public:
    explicit TZVCustomSettings(TRegItem *node) : node_(node) {}                         // without a node there are only defaults
    TZVCustomSettings(TRegItem *root, const QString &path);                             // creates the node

    TRegItem *GetNode() const { return node_; }

    // What is missing or cannot be read as asked is the default.
    QVariant ReadValue(const QString &name, const QVariant &standard) const;
    bool ReadBool(const QString &name, bool standard) const;
    int ReadInteger(const QString &name, int standard) const;
    QString ReadString(const QString &name, const QString &standard) const;
    QColor ReadColor(const QString &name, const QColor &standard) const;
    void ReadStrings(const QString &name, TZVVarArray &list) const;                     // empty when missing

    void WriteValue(const QString &name, const QVariant &value) const;
    void WriteBool(const QString &name, bool value) const { WriteInteger(name, value); }
    void WriteInteger(const QString &name, int value) const { WriteValue(name, value); }
    void WriteString(const QString &name, const QString &value) const { WriteValue(name, value); }
    void WriteColor(const QString &name, const QColor &value) const;
    void WriteStrings(const QString &name, const TZVVarArray &list) const;

    template<class S> S Read() const
    {
        S settings;
        std::apply([&](const auto &...fields) { (Get(fields.name, settings.*fields.member), ...); }, S::Fields());
        return settings;
    }
    // Only what differs from what is stored: a value nobody chose stays the default, also when that changes one day.
    template<class S> void Write(const S &settings) const
    {
        const S stored = Read<S>();
        std::apply([&](const auto &...fields) {
            ((stored.*fields.member == settings.*fields.member ? void() : Put(fields.name, settings.*fields.member)), ...);
        }, S::Fields());
    }

private:
    template<class T> void Get(const QString &name, T &value) const
    {
        if constexpr (std::is_same_v<T, bool>)
            value = ReadBool(name, value);
        else if constexpr (std::is_same_v<T, QString>)
            value = ReadString(name, value);
        else if constexpr (std::is_same_v<T, QColor>)
            value = ReadColor(name, value);
        else if constexpr (std::is_same_v<T, TColorSchema>)
            value = ReadColorSchema(name, value);
        else if constexpr (requires { value.value; })
            value = T(ReadInteger(name, value.value));
        else if constexpr (std::is_convertible_v<T, int>)
            value = T(ReadInteger(name, int(value)));
        else if (TZVVarArray list; node_ && node_->FindItem(name)) {
            ReadStrings(name, list);
            value.clear();
            for (const QVariant &item : list)
                value << item.value<typename T::value_type>();
        }
    }
    template<class T> void Put(const QString &name, const T &value) const
    {
        if constexpr (std::is_same_v<T, QString>)
            WriteString(name, value);
        else if constexpr (std::is_same_v<T, QColor>)
            WriteColor(name, value);
        else if constexpr (requires { value.value; })
            WriteInteger(name, value.value);
        else if constexpr (std::is_convertible_v<T, int>)
            WriteInteger(name, int(value));
        else
            WriteStrings(name, TZVVarArray(value.begin(), value.end()));
    }
    TColorSchema ReadColorSchema(const QString &name, TColorSchema standard) const;     // stored as number or name

    TRegItem *node_;
};

QString ModuleSettingsPath(TModuleID module);           // the user's, on the server
QString LocalSettingsPath(TModuleID module);            // the user's on this computer

// Branches that lie on the server, "db...", beside the session's tree. Saving stores what was changed, not what others have changed.
std::unique_ptr<TRegItem> LoadDbSettings(const QString &branch);
void SaveDbSettings(TRegItem &branch);

// The frame of the main window.
struct TZVFramesetSettings {
    static constexpr char path[] = "dbUser\\Frameset";

    bool saveOnExit = true;                 // navigator and tool bars are stored at logout
    QString slideState = "spFixed";         // of the navigator; or "spSlide"
    int slideWidth = 170;
    bool largeToolButtons = false;
    TColorSchema colorSchema = csZRK;
    bool toolsMenu = false;
    bool stripes = true;                    // alternate rows have a colour of their own
    int hintHidePause = 10000;              // milliseconds
    int navigatorFontSize = 10;
    int dimmer = 100;                       // opacity, 0 to 255; 0: the window is not dimmed
    QString tabPos = "Up";                  // only "Down" puts the tabs at the bottom
    bool dropTabSplit = true;               // a dragged tab splits the page

    static auto Fields()
    {
        using S = TZVFramesetSettings;
        return std::tuple{
            Field{"SaveOnExit", &S::saveOnExit}, Field{"SlideState", &S::slideState}, Field{"SlideWidth", &S::slideWidth},
            Field{"LargeToolButtons", &S::largeToolButtons}, Field{"ColorSchema", &S::colorSchema},
            Field{"AddToolMenu", &S::toolsMenu}, Field{"UseTablColor", &S::stripes}, Field{"HintHidePause", &S::hintHidePause},
            Field{"NavFontSiz", &S::navigatorFontSize}, Field{"MainAplhaBlend", &S::dimmer}, Field{"TabPos", &S::tabPos},
            Field{"DropTabSplit", &S::dropTabSplit}};
    }
};

// How the user opens casebooks.
struct TUserModFramesetSettings {
    static constexpr char path[] = "dbUser\\Module\\Frameset";

    bool useAutoTab = true;                 // the patient selection opens on the page used last
    int defaultModuleTab = 0;               // module number of its first page
    QList<int> hidedModules;                // without menus and navigator items in casebooks
    bool runDefaultMacro = true;
    bool showPictures = true;               // patient photos in previews

    static auto Fields()
    {
        using S = TUserModFramesetSettings;
        return std::tuple{
            Field{"UseAutoTab", &S::useAutoTab}, Field{"DefaultModuleTab", &S::defaultModuleTab}, Field{"HidedModules", &S::hidedModules},
            Field{"RunDefaultMacro", &S::runDefaultMacro}, Field{"ShowPictures", &S::showPictures}};
    }

    static CaseBookID GetDefaultCaseBookID(TRegItem *root, UnitID unit);                // -1 when unset
    static void SetDefaultCaseBookID(TRegItem *root, UnitID unit, CaseBookID caseBook);
};
TRegItem *GetModuleFramesetSettingsNode(TRegItem *root);        // of TUserModFramesetSettings

// Known before login. Never a password.
struct TZVLogInSettings {
    static constexpr char path[] = "Login";

    bool silent = false, winLogin = false;  // both: log in as the user of the operating system, without dialog
    QString site, unit, user;               // server host and names of the last login
    QStringList units;                      // offered last

    static auto Fields()
    {
        using S = TZVLogInSettings;
        return std::tuple{
            Field{"Silent", &S::silent}, Field{"WinLogin", &S::winLogin}, Field{"site", &S::site}, Field{"unit", &S::unit},
            Field{"units", &S::units}, Field{"user", &S::user}};
    }
};
