/*
 * Defines the common base of a class's properties: identity, type, optional attributes, and the
 * JSON and XML forms. `class`, `name` and `propertyType` are fixed at construction; the rest stays
 * `undefined` until it is set, apart from the bounds of arrays. The getters for the category, the
 * kind of quantity and the custom attributes climb through the class to the overridden property.
 * Subclasses extend the reading and writing methods through `super` and supply the name of the
 * value type through two protected getters, which `toJSON` and `toXml` consult.
 */
import { type PropertyType, PropertyTypeUtils, propertyTypeToString, SchemaItemType } from "#schema/EntoObjects.ts";
import type { PropertyProps } from "#schema/json/SchemaProps.ts";
import {
  type CustomAttributeContainer,
  CustomAttributeOwner,
  type CustomAttributeSet,
  serializeCustomAttributes,
} from "#schema/model/CustomAttributes.ts";
import type { EntoClass } from "#schema/model/classes/EntoClass.ts";
import { createItemReference } from "#schema/model/createItemReference.ts";
import type { DelayedPromiseWithProps } from "#schema/model/DelayedPromiseWithProps.ts";
import type { KindOfQuantity } from "#schema/model/quantities/KindOfQuantity.ts";
import type { SchemaItemFilter } from "#schema/model/SchemaItem.ts";
import type { Schema } from "#schema/Schema.ts";
import type { XmlDocument, XmlElement } from "#schema/xml/XmlElement.ts";
import { createCustomAttributesElement, createXmlTypedReference } from "#schema/xml/XmlSerializationUtils.ts";
import type { NavigationProperty } from "./NavigationProperty.ts";
import type { EnumerationProperty, PrimitiveOrEnumPropertyBase } from "./PrimitiveProperty.ts";
import type { PropertyCategory } from "./PropertyCategory.ts";
import type { StructProperty } from "./StructProperty.ts";

/**
 * Filters by item type alone let both classes be imported as types only, so this module does not
 * load them at run time.
 */
const categoryFilter: SchemaItemFilter<PropertyCategory> = { schemaItemType: SchemaItemType.PropertyCategory };
const kindOfQuantityFilter: SchemaItemFilter<KindOfQuantity> = { schemaItemType: SchemaItemType.KindOfQuantity };

/** The upper bound of an array, or of a multiplicity, that has none. */
export const unbounded = 2147483647;

/**
 * Keyed by the text that `propertyTypeToString` gives, which is also the `type` in JSON. `toXml`
 * finds its tag here, so a new type text needs an entry before it can be written as XML.
 */
const elementNames: Readonly<Record<string, string>> = {
  PrimitiveProperty: "EntoProperty",
  StructProperty: "EntoStructProperty",
  PrimitiveArrayProperty: "EntoArrayProperty",
  StructArrayProperty: "EntoStructArrayProperty",
  NavigationProperty: "EntoNavigationProperty",
};

/** A named, typed member of a class. What it does not say itself it takes from the property that it overrides. */
export abstract class Property extends CustomAttributeOwner implements CustomAttributeContainer {
  readonly class: EntoClass;
  readonly name: string;
  /**
   * Decides what `isArray()`, `isStruct()` and the other predicates answer and which XML element
   * is written.
   */
  readonly propertyType: PropertyType;
  // `declare`: most properties have few of these, and what is never set should take no room.
  declare label?: string;
  declare description?: string;
  declare isReadOnly?: boolean;
  declare priority?: number;
  declare category?: DelayedPromiseWithProps<PropertyCategory>;
  declare kindOfQuantity?: DelayedPromiseWithProps<KindOfQuantity>;
  /** How many values an array may hold; `unbounded` is no limit. `undefined` for other properties. */
  declare minOccurs?: number;
  declare maxOccurs?: number;

  constructor(entoClass: EntoClass, name: string, propertyType: PropertyType) {
    super();
    this.class = entoClass;
    this.name = name;
    this.propertyType = propertyType;
    // Arrays start with bounds from 0 to `unbounded`, so both are defined before any props are
    // read. For other types the constructor leaves them unset, and the writers then omit them.
    if (PropertyTypeUtils.isArray(propertyType)) {
      this.minOccurs = 0;
      this.maxOccurs = unbounded;
    }
  }

