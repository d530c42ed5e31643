import { SchemaItemType } from "#schema/EntoObjects.ts";
import type { EntityClassProps } from "#schema/json/SchemaProps.ts";
import { createItemReference } from "#schema/model/createItemReference.ts";
import type { DelayedPromiseWithProps } from "#schema/model/DelayedPromiseWithProps.ts";
import type { PropertyMap } from "#schema/model/properties/OwnProperties.ts";
import type { Property } from "#schema/model/properties/Property.ts";
import type { XmlDocument, XmlElement } from "#schema/xml/XmlElement.ts";
import { addMissing, EntoClass } from "./EntoClass.ts";
import { Mixin } from "./Mixin.ts";

/** A class of things with an identity. It derives from one class and takes on any number of mixins. */
export class EntityClass extends EntoClass {
  static override get schemaItemType(): typeof SchemaItemType.EntityClass {
    return SchemaItemType.EntityClass;
  }

  readonly schemaItemType = SchemaItemType.EntityClass;
  private readonly _mixins: DelayedPromiseWithProps<Mixin>[] = [];

  static isEntityClass(item: unknown): item is EntityClass {
    return EntoClass.isEntoClass(item) && item.schemaItemType === SchemaItemType.EntityClass;
  }

  get mixins(): readonly DelayedPromiseWithProps<Mixin>[] {
    return this._mixins;
  }

  /** The mixins that are loaded. */
  *getMixinsSync(): IterableIterator<Mixin> {
    for (const { key } of this._mixins) {
      const mixin = this.schema.lookupItemSync(key, Mixin);
      if (mixin !== undefined) yield mixin;
    }
  }

  /** Searches the base class line, then what each mixin defines itself. */
  override getInheritedPropertySync(name: string): Property | undefined {
    const inherited = super.getInheritedPropertySync(name);
    if (inherited !== undefined) return inherited;
    for (const mixin of this.getMixinsSync()) {
      const property = mixin.getPropertySync(name, true);
      if (property !== undefined) return property;
    }
    return undefined;
  }

  /** Searches the base class line, then each mixin with all that it inherits. */
  override async getInheritedProperty(name: string): Promise<Property | undefined> {
    const inherited = await super.getInheritedProperty(name);
    if (inherited !== undefined) return inherited;
    const mixins = await Promise.all(this._mixins);
    const properties = await Promise.all(mixins.map((mixin) => mixin.getProperty(name)));
    return properties.find((property) => property !== undefined);
  }

  // The base class line comes before the mixins, and the class's own properties win over both.

  override buildPropertyCacheSync(): PropertyMap {
    const merged: PropertyMap = new Map();
    addMissing(merged, this.getBaseClassSync()?.getPropertiesSync());
    for (const mixin of this.getMixinsSync()) addMissing(merged, mixin.getPropertiesSync());
    return this.addOwnProperties(merged);
  }

  override async buildPropertyCache(): Promise<PropertyMap> {
    const merged: PropertyMap = new Map();
    const baseClass = await this.baseClass;
    addMissing(merged, await baseClass?.getProperties());
    for (const reference of this._mixins) {
      const mixin = await reference;
      addMissing(merged, mixin.getPropertiesSync());
    }
    return this.addOwnProperties(merged);
  }

  override fromJSONSync(props: EntityClassProps): void {
    super.fromJSONSync(props);
    for (const name of props.mixins ?? []) this.addMixin(name);
  }

  /** Takes on the mixin of that full name; one that the class has already is left out. */
  private addMixin(fullName: string): void {
    const mixin = createItemReference(
      this.schema,
      fullName,
      Mixin,
      () => `The EntoEntityClass ${this.name} has a mixin ("${fullName}") that cannot be found.`,
    );
    if (this._mixins.some((present) => present.matchesFullName(mixin.fullName))) return;
    this.classHierarchy.addBaseClass(this.key, mixin.key, true);
    this._mixins.push(mixin);
  }

  override enterHierarchy(): void {
    super.enterHierarchy();
    for (const mixin of this._mixins) this.classHierarchy.addBaseClass(this.key, mixin.key, true);
  }

  override toJSON(standalone = false, includeSchemaVersion = false): EntityClassProps {
    const props: EntityClassProps = super.toJSON(standalone, includeSchemaVersion);
    if (this._mixins.length > 0) props.mixins = this._mixins.map((mixin) => mixin.fullName);
    return props;
  }

  override async toXml(document: XmlDocument): Promise<XmlElement> {
    const element = await super.toXml(document);
    // The first `BaseClass` is the base class and the others are mixins, so without a base class it stays empty.
    if (this._mixins.length > 0 && this.baseClass === undefined)
      element.appendChild(document.createElement("BaseClass"));
    for (const mixin of this._mixins) await this.appendBaseClass(element, document, mixin);
    return element;
  }
}
