/** What a format string names: a format, and where a kind of quantity differs from it. */
export interface FormatString {
  /** The format's full name, or one that is qualified by an alias. */
  name: string;
  precision?: number;
  /** The units in place of the format's own, each with a label in place of the unit's own. */
  unitAndLabels?: [unitName: string, label: string | undefined][];
}

const nameAndPrecision = /^([\w.:]+)(?:\((\d+)\))?/;
const unitGroup = /\[([^\]|]+)(?:\|([^\]]*))?\]/y;

/**
 * Reads "Formats.AmerFI(8)[Units.FT|'][Units.IN]": a format, a precision, and up to four units with or without a
 * label. Names are not looked up. A text that doesn't begin with a name is taken for one, so that a look-up tells.
 */
export function parseFormatString(text: string): FormatString {
  const start = nameAndPrecision.exec(text);
  if (start === null) return { name: text };
  const result: FormatString = { name: start[1] };
  if (start[2] !== undefined) result.precision = Number(start[2]);
  const units: [string, string | undefined][] = [];
  unitGroup.lastIndex = start[0].length;
  for (let unit = unitGroup.exec(text); unit !== null && units.length < 4; unit = unitGroup.exec(text))
    units.push([unit[1], unit[2]]);
  if (units.length > 0) result.unitAndLabels = units;
  return result;
}

/** The names in a format string: the format's, then those of its units in order. */
export function* getItemNamesFromFormatString(text: string): Generator<string, void> {
  const { name, unitAndLabels = [] } = parseFormatString(text);
  yield name;
  for (const [unitName] of unitAndLabels) yield unitName;
}
