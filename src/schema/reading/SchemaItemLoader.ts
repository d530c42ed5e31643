/*
 * Turns the raw pieces that a parser yields into filled model objects inside one schema. loadItems
 * drives everything: it creates the items empty, then fills them by kind, and each fill parses the
 * raw piece to props, checks names in those props and hands them to the object's own fromJSONSync.
 * Names are resolved through one shared cache, and custom attributes met on the way are put in a
 * queue that is worked off after the last fill. The field place follows the work from piece to
 * piece, so after a failure it still points at the piece that was refused.
 */
import { getItemNamesFromFormatString } from "#quantity/format/parseFormatString.ts";
import { type PrimitiveType, parsePrimitiveType, SchemaItemType } from "#schema/EntoObjects.ts";
import { EntoSchemaError, EntoSchemaStatus } from "#schema/EntoSchemaError.ts";
import type { ClassProps, PropertyProps, RelationshipConstraintProps } from "#schema/json/SchemaProps.ts";
import type { CustomAttributeContainer } from "#schema/model/CustomAttributes.ts";
import { CustomAttributeClass } from "#schema/model/classes/CustomAttributeClass.ts";
import { EntityClass } from "#schema/model/classes/EntityClass.ts";
import { EntoClass } from "#schema/model/classes/EntoClass.ts";
import { Mixin } from "#schema/model/classes/Mixin.ts";
import { RelationshipClass } from "#schema/model/classes/RelationshipClass.ts";
import type { RelationshipConstraint } from "#schema/model/classes/RelationshipConstraint.ts";
import { StructClass } from "#schema/model/classes/StructClass.ts";
import { Enumeration } from "#schema/model/Enumeration.ts";
import { createNavigationPropertySync } from "#schema/model/properties/NavigationProperty.ts";
import type { Property } from "#schema/model/properties/Property.ts";
import { PropertyCategory } from "#schema/model/properties/PropertyCategory.ts";
import { Constant } from "#schema/model/quantities/Constant.ts";
import { Format, formatUnitSettings } from "#schema/model/quantities/Format.ts";
import { InvertedUnit } from "#schema/model/quantities/InvertedUnit.ts";
import { KindOfQuantity } from "#schema/model/quantities/KindOfQuantity.ts";
import { Phenomenon } from "#schema/model/quantities/Phenomenon.ts";
import { Unit } from "#schema/model/quantities/Unit.ts";
import type { SchemaItem } from "#schema/model/SchemaItem.ts";
import type { Schema } from "#schema/Schema.ts";
import { parseFullName } from "#schema/SchemaItemKey.ts";
import type { AbstractParser, CustomAttributeProvider, PropertyTag } from "./AbstractParser.ts";
import { itemClasses } from "./itemClasses.ts";
import { resolveSchemaAndItemName } from "./resolveSchemaAndItemName.ts";

/**
 * Either kind will do wherever a unit is named, except in invertsUnit, which takes a plain unit
 * only.
 */
const unitTypes = [SchemaItemType.Unit, SchemaItemType.InvertedUnit];
const constraintClassTypes = [SchemaItemType.EntityClass, SchemaItemType.Mixin, SchemaItemType.RelationshipClass];

/**
 * Fills a schema with the items of its document, which may name each other in any order and in circles: all of them are
 * in the schema before the first is filled, and custom attributes, whose values need their classes, come last.
 * The schemas that it refers to are complete by then, so nothing has to be waited for.
 * An item that names one that doesn't exist, or one of a wrong kind, is refused.
 */
export class SchemaItemLoader<Raw> {
  private readonly schema: Schema;
  private readonly parser: AbstractParser<Raw>;
  /** Whether the schema has to refer to the schemas of its custom attributes. */
  private readonly needsReferences: boolean;
  /** What items named so far, by these very names: the same few are named again and again. */
  private readonly found = new Map<string, SchemaItem>();
  /**
   * Each entry keeps the raw piece next to its container, so that place can be set again when the
   * queue is worked off long after that piece was read.
   */
  private readonly customAttributes: [CustomAttributeContainer, Iterable<CustomAttributeProvider>, Raw][] = [];
  /** The piece of the document that is being read, for messages. */
  place: Raw | undefined;

