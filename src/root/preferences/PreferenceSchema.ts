import type { PreferenceDefinition } from "#common/host/PreferenceGroup.ts";
import { isRecord } from "#core/json/isRecord.ts";

/** A schema file: one group of preferences. */
export interface PreferenceSchema {
  /** Keyed by the preference's own name, without the group's. */
  readonly properties: Readonly<Record<string, PreferenceDefinition>>;
  readonly [member: string]: unknown;
}

export function isPreferenceSchema(value: unknown): value is PreferenceSchema {
  return isRecord(value) && isRecord(value.properties) && Object.values(value.properties).every(isRecord);
}

/** Whether the preference can have this value. */
export function isValidPreference(value: unknown, definition: PreferenceDefinition): boolean {
  if (definition.enum && !definition.enum.includes(value)) return false;
  switch (definition.type) {
    case undefined:
      return true;
    case "array":
      return Array.isArray(value);
    case "object":
      return isRecord(value);
    case "integer":
      return Number.isInteger(value);
    default:
      return typeof value === definition.type;
  }
}
