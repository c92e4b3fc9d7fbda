#pragma once
#include "core/base/compress.h"
#include "core/facade/frameset.h"
#include "core/session/ask.h"

// One line "name=value" of a setting that the clinic keeps for all its workstations; empty when it lacks it.
inline QString SystemSettingValue(const QString &setting, const QString &name)
{
    if (const Recordset row = Ask(&IFrameSet::GetSetting, setting); !row.Bytes("Setting").isEmpty())
        for (const QString &line : QString::fromUtf8(Inflate(row.Bytes("Setting"))).split('\n'))
            if (line.section('=', 0, 0).trimmed().compare(name, Qt::CaseInsensitive) == 0)
                return line.section('=', 1).trimmed();
    return {};
}
