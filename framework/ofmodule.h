#pragma once
#include "framework/module.h"

// Any kind of frame, for one data class, which Module() then answers:
//     class TfrmAddressOverview : public OfModule<TZVAddressData, TZVToolFrame>
// The constructor of a frame does not know its module yet; InitFrame and LoadData do.
template<class DataClass, class Frame> class OfModule : public Frame {
protected:
    using Frame::Frame;

    DataClass &Module() const
    {
        Q_ASSERT(dynamic_cast<DataClass *>(this->GetDataModule()));
        return *static_cast<DataClass *>(this->GetDataModule());
    }
};
