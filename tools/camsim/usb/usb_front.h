#pragma once

/// Plugs each running camera into the next host that comes, and pulls it out when it leaves or its modes
/// change. Goes on until the process is asked to end; false when it can't listen.
[[nodiscard]] bool offerCamerasOverUsb();
