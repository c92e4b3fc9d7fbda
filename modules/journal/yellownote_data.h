#pragma once
#include "core/base/record.h"
#include "framework/module.h"
#include "framework/storedposform.h"
#include "modules/record/recordsettings.h"

class TfrmPreViewRich;

// A short text about a patient, for everybody at a unit or for everybody who opens a casebook.
struct YellowNote {
    int id = 0;
    CaseBookID caseBookID;              // none: a note of the unit
    UserDataID createdBy;
    DateTime createdDate;
    QString text;
    int version = 0;

    bool IsForUnit() const { return caseBookID == CaseBookID(); }
    static constexpr auto Fields()
    {
        return std::tuple{Field{"NoteID", &YellowNote::id}, Field{"JournalTypeID", &YellowNote::caseBookID}, Field{"CreatedBy", &YellowNote::createdBy},
                          Field{"CreatedDate", &YellowNote::createdDate}, Field{"Text", &YellowNote::text},
                          Field{"RowVersion", &YellowNote::version}};
    }
};

struct YellowNoteSettings {
    bool autoPopUp = true;              // when a casebook is opened
    int defaultNewUnit = 0;             // 1: new notes are for the casebook

    static constexpr auto Fields() { return std::tuple{Field{"AutoPopUp", &YellowNoteSettings::autoPopUp}, Field{"DefaultNewUnit", &YellowNoteSettings::defaultNewUnit}}; }
};

class TZVYellowNoteData : public TZVdaModule {
    Q_OBJECT

public:
    static constexpr ModuleInfo module{miYellowNote, mfSettings | mfCaseBook | mfPatAdmin};
    explicit TZVYellowNoteData(QObject *container);

    bool HasNotes() const;
    Recordset GetNotes() const;                             // newest first
    Recordset GetNote(int id) const;
    Recordset NewNote() const;                              // one row, of the party's patient
    int SaveNotes(const Recordset &notes) const;            // answers the id of the first one
    void DeleteNotes(const std::vector<YellowNote> &listed) const;          // all or none; a refusal when somebody has changed one since
    void FillPreview(TfrmPreViewRich &preview, int id) const;
    bool PrintNotes(const QString &reportName, bool direct, const Recordset &notes) const;
    bool ShowPopUp(bool forced);                            // without force as the user has set it

    QWidget *CreateFrame(QWidget *parent, const TZVOpenModuleCommand &command, QObject *target) override;
    ModuleMenu *GetMainMenu(int containerKind) override;
    void AddNavigatorNode(TZVCustomTreeNavigator &navigator) override;
    void AttachModuleBar(TZVImageViewList *bar) override;
    void Deactivate(bool popUpsAllowed) override;
    void Notify(int message, TModuleID sender, int value) override;

private:
    TZVAction *newAction_, *viewAction_;
};

class TZVYellowNoteSettingsFrame : public RecordSettings<YellowNoteSettings> {
    Q_OBJECT

public:
    explicit TZVYellowNoteSettingsFrame(QWidget *parent);
};

// The patient's notes, the newest on top.
class TfrmYellowNotePopUp : public TZVStoredPosForm {
    Q_OBJECT

public:
    TfrmYellowNotePopUp(QWidget *owner, const std::vector<YellowNote> &notes);

protected:
    void keyPressEvent(QKeyEvent *event) override;

private:
    QScrollArea *const ScrollBox1;
};
