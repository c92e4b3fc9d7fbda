#include "core/facade/drfacade.h"

std::shared_ptr<IDRFacade> CreateDataRowFacade(const QString &classId, const QString &host)
{
    return std::static_pointer_cast<IDRFacade>(RemoteClasses::Create(classId.toLatin1(), host));
}