  static isProperty(value: unknown): value is Property {
    return value instanceof Property;
  }

  get schema(): Schema {
    return this.class.schema;
  }

  /** "Schema.Class.property". */
  get fullName(): string {
    return `${this.class.fullName}.${this.name}`;
  }

  isArray(): boolean {
    return PropertyTypeUtils.isArray(this.propertyType);
  }

  /** True for enumeration properties too. */
  isPrimitive(): this is PrimitiveOrEnumPropertyBase {
    // Narrows by the type flags and not by `instanceof`, so the subclasses are needed here as
    // types only and the modules do not import each other in a circle at run time.
    return PropertyTypeUtils.isPrimitive(this.propertyType);
  }

  isEnumeration(): this is EnumerationProperty {
    return PropertyTypeUtils.isEnumeration(this.propertyType);
  }

  isStruct(): this is StructProperty {
    return PropertyTypeUtils.isStruct(this.propertyType);
  }

  isNavigation(): this is NavigationProperty {
    return PropertyTypeUtils.isNavigation(this.propertyType);
  }

  setMinOccurs(minOccurs: number): void {
    this.minOccurs = minOccurs;
  }

  setMaxOccurs(maxOccurs: number): void {
    this.maxOccurs = maxOccurs;
  }

  /** The category that applies: the property's own, or else that of the property it overrides. */
  getCategorySync(): PropertyCategory | undefined {
    // An own category ends the search even when its lookup finds nothing; the overridden property
    // is asked only when none was set.
    if (this.category !== undefined) return this.schema.lookupItemSync(this.category.key, categoryFilter);
    // The overridden property runs the same method, so the climb goes on until a category is set
    // or nothing more is overridden. If a leaf and the middle property it overrides have none, the
    // leaf asks the middle one, which asks the base property.
    return this.class.getInheritedPropertySync(this.name)?.getCategorySync();
  }

  /** The kind of quantity that applies, found as the category is. */
  getKindOfQuantitySync(): KindOfQuantity | undefined {
    if (this.kindOfQuantity !== undefined)
      return this.schema.lookupItemSync(this.kindOfQuantity.key, kindOfQuantityFilter);
    return this.class.getInheritedPropertySync(this.name)?.getKindOfQuantitySync();
  }

  /** The inherited custom attributes first, each replaced by the property's own of the same class. */
  getCustomAttributesSync(): CustomAttributeSet {
    // An empty map stands in when there are no own attributes, so callers need no check for
    // `undefined`. It is not stored on the property, so additions to it would be lost.
    const own: CustomAttributeSet = this.ownCustomAttributes ?? new Map();
    const inherited = this.class.getInheritedPropertySync(this.name)?.getCustomAttributesSync();
    // In a `Map` the later entry for a key wins, hence the own attributes come second. Inherited
    // X=1, Y=2 with own X=3 give X=3, Y=2, and X keeps its inherited place. Neither source map is
    // changed.
    return inherited === undefined ? own : new Map([...inherited, ...own]);
  }

  /** Takes over what the props say. The category and the kind of quantity have to be loaded already. */
  fromJSONSync(props: PropertyProps): void {
    // Props that are left out keep the present value, while `false`, 0 and an empty text count as
    // given and are taken over.
    if (props.label !== undefined) this.label = props.label;
    if (props.description !== undefined) this.description = props.description;
    if (props.isReadOnly !== undefined) this.isReadOnly = props.isReadOnly;
    if (props.priority !== undefined) this.priority = props.priority;
    // Only the reference is made here. The item is looked for when the reference is awaited, and
    // the message is built only if that fails.
    if (props.category !== undefined)
      this.category = createItemReference(this.schema, props.category, categoryFilter, () =>
        this.missingItem("category", props.category),
      );
    if (props.kindOfQuantity !== undefined)
      this.kindOfQuantity = createItemReference(this.schema, props.kindOfQuantity, kindOfQuantityFilter, () =>
        this.missingItem("kindOfQuantity", props.kindOfQuantity),
      );
    // Bounds given for a property that is not an array are passed over.
    if (!this.isArray()) return;
    if (props.minOccurs !== undefined) this.minOccurs = props.minOccurs;
    if (props.maxOccurs !== undefined) this.maxOccurs = props.maxOccurs;
  }

