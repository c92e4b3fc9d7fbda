#pragma once
#include "core/base/datetime.h"
#include "extcommon/scripterror.h"

// The values of a VBScript: QVariant with nothing (Empty), nullptr (Null), bool, int, double, QString, DateTime, VBArray or VBObjectPtr.
struct VBArray {
    QList<int> bounds;                                  // the highest index of each dimension; none before ReDim
    QVariantList items;
    bool isFixed = false;                               // Dim gave the bounds

    static VBArray Of(const QVariantList &items) { return {{int(items.size()) - 1}, items}; }
    void Resize(const QList<int> &newBounds, bool preserve);
    int Place(const QVariantList &indexes) const;       // throws outside of the bounds
};

class VBObject {
public:
    virtual ~VBObject() = default;
    // The name in small letters; an empty one is what the object itself stands for.
    virtual QVariant Get(const QString &member, const QVariantList &arguments) = 0;
    virtual std::optional<QVariant> Value() { return {}; }          // where a value is wanted in its place: of a field, of Err
    virtual QVariantList Items() { throw ScriptError(ScriptError::NoCollection); }      // for "For Each"
};
using VBObjectPtr = std::shared_ptr<VBObject>;

const QVariant vbNull = QVariant::fromValue(nullptr);
template<class T> bool VBIs(const QVariant &value) { return value.metaType() == QMetaType::fromType<T>(); }
inline bool VBIsNull(const QVariant &value) { return VBIs<std::nullptr_t>(value); }

// Conversions throw for what cannot be converted; Null is neither number nor text, and as a condition it is false.
QVariant VBPlain(const QVariant &value);                // the value of an object that has one; all else stays
double VBNumber(const QVariant &value);
int VBInteger(const QVariant &value);
QString VBText(const QVariant &value);
bool VBTruth(const QVariant &value);
QVariant VBCompute(const QString &sign, const QVariant &left, const QVariant &right);       // "+", "mod", "<=", "and"

// A function or constant of the language, by its name in small letters.
struct VBFunction {
    int least = 0, most = 0;                            // how many arguments
    std::function<QVariant(const QVariantList &arguments)> run;
    bool passesNull = false;                            // Null among them is the answer
    bool takesObjects = false, waits = false;           // as they are, not their values; for the user
};
using VBFunctions = QHash<QString, VBFunction>;
// The argument as a whole number, or the standard where it is left out; throws outside of the limits.
int VBArgumentIn(const QVariantList &arguments, int index, int standard, int least, int most = std::numeric_limits<int>::max());
void AddVBDateFunctions(VBFunctions &all);
const VBFunction *FindVBFunction(const QString &name);
