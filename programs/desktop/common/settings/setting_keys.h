/*
 * Ties the text of each key to its default and its type, as constants that the compiler checks, so
 * a caller can't read a number as a flag by a slip. The part before the slash is the group in the
 * INI file; a key without one belongs to the general section. The text is what users already have
 * on their disks: whoever changes it cuts them off from the stored value, and the default holds
 * again. A changed default, on the other hand, reaches only those who have nothing stored under
 * the key.
 */
#pragma once

#include "desktop/common/settings/settings_file.h"

/// The keys of "startup.ini", each with its default. Where the default depends on the PC, such as the
/// language or a folder, it is empty here and AppSettings works it out. Login, access tokens and hotkeys have
/// their own keys.
namespace Webcam::setting {

using Flag = Setting<bool>;
using Number = Setting<int>;
using Text = Setting<const char*>;

// Folders and preferences
inline constexpr Text kLanguage{"preference/language", ""};
// The default stands in only for a missing key. An empty text that was stored reads as empty too,
// so a reader can't tell the two apart by the value.
inline constexpr Text kCapturePath{"preference/capture_path", ""};
inline constexpr Text kRecordingPath{"preference/recording_path", ""};
inline constexpr Flag kPresetExpand{"preference/preset_expand", false};
inline constexpr Text kRecordFormat{"record/format", "mp4"};

// Meeting recorder
inline constexpr Text kAiRecordingPath{"airecording/ai_recording_path", ""};
inline constexpr Flag kEnableAutoSummary{"airecording/enable_auto_summary", false};
inline constexpr Flag kEnableMeetingReminder{"airecording/enable_meeting_reminder", false};
// True only while the key is absent. A stored flag counts as set when its text is "true", in upper
// or lower case; a stored "1" reads as false here, in spite of this default.
inline constexpr Flag kIsFirstTimeLogin{"airecording/is_first_time_login", true};
inline constexpr Text kTranscriptionLanguage{"airecording/transcription_language", ""};
inline constexpr Flag kShowAutoSummaryReminder{"airecording/show_auto_summary_reminder", true};
inline constexpr Flag kShowClickViewRecording{"airecording/show_click_view_recording", true};
inline constexpr Flag kShowFeatureGuide{"airecording/show_feature_guide", true};
inline constexpr Flag kShowPrivacyAgreementPrompt{"airecording/show_privacy_agreement_prompt", true};
inline constexpr Flag kShowStopRecordingNoNetwork{"airecording/show_stop_recording_no_network", true};
inline constexpr Flag kShowViewRecordingWebsite{"airecording/show_view_recording_website", true};

// The program
inline constexpr Flag kEnableDevelop{"enable_develop", false};
inline constexpr Text kAppVersion{"app_version", ""};
inline constexpr Text kTranslationVersion{"translation_version", ""};
inline constexpr Number kUiColorMode{"ui_color_mode", 0};
// The default isn't 0, and 0 is what a stored text that is no number reads as. So a missing value
// and an unreadable one give different results here, unlike with the color mode above.
inline constexpr Number kCloseWindowType{"close_window_type", 1};
inline constexpr Flag kEnableGlobalHotkey{"enable_global_hotkey", false};
inline constexpr Flag kEnableHotkeyDot{"enable_hotkey_dot", false};
inline constexpr Flag kEnableDataReport{"enable_data_report", false};
inline constexpr Flag kEnableReportLog{"enable_report_log", false};
// Without a stored value this one is on, while the two reports above are off.
inline constexpr Flag kEnableReportSettings{"enable_report_settings", true};
inline constexpr Flag kAllowAdjustMicrophoneVolume{"allow_adjust_microphone_volume", false};
inline constexpr Flag kIsFirstTimeChromaKey{"is_first_time_chroma_key", true};
inline constexpr Text kProbeHint{"hwaccel/probe_hint", ""};
// This key and the next two share a group, so removing "areas/" clears all three at once.
inline constexpr Text kAreasEditedOn{"areas/edited_on", ""};
inline constexpr Text kMirrorOffOn{"areas/mirror_off_on", ""};
inline constexpr Text kVerticalMirrorOffOn{"areas/vertical_mirror_off_on", ""};
inline constexpr Text kOverlayFontFamily{"overlay/text_font_family", ""};
inline constexpr Flag kUserUninstallVcam{"VirtualCamera/UserUninstallVcam", false};
inline constexpr Number kMacVirtualCameraReboot{"VirtualCamera/MacVirtualCameraReboot", 0};
// A time as year, month, day, then hours, minutes and seconds. The start of 1970 lies before any
// present moment, so without a stored value the last ignoring counts as long past. The fixed width
// lets such texts sort in the order of time.
inline constexpr Text kAppUpdateIgnored{"update/app_ignore_time", "19700101-000000"};
inline constexpr Text kFirmwareUpdateIgnored{"update/firmware_ignore_time", "19700101-000000"};
inline constexpr Text kFirmwareSentTo{"update/firmware_sent_to", ""};
inline constexpr Flag kIgnoreDeskViewError{"notify/ignoreDeskViewError", false};
inline constexpr Flag kIgnoreWhiteboardError{"notify/ignoreWhiteboardError", false};
// Here the default is a word and not an empty text, so a test for emptiness doesn't find the
// missing choice. The ID below is empty in that case.
inline constexpr Text kSelectedAudioDevice{"selected_audio_device", "None"};
inline constexpr Text kSelectedAudioDeviceId{"selected_audio_device_id", ""};

// Guides that are still to be shown
inline constexpr Flag kEnableAutoframingGuide{"enable_autoframing_guide", true};
inline constexpr Flag kEnableBackVirtualGuide{"enable_backVirtual_guide", true};
inline constexpr Flag kEnableBeginnerGuideOstrel{"enable_beginner_guide_ostrel", true};
// The key is spelled differently from the constant. Only the key must stay as it is; the constant
// can be renamed freely.
inline constexpr Flag kEnableBeginnerGuideHost{"enable_beginner_guide_VZTHost", true};
inline constexpr Flag kEnableBeginnerGuideGimbal{"enable_beginner_guide_VztPTZ", true};
inline constexpr Flag kEnableDeskviewGuide{"enable_deskview_guide", true};
inline constexpr Flag kEnableDragGuide{"enable_drag_guide", true};
inline constexpr Flag kEnableHorizontalCorrectionGuide{"enable_horizontal_correction_guide", true};
inline constexpr Flag kEnableHorizontalCorrectionRemind{"enable_horizontal_correction_remind", true};
inline constexpr Flag kEnableHostDeskViewGuide{"enable_host_deskView_guide", true};
inline constexpr Flag kEnableOverheadGuide{"enable_overhead_guide", true};
inline constexpr Flag kEnableGimbalDeskViewGuide{"enable_PTZ_deskView_guide", true};
inline constexpr Flag kEnableSmartboardGuide{"enable_smartboard_guide", true};
inline constexpr Flag kEnableTrackRegionGuide{"enable_track_region_guide", true};
inline constexpr Flag kEnableWhiteboardGuide{"enable_whiteboard_guide", true};

// Developer panel
inline constexpr Flag kUseTestServer{"develop/use_test_server", false};
inline constexpr Number kAiServiceEnvironment{"develop/ai_service_environment", 2};
inline constexpr Number kAudioAlignDelay{"develop/audio_align_delay", 50};
inline constexpr Number kCameraStatusFreq{"develop/camera_status_freq", 1000};
inline constexpr Flag kEnableResampledPcmDebug{"develop/enable_resampled_pcm_debug", false};
inline constexpr Flag kPrintParams{"develop/print_params", false};
// The one flag of this group that is on by default, so resetting the group turns it on and the
// others off.
inline constexpr Flag kUseAlgoAlign{"develop/use_algo_align", true};

}  // namespace Webcam::setting
