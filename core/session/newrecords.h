#pragma once

class TZVParty;

// New records of a casebook only where the user may write them, and of a kind that this type of casebook has.
bool MayCreate(const TZVParty &party, int module);
