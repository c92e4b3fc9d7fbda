#pragma once

// Each program at its start: the code page that this workstation's setting "Common\CodePage" names, such as "WINDOWS-1257".
void ApplyCodePageSetting();
