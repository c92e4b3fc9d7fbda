#pragma once
#include "controls/resizeform.h"
#include "core/base/recordset.h"

// A list whose entries carry a number beside their text.
class EcIdList : public QListWidget {
    Q_OBJECT

public:
    using Entries = QList<std::pair<QString, int>>;
    static Entries Read(Recordset rows, const char *text, const char *id);

    explicit EcIdList(const char *name, int lines = 8);

    void Add(const QString &text, int id);
    void Set(const Entries &entries);
    Entries All() const;
    Entries Selected() const;
    QList<int> Ids() const;
    QStringList Texts() const;
    std::optional<std::pair<QString, int>> Current() const;
    void RemoveCurrent();               // the entry above it becomes the current one

    QSize sizeHint() const override;
    QSize minimumSizeHint() const override;

signals:
    void DeletePressed();

protected:
    void keyPressEvent(QKeyEvent *event) override;

private:
    const int lines_;
};

class EcReportForm : public TZVResizeForm {
    Q_OBJECT

protected:
    EcReportForm(const char *name, const QString &caption);
    QLayout *ButtonRow(const std::function<bool()> &onOK = {});         // when that answers false the dialog stays open
};

// Offers what the caller's list does not hold yet.
class EcAddForm : public EcReportForm {
    Q_OBJECT

public:
    EcIdList::Entries Chosen() const { return list_->Selected(); }

protected:
    EcAddForm(const char *name, const QString &caption, const char *listName, const QList<int> &taken);
    void Offer(const QString &text, int id);

    EcIdList *const list_;
    const QList<int> taken_;
};

class TFormAddItem : public EcAddForm {
    Q_OBJECT
public:
    TFormAddItem(const Recordset &items, Recordset itemTypes, const QList<int> &taken);
};

class TFormAddEcArticle : public EcAddForm {
    Q_OBJECT
public:
    TFormAddEcArticle(const Recordset &articles, const QList<int> &taken);
};

class TFormAddPaymentType : public EcAddForm {
    Q_OBJECT
public:
    explicit TFormAddPaymentType(const QList<int> &taken);
};

// Two lists, and entries go from one to the other.
class EcTwoListForm : public EcReportForm {
    Q_OBJECT

public:
    EcIdList *const ListBoxAll, *const ListBoxSelected;

protected:
    EcTwoListForm(const char *name, const QString &caption, const char *allName = "ListBoxAll", const char *selectedName = "ListBoxSelected");
    QLayout *Lists(const QString &allLabel, const QString &selectedLabel, const QString &deleteAll);

    virtual void Select();
    virtual void Unselect();
    virtual void DeleteAll() { ListBoxSelected->clear(); }
};

class TFormSelectStates : public EcTwoListForm {
    Q_OBJECT
public:
    TFormSelectStates(Recordset states, const QStringList &selected);
};

class TFormSelectItems : public EcTwoListForm {
    Q_OBJECT

public:
    TFormSelectItems(const QString &caption, const QString &allLabel, const QString &selectedLabel, const EcIdList::Entries &all,
                     const EcIdList::Entries &selected);

private:
    void DeleteAll() override;
};

class TFormSelectUsers : public EcTwoListForm {
    Q_OBJECT

public:
    TFormSelectUsers(const QString &caption, const QString &selectedLabel, const Recordset &units, const EcIdList::Entries &selected);

private:
    void Select() override;
    void Unselect() override { ListBoxSelected->RemoveCurrent(); }
};

// "No print definition" and the printouts of reports or of lists; each carries its ReportDefID.
void FillPrintDefinitions(QComboBox *combo, int ecReportType);
void SelectPrintDefinition(QComboBox *combo, int reportDefID);
