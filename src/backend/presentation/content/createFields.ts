/*
 * Turns the properties of some classes into the fields of a descriptor. `createFields` groups
 * properties by their looks, and each group becomes one field through `createField` and the
 * recursive `createMembers`, while types are written by `describeType`. On the way, every class
 * and category that a field refers to is registered in the shared `DescriptorParts`. Its maps are
 * therefore complete only once all fields that use it are made.
 */
import { getRelationshipEnd } from "#backend/presentation/queries/followPath.ts";
import type { QueriedModel } from "#backend/presentation/queries/QueriedModel.ts";
import type {
  CategoryProps,
  ClassesMap,
  ClassInfo,
  PropertiesFieldProps,
  PropertyInfoProps,
  PropertyValueConstraints,
  TypeDescription,
} from "#common/presentation/DescriptorProps.ts";
import { markLocalizationKey } from "#common/presentation/localizationKeys.ts";
import type { Id64String } from "#core/ids/Id64.ts";
import { PrimitiveType, StrengthDirection } from "#schema/EntoObjects.ts";
import { EntoClass } from "#schema/model/classes/EntoClass.ts";
import { PrimitiveOrEnumPropertyBase } from "#schema/model/properties/PrimitiveProperty.ts";
import type { SchemaViewClass } from "#schema/view/SchemaViewClass.ts";
import {
  SchemaViewNavigationProperty,
  SchemaViewPrimitiveArrayProperty,
  SchemaViewPrimitiveProperty,
  type SchemaViewProperty,
  SchemaViewStructArrayProperty,
  SchemaViewStructProperty,
} from "#schema/view/SchemaViewProperty.ts";
import { getShownMembers, isForPeople, type StructHolder } from "./shownProperties.ts";

/** A field with what holds its values. */
export interface PropertyField {
  readonly props: PropertiesFieldProps;
  /** The property that an instance has the value in, by the full name of the instance's class. */
  readonly properties: ReadonlyMap<string, SchemaViewProperty>;
}

/** Collects what the fields of a descriptor refer to by name or id. */
export class DescriptorParts {
  private readonly model: QueriedModel;
  /**
   * Keyed by class id, which is why the stored info leaves the id out.
   */
  private readonly classes: Record<Id64String, Omit<ClassInfo, "id">> = {};
  private readonly categoriesByName = new Map<string, CategoryProps>();

  constructor(model: QueriedModel) {
    this.model = model;
  }

  /**
   * Returns the record itself, not a copy, so classes added later appear in it too.
   */
  get classesMap(): ClassesMap {
    return this.classes;
  }

  /** The greatest priority first. */
  get categories(): CategoryProps[] {
    // Sorts a new array, so the map keeps its order; categories of equal priority stay in the
    // order they were added.
    return [...this.categoriesByName.values()].sort((a, b) => b.priority - a.priority);
  }

  /** Returns the id by which the descriptor refers to a class. */
  addClass(entoClass: SchemaViewClass): Id64String {
    // Adding a class again only rewrites its entry under the same id, so callers needn't check
    // first.
    const { id, ...info } = this.model.getClassInfo(entoClass);
    this.classes[id] = info;
    return id;
  }

  /** The limits of a property's values; `undefined` when it has none. */
  findLimits({ class: owner, name }: SchemaViewProperty): PropertyValueConstraints | undefined {
    // The limits are read from the schema item of the declaring class, not from the view's
    // property. A property without a class, or one that isn't primitive or an enumeration there,
    // has no limits.
    const declared = owner && this.model.db.schemaContext.getSchemaItemSync(owner.fullName, EntoClass);
    const property = declared?.getPropertySync(name, true);
    if (!(property instanceof PrimitiveOrEnumPropertyBase)) return undefined;
    const { minValue, maxValue, minLength, maxLength } = property;
    // Compares with `undefined` because 0 is a real limit: a minimum of 0 and no maximum gives `{
    // minimumValue: 0 }`.
    const limits = {
      ...(minValue !== undefined && { minimumValue: minValue }),
      ...(maxValue !== undefined && { maximumValue: maxValue }),
      ...(minLength !== undefined && { minimumLength: minLength }),
      ...(maxLength !== undefined && { maximumLength: maxLength }),
    };
    return Object.keys(limits).length > 0 ? limits : undefined;
  }

  /** Returns the name of the category. */
  addCategory(category: CategoryProps): string {
    // The first category of a name wins; a later one with another label or priority is ignored.
    if (!this.categoriesByName.has(category.name)) this.categoriesByName.set(category.name, category);
    return category.name;
  }
}

/** Where the fields of some classes stand. */
export interface FieldsPlace {
  /** Stands before the names of fields, so that they are unique in the descriptor. */
  readonly prefix: string;
  /** The category of properties without one; the categories of the others are in it, unless it is the root. */
  readonly category: CategoryProps;
  /** Refuses to change what isn't the instance's own. */
  readonly isReadonly?: boolean;
  /**
   * Narrows the properties further after `isForPeople`; without it all of those are taken.
   */
  readonly isWanted?: (property: SchemaViewProperty) => boolean;
}

