/*
 * Lays out the outer parts of the sample building from the grid's measures, as plain data and
 * without any shared state. Each function works out bodies in a part's own coordinates, and
 * `place` then sets them at a point of the building. Walls carry their windows as children, cut
 * from the same openings, so hole and window always match. In the list given to `place`, a look
 * holds for the bodies after it, so the order of the pieces matters.
 */
import {
  type Body,
  type BuildingPart,
  dateOf,
  type Look,
  makeBox,
  makeCylinder,
  makePlate,
  type Opening,
  type Point,
  place,
  range,
} from "./BuildingPart.ts";
import {
  bay,
  baysLong,
  baysWide,
  clearHeight,
  columnWidth,
  depth,
  floorOf,
  openBaysLong,
  openBaysWide,
  plinth,
  roofHeight,
  storeys,
} from "./grid.ts";

const wallThickness = 0.3;
const windowHeight = 1.9;
const windowSill = 0.8;
/** The width of a window's frame, seen from the front. */
const frameWidth = 0.07;
/**
 * Blue comes first in these numbers: 0xc8af96 is red 0x96, green 0xaf and blue 0xc8, a pale blue.
 */
const glass: Look = { color: 0xc8af96, transparency: 0.55 };
const metal: Look = { color: 0xa08c7a };

/** The building's outer skin: walls with windows on three sides, glass in front, parapets above. */
export function layOutEnvelope(): BuildingPart[] {
  return [...range(storeys).flatMap(makeWalls), ...range(storeys).flatMap(makeFront), makeDoor(), ...makeParapets()];
}

function makeWalls(storey: number): BuildingPart[] {
  const z = floorOf(storey);
  // Walls fit between the columns: they begin half a column after the grid line and are a whole
  // column shorter than the bay, such as 7.5 - 0.4 = 7.1.
  const start = columnWidth / 2;
  const half = wallThickness / 2;
  const walls: [origin: Point, yaw: number, length: number, windows: number][] = [];
  // A yaw of 90 turns the plate's length to the north and its thickness to the west. Starting at x
  // = 0.15, the wall thus reaches to -0.15 and has the grid line in its middle.
  for (const j of range(baysWide)) walls.push([[half, j * depth + start, z], 90, depth - columnWidth, 2]);
  for (const j of range(baysWide))
    walls.push([[baysLong * bay + half, j * depth + start, z], 90, depth - columnWidth, 2]);
  // Not turned, so the thickness goes north: from 17.85 to 18.15, around the grid line at 18.
  for (const i of range(baysLong)) walls.push([[i * bay + start, baysWide * depth - half, z], 0, bay - columnWidth, 3]);
  return walls.map(([origin, yaw, length, windows], i): BuildingPart => {
    const openings = placeWindows(length, windows);
    return {
      className: "Wall",
      label: `Wall ${storey}.${i + 1}`,
      ...place(origin, { yaw }, makePlate([length, clearHeight], wallThickness, openings)),
      values: {
        storey,
        installedOn: dateOf(storey + 1),
        length,
        thickness: wallThickness,
        isLoadBearing: true,
        fireRating: "R90",
      },
      children: openings.map((opening, k) =>
        makeWindow(storey, `Window ${storey}.${i + 1}.${k + 1}`, origin, yaw, opening),
      ),
    };
  });
}

function placeWindows(length: number, count: number): Opening[] {
  const width = 1.55;
  // Equal gaps between the windows and at both ends. For three windows in 7.1 that is (7.1 - 4.65)
  // / 4 = 0.6125, so they start at 0.6125, 2.775 and 4.9375.
  const gap = (length - count * width) / (count + 1);
  return range(count).map((i) => ({ x: gap + i * (width + gap), z: windowSill, width, height: windowHeight }));
}

function makeWindow(storey: number, label: string, origin: Point, yaw: number, opening: Opening): BuildingPart {
  const { x, z, width, height } = opening;
  // The hole in the frame, which the pane fills: 1.55 - 0.14 = 1.41 wide and 1.76 high.
  const inner = { x: frameWidth, z: frameWidth, width: width - 2 * frameWidth, height: height - 2 * frameWidth };
  const isTurned = yaw === 90;
  const depthInWall = 0.12;
  // A child is placed in the building's coordinates, not in the wall's, so the wall's turn is
  // applied by hand: along the wall is y and into it is -x when turned, else x and y. Other yaws
  // than 0 and 90 would need more than this.
  const at: Point = isTurned
    ? [origin[0] - depthInWall, origin[1] + x, origin[2] + z]
    : [origin[0] + x, origin[1] + depthInWall, origin[2] + z];
  // Lies in the middle of the frame's thickness of 0.08, from 0.03 to 0.05.
  const pane = makeBox([inner.x, 0.03, inner.z], [inner.width, 0.02, inner.height]);
  return {
    className: "Window",
    label,
    ...place(at, { yaw }, makePlate([width, height], 0.08, [inner]), glass, pane),
    values: { storey, installedOn: dateOf(storey + 2), width, height },
  };
}

