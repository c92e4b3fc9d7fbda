#pragma once
#include "controls/layout.h"
#include "controls/richtext/copiedtext.h"
#include "formats/xml/attachmentdata.h"
#include "frames/framediagnosis.h"

class TppComponent;
class TZVReport;

// The patient's diagnoses in a field of a form; its text is the value.
class TZVDiagnosPicker : public DiagnosisCombo {
    Q_OBJECT

public:
    TZVDiagnosPicker();
    void LoadDiagnoses(const TZVParty *party);          // without one the list stays empty
};

// A memo that takes no more lines than it can show.
class TZVFixMemo : public PlainMemo {
    Q_OBJECT

public:
    explicit TZVFixMemo(QWidget *parent = nullptr);
    void Load(const QString &text);                     // whole, also where this computer's font needs more lines for it

private:
    QList<int> LineStarts() const;
    void LimitLines();
    int loadedLines_ = 0;
    bool limiting_ = false;
    struct Change {
        int place = 0, removed = 0, added = 0;
    } last_;
};

// A form of the report engine as pages of input fields, which stand where the template's components do.
class TfrZVDocForm : public QWidget {
    Q_OBJECT

public:
    // The report outlives it. "values" is what SaveValues has answered before, or nothing.
    TfrZVDocForm(TZVReport &report, const TZVParty *party, const QString &values, QWidget *parent = nullptr);

    QString SaveValues();               // into the template's components; answers them as "AttachmentData"
    void PrintForm();
    QByteArray Archive();               // the pages as they print now, after SaveValues
    void RefreshDataFields();
    QString DataTexts() const;          // what stands in these fields
    void BeginAnew();                   // the texts stay; what was dated or ticked becomes that of a new form
    ui::Changes Changes;                // of its inputs

protected:
    bool eventFilter(QObject *object, QEvent *event) override;

private:
    struct Control {
        TppComponent *component;
        QWidget *widget;
        int page;                       // 0 the report itself, then its subreports
    };
    void BuildPage(const TppComponent &report, int page);
    QWidget *MakeInput(TppComponent &component, const std::optional<QString> &stored, QRect &place);
    QWidget *MakeShown(TppComponent &component);
    std::optional<QString> GetStoredValue(const QString &name, int page, qsizetype namesakesBefore) const;

    TZVReport &report_;
    const TZVParty *const party_;
    QTabWidget *const PageControl1;
    std::optional<AttachmentData::TXMLAttachmentDataType> stored_;
    QList<Control> inputs_, dataFields_;
    int pageCount_ = 0;
};

// For the administrator who tries a form: see FormInputHook.
void ShowFormInTestWindow(QDialog &window, TZVReport &report);
