/*
 * Wraps schema classes, properties and the items they refer to in small views for reading. Callers
 * start from `createEntoSchema`, ask it for a class, and go on from there to properties,
 * constraints, enumerations or related classes. Nothing is cached, so each step builds new
 * wrappers, and two wrappers of one item are different objects. `createEntoClass` and
 * `createEntoProperty` choose the wrapper by the kind of the item, and checks such as
 * `isEntityClass` then narrow the type for the caller.
 */
import { assert } from "#core/assert.ts";
import { PrimitiveType, SchemaItemType, StrengthDirection } from "#schema/EntoObjects.ts";
import type { EntityClass } from "#schema/model/classes/EntityClass.ts";
import type { EntoClass } from "#schema/model/classes/EntoClass.ts";
import type { Mixin } from "#schema/model/classes/Mixin.ts";
import type { RelationshipClass } from "#schema/model/classes/RelationshipClass.ts";
import type { RelationshipConstraint } from "#schema/model/classes/RelationshipConstraint.ts";
import type { StructClass } from "#schema/model/classes/StructClass.ts";
import type { Enumeration, Enumerator } from "#schema/model/Enumeration.ts";
import type { NavigationProperty } from "#schema/model/properties/NavigationProperty.ts";
import type { EnumerationProperty, PrimitiveProperty } from "#schema/model/properties/PrimitiveProperty.ts";
import type { Property } from "#schema/model/properties/Property.ts";
import type { KindOfQuantity } from "#schema/model/quantities/KindOfQuantity.ts";
import type { SchemaItem } from "#schema/model/SchemaItem.ts";
import type { Schema } from "#schema/Schema.ts";

// What trees and selection read of schemas. The wrappers refer to each other, so they share a file. They copy nothing:
// each reads from the item that it wraps.

export interface EntoSchema {
  readonly name: string;
  /** The class of that name, in any case. */
  getClass(className: string): Promise<EntoClassImpl | undefined>;
}

/**
 * Each call makes a new wrapper, so compare schemas by name and not by identity.
 */
export function createEntoSchema(schema: Schema): EntoSchema {
  const wrapper: EntoSchema = {
    name: schema.name,
    async getClass(className) {
      const found = await schema.getClass(className);
      // Hands on this same wrapper, so that classes found here share one `schema` object. A name
      // that isn't found gives `undefined`.
      return found && createEntoClass(found, wrapper);
    },
  };
  return wrapper;
}

export class EntoSchemaItemImpl<T extends SchemaItem = SchemaItem> {
  readonly schema: EntoSchema;
  protected readonly item: T;

  /**
   * The default also applies when a caller passes `undefined` on, as `createEntoClass` does when
   * it gets no schema.
   */
  constructor(item: T, schema: EntoSchema = createEntoSchema(item.schema)) {
    this.item = item;
    this.schema = schema;
  }

  /** "Schema.Item". */
  get fullName(): string {
    return this.item.fullName;
  }

  get name(): string {
    return this.item.name;
  }

  get label(): string | undefined {
    return this.item.label;
  }
}

export class EntoClassImpl<T extends EntoClass = EntoClass> extends EntoSchemaItemImpl<T> {
  /**
   * The base class says no to both kind checks, and the entity and relationship wrappers override
   * their own. Structs and mixins therefore answer false to both.
   */
  isEntityClass(): this is EntoEntityClassImpl {
    return false;
  }

  isRelationshipClass(): this is EntoRelationshipClassImpl {
    return false;
  }

  /** Whether this is the other class or derives from it. */
  is(other: EntoClassImpl): Promise<boolean> {
    // Asks the wrapped items, so it doesn't matter which wrappers hold them.
    return this.item.is(other.item);
  }

  /** Own and inherited properties. */
  async getProperties(): Promise<EntoPropertyImpl[]> {
    // Passes this class as the owner, also for inherited properties. One property of an unknown
    // kind makes the whole call fail, as `createEntoProperty` asserts.
    return (await this.item.getProperties()).map((property) => createEntoProperty(property, this));
  }
}

export class EntoEntityClassImpl extends EntoClassImpl<EntityClass> {
  override isEntityClass(): this is EntoEntityClassImpl {
    return true;
  }
}

export class EntoStructClassImpl extends EntoClassImpl<StructClass> {}

export class EntoMixinImpl extends EntoClassImpl<Mixin> {}

export type EntoDirection = "Forward" | "Backward";

export class EntoRelationshipClassImpl extends EntoClassImpl<RelationshipClass> {
  override isRelationshipClass(): this is EntoRelationshipClassImpl {
    return true;
  }

