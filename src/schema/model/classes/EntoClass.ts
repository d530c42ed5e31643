import type { EntoClassHierarchy } from "#schema/context/EntoClassHierarchy.ts";
import {
  AbstractSchemaItemType,
  classModifierToString,
  EntoClassModifier,
  isSupportedSchemaItemType,
  PrimitiveType,
  parseClassModifier,
  parsePrimitiveType,
  SchemaItemType,
} from "#schema/EntoObjects.ts";
import { EntoSchemaError, EntoSchemaStatus } from "#schema/EntoSchemaError.ts";
import type { ClassProps, CustomAttribute } from "#schema/json/SchemaProps.ts";
import {
  type CustomAttributeContainer,
  type CustomAttributeSet,
  serializeCustomAttributes,
} from "#schema/model/CustomAttributes.ts";
import { type DelayedPromiseWithProps, referTo } from "#schema/model/DelayedPromiseWithProps.ts";
import type { Enumeration } from "#schema/model/Enumeration.ts";
import { OwnProperties, type PropertyMap } from "#schema/model/properties/OwnProperties.ts";
import {
  EnumerationArrayProperty,
  EnumerationProperty,
  PrimitiveArrayProperty,
  PrimitiveProperty,
} from "#schema/model/properties/PrimitiveProperty.ts";
import type { Property } from "#schema/model/properties/Property.ts";
import { StructArrayProperty, StructProperty } from "#schema/model/properties/StructProperty.ts";
import { SchemaItem, type SchemaItemFilter } from "#schema/model/SchemaItem.ts";
import type { Schema } from "#schema/Schema.ts";
import { SchemaItemKey } from "#schema/SchemaItemKey.ts";
import { SchemaKey } from "#schema/SchemaKey.ts";
import type { XmlDocument, XmlElement } from "#schema/xml/XmlElement.ts";
import { createCustomAttributesElement, createXmlTypedReference } from "#schema/xml/XmlSerializationUtils.ts";
import type { StructClass } from "./StructClass.ts";

const enumerationFilter: SchemaItemFilter<Enumeration> = { schemaItemType: SchemaItemType.Enumeration };
const structClassFilter: SchemaItemFilter<StructClass> = { schemaItemType: SchemaItemType.StructClass };

/**
 * What the five kinds of class have in common: a modifier, one base class at most, properties and custom attributes.
 * A name is first looked for among the class's own properties, then among the inherited ones.
 */
export abstract class EntoClass extends SchemaItem implements CustomAttributeContainer {
  static override get schemaItemType(): SchemaItemType | AbstractSchemaItemType {
    return AbstractSchemaItemType.Class;
  }

  modifier: EntoClassModifier;
  private _baseClass?: DelayedPromiseWithProps<EntoClass>;
  private readonly properties = new OwnProperties();
  private _customAttributes?: Map<string, CustomAttribute>;
  /** Own and inherited properties, with the revision of the hierarchy for which they hold. */
  private merged?: { readonly revision: number; readonly properties: PropertyMap };

  constructor(schema: Schema, name: string, modifier: EntoClassModifier = EntoClassModifier.None) {
    super(schema, name);
    this.modifier = modifier;
  }

  static isEntoClass(value: unknown): value is EntoClass {
    return (
      SchemaItem.isSchemaItem(value) && isSupportedSchemaItemType(value.schemaItemType, AbstractSchemaItemType.Class)
    );
  }

  protected get classHierarchy(): EntoClassHierarchy {
    return this.schema.context.classHierarchy;
  }

  // Properties

  getPropertySync(name: string, excludeInherited = false): Property | undefined {
    const key = name.toUpperCase();
    const own = this.properties.byName.get(key);
    return own ?? (excludeInherited ? undefined : this.mergedPropertiesSync().get(key));
  }

  async getProperty(name: string, excludeInherited = false): Promise<Property | undefined> {
    const key = name.toUpperCase();
    const own = this.properties.byName.get(key);
    return own ?? (excludeInherited ? undefined : (await this.mergedProperties()).get(key));
  }

  /** The inherited properties first, in the order of the base class; one that is overridden stays in its place. */
  getPropertiesSync(excludeInherited = false): Property[] {
    return excludeInherited ? [...this.properties.list] : Array.from(this.mergedPropertiesSync().values());
  }

  async getProperties(excludeInherited = false): Promise<Property[]> {
    return excludeInherited ? [...this.properties.list] : Array.from((await this.mergedProperties()).values());
  }

