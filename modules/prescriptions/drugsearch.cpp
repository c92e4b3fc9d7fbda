#include "modules/prescriptions/drugsearch.h"
#include "controls/imagelists.h"
#include "controls/layout.h"
#include "controls/lists/onpicked.h"
#include "controls/previewslide.h"
#include "controls/richtext/richpreview.h"
#include "core/session/framedata.h"
#include "frames/atcpicker.h"

using namespace ui;

TZVPreViewSlide *MakePreviewStrip(const char *name, TfrmPreViewRich *preview, int percent, std::function<void()> stateChanged)
{
    preview->Head->hide();
    auto *const strip = new TZVPreViewSlide(ScrollPreview(preview));
    strip->setObjectName(name);
    strip->SetAutoHeight(percent, 80);
    on(strip, &TZVPreViewSlide::ChangeState, strip, std::move(stateChanged));
    return strip;
}

void AskForAtcCode(QLineEdit *searchText)
{
    TfrmATC dialog(searchText);
    dialog.SetSession(FrameData()->ticket);
    dialog.SetServerName(FrameData()->host);
    if (dialog.ShowModal() == mrOk)
        searchText->setText(dialog.GetATCCode());
}

QWidget *DrugSearch::MakeSearchPage(int shortestSearch, const char *stripName)
{
    using Grid = TZVCustomcxTreeList;
    SearchTextDrug = MakeField<QLineEdit>("SearchTextDrug");
    QPushButton *const btnSearchDrug = button("btnSearchDrug", tr("Search")), *const btnAtcDrug = button("btnAtcDrug", tr("ATC..."));
    btnSearchDrug->setEnabled(false);
    cbSearchArticle = MakeField<QCheckBox>("cbSearchArticle", tr("Show articles"));
    btnSameAtcDrug = button("btnSameAtcDrug", tr("Same ATC"));
    btnInterCh = new QToolButton;
    btnInterCh->setObjectName("btnInterCh");
    btnInterCh->setText(tr("Interchangeable"));
    btnInterCh->setPopupMode(QToolButton::MenuButtonPopup);
    btnInterCh->setMenu(new QMenu(btnInterCh));
    auto *const kinds = new QActionGroup(btnInterCh);
    for (QAction *const kind : {miSubstance = action("miSubstance", tr("Substance")), miForm = action("miForm", tr("Form")),
                                action("miStrength", tr("Strength"))}) {
        kind->setParent(kinds);
        kind->setCheckable(true);
        btnInterCh->menu()->addAction(kinds->addAction(kind));
    }
    miSubstance->setChecked(true);

    cxTreeList = new TZVTreeList;
    cxTreeList->setObjectName("cxTreeList");
    cxTreeList->SetImages(&ImageModule2().Prescription_EditImages16);
    RichViewSearch = new TfrmPreViewRich;
    PreViewSlideSearch = MakeStrip(stripName, RichViewSearch);

    auto *const top = new QWidget, *const tsSearch = new QWidget;
    top->setLayout(column(line(tr("&Text:"), SearchTextDrug, btnSearchDrug, btnAtcDrug), row(cbSearchArticle, btnSameAtcDrug, btnInterCh)));
    top->setSizePolicy(QSizePolicy::Preferred, QSizePolicy::Fixed);
    tsSearch->setLayout(areas(top, cxTreeList, PreViewSlideSearch));

    on(SearchTextDrug, &QLineEdit::textChanged, tsSearch, [=](const QString &text) { btnSearchDrug->setEnabled(text.size() >= shortestSearch); });
    on(SearchTextDrug, &QLineEdit::returnPressed, btnSearchDrug, &QPushButton::click);
    on(btnSearchDrug, &QPushButton::clicked, tsSearch, [this] { Search({}); });
    on(btnAtcDrug, &QPushButton::clicked, tsSearch, [this] { AskForAtcCode(SearchTextDrug); });
    on(btnSameAtcDrug, &QPushButton::clicked, tsSearch, [this] { btnSameAtcDrugClick(); });
    on(btnInterCh, &QToolButton::clicked, tsSearch, [this] { Search(FocusedDrugID()); });
    on(cxTreeList->SubTreeList, &Grid::Expanding, tsSearch, [this](TZVTreeListRow *row) { cxTreeListExpanding(row); });
    on(cxTreeList->SubTreeList, &Grid::FocusedNodeChanged, tsSearch, [this] { FocusMoved(); });
    OnPicked(cxTreeList, tsSearch, [this] { Prescribe(); });
    return tsSearch;
}
