import { getItemNamesFromFormatString } from "#quantity/format/parseFormatString.ts";
import { type PrimitiveType, parsePrimitiveType, SchemaItemType } from "#schema/EntoObjects.ts";
import { EntoSchemaError, EntoSchemaStatus } from "#schema/EntoSchemaError.ts";
import type { ClassProps, PropertyProps, RelationshipConstraintProps } from "#schema/json/SchemaProps.ts";
import { Constant } from "#schema/model/Constant.ts";
import { CustomAttributeClass } from "#schema/model/CustomAttributeClass.ts";
import type { CustomAttributeContainer } from "#schema/model/CustomAttributes.ts";
import { EntityClass } from "#schema/model/EntityClass.ts";
import { EntoClass } from "#schema/model/EntoClass.ts";
import { Enumeration } from "#schema/model/Enumeration.ts";
import { Format, formatUnitSettings } from "#schema/model/Format.ts";
import { InvertedUnit } from "#schema/model/InvertedUnit.ts";
import { KindOfQuantity } from "#schema/model/KindOfQuantity.ts";
import { Mixin } from "#schema/model/Mixin.ts";
import { createNavigationPropertySync } from "#schema/model/NavigationProperty.ts";
import { Phenomenon } from "#schema/model/Phenomenon.ts";
import type { Property } from "#schema/model/Property.ts";
import { PropertyCategory } from "#schema/model/PropertyCategory.ts";
import { RelationshipClass } from "#schema/model/RelationshipClass.ts";
import type { RelationshipConstraint } from "#schema/model/RelationshipConstraint.ts";
import type { Schema } from "#schema/model/Schema.ts";
import type { SchemaItem } from "#schema/model/SchemaItem.ts";
import { StructClass } from "#schema/model/StructClass.ts";
import { Unit } from "#schema/model/Unit.ts";
import { parseFullName } from "#schema/SchemaItemKey.ts";
import type { AbstractParser, CustomAttributeProvider, PropertyKind } from "./AbstractParser.ts";
import { itemClasses } from "./itemClasses.ts";
import { resolveSchemaAndItemName } from "./resolveSchemaAndItemName.ts";

const unitTypes = [SchemaItemType.Unit, SchemaItemType.InvertedUnit];
const constraintClassTypes = [SchemaItemType.EntityClass, SchemaItemType.Mixin, SchemaItemType.RelationshipClass];

/**
 * Fills a schema with the items of its document, each after those that it names, whatever their order there.
 * The schemas that it refers to are complete by then, so nothing has to be waited for.
 * An item that names one that doesn't exist, or one of a wrong kind, is refused.
 */
export class SchemaItemLoader<Raw> {
  private readonly schema: Schema;
  private readonly parser: AbstractParser<Raw>;
  /** Whether the schema has to refer to the schemas of its custom attributes. */
  private readonly needsReferences: boolean;
  /** Items that are in the schema already, but not filled, and what to fill them with. */
  private readonly waiting = new Map<SchemaItem, Raw>();
  private readonly completed: SchemaItem[] = [];
  /** What items named so far, by these very names: the same few are named again and again. */
  private readonly found = new Map<string, SchemaItem>();
  /** The piece of the document that is being read, for messages. */
  place: Raw | undefined;

  constructor(schema: Schema, parser: AbstractParser<Raw>, needsReferences: boolean) {
    this.schema = schema;
    this.parser = parser;
    this.needsReferences = needsReferences;
  }

  /** Loads all items, and tells of each when it is complete. They keep the order of the document. */
  *loadItems(): Generator<SchemaItem, void> {
    for (const [name, type, rawItem] of this.parser.getItems()) {
      this.place = rawItem;
      const item = new itemClasses[type](this.schema, name);
      this.schema.addItem(item);
      this.waiting.set(item, rawItem);
    }
    for (const [item, rawItem] of this.waiting) {
      this.loadSchemaItemSync(item, rawItem);
      for (const complete of this.completed) yield complete;
      this.completed.length = 0;
    }
  }

