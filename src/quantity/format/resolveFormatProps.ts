/*
 * Turns format JSON that names units into settings that hold the units themselves. The rules stand
 * once, in the generator `resolveSteps`, which yields lists of names and is resumed with the units
 * found. The two exported functions only drive it, one waiting for the provider and one not, so
 * both check alike and throw the same errors.
 */
import { QuantityError, QuantityStatus } from "#quantity/QuantityError.ts";
import type { UnitProps } from "#quantity/units/UnitProps.ts";
import type { UnitsProvider } from "#quantity/units/UnitsProvider.ts";
import { checkDirectionUnits } from "./BaseFormat.ts";
import type { FormatProps, ResolvedFormatProps } from "./FormatProps.ts";
import { FormatType, isDirection, parseFormatType } from "./FormatType.ts";
import { invalidAttribute } from "./parseMember.ts";

/** Puts units in place of the names of units in format JSON, and checks what depends on them. */
export async function resolveFormatProps(
  formatName: string,
  unitsProvider: UnitsProvider,
  formatProps: FormatProps,
): Promise<ResolvedFormatProps> {
  const steps = resolveSteps(formatName, formatProps);
  // The first call runs up to the first list of names. A format that names no units is done here,
  // and the provider is never asked.
  let step = steps.next();
  while (!step.done) {
    // The names of one list are looked up together. `Promise.all` keeps their order, which the
    // generator relies on to match units to names.
    step = steps.next(await Promise.all(step.value.map((name) => unitsProvider.findUnitByName(name))));
  }
  return step.value;
}

/** Like `resolveFormatProps`, with the units that the provider can find at once. */
export function resolveFormatPropsSync(
  formatName: string,
  unitsProvider: UnitsProvider,
  formatProps: FormatProps,
): ResolvedFormatProps {
  const steps = resolveSteps(formatName, formatProps);
  let step = steps.next();
  while (!step.done) step = steps.next(step.value.map((name) => unitsProvider.findUnitByNameSync(name)));
  return step.value;
}

/** Asks for units by lists of names, and takes the units of each list in its order. */
type ResolveSteps<T> = Generator<readonly string[], T, readonly UnitProps[]>;

function* resolveSteps(formatName: string, formatProps: FormatProps): ResolveSteps<ResolvedFormatProps> {
  // The names are taken out, so that none is left where a unit is expected. The rest is a new
  // object, and the caller's props stay unchanged.
  const { composite, azimuthBaseUnit, revolutionUnit, ...settings } = formatProps;
  const resolved: ResolvedFormatProps = settings;

  if (composite?.units !== undefined) {
    // `unit?.name` also turns away entries that are null. An empty list passes.
    if (!Array.isArray(composite.units) || composite.units.some((unit) => typeof unit?.name !== "string"))
      throw invalidAttribute(formatName, "composite");
    // Execution stops here until the driver hands in the units, where `units[i]` belongs to the
    // name at `i`.
    const units = yield composite.units.map(({ name }) => name);
    resolved.composite = {
      ...composite,
      units: composite.units.map(({ name, label }, i) => ({
        unit: requireUnit(units[i], name, "composite", formatName),
        label,
      })),
    };
  }
  const type = parseFormatType(formatProps.type, formatName);
  if (isDirection(type)) {
    // `yield*` passes the inner request on to the same driver. Other types of format lose these
    // two units without a check.
    resolved.azimuthBaseUnit = yield* resolveUnit(azimuthBaseUnit, "azimuthBaseUnit", formatName);
    resolved.revolutionUnit = yield* resolveUnit(revolutionUnit, "revolutionUnit", formatName);
  }
  if (type === FormatType.Ratio) checkRatioUnits(resolved, formatName);
  checkDirectionUnits(type, resolved, formatName);
  return resolved;
}

function* resolveUnit(unitName: unknown, key: string, formatName: string): ResolveSteps<UnitProps | undefined> {
  // A missing name is no error here, and asks for nothing.
  if (unitName === undefined) return undefined;
  if (typeof unitName !== "string")
    throw new QuantityError(
      QuantityStatus.InvalidJson,
      `The Format ${formatName} has an invalid '${key}' attribute. It should be of type 'string'.`,
    );
  const [unit] = yield [unitName];
  return requireUnit(unit, unitName, key, formatName);
}

function requireUnit(unit: UnitProps, unitName: string, key: string, formatName: string): UnitProps {
  if (unit.isValid) return unit;
  throw new QuantityError(
    QuantityStatus.InvalidJson,
    `Invalid unit name '${unitName}' for ${key} in Format '${formatName}'.`,
  );
}

function checkRatioUnits({ composite }: ResolvedFormatProps, formatName: string): void {
  // Only a pair can disagree. Inches to feet pass, as both are lengths, while a single unit such
  // as rise per run has nothing to be compared with.
  if (composite?.units.length !== 2) return;
  const [numerator, denominator] = composite.units.map(({ unit }) => unit.phenomenon);
  if (numerator !== denominator)
    throw new QuantityError(
      QuantityStatus.InvalidJson,
      `The Format ${formatName} has 2-unit composite with different phenomena. ` +
        `Both units must have the same phenomenon. Found '${numerator}' and '${denominator}'.`,
    );
}
