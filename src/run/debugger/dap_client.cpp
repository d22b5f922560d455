#include "run/debugger/dap_client.h"

void DapClient::request(const char* command, const JsonObject& arguments, const Reply& reply) {
  JsonObject msg{{"command", command}};
  if (!arguments.isEmpty()) msg.set("arguments", arguments);
  connection.doRequest(msg, reply);
}

void DapClient::initialize(const Reply& reply, const QString& clientID) {
  request("initialize",
          {{"adapterID", "pydevd"},
           {"clientID", clientID},
           {"clientName", "client.py"},
           {"linesStartAt1", true},
           {"columnsStartAt1", true},
           {"pathFormat", "path"},
           {"supportsVariableType", true},
           {"supportsVariablePaging", false},
           {"supportsRunInTerminalRequest", true}},
          reply);
}

void DapClient::attach_to_server() { request("attach", {{"name", "client_class"}}); }

void DapClient::set_breakpoints(const QString& file_path, const QList<int>& line_list,
                                const Reply& reply) {
  JsonArray breakpoints;
  for (const int line : line_list) breakpoints += JsonObject{{"line", line}};
  request("setBreakpoints",
          {{"source", JsonObject{{"path", file_path}}}, {"breakpoints", breakpoints}}, reply);
}

void DapClient::send_command(const QString& command, int frameID, const Reply& reply) {
  request("evaluate", {{"expression", command}, {"frameId", frameID}, {"context", "repl"}}, reply);
}
