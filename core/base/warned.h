#pragma once

// How many refusals and failures the user has been shown: messages that leave him nothing to choose. Whoever compares it before and after some work
// knows whether he was told of one, whatever told him.
int WarningsShown();
