#pragma once

class TRichView;
class TZVPatientattributes2Data;

// Writes who the patient is, where he lives, who belongs to him and what else is known of him on the overview.
void WritePatientPreview(TRichView &view, TZVPatientattributes2Data &module);
