#include "app/macos_launcher.h"

#include <QDir>
#include <QFile>
#include <QFileInfo>
#include <QProcess>
#include <QRegularExpression>

#include "base/files.h"

namespace {

// Ordinary paths stay as they are; a blank, a quote or a semicolon must not reach the shell.
QString shell_quoted(const QString& path) {
  static const QRegularExpression unsafe("[^A-Za-z0-9@%+=:,./_-]");
  if (!path.contains(unsafe)) return path;
  return "'" + QString(path).replace("'", "'\"'\"'") + "'";
}

QString applescript_escaped(QString text) {
  return text.replace("\\", "\\\\").replace("\"", "\\\"");
}

QString launcher_script(const QString& python_path, const QString& main_py_path,
                        const QString& error_log_path) {
  return QString(
             "\n"
             "    try\n"
             "        do shell script \"%1 %2\"\n"
             "    on error errMsg number errNum\n"
             "        set logFile to open for access POSIX file \"%3\" with write permission\n"
             "        write (current date & \" - Error: \" & errMsg & \" (\" & errNum & \")\" & "
             "linefeed) to logFile\n"
             "        close access logFile\n"
             "    end try\n"
             "    ")
      .arg(applescript_escaped(shell_quoted(python_path)),
           applescript_escaped(shell_quoted(main_py_path)), applescript_escaped(error_log_path));
}

Result<> compile(const QString& script_path, const QString& bundle_path) {
  QProcess compiler;
  compiler.start("osacompile", {"-o", bundle_path, script_path});
  constexpr int patience = 60'000;
  if (compiler.waitForFinished(patience) && compiler.exitStatus() == QProcess::NormalExit &&
      compiler.exitCode() == 0)
    return {};
  return Error{ui_text("osacompile failed: %1", "osacompile 失败：%1")
                   .arg(QString::fromUtf8(compiler.readAllStandardError()))};
}

Result<> set_icon(const QString& bundle_path, const QString& icon_path) {
  const QString resources = bundle_path + "/Contents/Resources";
  const Result<QByteArray> icon = read_file(icon_path);
  if (!icon) return Error{icon.error()};
  QDir().mkpath(resources);
  if (Result<> written = write_file(resources + "/applet.icns", *icon); !written) return written;

  const QString list_path = bundle_path + "/Contents/Info.plist";
  Result<QByteArray> list = read_file(list_path);
  if (!list) return Error{list.error()};
  list->replace("<key>CFBundleIconFile</key>\n\t<string></string>",
                "<key>CFBundleIconFile</key>\n\t<string>applet.icns</string>");
  return write_file(list_path, *list);
}

}  // namespace

Result<> build_macos_app_bundle(const QString& python_path, const QString& main_py_path,
                                const QString& app_name, const QString& output_dir,
                                const QString& icon_path, const QString& error_log_path) {
  const auto absolute = [](const QString& path) { return QFileInfo(path).absoluteFilePath(); };
  const QString script_path = output_dir + "/" + app_name + ".scpt";
  const QString bundle_path = output_dir + "/" + app_name + ".app";
  const QString script =
      launcher_script(absolute(python_path), absolute(main_py_path), absolute(error_log_path));
  if (Result<> written = write_file(script_path, script.toUtf8()); !written) return written;
  Result<> built = compile(script_path, bundle_path);
  if (built) built = set_icon(bundle_path, icon_path);
  // Half a bundle must not stay, or the next start takes the launcher for built.
  if (!built) QDir(bundle_path).removeRecursively();
  return built;
}
