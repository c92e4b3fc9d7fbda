#pragma once

// Whether somebody has used keyboard or mouse lately. What others change is read again only for him: each reading counts as use, and would
// keep the session open that he has left.
bool IsUserPresent();
