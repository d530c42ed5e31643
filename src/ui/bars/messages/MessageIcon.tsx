/*
 * Chooses icons by the priority of a message, from one map for messages and another for the field
 * of the status bar. Both have a fallback, so a priority without an entry still gets an icon.
 */
import { type NotifyMessageDetails, OutputMessagePriority } from "#frontend/services/NotificationManager.ts";
import type { IconComponent } from "#ui/kit/icons/createIcon.tsx";
import { Icon, type IconFill } from "#ui/kit/icons/Icon.tsx";
import {
  SvgInfo,
  SvgInfoCircularHollow,
  SvgStatusError,
  SvgStatusErrorHollow,
  SvgStatusSuccess,
  SvgStatusWarning,
} from "#ui/kit/icons/icons.tsx";

type Look = readonly [IconComponent, IconFill];
/**
 * Success has no entry in the map below and gets this look as the fallback, like any other
 * priority that isn't listed.
 */
const success: Look = [SvgStatusSuccess, "positive"];
const looks = new Map<OutputMessagePriority, Look>([
  [OutputMessagePriority.Info, [SvgInfo, "informational"]],
  [OutputMessagePriority.Warning, [SvgStatusWarning, "warning"]],
  [OutputMessagePriority.Error, [SvgStatusError, "negative"]],
  [OutputMessagePriority.Fatal, [SvgStatusError, "negative"]],
]);

/**
 * Asks for the priority alone, so callers don't need a whole message.
 */
type Prioritized = Pick<NotifyMessageDetails, "priority">;

/** Returns the icon for a message. */
export function getIconSpecFromDetails({ priority }: Prioritized): IconComponent {
  return (looks.get(priority) ?? success)[0];
}

/** The icon of a message, in the colour that tells how grave it is. */
export function MessageIcon({ priority }: Prioritized) {
  // The name needs its capital letter: JSX would take a lowercase one for an HTML tag.
  const [Shown, fill] = looks.get(priority) ?? success;
  return (
    <Icon fill={fill}>
      <Shown />
    </Icon>
  );
}

/**
 * Here Info is the one left to the fallback, not Success: it shows SvgInfo in a message but
 * SvgInfoCircularHollow in the field.
 */
const fieldIcons = new Map<OutputMessagePriority, IconComponent>([
  [OutputMessagePriority.Success, SvgStatusSuccess],
  [OutputMessagePriority.Warning, SvgStatusWarning],
  [OutputMessagePriority.Error, SvgStatusErrorHollow],
  [OutputMessagePriority.Fatal, SvgStatusErrorHollow],
]);

/** Stands for a message in a field of the status bar. */
export function FieldIcon({ priority }: Prioritized) {
  // No fill is passed on below, so unlike in MessageIcon only the shape tells the priorities
  // apart, and Error and Fatal look the same.
  const Shown = fieldIcons.get(priority) ?? SvgInfoCircularHollow;
  return (
    <Icon>
      <Shown />
    </Icon>
  );
}
