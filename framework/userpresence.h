#pragma once

// Whether lists may show now what others have changed. Only for somebody who has used keyboard or mouse lately: each reading counts as use, and
// would keep the session open that he has left. Not under a menu, a dialog or a drag, which hold what they are about.
bool MayReadAgain();