  get direction(): EntoDirection {
    return toDirection(this.item.strengthDirection);
  }

  /**
   * Built anew at each access, like `target`, and given the schema of the relationship.
   */
  get source(): EntoRelationshipConstraintImpl {
    return new EntoRelationshipConstraintImpl(this.item.source, this.schema);
  }

  get target(): EntoRelationshipConstraintImpl {
    return new EntoRelationshipConstraintImpl(this.item.target, this.schema);
  }
}

export class EntoRelationshipConstraintImpl {
  readonly schema: EntoSchema;
  private readonly constraint: RelationshipConstraint;

  constructor(constraint: RelationshipConstraint, schema: EntoSchema) {
    this.constraint = constraint;
    this.schema = schema;
  }

  get multiplicity(): { readonly lowerLimit: number; readonly upperLimit: number } | undefined {
    const { multiplicity } = this.constraint;
    // Only the two limits are taken over; a constraint without a multiplicity gives `undefined`.
    return multiplicity && { lowerLimit: multiplicity.lowerLimit, upperLimit: multiplicity.upperLimit };
  }

  /** Whether derived classes are allowed too. */
  get polymorphic(): boolean {
    // A constraint that doesn't say counts as not polymorphic.
    return this.constraint.polymorphic ?? false;
  }

  get abstractConstraint(): Promise<EntoClassImpl | undefined> {
    // Passes no schema, because the class may belong to another one than the relationship does.
    // The wrapper then takes the schema from the class itself.
    return resolve(this.constraint.abstractConstraint, (found) => createEntoClass(found));
  }
}

/** Wraps a class by its kind. Without a schema the class makes the wrapper of its own. */
export function createEntoClass(schemaClass: EntoClass, schema?: EntoSchema): EntoClassImpl {
  // The casts below rest on this value alone. A new kind of class needs a case here, or wrapping
  // it throws.
  switch (schemaClass.schemaItemType) {
    case SchemaItemType.EntityClass:
      return new EntoEntityClassImpl(schemaClass as EntityClass, schema);
    case SchemaItemType.RelationshipClass:
      return new EntoRelationshipClassImpl(schemaClass as RelationshipClass, schema);
    case SchemaItemType.StructClass:
      return new EntoStructClassImpl(schemaClass as StructClass, schema);
    case SchemaItemType.Mixin:
      return new EntoMixinImpl(schemaClass as Mixin, schema);
    default:
      throw new Error(`Invalid class type "${schemaClass.schemaItemType}" for class ${schemaClass.fullName}`);
  }
}

export class EntoPropertyImpl<T extends Property = Property> {
  /** The class that was asked for the property; it may have inherited it. */
  readonly class: EntoClassImpl;
  protected readonly property: T;

  constructor(property: T, ownerClass: EntoClassImpl) {
    this.property = property;
    this.class = ownerClass;
  }

  get name(): string {
    return this.property.name;
  }

  get label(): string | undefined {
    return this.property.label;
  }

  /** What its numbers mean, be it said by the property itself or by the one that it overrides. */
  get kindOfQuantity(): Promise<EntoKindOfQuantityImpl | undefined> {
    // The lookup is synchronous and only its result is put in a promise. An error in it is thrown
    // at the access itself, not as a rejection.
    const found = this.property.getKindOfQuantitySync();
    return Promise.resolve(found && new EntoKindOfQuantityImpl(found));
  }

  /**
   * A plain boolean, unlike the checks below, so it doesn't narrow the type.
   */
  isArray(): boolean {
    return false;
  }

  isStruct(): this is EntoStructPropertyImpl {
    return false;
  }

  isPrimitive(): this is EntoPrimitivePropertyImpl {
    return false;
  }

  isEnumeration(): this is EntoEnumerationPropertyImpl {
    return false;
  }

  isNavigation(): this is EntoNavigationPropertyImpl {
    return false;
  }
}

export class EntoPrimitivePropertyImpl extends EntoPropertyImpl<PrimitiveProperty> {
  override isPrimitive(): this is EntoPrimitivePropertyImpl {
    return true;
  }

  get extendedTypeName(): string | undefined {
    return this.property.extendedTypeName;
  }

  get primitiveType(): EntoPrimitiveType {
    // Turns the stored number back into its name, such as "Double". A number without a name in the
    // map throws rather than giving `undefined`.
    const type = primitiveTypes.get(this.property.primitiveType);
    if (type === undefined) throw new Error("Primitive property is not initialized");
    return type;
  }
}

export type EntoPrimitiveType = keyof typeof PrimitiveType;

/**
 * The reverse of `PrimitiveType`, from value to name. It is built once as the module loads, and
 * the getter above reads it only when called later.
 */