/**
 * `addCategoryOf` recognizes the root by this category's name, so no other place may use that name
 * for its category. The priority puts it before categories with smaller ones.
 */
export const rootPlace: FieldsPlace = {
  prefix: "",
  category: { name: "root", label: markLocalizationKey("RulesEngine:general"), priority: Number.MAX_SAFE_INTEGER },
};

/** Makes the fields of instances of some classes. Properties that look the same are one field, whatever class they are from. */
export function createFields(
  parts: DescriptorParts,
  classes: readonly SchemaViewClass[],
  place: FieldsPlace,
): PropertyField[] {
  const { isWanted = () => true } = place;
  // The outer key is the looks, the inner one the class being gone through, not the one that
  // declares the property. If Pump and Valve both yield Label from Device, that is one field with
  // two entries.
  const found = new Map<string, Map<string, SchemaViewProperty>>();
  for (const entoClass of classes) {
    for (const property of entoClass.getProperties()) {
      if (!isForPeople(property) || !isWanted(property)) continue;
      const looks = describeLooks(property);
      const properties = found.get(looks) ?? new Map<string, SchemaViewProperty>();
      properties.set(entoClass.fullName, property);
      found.set(looks, properties);
    }
  }
  // Fields come in the order in which their looks were first met. No group is empty, so
  // `createField` can rely on a first property.
  return Array.from(found.values(), (properties) => ({
    props: createField(parts, [...properties.values()], place),
    properties,
  }));
}

/** Equal for properties that can share a field. */
function describeLooks(property: SchemaViewProperty): string {
  // Names that differ only in case count as equal. Schema items are compared by `idx`, and a
  // missing one becomes `null` in the JSON text, so two properties without a category still match.
  const { name, label, kind, category } = property;
  const looks: unknown[] = [name.toLowerCase(), label, kind, category?.idx];
  if (property instanceof SchemaViewNavigationProperty) looks.push(property.relationshipClass?.idx);
  if (property instanceof SchemaViewStructProperty || property instanceof SchemaViewStructArrayProperty)
    looks.push(property.structClass?.idx);
  // Without these, an integer and a text of the same name and label would share a field, though
  // its type is taken from just one of them.
  if (property instanceof SchemaViewPrimitiveProperty || property instanceof SchemaViewPrimitiveArrayProperty)
    looks.push(property.primitiveType, property.kindOfQuantity?.idx, property.enumeration?.idx);
  return JSON.stringify(looks);
}

function createField(
  parts: DescriptorParts,
  properties: readonly SchemaViewProperty[],
  { prefix, category, isReadonly = false }: FieldsPlace,
): PropertiesFieldProps {
  const [first] = properties;
  // Keeps one property per declaring class: with Label from Device in both Pump and Valve, the
  // field lists Device once.
  const owners = new Map(properties.map((property) => [property.class?.idx, property]));
  const members = createMembers(parts, [...owners.values()], addCategoryOf(parts, first, category));
  const owner = first.class?.fullName.replace(":", ".") ?? "";
  // The name starts from the first property's class: prefix "", class "Plant:Pump" and property
  // "Flow" give "Plant.Pump.Flow". The place can make a field read-only, but never makes a
  // read-only one editable.
  return { ...members, name: `${prefix}${owner}.${first.name}`, isReadonly: isReadonly || members.isReadonly };
}

function addCategoryOf(parts: DescriptorParts, property: SchemaViewProperty, parent: CategoryProps): string {
  // Outside the root the parent is always added, since nested categories refer to it by name. The
  // root is added only for a property without a category, so it doesn't appear empty.
  const isRoot = parent.name === rootPlace.category.name;
  if (!property.category || !isRoot) parts.addCategory(parent);
  if (!property.category) return parent.name;
  const { schema, name, label, priority } = property.category;
  const fullName = `${schema.name}.${name}`;
  if (isRoot) return parts.addCategory({ name: fullName, label, priority });
  // The parent's name in front keeps the same schema category apart in different places.
  return parts.addCategory({ name: `${parent.name}:${fullName}`, label, priority, parent: parent.name });
}

/** All of a field but its full name. */
function createMembers(
  parts: DescriptorParts,
  properties: readonly SchemaViewProperty[],
  category: string,
): PropertiesFieldProps {
  // The first property speaks for the group; the others only add entries to `properties`.
  const [property] = properties;
  const { name, label, isReadOnly, priority } = property;
  const field: PropertiesFieldProps = {
    name,
    label,
    type: describeType(property),
    category,
    isReadonly: isReadOnly,
    priority,
    ...(property instanceof SchemaViewNavigationProperty && { renderer: { name: "InstanceKey" } }),
    properties: properties.map((entry) => ({ property: describeProperty(parts, entry) })),
  };
  // Members are fields of their own, made recursively, with bare names and the category of the
  // outer field; their own category isn't looked at.
  if (property instanceof SchemaViewStructProperty) {
    const members = getShownMembers(property);
    return { ...field, memberFields: members.map((member) => createMembers(parts, [member], category)) };
  }
  if (field.type.valueFormat !== "Array") return field;
  // The field of a single item copies the array's, but has the item's type: for "double[]" it is
  // "double".
  const itemsField: PropertiesFieldProps = { ...field, name: "item", type: field.type.memberType };
  // Only items that are structs have member fields, and these go on the item, not on the array.
  if (!(property instanceof SchemaViewStructArrayProperty)) return { ...field, itemsField };
  const members = getShownMembers(property);
  const memberFields = members.map((member) => createMembers(parts, [member], category));
  return { ...field, itemsField: { ...itemsField, memberFields } };
}

