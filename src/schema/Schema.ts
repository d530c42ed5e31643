import type { SchemaContext } from "#schema/context/SchemaContext.ts";
import type { SchemaInfo } from "#schema/context/SchemaInfo.ts";
import type { SchemaLoadingController } from "#schema/context/SchemaLoadingController.ts";
import type { SchemaProps } from "#schema/json/SchemaProps.ts";
import type { EntoClass } from "#schema/model/classes/EntoClass.ts";
import { JsonParser } from "#schema/reading/JsonParser.ts";
import { SchemaReadHelper } from "#schema/reading/SchemaReadHelper.ts";
import type { XmlDocument, XmlElement } from "#schema/xml/XmlElement.ts";
import { createCustomAttributesElement, getXmlAlias } from "#schema/xml/XmlSerializationUtils.ts";
import { EntoName } from "./EntoName.ts";
import { AbstractSchemaItemType, isSupportedSchemaItemType } from "./EntoObjects.ts";
import { EntoSchemaError, EntoSchemaStatus } from "./EntoSchemaError.ts";
import { EntoVersion } from "./EntoVersion.ts";
import {
  type CustomAttributeContainer,
  CustomAttributeOwner,
  serializeCustomAttributes,
} from "./model/CustomAttributes.ts";
import type { SchemaItem, SchemaItemFilter } from "./model/SchemaItem.ts";
import { parseFullName, SchemaItemKey } from "./SchemaItemKey.ts";
import { SchemaKey } from "./SchemaKey.ts";
import { currentEntoSpecVersion, EntoSchemaNamespaceUris, isEntoSpecVersionNewer } from "./SchemaNamespaces.ts";

const classFilter: SchemaItemFilter<EntoClass> = { schemaItemType: AbstractSchemaItemType.Class };

/**
 * The items of one schema, by name without regard to case, and the other schemas that they refer to.
 * Look-ups that find nothing, or an item of another kind than asked for, return `undefined`.
 */
export class Schema extends CustomAttributeOwner implements CustomAttributeContainer {
  static readonly currentEntoSpecMajorVersion = currentEntoSpecVersion.readVersion;
  static readonly currentEntoSpecMinorVersion = currentEntoSpecVersion.writeVersion;

  readonly context: SchemaContext;
  label?: string;
  description?: string;
  /** The version of the specification that the schema was written for. */
  originalEntoSpecMajorVersion: number = Schema.currentEntoSpecMajorVersion;
  originalEntoSpecMinorVersion: number = Schema.currentEntoSpecMinorVersion;

  private _schemaKey?: SchemaKey;
  private _alias = "";
  private _loadingController?: SchemaLoadingController;
  private readonly _references: Schema[] = [];
  private readonly items = new Map<string, SchemaItem>();

  /** Without name or key the schema is empty, for a reader to fill with `fromJSONSync`. */
  constructor(
    context: SchemaContext,
    nameOrKey?: string | SchemaKey,
    alias?: string,
    readVersion?: number,
    writeVersion?: number,
    minorVersion?: number,
  ) {
    super();
    this.context = context;
    if (nameOrKey === undefined) return;
    this._schemaKey =
      typeof nameOrKey === "string"
        ? new SchemaKey(new EntoName(nameOrKey).name, new EntoVersion(readVersion, writeVersion, minorVersion))
        : nameOrKey;
    this.alias = alias ?? "";
  }

  /** Reads a schema from its JSON form, text or object, into the context. Schemas that it refers to are waited for. */
  static async fromJson(json: string | object, context: SchemaContext): Promise<Schema> {
    return new SchemaReadHelper(JsonParser, context).readSchema(new Schema(context), parseJson(json));
  }

  /** As `fromJson`; the context has to find the schemas that it refers to at once. */
  static fromJsonSync(json: string | object, context: SchemaContext): Schema {
    return new SchemaReadHelper(JsonParser, context).readSchemaSync(new Schema(context), parseJson(json));
  }

  /** Returns what the document says of the schema itself. The context hands out the schema when it is complete. */
  static async startLoadingFromJson(json: string | object, context: SchemaContext): Promise<SchemaInfo> {
    return new SchemaReadHelper(JsonParser, context).readSchemaInfo(new Schema(context), parseJson(json));
  }

  get schemaKey(): SchemaKey {
    if (this._schemaKey === undefined) throw this.invalidKey();
    return this._schemaKey;
  }

  get name(): string {
    return this.schemaKey.name;
  }

  get fullName(): string {
    return this.schemaKey.name;
  }

  /** The schema itself, as every container of custom attributes tells its schema. */
  get schema(): Schema {
    return this;
  }

  get readVersion(): number {
    return this.schemaKey.readVersion;
  }

  get writeVersion(): number {
    return this.schemaKey.writeVersion;
  }

  get minorVersion(): number {
    return this.schemaKey.minorVersion;
  }

  /** The short name of the schema in the XML form. */
  get alias(): string {
    return this._alias;
  }

  set alias(alias: string) {
    if (!EntoName.validate(alias))
      throw new EntoSchemaError(
        EntoSchemaStatus.InvalidEntoJson,
        `The Schema ${this.name} does not have the required 'alias' attribute.`,
      );
    this._alias = alias;
  }