  /** May come in the middle of another item, which goes on afterwards. */
  private loadSchemaItemSync(item: SchemaItem, rawItem: Raw): void {
    const { parser, place } = this;
    const { currentItem } = parser;
    parser.currentItem = item.name;
    this.place = rawItem;
    this.waiting.delete(item);
    this.fillSync(item, rawItem);
    this.completed.push(item);
    parser.currentItem = currentItem;
    this.place = place;
  }

  private fillSync(item: SchemaItem, rawItem: Raw): void {
    const { parser } = this;
    if (item instanceof EntityClass) this.loadEntityClassSync(item, rawItem);
    else if (item instanceof Mixin) this.loadMixinSync(item, rawItem);
    else if (item instanceof StructClass) this.loadClassSync(item, parser.parseStructClass(rawItem), rawItem);
    else if (item instanceof CustomAttributeClass)
      this.loadClassSync(item, parser.parseCustomAttributeClass(rawItem), rawItem);
    else if (item instanceof RelationshipClass) this.loadRelationshipClassSync(item, rawItem);
    else if (item instanceof Enumeration) item.fromJSONSync(parser.parseEnumeration(rawItem));
    else if (item instanceof KindOfQuantity) this.loadKindOfQuantitySync(item, rawItem);
    else if (item instanceof PropertyCategory) item.fromJSONSync(parser.parsePropertyCategory(rawItem));
    else if (item instanceof Unit) this.loadUnitSync(item, rawItem);
    else if (item instanceof InvertedUnit) this.loadInvertedUnitSync(item, rawItem);
    else if (item instanceof Constant) this.loadConstantSync(item, rawItem);
    else if (item instanceof Phenomenon) item.fromJSONSync(parser.parsePhenomenon(rawItem));
    else if (item instanceof Format) this.loadFormatSync(item, rawItem);
    else item.fromJSONSync(parser.parseUnitSystem(rawItem));
  }

  /** Finds an item by full name, here or in a schema that is referred to, and fills it first when it waits for that. */
  private findSchemaItemSync(fullName: string): SchemaItem | undefined {
    const known = this.found.get(fullName);
    if (known !== undefined) return known;
    const item = this.schema.lookupItemSync(fullName) ?? this.findByAliasSync(fullName);
    if (item === undefined) return undefined;
    this.found.set(fullName, item);
    const rawItem = this.waiting.get(item);
    if (rawItem !== undefined) this.loadSchemaItemSync(item, rawItem);
    return item;
  }

  /** "u:M" is an item of the schema that is referred to by the alias u. */
  private findByAliasSync(name: string): SchemaItem | undefined {
    if (!name.includes(":")) return undefined;
    const [schemaName, itemName] = resolveSchemaAndItemName(name, this.schema);
    return this.schema.getReferenceSync(schemaName)?.getItemSync(itemName);
  }

  /** Fails with the name when there is no such item, or when it is of none of the types. */
  private requireItem(
    owner: { readonly fullName: string },
    role: string,
    fullName: string,
    ...types: readonly SchemaItemType[]
  ): void {
    const type = this.findSchemaItemSync(fullName)?.schemaItemType;
    if (type !== undefined && types.includes(type)) return;
    const fault =
      type === undefined ? "that cannot be found" : `that is of the type ${type}, not ${types.join(" or ")}`;
    throw new EntoSchemaError(
      EntoSchemaStatus.InvalidEntoJson,
      `${owner.fullName} has the ${role} "${fullName}" ${fault}.`,
    );
  }

  // Classes

  private loadEntityClassSync(entityClass: EntityClass, rawItem: Raw): void {
    const props = this.parser.parseEntityClass(rawItem);
    for (const name of props.mixins ?? []) this.requireItem(entityClass, "mixin", name, SchemaItemType.Mixin);
    this.loadClassSync(entityClass, props, rawItem);
  }

