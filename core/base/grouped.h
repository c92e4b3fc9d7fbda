#pragma once

// A number without separators, with those of the region between its thousands. Qt itself sets only some in a Latvian million.
QString Grouped(QString number);
