/*
 * Turns typed directions, either bearings such as "N45°E" or plain azimuth angles, into the value
 * to store. Both readers get their angle from the tokenizer and evaluator through one helper,
 * express it as an azimuth clockwise from north, and pass that to the persistence convention.
 * Input that can't be read comes back as a failed ParseResult, whereas a spec without a usable
 * revolution conversion throws.
 */
import { fromAzimuth } from "#quantity/format/directions.ts";
import { QuantityError, QuantityStatus } from "#quantity/QuantityError.ts";
import { applyConversion } from "#quantity/units/applyConversion.ts";
import { Quantity } from "#quantity/units/Quantity.ts";
import { getQuantityValueFromParseTokens } from "./evaluateTokens.ts";
import { tryFindUnitConversion } from "./findUnitByLabel.ts";
import { ParseError, type ParseResult } from "./ParseResult.ts";
import type { ParserSpec } from "./ParserSpec.ts";
import { parseQuantitySpecification } from "./parseQuantitySpecification.ts";

/** Directions that need no angle, in degrees clockwise from north. */
const namedDirections: Readonly<Record<string, number>> = {
  N: 0,
  NE: 45,
  E: 90,
  SE: 135,
  S: 180,
  SW: 225,
  W: 270,
  NW: 315,
};

/** Reads "N45°30'E": an angle from north or south towards east or west. */
export function parseBearingFormat(text: string, spec: ParserSpec): ParseResult {
  // Formats that always write a sign write "+N45°E".
  const typed = text.trim().replace(/^\+\s*/, "");
  // Upper case is used only to compare letters; the angle is later cut from the text as typed, so
  // its unit labels keep their case.
  const direction = typed.toUpperCase();
  if (Object.hasOwn(namedDirections, direction))
    return processSpecialBearingDirection(namedDirections[direction], spec);

  // For "S30°W" this gives "S", "30°" and "W". Empty text gives undefined letters and so ends in
  // the missing direction error.
  const [from, angleText, towards] = [direction[0], typed.slice(1, -1), direction.at(-1)];
  if ((from !== "N" && from !== "S") || (towards !== "E" && towards !== "W"))
    return { ok: false, error: ParseError.BearingDirectionMissing };
  const angle = parseAngle(angleText, spec);
  if (!angle.ok) return angle;

  // Asked for only once the angle has been read, so unreadable input returns its parse error
  // before a missing conversion can throw.
  const revolution = getRevolution(spec);
  // A right angle may come out a little larger than a quarter turn.
  if (angle.value < 0 || angle.value > (revolution / 4) * (1 + 1e-12))
    return { ok: false, error: ParseError.BearingAngleOutOfRange };
  // With a revolution of 360, "S30°W" becomes 180 - 30 = 150 as if it led east, and the next line
  // mirrors it to 360 - 150 = 210.
  const eastward = from === "N" ? angle.value : revolution / 2 - angle.value;
  const azimuth = towards === "E" ? eastward : revolution - eastward;
  return { ok: true, value: convertAzimuthToPersistenceConvention(azimuth, spec, revolution) };
}

export function parseAzimuthFormat(text: string, spec: ParserSpec): ParseResult {
  const angle = parseAngle(text, spec);
  if (!angle.ok) return angle;
  return { ok: true, value: convertAzimuthToPersistenceConvention(angle.value, spec, getRevolution(spec)) };
}

function parseAngle(text: string, { format, unitConversions }: ParserSpec): ParseResult {
  return getQuantityValueFromParseTokens(parseQuantitySpecification(text, format), format, unitConversions);
}

/** The value of a direction given in degrees, whatever the units of the format. */
export function processSpecialBearingDirection(magnitude: number, spec: ParserSpec): ParseResult {
  const { outUnit, unitConversions } = spec;
  const isHorizontal = outUnit.phenomenon === "Units.HORIZONTAL_DIRECTION";
  const degreeName = isHorizontal ? "Units.HORIZONTAL_DIR_ARC_DEG" : "Units.ARC_DEG";
  // The degree must be among the spec's own conversions; without it even a plain "N" fails with
  // UnknownUnit.
  const degree = unitConversions.find(({ name }) => name === degreeName);
  if (degree === undefined) return { ok: false, error: ParseError.UnknownUnit };

  const conversion = tryFindUnitConversion(degree.label, unitConversions, outUnit);
  if (conversion === undefined) return { ok: true, value: magnitude };
  const azimuth = applyConversion(magnitude, conversion);
  return { ok: true, value: convertAzimuthToPersistenceConvention(azimuth, spec, getRevolution(spec)) };
}

/** The angle to store for an azimuth; both are in the persistence unit. */
export function convertAzimuthToPersistenceConvention(value: number, spec: ParserSpec, revolution: number): number {
  return fromAzimuth(value, spec, revolution);
}

/** A full turn in the persistence unit. */
export function getRevolution({ format, outUnit, revolutionConversion }: ParserSpec): number {
  // Throws instead of returning a ParseResult, because the spec is at fault and not the typed
  // text.
  if (revolutionConversion === undefined)
    throw new QuantityError(
      QuantityStatus.MissingRequiredProperty,
      `Missing revolution unit conversion for calculating ${format.name}'s revolution.`,
    );
  // One revolution converted to the persistence unit, such as 360 for degrees. A failed conversion
  // yields an invalid Quantity of magnitude 0, which must not reach the quarter and half turn
  // arithmetic of bearings.
  const revolution = new Quantity(format.revolutionUnit, 1).convertTo(outUnit, revolutionConversion);
  if (!revolution.isValid)
    throw new QuantityError(
      QuantityStatus.UnsupportedUnit,
      `Failed to convert revolution unit to ${outUnit.name} On format ${format.name}.`,
    );
  return revolution.magnitude;
}
