#include "frames/framediagnosis.h"
#include "controls/layout.h"
#include "controls/lists/celltext.h"
#include "controls/lists/treelist.h"
#include "controls/richtext/copiedtext.h"
#include "controls/style.h"
#include "core/base/dates.h"

namespace {
// Date, code and name stand in columns, each as wide as its longest text.
class DiagnosisPainter : public QStyledItemDelegate {
public:
    explicit DiagnosisPainter(DiagnosisCombo *combo) : QStyledItemDelegate(combo), combo_(combo) {}

    void paint(QPainter *painter, const QStyleOptionViewItem &given, const QModelIndex &index) const override
    {
        QStyleOptionViewItem option = given;
        initStyleOption(&option, index);
        option.text.clear();
        combo_->style()->drawControl(QStyle::CE_ItemViewItem, &option, painter, option.widget);
        const TPatDiaRec item = combo_->Items().value(index.row());
        painter->save();
        painter->setFont(item.kind == TPatDiaRec::Heading ? TextFont(TextStyle::Bold) : combo_->font());
        painter->setPen(option.palette.color(option.state & QStyle::State_Selected ? QPalette::HighlightedText : QPalette::Text));
        const auto write = [&](int left, const QString &text) {
            PaintCellText(painter, combo_->view()->viewport(), option.rect.adjusted(left, 0, 0, 0), Qt::AlignLeft, text);
        };
        const auto [code, name] = Columns();
        write(gap, item.kind > TPatDiaRec::Diagnosis ? item.caption : combo_->NoDateInCombo ? QString() : item.date);
        write(code, item.code);
        write(name, item.name);
        painter->restore();
    }

    QSize sizeHint(const QStyleOptionViewItem &option, const QModelIndex &index) const override
    {
        const TPatDiaRec item = combo_->Items().value(index.row());
        const int left = item.kind > TPatDiaRec::Diagnosis ? gap : Columns().second;
        return {left + combo_->fontMetrics().horizontalAdvance(item.caption + item.name) + gap, QStyledItemDelegate::sizeHint(option, index).height()};
    }

private:
    // Where the code begins, and where the name.
    std::pair<int, int> Columns() const
    {
        if (measured_ != combo_->Items().size()) {
            measured_ = combo_->Items().size();
            for (const TPatDiaRec &item : combo_->Items()) {
                date_ = std::max(date_, combo_->fontMetrics().horizontalAdvance(item.date));
                code_ = std::max(code_, combo_->fontMetrics().horizontalAdvance(item.code));
            }
        }
        const int code = combo_->NoDateInCombo ? gap : gap + date_ + gap;
        return {code, code + code_ + gap};
    }

    static constexpr int gap = 8;
    const DiagnosisCombo *const combo_;
    mutable qsizetype measured_ = 0;
    mutable int date_ = 0, code_ = 0;
};
}

DiagnosisCombo::DiagnosisCombo(QWidget *parent) : ChoiceBox(parent)
{
    AllowTyping(this);
    // Qt would choose the first item with the text of the box when the focus leaves it, and that one can have another code.
    disconnect(lineEdit(), &QLineEdit::editingFinished, this, nullptr);
    setMaxVisibleItems(16);
    setItemDelegate(new DiagnosisPainter(this));
    setSizeAdjustPolicy(AdjustToMinimumContentsLengthWithIcon);
    setMinimumContentsLength(30);
    setSizePolicy(QSizePolicy::Expanding, QSizePolicy::Fixed);
}

void DiagnosisCombo::Load(const PatientDiagnoses &diagnoses, const QString &prompt)
{
    const QSignalBlocker quiet(this);
    const QString text = currentText();
    AddItem({.caption = prompt, .kind = TPatDiaRec::Prompt});
    AddSection(tr("Chronic diagnoses"), diagnoses.chronic, diagnoses.chronicSub);
    AddSection(tr("Contact diagnoses"), diagnoses.contact, diagnoses.contactSub);
    if (isEditable())
        setEditText(text);
}

void DiagnosisCombo::AddSection(const QString &heading, Recordset diagnoses, Recordset further)
{
    if (diagnoses.IsEmpty())
        return;
    AddItem({.caption = heading, .kind = TPatDiaRec::Heading});
    for (diagnoses.First(); !diagnoses.Eof(); diagnoses.Next()) {
        const auto id = diagnoses.Get<DataRowID>("DataRowID");
        AddItem({.date = DateToDisplayString(false, diagnoses.Date("DataDate")), .code = diagnoses.Text("Code").trimmed(),
                 .name = diagnoses.Text("Name").trimmed(), .id = id});
        for (further.First(); !further.Eof(); further.Next())
            if (further.Int("DataRowID") == id.value)
                AddItem({.code = further.Text("Code").trimmed(), .name = further.Text("Name").trimmed(), .kind = TPatDiaRec::SubDiagnosis, .id = id});
    }
}

