/*
 * Lays out the concrete frame from the grid: a foundation, one slab and one set of columns per
 * storey, and the roof. Slabs are placed by their upper side, so a floor's height is where its
 * columns start. Storeys count from 0; the foundation is recorded as -1 and the roof as `storeys`,
 * one above the last floor.
 */
import { type BuildingPart, dateOf, makeBox, makeCylinder, type Point, place, range } from "./BuildingPart.ts";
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
  slabThickness,
  storeys,
} from "./grid.ts";

/** How far slabs stand out beyond the columns' axes. */
const edge = 0.25;
const [length, width] = [baysLong * bay, baysWide * depth];

/** Slabs and columns. */
export function layOutStructure(): BuildingPart[] {
  // `map` and `flatMap` also pass the index and the array. `makeSlab` and `makeColumns` take the
  // storey alone, so a second parameter added to them would receive the index.
  return [makeFoundation(), ...range(storeys).map(makeSlab), makeRoof(), ...range(storeys).flatMap(makeColumns)];
}

function makeFoundation(): BuildingPart {
  const apron = 1;
  // Together with one slab this makes up the height of the plinth.
  const thickness = plinth - slabThickness;
  const size: Point = [length + 2 * apron, width + 2 * apron, thickness];
  return {
    className: "Slab",
    label: "Foundation",
    ...place([-apron, -apron, 0], {}, makeBox([0, 0, 0], size)),
    values: { storey: -1, installedOn: dateOf(-1), thickness },
  };
}

function makeSlab(storey: number): BuildingPart {
  const size: Point = [length + 2 * edge, width + 2 * edge, slabThickness];
  return {
    className: "Slab",
    label: `Slab ${storey}`,
    ...place([-edge, -edge, floorOf(storey) - slabThickness], {}, makeBox([0, 0, 0], size)),
    values: { storey, installedOn: dateOf(storey), thickness: slabThickness },
  };
}

/** Goes round the corner that is still open. */
function makeRoof(): BuildingPart {
  const [x, y] = [openBaysLong * bay, openBaysWide * depth];
  const [east, north] = [length + edge, width + edge];
  // An L-shaped outline that leaves out the corner at low x and low y. It runs counterclockwise
  // and repeats its first point to close the loop. The inner corner lies on the axes, without the
  // overhang of the outer edges.
  const corners = [
    [x, -edge],
    [east, -edge],
    [east, north],
    [-edge, north],
    [-edge, y],
    [x, y],
    [x, -edge],
  ].map(([x, y]): Point => [x, y, 0]);
  // The overhang is already in the corners, so the roof is placed at x = 0 and y = 0, unlike the
  // slabs. Its `low` and `high` are written by hand and must follow any change to the outline.
  const contour = { loop: [{ lineString: corners }] };
  return {
    className: "Slab",
    label: "Roof",
    ...place(
      [0, 0, roofHeight - slabThickness],
      {},
      {
        geometry: { linearSweep: { contour, capped: true, vector: [0, 0, slabThickness] } },
        low: [-edge, -edge, 0],
        high: [east, north, slabThickness],
      },
    ),
    values: { storey: storeys, installedOn: dateOf(storeys), thickness: slabThickness },
  };
}

/** The columns inside are round. */
function makeColumns(storey: number): BuildingPart[] {
  const half = columnWidth / 2;
  const square = makeBox([-half, -half, 0], [columnWidth, columnWidth, clearHeight]);
  const round = makeCylinder([0, 0, 0], [0, 0, clearHeight], half);
  return range(baysLong + 1).flatMap((i) =>
    range(baysWide + 1).map((j): BuildingPart => {
      // A column is inside only if it is on neither the first nor the last axis in both
      // directions. The letters below reach to F, enough for five bays in length.
      const isInside = i > 0 && i < baysLong && j > 0 && j < baysWide;
      return {
        className: "Column",
        label: `Column ${storey}.${"ABCDEF"[i]}${j + 1}`,
        ...place([i * bay, j * depth, floorOf(storey)], {}, isInside ? round : square),
        values: { storey, installedOn: dateOf(storey), height: clearHeight },
      };
    }),
  );
}
