#pragma once

// For the filters of a list before it reads: a date that is today's stays today's, or a list that is still open the next day
// would hide what has come since.
void KeepToday(QWidget *filters);