/**
 * Types that aren't listed are called "string" by `getPrimitiveTypeName`.
 */
const primitiveTypeNames: Readonly<Record<number, string>> = {
  [PrimitiveType.Boolean]: "boolean",
  [PrimitiveType.Integer]: "int",
  [PrimitiveType.Long]: "int",
  [PrimitiveType.Double]: "double",
  [PrimitiveType.DateTime]: "dateTime",
  [PrimitiveType.Point2d]: "point2d",
  [PrimitiveType.Point3d]: "point3d",
};

/**
 * Navigation and struct properties must be handled first: `getPrimitiveTypeName` would call them
 * "string".
 */
function describeType(property: SchemaViewProperty): TypeDescription {
  if (property instanceof SchemaViewNavigationProperty) return { valueFormat: "Primitive", typeName: "navigation" };
  if (property instanceof SchemaViewStructProperty) return describeStruct(property);
  if (property instanceof SchemaViewStructArrayProperty) return describeArray(describeStruct(property));
  const type = { valueFormat: "Primitive", typeName: getPrimitiveTypeName(property) } as const;
  return property instanceof SchemaViewPrimitiveArrayProperty ? describeArray(type) : type;
}

/**
 * Takes the finished item type, so a struct array named after the struct "Layer" becomes
 * "Layer[]".
 */
function describeArray(memberType: TypeDescription): TypeDescription {
  return { valueFormat: "Array", typeName: `${memberType.typeName}[]`, memberType };
}

/**
 * Recursive through `describeType`, so structs within structs are written out in full. Uses the
 * same `getShownMembers` as `createMembers`, which keeps the type's members in line with the
 * member fields.
 */
function describeStruct(property: StructHolder): TypeDescription {
  const members = getShownMembers(property).map((member) => ({
    name: member.name,
    label: member.label,
    type: describeType(member),
  }));
  return { valueFormat: "Struct", typeName: property.structClass?.name ?? "struct", members };
}

function getPrimitiveTypeName(property: SchemaViewProperty): string {
  if (!(property instanceof SchemaViewPrimitiveProperty || property instanceof SchemaViewPrimitiveArrayProperty))
    return "string";
  // An enumeration goes before its underlying type: an integer with one is "enum", not "int".
  return property.enumeration ? "enum" : (primitiveTypeNames[property.primitiveType] ?? "string");
}

/**
 * Registers the declaring class as it goes; "0" stands in when there is none.
 */
function describeProperty(parts: DescriptorParts, property: SchemaViewProperty): PropertyInfoProps {
  const owner = property.class;
  const info: PropertyInfoProps = {
    classInfo: owner ? parts.addClass(owner) : "0",
    name: property.name,
    type: describeType(property).typeName,
  };
  if (property instanceof SchemaViewNavigationProperty) return { ...info, ...describeNavigation(parts, property) };
  if (!(property instanceof SchemaViewPrimitiveProperty || property instanceof SchemaViewPrimitiveArrayProperty))
    return info;
  // Arrays get the quantity, enumeration and limits as well. Each is spread in only if present, so
  // no key holds `undefined`.
  const { kindOfQuantity, enumeration } = property;
  const constraints = parts.findLimits(property);
  return {
    ...info,
    ...(constraints && { constraints }),
    ...(kindOfQuantity && {
      kindOfQuantity: {
        name: kindOfQuantity.fullName.replace(":", "."),
        label: kindOfQuantity.label,
        persistenceUnit: kindOfQuantity.persistenceUnit,
      },
    }),
    ...(enumeration && {
      enumerationInfo: {
        choices: enumeration.enumerators.map(({ label, value }) => ({ label, value })),
        isStrict: enumeration.isStrict,
      },
    }),
  };
}

function describeNavigation(
  parts: DescriptorParts,
  { relationshipClass, direction }: SchemaViewNavigationProperty,
): Pick<PropertyInfoProps, "navigationPropertyInfo"> {
  // Without a relationship the result is empty, and the spread in `describeProperty` adds nothing.
  if (!relationshipClass?.isRelationship()) return {};
  const isForwardRelationship = direction === StrengthDirection.Forward;
  // Forward leads to the relationship's target, any other direction to its source. An end that is
  // missing or doesn't say counts as polymorphic.
  const end = isForwardRelationship ? relationshipClass.target : relationshipClass.source;
  return {
    navigationPropertyInfo: {
      classInfo: parts.addClass(relationshipClass),
      isForwardRelationship,
      targetClassInfo: parts.addClass(getRelationshipEnd(relationshipClass, isForwardRelationship)),
      isTargetPolymorphic: end?.polymorphic ?? true,
    },
  };
}
