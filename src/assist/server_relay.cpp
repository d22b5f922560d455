#include "assist/server_relay.h"

ServerRelay::ServerRelay(const UserSettings& settings, const AskUser& ask_user,
                         const RelayLimits& limits)
    : settings_(settings), ask_user_(ask_user), limits_(limits) {}

void ServerRelay::set_up(const RelayConfig&) {}
void ServerRelay::send_dict_info_to_fuwuqi(const AgentRequest&) {}
void ServerRelay::start_receive_type(const AgentRequest&) {}
UiText ServerRelay::asked_name() const { return ui_text("The server agent", "服务器代理"); }
void ServerRelay::give_up() {}
void ServerRelay::ask_user(const UiText&, const UiText&, const UiText&,
                           const std::function<void(bool)>&) {}
void ServerRelay::send_use_time_info(const QString&, QDeadlineTimer) {}
