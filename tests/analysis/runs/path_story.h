#pragma once

#include "analysis/runs/run_records.h"

// The path 2, 4, 8 leads from a call of check() into load(). The first call leaves it.
constexpr const char* path_program = R"(
def check(x):
    if x > 3:
        return load(x)
    return None


def load(n):
    return n

check(1)
check(5)
)";

inline QList<PathRecord> path_story() {
  using enum PathRecord::Kind;
  return {{Started, {2, 11}, {}},
          {Parameter, {}, "parameter = check(x=1)"},
          {TurnedAway, {0, 0, 2, 3, 4, 5}, {}},
          {Condition, {}, "x > 3 is false (x=1)"},
          {Left, {0, 0, 2, 5, 4}, {}},
          {WentTo, {11}, {}},
          {Parameter, {}, "parameter = check(x=5)"},
          {Parameter, {}, "parameter = load(n=5)"}};
}
