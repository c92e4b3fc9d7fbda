#include "modules/lab/radiology/radiologyresult_edit.h"
#include "controls/basics.h"
#include "controls/fields/monthcalendar.h"
#include "controls/fields/typedfield.h"
#include "controls/lists/treelist.h"
#include "core/base/dates.h"
#include "modules/lab/lab_codes.h"
#include "modules/lab/lab_pages.h"
#include "modules/lab/radiology/structured_views.h"

using namespace ui;

namespace {
enum { colName, colCode, colLocation, colLocationCode, colReference, colDate, colComment, columns };
enum { examinationLevel, methodLevel, findingLevel };

bool IsNamed(const TZVTreeListRow *node) { return !node->GetText(colName).trimmed().isEmpty(); }

bool HasNamedBelow(const TZVTreeListRow *node)
{
    for (int place = 0; place < node->GetChildCount(); ++place)
        if (IsNamed(node->GetChild(place)) || HasNamedBelow(node->GetChild(place)))
            return true;
    return false;
}

void SetLocation(TZVTreeListRow *node, const QString &code)
{
    node->GetCell(colLocationCode)->SetText(code);
    node->GetCell(colLocation)->SetText(StructuredFrame::LocationCodeToText(code));
}
}

TZVRadiologyResult::TZVRadiologyResult(QWidget *owner, TZVParty *party)
    : StructuredEditor(owner, party, "ZRKRadiologyResult", false), lblRadRes(title(tr("Radiology result"))), cxTLExam(new TZVTreeList), pgcExam(new QTabWidget),
      names_{MakeField<QLineEdit>("edtExName"), MakeField<QLineEdit>("edtMethodName"), MakeField<QLineEdit>("edtFindingName")},
      codes_{MakeField<QLineEdit>("edtExCode", {}, Wide::Code), MakeField<QLineEdit>("edtMethodCode", {}, Wide::Code),
             MakeField<QLineEdit>("edtFindingCode", {}, Wide::Code)},
      cmbLocation(MakeField<QComboBox>("cmbLocation", {}, Wide::Code)), dpExDate(MakeField<TZVDropDownMonthCalendar>("dpExDate")),
      memExComment(MakeField<QPlainTextEdit>("memExComment")), memMedOpinion(MakeField<QPlainTextEdit>("memMedOpinion")),
      cmbStatus(new CodeComboBox("cmbStatus", CoEdifactCodes::Create())), HyperLbl(new TZVHyperLinkLabel)
{
    lblRadRes->setObjectName("lblRadRes");
    lblRadRes->setWordWrap(true);
    lblRadRes->setSizePolicy(QSizePolicy::Preferred, QSizePolicy::Maximum);
    HyperLbl->setObjectName("HyperLbl");
    cxTLExam->setObjectName("cxTLExam");
    ShareHeight({cxTLExam}, 6);
    ShareHeight({memMedOpinion}, 3);
    cxTLExam->SubTreeList->SetSortByHeader(false);
    cxTLExam->SubTreeList->setUniformRowHeights(false);         // or what was seen on the right is written below the left
    cxTLExam->AddColumn(tr("Name"), 160).SetAutoWidth(true);
    cxTLExam->AddColumn(tr("Code"), 70);
    cxTLExam->AddColumn(tr("Location"), 70);
    while (cxTLExam->GetColCount() < columns)
        cxTLExam->AddColumn({}, 0).SetVisible(false);
    cmbLocation->addItems(LocationTexts());
    memExComment->setMaximumHeight(48);

    // The page follows the focused node; its tab is only a heading.
    const auto addPage = [this](const QString &caption, QLayout *fields) {
        auto *const page = new QWidget;
        page->setLayout(fields);
        pgcExam->addTab(page, caption);
    };
    const auto named = [this](int level) { return row(line(tr("Name:"), names_[level]), line(tr("Code:"), codes_[level])); };
    addPage(tr("Examinations"), column(named(examinationLevel), row(line(tr("Location:"), cmbLocation), line(tr("Date:"), dpExDate)),
                                       line(tr("Comment:"), memExComment)));
    addPage(tr("Methods"), column(named(methodLevel), stretch()));
    addPage(tr("Findings"), column(named(findingLevel), stretch()));
    pgcExam->setObjectName("pgcExam");
    pgcExam->setSizePolicy(QSizePolicy::Preferred, QSizePolicy::Maximum);
    pgcExam->setFocusPolicy(Qt::NoFocus);
    pgcExam->tabBar()->setFocusPolicy(Qt::NoFocus);

    QPushButton *const btnAdd = button("btnAdd", tr("Add")), *const btnRemove = button("btnRemove", tr("Remove"));
    setLayout(areas(page(lblRadRes, above(tr("Performed examinations:"), cxTLExam), row(btnAdd, btnRemove, HyperLbl), pgcExam,
                         line(tr("Status:"), cmbStatus), line(tr("Medical opinion:"), memMedOpinion))));
    setFocusProxy(btnAdd);
    TypedField::KeepRow(cxTLExam->SubTreeList, pgcExam);
    ShowNodeFields();

    const auto writes = [this](auto write) {
        return [this, write] {
            if (TZVTreeListRow *const node = cxTLExam->GetFocusedRow(); node && !IsFilling()) {
                write(node);
                SetModified();
            }
        };
    };
    const auto into = [&](int column, QWidget *field) { return writes([=](TZVTreeListRow *node) { node->GetCell(column)->SetText(FieldText(field)); }); };
    for (const int level : {examinationLevel, methodLevel, findingLevel}) {
        on(names_[level], &QLineEdit::textChanged, this, into(colName, names_[level]));
        on(codes_[level], &QLineEdit::textChanged, this, into(colCode, codes_[level]));
    }
    on(memExComment, &QPlainTextEdit::textChanged, this, into(colComment, memExComment));
    on(cmbLocation, &QComboBox::currentIndexChanged, this,
       writes([this](TZVTreeListRow *node) { SetLocation(node, LocationIndexToCode(cmbLocation->currentIndex())); }));
    on(dpExDate, &QLineEdit::textChanged, this, writes([this](TZVTreeListRow *node) {
        node->GetCell(colDate)->SetText(dpExDate->IsDateEmpty() ? QString() : AttachmentDateText(dpExDate->GetDate()));
    }));
    Watch({cmbStatus, memMedOpinion});
    on(cxTLExam->SubTreeList, &TZVCustomcxTreeList::FocusedNodeChanged, this, [this] { ShowNodeFields(); });
    on(btnAdd, &QPushButton::clicked, this, &TZVRadiologyResult::Add);
    on(btnRemove, &QPushButton::clicked, this, &TZVRadiologyResult::Remove);
    on(HyperLbl, &TZVHyperLinkLabel::Click, this, [this] { OpenLink(*HyperLbl); });
}