  /** Gives the schema a new key; a number that is left out stays. */
  setVersion(readVersion?: number, writeVersion?: number, minorVersion?: number): void {
    const { name, version } = this.schemaKey;
    this._schemaKey = new SchemaKey(
      name,
      new EntoVersion(readVersion ?? version.read, writeVersion ?? version.write, minorVersion ?? version.minor),
    );
  }

  private invalidKey(): EntoSchemaError {
    return new EntoSchemaError(
      EntoSchemaStatus.InvalidSchemaKey,
      `The schema '${this._schemaKey?.name ?? ""}' has an invalid SchemaKey.`,
    );
  }

  // Items

  addItem(item: SchemaItem): void {
    const name = item.name.toUpperCase();
    if (this.items.has(name))
      throw new EntoSchemaError(
        EntoSchemaStatus.DuplicateItem,
        `The SchemaItem ${item.name} cannot be added to the schema ${this.name} because it already exists`,
      );
    this.items.set(name, item);
  }

  /** The items of a kind, or all, in the order in which they were added. */
  *getItems<T extends SchemaItem = SchemaItem>(itemClass?: SchemaItemFilter<T>): IterableIterator<T> {
    for (const item of this.items.values()) if (isOfKind(item, itemClass)) yield item;
  }

  getItemSync<T extends SchemaItem = SchemaItem>(name: string, itemClass?: SchemaItemFilter<T>): T | undefined {
    const item = this.items.get(name.toUpperCase());
    return item !== undefined && isOfKind(item, itemClass) ? item : undefined;
  }

  /**
   * Like `getItemSync`, but an item that is missing from a schema that is loaded in stages is waited for. It fails when the
   * loading does. So code that loads the schema uses `getItemSync`.
   */
  async getItem<T extends SchemaItem = SchemaItem>(
    name: string,
    itemClass?: SchemaItemFilter<T>,
  ): Promise<T | undefined> {
    if (!this.items.has(name.toUpperCase())) await this._loadingController?.wait();
    return this.getItemSync(name, itemClass);
  }

  /** The class of that name, of whatever kind. */
  async getClass(name: string): Promise<EntoClass | undefined> {
    return this.getItem(name, classFilter);
  }

  /**
   * Finds an item of this schema or of one that it references: by full name ("Units.M", "Units:M" or, with the alias,
   * "u:M"), by key, or here by name alone.
   */
  lookupItemSync<T extends SchemaItem = SchemaItem>(
    nameOrKey: string | SchemaItemKey,
    itemClass?: SchemaItemFilter<T>,
  ): T | undefined {
    const [schemaName, itemName] = splitName(nameOrKey);
    const schema = this.isOwnName(schemaName) ? this : this.findReference(schemaName, nameOrKey);
    return schema?.getItemSync(itemName, itemClass);
  }

  async lookupItem<T extends SchemaItem = SchemaItem>(
    nameOrKey: string | SchemaItemKey,
    itemClass?: SchemaItemFilter<T>,
  ): Promise<T | undefined> {
    const [schemaName, itemName] = splitName(nameOrKey);
    const schema = this.isOwnName(schemaName) ? this : this.findReference(schemaName, nameOrKey);
    return schema?.getItem(itemName, itemClass);
  }

  private isOwnName(schemaName: string): boolean {
    return schemaName === "" || schemaName === this.name || schemaName.toLowerCase() === this.name.toLowerCase();
  }

  /** The key of an item that is named in full, whether the item exists or not. */
  getSchemaItemKey(fullName: string): SchemaItemKey {
    const [schemaName, itemName] = parseFullName(fullName);
    const isOwn = schemaName.toLowerCase() === this.name.toLowerCase();
    const schemaKey = isOwn ? this.schemaKey : this.findReference(schemaName, fullName)?.schemaKey;
    if (schemaKey === undefined)
      throw new EntoSchemaError(
        EntoSchemaStatus.InvalidEntoJson,
        `Unable to find the referenced SchemaItem ${itemName}.`,
      );
    return new SchemaItemKey(itemName, schemaKey);
  }

  // References

  get references(): readonly Schema[] {
    return this._references;
  }

  getReferenceSync(name: string): Schema | undefined {
    const lowerCaseName = name.toLowerCase();
    return this._references.find((schema) => schema.name === name || schema.name.toLowerCase() === lowerCaseName);
  }

  async getReference(name: string): Promise<Schema | undefined> {
    return this.getReferenceSync(name);
  }

  getReferenceNameByAlias(alias: string): string | undefined {
    return this.findReferenceByAlias(alias)?.name;
  }

  private findReferenceByAlias(alias: string): Schema | undefined {
    const lowerCaseAlias = alias.toLowerCase();
    return this._references.find((schema) => schema.alias.toLowerCase() === lowerCaseAlias);
  }

