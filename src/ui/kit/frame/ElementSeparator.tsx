import { type CSSProperties, type KeyboardEvent, type PointerEvent, useRef, useState } from "react";
import { joinClasses } from "#ui/kit/foundation/joinClasses.ts";
import { useTranslation } from "#ui/kit/foundation/useTranslation.ts";
import "./ElementSeparator.css";

export const Orientation = { Horizontal: 0, Vertical: 1 } as const;
export type Orientation = (typeof Orientation)[keyof typeof Orientation];

export interface ElementSeparatorPointerProps {
  /** The part that the first element has of both, from 0 to 1. */
  readonly ratio: number;
  /** The size of both elements together, in pixels. */
  readonly movableArea: number | undefined;
  readonly onRatioChanged?: (ratio: number) => void;
}

export interface ElementSeparatorProps extends ElementSeparatorPointerProps {
  /** `Horizontal` stands between elements that are side by side. */
  readonly orientation: Orientation;
  readonly separatorSize?: number;
  /** What it resizes, where there are several. */
  readonly name?: string;
  readonly className?: string;
  readonly style?: CSSProperties;
}

/** Lies over the border of two elements, and resizes them by pointer and arrow keys. */
export function ElementSeparator({
  orientation,
  separatorSize,
  name,
  className,
  style,
  ...pointerProps
}: ElementSeparatorProps) {
  const { translate } = useTranslation();
  const { isHovered, isDragged, ...handlers } = useElementSeparatorPointerHandler(orientation, pointerProps);
  const isLit = isHovered || isDragged;
  // It fades out only once it has been lit.
  const wasLit = useRef(false);
  wasLit.current ||= isLit;
  const isHorizontal = orientation === Orientation.Horizontal;
  return (
    // biome-ignore lint/a11y/useSemanticElements: a line between texts can't be moved, this one can
    <div
      {...handlers}
      role="separator"
      tabIndex={0}
      aria-label={[translate("elementSeparator.label"), name].filter(Boolean).join(": ")}
      aria-orientation={isHorizontal ? "vertical" : "horizontal"}
      aria-valuenow={Math.round(pointerProps.ratio * 100)}
      className={joinClasses(
        "core-element-separator",
        isHorizontal ? "core-element-separator--horizontal" : "core-element-separator--vertical",
        className,
        isLit ? "core-element-separator-group-hovered" : wasLit.current && "core-element-separator-group-unhovered",
      )}
      style={{ ...getStyle(orientation, separatorSize), ...style }}
    />
  );
}

/** Returns the size of a separator, and margins by which it takes no room of its own. */
export function getStyle(orientation: Orientation, separatorSize?: number): CSSProperties {
  const size = separatorSize || 30;
  const half = Math.floor(size / 2);
  return orientation === Orientation.Horizontal
    ? { width: size, margin: `0 ${-half}px` }
    : { height: size, margin: `${-half}px 1px` };
}

/** How far an arrow key moves the border, as a part of the whole. */
const keyStep = 0.02;

function useElementSeparatorPointerHandler(
  orientation: Orientation,
  { ratio, movableArea, onRatioChanged }: ElementSeparatorPointerProps,
) {
  const [isHovered, setHovered] = useState(false);
  const [isDragged, setDragged] = useState(false);
  const grip = useRef({ place: 0, ratio: 0 });
  const getPlace = ({ clientX, clientY }: PointerEvent) => (orientation === Orientation.Horizontal ? clientX : clientY);
  const move = (next: number) => {
    const clamped = Math.min(Math.max(next, 0), 1);
    if (clamped !== ratio) onRatioChanged?.(clamped);
  };
  return {
    isHovered,
    isDragged,
    onPointerOver: () => setHovered(true),
    onPointerOut: () => setHovered(false),
    onPointerDown: (event: PointerEvent<HTMLElement>) => {
      event.currentTarget.setPointerCapture(event.pointerId);
      grip.current = { place: getPlace(event), ratio };
      setDragged(true);
    },
    onPointerMove: (event: PointerEvent) => {
      if (isDragged && movableArea) move(grip.current.ratio + (getPlace(event) - grip.current.place) / movableArea);
    },
    onLostPointerCapture: () => setDragged(false),
    onKeyDown: (event: KeyboardEvent) => {
      const [back, forth] =
        orientation === Orientation.Horizontal ? ["ArrowLeft", "ArrowRight"] : ["ArrowUp", "ArrowDown"];
      if (event.key !== back && event.key !== forth) return;
      event.preventDefault();
      move(ratio + (event.key === forth ? keyStep : -keyStep));
    },
  };
}
