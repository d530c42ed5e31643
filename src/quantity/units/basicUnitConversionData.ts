import { parseDefinition } from "./parseDefinition.ts";
import { qualifyItemName } from "./qualifyItemName.ts";
import { UnitConversion } from "./UnitConversion.ts";
import unitsSchema from "./Units.json" with { type: "json" };

/** One unit, with its conversion from the base units of what it measures. */
export interface BasicUnitData {
  readonly name: string;
  readonly label: string;
  readonly phenomenon: string;
  readonly system: string;
  /** A value in the unit is `factor` times the value in base units, plus `offset`. */
  readonly factor: number;
  readonly offset: number;
  /** The unit whose reciprocal this one is. */
  readonly invertsUnitName?: string;
}

/** Units by full name. */
export type BasicUnitsData = ReadonlyMap<string, BasicUnitData>;

/** What of a schema's JSON defines its units. */
export interface UnitsSchemaProps {
  readonly name: string;
  readonly items: Readonly<Record<string, UnitsSchemaItemProps>>;
}

export interface UnitsSchemaItemProps {
  readonly schemaItemType: string;
  readonly label?: string;
  readonly phenomenon?: string;
  readonly unitSystem?: string;
  readonly definition?: string;
  readonly numerator?: number;
  readonly denominator?: number;
  readonly offset?: number;
  readonly invertsUnit?: string;
}

/** Works out every unit of a schema whose definitions stay within it. */
export function buildResolvedBasicUnitsData(schema: UnitsSchemaProps): BasicUnitsData {
  const conversions = new Map<string, UnitConversion>();
  const fullName = (name: string | undefined) => (name ? qualifyItemName(name, schema.name) : "");

  const convert = (name: string, dependents: readonly string[]): UnitConversion => {
    const known = conversions.get(name);
    if (known !== undefined) return known;
    const item = schema.items[name];
    if (item?.definition === undefined)
      throw new Error(
        `The definition of "${dependents.at(-1) ?? name}" needs "${name}", which "${schema.name}" does not define.`,
      );
    if (dependents.includes(name)) throw new Error(`The definition of "${name}" leads back to itself.`);

    const { definition, numerator = 1, denominator = 1, offset } = item;
    let conversion = UnitConversion.identity;
    if (definition !== name)
      for (const term of parseDefinition(definition).values())
        conversion = conversion.multiply(
          convert(fullName(term.name).slice(schema.name.length + 1), [...dependents, name]).raise(term.exponent),
        );
    conversion = conversion.compose(UnitConversion.from({ numerator, denominator, offset }));
    conversions.set(name, conversion);
    return conversion;
  };

  const units = new Map<string, BasicUnitData>();
  for (const [itemName, item] of Object.entries(schema.items)) {
    const { schemaItemType, label = "", unitSystem, invertsUnit } = item;
    const name = fullName(itemName);
    const common = { name, label, system: fullName(unitSystem) };
    if (schemaItemType === "Unit") {
      const { factor, offset } = convert(itemName, []);
      units.set(name, { ...common, phenomenon: fullName(item.phenomenon), factor, offset });
    } else if (schemaItemType === "InvertedUnit") {
      const invertsUnitName = fullName(invertsUnit);
      const phenomenon = fullName(schema.items[invertsUnitName.slice(schema.name.length + 1)]?.phenomenon);
      units.set(name, { ...common, phenomenon, factor: 1, offset: 0, invertsUnitName });
    }
  }
  return units;
}

/** Holds the units that the process calculates with: those of a schema that it loads, or the standard ones. */
export class BasicUnitsStore {
  private _data?: BasicUnitsData;
  private attempt?: Promise<BasicUnitsData>;

  /** The units at once. Without any loaded yet, the standard ones are worked out and stay. */
  get data(): BasicUnitsData {
    this._data ??= buildResolvedBasicUnitsData(unitsSchema);
    return this._data;
  }

  /** Loads the schema of units unless there are units already. All callers wait for one attempt; a failed one is forgotten. */
  async resolve(loadSchema: () => Promise<UnitsSchemaProps>): Promise<BasicUnitsData> {
    if (this._data !== undefined) return this._data;
    this.attempt ??= this.load(loadSchema);
    return this.attempt;
  }

  private async load(loadSchema: () => Promise<UnitsSchemaProps>): Promise<BasicUnitsData> {
    try {
      const schema = await loadSchema();
      this._data ??= buildResolvedBasicUnitsData(schema);
      return this._data;
    } finally {
      this.attempt = undefined;
    }
  }
}

const store = new BasicUnitsStore();

/** Makes the process calculate with the units of its own schema. Call it before the first calculation. */
export function resolveBasicUnitsData(loadSchema: () => Promise<UnitsSchemaProps>): Promise<BasicUnitsData> {
  return store.resolve(loadSchema);
}

/** The units that the process calculates with. Working them out takes milliseconds, and waits for the first use. */
export function basicUnitConversionData(): BasicUnitsData {
  return store.data;
}
