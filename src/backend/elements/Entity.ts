import type { EntityObject } from "#backend/db/classes/BehaviorClass.ts";
import type { EntityMetaData, PropertyMetaData } from "#backend/db/classes/EntityMetaData.ts";
import { type EntityReferenceSet, EntityReferences } from "#backend/db/classes/EntityReferences.ts";
import type { SchemaClass } from "#backend/db/classes/Schema.ts";
import type { VarnixDb } from "#backend/db/VarnixDb.ts";
import { derivesFrom } from "#backend/state/derivesFrom.ts";
import type { EntityProps } from "#common/element/EntityProps.ts";
import { RelatedElement } from "#common/element/RelatedElement.ts";
import { Id64, type Id64String } from "#core/ids/Id64.ts";
import type { InstanceRow } from "#native/VarnixNative.ts";
import { EntityClass } from "#schema/model/classes/EntityClass.ts";
import { EntoClass } from "#schema/model/classes/EntoClass.ts";
import { RelationshipClass } from "#schema/model/classes/RelationshipClass.ts";
import { SchemaItemKey } from "#schema/SchemaItemKey.ts";
import { SchemaKey } from "#schema/SchemaKey.ts";
import { FundoCoreSchema } from "./coreSchemas.ts";

/** Properties that an entity takes over from records as they are, by the metadata of its class. */
const autoHandled = new WeakMap<EntityMetaData, readonly PropertyMetaData[]>();

/**
 * An instance of a model file as an object: a copy of what the file had when it was read. Changing a member changes
 * nothing in the file until the object is written back.
 *
 * Besides the members that a class declares there is one for each property of its Ento class, under the property's name
 * in records. Classes declare these with `declare`: a plain field would overwrite what this constructor has set. Their
 * own state is in `#` fields, since a property may have any name.
 */
export class Entity implements EntityObject {
  /** The name of the Ento class. */
  static readonly className: string = "Entity";
  static schema: SchemaClass = FundoCoreSchema;
  /** What records of the class have under names that the file doesn't know: the classes turn it into rows and back. */
  protected static readonly customHandled: readonly string[] = [];

  readonly varnix: VarnixDb;
  /** "0" before the instance is stored. */
  id: Id64String;
  #metaData: EntityClass | RelationshipClass | undefined;

  constructor(props: EntityProps, varnix: VarnixDb) {
    this.varnix = varnix;
    this.id = Id64.fromJSON(props.id);
    for (const property of this.getAutoHandled()) {
      const { propertyName } = property;
      const value = property.createProperty(Reflect.get(props, propertyName));
      if (value !== undefined) setMember(this, propertyName, value);
    }
  }

  // The class

  static get schemaName(): string {
    return this.schema.schemaName;
  }

  /** "Schema:Class". */
  static get classFullName(): string {
    return `${this.schema.schemaName}:${this.className}`;
  }

  static get schemaItemKey(): SchemaItemKey {
    return new SchemaItemKey(this.className, new SchemaKey(this.schemaName));
  }

  /** Whether this is the other class or derives from it. */
  static is(other: { readonly prototype: object }): boolean {
    return derivesFrom(this, other);
  }

  static getCustomHandledProperties(): { readonly propertyName: string }[] {
    return this.customHandled.map((propertyName) => ({ propertyName }));
  }

  private get entityClass(): typeof Entity {
    return this.constructor as typeof Entity;
  }

  get className(): string {
    return this.entityClass.className;
  }

  get schemaName(): string {
    return this.entityClass.schemaName;
  }

  get classFullName(): string {
    return this.entityClass.classFullName;
  }

  get schemaItemKey(): SchemaItemKey {
    return this.entityClass.schemaItemKey;
  }

  /** What the model's schemas say about the class. */
  async getMetaData(): Promise<EntityClass | RelationshipClass> {
    return this.#metaData ?? this.keepMetaData(await this.findClass());
  }

  getMetaDataSync(): EntityClass | RelationshipClass {
    const { schemaContext } = this.varnix;
    return this.#metaData ?? this.keepMetaData(schemaContext.getSchemaItemSync(this.schemaItemKey, EntoClass));
  }

  private findClass(): Promise<EntoClass | undefined> {
    return this.varnix.schemaContext.getSchemaItem(this.schemaItemKey, EntoClass);
  }

  private keepMetaData(entoClass: EntoClass | undefined): EntityClass | RelationshipClass {
    if (!EntityClass.isEntityClass(entoClass) && !RelationshipClass.isRelationshipClass(entoClass))
      throw new Error(`Cannot get metadata for ${this.classFullName}`);
    this.#metaData = entoClass;
    return entoClass;
  }

  /** Calls back for the properties that are taken over as they are, and on demand for the others too. */
  forEachProperty(callback: (propertyName: string, property: PropertyMetaData) => void, includeCustom = true): void {
    const properties = includeCustom
      ? this.varnix.getMetaData(this.entityClass.classFullName).properties.values()
      : this.getAutoHandled();
    for (const property of properties) callback(property.propertyName, property);
  }

  private getAutoHandled(): readonly PropertyMetaData[] {
    const metaData = this.varnix.getMetaData(this.entityClass.classFullName);
    let properties = autoHandled.get(metaData);
    if (!properties) {
      properties = Array.from(metaData.properties.values()).filter(({ isCustomHandled }) => !isCustomHandled);
      autoHandled.set(metaData, properties);
    }
    return properties;
  }

  // Records and rows

  /** The row that a record is written as. */
  static serialize(props: EntityProps, _varnix: VarnixDb): InstanceRow {
    const { classFullName, id } = props;
    return { classFullName, id, ...this.withoutCustomHandled(props) };
  }

  /** The record of a row that was read. */
  static deserialize({ row }: { readonly row: InstanceRow; readonly varnix: VarnixDb }): EntityProps {
    return { classFullName: row.classFullName ?? this.classFullName, id: row.id, ...this.withoutCustomHandled(row) };
  }

  private static withoutCustomHandled(source: object): object {
    const copy: Record<string, unknown> = {};
    for (const [name, value] of Object.entries(source)) if (!this.customHandled.includes(name)) copy[name] = value;
    return copy;
  }

  toJSON(): EntityProps {
    const props: EntityProps = { classFullName: this.entityClass.classFullName };
    if (Id64.isValidId64(this.id)) props.id = this.id;
    for (const { propertyName } of this.getAutoHandled()) {
      const value = Reflect.get(this, propertyName);
      if (value !== undefined) Reflect.set(props, propertyName, value);
    }
    return props;
  }

  /** Adds what the entity refers to: it has to be copied, or replaced by something else, before the entity is. */
  collectReferenceIds(referenceIds: EntityReferenceSet): void {
    this.forEachProperty((propertyName, { concreteEntityType }) => {
      if (!concreteEntityType) return;
      const id = RelatedElement.idFromJson(Reflect.get(this, propertyName));
      if (Id64.isValidId64(id)) referenceIds.add(EntityReferences.fromEntityType(id, concreteEntityType));
    });
  }
}

/** Sets a member also where a schema has a property that is named like one of the classes' own functions. */
function setMember(entity: object, name: string, value: unknown): void {
  if (name in entity)
    Object.defineProperty(entity, name, { value, writable: true, enumerable: true, configurable: true });
  else Reflect.set(entity, name, value);
}
