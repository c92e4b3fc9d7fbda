#pragma once
#include "core/facade/dictate.h"
#include "framework/customsettings.h"
#include "modules/drawing_dictation/dictation/dictationclient.h"
#include "modules/drawing_dictation/dictation/dictationcodes.h"
#include "modules/record/recordmodule.h"

class TZVDictateData : public RecordModule<Dictation> {
    Q_OBJECT

public:
    static constexpr ModuleInfo module{miDictate, mfMini | mfSettings | mfMyWork | mfCaseBook};
    explicit TZVDictateData(QObject *container);

    static TZVCustomSettings Settings();
    static bool ReadOption(const QString &name, bool standard) { return Settings().ReadBool("Binary_" + name, standard); }
    static void WriteOption(const TZVCustomSettings &settings, const QString &name, bool on) { settings.WriteString("Binary_" + name, on ? "-1" : "0"); }
    bool IsMyWork() const { return GetParty() && GetParty()->GetContainerKind() == ckMyWork; }

    // The recorder gets the tape with the sound of this dictation, and gets it back whenever this container comes to the front.
    // A tape that is only played gives way to an editor's.
    void Insert(TzvDictationTape &tape, const Dictation &dictation);
    void Eject(TzvDictationTape &tape);

    DataRowID SaveDictationWithAudio(const Recordset &row, const QByteArray &sound);
    static bool MayTake(const Dictation &dictation);            // asks when a colleague is at it
    void WorkWithDictation(QObject *frame, DataRowID id);
    static QStringList Guidelines(int templateID);
    // As the view and the strip of the overview show it; the name stands behind its state.
    static void ShowDictation(TfrmDataRowPreViewRich &preview, const Recordset &row, const QString &creator = {});

    RecordRows NewRow() override;
    QWidget *CreateFrame(QWidget *parent, const TZVOpenModuleCommand &command, QObject *target) override;
    void GetMiniOptions(int containerKind, TMiniInfo &info) override;
    QSize GetMiniSize(const QString &) const override { return {410, 90}; }
    QList<QAction *> GetActionManager(int containerKind) override;
    ModuleMenu *GetMainMenu(int containerKind) override;
    void AddNavigatorNode(TZVCustomTreeNavigator &navigator) override;
    void GetModuleCommands(int containerKind, CaseBookID caseBook, TZVOpenModuleCommandList &commands) override;
    bool CanChangeContainer() override;
    void VisualPartyChanged() override { ShowRecorder(); }

protected:
    bool HasCurrentRecords() override { return !IsMyWork() && OfPatient(&IDictate::CountDictations) > 0; }
    void Preview(const Dictation &dictation, TfrmDataRowPreViewRich &preview) override;
    void Entry(const Dictation &dictation, IDataRow &entry) override;
    Recordset PrintFields(const RecordRows &records) const override;

private:
    TZVAction *AddPlayerAction(const QString &name);
    void ShowRecorder();
    bool IsOpen(const TzvDictationTape *tape) const { return tape && TzvDictationClient::Instance().GetCurrentTape() == tape; }

    TZVAction *const caseBookPlayer_, *const myWorkPlayer_;
    QPointer<DictationHolder> holder_;
    QPointer<TzvDictationTape> tape_;
};
