#pragma once
#include "framework/module.h"
#include "framework/toolframe.h"
#include "tests/support/window/mainwindow.h"

// A module with one editor, to have something open in the casebooks.
class NoteFrame : public TZVToolFrame {
public:
    explicit NoteFrame(QWidget *parent) : TZVToolFrame(parent), edit(new QPlainTextEdit)
    {
        (new QVBoxLayout(this))->addWidget(edit);
        connect(edit, &QPlainTextEdit::textChanged, this, [this] { DataChanged(); });
    }
    static NoteFrame *In(MainWindow &client) { return static_cast<NoteFrame *>(client->GetActiveContainer()->GetActiveFrame()); }
    bool Save() override
    {
        saved = edit->toPlainText();
        DataSaved();
        return true;
    }

    QPlainTextEdit *const edit;
    static inline QString saved;
};

class NoteModule : public TZVdaModule {
public:
    static constexpr ModuleInfo module{miDiagnose, mfCaseBook | mfMyWork};
    explicit NoteModule(QObject *container, const ModuleInfo &info = module) : TZVdaModule(container, info)
    {
        SetCaption("Notes");
        AddAction("act0FNewNote", "catNew", "New note", {}, {}, [this] { OpenFrame(mcNew, vsNew); });
    }
    QWidget *CreateFrame(QWidget *parent, const TZVOpenModuleCommand &, QObject *) override { return new NoteFrame(parent); }
    bool CanChangeContainer() override { return !stays; }

    static inline bool stays = false;
};
