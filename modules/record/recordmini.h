#pragma once
#include "frames/minis.h"
#include "modules/record/recordmodule.h"

// A mini of a record module: it knows its data class, and its panel offers a new record. The kind may also be TextMini or PictureMini.
template<class DataClass, class Kind = GridMini> class RecordMini : public OfModule<DataClass, Kind> {
protected:
    RecordMini(QWidget *parent, const QString &caption) : OfModule<DataClass, Kind>(parent, caption) { this->SetAllowsNew(true); }
};