  private loadMixinSync(mixin: Mixin, rawItem: Raw): void {
    const props = this.parser.parseMixin(rawItem);
    this.requireItem(mixin, "appliesTo", props.appliesTo, SchemaItemType.EntityClass);
    this.loadClassSync(mixin, props, rawItem);
  }

  private loadRelationshipClassSync(relationshipClass: RelationshipClass, rawItem: Raw): void {
    const props = this.parser.parseRelationshipClass(rawItem);
    this.loadClassSync(relationshipClass, props, rawItem);
    const { source, target } = relationshipClass;
    this.loadRelationshipConstraintSync(source, props.source);
    this.loadRelationshipConstraintSync(target, props.target);
    const [sourceProviders, targetProviders] = this.parser.getRelationshipConstraintCustomAttributeProviders(rawItem);
    this.loadCustomAttributesSync(source, sourceProviders);
    this.loadCustomAttributesSync(target, targetProviders);
  }

  private loadRelationshipConstraintSync(constraint: RelationshipConstraint, props: RelationshipConstraintProps): void {
    const { abstractConstraint, constraintClasses = [] } = props;
    if (abstractConstraint !== undefined)
      this.requireItem(constraint, "abstractConstraint", abstractConstraint, ...constraintClassTypes);
    for (const name of constraintClasses)
      this.requireItem(constraint, "constraint class", name, ...constraintClassTypes);
    constraint.fromJSONSync(props);
  }

  private loadClassSync(entoClass: EntoClass, props: ClassProps, rawItem: Raw): void {
    if (props.baseClass !== undefined) this.findSchemaItemSync(props.baseClass);
    entoClass.fromJSONSync(props);
    for (const [name, kind, rawProperty] of this.parser.getProperties(rawItem, entoClass.fullName)) {
      this.place = rawProperty;
      this.loadPropertyTypesSync(entoClass, name, kind, rawProperty);
    }
    this.place = rawItem;
    this.loadCustomAttributesSync(entoClass, this.parser.getClassCustomAttributeProviders(rawItem));
  }

  // Properties

  private loadPropertyTypesSync(entoClass: EntoClass, name: string, kind: PropertyKind, rawProperty: Raw): void {
    const { parser } = this;
    switch (kind) {
      case "primitiveproperty": {
        const props = parser.parsePrimitiveProperty(rawProperty);
        const type = this.findPrimitiveTypeSync(props.typeName);
        this.loadPropertySync(entoClass.createPrimitivePropertySync(name, type), props, rawProperty);
        break;
      }
      case "primitivearrayproperty": {
        const props = parser.parsePrimitiveArrayProperty(rawProperty);
        const type = this.findPrimitiveTypeSync(props.typeName);
        this.loadPropertySync(entoClass.createPrimitiveArrayPropertySync(name, type), props, rawProperty);
        break;
      }
      case "structproperty": {
        const props = parser.parseStructProperty(rawProperty);
        this.findSchemaItemSync(props.typeName);
        this.loadPropertySync(entoClass.createStructPropertySync(name, props.typeName), props, rawProperty);
        break;
      }
      case "structarrayproperty": {
        const props = parser.parseStructArrayProperty(rawProperty);
        this.findSchemaItemSync(props.typeName);
        this.loadPropertySync(entoClass.createStructArrayPropertySync(name, props.typeName), props, rawProperty);
        break;
      }
      case "navigationproperty": {
        const props = parser.parseNavigationProperty(rawProperty);
        const { relationshipName, direction } = props;
        this.findSchemaItemSync(relationshipName);
        const property = createNavigationPropertySync(entoClass, name, relationshipName, direction);
        this.loadPropertySync(entoClass.addProperty(property), props, rawProperty);
      }
    }
  }

  /** A text that is no type is handed on, for the class to refuse. */
  private findPrimitiveTypeSync(typeName: string): PrimitiveType | Enumeration | string {
    const type = parsePrimitiveType(typeName);
    if (type !== undefined) return type;
    const item = this.findSchemaItemSync(typeName);
    return Enumeration.isEnumeration(item) ? item : typeName;
  }

