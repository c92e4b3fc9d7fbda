#include "core/base/messages.h"

AppMessages *AppMessages::Instance()
{
    // Never freed, since frames that are destroyed at the end of the program still disconnect from it.
    static auto *const instance = new AppMessages;
    return instance;
}

void PostAppMessage(AppMessage message)
{
    static const QElapsedTimer clock = [] { QElapsedTimer c; c.start(); return c; }();
    message.time = clock.elapsed();
    AppMessages *const all = AppMessages::Instance();
    QMetaObject::invokeMethod(all, [all, message = std::move(message)] { emit all->Received(message); }, Qt::QueuedConnection);
}

int TZVMsgList::Add(Node node)
{
    node.number = ++last_;
    node.time = Now();
    nodes_.push_back(std::move(node));
    return last_;
}

int TZVMsgList::AddString(int sender, const QString &text, int subscribers)
{
    return Add({.sender = sender, .readers = subscribers, .text = text});
}

int TZVMsgList::AddObject(int sender, std::shared_ptr<QObject> object, int subscribers)
{
    return Add({.sender = sender, .readers = subscribers, .object = std::move(object)});
}

void TZVMsgList::TakeString(int number, QString &text)
{
    const auto found = std::find_if(nodes_.begin(), nodes_.end(), [&](const Node &n) { return n.number == number; });
    text = found == nodes_.end() ? QString() : found->text;
    Release(number);
}

void TZVMsgList::TakeObject(int number, std::shared_ptr<QObject> &object)
{
    const auto found = std::find_if(nodes_.begin(), nodes_.end(), [&](const Node &n) { return n.number == number; });
    object = found == nodes_.end() ? nullptr : found->object;
    Release(number);
}

void TZVMsgList::Release(int number)
{
    const auto found = std::find_if(nodes_.begin(), nodes_.end(), [&](const Node &n) { return n.number == number; });
    if (found != nodes_.end() && --found->readers < 0)
        nodes_.erase(found);
}

TZVMsgList &MsgList()
{
    static TZVMsgList list;
    return list;
}
