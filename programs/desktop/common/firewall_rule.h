#pragma once

/// The firewall's rule that lets a phone reach this program.
namespace Webcam {

bool HasFirewallRule();
/// Makes the rule unless it is right already; one that leads elsewhere is replaced. Needs an administrator's
/// rights.
bool AddFirewallRule();

}  // namespace Webcam
