import {
  autoUpdate,
  flip,
  offset,
  type Placement,
  type ReferenceType,
  shift,
  size,
  type UseFloatingReturn,
  useFloating,
} from "@floating-ui/react";
import { useLayoutEffect } from "react";

export interface AnchorOptions {
  readonly isOpen: boolean;
  /** What the box stands beside: an element, or any rectangle. */
  readonly anchor: ReferenceType | null | undefined;
  readonly placement: Placement;
  /** Pixels between the two. */
  readonly distance?: number;
  /** Pixels that stay free at the edges of the window. */
  readonly margin?: number;
  /** Whether the box goes to another side where there is more room. */
  readonly autoflip?: boolean;
  /** Whether it is moved along its anchor to stay in the window. */
  readonly edgeLimit?: boolean;
}

/** Places a box beside its anchor, on the side where there is room, and keeps it there while either moves. */
export function useAnchored({
  isOpen,
  anchor,
  placement,
  distance = 4,
  margin = 4,
  autoflip = true,
  edgeLimit = true,
}: AnchorOptions): UseFloatingReturn {
  const floating = useFloating({
    open: isOpen,
    placement,
    strategy: "fixed",
    transform: false,
    whileElementsMounted: autoUpdate,
    middleware: [
      offset(distance),
      autoflip && flip({ padding: margin }),
      size({
        padding: margin,
        apply: ({ availableHeight, elements }) => {
          elements.floating.style.setProperty("--dxu-available-height", `${Math.max(availableHeight, 96)}px`);
        },
      }),
      // Only then, so that a box that can be lower doesn't cover its anchor.
      edgeLimit && shift({ padding: margin, crossAxis: true }),
    ],
  });
  const { setPositionReference } = floating.refs;
  useLayoutEffect(() => setPositionReference(anchor ?? null), [setPositionReference, anchor]);
  return floating;
}
