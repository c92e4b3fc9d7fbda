#include "modules/lab/lab_codes.h"

INameValue CoEdifactCodes::Create()
{
    return {{"", " "},
            {tr("Additional order, results completed"), "ACO"},
            {tr("Order results completed"), completed},
            {tr("Order results completed, preliminary"), "PCO"},
            {tr("Information not available"), "NA"},
            {tr("Partial results"), "PA"},
            {tr("Preliminary partial results"), "PPA"},
            {tr("Order received, sample not yet received"), "O"},
            {tr("Sample in lab - results pending"), "I"},
            {tr("Unverified results"), "U"},
            {tr("Preliminary results"), "P"},
            {tr("Additional results"), "A"},
            {tr("Order cancelled / cannot be done"), "X"},
            {tr("Correction of previously transmitted results"), "C"},
            {tr("Delete previously transmitted observation"), "D"}};
}

INameValue CoExamCodes::StatusCodes()
{
    return {{"", " "},
            {tr("Final results"), finalResult},
            {tr("Preliminary results"), "P"},
            {tr("Unverified results"), "U"},
            {tr("Additional results"), "A"},
            {tr("Sample in lab - results pending"), "I"},
            {tr("Correction of previously transmitted result"), "C"}};
}

INameValue CoExamCodes::PriorityCodes()
{
    return {{tr("Routine"), routine}, {tr("Urgent"), urgent}};
}

CodeComboBox::CodeComboBox(const char *name, const INameValue &codes)
{
    setObjectName(name);
    setSizePolicy(QSizePolicy::Fixed, QSizePolicy::Fixed);
    setMaxVisibleItems(20);
    for (const QString &text : codes.GetNames())
        addItem(text, codes.GetValue(text).trimmed());
}

void CodeComboBox::SetCode(const QString &code)
{
    unknown_ = code.trimmed();
    setCurrentIndex(findData(unknown_));
}

QString CodeComboBox::GetCode() const
{
    return currentIndex() < 0 ? unknown_ : currentData().toString();
}
