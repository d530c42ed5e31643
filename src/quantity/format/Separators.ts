import { BaseFormat } from "./BaseFormat.ts";
import type { FormatProps } from "./FormatProps.ts";
import type { FormatSet } from "./FormatsProvider.ts";
import { FormatTraits, getTraitStrings } from "./FormatTraits.ts";

/** How the digits of numbers are separated. */
export interface Separators {
  readonly decimalSeparator: string;
  readonly thousandSeparator: string;
  /** Whether the thousands separator is written at all. */
  readonly groupsDigits: boolean;
}

/** Finds the separators that people have chosen along with their format for lengths; `undefined` if they have none. */
export function findSeparators({ formats }: FormatSet): Separators | undefined {
  const format = formats["DefaultToolsUnits.LENGTH"];
  return typeof format === "object" ? getSeparators(format) : undefined;
}

/** Returns the separators of a language; `undefined` where formats have them anyway. */
export function getLocalSeparators(language: string | undefined): Separators | undefined {
  const parts = new Intl.NumberFormat(language).formatToParts(0.5);
  const hasComma = parts.some(({ type, value }) => type === "decimal" && value === ",");
  return hasComma ? { decimalSeparator: ",", thousandSeparator: ".", groupsDigits: false } : undefined;
}

export function getSeparators(props: FormatProps): Separators {
  const format = loadFormat(props);
  const { decimalSeparator, thousandSeparator } = format;
  return { decimalSeparator, thousandSeparator, groupsDigits: format.hasFormatTraitSet(FormatTraits.Use1000Separator) };
}

/** Returns a format that writes as before, but with these separators. */
export function replaceSeparators<T extends FormatProps>(props: T, separators: Separators): T {
  const { decimalSeparator, thousandSeparator, groupsDigits } = separators;
  const { Use1000Separator } = FormatTraits;
  const otherTraits = loadFormat(props).formatTraits & ~Use1000Separator;
  const formatTraits = getTraitStrings(groupsDigits ? otherTraits | Use1000Separator : otherTraits);
  return { ...props, decimalSeparator, thousandSeparator, formatTraits };
}

function loadFormat(props: FormatProps): BaseFormat {
  const format = new BaseFormat("");
  format.loadFormatProperties(props);
  return format;
}