  /** The schema that the first part of an item's name means: its name, or before a colon also its alias. */
  private findReference(schemaPart: string, itemName: string | SchemaItemKey): Schema | undefined {
    const reference = this.getReferenceSync(schemaPart);
    if (reference !== undefined || typeof itemName !== "string" || !itemName.includes(":")) return reference;
    return this.findReferenceByAlias(schemaPart);
  }

  addReferenceSync(schema: Schema): void {
    this._references.push(schema);
  }

  async addReference(schema: Schema): Promise<void> {
    this.addReferenceSync(schema);
  }

  // Loading

  /** Present on a schema that is loaded in stages: its items may come later than the schema. */
  get loadingController(): SchemaLoadingController | undefined {
    return this._loadingController;
  }

  setLoadingController(controller: SchemaLoadingController): void {
    this._loadingController = controller;
  }

  /** Takes over name, version, alias, label and description; references, items and custom attributes are added. */
  fromJSONSync(props: SchemaProps): void {
    if (!EntoName.validate(props.name ?? ""))
      throw new EntoSchemaError(
        EntoSchemaStatus.InvalidEntoJson,
        `A Schema has the invalid 'name' attribute "${props.name ?? ""}".`,
      );
    if (this._schemaKey !== undefined && props.name.toLowerCase() !== this.name.toLowerCase())
      throw new EntoSchemaError(
        EntoSchemaStatus.InvalidEntoJson,
        `The Schema ${this.name} cannot be read from the props of the Schema ${props.name}.`,
      );
    this._schemaKey = new SchemaKey(props.name, EntoVersion.fromString(props.version));
    this.alias = props.alias ?? "";
    this.label = props.label;
    this.description = props.description;
    this.originalEntoSpecMajorVersion = props.originalEntoSpecMajorVersion ?? this.originalEntoSpecMajorVersion;
    this.originalEntoSpecMinorVersion = props.originalEntoSpecMinorVersion ?? this.originalEntoSpecMinorVersion;
  }

  async fromJSON(props: SchemaProps): Promise<void> {
    this.fromJSONSync(props);
  }

  // Writing

  /** Writing a schema back in an older form than it was read from would lose what only the newer one has. */
  private refuseNewerSpec(): void {
    const original = {
      readVersion: this.originalEntoSpecMajorVersion,
      writeVersion: this.originalEntoSpecMinorVersion,
    };
    if (isEntoSpecVersionNewer(original))
      throw new EntoSchemaError(
        EntoSchemaStatus.NewerEntoSpecVersion,
        `The Schema '${this.name}' has an unsupported EntoSpecVersion and cannot be serialized.`,
      );
  }

  toJSON(): SchemaProps {
    this.refuseNewerSpec();
    const props: SchemaProps = {
      $schema: EntoSchemaNamespaceUris.SCHEMAURL3_2_JSON,
      name: this.name,
      version: this.schemaKey.version.toString(true),
      alias: this.alias,
    };
    if (this.label !== undefined) props.label = this.label;
    if (this.description !== undefined) props.description = this.description;
    if (this._references.length > 0)
      props.references = this._references.map(({ schemaKey }) => ({
        name: schemaKey.name,
        version: schemaKey.version.toString(),
      }));
    const customAttributes = serializeCustomAttributes(this.ownCustomAttributes);
    if (customAttributes !== undefined) props.customAttributes = customAttributes;
    if (this.items.size > 0)
      props.items = Object.fromEntries(Array.from(this.getItems(), (item) => [item.name, item.toJSON(false, true)]));
    return props;
  }

  /** The schema as the root element of the document; the caller sets it there. */
  async toXml(document: XmlDocument): Promise<XmlElement> {
    this.refuseNewerSpec();
    const element = document.createElement("EntoSchema");
    element.setAttribute("schemaName", this.name);
    element.setAttribute("alias", this.alias);
    element.setAttribute("version", this.schemaKey.version.toString());
    element.setAttribute("xmlns", EntoSchemaNamespaceUris.SCHEMAURL3_2_XML);
    if (this.label !== undefined) element.setAttribute("displayLabel", this.label);
    if (this.description !== undefined) element.setAttribute("description", this.description);
    for (const reference of this._references) {
      const child = element.appendChild(document.createElement("EntoSchemaReference"));
      child.setAttribute("name", reference.name);
      child.setAttribute("version", reference.schemaKey.version.toString());
      child.setAttribute("alias", getXmlAlias(this, reference));
    }
    if (this.ownCustomAttributes !== undefined)
      element.appendChild(await createCustomAttributesElement(this.ownCustomAttributes, document, this));
    for (const item of this.items.values()) element.appendChild(await item.toXml(document));
    return element;
  }
}

function parseJson(json: string | object): unknown {
  return typeof json === "string" ? JSON.parse(json) : json;
}

function splitName(nameOrKey: string | SchemaItemKey): [schemaName: string, itemName: string] {
  return typeof nameOrKey === "string" ? parseFullName(nameOrKey) : [nameOrKey.schemaName, nameOrKey.name];
}

function isOfKind<T extends SchemaItem>(item: SchemaItem, itemClass?: SchemaItemFilter<T>): item is T {
  return itemClass === undefined || isSupportedSchemaItemType(item.schemaItemType, itemClass.schemaItemType);
}
