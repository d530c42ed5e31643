/*
 * Gives each listed severity its icons and its colour from one map, so that the two can't drift
 * apart. getSeverityIcon makes the element and toFill names the fill; the element doesn't carry
 * the fill, so a caller applies it itself. A severity that the map lacks gives `undefined` from
 * both.
 */
import type { ReactElement } from "react";
import { MessageSeverity } from "#common/MessageSeverity.ts";
import type { IconComponent } from "./createIcon.tsx";
import type { IconFill } from "./Icon.tsx";
import * as icons from "./icons.tsx";

interface SeverityLook {
  /**
   * Required even where there is one drawing: Warning has the same icon here and in `Solid`, so
   * `isHollow` changes nothing for it.
   */
  readonly Hollow: IconComponent;
  readonly Solid: IconComponent;
  readonly fill: IconFill;
}

/** How messages of each severity look, wherever they are shown. */
const looks: ReadonlyMap<MessageSeverity, SeverityLook> = new Map<MessageSeverity, SeverityLook>([
  [MessageSeverity.Success, { Hollow: icons.SvgStatusSuccessHollow, Solid: icons.SvgStatusSuccess, fill: "positive" }],
  [
    MessageSeverity.Information,
    { Hollow: icons.SvgInfoCircularHollow, Solid: icons.SvgInfoCircular, fill: "informational" },
  ],
  [
    MessageSeverity.Question,
    { Hollow: icons.SvgHelpCircularHollow, Solid: icons.SvgHelpCircular, fill: "informational" },
  ],
  [MessageSeverity.Warning, { Hollow: icons.SvgStatusWarning, Solid: icons.SvgStatusWarning, fill: "warning" }],
  [MessageSeverity.Error, { Hollow: icons.SvgStatusErrorHollow, Solid: icons.SvgStatusError, fill: "negative" }],
  [MessageSeverity.Fatal, { Hollow: icons.SvgStatusRejectedHollow, Solid: icons.SvgStatusRejected, fill: "negative" }],
]);

/** Returns the icon of a severity; `undefined` for `None`. */
export function getSeverityIcon(severity: MessageSeverity, isHollow = false): ReactElement | undefined {
  const look = looks.get(severity);
  // The capital letter matters: JSX would take a lower-case name for an HTML tag.
  const SeverityIcon = isHollow ? look?.Hollow : look?.Solid;
  return SeverityIcon && <SeverityIcon />;
}

/** Returns the colour of a severity's icon; `undefined` for `None`. */
export function toFill(severity: MessageSeverity): IconFill | undefined {
  return looks.get(severity)?.fill;
}
