#include "modules/cases_groups/procedures/measure_picker.h"
#include "controls/imagelists.h"
#include "controls/lists/fillanew.h"
#include "controls/lists/rowmodel.h"
#include "controls/lists/selectfound.h"
#include "controls/pane.h"
#include "core/facade/group.h"
#include "core/session/ask.h"
#include "modules/cases_groups/formparts.h"

using namespace ui;

namespace {
enum { pageFind, pageRegister };
constexpr int imageFolder = 0, imageItem = 3, topFolder = -1;

MeasureChoice ChoiceOf(const Recordset &row)
{
    return {row.Text("Code").trimmed(), row.Text("Name"), row.Int("MeasureListId")};
}

void ShowChoice(TZVTreeListRow *row, const MeasureChoice &choice, bool canBeTaken)
{
    row->GetCell(0)->SetText(choice.name);
    row->GetCell(1)->SetText(choice.code);
    if (canBeTaken)
        row->SetObject(choice);
}

QList<MeasureChoice> ByName(const QList<MeasureChoice> &choices)
{
    std::vector<QString> names;
    for (const MeasureChoice &choice : choices)
        names.push_back(choice.name);
    QList<MeasureChoice> sorted;
    for (const int place : OrderOfTexts(names))
        sorted << choices[place];
    return sorted;
}
}

TfrMeasure::TfrMeasure(CaseBookID caseBook, const MeasureChoice &preset)
    : btnSeek(button("btnSeek", tr("Find"))), cbMeasureLists(MakeField<QComboBox>("cbMeasureLists", {}, Wide::LongChoice)), pgcMeasure(new QTabWidget),
      edtMSeek(MakeField<QLineEdit>("edtMSeek", {}, Wide::Page)), cbFulltextSearch(MakeField<QCheckBox>("cbFulltextSearch", tr("Freetext search"))),
      cxgMeasure(MakePlainList("cxgMeasure", tr("Name"))), cxtlMeasureFolder(MakePlainList("cxtlMeasureFolder", tr("Name"))),
      memMeasureFullName(MakeField<QPlainTextEdit>("memMeasureFullName")), preset_(preset)
{
    pgcMeasure->setObjectName("pgcMeasure");
    edtMSeek->setAccessibleName(tr("Find"));
    edtMSeek->installEventFilter(this);
    btnSeek->setEnabled(false);
    cbFulltextSearch->setChecked(true);
    memMeasureFullName->setReadOnly(true);
    memMeasureFullName->setFocusPolicy(Qt::ClickFocus);
    LimitToLines(memMeasureFullName, 2);
    cxtlMeasureFolder->SetImages(&ZVImageModule().Measure_Edit16);
    for (TZVTreeList *const list : {cxgMeasure, cxtlMeasureFolder}) {
        list->AddColumn(tr("Code"), 70);
        list->setSizePolicy(QSizePolicy::Expanding, QSizePolicy::Expanding);
        on(list->SubTreeList, &TZVCustomcxTreeList::FocusedNodeChanged, this, [this] { UpdateSelection(); });
        on(list->SubTreeList, &TZVCustomcxTreeList::RowDblClick, this, [this] {
            if (!Focused().name.isEmpty())
                emit Chosen();
        });
    }
    pgcMeasure->addTab(pane(column(row(edtMSeek, btnSeek), cbFulltextSearch, above(tr("Searchresults:"), cxgMeasure))), tr("&Find"));
    pgcMeasure->addTab(pane(column(cxtlMeasureFolder)), tr("&Register"));
    QLayout *const all = column(line(tr("R&egister:"), cbMeasureLists), pgcMeasure, memMeasureFullName);
    all->setContentsMargins(0, 0, 0, 0);
    setLayout(all);
    setFocusProxy(edtMSeek);

    // Walking through the registers with the arrow keys does not read each of them.
    Timer1.setSingleShot(true);
    Timer1.setInterval(500);
    on(&Timer1, &QTimer::timeout, this, [this] { LoadFolders(); });
    on(cbMeasureLists, &QComboBox::activated, this, [this] {
        if (!Timer1.isActive())
            Timer1.start();
    });
    on(pgcMeasure, &QTabWidget::currentChanged, this, [this](int page) {
        page == pageFind ? edtMSeek->setFocus() : cxtlMeasureFolder->setFocus();
        UpdateSelection();
    });
    on(edtMSeek, &QLineEdit::textChanged, this, [this](const QString &text) {
        btnSeek->setEnabled(!text.isEmpty());
        FindAnew(*cxgMeasure, [] {});           // or "Add" would take the former procedure
        emit Changed();
    });
    on(btnSeek, &QPushButton::clicked, this, [this] { Seek(); });
    on(cxtlMeasureFolder->SubTreeList, &TZVCustomcxTreeList::Expanding, this, [this](TZVTreeListRow *folder, bool &) {
        if (folder->GetChildCount())
            return;
        const UpdateLock lock(cxtlMeasureFolder);
        AddItems(folder, folder->GetData());
    });

    Recordset lists = Ask(&IGroup::GetMeasureLists, caseBook);
    lists.SetFilter("Active = TRUE");
    lists.SetFiltered(true);
    FillChoice(cbMeasureLists, lists, "Name", "MeasureListId");
    cbMeasureLists->setCurrentIndex(std::max(0, cbMeasureLists->findData(preset.listID)));
    if (lists.IsEmpty()) {
        pgcMeasure->setCurrentIndex(pageRegister);
        setEnabled(false);
        return;
    }
    LoadFolders();
    if (!preset.name.isEmpty())
        ShowFound({preset});
}

