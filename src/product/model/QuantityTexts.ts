/*
 * Writes a number with its unit as the schemas of a model prescribe. The first `write` for a kind
 * of quantity builds a formatter from its format and its stored unit; later ones find it in the
 * map by full name. A kind without a format yields `undefined`, which leaves the fallback to the
 * caller.
 */
import { Format } from "#quantity/format/Format.ts";
import type { UnitSystemKey } from "#quantity/format/FormatsProvider.ts";
import { FormatterSpec } from "#quantity/format/FormatterSpec.ts";
import type { SchemaContext } from "#schema/context/SchemaContext.ts";
import { SchemaFormatsProvider } from "#schema/formats/SchemaFormatsProvider.ts";
import { SchemaUnitProvider } from "#schema/units/SchemaUnitProvider.ts";
import type { SchemaViewKindOfQuantity } from "#schema/view/SchemaViewSchema.ts";

/** By the user's preference. */
export const unitSystems: Readonly<Record<string, UnitSystemKey>> = {
  Metric: "metric",
  Imperial: "imperial",
  "US Survey": "usSurvey",
};

/** Writes the quantities of a model in the formats of its schemas, in the unit system that the user prefers. */
export class QuantityTexts {
  private readonly formats: SchemaFormatsProvider;
  private readonly units: SchemaUnitProvider;
  /**
   * Holds promises rather than results, so that many values written at once share one formatter in
   * the making. That a kind has no format is remembered in the same way.
   */
  private readonly specs = new Map<string, Promise<FormatterSpec | undefined>>();

  constructor(context: SchemaContext, unitSystemPreference: string) {
    this.formats = new SchemaFormatsProvider(context, unitSystems[unitSystemPreference]);
    this.units = new SchemaUnitProvider(context);
  }

  /** `undefined` when the schemas have no format for it. */
  async write(magnitude: number, kindOfQuantity: SchemaViewKindOfQuantity): Promise<string | undefined> {
    const { fullName } = kindOfQuantity;
    let spec = this.specs.get(fullName);
    if (!spec) {
      spec = this.createSpec(kindOfQuantity);
      // Stored before anything is awaited; otherwise a second call could start the same work.
      this.specs.set(fullName, spec);
    }
    return (await spec)?.applyFormatting(magnitude);
  }

  private async createSpec({
    fullName,
    persistenceUnit,
  }: SchemaViewKindOfQuantity): Promise<FormatterSpec | undefined> {
    const props = await this.formats.getFormat(fullName);
    if (!props) return undefined;
    const format = await Format.createFromJSON(fullName, this.units, props);
    // Magnitudes are given in the persistence unit, so the formatter needs it to convert to the
    // units of the format.
    return FormatterSpec.create(fullName, format, this.units, await this.units.findUnitByName(persistenceUnit));
  }
}