  constructor(schema: Schema, parser: AbstractParser<Raw>, needsReferences: boolean) {
    this.schema = schema;
    this.parser = parser;
    this.needsReferences = needsReferences;
  }

  /** Loads all items, in the order of the document. Returns each class after those that it derives from. */
  loadItems(): Iterable<SchemaItem> {
    // Kinds of quantity change formats, which have to be filled for that.
    const formats: [SchemaItem, Raw][] = [];
    // Items of every kind but formats. The raw piece travels with its item because filling happens
    // in a second pass.
    const others: [SchemaItem, Raw][] = [];
    for (const [name, type, rawItem] of this.parser.getItems()) {
      this.place = rawItem;
      // The item is still empty here, with just its schema and name. Adding it now lets lookups by
      // later fills find it and check its type, even when its own turn has not come.
      const item = new itemClasses[type](this.schema, name);
      this.schema.addItem(item);
      (type === SchemaItemType.Format ? formats : others).push([item, rawItem]);
    }
    // Formats go first whatever the document says: with a kind of quantity K before a format F, F
    // is still filled before K. Formats name units that are unfilled at that point, which is
    // enough, since only the existence and type of a unit are checked here.
    for (const entries of [formats, others])
      for (const [item, rawItem] of entries) {
        // The parser is told the item's name before fillSync, because the parse calls made there
        // get only the raw piece.
        this.parser.currentItem = item.name;
        this.place = rawItem;
        this.fillSync(item, rawItem);
      }
    // By now every item of the schema is filled, so a provider can be given a class whose
    // properties are already there, even if that class stands last in the document.
    for (const [container, providers, place] of this.customAttributes) {
      this.place = place;
      this.loadCustomAttributesSync(container, providers);
    }
    // The sorting is a generator and runs only as the caller iterates, whereas all the loading
    // above has finished by the time this returns.
    return this.sortByBaseClasses();
  }

  private *sortByBaseClasses(): Generator<SchemaItem, void> {
    const sorted = new Set<SchemaItem>();
    for (const item of this.schema.getItems()) {
      // Reversing puts the most distant base class first. If C derives from B and B from A, and
      // the document has C, A, B, then C gives A, B, C, and the later turns of A and B add
      // nothing.
      const baseClasses = EntoClass.isEntoClass(item) ? [...item.getAllBaseClassesSync()].reverse() : [];
      for (const next of [...baseClasses, item]) {
        // Base classes from referenced schemas are left out, as they are not items of this one.
        // The set keeps a class that several others derive from from being returned more than
        // once.
        if (next.schema !== this.schema || sorted.has(next)) continue;
        sorted.add(next);
        yield next;
      }
    }
  }

  /**
   * Chooses the loader by the item's class. Kinds without names to check go straight to
   * fromJSONSync. The last branch has no test and reads whatever is left as a unit system, so a
   * new kind of item needs a branch above it.
   */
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

  /** Finds an item by full name, here or in a schema that is referred to, whether it is filled yet or not. */
  private findSchemaItemSync(fullName: string): SchemaItem | undefined {
    // The key is the text exactly as written, so two spellings of one item get two entries that
    // lead to the same object. Misses are not kept and are looked up again.
    const known = this.found.get(fullName);
    if (known !== undefined) return known;
    const item = this.schema.lookupItemSync(fullName);
    // Keeping the item is sound even while it is empty, since filling changes the same object. The
    // call in the other branch is made only for the error it may raise; its result is dropped.
    if (item !== undefined) this.found.set(fullName, item);
    // An alias that no reference has is a fault of its own.
    else if (fullName.includes(":")) resolveSchemaAndItemName(fullName, this.schema);
    // Undefined here means that the name has no item but raised no alias error either. Callers
    // decide whether that is a fault: requireItem refuses it, while others pass the name on.
    return item;
  }

