import type { Setting, SettingDefinition, SettingGroup } from "#common/host/Setting.ts";
import { QoEvent } from "#core/events/QoEvent.ts";
import { listSettingsFiles, readSettingsFile } from "./readSettingsFile.ts";

const settingTypes: readonly string[] = ["boolean", "integer", "number", "string", "array", "object", "null"];

/** All settings that are known, by their full names. */
export class SettingsSchemasImpl {
  readonly settingDefs = new Map<string, SettingDefinition>();
  readonly typeDefs = new Map<string, SettingDefinition>();
  private readonly groups = new Map<string, SettingGroup>();
  /** After groups were added or removed. */
  readonly onSchemaChanged = new QoEvent();

  /** Adds groups, each in place of the one with its prefix. Fills in the defaults that definitions lack. */
  addGroup(groups: SettingGroup | readonly SettingGroup[]): void {
    try {
      this.doAdd([groups].flat());
    } finally {
      this.onSchemaChanged.raiseEvent();
    }
  }

  /** Removing a prefix that wasn't added is no error. */
  removeGroup(schemaPrefix: string): void {
    this.doRemove(schemaPrefix);
    this.onSchemaChanged.raiseEvent();
  }

  /** Adds the groups of every schema file of a folder. */
  addDirectory(folder: string): void {
    this.addGroup(listSettingsFiles(folder).flatMap((path) => readSettingsFile(path) as SettingGroup));
  }

  /** The groups that were added, in their order. */
  get settingGroups(): readonly SettingGroup[] {
    return [...this.groups.values()];
  }

  private doAdd(groups: readonly SettingGroup[]): void {
    for (const group of groups) {
      if (typeof group?.schemaPrefix !== "string" || group.schemaPrefix === "")
        throw new Error('settings group has no "schemaPrefix" member');
      this.doRemove(group.schemaPrefix);
      this.validateAndAdd(group);
      this.groups.set(group.schemaPrefix, group);
    }
  }

  private doRemove(schemaPrefix: string): void {
    const { settingDefs = {}, typeDefs = {} } = this.groups.get(schemaPrefix) ?? {};
    for (const key of Object.keys(settingDefs)) this.settingDefs.delete(`${schemaPrefix}/${key}`);
    for (const key of Object.keys(typeDefs)) this.typeDefs.delete(`${schemaPrefix}/${key}`);
    this.groups.delete(schemaPrefix);
  }

  private validateAndAdd({ schemaPrefix, settingDefs = {}, typeDefs = {} }: SettingGroup): void {
    for (const [key, definition] of Object.entries(settingDefs)) {
      const name = verifyDefinition(schemaPrefix, key, definition);
      if (definition.default === undefined) definition.default = this.getDefaultValue(definition.type);
      this.settingDefs.set(name, definition);
    }
    for (const [key, definition] of Object.entries(typeDefs))
      this.typeDefs.set(verifyDefinition(schemaPrefix, key, definition), definition);
  }

  /** The value of a setting that isn't set and whose definition has no default. */
  getDefaultValue(type: SettingDefinition["type"]): Setting | undefined {
    switch (firstOf(type)) {
      case "boolean":
        return false;
      case "integer":
      case "number":
        return 0;
      case "string":
        return "";
      case "array":
        return [];
      case "object":
        return {};
      default:
        return undefined;
    }
  }

  /** Throws, with the place of the mistake, when a value is not what the definition of its setting asks for. */
  validateSetting(settingName: string, value: Setting | undefined): void {
    const definition = this.settingDefs.get(settingName);
    if (definition) this.validate(value, definition, settingName);
  }

  private validate(value: Setting | undefined, definition: SettingDefinition, path: string): void {
    const types = [definition.type].flat();
    const type = types.find((candidate) => isOfType(value, candidate));
    if (!type) this.verifyType(value, types.join(" or "), path);
    else verifyRange(value, definition, path);
    if (type === "array" && Array.isArray(value)) {
      const items = this.getArrayItems(definition, path);
      for (const [index, item] of value.entries()) this.validate(item, items, `${path}[${index}]`);
    } else if (type === "object" && typeof value === "object" && value)
      this.validateMembers(value, definition, path, []);
  }