  async fromJSON(props: PropertyProps): Promise<void> {
    // The work is done synchronously within the call; being async only turns an error into a
    // rejection. It calls the overridden `fromJSONSync` of a subclass, so subclasses need override
    // that one alone.
    this.fromJSONSync(props);
  }

  private missingItem(attribute: string, name: string | undefined): string {
    return `The EntoProperty ${this.fullName} has a ${attribute} ("${name}") that cannot be found.`;
  }

  /** The type of the values as the JSON form names it; `undefined` for a navigation property. */
  protected get jsonTypeName(): string | undefined {
    // Subclasses with a value type override this. As `xmlTypeName` falls back on it, `undefined`
    // leaves `typeName` out of both forms.
    return undefined;
  }

  /** The type of the values as the XML form names it. */
  protected get xmlTypeName(): string | undefined {
    // Enumeration and struct properties override this, because their types are schema items that
    // XML names by way of their schema.
    return this.jsonTypeName;
  }

  toJSON(): PropertyProps {
    // Name and type are written in every case, the rest only when this property has it itself.
    // Inherited values are left out, so reading the result back does not turn them into own ones.
    const props: PropertyProps = { name: this.name, type: propertyTypeToString(this.propertyType) };
    if (this.description !== undefined) props.description = this.description;
    if (this.label !== undefined) props.label = this.label;
    if (this.isReadOnly !== undefined) props.isReadOnly = this.isReadOnly;
    if (this.category !== undefined) props.category = this.category.fullName;
    if (this.priority !== undefined) props.priority = this.priority;
    if (this.kindOfQuantity !== undefined) props.kindOfQuantity = this.kindOfQuantity.fullName;
    const customAttributes = serializeCustomAttributes(this.ownCustomAttributes);
    if (customAttributes !== undefined) props.customAttributes = customAttributes;
    const typeName = this.jsonTypeName;
    if (typeName !== undefined) props.typeName = typeName;
    if (this.minOccurs !== undefined) props.minOccurs = this.minOccurs;
    if (this.maxOccurs !== undefined) props.maxOccurs = this.maxOccurs;
    return props;
  }

  async toXml(document: XmlDocument): Promise<XmlElement> {
    const element = document.createElement(elementNames[propertyTypeToString(this.propertyType)]);
    element.setAttribute("propertyName", this.name);
    const typeName = this.xmlTypeName;
    if (typeName !== undefined) element.setAttribute("typeName", typeName);
    if (this.description !== undefined) element.setAttribute("description", this.description);
    if (this.label !== undefined) element.setAttribute("displayLabel", this.label);
    if (this.isReadOnly !== undefined) element.setAttribute("readOnly", String(this.isReadOnly));
    if (this.category !== undefined)
      element.setAttribute("category", await createXmlTypedReference(this.schema, this.category));
    if (this.priority !== undefined) element.setAttribute("priority", String(this.priority));
    if (this.kindOfQuantity !== undefined)
      element.setAttribute("kindOfQuantity", await createXmlTypedReference(this.schema, this.kindOfQuantity));
    if (this.minOccurs !== undefined) element.setAttribute("minOccurs", String(this.minOccurs));
    // XML spells the missing limit as a word, while `toJSON` writes the number: 2147483647 becomes
    // "unbounded" here, and 5 becomes "5".
    if (this.maxOccurs !== undefined)
      element.setAttribute("maxOccurs", this.maxOccurs === unbounded ? "unbounded" : String(this.maxOccurs));
    if (this.ownCustomAttributes !== undefined)
      element.appendChild(await createCustomAttributesElement(this.ownCustomAttributes, document, this.schema));
    return element;
  }
}
