/** What a model file's schemas and tables mean to the running program. */
export const SchemaState = {
  UpToDate: 0,
  /** To be upgraded before the file can be opened as wished. */
  UpgradeRequired: 1,
  UpgradeRecommended: 2,
  /** Too old to open, and too old to upgrade. */
  TooOld: 3,
  TooNew: 4,
} as const;
export type SchemaState = (typeof SchemaState)[keyof typeof SchemaState];
