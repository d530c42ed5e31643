import type { BoundingBoxDto, CoordinateDto } from "#clients/site/siteRecords.ts";
import type { Position } from "./Coordinate.ts";
import { calculateCoordinateDistance, metersToDegrees } from "./distances.ts";

/** West, south, east and north. East is above 180 if the box lies across that line. */
export type Bounds = readonly [west: number, south: number, east: number, north: number];

/** What a camera has to show, with a margin in pixels. */
export interface CameraBounds {
  readonly bounds: Bounds;
  readonly padding: number;
}

export type Sides = Readonly<Record<"top" | "bottom" | "left" | "right", number>>;

/** What a map shows first: a place at a zoom, or all of a box. */
export type InitialView =
  { readonly center: Position; readonly zoom: number } | { readonly bounds: Bounds; readonly padding?: number | Sides };

/** The lengths of a box's edges, in metres. */
export type EdgeLengths = Sides;

/** The room around what a map shows whole, in pixels. */
const padding = 48;

/** Returns the box as a camera takes it. */
export function normalizeViewportBoundingBox({ low, high }: BoundingBoxDto): CameraBounds {
  const east = high.longitude < low.longitude ? high.longitude + 360 : high.longitude;
  return { bounds: [low.longitude, low.latitude, east, high.latitude], padding };
}

export function calculateViewportBoundingBoxDistances(box: Bounds | BoundingBoxDto): EdgeLengths {
  const [west, south, east, north] = "low" in box ? normalizeViewportBoundingBox(box).bounds : box;
  return {
    top: calculateCoordinateDistance([west, north], [east, north]),
    bottom: calculateCoordinateDistance([west, south], [east, south]),
    left: calculateCoordinateDistance([west, south], [west, north]),
    right: calculateCoordinateDistance([east, south], [east, north]),
  };
}

/** Returns a box around a position, about as large as the one with these edges. */
export function focusBoundingBoxOnPosition(edges: EdgeLengths, [longitude, latitude]: Position): CameraBounds {
  const halfWidth = metersToDegrees((edges.top + edges.bottom) / 4);
  const halfHeight = metersToDegrees((edges.left + edges.right) / 4);
  return {
    bounds: [longitude - halfWidth, latitude - halfHeight, longitude + halfWidth, latitude + halfHeight],
    padding: 0,
  };
}

/** What `isInViewport` needs of a map. */
export interface Projector {
  project(position: [longitude: number, latitude: number]): { readonly x: number; readonly y: number };
  getCanvas(): { readonly clientWidth: number; readonly clientHeight: number };
}

/** Where the box of something drawn lies, in pixels from its place on the map. */
export interface TargetDimensions {
  readonly offset: readonly [x: number, y: number];
  readonly width: number;
  readonly height: number;
}

/** Whether something drawn at a position can be seen, its edges included. */
export function isInViewport(
  map: Projector,
  { longitude, latitude }: CoordinateDto,
  { offset }: Pick<TargetDimensions, "offset">,
): boolean {
  const { x, y } = map.project([longitude, latitude]);
  const { clientWidth, clientHeight } = map.getCanvas();
  const anchor = y + offset[1];
  return x >= 0 && x <= clientWidth && anchor >= 0 && anchor <= clientHeight;
}

/** Nearer pictures of places show nothing that people know them by. */
const largestSnapshotZoom = 11;

/** Returns the zoom of a picture that shows all of a box. */
export function findOptimalZoom(
  box: BoundingBoxDto,
  { width, height }: { readonly width: number; readonly height: number },
): number {
  const [west, south, east, north] = normalizeViewportBoundingBox(box).bounds;
  const scale = Math.cos((((south + north) / 2) * Math.PI) / 180);
  const pixelsPerDegree = Math.min(width / (east - west), (height * scale) / (north - south));
  const zoom = Math.floor(Math.log2((pixelsPerDegree * 360) / 256));
  return Math.min(Math.max(zoom, 0), largestSnapshotZoom);
}
