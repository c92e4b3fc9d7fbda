#pragma once
#include "controls/richtext/richstyle.h"

// The patient overview is one text, on which every module with the flag mfPatAttributes writes its own part when it is asked for a frame
// of the kind mcPatientPreView; the target is the TRichView. These are its styles.
enum PatientTextNumber { ptText = 0, ptHeading = 1, ptSubheading = 2, ptKeyword = 3, ptSmallLink = 4, ptPatientLink = 5, ptUnderlined = 6, ptHighlight = 7, ptMailLink = 8 };
enum PatientParaNumber { ppDefault = 0, ppCentered = 1, ppLine = 2, ppHeading = 3, ppSubheading = 4, ppAddress = 5, ppRight = 6, ppWarning = 7 };

// The tag of a link tells where it leads: the number of another patient, or mailTag with the address as its jump text.
constexpr int mailTag = -1234;

RichStyleSheet &PatientStyleSheet();                    // in the colours of the moment
