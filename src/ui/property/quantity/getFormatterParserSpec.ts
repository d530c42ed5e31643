import { CorvaneError } from "#core/errors/CorvaneError.ts";
import { Logger } from "#core/logging/Logger.ts";
import { AppServices } from "#frontend/AppServices.ts";
import type { VarnixConnection } from "#frontend/connection/VarnixConnection.ts";
import type { QuantityTypeArg } from "#frontend/quantity/QuantityType.ts";
import { Format } from "#quantity/format/Format.ts";
import type { FormatProps } from "#quantity/format/FormatProps.ts";
import { FormatType, parseFormatType } from "#quantity/format/FormatType.ts";
import { FormatterSpec } from "#quantity/format/FormatterSpec.ts";
import { DecimalPrecision, FractionalPrecision } from "#quantity/format/Precision.ts";
import { findSeparators } from "#quantity/format/Separators.ts";
import { ParserSpec } from "#quantity/parse/ParserSpec.ts";
import type { SchemaContext } from "#schema/context/SchemaContext.ts";
import { SchemaFormatsProvider } from "#schema/formats/SchemaFormatsProvider.ts";
import { KindOfQuantity } from "#schema/model/quantities/KindOfQuantity.ts";
import { SchemaUnitProvider } from "#schema/units/SchemaUnitProvider.ts";
import { UiVarnixComponents } from "#ui/property/UiVarnixComponents.ts";
import { getHighPrecisionFormatTraits } from "./getHighPrecisionFormatTraits.ts";

/** Writes and reads the numbers of a kind of quantity. */
export interface QuantitySpecs {
  readonly formatterSpec: FormatterSpec;
  /** The same format with all decimals that a number has, for people who change it. */
  readonly highPrecisionFormatterSpec: FormatterSpec;
  readonly parserSpec: ParserSpec;
}

export interface FormatterParserSpecArgs {
  readonly varnix: Pick<VarnixConnection, "schemaContext"> | undefined;
  /** A kind of quantity of the model, or a type that the formatter of the app knows. */
  readonly type: QuantityTypeArg;
}

/** Returns the specs of a type in the unit system that people have chosen; nothing when it has no format that works. */
export async function getFormatterParserSpec({
  varnix,
  type,
}: FormatterParserSpecArgs): Promise<QuantitySpecs | undefined> {
  const isKindOfQuantity = typeof type === "string" && type.includes(".");
  try {
    return await (varnix && isKindOfQuantity ? getSpecsOfModel(varnix.schemaContext, type) : getSpecsOfApp(type));
  } catch (error) {
    Logger.logWarning(
      UiVarnixComponents.loggerCategory("getFormatterParserSpec"),
      `Values of ${type} have no unit: ${CorvaneError.getErrorMessage(error)}`,
    );
    return undefined;
  }
}

/** A format of the app or of its user counts more than that of the model. */
async function getSpecsOfModel(context: SchemaContext, name: string): Promise<QuantitySpecs | undefined> {
  const { quantityFormatter, formatsProvider } = AppServices;
  const system = quantityFormatter.activeUnitSystem;
  const separators = findSeparators(quantityFormatter.getFormatSet());
  const [kindOfQuantity, props] = await Promise.all([
    context.getSchemaItem(name, KindOfQuantity),
    formatsProvider
      .getFormat(name, system)
      .then((own) => own ?? new SchemaFormatsProvider(context, system, separators).getFormat(name)),
  ]);
  const unitName = kindOfQuantity?.persistenceUnit?.fullName;
  if (unitName === undefined || !props) return undefined;
  const units = new SchemaUnitProvider(context);
  const create = async (formatProps: FormatProps) => {
    const [format, unit] = await Promise.all([
      Format.createFromJSON(name, units, formatProps),
      units.findUnitByName(unitName),
    ]);
    return {
      createFormatter: () => FormatterSpec.create(name, format, units, unit),
      createParser: () => ParserSpec.create(format, units, unit, quantityFormatter.alternateUnitLabelsProvider),
    };
  };
  return keep(context, name, props, create);
}

async function getSpecsOfApp(type: QuantityTypeArg): Promise<QuantitySpecs | undefined> {
  const { quantityFormatter } = AppServices;
  const { unitsProvider, alternateUnitLabelsProvider } = quantityFormatter;
  const definition = quantityFormatter.quantityTypesRegistry.get(quantityFormatter.getQuantityTypeKey(type));
  const props = quantityFormatter.getFormatPropsByQuantityType(type);
  if (!definition || !props) return undefined;
  return keep(unitsProvider, definition.key, props, async (formatProps) => ({
    createFormatter: () => definition.generateFormatterSpec(formatProps, unitsProvider),
    createParser: () => definition.generateParserSpec(formatProps, unitsProvider, alternateUnitLabelsProvider),
  }));
}

/** What makes the specs of a format. */
type Create = (props: FormatProps) => Promise<{
  readonly createFormatter: () => Promise<FormatterSpec>;
  readonly createParser: () => Promise<ParserSpec>;
}>;

/** The specs by where their units come from, and then by their formats: a changed format has others. */
const kept = new WeakMap<object, Map<string, Promise<QuantitySpecs>>>();

function keep(source: object, name: string, props: FormatProps, create: Create): Promise<QuantitySpecs> {
  const specs = kept.get(source) ?? new Map<string, Promise<QuantitySpecs>>();
  kept.set(source, specs);
  const key = `${name} ${JSON.stringify(props)}`;
  const known = specs.get(key);
  if (known) return known;
  const made = createSpecs(name, props, create);
  specs.set(key, made);
  // After a failure, the next one tries again.
  made.catch(() => specs.delete(key));
  return made;
}

async function createSpecs(name: string, props: FormatProps, create: Create): Promise<QuantitySpecs> {
  const isFractional = parseFormatType(props.type, name) === FormatType.Fractional;
  const { roundFactor: _, ...unrounded } = props;
  const [usual, highPrecision] = await Promise.all([
    create(props),
    create({
      ...unrounded,
      precision: isFractional ? FractionalPrecision.TwoHundredFiftySix : DecimalPrecision.Eight,
      formatTraits: getHighPrecisionFormatTraits(props.formatTraits),
    }),
  ]);
  const [formatterSpec, highPrecisionFormatterSpec, parserSpec] = await Promise.all([
    usual.createFormatter(),
    highPrecision.createFormatter(),
    usual.createParser(),
  ]);
  return { formatterSpec, highPrecisionFormatterSpec, parserSpec };
}
