/** What a format string names: a format, and where a kind of quantity differs from it. */
export interface PresentationFormat {
  name: string;
  precision?: number;
  /** The units in place of the format's own, each with a label in place of the unit's own. */
  unitAndLabels?: [unitName: string, label: string | undefined][];
}

/**
 * Reads "Formats.AmerFI(8)[Units.FT|'][Units.IN|"]". It checks nothing: names are not looked up,
 * and what does not fit is passed over.
 */
export function parseFormatString(formatString: string): PresentationFormat {
  const name = /^[A-Za-z0-9_.:]+/.exec(formatString)?.[0];
  if (name === undefined) return { name: formatString };
  const result: PresentationFormat = { name };
  const precision = /\((\d+)\)/.exec(formatString);
  if (precision !== null) result.precision = Number(precision[1]);
  const units = Array.from(formatString.matchAll(/\[([^\]]+)\]/g), ([, unit]) => splitAtBar(unit));
  if (units.length > 0) result.unitAndLabels = units;
  return result;
}

function splitAtBar(unit: string): [unitName: string, label: string | undefined] {
  const bar = unit.indexOf("|");
  return bar < 0 ? [unit, undefined] : [unit.slice(0, bar), unit.slice(bar + 1)];
}
