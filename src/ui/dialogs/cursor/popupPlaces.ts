import type { Placement } from "@floating-ui/react";
import { Point, Rectangle, type RectangleProps } from "#ui/kit/foundation/Rectangle.ts";
import { popupPlacements, RelativePosition } from "#ui/kit/overlay/RelativePosition.ts";

export interface PopupSize {
  readonly width: number;
  readonly height: number;
}

interface Place {
  readonly x: number;
  readonly y: number;
}

/** Where a box lies along one axis: before the point, around it or behind it. */
type Side = -1 | 0 | 1;

/** Keyed by placement: the sides across and down, and whether the distance counts on both axes or only on the first. */
const sides: Readonly<Record<Placement, readonly [x: Side, y: Side, single?: "x"]>> = {
  left: [-1, 0],
  top: [0, -1],
  right: [1, 0],
  bottom: [0, 1],
  "top-start": [-1, -1],
  "top-end": [1, -1],
  "bottom-start": [-1, 1],
  "bottom-end": [1, 1],
  "left-start": [-1, 1, "x"],
  "left-end": [-1, -1, "x"],
  "right-start": [1, 1, "x"],
  "right-end": [1, -1, "x"],
};

/** Returns the placement that means the same as a relative position. */
export function mapToPlacement(position: RelativePosition): Placement {
  return popupPlacements[position][0];
}

/** Returns where a box lies that stands on one side of a point. "top-end" is above, and to the right. */
export function getPopupRect(
  point: Place,
  offset: Place,
  { width, height }: PopupSize,
  position: RelativePosition | Placement,
): Rectangle {
  const [x, y, single] = sides[typeof position === "string" ? position : mapToPlacement(position)];
  const left = getStart(point.x, width, x, offset.x);
  const top = getStart(point.y, height, y, single ? 0 : offset.y);
  return new Rectangle(left, top, left + width, top + height);
}

function getStart(at: number, size: number, side: Side, offset: number): number {
  if (side === 0) return at - size / 2;
  return side < 0 ? at - offset - size : at + offset;
}

const opposites = {
  vertical: new Map<RelativePosition, RelativePosition>([
    [RelativePosition.Top, RelativePosition.Bottom],
    [RelativePosition.TopLeft, RelativePosition.BottomLeft],
    [RelativePosition.TopRight, RelativePosition.BottomRight],
  ]),
  horizontal: new Map<RelativePosition, RelativePosition>([
    [RelativePosition.Left, RelativePosition.Right],
    [RelativePosition.TopLeft, RelativePosition.TopRight],
    [RelativePosition.BottomLeft, RelativePosition.BottomRight],
    [RelativePosition.LeftTop, RelativePosition.RightTop],
  ]),
};

/** Returns the other side of the point for a box that has left the window there. One axis at a time. */
export function autoFlip(
  position: RelativePosition,
  { left, top, right, bottom }: RectangleProps,
  windowWidth: number,
  windowHeight: number,
): { readonly outPos: RelativePosition; readonly flipped: boolean } {
  const outPos =
    findOpposite(opposites.vertical, position, top < 0, bottom > windowHeight) ??
    findOpposite(opposites.horizontal, position, left < 0, right > windowWidth);
  return { outPos: outPos ?? position, flipped: outPos !== undefined };
}

function findOpposite(
  pairs: ReadonlyMap<RelativePosition, RelativePosition>,
  position: RelativePosition,
  isBeforeStart: boolean,
  isBehindEnd: boolean,
): RelativePosition | undefined {
  if (isBeforeStart) return pairs.get(position);
  if (!isBehindEnd) return undefined;
  return pairs.entries().find(([, end]) => end === position)?.[0];
}

/** Returns the room that a popup takes on its side of the pointer, for the next one there. */
export function getDimension({ width, height }: PopupSize, position: RelativePosition): number {
  const axis = getSteppedAxis(position);
  return axis === "x" ? width : axis === "y" ? height : 0;
}

/** Returns an offset that is larger by what another popup takes on the same side. */
export function adjustOffset({ x, y }: Place, position: RelativePosition, dimension: number): Point {
  const axis = getSteppedAxis(position);
  return new Point(axis === "x" ? x + dimension : x, axis === "y" ? y + dimension : y);
}

function getSteppedAxis(position: RelativePosition): "x" | "y" | undefined {
  if (position === RelativePosition.LeftTop || position === RelativePosition.RightTop) return undefined;
  return position === RelativePosition.Left || position === RelativePosition.Right ? "x" : "y";
}
