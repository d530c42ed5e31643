/** How a kind of quantity is shown: a format, and where it differs from that. */
export interface PresentationFormat {
  /** The format's full name. */
  readonly name: string;
  readonly precision: number | undefined;
  /** The units in place of the format's own, each with a label in place of the unit's own. */
  readonly unitAndLabels: readonly (readonly [unitName: string, label: string | undefined])[] | undefined;
}

/**
 * Reads "Formats.AmerFI(8)[Units.FT|'][Units.IN]" of a schema that was checked when it was imported: what doesn't fit is
 * skipped, and names are not looked up.
 */
export function parseFormatString(formatString: string): PresentationFormat {
  const name = /^[A-Za-z0-9_.:]+/.exec(formatString)?.[0];
  if (name === undefined) return { name: formatString, precision: undefined, unitAndLabels: undefined };
  const precision = /\(([0-9]+)\)/.exec(formatString)?.[1];
  const units = Array.from(formatString.matchAll(/\[([^\]]+)\]/g), ([, unit]) => splitUnit(unit));
  return {
    name,
    precision: precision === undefined ? undefined : Number(precision),
    unitAndLabels: units.length > 0 ? units : undefined,
  };
}

function splitUnit(unit: string): [unitName: string, label: string | undefined] {
  const bar = unit.indexOf("|");
  return bar < 0 ? [unit, undefined] : [unit.slice(0, bar), unit.slice(bar + 1)];
}
