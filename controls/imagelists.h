#pragma once
#include "controls/imagelist.h"

// Which picture of Common_Sign14 tells how far a record is signed; most lists show 3 (never signed) as none.
int GetSignStateImageIndex(int version, int firstSignedVersion, int signedBy, bool draft);
QString SignStateText(int index);       // the same in words
