#pragma once
#include "modules/lab/lab_records.h"

class RichWriter;
class TZVParty;
class TfrmDataRowPreViewRich;

// One version of a result with all that it holds. Texts and images of its analyses can be folded away.
class TViewResult : public QWidget {
    Q_OBJECT

public:
    TViewResult(TZVParty *party, DataRowID id, int version = -1);       // throws for another patient's

    TfrmDataRowPreViewRich *const PreView;
    const Recordset &Head() const { return head_; }
    const LabResult &Result() const { return result_; }
    void Show(DataRowID id, int version);               // also in place of the version before
    bool Print(bool direct);            // true only when it was printed

protected:
    bool eventFilter(QObject *object, QEvent *event) override;

private:
    struct Sheet;
    void Load();
    void Write(const Sheet &sheet) const;
    void WriteAnalysis(const Sheet &sheet, const TAnaResultRec &analysis, int &attachment) const;
    void Jump(int attachment);
    QScrollArea *ScrollBox() const;

    TZVParty *const party_;
    Recordset head_;
    LabResult result_;
    QSet<int> folded_;                  // attachments, counted from 1
    QPoint grabbed_;
};

// "Simple mode" and "Full mode" below a button that does nothing else.
void OfferResultModes(QToolBar *bar, QAction *button, const char *simpleName, const char *fullName, const std::function<void(QString parameters)> &open);

bool HasTimeSerie();
QString AnalysisNamesXml(QStringList names);            // sorted, each once
QString AnalysisNamesXml(DataRowID result);
void OpenTimeSerie(class TZVModuleFrame &frame, const QString &namesXml);       // nothing without names