const primitiveTypes: ReadonlyMap<number, EntoPrimitiveType> = new Map(
  Object.entries(PrimitiveType).map(([name, value]) => [value, name as EntoPrimitiveType]),
);

export class EntoNavigationPropertyImpl extends EntoPropertyImpl<NavigationProperty> {
  override isNavigation(): this is EntoNavigationPropertyImpl {
    return true;
  }

  get relationshipClass(): Promise<EntoRelationshipClassImpl> {
    // The relationship may come from another schema than the property, so its wrapper makes a
    // schema of its own.
    return this.property.relationshipClass.then((found) => new EntoRelationshipClassImpl(found));
  }

  get direction(): EntoDirection {
    return toDirection(this.property.direction);
  }
}

/**
 * Answers false to `isPrimitive`, although the wrapped property counts as primitive. Callers that
 * handle both kinds have to ask for both.
 */
export class EntoEnumerationPropertyImpl extends EntoPropertyImpl<EnumerationProperty> {
  override isEnumeration(): this is EntoEnumerationPropertyImpl {
    return true;
  }

  get enumeration(): Promise<EntoEnumerationImpl | undefined> {
    return resolve(this.property.enumeration, (found) => new EntoEnumerationImpl(found));
  }

  get extendedTypeName(): string | undefined {
    return this.property.extendedTypeName;
  }
}

export class EntoStructPropertyImpl extends EntoPropertyImpl {
  override isStruct(): this is EntoStructPropertyImpl {
    return true;
  }
}

/**
 * Arrays say yes to `isArray` only: an array of structs answers false to `isStruct`, and one of
 * enumeration values false to `isEnumeration`. What the entries are shows in the subclass, which
 * `instanceof` can tell.
 */
class EntoArrayPropertyImpl extends EntoPropertyImpl {
  override isArray(): boolean {
    return true;
  }
}

export class EntoPrimitivesArrayPropertyImpl extends EntoArrayPropertyImpl {}

export class EntoEnumerationArrayPropertyImpl extends EntoArrayPropertyImpl {}

export class EntoStructArrayPropertyImpl extends EntoArrayPropertyImpl {}

/**
 * The order of the checks decides the wrapper. Arrays come first, since their wrappers differ from
 * those of single values whatever the entries are.
 */
export function createEntoProperty(property: Property, ownerClass: EntoClassImpl): EntoPropertyImpl {
  if (property.isArray()) {
    // Enumeration properties count as primitive ones too.
    if (property.isEnumeration()) return new EntoEnumerationArrayPropertyImpl(property, ownerClass);
    if (property.isPrimitive()) return new EntoPrimitivesArrayPropertyImpl(property, ownerClass);
    // What is left is taken for an array of structs without a further check.
    return new EntoStructArrayPropertyImpl(property, ownerClass);
  }
  if (property.isStruct()) return new EntoStructPropertyImpl(property, ownerClass);
  // Has to stand before the primitive case at the end. An enumeration property would pass that
  // assertion too, and would be wrapped without its `enumeration`.
  if (property.isEnumeration()) return new EntoEnumerationPropertyImpl(property, ownerClass);
  if (property.isNavigation()) return new EntoNavigationPropertyImpl(property, ownerClass);
  // Structs, enumerations and navigation properties are gone by now, so anything that isn't
  // primitive is a kind that this function doesn't know.
  assert(property.isPrimitive(), `${property.fullName} is a property of no known kind`);
  return new EntoPrimitivePropertyImpl(property as PrimitiveProperty, ownerClass);
}

export class EntoKindOfQuantityImpl extends EntoSchemaItemImpl<KindOfQuantity> {}

export class EntoEnumerationImpl extends EntoSchemaItemImpl<Enumeration> {
  /** Copies, which the caller may change. */
  get enumerators(): Enumerator[] {
    return this.item.enumerators.map((enumerator) => ({ ...enumerator }));
  }

  get type(): "String" | "Number" {
    return this.item.isString() ? "String" : "Number";
  }

  get isStrict(): boolean {
    return this.item.isStrict;
  }
}

/**
 * Awaits a reference that may be absent and wraps what it gives. Without a reference `wrap` isn't
 * called and the result is `undefined`; a failed reference rejects the result as well.
 */
async function resolve<From, To>(
  reference: PromiseLike<From> | undefined,
  wrap: (found: From) => To,
): Promise<To | undefined> {
  return reference && wrap(await reference);
}

function toDirection(direction: StrengthDirection): EntoDirection {
  // Every value other than `Forward` counts as backward.
  return direction === StrengthDirection.Forward ? "Forward" : "Backward";
}