  private validateMembers(
    value: object,
    definition: SettingDefinition,
    path: string,
    visited: readonly string[],
  ): void {
    const members = value as Readonly<Record<string, Setting | undefined>>;
    for (const name of definition.required ?? [])
      if (!Object.hasOwn(members, name)) throw new Error(`required value for "${name}" is missing in ${path}`);
    for (const [name, member] of Object.entries(definition.properties ?? {}))
      if (members[name] !== undefined) this.validate(members[name], member, `${path}.${name}`);
    if (definition.extends)
      this.validateMembers(value, this.baseOf(definition.extends, path, visited), path, [
        ...visited,
        definition.extends,
      ]);
  }

  /** Throws when a value is not of a type. `path` says where the value stands. */
  verifyType(value: Setting | undefined, type: string, path: string): void {
    if (isOfType(value, type)) return;
    const text = typeof value === "object" ? JSON.stringify(value) : String(value);
    throw new Error(`value for ${path}: "${text}" is wrong type, expected ${type}`);
  }

  /** What the elements of an array are, by its own definition or by the types that it builds on. */
  getArrayItems(definition: SettingDefinition, scope: string, visited: readonly string[] = []): SettingDefinition {
    if (definition.items) return definition.items;
    const { extends: base } = definition;
    if (base === undefined) throw new Error(`array ${scope} has no items definition`);
    return this.getArrayItems(this.baseOf(base, scope, visited), scope ? `${scope}.${base}` : base, [...visited, base]);
  }

  private baseOf(typeName: string, scope: string, visited: readonly string[]): SettingDefinition {
    if (visited.includes(typeName))
      throw new Error(`circular typeDef reference detected: ${[...visited, typeName].join(" -> ")}`);
    const definition = this.typeDefs.get(typeName);
    if (!definition) throw new Error(`typeDef ${typeName} does not exist${scope ? ` for ${scope}` : ""}`);
    return definition;
  }
}

export function constructSettingsSchemas(): SettingsSchemasImpl {
  return new SettingsSchemasImpl();
}

/** Returns the full name. */
function verifyDefinition(schemaPrefix: string, key: string, definition: SettingDefinition): string {
  const name = `${schemaPrefix}/${key}`;
  if (key === "" || key !== key.trim()) throw new Error(`"${key}" is no name for a setting of ${schemaPrefix}`);
  const types: readonly unknown[] = [definition?.type].flat();
  if (types.length === 0 || !types.every((type) => settingTypes.includes(String(type))))
    throw new Error(`${name} has no valid type: expected ${settingTypes.join(", ")} or an array of them`);
  return name;
}

/** Throws when a value is none of those that its definition lists, or lies outside of its bounds. */
function verifyRange(value: Setting | undefined, { enum: values, minimum, maximum }: SettingDefinition, path: string) {
  if (values && !values.some((allowed) => allowed === value))
    throw new Error(`value for ${path}: "${value}" is not one of ${values.join(", ")}`);
  if (typeof value === "number" && !(value >= (minimum ?? -Infinity) && value <= (maximum ?? Infinity)))
    throw new Error(`value for ${path}: ${value} lies outside of ${minimum ?? ""}…${maximum ?? ""}`);
}

function isOfType(value: Setting | undefined, type: string): boolean {
  switch (type) {
    case "integer":
      return Number.isInteger(value);
    case "null":
      return value === null || value === undefined;
    case "array":
      return Array.isArray(value);
    case "object":
      return typeof value === "object" && value !== null;
    default:
      return typeof value === type;
  }
}

function firstOf<T>(values: T | readonly T[]): T | undefined {
  return Array.isArray(values) ? values[0] : (values as T);
}
