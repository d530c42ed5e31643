import type { GeometryStreamEntryProps, GeometryStreamProps } from "#common/element/GeometryStreamProps.ts";
import type { Placement3dProps } from "#common/element/Placement3d.ts";
import type { YawPitchRollProps } from "#geometry/matrices/YawPitchRollAngles.ts";

type Point = readonly [x: number, y: number, z: number];

/** One element of the sample building. */
export interface BuildingPart {
  readonly className: "Wall" | "Slab" | "Column" | "Pipe";
  /** No two parts have the same. */
  readonly label: string;
  readonly placement: Placement3dProps;
  readonly geom: GeometryStreamProps;
  /** The values of the class's own properties. */
  readonly values: Readonly<Record<string, unknown>>;
  /** What belongs to the part. */
  readonly children?: readonly BuildingPart[];
}

// All lengths are in metres.
const bay = 7.5;
const baysLong = 4;
const baysWide = 2;
const storeys = 4;
const storeyHeight = 3.5;
const slabThickness = 0.3;
const columnWidth = 0.4;
const clearHeight = storeyHeight - slabThickness;
/** Red, in the byte order of colours: transparency, blue, green, red. */
const red = 0x2828d2;

const range = (count: number) => Array.from({ length: count }, (_, i) => i);

/** An office building of four storeys on a grid of columns, with its water pipes. The same one each time. */
export function layOutBuilding(): { readonly structure: BuildingPart[]; readonly services: BuildingPart[] } {
  const structure: BuildingPart[] = range(storeys + 1).map(makeSlab);
  const services: BuildingPart[] = [];
  for (const storey of range(storeys)) {
    structure.push(...makeColumns(storey), ...makeWalls(storey));
    for (const medium of [coldWater, hotWater]) services.push(makeRiser(storey, medium), makeMain(storey, medium));
  }
  return { structure, services };
}

const floorOf = (storey: number) => storey * storeyHeight;

function makeSlab(storey: number): BuildingPart {
  const size: Point = [baysLong * bay + columnWidth, baysWide * bay + columnWidth, slabThickness];
  return {
    className: "Slab",
    label: storey === storeys ? "Roof" : `Slab ${storey}`,
    ...makeBox([-columnWidth / 2, -columnWidth / 2, floorOf(storey) - slabThickness], size),
    values: { storey, installedOn: dateOf(storey), thickness: slabThickness },
  };
}

/** Those in the middle are round. */
function makeColumns(storey: number): BuildingPart[] {
  return range(baysLong + 1).flatMap((i) =>
    range(baysWide + 1).map((j): BuildingPart => {
      const isInside = i > 0 && i < baysLong && j > 0 && j < baysWide;
      const [x, y, z] = [i * bay, j * bay, floorOf(storey)];
      const half = columnWidth / 2;
      return {
        className: "Column",
        label: `Column ${storey}.${"ABCDE"[i]}${j + 1}`,
        ...(isInside
          ? makeCylinder([x, y, z], clearHeight, half, { pitch: 90 })
          : makeBox([x - half, y - half, z], [columnWidth, columnWidth, clearHeight])),
        values: { storey, installedOn: dateOf(storey), height: clearHeight },
      };
    }),
  );
}

/** Outer walls between all columns, and thinner ones along the middle, with a gap to get in. */
function makeWalls(storey: number): BuildingPart[] {
  const z = floorOf(storey);
  const length = bay - columnWidth;
  const start = columnWidth / 2;
  const walls: [origin: Point, yaw: number, thickness: number][] = [];
  for (const i of range(baysLong)) for (const j of [0, baysWide]) walls.push([[i * bay + start, j * bay, z], 0, 0.25]);
  for (const j of range(baysWide)) for (const i of [0, baysLong]) walls.push([[i * bay, j * bay + start, z], 90, 0.25]);
  for (const i of range(baysLong - 1)) walls.push([[i * bay + start, bay, z], 0, 0.1]);
  return walls.map(([origin, yaw, thickness], i) => {
    const isOuter = thickness > 0.2;
    return {
      className: "Wall",
      label: `Wall ${storey}.${i + 1}`,
      ...makeBox(origin, [length, thickness, clearHeight], { yaw }, -thickness / 2),
      values: {
        storey,
        installedOn: dateOf(storey),
        length,
        thickness,
        isLoadBearing: isOuter,
        fireRating: isOuter ? "R90" : "R30",
      },
    };
  });
}

