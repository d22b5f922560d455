#pragma once

#include <QLockFile>
#include <memory>
#include <optional>

#include "assist/server/object_store.h"
#include "base/result.h"

// How questions reach the user's server agent.
struct RelayConfig {
  StoreAccess store;
  QByteArray storage_cipher_key;  // a Fernet key that the agent has, too
  QString client_id;              // names this window in the store
  // While it is held, no other window of this installation has the same name and takes its answers.
  std::shared_ptr<QLockFile> client_id_lock = {};
};

extern const char relay_config_file[];

// Reads the file that the user has written in this folder, and makes sure that only he can read it.
// None without one. The identifier is made the first time. For another thread.
Result<std::optional<RelayConfig>> read_relay_config(const QString& res_path);