  /** The nearest definition of a property above this class. */
  getInheritedPropertySync(name: string): Property | undefined {
    return this.getBaseClassSync()?.getPropertySync(name);
  }

  async getInheritedProperty(name: string): Promise<Property | undefined> {
    const baseClass = await this._baseClass;
    return baseClass?.getProperty(name);
  }

  private mergedPropertiesSync(): PropertyMap {
    const { revision } = this.classHierarchy;
    if (this.merged?.revision !== revision) this.merged = { revision, properties: this.buildPropertyCacheSync() };
    return this.merged.properties;
  }

  private async mergedProperties(): Promise<PropertyMap> {
    const { revision } = this.classHierarchy;
    if (this.merged?.revision !== revision) this.merged = { revision, properties: await this.buildPropertyCache() };
    return this.merged.properties;
  }

  buildPropertyCacheSync(): PropertyMap {
    const merged: PropertyMap = new Map();
    addMissing(merged, this.getBaseClassSync()?.getPropertiesSync());
    return this.addOwnProperties(merged);
  }

  async buildPropertyCache(): Promise<PropertyMap> {
    const merged: PropertyMap = new Map();
    const baseClass = await this._baseClass;
    addMissing(merged, await baseClass?.getProperties());
    return this.addOwnProperties(merged);
  }

  /** Adds what the class defines itself, over what it inherits. */
  protected addOwnProperties(merged: PropertyMap): PropertyMap {
    for (const [key, property] of this.properties.byName) merged.set(key, property);
    return merged;
  }

  /** Takes on a property that was made for this class; one of the same name is replaced. */
  addProperty<T extends Property>(property: T): T {
    if (!this.properties.replace(property)) this.properties.add(property);
    this.classHierarchy.revision++;
    return property;
  }

  /** Takes on a property whose name was free before it was made. */
  private addNewProperty<T extends Property>(property: T): T {
    this.properties.add(property);
    this.classHierarchy.revision++;
    return property;
  }

  /** Fails when the class itself, not one that it derives from, has a property of that name. */
  refuseDuplicateProperty(name: string): void {
    if (this.properties.has(name))
      throw new EntoSchemaError(
        EntoSchemaStatus.DuplicateProperty,
        `An EntoProperty with the name ${name} already exists in the class ${this.name}.`,
      );
  }

  createPrimitivePropertySync(name: string, type?: PrimitiveType | Enumeration | string): Property {
    this.refuseDuplicateProperty(name);
    const resolved = this.loadPrimitiveTypeSync(type, this.schema);
    return this.addNewProperty(
      typeof resolved === "number"
        ? new PrimitiveProperty(this, name, resolved)
        : new EnumerationProperty(this, name, resolved),
    );
  }

  createPrimitiveArrayPropertySync(name: string, type?: PrimitiveType | Enumeration | string): Property {
    this.refuseDuplicateProperty(name);
    const resolved = this.loadPrimitiveTypeSync(type, this.schema);
    return this.addNewProperty(
      typeof resolved === "number"
        ? new PrimitiveArrayProperty(this, name, resolved)
        : new EnumerationArrayProperty(this, name, resolved),
    );
  }

  createStructPropertySync(name: string, type: StructClass | string): StructProperty {
    this.refuseDuplicateProperty(name);
    return this.addNewProperty(new StructProperty(this, name, this.loadStructTypeSync(type, this.schema)));
  }

  createStructArrayPropertySync(name: string, type: StructClass | string): StructArrayProperty {
    this.refuseDuplicateProperty(name);
    return this.addNewProperty(new StructArrayProperty(this, name, this.loadStructTypeSync(type, this.schema)));
  }

  // The type of a property lies in the class's own schema or in one that was loaded before it, so there is
  // nothing to wait for: the asynchronous forms are there for callers that treat all of them alike.

  async createPrimitiveProperty(name: string, type?: PrimitiveType | Enumeration | string): Promise<Property> {
    return this.createPrimitivePropertySync(name, type);
  }

  async createPrimitiveArrayProperty(name: string, type?: PrimitiveType | Enumeration | string): Promise<Property> {
    return this.createPrimitiveArrayPropertySync(name, type);
  }

  async createStructProperty(name: string, type: StructClass | string): Promise<StructProperty> {
    return this.createStructPropertySync(name, type);
  }

  async createStructArrayProperty(name: string, type: StructClass | string): Promise<StructArrayProperty> {
    return this.createStructArrayPropertySync(name, type);
  }