  /** Fails with the name when there is no such item, or when it is of none of the types. */
  private requireItem(
    owner: { readonly fullName: string },
    role: string,
    fullName: string,
    ...types: readonly SchemaItemType[]
  ): void {
    // Only the type is read, so the item may still be unfilled and items may name each other in
    // circles.
    const type = this.findSchemaItemSync(fullName)?.schemaItemType;
    if (type !== undefined && types.includes(type)) return;
    // A missing item and one of the wrong kind get different words. A phenomenon named where a
    // unit belongs gives "that is of the type Phenomenon, not Unit or InvertedUnit".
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
    // Mixins are checked before the class is filled, so a bad name is reported with the class and
    // its role rather than from within fromJSONSync.
    for (const name of props.mixins ?? []) this.requireItem(entityClass, "mixin", name, SchemaItemType.Mixin);
    this.loadClassSync(entityClass, props, rawItem);
  }

  private loadMixinSync(mixin: Mixin, rawItem: Raw): void {
    const props = this.parser.parseMixin(rawItem);
    // Unlike the mixins of an entity class, appliesTo is not optional, so it is checked without a
    // test for undefined.
    this.requireItem(mixin, "appliesTo", props.appliesTo, SchemaItemType.EntityClass);
    this.loadClassSync(mixin, props, rawItem);
  }

  private loadRelationshipClassSync(relationshipClass: RelationshipClass, rawItem: Raw): void {
    const props = this.parser.parseRelationshipClass(rawItem);
    // The class is filled before its two constraints, which also puts its own custom attributes in
    // the queue ahead of those of source and target.
    this.loadClassSync(relationshipClass, props, rawItem);
    const { source, target } = relationshipClass;
    this.loadRelationshipConstraintSync(source, props.source);
    this.loadRelationshipConstraintSync(target, props.target);
    // The providers come as a pair, source first. Either may be undefined, in which case nothing
    // is queued for that end.
    const [sourceProviders, targetProviders] = this.parser.getRelationshipConstraintCustomAttributeProviders(rawItem);
    this.postponeCustomAttributes(source, sourceProviders, rawItem);
    this.postponeCustomAttributes(target, targetProviders, rawItem);
  }

  private loadRelationshipConstraintSync(constraint: RelationshipConstraint, props: RelationshipConstraintProps): void {
    // Both settings may be absent: no abstract constraint means no check, and missing constraint
    // classes count as an empty list. All names are checked before the constraint takes any of the
    // props.
    const { abstractConstraint, constraintClasses = [] } = props;
    if (abstractConstraint !== undefined)
      this.requireItem(constraint, "abstractConstraint", abstractConstraint, ...constraintClassTypes);
    for (const name of constraintClasses)
      this.requireItem(constraint, "constraint class", name, ...constraintClassTypes);
    constraint.fromJSONSync(props);
  }

  private loadClassSync(entoClass: EntoClass, props: ClassProps, rawItem: Raw): void {
    // The result is dropped on purpose: the lookup is there to raise the error for an unknown
    // alias. A name that finds nothing otherwise goes on to fromJSONSync, without a check of its
    // kind here.
    if (props.baseClass !== undefined) this.findSchemaItemSync(props.baseClass);
    entoClass.fromJSONSync(props);
    for (const [name, kind, rawProperty] of this.parser.getProperties(rawItem, entoClass.fullName)) {
      // Errors inside a property should point at the property, not at the whole class. After the
      // loop place goes back to the class.
      this.place = rawProperty;
      this.loadPropertyTypesSync(entoClass, name, kind, rawProperty);
    }
    this.place = rawItem;
    this.postponeCustomAttributes(entoClass, this.parser.getClassCustomAttributeProviders(rawItem), rawItem);
  }

  // Properties

