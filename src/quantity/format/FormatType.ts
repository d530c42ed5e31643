import { parseMember } from "./parseMember.ts";

/** The way in which a format writes numbers. */
export const FormatType = {
  Decimal: "Decimal",
  Scientific: "Scientific",
  /** A distance along a line, "12+34.50". */
  Station: "Station",
  Fractional: "Fractional",
  /** A direction by its quadrant, "N45°E". */
  Bearing: "Bearing",
  /** A direction by its angle from a base direction. */
  Azimuth: "Azimuth",
  Ratio: "Ratio",
} as const;
export type FormatType = (typeof FormatType)[keyof typeof FormatType];

export function parseFormatType(text: string, formatName: string): FormatType {
  return parseMember(FormatType, text, formatName, "type");
}

export function formatTypeToString(type: FormatType): string {
  return type;
}

/** Whether values are directions, which repeat after a full turn. */
export function isDirection(type: FormatType): boolean {
  return type === FormatType.Bearing || type === FormatType.Azimuth;
}
