#include "core/facade/together.h"
#include "server/server.h"

namespace {
class TogetherServer : public ServerOf<ITogether> {
public:
    using ServerOf::ServerOf;

    void Begin(const Ticket &ticket) override
    {
        if (store.click)
            throw std::logic_error("A click inside of another one");
        store.click = Store::Click{ticket};
    }
    void Commit(const Ticket &) override
    {
        store.click->NeedWhole();
        if (store.IsOpen()) {           // false: the click has made no call
            store.Commit();
            store.NoteSaved();
        }
        store.click.reset();
    }
    void GiveUp(const Ticket &) noexcept override
    {
        store.Rollback();
        store.click.reset();
    }
};
}

void AddTogether(Server &server)
{
    server.Provide<CoTogether, ITogether, TogetherServer>();
}
