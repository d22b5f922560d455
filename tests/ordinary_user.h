#pragma once

#include <grp.h>
#include <unistd.h>

#include <QtGlobal>

// While it lives, the test is an ordinary user of the group "users".
class OrdinaryUser {
 public:
  OrdinaryUser() {
    const gid_t users = 100;
    if (::setgroups(1, &users) || ::setegid(65534) || ::seteuid(65534)) qFatal("Not root");
  }
  ~OrdinaryUser() {
    if (::seteuid(0) || ::setegid(0) || ::setgroups(0, nullptr)) qFatal("Not root again");
  }
};
