#pragma once
#include "core/session/framedata.h"
#include "framework/customsettings.h"

// What the user has set in the module. It stands on the server; without a session there are only defaults.
inline TZVCustomSettings ModuleSettings(TModuleID module)
{
    return {FrameData() ? FrameData()->settings.get() : nullptr, ModuleSettingsPath(module)};
}
