/*
 * Measures how long it takes to read 10,000 lengths in feet and inches, next to a built-in number
 * formatter as a yardstick for the speed of the machine.
 */
import { test } from "vitest";
import { Format } from "#quantity/format/Format.ts";
import { BasicUnitsProvider } from "#quantity/units/BasicUnitsProvider.ts";
import { ParserSpec } from "./ParserSpec.ts";

const count = 10_000;

test("read 10,000 lengths", async ({ bench }) => {
  const provider = new BasicUnitsProvider();
  const format = await Format.createFromJSON("bench", provider, {
    type: "Fractional",
    precision: 8,
    formatTraits: "showUnitLabel",
    composite: {
      units: [
        { name: "Units.FT", label: "'" },
        { name: "Units.IN", label: '"' },
      ],
    },
  });
  // Format and spec are made once, outside the measured loops, so that only parsing is timed.
  const spec = await ParserSpec.create(format, provider, provider.findUnitByNameSync("Units.M"));
  const peer = new Intl.NumberFormat("en", { maximumFractionDigits: 3 });

  await bench(`5'-3 1/2"`, () => {
    for (let i = 0; i < count; i++) spec.parseToQuantityValue(`5'-3 1/2"`);
  }).run();
  await bench("peer: Intl.NumberFormat writing a number", () => {
    // Dividing by 37 gives a different number each time, mostly with decimals to round.
    for (let i = 0; i < count; i++) peer.format(i / 37);
  }).run();
});
