#include "framework/miniframe.h"
#include "core/session/newrecords.h"
#include "core/session/party.h"

TZVMiniFrame::TZVMiniFrame(QWidget *parent) : TZVModuleFrame(parent) {}
TZVMiniFrame::~TZVMiniFrame() = default;

void TZVMiniFrame::SetModuleID(TModuleID module)
{
    TZVModuleFrame::SetModuleID(module);
    Events().SetModuleID(module);
}

void TZVMiniFrame::NewDataRow()
{
    OpenFrame(mcNew, vsNew);
}

bool TZVMiniFrame::CanCreateNew() const
{
    return allowsNew_ && GetParty() && MayCreate(*GetParty(), GetModuleID());
}

bool TZVMiniFrame::IsActive() const
{
    return isVisible() && (!owner.isActive || owner.isActive());
}

void TZVMiniFrame::showEvent(QShowEvent *e)
{
    TZVModuleFrame::showEvent(e);
    Events().DeliverSoon();
}

#include "moc_miniframe.cpp"
