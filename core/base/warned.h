#pragma once

// How often the user was told of a refusal or failure, or has answered a question so that nothing happens. Whoever compares it before and after some
// work knows whether all of it was done, whatever told or asked him.
int WarningsShown();
