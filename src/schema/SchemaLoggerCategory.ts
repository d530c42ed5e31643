/** The categories under which this library logs. */
export const SchemaLoggerCategory = {
  Locater: "core-schema.Locater",
  View: "core-schema.View",
} as const;
