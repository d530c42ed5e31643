import type { TypedPrimitiveValue } from "./PrimitiveValue.ts";

export type ConcatenatedValuePart = string | TypedPrimitiveValue;

export const ConcatenatedValuePart = {
  isString: (part: ConcatenatedValuePart): part is string => typeof part === "string",
} as const;

/** A text that is put together from values, each to be formatted in the user's language and units. */
export type ConcatenatedValue = string | readonly ConcatenatedValuePart[];

/** Returns the text of one value in the user's language and units. */
export type ValueFormatter = (value: TypedPrimitiveValue) => Promise<string>;

export interface SerializeProps {
  readonly parts: readonly ConcatenatedValuePart[];
  readonly partFormatter: (part: ConcatenatedValuePart) => Promise<string>;
}

export const ConcatenatedValue = {
  /** Formats all parts and joins them. */
  async serialize({ parts, partFormatter }: SerializeProps): Promise<string> {
    return (await Promise.all(parts.map(partFormatter))).join("");
  },
} as const;

export interface FormatConcatenatedValueProps {
  readonly value: ConcatenatedValue;
  readonly valueFormatter: ValueFormatter;
}

export async function formatConcatenatedValue({
  value,
  valueFormatter,
}: FormatConcatenatedValueProps): Promise<string> {
  const partFormatter = (part: ConcatenatedValuePart) =>
    valueFormatter(ConcatenatedValuePart.isString(part) ? { value: part, type: "String" } : part);
  return typeof value === "string"
    ? partFormatter(value)
    : ConcatenatedValue.serialize({ parts: value, partFormatter });
}
