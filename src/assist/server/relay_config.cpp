#include "assist/server/relay_config.h"

#include <QFileInfo>
#include <QHash>
#include <QUuid>

#include "assist/questions/web_request.h"
#include "base/fernet.h"
#include "base/files.h"
#include "base/python_text.h"

const char relay_config_file[] = "relay.txt";

namespace {

using RelayValues = QHash<QString, QString>;

RelayValues read_relay_values(QString text) {
  RelayValues values;
  for (const QString& line : split_lines(text.remove(QChar::ByteOrderMark))) {
    const QString words = line.simplified();
    if (!words.isEmpty()) values[words.section(' ', 0, 0)] = words.section(' ', 1);
  }
  return values;
}

bool is_endpoint(const QString& text) {
  const QUrl address(text, QUrl::StrictMode);
  return is_safe_address(address) && address.userInfo().isEmpty() && !address.hasQuery() &&
         !address.hasFragment() && (address.path().isEmpty() || address.path() == "/");
}

// Names the line, never its value.
Result<> check_relay(const RelayValues& values, const QString& path) {
  for (const char* name :
       {"endpoint", "bucket", "access_key_id", "access_key_secret", "cipher_key"})
    if (values.value(name).isEmpty())
      return Error{
          ui_text("The file %1 has no line “%2 …”. Without it your relay can't be reached.",
                  "文件 %1 中没有“%2 …”这一行，因此无法连接您的中继。")
              .arg(path, name)};
  if (!is_endpoint(values["endpoint"]))
    return Error{ui_text("The “endpoint” in the file %1 has to be an address such as "
                         "https://storage.example.com (http:// is only for this computer).",
                         "文件 %1 中的“endpoint”必须是类似 https://storage.example.com "
                         "的地址（http:// 仅限本机）。")
                     .arg(path)};
  if (!encrypt_fernet({}, values["cipher_key"].toUtf8()))
    return Error{ui_text("The “cipher_key” in the file %1 is no Fernet key: 32 bytes in URL-safe "
                         "Base64.",
                         "文件 %1 中的“cipher_key”不是 Fernet 密钥（以 URL 安全 Base64 编码的 32 个"
                         "字节）。")
                     .arg(path)};
  return {};
}

Result<QString> read_client_id(const QString& path) {
  make_private(path);
  const QString known_id = QString::fromUtf8(read_file(path).value_or({})).trimmed();
  if (!known_id.isEmpty()) return known_id;
  const QString id = QUuid::createUuid().toString(QUuid::WithoutBraces);
  if (const Result<> written = write_private_file(path, id.toUtf8() + '\n'); !written)
    return Error{written.error()};
  return id;
}

// The first window is called as the file says, and each further one that is open gets a number.
void name_window(RelayConfig& config, const QString& res_path) {
  const QString id = config.client_id;
  for (int number = 1;; ++number) {
    if (number > 1) config.client_id = id + '_' + QString::number(number);
    config.client_id_lock =
        std::make_shared<QLockFile>(res_path + "/client_id_" + QString::number(number) + ".lock");
    config.client_id_lock->setStaleLockTime(0);  // for as long as the window is open
    const bool is_taken = !config.client_id_lock->tryLock(0) &&
                          config.client_id_lock->error() == QLockFile::LockFailedError;
    if (!is_taken) return;
  }
}

}  // namespace

Result<std::optional<RelayConfig>> read_relay_config(const QString& res_path) {
  const QString path = res_path + '/' + relay_config_file;
  if (!QFileInfo::exists(path)) return std::optional<RelayConfig>();
  make_private(path);
  const Result<QString> text = read_text(path);
  if (!text) return Error{text.error()};
  const RelayValues values = read_relay_values(*text);
  if (values.isEmpty()) return std::optional<RelayConfig>();
  if (const Result<> checked = check_relay(values, path); !checked) return Error{checked.error()};
  const Result<QString> client_id = read_client_id(res_path + "/client_id.txt");
  if (!client_id) return Error{client_id.error()};
  const QString region = values.value("region");
  RelayConfig config{{values["endpoint"], region.isEmpty() ? "us-east-1" : region, values["bucket"],
                      values["access_key_id"], values["access_key_secret"]},
                     values["cipher_key"].toUtf8(),
                     *client_id};
  name_window(config, res_path);
  return std::optional(config);
}
