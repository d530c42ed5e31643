/*
 * Builds the parts on the roof and the desks from the grid's measures, as plain data. Each body is
 * modelled around its own origin and then set down by `place`, so one shape can serve many parts.
 * The storey recorded in a part also feeds `dateOf`, with an offset that depends on the kind of
 * part.
 */
import { type BuildingPart, dateOf, makeBox, makeCylinder, type Point, place, range } from "./BuildingPart.ts";
import { bay, baysLong, floorOf, roofHeight, storeys } from "./grid.ts";

const darkSteel = 0x5f4e40;

/** What stands on the roof. */
export function layOutRoofPlant(): BuildingPart[] {
  const housing = makeRoofUnit("Lift housing", [12.5, 12.8, roofHeight], [0xdcdad6], [7.5, 4.6, 2.6], 0);
  const units = range(2).map((i) =>
    makeRoofUnit(`Air handler ${i + 1}`, [22 + 5.6 * i, 13.2, roofHeight + 0.3], [0xaf9b87], [4.6, 3, 1.9], 2),
  );
  // Panels are 1.9 wide at steps of 2, which leaves 0.1 between neighbours. Rows are 2.4 apart; a
  // height of 1.5 tilted by 25 degrees covers about 1.36, so about 1 m stays free between rows.
  const rows = range(4).flatMap((row) =>
    range(7).map((i): BuildingPart => {
      const [width, height] = [1.9, 1.5];
      const origin: Point = [baysLong * bay - 15.5 + 2 * i, 1.2 + 2.4 * row, roofHeight + 0.35];
      return {
        className: "SolarPanel",
        label: `Solar panel ${row + 1}.${i + 1}`,
        ...place(origin, { roll: 25 }, makeBox([0, 0, 0], [width, height, 0.05])),
        values: { storey: storeys, installedOn: dateOf(storeys + 4), width, height, peakPower: 620 },
      };
    }),
  );
  return [housing, ...units, ...rows];
}

function makeRoofUnit(
  label: string,
  origin: Point,
  [color]: readonly [number],
  size: Point,
  fans: number,
): BuildingPart {
  const [length, width, height] = size;
  const fanBodies = range(fans).map((i) => {
    // Centres a fan in its equal share of the length: two fans on 4.6 stand at 1.15 and 3.45.
    const x = (length * (i + 0.5)) / fans;
    return makeCylinder([x, width / 2, height], [x, width / 2, height + 0.35], 0.75);
  });
  return {
    className: "RoofUnit",
    label,
    ...place(origin, {}, { color }, makeBox([0, 0, 0], size), { color: darkSteel }, ...fanBodies),
    values: { storey: storeys, installedOn: dateOf(storeys + 3), length, height },
  };
}

/** Desks in two rows, where the building is open to see them. */
export function layOutFurniture(): BuildingPart[] {
  const [length, width, height] = [1.8, 0.85, 0.74];
  const top = makeBox([0, 0, height - 0.04], [length, width, 0.04]);
  // The sides span 0.08 to 0.12 and 1.68 to 1.72, equally far from both ends, and stop at 0.7,
  // where the top begins.
  const sides = [0.08, length - 0.12].map((x) => makeBox([x, 0.08, 0], [0.04, width - 0.16, height - 0.04]));
  return [1, 2, 3].flatMap((storey) =>
    range(2).flatMap((row) =>
      range(5).map((i) => ({
        className: "Desk" as const,
        label: `Desk ${storey}.${row * 5 + i + 1}`,
        ...place([1.6 + 2.8 * i, 1.9 + 3.6 * row, floorOf(storey)], {}, top, { color: darkSteel }, ...sides),
        values: { storey, installedOn: dateOf(storey + 8), length, height },
      })),
    ),
  );
}
