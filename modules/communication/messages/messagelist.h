#pragma once
#include "frames/listof.h"
#include "framework/customsettings.h"
#include "modules/communication/messages/communication_pages.h"
#include "modules/record/sending.h"

// A list whose order is a setting of the user.
template<class List> class KeepsOrder : public List {
public:
    void LoadUserSettings(TRegItem *node) override
    {
        List::LoadUserSettings(node);
        const auto settings = TZVCustomSettings(node).Read<TZVCommunicationSettings>();
        for (const auto &[setting, order] : orders_) {
            QAbstractButton *const chosen = order->button(settings.*setting);
            (chosen ? chosen : order->buttons().last())->setChecked(true);          // lists with fewer orders share the setting
        }
    }
    void SaveUserSettings(TRegItem *node) override
    {
        List::SaveUserSettings(node);
        auto settings = TZVCustomSettings(node).Read<TZVCommunicationSettings>();
        for (const auto &[setting, order] : orders_)
            settings.*setting = order->checkedId();
        TZVCustomSettings(node).Write(settings);
    }

protected:
    using List::List;
    void KeepOrder(int TZVCommunicationSettings::*setting, QButtonGroup &order)     // with its buttons; the first one is the usual order
    {
        orders_.append({setting, &order});
        order.buttons().first()->setChecked(true);
    }

private:
    QList<std::pair<int TZVCommunicationSettings::*, QButtonGroup *>> orders_;
};

// What inbox and outbox have alike: the days that they show, an order, and filters that offer what the list has met.
template<class M> class MessageList : public KeepsOrder<ListOf<M>> {
protected:
    using KeepsOrder<ListOf<M>>::KeepsOrder;

    ShownDays days_;
    enum Order { newestFirst, oldestFirst };
    QButtonGroup dateOrder;

    // Each message has a text for the box, empty for one that is not offered, and a value.
    QComboBox *AddFilter(const char *name, const std::function<std::pair<QString, QVariant>(const M &)> &entry)
    {
        return filters_.emplace_back(MakeFilter(name), entry).first;
    }
    void FilterAndSort(std::vector<M> &messages)        // which come oldest first
    {
        std::erase_if(messages, [this](const M &message) {
            return std::ranges::any_of(filters_, [&](const auto &filter) {
                return filter.first->currentIndex() > 0 && filter.first->currentData() != filter.second(message).second;
            });
        });
        if (dateOrder.checkedId() == newestFirst)
            std::ranges::reverse(messages);
        for (const M &message : messages)
            for (const auto &[box, entry] : filters_)
                if (const auto [text, value] = entry(message); !text.isEmpty() && box->findData(value) < 0)
                    box->addItem(text, value);
    }

private:
    std::vector<std::pair<QComboBox *, std::function<std::pair<QString, QVariant>(const M &)>>> filters_;
};
