#include "modules/journal/keywordedit.h"
#include "modules/journal/termpopup.h"
#include "tests/screens/screens.h"

namespace {
// The pop-ups beside each other, each in a form of its own.
QWidget *PopUps()
{
    auto *const all = new QWidget;
    auto *const edit = new TZVKeyWordRVEdit(all);
    edit->hide();
    auto *const box = new QHBoxLayout(all);
    Recordset terms({{"TermID", FieldType::Integer}, {"TermName", FieldType::String}});
    for (const char *name : {"Anamnes", "Blodtryck", "Läkemedel", "Smärta", "Status", "Symtom", "Temperatur", "Återbesök"})
        terms.AddRow({terms.RecordCount() + 1, QString::fromUtf8(name)});
    static TzvTerm term;
    term.loadValues = [] { return QList<TermValue>{{TermID(1), "Feber"}, {TermID(2), "Hosta"}, {TermID(3), "Snuva sedan mer än två veckor"}}; };
    auto add = [&](auto show) {
        auto *const popup = new TTermPopupControl(all, edit, [](TermID) -> const TzvTerm & { return term; });
        show(popup);
        QWidget *const form = all->findChildren<TZVfrmPopUp *>().last();
        form->setWindowFlags(Qt::Widget);
        box->addWidget(form, 0, Qt::AlignTop);
        form->show();
    };
    add([&](auto *popup) { popup->ShowTermList({}, terms, TermID(4), "", terms); });
    for (TermInput input : {TermInput::MultipleValues, TermInput::Date, TermInput::Number})
        add([&](auto *popup) {
            term.inputType = input;
            popup->ShowValueInput({}, TermID(1), input == TermInput::Number ? "38,5" : "Hosta");
        });
    return all;
}

const Screen popUps("termpopup", PopUps, {940, 320});
}