void TZVRadiologyResult::ShowNodeFields()
{
    const auto filling = Filling();
    const TZVTreeListRow *const node = cxTLExam->GetFocusedRow(), *examination = node;
    while (examination && examination->GetParent())
        examination = examination->GetParent();
    const int level = node ? node->GetLevel() : examinationLevel;
    const auto text = [&](int column) { return node ? node->GetText(column) : QString(); };
    pgcExam->setEnabled(node);
    pgcExam->setTabEnabled(level, true);
    pgcExam->setCurrentIndex(level);
    for (int other = 0; other < pgcExam->count(); ++other)
        pgcExam->setTabEnabled(other, other == level);
    SetFieldValue(names_[level], text(colName));
    SetFieldValue(codes_[level], text(colCode));
    cmbLocation->setCurrentIndex(LocationCodeToIndex(text(colLocationCode)));
    dpExDate->SetDate(ReadAttachmentDate(text(colDate)));
    memExComment->setPlainText(text(colComment));
    const QString reference = examination ? examination->GetText(colReference).trimmed() : QString();
    HyperLbl->SetHtmlATag(reference);
    HyperLbl->setEnabled(!reference.isEmpty());
}

void TZVRadiologyResult::Add()
{
    TZVTreeListRow *const focused = cxTLExam->GetFocusedRow();
    TZVTreeListRow *const added = focused && focused->GetParent() ? focused->GetParent()->AddChild() : cxTLExam->AddRow();
    if (!added->GetParent())
        SetLocation(added, LocationIndexToCode(0));
    for (TZVTreeListRow *node = added; node->GetLevel() < findingLevel;)
        node = node->AddChild();
    cxTLExam->FullExpand(added);
    cxTLExam->SetSelectedRow(added->GetIndex());
    names_[added->GetLevel()]->setFocus();
}

void TZVRadiologyResult::Remove()
{
    const TZVTreeListRow *const node = cxTLExam->GetFocusedRow();
    if (!node)
        return;
    if ((node->GetChildCount() ? HasNamedBelow(node) : IsNamed(node))
        && MessageDlgCaption(tr("Delete"), tr("Do you want to remove the item "), mtConfirmation, mbYes | mbNo, {}, mbNo) != mrYes)
        return;
    const int index = node->GetIndex();
    cxTLExam->DeleteRow(index);
    cxTLExam->SetSelectedRow(std::max(0, index - 1));
    ShowNodeFields();
    SetModified();
}

