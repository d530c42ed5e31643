import { readdirSync } from "node:fs";
import { basename, join } from "node:path";
import { LogCategory } from "#common/host/LogCategory.ts";
import type { PreferenceDefinition, PreferenceGroup } from "#common/host/PreferenceGroup.ts";
import { CorvaneError } from "#core/errors/CorvaneError.ts";
import { isRecord } from "#core/json/isRecord.ts";
import { Logger } from "#core/logging/Logger.ts";
import { FileHandlerError } from "#root/files/FileHandlerError.ts";
import { getProductFolder } from "#root/files/getProductFolder.ts";
import { JSONFileHandler } from "#root/files/JSONFileHandler.ts";
import { initializeLumaroDataDirs } from "#root/files/knownPaths.ts";
import { isPreferenceSchema, isValidPreference, type PreferenceSchema } from "./PreferenceSchema.ts";

type PreferenceValues = Readonly<Record<string, unknown>>;

export interface UserPreferencesOptions {
  /** Where the stored values lie; the user's data folder unless given. */
  readonly preferencesDir?: string;
  /** Where the schema files lie; those of the product unless given. */
  readonly schemaDir?: string;
}

const schemaFileEnd = ".schema.json";

let definitions: Record<string, PreferenceDefinition> = {};
let groups = new Map<string, PreferenceGroup>();
let storedValues: JSONFileHandler | undefined;

/**
 * What users prefer: a value that they stored, else the default of the preference's schema.
 * Every environment has a file of its own. A damaged one is set aside with ".bak" after its name.
 */
export const UserPreferences = {
  /** Starts again with the stored values of the environment in force and the schemas of the folder. */
  initialize(options: UserPreferencesOptions = {}): void {
    definitions = {};
    groups = new Map();
    storedValues = openStoredValues(process.env.VRNX_URL_PREFIX ?? "", options);
    UserPreferences.loadAllSchemaFiles(options.schemaDir ?? join(getProductFolder(), "src", "root", "preferences"));
  },

  loadAllSchemaFiles(schemaDir: string): void {
    try {
      const names = readdirSync(schemaDir).filter((name) => name.endsWith(schemaFileEnd));
      for (const name of names.sort()) UserPreferences.addSchemaFile(join(schemaDir, name));
    } catch (error) {
      Logger.logError(LogCategory.Root, "Failed to list preference schemas", describe(schemaDir, error));
    }
  },

  /** Registers the schema of one file. A failure is logged and registers nothing. */
  addSchemaFile(schemaPath: string): void {
    try {
      const schema = new JSONFileHandler(schemaPath).readSync({ writeOnRecover: false });
      if (!isPreferenceSchema(schema)) throw new Error('A preference schema needs an object "properties" of objects');
      UserPreferences.registerSchema(schema, schemaPath);
    } catch (error) {
      if (FileHandlerError.isError(error, "file-not-found-error")) {
        Logger.logWarning(LogCategory.Root, `Schema file not found: ${schemaPath}`);
      } else {
        Logger.logError(LogCategory.Root, "Failed to load preference schema", describe(schemaPath, error));
      }
    }
  },

  /** Adds the preferences of a schema to the group that its file is named after. */
  registerSchema(schema: PreferenceSchema, schemaPath: string): void {
    const name = basename(schemaPath, schemaFileEnd);
    const { properties, ...information } = schema;
    const preferences: Record<string, PreferenceDefinition> = { ...groups.get(name)?.preferences };
    for (const [ownName, definition] of Object.entries(properties)) preferences[`${name}/${ownName}`] = definition;
    groups.set(name, { ...groups.get(name), ...information, name, preferences });
    Object.assign(definitions, preferences);
  },

  get preferenceGroups(): PreferenceGroup[] {
    return [...groups.values()];
  },

  /** Only what the user has set, as the file has it now. */
  get storedUserPreferences(): PreferenceValues {
    return storedValues ? readStoredValues(storedValues) : {};
  },

  /** All preferences that have a value. A stored one that its schema doesn't allow counts as not set. */
  get userPreferences(): PreferenceValues {
    const values: Record<string, unknown> = {};
    for (const [name, definition] of Object.entries(definitions)) {
      if (definition.default !== undefined) values[name] = definition.default;
    }
    for (const [name, value] of Object.entries(UserPreferences.storedUserPreferences)) {
      if (value === null) continue;
      if (isValidPreference(value, definitions[name] ?? {})) values[name] = value;
      else Logger.logWarning(LogCategory.Root, `Stored preference "${name}" has an invalid value`, { value });
    }
    return values;
  },

  /**
   * Stores what has changed, and keeps all else that the file has. `null` brings a preference back to its default.
   * Throws, and stores nothing, when a preference is unknown or its schema doesn't allow the value.
   */
  saveUserPreferences(changes: PreferenceValues): void {
    if (!storedValues) throw new Error("User preferences can't be saved before they are initialized");
    const values = new Map(Object.entries(UserPreferences.storedUserPreferences));
    for (const [name, value] of Object.entries(changes)) {
      if (!Object.hasOwn(definitions, name)) throw new Error(`Unknown preference "${name}"`);
      if (value === null) values.delete(name);
      else if (isValidPreference(value, definitions[name])) values.set(name, value);
      else throw new TypeError(`Preference "${name}" can't be ${JSON.stringify(value)}`);
    }
    storedValues.writeSync(Object.fromEntries(values));
  },

  getLumaroUserPreference(name: string): unknown {
    return UserPreferences.userPreferences[name];
  },

  /** A stored value of the given environment, for the time before the environment is settled. Never fails. */
  readLumaroUserPreferenceForPrefix(
    preferenceName: string,
    defaultValue: unknown,
    urlPrefix: string,
    options: UserPreferencesOptions = {},
  ): unknown {
    const file = openStoredValues(urlPrefix, options);
    try {
      const values = file.readSync({ writeOnRecover: false });
      return (isRecord(values) ? values[preferenceName] : undefined) ?? defaultValue;
    } catch (error) {
      if (!FileHandlerError.isError(error, "file-not-found-error")) {
        Logger.logError(LogCategory.Root, "Failed to read user preference", describe(file.path, error));
      }
      return defaultValue;
    }
  },
};

function openStoredValues(urlPrefix: string, { preferencesDir }: UserPreferencesOptions): JSONFileHandler {
  const folder = preferencesDir ?? join(initializeLumaroDataDirs().versionedLumaroBaseDataDir, "preferences");
  const environment = urlPrefix && `.${urlPrefix.slice(0, -1)}`;
  return new JSONFileHandler(join(folder, `userPreferences${environment}.json`));
}

function readStoredValues(file: JSONFileHandler): PreferenceValues {
  let problem: unknown;
  try {
    const values = file.readSync();
    if (isRecord(values)) return values;
    problem = "The file holds no object";
  } catch (error) {
    if (FileHandlerError.isError(error, "file-not-found-error")) return {};
    problem = error;
  }
  Logger.logError(LogCategory.Root, "Failed to read user preferences", describe(file.path, problem));
  // A file that can't be read at all, for lack of rights perhaps, may still be good.
  if (!FileHandlerError.isError(problem, "file-access-error")) setAside(file);
  return {};
}

function setAside(file: JSONFileHandler): void {
  try {
    file.backupSync();
    file.deleteSync();
  } catch (error) {
    const details = { filePath: file.path, error: CorvaneError.getErrorMessage(error) };
    Logger.logError(LogCategory.Root, "Failed to move user preference file", details);
  }
}

function describe(path: string, error: unknown): object {
  return { path, error: CorvaneError.getErrorMessage(error) };
}
