#pragma once

/// The program that installs the driver for the cameras' vendor mode. The build reads these two lines too.
namespace uvc::usb_driver_setup {

inline constexpr char kFolder[] = "UsbDriverSetup";  ///< Below the desktop program's.
inline constexpr char kProgram[] = "KorvelOstrelDriver";

}  // namespace uvc::usb_driver_setup
