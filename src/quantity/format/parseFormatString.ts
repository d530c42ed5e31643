/** How a kind of quantity is shown: a format, and where it differs from that. */
export interface PresentationFormat {
  /** The format's full name, or one that is qualified by an alias. */
  readonly name: string;
  precision?: number;
  /** The units in place of the format's own, each with a label in place of the unit's own. */
  unitAndLabels?: [unitName: string, label: string | undefined][];
}

const formatName = /^[\w.:]+/;
/** A precision in parentheses, or a unit in brackets. */
const overrides = /\((\d+)\)|\[([^\]]+)(\]?)/g;

/**
 * Reads "Formats.AmerFI(8)[Units.FT|'][Units.IN]": a format, a precision, and units with or without a label. Names are
 * not looked up, and what doesn't fit is skipped. A text that doesn't begin with a name is taken for one, so that a
 * look-up tells.
 */
export function parseFormatString(text: string): PresentationFormat {
  const name = formatName.exec(text)?.[0];
  if (name === undefined) return { name: text };
  const format: PresentationFormat = { name };
  for (const [, precision, unit, end] of text.matchAll(overrides)) {
    if (precision !== undefined) format.precision ??= Number(precision);
    else if (end !== "") {
      format.unitAndLabels ??= [];
      format.unitAndLabels.push(splitUnit(unit));
    }
  }
  return format;
}

function splitUnit(unit: string): [unitName: string, label: string | undefined] {
  const bar = unit.indexOf("|");
  return bar < 0 ? [unit, undefined] : [unit.slice(0, bar), unit.slice(bar + 1)];
}

/** The names in a format string: the format's, then those of its units in order. */
export function* getItemNamesFromFormatString(text: string): Generator<string, void> {
  const { name, unitAndLabels = [] } = parseFormatString(text);
  yield name;
  for (const [unitName] of unitAndLabels) yield unitName;
}