  private loadPropertyTypesSync(entoClass: EntoClass, name: string, kind: PropertyTag, rawProperty: Raw): void {
    const { parser } = this;
    // Each case follows the same path: parse, resolve the type, create the property on the class,
    // then let loadPropertySync fill what all kinds share. The type has to come first because
    // creation needs it.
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
        // A navigation property is built outside the class, so it has to be added by addProperty,
        // whose result is then filled like the others.
        const property = createNavigationPropertySync(entoClass, name, relationshipName, direction);
        this.loadPropertySync(entoClass.addProperty(property), props, rawProperty);
      }
    }
  }

  /** A text that is no type is handed on, for the class to refuse. */
  private findPrimitiveTypeSync(typeName: string): PrimitiveType | Enumeration | string {
    // Primitive type names win: an enumeration is looked up only when the text is not one of them.
    const type = parsePrimitiveType(typeName);
    if (type !== undefined) return type;
    const item = this.findSchemaItemSync(typeName);
    // An item that exists but is no enumeration, such as a struct class, is treated like a missing
    // one, and the text goes back unchanged.
    return Enumeration.isEnumeration(item) ? item : typeName;
  }

  private loadPropertySync(property: Property, props: PropertyProps, rawProperty: Raw): void {
    const { category, kindOfQuantity } = props;
    // Category and kind of quantity are checked before fromJSONSync, so a wrong name is reported
    // with the property's full name.
    if (category !== undefined) this.requireItem(property, "category", category, SchemaItemType.PropertyCategory);
    if (kindOfQuantity !== undefined)
      this.requireItem(property, "kindOfQuantity", kindOfQuantity, SchemaItemType.KindOfQuantity);
    property.fromJSONSync(props);
    this.postponeCustomAttributes(property, this.parser.getPropertyCustomAttributeProviders(rawProperty), rawProperty);
  }

  // Units and formats

  private loadKindOfQuantitySync(kindOfQuantity: KindOfQuantity, rawItem: Raw): void {
    const props = this.parser.parseKindOfQuantity(rawItem);
    if (props.persistenceUnit) this.requireItem(kindOfQuantity, "persistenceUnit", props.persistenceUnit, ...unitTypes);
    for (const text of props.presentationUnits ?? []) {
      // The first name in the text is the format and the rest are units: names F, A, B mean that F
      // must be a format and A and B units or inverted units. With no units, only the format is
      // checked.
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
    // Only a plain unit may be inverted, so an inverted unit that names another inverted unit is
    // refused.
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
    // These settings are keys of the props that each hold one unit name. The key also serves as
    // the role in the error message.
    for (const setting of formatUnitSettings) {
      const name = props[setting];
      if (name !== undefined) this.requireItem(format, setting, name, ...unitTypes);
    }
    format.fromJSONSync(props);
  }

  // Custom attributes

  private postponeCustomAttributes(
    container: CustomAttributeContainer,
    providers: Iterable<CustomAttributeProvider> | undefined,
    place: Raw,
  ): void {
    // Only queues. The providers are not iterated until loadItems works off the queue.
    if (providers !== undefined) this.customAttributes.push([container, providers, place]);
  }

  /**
   * Adds the attributes at once, without the queue. Being public, it can also serve a container
   * that is not an item, but classes of this schema are found only after loadItems has added them.
   */
  loadCustomAttributesSync(container: CustomAttributeContainer, providers?: Iterable<CustomAttributeProvider>): void {
    if (providers === undefined) return;
    for (const [className, create] of providers) {
      // This comes before the lookup, so a missing reference is reported as such, with the
      // container's name, and not as a class that was not found.
      if (this.needsReferences) this.requireReference(className, container);
      const customAttributeClass = this.findSchemaItemSync(className);
      // When the class is not found, or the item is not a class, create gets undefined and has to
      // deal with that itself; nothing is refused here.
      container.addCustomAttribute(
        create(EntoClass.isEntoClass(customAttributeClass) ? customAttributeClass : undefined),
      );
    }
  }

  private requireReference(className: string, container: CustomAttributeContainer): void {
    const { schema } = this;
    const [schemaName] = parseFullName(className);
    // A name without a schema part, or with this schema's own, needs no reference. Case is
    // ignored, so the schema part "plant" passes in a schema named "Plant".
    if (schemaName === "" || schemaName.toLowerCase() === schema.name.toLowerCase()) return;
    if (schema.getReferenceSync(schemaName) !== undefined) return;
    throw new EntoSchemaError(
      EntoSchemaStatus.InvalidEntoJson,
      `Unable to load custom attribute ${className} from container ${container.fullName}, ${schemaName} reference not defined`,
    );
  }
}
