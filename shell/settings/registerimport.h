#pragma once
#include "controls/resizeform.h"
#include "formats/registers/zrkdata.h"

constexpr int allRegisters = 0;             // in a set of kinds: whatever stands in the file

struct TRegisterItem {
    TXMLNode node;
    QString name;
    int index = 0;                          // among all child nodes of "Data"
    int kind = 0;
};

// Loads a register file, checks it against the schema and lists the registers of the wanted kinds. A file that fails is reported
// to the user and changes nothing.
class TZVRegisterImport {
    Q_DECLARE_TR_FUNCTIONS(TZVRegisterImport)

public:
    QString resourceFolder;                 // of the resource library, with a separator at the end

    void SetRegisters(const QSet<int> &kinds);
    bool LoadFromFile(const QString &fileName);
    bool LoadFromDocument(const ZRKData::TXMLZRKData &root);
    int ItemCount() const { return int(items_.size()); }
    const TRegisterItem &Item(int index) const { return items_.at(index); }
    static int RegisterKind(const QString &tag);        // 1 for any that has none of its own

private:
    void BuildItems();

    ZRKData::TXMLZRKData document_;
    QSet<int> kinds_{allRegisters};
    QList<TRegisterItem> items_;
};

// The user chooses a file and ticks registers in it; each is handed to the feature that opened the dialog. mrOk after an import.
class TZVRegImport : public TZVResizeForm {
    Q_OBJECT

public:
    explicit TZVRegImport(QWidget *owner = nullptr);

    // The caption under which a register is offered; without one it is listed under its tag and cannot be chosen.
    std::function<QString(const TXMLNode &element, int kind)> onGetCaption;
    std::function<void(const TXMLNode &element, int kind)> onImport;

    void SetRegisters(const QSet<int> &kinds) { importer_.SetRegisters(kinds); }
    void SetResourceFolder(const QString &folder) { importer_.resourceFolder = folder; }
    void SetSingleSelection(bool on) { singleSelection_ = on; }

private:
    void ChooseFile();
    void FillRegisters();
    void RegisterTicked(QListWidgetItem *line);
    void Import();

    TZVRegisterImport importer_;
    QLineEdit *EditFile;
    QListWidget *lbRegister;
    QPushButton *btnImport;
    bool singleSelection_ = false;
};
