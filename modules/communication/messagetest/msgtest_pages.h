#pragma once
#include "controls/layout.h"
#include "controls/lists/treelist.h"

class TZVFrame;
class TZVFramesetContainer;
class TZVParty;

// The pages of the test frame that need nothing of its log. Only developers see them, so their texts are not translated.
QWidget *MakeCommandStringPage(TZVFrame &frame);
QWidget *MakeDefinedCommandsPage(TZVFrame &frame, QLineEdit *command);
QWidget *MakeRunListPage(TZVFrame &frame);
QWidget *MakeDivPage(TZVFrame &frame, QLineEdit *command);
QWidget *MakeTestSettingsPage();
QWidget *MakeActionsPage(TZVFrame &frame);
QWidget *MakeImagesPage(TZVFrame &frame);
QWidget *MakeModulesPage(TZVFrame &frame);

// What they are made of.
QPushButton *TestButton(const char *name, const QString &caption, std::function<void()> click);
QLineEdit *TestEdit(const char *name, const QString &text = {}, ui::Wide width = ui::Wide::Choice);
QCheckBox *TestBox(const char *name, const QString &caption, bool checked = false);
QComboBox *TestChoice(const char *name, const QStringList &items);
QComboBox *ModuleChoice(const char *name);              // every module number by its name, "miTest" chosen
TZVTreeList *TestList(const char *name, const QList<std::pair<QString, int>> &columns);
TZVTreeListRow *FillTestRow(TZVTreeListRow *row, const QStringList &texts);
