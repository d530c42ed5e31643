/** The categories under which this library logs. */
export const SchemaLoggerCategory = {
  Formats: "core-schema.Formats",
  Localization: "core-schema.Localization",
  Locater: "core-schema.Locater",
  View: "core-schema.View",
} as const;
