#pragma once
#include "frames/minis.h"
#include "modules/record/recordmodule.h"

// A mini of a record module: it knows the records, and its panel offers a new one.
template<class Mini> class OfRecords : public Mini {
protected:
    OfRecords(QWidget *parent, const QString &caption) : Mini(parent, caption) { this->SetAllowsNew(true); }
    RecordModuleBase &Module() const { return *static_cast<RecordModuleBase *>(this->GetDataModule()); }
};

using RecordMini = OfRecords<GridMini>;
