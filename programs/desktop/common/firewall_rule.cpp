/*
 * Finds and creates the inbound rule kept under the program's build name; it counts only while it
 * is enabled, allows traffic and names the running executable.
 */
#include "desktop/common/firewall_rule.h"

#include "desktop/common/build_info.h"
#include "platform/system/firewall.h"
#include "platform/system/process.h"

namespace Webcam {

namespace firewall = platform::firewall;

bool HasFirewallRule() {
    const std::optional<firewall::Rule> rule = firewall::find(build::kName);
    return rule && rule->enabled && rule->allow &&
           firewall::samePath(rule->program, platform::ownProgramFile());
}

bool AddFirewallRule() {
    return HasFirewallRule() || firewall::setInboundAllow(build::kName, platform::ownProgramFile());
}

}  // namespace Webcam