bool TfrMeasure::eventFilter(QObject *object, QEvent *event)
{
    if (event->type() == QEvent::FocusIn || event->type() == QEvent::FocusOut)
        emit Changed();
    return QWidget::eventFilter(object, event);
}

bool TfrMeasure::IsSeeking() const
{
    return edtMSeek->hasFocus() && !edtMSeek->text().isEmpty();
}

void TfrMeasure::LoadFolders()
{
    const WaitCursor wait;
    items_ = Ask(&IGroup::GetMeasureFolders, ChosenNumber(cbMeasureLists));
    below_.clear();
    const int parent = items_.Field(u"ParentMeasureItemId");
    for (int row = 0; row < items_.RowCount(); ++row)
        below_[items_.ValueAt(row, parent).toInt()] << row + 1;
    const UpdateLock lock(cxtlMeasureFolder);
    cxtlMeasureFolder->Clear();
    AddItems(nullptr, topFolder);
    cxtlMeasureFolder->SetSelectedRow(0);
}

void TfrMeasure::AddItems(TZVTreeListRow *folder, int parent)
{
    const QList<int> rows = below_.value(parent);
    std::vector<QString> names;
    for (const int name = items_.Field(u"Name"); const int row : rows)
        names.push_back(items_.ValueAt(row - 1, name).toString());
    for (const int place : OrderOfTexts(names)) {
        items_.MoveTo(rows[place]);
        TZVTreeListRow *const row = folder ? folder->AddChild() : cxtlMeasureFolder->AddRow();
        const bool isFolder = items_.Bool("Folder");
        ShowChoice(row, ChoiceOf(items_), !isFolder);
        row->GetCell(0)->SetImageIndex(isFolder ? imageFolder : imageItem);
        row->SetData(items_.Int("MeasureItemId"));
        row->SetHasChildren(below_.contains(row->GetData()));
    }
}