void DiagnosisCombo::AddItem(const TPatDiaRec &item)
{
    items_ << item;
    addItem(item.kind > TPatDiaRec::Diagnosis ? item.caption : ShowCode && !item.code.isEmpty() ? item.code + " - " + item.name : item.name);
}

// Diagnoses often differ in their last words only.
bool IsNameOfAnother(const QString &name, const QString &code, const QList<TPatDiaRec> &known)
{
    bool isOfAnother = false;
    for (const TPatDiaRec &diagnosis : known) {
        if (diagnosis.name != name)
            continue;
        if (code.startsWith(diagnosis.code, Qt::CaseInsensitive) || diagnosis.code.startsWith(code, Qt::CaseInsensitive))
            return false;
        isOfAnother = true;
    }
    return isOfAnother;
}

void ClearNameOfAnother(QLineEdit *name, const QString &code, const QList<TPatDiaRec> &known)
{
    if (!name->isModified() && IsNameOfAnother(name->text(), code, known))
        name->clear();
}

void ClearNamesOfOthers(TZVTreeList *list, int codes, int names)
{
    on(list, &TZVTreeList::CellEdited, list, [=](TZVTreeListRow *row, int column, const QString &before) {
        if (column == names)
            row->SetObject(TPatDiaRec());               // his own words
        if (column != codes)
            return;
        if (!row->GetObject().has_value())
            row->SetObject(TPatDiaRec{.code = before, .name = row->GetText(names)});
        if (IsNameOfAnother(row->GetText(names), row->GetText(codes), {std::any_cast<TPatDiaRec>(row->GetObject())}))
            row->GetCell(names)->SetText({});
    });
}

bool HasLostName(const TZVTreeListRow &row, int names)
{
    return row.GetText(names).isEmpty() && row.GetObject().has_value() && !std::any_cast<TPatDiaRec>(row.GetObject()).name.isEmpty();
}

TFrameDiagnosis::TFrameDiagnosis(QWidget *parent)
    : QWidget(parent), EditDiagnosisCode(static_cast<QLineEdit *>(ui::MakeField("edtCode", {}, QMetaType::fromType<QString>(), ui::Wide::Code))),
      ComboDiagnosis(new DiagnosisCombo)
{
    using namespace ui;
    EditDiagnosisCode->setObjectName("EditDiagnosisCode");
    ComboDiagnosis->setObjectName("ComboDiagnosis");
    auto *const fields = new QHBoxLayout(this);
    fields->setContentsMargins(0, 0, 0, 0);
    fields->addLayout(above(tr("Diagnosiscode"), EditDiagnosisCode).layout);
    fields->addLayout(above(tr("Diagnosis"), ComboDiagnosis).layout, 1);
    setFocusProxy(EditDiagnosisCode);
    on(ComboDiagnosis, &QComboBox::activated, this, &TFrameDiagnosis::Choose);
}

void TFrameDiagnosis::Choose()
{
    EditDiagnosisCode->setText(GetDiagnosisCode());
    ComboDiagnosis->setEditText(GetDiagnosisText());
    emit Chosen();
}

TFormGetPatDia::TFormGetPatDia(QWidget *owner) : TZVStoredPosForm(owner, "FormGetPatDia"), FrameDiagnosis1(new TFrameDiagnosis)
{
    using namespace ui;
    setWindowTitle(tr("Patients diagnosis"));
    FrameDiagnosis1->EditDiagnosisCode->setReadOnly(true);
    FrameDiagnosis1->ComboDiagnosis->setEditable(false);
    setLayout(column(FrameDiagnosis1, stretch(),
                     ButtonRow({.onHelp = [] {}, .okName = "ButtonOK", .cancelName = "ButtonCancel", .helpName = "ButtonHelp"})));
    FrameDiagnosis1->ComboDiagnosis->setFocus();
    // Prompt and headings are no diagnoses, though the arrow keys pass them.
    auto *const ok = findChild<QPushButton *>("ButtonOK");
    ok->setEnabled(false);
    on(FrameDiagnosis1->ComboDiagnosis, &QComboBox::currentIndexChanged, this,
       [=, this](int index) { ok->setEnabled(index >= 0 && FrameDiagnosis1->ComboDiagnosis->Items()[index].kind <= TPatDiaRec::Diagnosis); });
}

#include "moc_framediagnosis.cpp"
