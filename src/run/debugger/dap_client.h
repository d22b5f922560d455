#pragma once

#include "run/debugger/dap_connection.h"

// The requests that the debug server knows. Lines and columns are counted from 1.
class DapClient {
 public:
  using Reply = DapConnection::Reply;

  DapConnection connection;

  void initialize(const Reply& reply, const QString& clientID = "DapClient");
  void attach_to_server();
  // They take the place of those that the file had.
  void set_breakpoints(const QString& file_path, const QList<int>& line_list, const Reply& reply);
  // The program may begin.
  void configurationDone() { request("configurationDone"); }

  void pause(int threadID = 1) { request_for_thread("pause", threadID); }
  void next_step(int threadID = 1) { request_for_thread("next", threadID); }
  void step_in(int threadID = 1) { request_for_thread("stepIn", threadID); }
  void step_out(int threadID = 1) { request_for_thread("stepOut", threadID); }
  // Whichever thread has stopped, all others wait, too.
  void continue_execution(int /*threadID*/ = 1) { request("continue", {{"threadId", "*"}}); }

  void get_threads(const Reply& reply) { request("threads", {}, reply); }
  void get_stack_trace(int threadID, const Reply& reply) {
    request_for_thread("stackTrace", threadID, reply);
  }
  void get_scopes(int frameID, const Reply& reply) {
    request("scopes", {{"frameId", frameID}}, reply);
  }
  void get_variables(int variable_ref, const Reply& reply) {
    request("variables", {{"variablesReference", variable_ref}}, reply);
  }
  // Evaluates or runs it in the frame.
  void send_command(const QString& command, int frameID, const Reply& reply);

 private:
  void request(const char* command, const JsonObject& arguments = {}, const Reply& reply = {});
  void request_for_thread(const char* command, int threadID, const Reply& reply = {}) {
    request(command, {{"threadId", threadID}}, reply);
  }
};