/** Glass from floor to ceiling, with fins that keep the sun out. */
function makeFront(storey: number): BuildingPart[] {
  // Upper storeys leave out the bays of the open corner. Labels still count from the first bay, so
  // storey 1 starts with "Front 1.3".
  const first = storey === 0 ? 0 : openBaysLong;
  const length = bay - columnWidth;
  const fins = 8;
  const pane = makeBox([0, 0, 0], [length, 0.03, clearHeight]);
  // Eight spaces need nine fins, 7.1 / 8 = 0.8875 apart and centred on their marks. They end 0.02
  // before the glass.
  const finBodies = range(fins + 1).map(
    (i): Body => makeBox([(i * length) / fins - 0.03, -0.32, 0], [0.06, 0.3, clearHeight]),
  );
  return range(baysLong - first).map((i): BuildingPart => {
    const column = first + i;
    return {
      className: "CurtainWall",
      label: `Front ${storey}.${column + 1}`,
      ...place([column * bay + columnWidth / 2, 0, floorOf(storey)], {}, ...finBodies, glass, pane),
      values: { storey, installedOn: dateOf(storey + 2), length, height: clearHeight },
    };
  });
}

function makeDoor(): BuildingPart {
  const [width, height] = [2.4, 2.5];
  // Each leaf is 1.18 wide, which leaves a slit of 0.04 between the two.
  const leaf = makeBox([0, 0, 0], [width / 2 - 0.02, 0.06, height]);
  const otherLeaf = makeBox([width / 2 + 0.02, 0, 0], [width / 2 - 0.02, 0.06, height]);
  return {
    className: "Door",
    label: "Entrance",
    ...place([3.5 * bay - width / 2, -0.4, plinth], {}, leaf, otherLeaf),
    values: { storey: 0, installedOn: dateOf(3), width, height },
  };
}

/** Along the edges of the roof. */
function makeParapets(): BuildingPart[] {
  const [thickness, height] = [0.2, 0.9];
  const outside = 0.25;
  const [east, north] = [baysLong * bay + outside, baysWide * depth + outside];
  const [x, y] = [openBaysLong * bay, openBaysWide * depth];
  // South and north take the corners, and east and west fit between them, so no two bodies
  // overlap. South starts at x = 15 and west at y = 12, which leaves the open corner without a
  // parapet.
  const sides: [name: string, low: readonly [number, number], high: readonly [number, number]][] = [
    ["south", [x, -outside], [east, thickness - outside]],
    ["east", [east - thickness, thickness - outside], [east, north - thickness]],
    ["north", [-outside, north - thickness], [east, north]],
    ["west", [-outside, y], [thickness - outside, north - thickness]],
  ];
  return sides.map(([name, low, high]) => {
    const size: Point = [high[0] - low[0], high[1] - low[1], height];
    return {
      className: "Wall",
      label: `Parapet ${name}`,
      ...place([low[0], low[1], roofHeight], {}, { color: 0xe4e0dc }, makeBox([0, 0, 0], size)),
      values: {
        storey: storeys,
        installedOn: dateOf(storeys + 1),
        length: Math.max(size[0], size[1]),
        thickness,
        isLoadBearing: false,
      },
    };
  });
}

/** The paved ground around the building, and the entrance: a roof on two posts, with steps that lead up to it. */
export function layOutEntrance(): BuildingPart[] {
  const [width, reach] = [6, 3.2];
  // The middle of the fourth bay, as for the door.
  const x = 3.5 * bay - width / 2;
  // The canopy's origin is at the height of the ground floor, so the posts go down by the plinth
  // to reach the ground.
  const posts = [0.4, width - 0.4].map((post) => makeCylinder([post, 0.3, -plinth], [post, 0.3, 2.9], 0.07));
  // The steps are boxes that all stand on the ground and end at y = 1.4. Each starts 0.35 further
  // in and is 0.17 higher: 0.17, 0.34, 0.51.
  const steps = range(3).map((i) => makeBox([0, 0.35 * i, 0], [width, 0.35 * (4 - i), 0.17 * (i + 1)]));
  const [margin, paving] = [5, 0.2];
  // Reaches 5 beyond the grid on each side: 47.5 by 28. Its top is at 0.05, just above the ground.
  const site: Point = [baysLong * bay + 2 * margin, baysWide * depth + 2 * margin, paving];
  return [
    {
      className: "Slab",
      label: "Paving",
      ...place([-margin, -margin, 0.05 - paving], {}, { color: 0xb4b0ac }, makeBox([0, 0, 0], site)),
      values: { storey: 0, installedOn: dateOf(7), thickness: paving },
    },
    {
      className: "Canopy",
      label: "Canopy",
      ...place([x, -reach - 0.4, plinth], {}, makeBox([0, 0, 2.9], [width, reach, 0.18]), metal, ...posts),
      values: { storey: 0, installedOn: dateOf(6), length: width },
    },
    {
      className: "Slab",
      label: "Steps",
      ...place([x, -1 - 1.4, 0], {}, ...steps),
      values: { storey: 0, installedOn: dateOf(6), thickness: 0.17 },
    },
  ];
}
