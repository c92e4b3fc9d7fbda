#pragma once
#include "controls/fields/choicebox.h"
#include "controls/layout.h"
#include "controls/lists/treelist.h"
#include "modules/lab/lab_records.h"

class TZVDropDownMonthCalendar;
class TZVParty;

// Pieces that the forms of orders and results have in common.

TZVTreeList *FramedList(const char *name);              // its rows stay in the order in which they were added
QWidget *TabPage(QLayout *contents);
QFormLayout *CompactForm(ui::Items rows);               // for a narrow pane: its captions take only the room that they need
QLabel *OneLine(const char *name);                      // a value that never wraps, so that the lists keep their height
ui::Item TwoLines(const ui::Item &memo);
void OnKeys(const TZVTreeList *list, const QList<int> &keys, std::function<void()> handler);        // with no other key held
void HoldCells(const TZVTreeList &list);                // after Delete: letters do not go into the row that stands there now
QString CostText(Amount cost);                          // empty unless it costs something
void NeedDay(const TZVDropDownMonthCalendar *day, QWidget *time);       // a time of no day is not stored, so it cannot be typed

// One of the unit's users, at first the one for whom the party works.
class LabUserBox : public ChoiceBox {
public:
    explicit LabUserBox(const char *name);
    void LoadUsers(const TZVParty &party);
    void SelectUser(UserDataID user);                   // also one who has left; none: nobody
    UserDataID GetUser() const;                         // as he is now
};

// What the patient takes. Down in the last row gives one more; Modified tells of a change.
class LabMedicationGrid : public TZVTreeList {
    Q_OBJECT

public:
    LabMedicationGrid(const QString &startCaption, const QString &endCaption);
    void Show(const std::vector<LabMedication> &medication);
    std::vector<LabMedication> Read() const;            // the rows in which something is written
    bool CheckDates();                                  // false: its page has been brought to the front
};

// Who gets a copy of the answer: a list, and the address of the chosen one.
class LabCopyToPage : public QWidget {
    Q_OBJECT

public:
    LabCopyToPage();
    void Show(const Recordset &receivers);
    std::vector<LabCopyTo> Read() const;                // those in which something is written

signals:
    void Modified();

private:
    void Append(LabCopyTo receiver);
    void ShowCurrent();
    void StoreCurrent();
    void btnCopyToAddrClick();
    void btnCopyToRemClick();

    TZVTreeList *const cxtlCopyTo = FramedList("cxtlCopyTo");
    QPushButton *const btnCopyToAddr, *const btnCopyToRem;
    Bind<LabCopyTo> bind_;
    std::vector<LabCopyTo> receivers_;
    bool storing_ = false;
};