  /** A text names a primitive type or an enumeration, in this order; without a type it is Integer. */
  loadPrimitiveTypeSync(
    type: PrimitiveType | Enumeration | string | undefined,
    schema: Schema,
  ): PrimitiveType | Enumeration {
    if (type === undefined) return PrimitiveType.Integer;
    if (typeof type !== "string") return type;
    const resolved = parsePrimitiveType(type) ?? schema.lookupItemSync(type, enumerationFilter);
    if (resolved === undefined)
      throw new EntoSchemaError(
        EntoSchemaStatus.InvalidType,
        `The provided primitive type, ${type}, is not a valid PrimitiveType or Enumeration.`,
      );
    return resolved;
  }

  async loadPrimitiveType(
    type: PrimitiveType | Enumeration | string | undefined,
    schema: Schema,
  ): Promise<PrimitiveType | Enumeration> {
    return this.loadPrimitiveTypeSync(type, schema);
  }

  loadStructTypeSync(type: StructClass | string | undefined, schema: Schema): StructClass {
    const resolved = typeof type === "string" ? schema.lookupItemSync(type, structClassFilter) : type;
    if (resolved === undefined)
      throw new EntoSchemaError(
        EntoSchemaStatus.InvalidType,
        `The provided Struct type, ${type}, is not a valid StructClass.`,
      );
    return resolved;
  }

  async loadStructType(type: StructClass | string | undefined, schema: Schema): Promise<StructClass> {
    return this.loadStructTypeSync(type, schema);
  }

  // Base class and ancestors

  get baseClass(): DelayedPromiseWithProps<EntoClass> | undefined {
    return this._baseClass;
  }

  getBaseClassSync(): EntoClass | undefined {
    return this._baseClass && this.schema.lookupItemSync(this._baseClass.key, EntoClass);
  }

  async setBaseClass(baseClass: DelayedPromiseWithProps<EntoClass> | undefined): Promise<void> {
    this.replaceBaseClass(baseClass);
  }

  private replaceBaseClass(baseClass: DelayedPromiseWithProps<EntoClass> | undefined): void {
    if (baseClass !== undefined) this.classHierarchy.addBaseClass(this.key, baseClass.key);
    else if (this._baseClass !== undefined) this.classHierarchy.removeBaseClass(this.key, this._baseClass.key);
    this._baseClass = baseClass;
  }

  /** Tells the context again what this class derives from, after the context forgot it. */
  enterHierarchy(): void {
    if (this._baseClass !== undefined) this.classHierarchy.addBaseClass(this.key, this._baseClass.key);
  }

  /** All classes that this one derives from, nearest first, mixins included; those out of reach are left out. */
  *getAllBaseClassesSync(): IterableIterator<EntoClass> {
    for (const key of this.classHierarchy.getBaseClassKeys(this.key)) {
      const baseClass = this.getClassFromReferencesRecursivelySync(key);
      if (baseClass !== undefined) yield baseClass;
    }
  }

  async *getAllBaseClasses(): AsyncIterableIterator<EntoClass> {
    for (const key of this.classHierarchy.getBaseClassKeys(this.key)) {
      const baseClass = await this.getClassFromReferencesRecursively(key);
      if (baseClass !== undefined) yield baseClass;
    }
  }

  /** Calls the visitor with each class that this one derives from, until it returns true. */
  traverseBaseClassesSync(visit: (baseClass: EntoClass) => boolean): void {
    for (const baseClass of this.getAllBaseClassesSync()) if (visit(baseClass)) return;
  }

  getClassFromReferencesRecursivelySync(key: SchemaItemKey): EntoClass | undefined {
    return this.findSchemaFromHere(key.schemaKey)?.getItemSync(key.name, EntoClass);
  }

  async getClassFromReferencesRecursively(key: SchemaItemKey): Promise<EntoClass | undefined> {
    return this.findSchemaFromHere(key.schemaKey)?.getItem(key.name, EntoClass);
  }

  /** The nearest schema of that name among the class's own, those that it references, those that they reference. */
  private findSchemaFromHere(schemaKey: SchemaKey): Schema | undefined {
    const reached = new Set([this.schema]);
    // A set is walked in the order of insertion, what is added on the way included: nearest first.
    for (const schema of reached) {
      if (schema.schemaKey.compareByName(schemaKey)) return schema;
      for (const reference of schema.references) reached.add(reference);
    }
    return undefined;
  }

