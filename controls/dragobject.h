#pragma once
#include "core/base/moduleid.h"
#include "formats/messages/moduledataexchange.h"

// A record that a list drags onto the appointment book: a place on a waiting list, a row of the card reader's log.
class TzvDragObject {
public:
    QString itemKey;
    int rowID = -1;
    QString description;
    TModuleID moduleID = miNone;
    QString exchangeXML;

    void SetExchangeNode(const TXMLNode &node);
    std::optional<ModuleDataExchange::TXMLZRKModuleDataExchange> GetExchange() const;      // none when it cannot be read

    QMimeData *ToMimeData() const;                      // for a QDrag, which takes it over
    static std::optional<TzvDragObject> FromMimeData(const QMimeData *data);
};
