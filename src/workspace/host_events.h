// The events that a host hears. Each begins with one of these words; where more follows, a blank stands
// between. The comments tell who sends an event, and when; docs/statements.md tells hosts what to do with it.
//
//     player.fireEvent(host_event::AnimationFinished, IQorinApplication::Queued);
#pragma once

#include <string_view>

namespace qorin::host_event {

// The player, before all others. When the host has dealt with it, the view is shown.
inline constexpr std::string_view WarmUp = "WarmUp";

// The player, next.
inline constexpr std::string_view Ready = "Ready";

// The player, once in each refresh period.
inline constexpr std::string_view Refresh = "Refresh";

// The player, when a model has been opened or added and its load script has run. It holds the display.
inline constexpr std::string_view ModelOpened = "ModelOpened";

// The player, when a model that was to come from a slow server cannot be had.
inline constexpr std::string_view ModelLoadAsyncFailed = "ModelLoadAsyncFailed";

// The player, for a key that the view has no use for: its number follows.
inline constexpr std::string_view KeyDown = "KeyDown";
inline constexpr std::string_view KeyUp = "KeyUp";

// The view's input, when a drag with a mouse tool begins, and when it has ended without being taken back.
inline constexpr std::string_view ToolActionStarting = "ToolActionStarting";
inline constexpr std::string_view ToolActionFinished = "ToolActionFinished";

// The view's input, before a tool gets a click, and when something has come of it.
inline constexpr std::string_view ToolClickStarting = "ToolClickStarting";
inline constexpr std::string_view ToolClickFinished = "ToolClickFinished";

// The two tools that pick, on a click: the object's name follows, or the place in the scene as "x,y,z".
inline constexpr std::string_view PickObject = "PickObject";
inline constexpr std::string_view Pick = "Pick";

// The view, when the right button comes up after a click that would open the player's menu, but the host
// wants none. Not earlier: until then no other toolkit can open one.
inline constexpr std::string_view ContextMenu = "ContextMenu";

// The view, which has no use for the wheel: the steps follow, negative ones towards the user.
inline constexpr std::string_view MouseWheel = "MouseWheel";

// The view, when an animation has been played to its end.
inline constexpr std::string_view AnimationFinished = "AnimationFinished";

// The planogram, when it needs to know something from the host's database: a query follows. No statement can
// make up an event that begins with "ExecuteDB", so the host may run what these two bring.
inline constexpr std::string_view ExecuteDBQueryCommand = "ExecuteDBQueryCommand";

// The planogram, when the host's database is to change: SQL statements follow, each with "@@" behind it.
inline constexpr std::string_view ExecuteDBNonQueryCommandsUpdateMaster =
    "ExecuteDBNonQueryCommandsUpdateMaster";

} // namespace qorin::host_event
