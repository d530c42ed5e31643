/*
 * Draws progress as a straight bar or a turning circle. ProgressLinear wraps ProgressBar, turns a
 * status into a tone and adds labels, while ProgressBar clamps the value and hands it to the style
 * sheet as a custom property. A missing value makes the bar indeterminate all the way down.
 * Spinner stands alone and takes no value.
 */
import type { ComponentPropsWithRef, CSSProperties, ReactNode } from "react";
import { joinClasses } from "#ui/kit/foundation/joinClasses.ts";
import { useTranslation } from "#ui/kit/foundation/useTranslation.ts";
import { clampPercent } from "./clampPercent.ts";
import "./ProgressBar.css";
import { VisuallyHidden } from "#ui/kit/frame/Text.tsx";

export type Tone = "neutral" | "info" | "positive" | "attention" | "critical" | "negative" | "accent";

interface ToneProps {
  readonly size?: "small" | "medium" | "large";
  readonly tone?: Tone;
}

export interface ProgressBarProps extends ToneProps, ComponentPropsWithRef<"div"> {
  /** A percentage. Without it the bar only tells that something goes on. */
  readonly value?: number;
}

export function ProgressBar({
  value,
  size = "medium",
  tone = "neutral",
  className,
  style,
  ...attributes
}: ProgressBarProps) {
  const { translate } = useTranslation();
  // Clamps first, then rounds to three decimals: 33.33333 becomes 33.333 and 120 becomes 100.
  // Undefined stays undefined, while 0 is a real value and gives an empty, determinate bar.
  const shown = value === undefined ? undefined : Math.round(clampPercent(value) * 1000) / 1000;
  // Without a value this is false, and spreading false adds nothing, so assistive technology is
  // told no number.
  const progress = shown !== undefined && { "aria-valuenow": shown, "aria-valuemin": 0, "aria-valuemax": 100 };
  const filled = shown !== undefined && { "--✨ProgressBar-fill-portion-shown": `${shown}%` };
  // Attributes follow the role and ARIA values, so callers can override those, but not the class
  // or data attributes. The default label gives way when aria-labelledby names the bar.
  return (
    <div
      role="progressbar"
      aria-label={attributes["aria-labelledby"] ? undefined : translate("general.progress")}
      {...progress}
      {...attributes}
      className={joinClasses("✨ProgressBar", className)}
      data-_gm-size={size}
      data-_gm-tone={tone}
      data-_gm-variant={shown === undefined ? "indeterminate" : "determinate"}
      style={{ ...filled, ...style } as CSSProperties}
    />
  );
}

const statusTones = { positive: "positive", warning: "attention", negative: "critical" } as const;

export interface ProgressLinearProps extends Omit<ProgressBarProps, "tone"> {
  /**
   * Follows from a missing value when absent. If true, a given value is held back from the bar.
   */
  readonly indeterminate?: boolean;
  readonly status?: keyof typeof statusTones;
  /** A text below the bar, or one at each end. */
  readonly labels?: readonly ReactNode[];
}

/** A bar over the whole width, with texts below it. */
export function ProgressLinear({
  value,
  indeterminate = value === undefined,
  status,
  labels = [],
  className,
  style,
  ...bar
}: ProgressLinearProps) {
  // The class and style go to the wrapper, and all other attributes to the bar itself. Without a
  // status the tone is "accent", not ProgressBar's own "neutral".
  return (
    <div className={joinClasses("dxu-progress-indicator-linear", className)} style={style}>
      <ProgressBar {...bar} value={indeterminate ? undefined : value} tone={status ? statusTones[status] : "accent"} />
      {labels.length > 0 && (
        <div className="dxu-progress-labels">
          {labels.map((label, index) => (
            // biome-ignore lint/suspicious/noArrayIndexKey: the places are all that tells them apart
            <span key={index}>{label}</span>
          ))}
        </div>
      )}
    </div>
  );
}

export interface SpinnerProps extends ToneProps, ComponentPropsWithRef<"div"> {
  /** Read out in place of the picture. */
  readonly alt?: string;
}

export function Spinner({ alt, size = "medium", tone = "neutral", className, ...attributes }: SpinnerProps) {
  const { translate } = useTranslation();
  // Both circles share this shape, so the fill lies exactly on the track. A path length of 100
  // lets dashes be given as percentages of the circumference. The radius leaves 16 - (8 + 6.5) =
  // 1.5 units to the edge, room for half the stroke.
  const circle = { cx: 8, cy: 8, r: 6.5, pathLength: 100 };
  return (
    <div
      {...attributes}
      className={joinClasses("✨Spinner", className)}
      data-_gm-size={size}
      data-_gm-tone={tone}
      data-_gm-variant="indeterminate"
    >
      <svg className="✨SpinnerSvg" viewBox="0 0 16 16" aria-hidden>
        <circle className="✨SpinnerSvgTrack" {...circle} />
        <circle className="✨SpinnerSvgFill" {...circle} />
      </svg>
      <VisuallyHidden>{alt ?? translate("general.loading")}</VisuallyHidden>
    </div>
  );
}