void TZVRadiologyResult::Load(const QByteArray &content)
{
    const auto result = GetZRKRadiologyResult(LoadXMLBytes(content));
    cmbStatus->SetCode(result.Status());
    const auto named = [](TZVTreeListRow *node, const TXMLNode &from) {
        node->GetCell(colName)->SetText(OptionalText(from, "Name"));
        node->GetCell(colCode)->SetText(OptionalText(from, "Code"));
        return node;
    };
    for (const auto examination : result.PerformedExamination()) {
        TZVTreeListRow *const node = named(cxTLExam->AddRow(), examination);
        SetLocation(node, examination.HasChild("Location") ? examination.Location() : LocationIndexToCode(0));
        if (!IsAnew())
            node->GetCell(colDate)->SetText(AttachmentDateText(ReadAttachmentDate(examination.Date())));
        node->GetCell(colComment)->SetText(examination.Comment());
        node->GetCell(colReference)->SetText(examination.ExamninationReference());
        for (const auto method : examination.Method()) {
            TZVTreeListRow *const below = named(node->AddChild(), method);
            for (const TXMLNode finding : method.Findings())
                named(below->AddChild(), finding);
        }
    }
    cxTLExam->FullExpand();
    memMedOpinion->setPlainText(result.MedicalOpinion());
    cxTLExam->SetSelectedRow(0);
    ShowNodeFields();
}

bool TZVRadiologyResult::HasContent() const
{
    for (const TZVTreeListRow *node = cxTLExam->GetRow(0); node; node = node->GetNext())
        if (!node->GetParent() && IsNamed(node))
            return true;
    return !memMedOpinion->toPlainText().trimmed().isEmpty();
}

// A node without a name is left out, and would take its code, its comment and what stands below it along.
bool TZVRadiologyResult::CanSave(QString &message, bool &show)
{
    message = tr("Save not allowed, data is missing");
    show = true;
    for (const TZVTreeListRow *node = cxTLExam->GetRow(0); node; node = node->GetNext())
        if (!IsNamed(node) && (HasNamedBelow(node) || !(node->GetText(colCode) + node->GetText(colComment)).trimmed().isEmpty())) {
            cxTLExam->SetSelectedRow(node->GetIndex());
            Refuse(names_[node->GetLevel()]);
            return false;
        }
    return true;
}

RadiologyResult::TXMLZRKRadiologyResultType TZVRadiologyResult::Written(bool withNameless) const
{
    const auto result = NewZRKRadiologyResult();
    result.OwnerDocument().SetEncoding("UTF-8");
    if (const QString status = cmbStatus->GetCode(); !status.isEmpty())
        result.SetStatus(status);
    RadiologyResult::TXMLPerformedExamination examination;
    RadiologyResult::TXMLMethod method;
    for (const TZVTreeListRow *node = cxTLExam->GetRow(0); node; node = node->GetNext()) {
        bool isLeftOut = false;
        for (const TZVTreeListRow *above = node; above && !withNameless; above = above->GetParent())
            isLeftOut |= !IsNamed(above);
        if (isLeftOut)
            continue;
        const int level = node->GetLevel();
        const TXMLNode to = level == examinationLevel ? TXMLNode(examination = result.PerformedExamination().Add())
                            : level == methodLevel    ? TXMLNode(method = examination.Method().Add()) : TXMLNode(method.Findings().Add());
        const auto write = [&](const char *name, const QString &text) {
            if (!text.trimmed().isEmpty())
                to.Child(name).SetNodeText(text.trimmed());
        };
        write("Name", node->GetText(colName));
        write("Code", node->GetText(colCode));
        if (level != examinationLevel)
            continue;
        examination.SetLocation(node->GetText(colLocationCode));
        write("Date", DateTimeToXML(ReadAttachmentDate(node->GetText(colDate))));
        write("Comment", node->GetText(colComment));
        write("ExamninationReference", node->GetText(colReference));
    }
    if (const QString opinion = FieldText(memMedOpinion); !opinion.trimmed().isEmpty())
        result.SetMedicalOpinion(opinion);
    return result;
}

void TZVRadiologyResult::Print()
{
    PrintRadiologyResult(*this, Written(true));
}

#include "moc_radiologyresult_edit.cpp"
