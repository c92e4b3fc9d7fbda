#pragma once

// As it is typed in the region: without groups or exponent, and with the plain minus. That of some regions is read by nobody, not even by us.
QString PlainNumber(double number, int decimals = QLocale::FloatingPointShortest);

// Such a text with the region's separators between its thousands. Qt itself sets only some in a Latvian million.
QString Grouped(QString number);
