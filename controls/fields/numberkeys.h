#pragma once

// A number field that drops a digit or a comma makes another number of what is typed: 12 packages become 1, 2,5 hours 25, and 2-3 days 23.
// Who looks at the paper meanwhile would not see it, so it is told. True: the field must not get the key.
bool RefusesNumber(QWidget *field, const QKeyEvent &key);
