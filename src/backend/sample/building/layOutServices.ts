/*
 * Lays out the services storey by storey: for each water medium a riser and a main, then the air
 * ducts and the cable tray. Mains and ducts carry their branches as `children`, yet a branch is
 * placed in the building's coordinates, not relative to its parent. Pipes and branches are
 * modelled along x and turned into place by their angles, so a length is measured along x before
 * the turn.
 */
import type { YawPitchRollProps } from "#geometry/matrices/YawPitchRollAngles.ts";
import { type BuildingPart, dateOf, makeBox, makeCylinder, type Point, place, range } from "./BuildingPart.ts";
import { bay, baysLong, depth, floorOf, storeyHeight, storeys } from "./grid.ts";

const [coldBlue, hotRed] = [0xc88c3c, 0x4646d2];

/** What hangs below the ceilings: water pipes, air ducts and cable trays. */
export function layOutServices(): BuildingPart[] {
  return range(storeys).flatMap((storey) => [
    ...[coldWater, hotWater].flatMap((medium) => [makeRiser(storey, medium), makeMain(storey, medium)]),
    ...runs.map((run) => makeRun(storey, run)),
  ]);
}

// Water

interface Medium {
  readonly name: string;
  /**
   * Stored as `medium` in the values of the pipes.
   */
  readonly value: number;
  /** How far its pipes are from the corridor's middle; branches go to that side. */
  readonly offset: number;
  readonly color: number;
}
const coldWater: Medium = { name: "Cold", value: 1, offset: -0.4, color: coldBlue };
const hotWater: Medium = { name: "Hot", value: 2, offset: 0.4, color: hotRed };

/**
 * In metres: how high pipes run above the floor, how far risers stand from the west front, and the corridor from the
 * south one.
 */
const pipeHeight = 2.55;
const riserX = 0.6;
const corridor = 2 * depth;

function makeRiser(storey: number, medium: Medium): BuildingPart {
  // Starts one storey height below the main of this storey and is exactly that long, so it ends at
  // the main's level and risers of successive storeys join end to end.
  const from: Point = [riserX, corridor + medium.offset, floorOf(storey) + pipeHeight - storeyHeight];
  return makePipe(storey, medium, `${medium.name} riser ${storey}`, from, storeyHeight, 0.06, { pitch: 90 });
}

/** A pipe below the ceiling, with branches to the rooms on its side. */
function makeMain(storey: number, medium: Medium): BuildingPart {
  const [y, z] = [corridor + medium.offset, floorOf(storey) + pipeHeight];
  // Keeps `riserX` free at both ends: the main starts at the riser and stops 0.6 before the far
  // end of the grid.
  const length = baysLong * bay - 2 * riserX;
  // The sign of the offset picks the side: cold, at -0.4, branches towards smaller y, and hot, at
  // 0.4, towards larger y. Branches thus lead away from the other medium's main.
  const yaw = medium.offset < 0 ? -90 : 90;
  const children = range(7).map((i) =>
    makePipe(storey, medium, `${medium.name} branch ${storey}.${i + 1}`, [riserX + 4.5 * (i + 1), y, z], 5, 0.025, {
      yaw,
    }),
  );
  return {
    ...makePipe(storey, medium, `${medium.name} main ${storey}`, [riserX, y, z], length, 0.05),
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
  angles: YawPitchRollProps = {},
): BuildingPart {
  // The article number is the diameter in millimetres: a radius of 0.025 gives NP-50, and 0.06
  // gives NP-120. Even storeys list one check, odd ones both.
  return {
    className: "Pipe",
    label,
    ...place(origin, angles, { color }, makeCylinder([0, 0, 0], [length, 0, 0], radius)),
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

// Air and cables

interface Run {
  readonly name: string;
  readonly purpose: number;
  readonly color: number;
  readonly y: number;
  readonly size: readonly [width: number, height: number];
  /** To which side its branches go, and how far. */
  readonly reach: number;
}
const runs: readonly Run[] = [
  { name: "Supply air", purpose: 1, color: 0x3ca0e6, y: 9.6, size: [0.7, 0.4], reach: 1.6 },
  { name: "Cable tray", purpose: 3, color: 0x8cb482, y: 7.4, size: [0.6, 0.1], reach: 0 },
  { name: "Return air", purpose: 2, color: 0xd2a064, y: 4.4, size: [0.7, 0.4], reach: -1.6 },
];

function makeRun(storey: number, { name, purpose, color, y, size: [width, height], reach }: Run): BuildingPart {
  // Runs start at x = 1, so taking off 2 leaves 1 m free at either end.
  const length = baysLong * bay - 2;
  // Tops align at 3.2 above the floor, whatever the height: a duct of 0.4 has its underside at
  // 2.8, the tray of 0.1 at 3.1. Both clear the mains, which reach up to 2.6.
  const z = floorOf(storey) + 3.2 - height;
  // Shared by the run and its branches. Length is left out because it differs; branches also
  // replace width and height.
  const values = { storey, installedOn: dateOf(storey + 5), purpose, width, height };
  // A reach of 0 means no branches. Otherwise its sign gives the side and its size the length:
  // supply air at y = 9.6 is 0.7 wide, so its branches go from 9.95 to 11.55.
  const branches = reach === 0 ? [] : range(7);
  return {
    className: "Duct",
    label: `${name} ${storey}`,
    ...place([1, y, z], {}, { color }, makeBox([0, -width / 2, 0], [length, width, height])),
    values: { ...values, length },
    children: branches.map((i) => ({
      className: "Duct",
      label: `${name} branch ${storey}.${i + 1}`,
      ...place(
        [3 + 5 * i, y + (Math.sign(reach) * width) / 2, z + 0.1],
        { yaw: Math.sign(reach) * 90 },
        { color },
        makeBox([0, -0.2, 0], [Math.abs(reach), 0.4, 0.2]),
      ),
      values: { ...values, width: 0.4, height: 0.2, length: Math.abs(reach) },
    })),
  };
}
