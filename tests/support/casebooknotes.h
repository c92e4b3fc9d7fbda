#pragma once
#include "controls/richtext/richpreview.h"
#include "core/base/storedtext.h"
#include "core/facade/casebookmemo.h"
#include "core/session/party.h"
#include "framework/frame.h"
#include "framework/module.h"

// Stands in for the module of casebook notes where a test reads the whole casebook: the sample clinic has notes.
class CaseBookNotes : public TZVdaModule {
public:
    static constexpr ModuleInfo module{miBookMemo, mfCaseBook};
    explicit CaseBookNotes(QObject *container) : TZVdaModule(container, module) {}

    static inline int asked = 0;                        // how often a note had to be written
    static inline DataRowID broken;                     // the note that cannot be read

    void GetDataRowPreview(IDataRow &row) override
    {
        ++asked;
        const auto [note, keywords, values] = Load(row.GetDataRowID());
        row.AddText("Casebook note", false, ShownDate(note.Text("Title")));
        if (row.GetDataRowID() == broken)
            throw Error("The note is broken.");
        QHash<int, QString> tabs;
        for (Recordset rows = keywords; !rows.Eof(); rows.Next()) {
            tabs[rows.Int("CBMKeyID")] = rows.IsNull("ParentCBMKeyID") ? "" : tabs[rows.Int("ParentCBMKeyID")] + '\t';
            row.AddText(tabs[rows.Int("CBMKeyID")] + rows.Text("TermName"), true, QStringList{rows.Text("TermValue"), rows.Text("Text")}.join(' ').trimmed());
        }
    }
    QWidget *CreateFrame(QWidget *parent, const TZVOpenModuleCommand &command, QObject *) override
    {
        if (command.GetFrameKind() != mcPreView)
            return new TZVFrame(parent);
        auto *const preview = new TfrmPreViewRich(parent);
        preview->SetTextRow(0, "Title:", Load(command.param.GetDataRowID())[0].Text("Title"));
        return preview;
    }

private:
    ICaseBookMemo::Note Load(DataRowID note) const
    {
        const TZVFrameData &session = *GetParty()->GetFrameData();
        return CoCaseBookMemo::CreateRemote(session.host)->GetCaseBookNote(session.ticket, note);
    }
};
