#include "controls/dragobject.h"
#include "core/base/error.h"

namespace {
constexpr char mimeType[] = "application/x-zrk-dragobject";

// The record is only given to this program: other programs that the mouse passes learn nothing about the patient.
class Carrier : public QMimeData {
public:
    explicit Carrier(const TzvDragObject &object) : object(object) { setData(mimeType, {}); }
    const TzvDragObject object;
};
}

void TzvDragObject::SetExchangeNode(const TXMLNode &node) { exchangeXML = node.OwnerDocument().XML(); }

std::optional<ModuleDataExchange::TXMLZRKModuleDataExchange> TzvDragObject::GetExchange() const
{
    if (exchangeXML.isEmpty())
        return {};
    try {
        return GetZRKModuleDataExchange(LoadXMLText(exchangeXML));
    } catch (const Error &) {
        return {};
    }
}

QMimeData *TzvDragObject::ToMimeData() const { return new Carrier(*this); }

std::optional<TzvDragObject> TzvDragObject::FromMimeData(const QMimeData *data)
{
    const auto *carrier = dynamic_cast<const Carrier *>(data);
    return carrier ? std::optional(carrier->object) : std::nullopt;
}
