import type { PointerEvent } from "react";
import { useDraggedValue } from "./useDraggedValue.ts";
import "./color.css";

export interface ColorBarProps {
  /** Decides on the colours of the track. */
  readonly kind: "hue" | "alpha";
  readonly label: string;
  readonly value: number;
  readonly max: number;
  readonly isHorizontal: boolean;
  readonly onDrag: (event: PointerEvent, track: HTMLElement) => void;
  /** Called with 1 or -1 for the arrow keys. */
  readonly onStep: (direction: number) => void;
}

/** A track with a dot. It begins at the left or at the bottom. */
export function ColorBar({ kind, label, value, max, isHorizontal, onDrag, onStep }: ColorBarProps) {
  const orientation = isHorizontal ? "horizontal" : "vertical";
  const place = `${(value / max) * 100}%`;
  return (
    <div className={`components-${kind}-container-${orientation}`}>
      <div
        {...useDraggedValue(onDrag, ({ x, y }) => onStep(x - y))}
        role="slider"
        tabIndex={0}
        aria-label={label}
        aria-orientation={orientation}
        aria-valuemin={0}
        aria-valuemax={max}
        aria-valuenow={value}
        className={`components-${kind}-slider`}
      >
        <div className={`components-${kind}-pointer`} style={isHorizontal ? { left: place } : { bottom: place }} />
      </div>
    </div>
  );
}
