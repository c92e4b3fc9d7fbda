#include "controls/imagelists.h"

int GetSignStateImageIndex(int version, int firstSignedVersion, int signedBy, bool draft)
{
    if (firstSignedVersion <= 0)
        return draft ? 4 : 3;
    if (version == firstSignedVersion)
        return draft ? 6 : 0;
    return draft ? 5 : signedBy > 0 ? 1 : 2;
}

QString SignStateText(int index)
{
    constexpr const char *states[] = {QT_TRANSLATE_NOOP("SignState", "Signed"), QT_TRANSLATE_NOOP("SignState", "Signed again"),
                                      QT_TRANSLATE_NOOP("SignState", "Changed after signing"), QT_TRANSLATE_NOOP("SignState", "Not signed"),
                                      QT_TRANSLATE_NOOP("SignState", "Draft"), QT_TRANSLATE_NOOP("SignState", "Draft, changed after signing"),
                                      QT_TRANSLATE_NOOP("SignState", "Signed draft")};
    return index >= 0 && index < int(std::size(states)) ? QCoreApplication::translate("SignState", states[index]) : QString();
}
