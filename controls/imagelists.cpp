#include "controls/imagelists.h"

int GetSignStateImageIndex(int version, int firstSignedVersion, int signedBy, bool draft)
{
    if (firstSignedVersion <= 0)
        return draft ? 4 : 3;
    if (version == firstSignedVersion)
        return draft ? 6 : 0;
    return draft ? 5 : signedBy > 0 ? 1 : 2;
}
