import type { GeometryStreamEntryProps, GeometryStreamProps } from "#common/element/GeometryStreamProps.ts";
import type { Placement3dProps } from "#common/element/Placement3d.ts";
import type { YawPitchRollProps } from "#geometry/matrices/YawPitchRollAngles.ts";
import type { GeometryProps } from "#geometry/serialization/GeometryProps.ts";

// All lengths are in metres.

export type Point = readonly [x: number, y: number, z: number];

/** One element of the sample building. */
export interface BuildingPart {
  readonly className:
    | "Wall"
    | "Slab"
    | "Column"
    | "Window"
    | "CurtainWall"
    | "Door"
    | "Pipe"
    | "Duct"
    | "RoofUnit"
    | "SolarPanel"
    | "Desk"
    | "Canopy";
  /** No two parts have the same. */
  readonly label: string;
  readonly placement: Placement3dProps;
  readonly geom: GeometryStreamProps;
  /** The values of the class's own properties. */
  readonly values: Readonly<Record<string, unknown>>;
  /** What belongs to the part. */
  readonly children?: readonly BuildingPart[];
}

/** A body in the part's own coordinates, and the box around it. */
export interface Body {
  readonly geometry: GeometryProps;
  readonly low: Point;
  readonly high: Point;
}

/** How the bodies after it look. Without it they look as their category says. */
export interface Look {
  /** In the byte order of colours: transparency, blue, green, red. */
  readonly color?: number;
  /** From 0 (opaque) to 1. */
  readonly transparency?: number;
}

export const range = (count: number) => Array.from({ length: count }, (_, i) => i);

export function makeBox(low: Point, size: Point): Body {
  const [x, y, z] = low;
  const [width, depth, height] = size;
  const topOrigin: Point = [x, y, z + height];
  const box = { origin: low, baseOrigin: low, baseX: width, baseY: depth, capped: true, topOrigin };
  return { geometry: { box }, low, high: [x + width, y + depth, z + height] };
}

export function makeCylinder(start: Point, end: Point, radius: number): Body {
  const cylinder = { start, end, radius, capped: true };
  const along = end.map((value, i) => value - start[i]);
  const length = Math.hypot(...along);
  // A circle reaches the less far along an axis, the more it faces it.
  const reach = along.map((value) => radius * Math.sqrt(Math.max(0, 1 - (value / length) ** 2)));
  const corner = (pick: (a: number, b: number) => number, sign: number): Point => [
    pick(start[0], end[0]) + sign * reach[0],
    pick(start[1], end[1]) + sign * reach[1],
    pick(start[2], end[2]) + sign * reach[2],
  ];
  return { geometry: { cylinder }, low: corner(Math.min, -1), high: corner(Math.max, 1) };
}

/** An upright plate in the xz plane, from y = 0 on, with rectangular openings. */
export function makePlate(
  [width, height]: readonly [number, number],
  thickness: number,
  openings: readonly Opening[] = [],
): Body {
  const outline = [{ x: 0, z: 0, width, height }, ...openings].map(({ x, z, width, height }) => {
    const corners = [0, 1, 2, 3, 0].map((i): Point => {
      return [x + (i === 1 || i === 2 ? width : 0), 0, z + (i >= 2 ? height : 0)];
    });
    return { loop: [{ lineString: corners }] };
  });
  const contour = outline.length === 1 ? outline[0] : { parityRegion: outline };
  return {
    geometry: { linearSweep: { contour, capped: true, vector: [0, thickness, 0] } },
    low: [0, 0, 0],
    high: [width, thickness, height],
  };
}

export interface Opening {
  readonly x: number;
  readonly z: number;
  readonly width: number;
  readonly height: number;
}

/** Where a part stands, and what it is made of: bodies, and looks for those after them. */
export function place(
  origin: Point,
  angles: YawPitchRollProps,
  ...pieces: readonly (Body | Look)[]
): Pick<BuildingPart, "placement" | "geom"> {
  const bodies = pieces.filter((piece): piece is Body => "geometry" in piece);
  const corner = (key: "low" | "high", pick: (...values: number[]) => number) =>
    [0, 1, 2].map((axis) => pick(...bodies.map((body) => body[key][axis])));
  return {
    placement: {
      origin: [...origin],
      angles,
      bbox: { low: corner("low", Math.min), high: corner("high", Math.max) },
    },
    geom: pieces.map(
      (piece): GeometryStreamEntryProps => ("geometry" in piece ? { ...piece.geometry } : { appearance: { ...piece } }),
    ),
  };
}

/** One storey is built each month. */
export function dateOf(month: number): string {
  return new Date(Date.UTC(2024, month, 15)).toISOString();
}
