/** The texts of what works with models, by their keys, for when no others are loaded. `locales/` has them in all languages. */
export const modelComponentTexts = {
  "QuantityFormat.labels.precision": "Precision",
} as const;
export type ModelComponentTextKey = keyof typeof modelComponentTexts;
