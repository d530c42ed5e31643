import { applyConversion } from "#quantity/units/applyConversion.ts";
import type { UnitConversionProps } from "#quantity/units/UnitConversionProps.ts";
import type { BaseFormat } from "./BaseFormat.ts";

/** What relates stored angles to azimuths. */
export interface DirectionSpec {
  readonly format: BaseFormat;
  /** From the unit of the format's base direction to that of the stored angles. */
  readonly azimuthBaseConversion?: UnitConversionProps;
}

/** The azimuth of a stored angle, from 0 up to but not including a full turn. Both are in the persistence unit. */
export function toAzimuth(angle: number, spec: DirectionSpec, revolution: number): number {
  const fromBase = angle - getBase(spec);
  return normalizeDirection(spec.format.azimuthCounterClockwise ? -fromBase : fromBase, revolution);
}

/** The stored angle of an azimuth, in the same range. */
export function fromAzimuth(azimuth: number, spec: DirectionSpec, revolution: number): number {
  const fromBase = spec.format.azimuthCounterClockwise ? -azimuth : azimuth;
  return normalizeDirection(fromBase + getBase(spec), revolution);
}

function getBase({ format, azimuthBaseConversion }: DirectionSpec): number {
  if (format.azimuthBase === undefined) return 0;
  return azimuthBaseConversion ? applyConversion(format.azimuthBase, azimuthBaseConversion) : format.azimuthBase;
}

function normalizeDirection(angle: number, revolution: number): number {
  const rest = angle % revolution;
  if (rest >= 0) return rest;
  // A tiny negative angle plus a full turn may round to the full turn.
  return rest + revolution < revolution ? rest + revolution : 0;
}
