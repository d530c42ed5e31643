/*
 * Lays markers over a slider with a single thumb and keeps track of where the pointer is. The
 * tooltip follows the pointer, or the value if just the keyboard is there; the text for screen
 * readers tells the value in either case. The value itself belongs to the owner, who gets changes
 * through `onChange`.
 */
import { type PointerEvent, useState } from "react";
import { getPercentageOfRectangle, Slider } from "#ui/kit/input/Slider.tsx";
import { RailMarkers } from "./RailMarkers.tsx";
import type { MarkedDate } from "./timelineTexts.tsx";
import { useFocusedThumb } from "./useFocusedThumb.ts";

export interface TimelineRailProps {
  readonly label: string;
  readonly min: number;
  readonly max: number;
  readonly step: number;
  readonly value: number;
  readonly onChange: (value: number) => void;
  /** Says what is at a part of the rail, from 0 to 1. */
  readonly getTooltipText: (percent: number) => string;
  readonly markDate?: MarkedDate;
}

/** The slider of a timeline. While the pointer or the keyboard is there, it says what time that is. */
export function TimelineRail({ label, min, max, step, value, onChange, getTooltipText, markDate }: TimelineRailProps) {
  // State and not a ref, so that the hook below gets the element in a new render once it exists.
  const [container, setContainer] = useState<HTMLDivElement | null>(null);
  // From 0 to 1, and undefined while the pointer is elsewhere; 0 is the left end.
  const [pointed, setPointed] = useState<number>();
  const isFocused = useFocusedThumb(container);
  // 15 o'clock between 6 and 18 is 0.75. An empty range is divided by 1, which gives 0 and not
  // NaN.
  const position = (value - min) / (max - min || 1);
  const percent = pointed ?? position;
  // Measures against the element that has the handler, not the part of the slider under the
  // pointer.
  const point = ({ currentTarget, clientX, clientY }: PointerEvent) =>
    setPointed(getPercentageOfRectangle(currentTarget.getBoundingClientRect(), clientX, clientY, "horizontal"));
  return (
    <div ref={setContainer} className="slider" onPointerMove={point} onPointerLeave={() => setPointed(undefined)}>
      <Slider
        aria-label={label}
        min={min}
        max={max}
        step={step}
        minLabel=""
        maxLabel=""
        values={[value]}
        onUpdate={([changed]) => onChange(changed)}
        tooltipProps={() => ({ visible: false })}
        thumbProps={() => ({ className: "components-timeline-thumb", "aria-valuetext": getTooltipText(position) })}
      />
      <RailMarkers
        showToolTip={isFocused || pointed !== undefined}
        percent={percent}
        tooltipText={getTooltipText(percent)}
        markDate={markDate}
      />
    </div>
  );
}
