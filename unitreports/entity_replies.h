// A unit's answers to the commands that store a region in it or delete one.
#pragma once

// Fills their rows in the dispatcher's table.
void RegisterEntityReplies();
