#pragma once
#include "controls/fields/monthcalendar.h"
#include "controls/lists/treelist.h"
#include "controls/richtext/richview.h"
#include "core/base/msgdialogs.h"
#include "frames/slideframe.h"
#include "modules/economy/session/ecsession.h"

// What the frames of invoices, summations and claims share: an economy module, "Close" and "Settings", and a reload on every change.
class EconomyFrame : public TZVSlideFrame {
    Q_OBJECT

public:
    using Parameters = QList<std::pair<QString, QString>>;

    void InitFrame() override;
    void DataRowUpdated(TModuleID, DataRowID) override { Refresh(); }
    void DataRowSigned(TModuleID, DataRowID) override { Refresh(); }
    void DataRowNew(TModuleID) override { Refresh(); }
    void Refresh() override;
    QString GetViewName() const override { return metaObject()->className(); }

protected:
    EconomyFrame(QWidget *parent, const QString &caption, int help);

    TThisEcSession session;

    virtual bool Begin() = 0;           // reads its parameters, asks for what they lack, and loads; false closes the frame
    virtual void Load() = 0;

    void SetContents(QLayout *contents);                // in the constructor, before its tools
    QPushButton *UpdateButton();
    void OnChoose(TZVTreeList *list, const std::function<void()> &handler);     // Enter and a double click

    QString Param(const char *name) const;
    bool NeedModule() { return session.ecModuleID > 0 || SelectEcModule(session); }
    // Opens another frame of the same economy module.
    void Open(const QString &name, const Parameters &parameters, TModuleClass kind = mcOverView, TViewState state = vsView);
    void OpenEditor(const QString &command);            // nothing for an empty one; the frame loads again when the user comes back
    void LoadOnReturn() { loadsOnReturn_ = true; }      // to this frame, from another tab
    void OpenSessionReport(const TZVTreeListRow *row);  // a row of FillSessionTree
    // Starts the plug-in of each export file; what they answer comes to the module.
    void RunFileExports(int number, const QString &buttonState = {});

    static void Tell(const QString &caption, const QString &text, TMsgDlgType type = mtInformation);
    static bool Confirm(const QString &caption, const QString &question, TMsgDlgButton usual = mbYes);
    static TZVDropDownMonthCalendar *DayField(const char *name, int daysAgo);

    void showEvent(QShowEvent *event) override;

private:
    bool begun_ = false, wasShown_ = false, loadsOnReturn_ = false;
};

// Figures above a list: as high as they need, up to what leaves the list room.
TRichView *FiguresView(const char *name);
RichTable NewFigures(TRichView &view);      // headings and three columns, as wide as the figures ask: a small screen cuts none

struct FigureLine {
    QString label, value;
    int style = rtText;
};
void AddFigureHeading(const RichTable &table, int row, int column, const QString &text);
void AddFigureLines(RichWriter cell, const QList<FigureLine> &lines, int valuePara = rpRightAlign);