  private loadPropertySync(property: Property, props: PropertyProps, rawProperty: Raw): void {
    const { category, kindOfQuantity } = props;
    if (category !== undefined) this.requireItem(property, "category", category, SchemaItemType.PropertyCategory);
    if (kindOfQuantity !== undefined)
      this.requireItem(property, "kindOfQuantity", kindOfQuantity, SchemaItemType.KindOfQuantity);
    property.fromJSONSync(props);
    this.loadCustomAttributesSync(property, this.parser.getPropertyCustomAttributeProviders(rawProperty));
  }

  // Units and formats

  private loadKindOfQuantitySync(kindOfQuantity: KindOfQuantity, rawItem: Raw): void {
    const props = this.parser.parseKindOfQuantity(rawItem);
    if (props.persistenceUnit) this.requireItem(kindOfQuantity, "persistenceUnit", props.persistenceUnit, ...unitTypes);
    for (const text of props.presentationUnits ?? []) {
      const [formatName, ...unitNames] = getItemNamesFromFormatString(text);
      this.requireItem(kindOfQuantity, "presentation format", formatName, SchemaItemType.Format);
      for (const name of unitNames) this.requireItem(kindOfQuantity, "presentation unit", name, ...unitTypes);
    }
    kindOfQuantity.fromJSONSync(props);
  }

  private loadUnitSync(unit: Unit, rawItem: Raw): void {
    const props = this.parser.parseUnit(rawItem);
    if (props.phenomenon) this.requireItem(unit, "phenomenon", props.phenomenon, SchemaItemType.Phenomenon);
    if (props.unitSystem) this.requireItem(unit, "unitSystem", props.unitSystem, SchemaItemType.UnitSystem);
    unit.fromJSONSync(props);
  }

  private loadInvertedUnitSync(invertedUnit: InvertedUnit, rawItem: Raw): void {
    const props = this.parser.parseInvertedUnit(rawItem);
    this.requireItem(invertedUnit, "invertsUnit", props.invertsUnit, SchemaItemType.Unit);
    this.requireItem(invertedUnit, "unitSystem", props.unitSystem, SchemaItemType.UnitSystem);
    invertedUnit.fromJSONSync(props);
  }

  private loadConstantSync(constant: Constant, rawItem: Raw): void {
    const props = this.parser.parseConstant(rawItem);
    if (props.phenomenon) this.requireItem(constant, "phenomenon", props.phenomenon, SchemaItemType.Phenomenon);
    constant.fromJSONSync(props);
  }

  private loadFormatSync(format: Format, rawItem: Raw): void {
    const props = this.parser.parseFormat(rawItem);
    for (const { name } of props.composite?.units ?? []) this.requireItem(format, "unit", name, ...unitTypes);
    for (const setting of formatUnitSettings) {
      const name = props[setting];
      if (name !== undefined) this.requireItem(format, setting, name, ...unitTypes);
    }
    format.fromJSONSync(props);
  }

  // Custom attributes

  loadCustomAttributesSync(container: CustomAttributeContainer, providers?: Iterable<CustomAttributeProvider>): void {
    if (providers === undefined) return;
    for (const [className, create] of providers) {
      if (this.needsReferences) this.requireReference(className, container);
      const customAttributeClass = this.findSchemaItemSync(className);
      container.addCustomAttribute(
        create(EntoClass.isEntoClass(customAttributeClass) ? customAttributeClass : undefined),
      );
    }
  }

  private requireReference(className: string, container: CustomAttributeContainer): void {
    const { schema } = this;
    const [schemaName] = parseFullName(className);
    if (schemaName === "" || schemaName.toLowerCase() === schema.name.toLowerCase()) return;
    if (schema.getReferenceSync(schemaName) !== undefined) return;
    throw new EntoSchemaError(
      EntoSchemaStatus.InvalidEntoJson,
      `Unable to load custom attribute ${className} from container ${container.fullName}, ${schemaName} reference not defined`,
    );
  }
}
