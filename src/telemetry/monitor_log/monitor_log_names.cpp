#include "telemetry/monitor_log/monitor_log_names.h"

#include <initializer_list>
#include <span>

namespace NV_webservice {
namespace {

// The formatter would give each name a line of its own.
// clang-format off

constexpr std::string_view kClientTypes[] = {
    "Quro Main Client", "Chat", "Phone", "Clips",
};

constexpr std::string_view kEventLocations[] = {
    "Meeting Tab", "Home Tab", "Contacts Tab", "In Meeting", "Not Signed In", "Message Display",
    "Tool Bar", "Edit Box", "Side Bar", "Main Tab", "Main Title Bar", "Security Panel",
    "Participants Panel", "Meeting Report Panel", "Transfer Alert", "Contacts Panel",
    "Contact Profile", "Participant Menu", "Video More Menu", "In Breakout Room", "Video Preview",
    "Join Audio Dialog", "Join Before Host Dialog", "Participants Toolbar", "Float Toolbar",
    "Keyboard Shortcuts", "Starred Panel", "Contacts Panel Search Bar", "Search Bar", "Widget",
    "History Panel", "Voicemail Panel", "SMS Panel", "Phone Panel", "Dial Keypad",
    "Contacts Dropdown Menu", "Apps Main Panel", "Lobby", "Settings", "Chats", "Join a Channel",
    "Tagged Channel Link", "Tool Panel", "Search", "Folders More Menu", "Profile Card", "Deeplink",
    "Ringtone Setting", "Waiting Room", "Meetings Tab", "Inviting You To Meeting", "Files",
    "Folders", "Channels", "Recents", "Chat Title Caret", "SMS Tab", "Conversation", "Chat Header",
    "ChatTelemetries", "Meeting Chat", "Overflow Menu", "Share Chat Messages", "Edit Shared Chat",
    "Remove Shared Chat", "Signed In", "Recorder",
};

constexpr std::string_view kEvents[] = {
    "Start Meeting", "Schedule Meeting", "Share Screen", "Back To Meeting", "Adjust Settings",
    "Accessing Recordings", "Add Contact", "Add Group", "Start Chat", "Invite To Meeting",
    "Read Chat Message", "Send Chat Message", "Recording", "ChangeViews", "Breakout Room",
    "Mark As Unread", "Delete Chat Message", "Edit Chat Message", "File Actions", "Search",
    "Open Searched Message", "Open Searched Contents", "Invite Others  ", "Block Contact",
    "Unblock Contact", "File Upload", "Image Upload", "Link Shared", "Screen Shot",
    "Start New Group", "Start New Chat", "Image Actions", "Browse Contents", "Open Contents",
    "Open Chat In New Window", "Chat History", "Jump To Chat", "End Meeting", "Switch Tab",
    "Force Sign In", "Handle App Disclaimer", "Handle Record Disclaimer",
    "Handle Remote Control Disclaimer", "Tap Security", "Lock Meeting", "Enable Waiting Room",
    "Chat", "Rename Themeselves", "Annotate", "Share Content Watermark", "Remove Participant",
    "Report", "Send", "Cancel", "Add Profile Picture", "Edit Profile Picture", "Unmute Themselves",
    "Mute Actions", "Tap Reactions", "Respond", "Warm Transfer", "Blind Transfer",
    "Transfer to Voicemail", "Video Call", "Phone Call", "Allow To Multi-pin",
    "Allow Participants To Choose Room", "Recreate",
    "Allow Participants To Return To Main Session At Any Time",
    "Automatically Move All Assigned Participants Into Breakout Rooms",
    "Auto Close Breakout Rooms After A Few Minutes", "Countdown After Closing Breakout Room",
    "Video Preview Shown", "Always Show Video Preview", "Join Without Video", "Join With Video",
    "Change Virtual Background", "Join Audio Shown", "Join With Computer Audio",
    "Test Speaker And Microphone", "Automatically Join Audio", "Call Me", "JBH Dialog Shown",
    "Test Computer Audio", "Sign In", "Minimize", "Caret", "Call Initiated", "Call Offered",
    "Call Declined", "Call Held", "Call Accepted", "Call Transfer", "Call Transfer Initiated",
    "Call Transfer Completed", "Call Transfer Received", "Call Muted", "Change Caller ID",
    "Get Additional Info", "Receive Queue Calls", "Receive Group Calls", "View Options", "Use Draw",
    "Use Text", "Use Eraser", "Use Spotlight", "Use Stamp", "Use Select", "Hide this Chat",
    "Meet with Video", "Meet without Video", "Mark as Read", "Notify Me When Available",
    "Add members", "View Profile", "Open in New Window", "Star this Contact", "Unstar this Contact",
    "Add to Group", "Add to Auto Answer Group", "Remove from Auto Answer Group",
    "Clear Chat History", "Delete Contact", "Star this Chat", "Unstar this Chat",
    "Star this Channel", "Unstar this Channel", "Notifications", "Mute Channel", "Unmute Channel",
    "Mute Chat", "Unmute Chat", "Leave Chat", "Leave Channel", "Record Alert", "Open", "Close",
    "Share", "Meet", "Switch", "Add Bots", "Set Status Message", "View", "Refresh App",
    "Show Start Meeting Prompt", "Apps Icon Clicked", "Apps Available", "Apps Unavailable",
    "Preview Page", "PreApproval Notification Received", "PreApproval Notification Viewed",
    "Audio Message", "Video Message", "Record Video Message", "Preview Channel", "Join Channel",
    "Clicked MacOs Upgrade", "Deep Link Create", "Deep Link Click", "Create Folder", "Edit Folder",
    "Delete Folder", "New Chat", "Toolbar", "Sidebar Settings", "30 Minutes Notice",
    "40 Minutes Notice", "Set Meeting Default Language", "Set Up Manual Captioner",
    "Select Speaking Language - Okay", "Select Speaking Language", "Select Translation",
    "Show Captions", "Caption Settings", "Live Transcript", "Hide Captions",
    "Show Chat Promo Tooltip", "Show Message Your Team Tooltip", "Show Chat Promotion Modal",
    "Open Chat In New Window Toasts", "Upsell Banner Displayed", "Upsell Banner", "Direct Number",
    "Extension ID", "Contact Center", "Contacts", "Waiting Room Shown", "Test Speaker And Mic",
    "Pause", "Waiting Room Exited", "Waiting Room Minimized", "Waiting Room Maximized", "Play",
    "Mute", "Unmute", "Computer Audio", "Join Meeting", "Inviting You To Meeting Shown", "Decline",
    "Whiteboard File", "Create New", "Choose Existing", "Codec Strategy", "Reminders",
    "Reminder Me", "Mark a Reminder as Done", "Reschedule a Reminder", "Edit a Reminder",
    "Cancel a Reminder", "Message Menu", "Video Actions", "Image Display", "Set Presence",
    "Presence State Change", "Folder Hover Preview", "Create a Channel", "Join a Channel",
    "Add a Bot", "Collapse All", "Settings", "Collapse All Shortcut", "Channels", "Recents",
    "Chats", "Bots", "New Meeting", "Meeting Info & More Options", "Calendar Integration Modal",
    "Mention", "ChatTelemetries", "Video Message Tool Tip", "Click On Video Message",
    "Tool Tip Displayed For Meeting Chat Share", "Tool Tip Clicked For Meeting Chat Share",
    "Click On Meeting Chat Overflow Menu", "Click On Share Meeting Chat",
    "Click On Edit Shared Chat", "Remove", "View Meeting Chat", "Drafts",
    "Post Meeting Dialog Show", "Post Meeting Dialog Sign Up", "Post Meeting Dialog Sign In",
    "Post Meeting Dialog Close", "In-Client Dialog Phone Setup Show",
    "In-Client Dialog Phone Setup Get Started", "In-Client Dialog Phone Setup Close",
    "Clips_Record", "Clips_Tab_Click", "Clips_Create_MenuBar", "SendLogs",
    "You’ve been upgraded dialog displayed", "In Meeting AI Consent Prompt Dialog Free",
};

constexpr std::string_view kSubEvents0[] = {
    "Start With Video", "Start Without Video", "Join Meeting", "To Meeting Id", "To Sharing Key",
    "Direct Share", "Adjust Instant Meeting PMI", "Start Scheduled Meeting", "Local Recording",
    "Cloud Recording", "Create New Group", "Join Public Group", "Group Meeting", "1 to 1 Meeting",
    "Join Computer Audio", "Stop Video", "Start Video", "Mute", "UnMute", "Invite By Contact",
    "Invite By Email", "Invite By Phone", "Invite By Quro Rooms", "Invite By Room System",
    "Start Recording", "Stop Recording", "Active Speaker View", "Gallery View", "Split View",
    "Meeting Share", "Assigned Mannually", "Assigned Automatically", "Not Signed In", "Download",
    "Show In Finder", "In This Chat", "In All Chats", "Notification Settings", "Group Settings",
    "Adjust Status", "Set Personal Note", "Remove Status Message", "Open File", "Save As",
    "Add To Emoji", "Share", "Copy", "Share", "Cancel Download", "Browser Contents Images",
    "Browser Contents AllFiles", "Open Contents Images", "Open Contents AllFiles",
    "Chat History Open", "Chat History Clear", "Chat History Close", "Jump To Chat Search",
    "Jump To Chat Jump", "Leave Meeting", "End Meeting", "Cancel", "To Meetings", "Try Top",
    "Agree", "Continue", "Approve", "Decline", "On", "Off", "Save", "Ask to Unmute All",
    "Raise Hand", "Yes", "No", "Go Slower", "Go Faster", "More", "Thumbs Up", "Thumbs Down", "Clap",
    "Coffee", "Away", "Clear All", "Heart", "Joy", "Open Mouse", "Tada", "Mute Me", "Reclaim Host",
    "Merge To Meeting Window", "Mute All", "Unmute All", "Lower Hand", "Lower All Hands", "Join",
    "Let Participants Choose Room", "To On", "To Off", "Recover To Pre-assigned Rooms",
    "Recreate All Rooms", "Hold", "Unhold", "Contact Screen In Focus", "Contact Screen Minimized",
    "Contact Screen Out Of Focus", "Blind Transfer", "Warm Transfer", "Transfer To Voicemail",
    "Transfer Offered", "Transfer Accepted", "Follow Message", "Star", "Open File",
    "Pin For Everyone", "Mark As Unread", "Save As", "Add To Emoji", "View Meeting Share",
    "Viewer Annotate", "Clear All Feedback", "Open Mouth", "Got It", "Remove", "Allow",
    "Join Channel", "Top Results", "Tool Panel", "Create New", "Upload From", "Search", "Send",
    "Retake", "1-o-1", "MUC", "Public Channel", "Private Channel", "External", "Internal", "Unread",
    "Mentions", "Missed Calls", "Contact Requests", "Bookmarks", "Files", "Dialog Shown", "Upgrade",
    "Assign Participant To Type", "View Full Transcript", "Enable Live Transcription",
    "Disable Live Transcription", "View Full Transcript - Alpha", "Chinese(Simplified)",
    "Chinese(Traditional)", "German", "English", "Spanish", "French", "Italian", "Japanese",
    "Korean", "Polish", "Portuguese", "Russian", "Turkish", "Vietnamese",
    "Assign Participant To Type - Alpha", "Dutch", "Chat", "Start a Chat", "Ukrainian",
    "Upsell Banner Displayed", "Close", "CTA", "Default", "Not Default", "Arabic", "Bengali",
    "Czech", "Estonian", "Finnish", "Greek", "Hebrew", "Hindi", "Hungarian", "Indonesian", "Malay",
    "Persian", "Romanian", "Swedish", "Tamil", "Telugu", "Tagalog", "Open", "In 30 minutes",
    "In 1 hour", "In 3 hours", "Tomorrow at 9 AM", "Next Monday", "Custom", "All", "Upcoming",
    "Past", "Share Message", "Quote", "Bookmark", "Edit", "Delete", "Open In New Window",
    "Copy Link to Message", "Rotate", "Available", "Do Not Disturb", "Busy", "Presenting",
    "In A Meeting", "In A Call", "In A Calendar Event", "Offline", "Go to Chat", "Go to Channel",
    "Create a Channel", "Join a Channel", "New Chat", "Add a Bot", "Huddle View", "Remove Bookmark",
    "Unfollow Message", "Mark As Read", "Unpin For Everyone", "Your Calendar", "Copy Invitation",
    "Edit Meeting", "Join from a Room", "Go to Settings", "View in Calendar", "User", "Group",
    "PostMessage", "Reconnect", "Reminders", "XMSReqPerf", "Onboarding", "Video Background",
    "Record", "Existing", "New", "Drafts", "Open Session", "Click Red Badge", "Show Reply",
    "Out of Office", "Open DB", "DB is Corrupted", "Sync operations on DB",
    "ASync operations on DB", "DB IO counts per X minutes", "Start", "Pause", "Resume", "Finish",
    "MCMLogs", "WebLogs", "WebCreated", "Quro Tessa Pro", "Displayed", "Clicked", "Closed",
};

constexpr std::string_view kSubEvents2000[] = {
    "App Init handler", "App Login", "App Login handler", "XMPP Signon", "XMPP Signon handler",
    "Singup", "Singup handler", "IM Ready", "Broadcast Sync Msg handler",
    "Connect Status Update handler", "InitMainboard handler", "Prepare XMPP Signon handler",
    "Load Modules handler", "AfterModuleLoaded handler", "InitAppUI handler", "InitAppData handler",
    "AUIM:LoginReturn handler", "NVPTWSS:LoginReturn handler", "NVPTA:LoginReturn handler",
    "Refresh Token", "Refresh Token handler", "Sign and Safe Check",
};

constexpr std::string_view kSubEvents2100[] = {
    "Fetch emoji info", "UI Fetch thread msg", "Sync Thread", "Fetch Jump Thread",
    "Fetch History Comment", "Fetch History Thread", "Fetch Emoji Count Info",
    "Emoji Action Result", "Sync Thread Comment Count", "Sync Comment Count", "Sync Single Thread",
    "Request OptionKeys", "Base Request", "Sync Thread Comment CountEx",
};

constexpr std::string_view kSubEvents2300[] = {
    "Fetch emoji info handler", "UI Fetch thread msg handler", "Sync Thread handler",
    "Fetch Jump Thread handler", "Fetch History Comment handler", "Fetch History Thread handler",
    "Fetch Emoji Count Info handler", "Emoji Action Result handler",
    "Sync Thread Comment Count handler", "Sync Comment Count handler", "Sync Single Thread handler",
    "Request OptionKeys Handler", "Base Request handler", "Sync Thread Comment CountEx handler",
    "Http Switch handler", "XMPP Parse Data handler",
};

constexpr std::string_view kSubEvents2500[] = {
    "XMPP pump heartbeat", "messenger heartbeat", "Lync download heartbeat", "ptapp msg heartbeat",
    "confinstancemgr heartbeat", "mpmeetmgr heartbeat", "confmgr heartbeat",
    "chat leftlist heartbeat", "chat msgcontrol heartbeat", "webservice heartbeat",
    "chat image heartbeat", "Emoji Countinfo heartbeat", "PTAPP heartbeat", "WELMLIB heartbeat",
    "Outlook IPC Server heartbeat", "Outlook IPC Listen heartbeat", "DMService Mgr heartbeat",
    "Mesh Network heartbeat", "Autoupdate heartbeat", "Async Record heartbeat", "XMPP heartbeat",
    "AB Contact heartbeat", "Http Channel heartbeat", "Notification heartbeat",
    "Http Runner heartbeat", "Mainframe heartbeat", "Msg Thread heartbeat",
};

constexpr std::string_view kSubEvents2700[] = {
    "send message",
};

constexpr std::string_view kSubEvents2900[] = {
    "IM Receive handler", "session list update handler",
};

constexpr std::string_view kSubEvents3100[] = {
    "Open Session action", "Open Session handler", "Init Sessionlist handler", "qapp init handler",
    "topbar resize handler", "sort leftbar handler", "Base Window Create handler",
    "Open Mention action", "Open Mention handler", "Leftbar Selection handler",
    "Open Bookmark action", "Open Bookmark handler", "Update Unread handler", "Notify handler",
};

constexpr std::string_view kSubEvents3300[] = {
    "UpLoad File", "UpLoad File handler", "Share File", "Share File handler", "List File",
    "List File handler", "Download File", "Download File handler",
};

constexpr std::string_view kKeys[] = {
    "event_time", "time_zone", "client_type", "event_loc", "event", "sub_event", "uuid",
    "client_version", "user_id", "user_email", "client_os", "meeting_id", "in_meeting",
    "audio_on_off", "video_on_off", "start_time", "duration", "time_zone", "recurring_meeting",
    "host_video", "participant_video", "audio_options", "require_password", "record", "PMI",
    "enable_join_before_host", "calendar", "PMI_enabled", "email", "copy_url", "copy_invitation",
    "group_type", "number", "attendees", "qh_name", "is_cloud_recording",
    "optimize_for_full_screen_vid", "group_chat", "screenshare_content", "no_of_bo_rooms",
    "chat_id", "meeting_id", "group_chat", "message_type", "in_meeting", "status",
    "do_not_disturb_time", "notification_setting", "show_group_on_contact_list", "file_type",
    "file_location", "link_url", "keywords", "gif_key_words", "emoji_code", "audio_on_off",
    "video_on_off", "in_sharing", "is_webinar", "message_id", "account_id", "type", "language",
    "call_id", "line_id", "line_type", "concurrent_call_count", "connected_line",
    "transfer_outcome", "node_id", "share_to_bo", "is_OnQuro", "data_type", "client_id",
    "launch_tracking_id", "send_to", "personal_note", "show_on_mention", "note_display_time",
    "note_display_start_time", "note_display_end_time", "dismissed_pre_expiry",
    "apps_unavailable_reason", "search_from", "cloud_services", "menu_option", "shortcut_key_used",
    "link_for", "is_embedded_file_integration", "mentions", "missed_calls", "contact_requests",
    "bookmarks", "files", "only_allow_one_section_opened_at_a_time",
    "separate_Chat_channel_section", "show_dp_next_to_dm", "profile_card_access_from",
    "free_meeting_notice_title", "notice_id", "direct_number", "ringtone_id", "extension_id", "jid",
    "open_source", "custom_time_duration", "custom_note_length", "message_sent",
    "index_option_from_list", "msg_source", "chat_latency", "chat_error_code",
    "underlying_error_domain", "underlying_error_code", "chat_telemetry_timestamp", "host_email_id",
    "active_chat_user", "ws_req_url", "total_time", "nslookup", "tcp", "tls", "pre_transfer",
    "downloaded_size", "downloaded_speed", "download_content_lenght", "use_touch_up",
    "use_virtual_background", "add_external_participants", "session_type", "session_first_load",
    "db_success_latency", "db_error_code", "SQL_connection", "db_read_or_write",
    "db_sync_read_success", "db_sync_read_failure", "db_sync_write_success",
    "db_sync_write_failure", "db_sync_unknown_failure", "db_async_read_success",
    "db_async_read_failure", "db_async_write_success", "db_async_write_failure", "db_total_counts",
    "db_async_total_latency", "db_extended_string", "db_is_create_table", "db_file_size", "title",
    "message", "resolution", "noise_suppression", "light_adjustment", "mirror", "layout",
    "wallpaper", "immersive", "clips_id", "content",
};

constexpr std::string_view kExtendedKeys[] = {
    "stacks", "pID", "event_count", "reconnect", "request_type", "chat_mini_latency",
    "chat_avg_latency", "chat_login_type", "chat_log_enable", "chat_job_count", "chat_metrics_ver",
    "event_index", "chat_telemetry_timestamp", "chat_latency", "chat_file_size", "chat_error_code",
    "chat_domain_type",
};

constexpr std::string_view kTrackerFields[] = {
    "tna", "aid", "p", "dtm", "stm", "ttm", "tz", "e", "eid", "tv", "duid", "nuid", "tnuid", "uid",
    "vid", "sid", "ip", "res", "url", "ua", "page", "refr", "fp", "ctype", "cookie", "lang",
    "f_pdf", "f_qt", "f_realp", "f_wma", "f_dir", "f_fla", "f_java", "f_gears", "f_ag", "cd", "ds",
    "cs", "vp", "mac", "ue_pr", "ue_px", "co", "cx",
};

// clang-format on

/// Names with consecutive numbers.
struct Run {
  int32_t first;
  std::span<const std::string_view> names;
};

std::string_view Find(int32_t number, std::initializer_list<Run> runs) {
  for (const auto& [first, names] : runs) {
    const int64_t index = int64_t(number) - first;
    if (index >= 0 && index < int64_t(names.size())) return names[index];
  }
  return {};
}

}  // namespace

std::string_view ClientTypeName(int32_t number) {
  return Find(number, {{0, kClientTypes}});
}
std::string_view EventLocationName(int32_t number) {
  return Find(number, {{0, kEventLocations}});
}
std::string_view EventName(int32_t number) {
  return Find(number, {{0, kEvents}});
}
std::string_view SubEventName(int32_t number) {
  return Find(number, {{0, kSubEvents0},
                       {2000, kSubEvents2000},
                       {2100, kSubEvents2100},
                       {2300, kSubEvents2300},
                       {2500, kSubEvents2500},
                       {2700, kSubEvents2700},
                       {2900, kSubEvents2900},
                       {3100, kSubEvents3100},
                       {3300, kSubEvents3300}});
}

std::string_view ValueKeyName(int32_t key) {
  return Find(key, {{0, kKeys}, {2000, kExtendedKeys}});
}
std::string_view TrackerFieldName(int32_t key) {
  return Find(key, {{161, kTrackerFields}});
}

}  // namespace NV_webservice
