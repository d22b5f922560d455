#pragma once

#include <QString>
#include <atomic>

#include "base/result.h"

// Makes the folder in which a browser keeps all that it knows of its user, readable for him alone.
// It is there as a whole or not at all, and one that exists stays as it is. Takes over the profile
// `source`, with its logins, unless that is empty. For a thread of its own; `is_unwanted` ends it.
Result<> make_browser_profile(const QString& folder, const QString& source,
                              const std::atomic<bool>& is_unwanted);

// What the above has left when the program was killed.
void remove_unfinished_profile(const QString& folder);