  /** Whether this is the target class or derives from it, by base classes or mixins. */
  isSync(target: EntoClass): boolean;
  isSync(targetClass: string, schemaName: string): boolean;
  isSync(target: EntoClass | string, schemaName?: string): boolean {
    const key =
      typeof target === "string"
        ? new SchemaItemKey(target, new SchemaKey(schemaName ?? this.schema.name))
        : target.key;
    if (this.key.matches(key)) return true;
    const { fullName } = key;
    return this.classHierarchy.getBaseClassKeys(this.key).some((ancestor) => ancestor.matchesFullName(fullName));
  }

  async is(target: EntoClass): Promise<boolean>;
  async is(targetClass: string, schemaName: string): Promise<boolean>;
  async is(target: EntoClass | string, schemaName?: string): Promise<boolean> {
    return typeof target === "string" ? this.isSync(target, schemaName ?? this.schema.name) : this.isSync(target);
  }

  // Custom attributes

  get customAttributes(): CustomAttributeSet | undefined {
    return this._customAttributes;
  }

  addCustomAttribute(customAttribute: CustomAttribute): void {
    this._customAttributes ??= new Map();
    this._customAttributes.set(customAttribute.className, customAttribute);
  }

  /** The class's own custom attributes, then the inherited ones that they do not replace, nearest first. */
  getCustomAttributesSync(): CustomAttributeSet {
    const merged = new Map(this._customAttributes);
    for (const baseClass of this.getAllBaseClassesSync())
      for (const [className, customAttribute] of baseClass.customAttributes ?? [])
        if (!merged.has(className)) merged.set(className, customAttribute);
    return merged;
  }

  // Reading and writing

  /** Takes over what the props say. The base class has to be there already. */
  override fromJSONSync(props: ClassProps): void {
    super.fromJSONSync(props);
    if (props.modifier !== undefined) this.modifier = this.parseModifier(props.modifier);
    if (props.baseClass !== undefined) this.readBaseClass(props.baseClass);
  }

  private parseModifier(text: string): EntoClassModifier {
    const modifier = parseClassModifier(text);
    if (modifier === undefined)
      throw new EntoSchemaError(
        EntoSchemaStatus.InvalidModifier,
        `The EntoClass ${this.fullName} has an invalid 'modifier' attribute, "${text}": it should be None, Abstract or Sealed.`,
      );
    return modifier;
  }

  private readBaseClass(fullName: string): void {
    const baseClass = this.schema.lookupItemSync(fullName, EntoClass);
    if (baseClass === undefined)
      throw new EntoSchemaError(
        EntoSchemaStatus.ClassNotFound,
        `The EntoClass ${this.fullName} has a base class ("${fullName}") that cannot be found.`,
      );
    this.replaceBaseClass(referTo(baseClass));
  }

  /** Whether the JSON form of this kind of class names its modifier. */
  protected get writesModifier(): boolean {
    return this.modifier !== EntoClassModifier.None;
  }

  override toJSON(standalone = false, includeSchemaVersion = false): ClassProps {
    const props: ClassProps = super.toJSON(standalone, includeSchemaVersion);
    if (this.writesModifier) props.modifier = classModifierToString(this.modifier);
    if (this._baseClass !== undefined) props.baseClass = this._baseClass.fullName;
    if (this.properties.list.length > 0) props.properties = this.properties.list.map((property) => property.toJSON());
    const customAttributes = serializeCustomAttributes(this._customAttributes);
    if (customAttributes !== undefined) props.customAttributes = customAttributes;
    return props;
  }

  override async toXml(document: XmlDocument): Promise<XmlElement> {
    const element = await super.toXml(document);
    element.setAttribute("modifier", classModifierToString(this.modifier));
    if (this._baseClass !== undefined) await this.appendBaseClass(element, document, this._baseClass);
    for (const property of this.properties.list) element.appendChild(await property.toXml(document));
    const customAttributes = await this.customAttributesToXml(document);
    if (customAttributes !== undefined) element.appendChild(customAttributes);
    return element;
  }

  protected async appendBaseClass(
    element: XmlElement,
    document: XmlDocument,
    baseClass: DelayedPromiseWithProps<EntoClass>,
  ): Promise<void> {
    const child = element.appendChild(document.createElement("BaseClass"));
    child.textContent = await createXmlTypedReference(this.schema, baseClass);
  }

  protected async customAttributesToXml(document: XmlDocument): Promise<XmlElement | undefined> {
    return this._customAttributes && createCustomAttributesElement(this._customAttributes, document, this.schema);
  }
}

/** Adds the properties whose names are not there yet. */
export function addMissing(merged: PropertyMap, properties: Iterable<Property> = []): void {
  for (const property of properties) {
    const key = property.name.toUpperCase();
    if (!merged.has(key)) merged.set(key, property);
  }
}
