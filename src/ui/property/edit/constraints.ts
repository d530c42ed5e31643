import type { EditorMetadata } from "./EditorSpec.ts";
import { type EditorValue, isNumericValue, isTextValue } from "./EditorValue.ts";

export interface NumericConstraints {
  readonly value: number;
  readonly min?: number;
  readonly max?: number;
}

/** Returns the number, or the limit that it goes beyond. */
export function applyNumericConstraints({ value, min = -Infinity, max = Infinity }: NumericConstraints): number {
  return Math.max(min, Math.min(max, value));
}

/** What is wrong with a value that can't be kept; the name is that of a text. */
export type EditorFault =
  | { readonly name: "notANumber" | "notAMeasure" | "notAnInteger" }
  | { readonly name: "tooShort"; readonly count: number }
  | { readonly name: "outOfRange"; readonly minimum: number; readonly maximum: number };

/** What fits into the 32 bits of a whole number. */
const [minInteger, maxInteger] = [-(2 ** 31), 2 ** 31 - 1];

/** Finds what keeps a value from being committed. An emptied field is no fault: it takes the value away. */
export function findFault(metadata: EditorMetadata, value: EditorValue | undefined): EditorFault | undefined {
  if (!value) return undefined;
  if (isNumericValue(value)) {
    const { rawValue, displayValue } = value;
    if (rawValue === undefined && displayValue.trim() === "") return undefined;
    if (rawValue === undefined) return { name: metadata.quantityType === undefined ? "notANumber" : "notAMeasure" };
    if (!metadata.isInteger) return undefined;
    if (!Number.isInteger(rawValue)) return { name: "notAnInteger" };
    const { minimumValue: minimum = minInteger, maximumValue: maximum = maxInteger } = metadata.constraints ?? {};
    return rawValue < minimum || rawValue > maximum ? { name: "outOfRange", minimum, maximum } : undefined;
  }
  const { minimumLength = 0 } = metadata.constraints ?? {};
  if (!isTextValue(value) || value.value === "" || value.value.length >= minimumLength) return undefined;
  return { name: "tooShort", count: minimumLength };
}
