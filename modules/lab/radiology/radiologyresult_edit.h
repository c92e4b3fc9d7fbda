#pragma once
#include "formats/xml/radiologyresult.h"
#include "modules/lab/radiology/structured.h"

class CodeComboBox;
class TZVTreeListRow;

// Examinations with their methods and findings in a tree. What is typed goes to the focused node at once, so nothing waits to be stored.
class TZVRadiologyResult : public StructuredEditor {
    Q_OBJECT

public:
    TZVRadiologyResult(QWidget *owner, TZVParty *party);

    bool FillsWorkspace() const override { return false; }
    QString GetExtension() const override { return "~R2"; }
    QByteArray SaveToStream() override { return HasContent() ? Written(false).OwnerDocument().Bytes() : QByteArray(); }
    bool CanSave(QString &message, bool &show) override;
    bool CanSend() const override { return StructuredEditor::CanSend() && HasContent(); }
    void SetAddressText(const QString &text) override { lblRadRes->setText(WithAddress(tr("Radiology result"), text)); }
    void Print() override;

private:
    void Load(const QByteArray &content) override;
    bool HasContent() const;
    RadiologyResult::TXMLZRKRadiologyResultType Written(bool withNameless) const;
    void ShowNodeFields();
    void Add();
    void Remove();

    QLabel *const lblRadRes;
    TZVTreeList *const cxTLExam;
    QTabWidget *const pgcExam;
    std::array<QLineEdit *, 3> names_, codes_;          // by level
    QComboBox *const cmbLocation;
    TZVDropDownMonthCalendar *const dpExDate;
    QPlainTextEdit *const memExComment, *const memMedOpinion;
    CodeComboBox *const cmbStatus;
    TZVHyperLinkLabel *const HyperLbl;
};
