#pragma once

// What a unit may do with a casebook type ("AccessType"). Each level includes those before it.
enum TAccessLevel : int {
    alNone = 0,
    alRead = 1,
    alChange = 2,       // edits, deletes and signs; writes new records only for colleagues who have allowed it
    alAll = 3,
};

enum TAdminLevel : int { adNone = 0, adLocal = 1, adSystem = 2 };       // adLocal: of the user's unit
