#pragma once
#include "core/base/recordset.h"
#include "framework/storedposform.h"

class TZVParty;
class TZVTreeList;

// The "Print" list: which of a report item's printouts.
class TZVReportDialog : public TZVStoredPosForm {
    Q_OBJECT

public:
    TZVReportDialog();
    void AddReport(int reportDef, const QString &name);
    void SetDesignVisible(bool on) { btnDesign_->setVisible(on); }
    void SetPrintHandler(std::function<void(int reportDef, const QString &name)> handler) { print_ = std::move(handler); }      // the dialog is still open

private:
    std::function<void(int, const QString &)> print_;
    QListWidget *lbReportList_;
    QPushButton *btnDesign_;
};

// Where system administrators keep the printouts of a report item, or the forms of documents.
class TZVReportAdminDialog : public TZVStoredPosForm {
    Q_OBJECT

public:
    enum Mode { Forms, Printouts };
    // Designs a record's template and hands it back, or, without a place for it, prints the record. Number 0 is a new one. A template
    // that comes back empty could not be designed.
    using Handler = std::function<void(int id, const QString &caption, bool hideDesign, QByteArray *designed)>;

    TZVReportAdminDialog(const TZVParty &party, Mode mode, const QString &reportName, Handler handler);

private:
    struct Entry {
        int id = 0;
        QString name;
        bool active = false;
    };
    void Load(int selected);
    void Select(int index);
    Entry Current() const;
    Recordset Find(int id) const;                       // without a row for one that is gone
    Recordset Read(int id) const;                       // throws for it
    void Save(const Recordset &record) const;
    void AddDesigned(const QString &name, bool active, const QByteArray &designed) const;
    void Design();
    void Edit();
    void AddNew(const Entry &model);
    void Delete();

    const TZVParty &party_;
    const Mode mode_;
    const QString reportName_;
    const Handler handler_;
    TZVTreeList *lvRepo_;
    QList<Entry> entries_;
    QList<QPushButton *> forEntry_;
    QCheckBox *cbxHideInactive_;
};

// Asks whether to save what the designer has given back, and does it; true when it is stored.
bool SaveDesigned(QObject *owner, const QByteArray &designed, const std::function<void()> &save);

// Name and state of a printout or form.
class TZVRepoPropDlg : public TZVStoredPosForm {
    Q_OBJECT

public:
    TZVRepoPropDlg(QWidget *owner, const QString &name, bool active);
    QString GetName() const { return edtRepoName_->text().trimmed(); }
    bool GetActive() const { return cbxActive_->isChecked(); }

private:
    QLineEdit *edtRepoName_;
    QCheckBox *cbxActive_;
};
