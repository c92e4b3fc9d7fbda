#pragma once
#include "controls/panelhead.h"

// All captions of a head, the name of what is shown first.
inline void SetHead(TZVPanelHead &head, const QIcon &image, const QStringList &captions)
{
    head.SetCols(int(captions.size()));
    head.SetImage(image);
    for (int i = 0; i < captions.size(); ++i)
        head.GetColumn(i)->SetCaption(captions[i]);
}
