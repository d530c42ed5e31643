/*
 * Times the writing of 10,000 lengths through the formatter against the platform's own number
 * formatting. Both specs are built before the first measurement, so parsing the formats and asking
 * for conversions don't count. Each measured run then writes the same values, given in metres,
 * once with a single unit and once split into feet and inches.
 */
import { test } from "vitest";
import { BasicUnitsProvider } from "#quantity/units/BasicUnitsProvider.ts";
import { Format } from "./Format.ts";
import type { FormatProps } from "./FormatProps.ts";
import { FormatterSpec } from "./FormatterSpec.ts";

/**
 * Steps by one prime modulo another, so no value comes twice, and the order jumps about between 0
 * and about 2703. For i = 13, 102947 leaves 2944, which gives 79.57.
 */
const values = Array.from({ length: 10_000 }, (_, i) => ((i * 7919) % 100_003) / 37);

async function createSpec(props: FormatProps): Promise<FormatterSpec> {
  const provider = new BasicUnitsProvider();
  const format = await Format.createFromJSON("bench", provider, props);
  return FormatterSpec.create("bench", format, provider, provider.findUnitByNameSync("Units.M"));
}

/** The length of all texts, so that none of them can be skipped. */
function formatAll(format: (value: number) => string): number {
  let length = 0;
  for (const value of values) length += format(value).length;
  return length;
}

test("write 10,000 lengths", async ({ bench }) => {
  const metres = await createSpec({
    type: "Decimal",
    precision: 3,
    formatTraits: ["showUnitLabel", "use1000Separator"],
    composite: { units: [{ name: "Units.M" }] },
  });
  const feetAndInches = await createSpec({
    type: "Fractional",
    precision: 8,
    formatTraits: "showUnitLabel",
    uomSeparator: "",
    composite: {
      spacer: "-",
      units: [
        { name: "Units.FT", label: "'" },
        { name: "Units.IN", label: '"' },
      ],
    },
  });
  const peer = new Intl.NumberFormat("en", { maximumFractionDigits: 3, style: "unit", unit: "meter" });

  await bench("ours, metres", () => void formatAll((value) => metres.applyFormatting(value))).run();
  await bench("ours, feet and inches", () => void formatAll((value) => feetAndInches.applyFormatting(value))).run();
  await bench("peer: Intl.NumberFormat, metres", () => void formatAll((value) => peer.format(value))).run();
  // Without the unit style, the gap to the peer above shows what writing the unit costs there.
  const plainPeer = new Intl.NumberFormat("en", { maximumFractionDigits: 3 });
  await bench("peer: Intl.NumberFormat, no unit", () => void formatAll((value) => plainPeer.format(value))).run();
});
