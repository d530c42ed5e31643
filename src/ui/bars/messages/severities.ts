/*
 * Translates the priority of a message into the two scales that the interface uses: a severity,
 * from which toasts get their category, and an icon for message boxes. Both are plain lookups with
 * a fallback for unknown priorities.
 */
import { MessageSeverity } from "#common/MessageSeverity.ts";
import { MessageBoxIconType } from "#frontend/services/messageBoxes.ts";
import { type NotifyMessageDetails, OutputMessagePriority } from "#frontend/services/NotificationManager.ts";

/**
 * Asks for the priority alone, so a caller needn't have a whole message.
 */
type Prioritized = Pick<NotifyMessageDetails, "priority">;

/**
 * A message with priority `None` counts as a success, so its toast is "positive".
 * `MessageSeverity.None` comes just from the fallback in `getSeverity`.
 */
const severities: Readonly<Record<OutputMessagePriority, MessageSeverity>> = {
  [OutputMessagePriority.None]: MessageSeverity.Success,
  [OutputMessagePriority.Success]: MessageSeverity.Success,
  [OutputMessagePriority.Info]: MessageSeverity.Information,
  [OutputMessagePriority.Warning]: MessageSeverity.Warning,
  [OutputMessagePriority.Error]: MessageSeverity.Error,
  [OutputMessagePriority.Fatal]: MessageSeverity.Fatal,
};

/**
 * Errors and fatal errors share an icon here, though their severities differ.
 */
const iconTypes: Readonly<Record<OutputMessagePriority, MessageBoxIconType>> = {
  [OutputMessagePriority.None]: MessageBoxIconType.NoSymbol,
  [OutputMessagePriority.Success]: MessageBoxIconType.Success,
  [OutputMessagePriority.Info]: MessageBoxIconType.Information,
  [OutputMessagePriority.Warning]: MessageBoxIconType.Warning,
  [OutputMessagePriority.Error]: MessageBoxIconType.Critical,
  [OutputMessagePriority.Fatal]: MessageBoxIconType.Critical,
};

/** Returns how grave a message is; `None` for a priority that isn't known. */
export function getSeverity({ priority }: Prioritized): MessageSeverity {
  // The table covers the priorities of the type, but a number from elsewhere may still miss it.
  // `??` steps in for a missing entry alone and would keep a severity whose value is 0.
  return severities[priority] ?? MessageSeverity.None;
}

/** Returns the icon that a message box has for a message. */
export function getIconType({ priority }: Prioritized): MessageBoxIconType {
  return iconTypes[priority] ?? MessageBoxIconType.NoSymbol;
}
