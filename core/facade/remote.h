#pragma once
#include "core/facade/types.h"

// Who makes the objects of an interface; the embedded server provides them all, a test can put a failing one in its place.
class RemoteClasses {
public:
    using Make = std::function<std::shared_ptr<void>(const QString &host)>;
    static Make Provide(const char *interface, Make make);               // answers the former one
    static std::shared_ptr<void> Create(const char *interface, const QString &host);     // throws FacadeError 2 when nobody provides it
};

// using CoDiagnose = Remote<IDiagnose>;    then    CoDiagnose::CreateRemote(host)->GetDiagnoses(ticket, ...)
// Each interface names itself: static constexpr char remoteName[] = "IDiagnose";
template<class Interface> struct Remote {
    static std::shared_ptr<Interface> CreateRemote(const QString &host)
    {
        return std::static_pointer_cast<Interface>(RemoteClasses::Create(Interface::remoteName, host));
    }
    static RemoteClasses::Make Provide(std::function<std::shared_ptr<Interface>(const QString &host)> make)
    {
        return RemoteClasses::Provide(Interface::remoteName, std::move(make));
    }
};