interface Medium {
  readonly name: string;
  readonly value: number;
  /** How far its pipes are from the middle of the building; branches go to that side. */
  readonly offset: number;
  readonly color?: number;
}
const coldWater: Medium = { name: "Cold", value: 1, offset: -0.6 };
const hotWater: Medium = { name: "Hot", value: 2, offset: 0.6, color: red };

const pipeHeight = 2.9;
const riserX = 0.6;

function makeRiser(storey: number, medium: Medium): BuildingPart {
  const from: Point = [riserX, bay + medium.offset, floorOf(storey) + pipeHeight - storeyHeight];
  return makePipe(storey, medium, `${medium.name} riser ${storey}`, from, storeyHeight, 0.04, { pitch: 90 });
}

/** A pipe below the ceiling, with branches to the rooms on its side. */
function makeMain(storey: number, medium: Medium): BuildingPart {
  const [y, z] = [bay + medium.offset, floorOf(storey) + pipeHeight];
  const length = baysLong * bay - 2 * riserX;
  const yaw = medium.offset < 0 ? -90 : 90;
  const children = range(7).map((i) =>
    makePipe(storey, medium, `${medium.name} branch ${storey}.${i + 1}`, [riserX + 4 * (i + 1), y, z], 5, 0.015, {
      yaw,
    }),
  );
  return {
    ...makePipe(storey, medium, `${medium.name} main ${storey}`, [riserX, y, z], length, 0.03),
    children,
  };
}

function makePipe(
  storey: number,
  { value, color }: Medium,
  label: string,
  origin: Point,
  length: number,
  radius: number,
  angles?: YawPitchRollProps,
): BuildingPart {
  const { placement, geom } = makeCylinder(origin, length, radius, angles);
  return {
    className: "Pipe",
    label,
    placement,
    geom: color === undefined ? geom : [{ appearance: { color } }, ...geom],
    values: {
      storey,
      installedOn: dateOf(storey + 4),
      length,
      diameter: 2 * radius,
      medium: value,
      maker: { name: "Northfield Pipes", article: `NP-${Math.round(2000 * radius)}` },
      checks: ["Pressure", "Insulation"].slice(0, 1 + (storey % 2)),
    },
  };
}

/** One storey is built each month. */
function dateOf(month: number): string {
  return new Date(Date.UTC(2024, month, 15)).toISOString();
}

/** A box that begins at the origin. `y` is where it begins across, to place walls by their middle. */
function makeBox(origin: Point, [x, width, z]: Point, angles: YawPitchRollProps = {}, y = 0) {
  const corner = [0, y, 0];
  const box = { origin: corner, baseOrigin: corner, baseX: x, baseY: width, capped: true, topOrigin: [0, y, z] };
  return placeBody(origin, angles, { box }, corner, [x, y + width, z]);
}

/** A cylinder that leads from the origin along the x axis. */
function makeCylinder(origin: Point, length: number, radius: number, angles: YawPitchRollProps = {}) {
  const cylinder = { start: [0, 0, 0], end: [length, 0, 0], radius, capped: true };
  return placeBody(origin, angles, { cylinder }, [0, -radius, -radius], [length, radius, radius]);
}

function placeBody(
  origin: Point,
  angles: YawPitchRollProps,
  body: GeometryStreamEntryProps,
  low: readonly number[],
  high: readonly number[],
): Pick<BuildingPart, "placement" | "geom"> {
  return { placement: { origin: [...origin], angles, bbox: { low: [...low], high: [...high] } }, geom: [body] };
}
