import { AbstractSchemaItemType, type SchemaItemType, schemaItemTypeToXmlString } from "#schema/EntoObjects.ts";
import { EntoSchemaError, EntoSchemaStatus } from "#schema/EntoSchemaError.ts";
import { EntoVersion } from "#schema/EntoVersion.ts";
import type { SchemaItemProps } from "#schema/json/SchemaProps.ts";
import type { Schema } from "#schema/Schema.ts";
import { parseFullName, SchemaItemKey } from "#schema/SchemaItemKey.ts";
import { EntoSchemaNamespaceUris } from "#schema/SchemaNamespaces.ts";
import type { XmlDocument, XmlElement } from "#schema/xml/XmlElement.ts";

/**
 * What a look-up accepts. The item classes serve as filters (`getItem("M", Unit)`); a plain object of this
 * shape does the same where importing the class would close a circle.
 */
export interface SchemaItemFilter<T extends SchemaItem> {
  readonly schemaItemType: SchemaItemType | AbstractSchemaItemType;
  /** Never read: it only tells the compiler which class is found. */
  readonly prototype?: T;
}

/** What all items of a schema have in common: a name, a label and a description. */
export abstract class SchemaItem {
  static get schemaItemType(): SchemaItemType | AbstractSchemaItemType {
    return AbstractSchemaItemType.SchemaItem;
  }

  readonly schema: Schema;
  abstract readonly schemaItemType: SchemaItemType;
  label?: string;
  description?: string;
  private _key: SchemaItemKey;

  constructor(schema: Schema, name: string) {
    this.schema = schema;
    this._key = new SchemaItemKey(name, schema.schemaKey);
  }

  static isSchemaItem(value: unknown): value is SchemaItem {
    return value instanceof SchemaItem;
  }

  static parseFullName(fullName: string): [schemaName: string, itemName: string] {
    return parseFullName(fullName);
  }

  /** Whether both are the same item. Nothing to compare with counts as the same. */
  static equalByKey(item: SchemaItem, other?: SchemaItem | SchemaItemKey): boolean {
    if (other === undefined) return true;
    return item.key.matches(SchemaItem.isSchemaItem(other) ? other.key : other);
  }

  get name(): string {
    return this._key.name;
  }

  /** Follows the schema's key, which changes with its version. */
  get key(): SchemaItemKey {
    if (this._key.schemaKey !== this.schema.schemaKey)
      this._key = new SchemaItemKey(this._key.name, this.schema.schemaKey);
    return this._key;
  }

  get fullName(): string {
    return this.key.fullName;
  }

  /** Takes over what the props say. Whatever they refer to has to be loaded already. */
  fromJSONSync(props: SchemaItemProps): void {
    if (props.label !== undefined) this.label = props.label;
    this.description = props.description;
    if (props.schema !== undefined) this.checkSchemaName(props.schema);
    if (props.schemaVersion !== undefined) this.checkSchemaVersion(props.schemaVersion);
  }

  async fromJSON(props: SchemaItemProps): Promise<void> {
    this.fromJSONSync(props);
  }

  private checkSchemaName(name: string): void {
    if (name.toLowerCase() === this.schema.name.toLowerCase()) return;
    throw new EntoSchemaError(
      EntoSchemaStatus.InvalidEntoJson,
      `Unable to deserialize the SchemaItem '${this.fullName}' with a different schema name, ${name}, than the current Schema of this SchemaItem, ${this.schema.fullName}.`,
    );
  }

  private checkSchemaVersion(version: string): void {
    const expected = this.schema.schemaKey.version;
    if (EntoVersion.fromString(version).compare(expected) === 0) return;
    throw new EntoSchemaError(
      EntoSchemaStatus.InvalidEntoJson,
      `Unable to deserialize the SchemaItem '${this.fullName}' with a different schema version, ${version}, than the current Schema version of this SchemaItem, ${expected}.`,
    );
  }

  /** The item as JSON: `standalone` says by itself which item it is; within a schema its name is the key. */
  toJSON(standalone = false, includeSchemaVersion = false): SchemaItemProps {
    const props: SchemaItemProps = {};
    if (standalone) {
      props.$schema = EntoSchemaNamespaceUris.SCHEMAITEMURL3_2;
      props.schema = this.schema.name;
      props.name = this.name;
      if (includeSchemaVersion) props.schemaVersion = this.schema.schemaKey.version.toString();
    }
    props.schemaItemType = this.schemaItemType;
    if (this.label !== undefined) props.label = this.label;
    if (this.description !== undefined) props.description = this.description;
    return props;
  }

  /** The item as an element of the document; the caller puts it in its place. */
  async toXml(document: XmlDocument): Promise<XmlElement> {
    const element = document.createElement(schemaItemTypeToXmlString(this.schemaItemType));
    element.setAttribute("typeName", this.name);
    if (this.label !== undefined) element.setAttribute("displayLabel", this.label);
    if (this.description !== undefined) element.setAttribute("description", this.description);
    return element;
  }
}