// The first word is tried as a code, and what follows it narrows the names; only then is all of it a name.
void TfrMeasure::Seek()
{
    const WaitCursor wait;
    const bool freeText = cbFulltextSearch->isChecked();
    const auto search = [&](const QString &code, const QString &name) {
        return Ask(&IGroup::SearchMeasures, ChosenNumber(cbMeasureLists), code, name, freeText ? -1 : 0);
    };
    const QString typed = edtMSeek->text(), text = typed.trimmed();
    const qsizetype blank = text.indexOf(' ');
    QString rest = blank < 0 ? QString() : text.mid(blank + 1).trimmed();
    Recordset hit;
    FindAnew(*cxgMeasure, [&] {
        hit = search(blank < 0 ? typed : text.left(blank), {});
        if (hit.IsEmpty()) {
            hit = search({}, typed);
            rest.clear();
        }
    });
    QList<MeasureChoice> found;
    for (; !hit.Eof(); hit.Next())
        if (const MeasureChoice one = ChoiceOf(hit); freeText ? one.name.contains(rest, Qt::CaseInsensitive) : one.name.startsWith(rest, Qt::CaseInsensitive))
            found << one;
    ShowFound(ByName(found));
    if (!found.isEmpty())
        cxgMeasure->setFocus();
}

void TfrMeasure::ShowFound(const QList<MeasureChoice> &found)
{
    const UpdateLock lock(cxgMeasure);
    cxgMeasure->Clear();
    for (const MeasureChoice &choice : found)
        ShowChoice(cxgMeasure->AddRow(), choice, true);
    if (found.isEmpty())
        cxgMeasure->AddRow(0, false, tr("None found"));
    SelectFound(*cxgMeasure, edtMSeek->text(), {0, 1});
}

const TZVTreeListRow *TfrMeasure::FocusedRow() const
{
    return (pgcMeasure->currentIndex() == pageFind ? cxgMeasure : cxtlMeasureFolder)->GetFocusedRow();
}

MeasureChoice TfrMeasure::Focused() const
{
    const TZVTreeListRow *const row = FocusedRow();
    return row && row->GetObject().has_value() ? std::any_cast<MeasureChoice>(row->GetObject()) : MeasureChoice();
}

MeasureChoice TfrMeasure::Choice() const
{
    const MeasureChoice focused = Focused();
    return focused.name.isEmpty() ? preset_ : focused;
}

void TfrMeasure::UpdateSelection()
{
    memMeasureFullName->setPlainText(pgcMeasure->currentIndex() == pageRegister && FocusedRow() ? FocusedRow()->GetText(0) : Choice().name);
    emit Changed();
}

TZVGroupMeasure::TZVGroupMeasure(QWidget *owner, CaseBookID caseBook, const MeasureChoice &former, const QString &comment)
    : TZVStoredPosForm(owner, "ZVGroupMeasure"), frMeasure1(new TfrMeasure(caseBook, former)), memComment(MakeField<QPlainTextEdit>("memComment")),
      former_(former), formerComment_(comment)
{
    setWindowTitle(tr("Procedure"));
    helpContext = HelpContext(133009);
    SetFieldValue(memComment, comment);
    LimitToLines(memComment, 2);
    QVBoxLayout *const all = column(frMeasure1, above(tr("Comment:"), memComment), ButtonRow({.okName = "btnAdd", .helpName = nullptr}));
    all->setStretch(0, 1);
    setLayout(all);
    if (!PositionRestored())
        resize(440, 580);
    on(frMeasure1, &TfrMeasure::Changed, this, [this] { UpdateButtons(); });
    on(frMeasure1, &TfrMeasure::Chosen, this, [this] { accept(); });
    on(memComment, &QPlainTextEdit::textChanged, this, [this] { UpdateButtons(); });
    frMeasure1->setFocus();
    UpdateButtons();
}

QString TZVGroupMeasure::Comment() const
{
    return FieldText(memComment);
}

void TZVGroupMeasure::UpdateButtons()
{
    const MeasureChoice chosen = Chosen();
    OKButton()->setEnabled(!chosen.name.isEmpty() && (chosen.name != former_.name || chosen.code != former_.code || Comment() != formerComment_));
    (frMeasure1->IsSeeking() ? frMeasure1->btnSeek : OKButton())->setDefault(true);
}

#include "moc_measure_picker.cpp"
