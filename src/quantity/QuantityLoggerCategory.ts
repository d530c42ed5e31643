/** The categories under which this folder logs. */
export const QuantityLoggerCategory = {
  Package: "core-quantity",
  Formatting: "core-quantity.Formatting",
  Parsing: "core-quantity.Parsing",
} as const;
export type QuantityLoggerCategory = (typeof QuantityLoggerCategory)[keyof typeof QuantityLoggerCategory];
