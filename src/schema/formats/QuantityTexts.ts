import { CorvaneError } from "#core/errors/CorvaneError.ts";
import { Logger } from "#core/logging/Logger.ts";
import { Format } from "#quantity/format/Format.ts";
import type { UnitSystemKey } from "#quantity/format/FormatsProvider.ts";
import { FormatterSpec } from "#quantity/format/FormatterSpec.ts";
import type { Separators } from "#quantity/format/Separators.ts";
import type { SchemaContext } from "#schema/context/SchemaContext.ts";
import { SchemaLoggerCategory } from "#schema/SchemaLoggerCategory.ts";
import { SchemaUnitProvider } from "#schema/units/SchemaUnitProvider.ts";
import type { SchemaViewKindOfQuantity } from "#schema/view/SchemaViewSchema.ts";
import { SchemaFormatsProvider } from "./SchemaFormatsProvider.ts";

/** Writes the quantities of a model in the formats of its schemas, in one unit system. */
export class QuantityTexts {
  private readonly formats: SchemaFormatsProvider;
  private readonly units: SchemaUnitProvider;
  private readonly specs = new Map<string, Promise<FormatterSpec | undefined>>();

  /** Without a unit system, quantities have their default formats. */
  constructor(context: SchemaContext, unitSystem?: UnitSystemKey, separators?: Separators) {
    this.formats = new SchemaFormatsProvider(context, unitSystem, separators);
    this.units = new SchemaUnitProvider(context);
  }

  /** `undefined` when the schemas have no format for it that works. */
  async write(magnitude: number, kindOfQuantity: SchemaViewKindOfQuantity): Promise<string | undefined> {
    return (await this.getSpec(kindOfQuantity))?.applyFormatting(magnitude);
  }

  /** Writes many quantities of a kind without waiting for each. `undefined` when the schemas have no format for it that works. */
  getSpec(kindOfQuantity: SchemaViewKindOfQuantity): Promise<FormatterSpec | undefined> {
    const { fullName } = kindOfQuantity;
    let spec = this.specs.get(fullName);
    if (!spec) {
      spec = this.createSpec(kindOfQuantity).catch((error: unknown) => {
        // A fault in one kind of quantity must not hide the other values.
        const message = `Values of ${fullName} have no unit: ${CorvaneError.getErrorMessage(error)}`;
        Logger.logWarning(SchemaLoggerCategory.Formats, message);
        return undefined;
      });
      this.specs.set(fullName, spec);
    }
    return spec;
  }

  private async createSpec({
    fullName,
    persistenceUnit,
  }: SchemaViewKindOfQuantity): Promise<FormatterSpec | undefined> {
    const props = await this.formats.getFormat(fullName);
    if (!props) return undefined;
    const format = await Format.createFromJSON(fullName, this.units, props);
    return FormatterSpec.create(fullName, format, this.units, await this.units.findUnitByName(persistenceUnit));
  }
}
