/*
 * Translates the XML elements of a schema into the objects that its JSON form would have, so that
 * the code behind it needs to know one form only. SchemaReadHelper asks for the schema's own
 * attributes first, then goes through the references, and only then has items loaded. Entries pair
 * a name and a kind with the raw element, and the parse methods turn that element into props when
 * they are called. Names with an alias are made full on the way. The element in hand is noted as
 * the culprit, so that it is still known when a later step fails.
 */
import type { FormatCompositeProps } from "#quantity/format/FormatProps.ts";
import { splitFormatTraits } from "#quantity/format/FormatTraits.ts";
import { PrimitiveType, parsePrimitiveType, SchemaItemType } from "#schema/EntoObjects.ts";
import { EntoSchemaError, EntoSchemaStatus } from "#schema/EntoSchemaError.ts";
import type {
  ClassProps,
  ConstantProps,
  CustomAttributeClassProps,
  EntityClassProps,
  EnumerationProps,
  EnumeratorProps,
  FormatItemProps,
  InvertedUnitProps,
  KindOfQuantityProps,
  MixinProps,
  NavigationPropertyProps,
  PhenomenonProps,
  PrimitivePropertyProps,
  PropertyCategoryProps,
  PropertyProps,
  RelationshipClassProps,
  RelationshipConstraintProps,
  SchemaItemProps,
  SchemaProps,
  SchemaReferenceProps,
  UnitItemProps,
} from "#schema/json/SchemaProps.ts";
import { unbounded } from "#schema/model/properties/Property.ts";
import { formatUnitSettings } from "#schema/model/quantities/Format.ts";
import type { EntoSpecVersion } from "#schema/SchemaNamespaces.ts";
import { addCAPropertyValues } from "#schema/xml/customAttributeValues.ts";
import type { XmlElement } from "#schema/xml/XmlElement.ts";
import type { CustomAttributeProvider, ItemEntry, PropertyEntry, PropertyTag, Typed } from "./AbstractParser.ts";
import { findChild, getElementChildrenByTagName, hasTag, parseWhole, XmlReader } from "./XmlReader.ts";

/**
 * Keyed by tag name in lower case, and getSchemaItemType lowers the tag as well, so the case of an
 * item's tag doesn't matter.
 */
const itemTypes: ReadonlyMap<string, SchemaItemType> = new Map(
  Object.values(SchemaItemType).map((type) => {
    // Classes and enumerations have the prefix in their tags and the other items don't:
    // EntityClass is found under "entoentityclass", but KindOfQuantity under "kindofquantity".
    const isPrefixed = type.endsWith("Class") || type === SchemaItemType.Enumeration;
    return [(isPrefixed ? `Ento${type}` : type).toLowerCase(), type];
  }),
);

/**
 * Unlike the tags of items, those of properties must match in case.
 */
const propertyKinds: ReadonlyMap<string, PropertyTag> = new Map([
  ["EntoProperty", "primitiveproperty"],
  ["EntoStructProperty", "structproperty"],
  ["EntoArrayProperty", "primitivearrayproperty"],
  ["EntoStructArrayProperty", "structarrayproperty"],
  ["EntoNavigationProperty", "navigationproperty"],
]);

/** What looks like a property, be it one or not. */
const propertyTag = /Ento(?:Struct|StructArray|Array|Navigation)?Property/;

/** One of several format strings with semicolons between them. Those in brackets are part of a unit's label. */
const formatString = /(?:[^;[]|\[[^\]]*\]?)+/g;

/**
 * The literal types let getPropertyProps use these names as keys of the props, which a plain list
 * of strings wouldn't allow.
 */
const propertyNumbers = ["priority", "minLength", "maxLength", "minValue", "maxValue"] as const;

/**
 * Attributes of a format that are numbers in JSON. A numeric setting that isn't listed here would
 * reach the format as text.
 */
const formatNumbers = new Set(["precision", "minWidth", "roundFactor", "stationOffsetSize", "azimuthBase"]);

/** Reads the XML form of a schema, and gives items and properties as their JSON form has them, with full names. */
export class XmlParser extends XmlReader {
  // The schema

  parseSchema(): SchemaProps {
    // An empty name or version counts as a missing one. The name is checked first because the
    // message about the version mentions it.
    const { root, schemaName, schemaVersion } = this;
    if (schemaName === "") this.fail(root, "The schema is missing the required 'schemaName' attribute.");
    if (schemaVersion === "") this.fail(root, `The schema ${schemaName} is missing the required 'version' attribute.`);
    const texts = this.getSchemaItemProps(root);
    const version = toThreeNumbers(schemaVersion);
    return { name: schemaName, version, alias: this.schemaAlias, ...texts, ...this.specVersionProps };
  }

  /**
   * The generator stands still at the yield while its caller deals with the reference. If the
   * caller fails there, the loop is abandoned and the last line never runs, so the culprit remains
   * the element of that reference. It is cleared only after all references went well.
   */
  *getReferences(): Generator<SchemaReferenceProps, void> {
    for (const element of getElementChildrenByTagName(this.root, "EntoSchemaReference")) {
      this.culprit = element;
      yield this.getSchemaReference(element);
    }
    this.culprit = undefined;
  }

  private getSchemaReference(element: XmlElement): SchemaReferenceProps {
    const require = (name: string): string =>
      element.getAttribute(name) ??
      this.fail(
        element,
        `The schema ${this.schemaName} has an invalid EntoSchemaReference attribute. One of the references is missing the required '${name}' attribute.`,
      );
    // Aliases are stored in lower case. An entry that is there already stays, so the first to
    // claim an alias keeps it, but the reference is still returned and the check for shared
    // aliases gets to see it.
    const alias = require("alias").toLowerCase();
    // References may have the short form of a version too, and get three numbers just as the
    // schema itself does.
    const props = { name: require("name"), version: toThreeNumbers(require("version")) };
    if (!this.referenceNames.has(alias)) this.referenceNames.set(alias, props.name);
    return props;
  }

  *getItems(): Generator<ItemEntry<XmlElement>, void> {
    // Children that aren't items, such as references and custom attributes, have no entry in the
    // table of types and are passed over.
    for (const element of this.root.children) {
      const type = this.getSchemaItemType(element.tagName);
      if (type === undefined) continue;
      const name =
        element.getAttribute("typeName") ??
        this.fail(
          element,
          `An ${element.tagName} in the schema ${this.schemaName} is missing the required 'typeName' attribute.`,
        );
      // XML has no tag for a mixin in use here: it is an entity class with a mark among its custom
      // attributes. The type must be settled at this point, because it decides how the element is
      // parsed later.
      const isMixin = type === SchemaItemType.EntityClass && findMixinMark(element) !== undefined;
      yield [name, isMixin ? SchemaItemType.Mixin : type, element];
    }
  }

  private getSchemaItemType(tagName: string): SchemaItemType | undefined {
    return itemTypes.get(tagName.toLowerCase());
  }

  findItem(name: string): ItemEntry<XmlElement> | undefined {
    // Searches from the start on each call and stops at the first match, with the case of the name
    // respected. An item without a name that comes earlier makes the search fail, as getItems
    // refuses it.
    for (const entry of this.getItems()) {
      if (entry[0] !== name) continue;
      // Noted only for a match, so a search in vain leaves the previous item in place.
      this.currentItem = name;
      return entry;
    }
    return undefined;
  }

  /**
   * Serves the schema, its items and enumerators alike, as they use the same two attributes. A
   * missing attribute leaves its key out, whereas an empty one is kept as an empty text.
   */
  private getSchemaItemProps(item: XmlElement): SchemaItemProps {
    const props: SchemaItemProps = {};
    const label = item.getAttribute("displayLabel");
    const description = item.getAttribute("description");
    if (label !== undefined) props.label = label;
    if (description !== undefined) props.description = description;
    return props;
  }

  // Classes

  private getClassProps(item: XmlElement): ClassProps {
    // Each class carries the specification version of the document, as the schema does.
    const props: ClassProps = { ...this.getSchemaItemProps(item), ...this.specVersionProps };
    const modifier = item.getAttribute("modifier");
    if (modifier !== undefined) props.modifier = modifier;
    // An element with nothing but white space in it is the same as none: the trimmed text is empty
    // and no base class is set.
    const baseClass = findChild(item, "BaseClass")?.textContent.trim();
    if (baseClass) props.baseClass = this.getQualifiedTypeName(baseClass);
    return props;
  }

  /** The first `BaseClass` names the base class, and is empty for none; the others name mixins. */
  parseEntityClass(item: XmlElement): EntityClassProps {
    const props: EntityClassProps = this.getClassProps(item);
    // The first element is skipped here because getClassProps has dealt with it. With the texts
    // "", "s:M" and "" the class has no base class and one mixin. A mixin without a base class
    // before it thus needs the empty first element, or it would be taken for the base class.
    const [, ...mixins] = getElementChildrenByTagName(item, "BaseClass");
    const names = mixins.map(({ textContent }) => textContent.trim()).filter((name) => name !== "");
    props.mixins = names.map((name) => this.getQualifiedTypeName(name));
    return props;
  }

  parseMixin(item: XmlElement): MixinProps {
    // The class that a mixin applies to is given inside the mark, not as an attribute of the item.
    // A missing element and an empty one lead to the same error.
    const appliesTo = findMixinMark(item)?.children.find((child) => hasTag(child, "AppliesToEntityClass"));
    const name = appliesTo?.textContent.trim();
    if (!name) this.fail(item, `The Mixin ${this.itemName} is missing the required 'AppliesToEntityClass' element.`);
    return { ...this.getClassProps(item), appliesTo: this.getQualifiedTypeName(name) };
  }

  parseStructClass(item: XmlElement): ClassProps {
    return this.getClassProps(item);
  }

  parseCustomAttributeClass(item: XmlElement): CustomAttributeClassProps {
    const props = this.getClassProps(item);
    // The value is passed on as the text that the document has.
    return { ...props, appliesTo: this.requireAttribute(item, "appliesTo", "CustomAttributeClass") };
  }

  parseRelationshipClass(item: XmlElement): RelationshipClassProps {
    // The ends are looked up before anything else, so a relationship that lacks one is refused for
    // that first.
    const [source, target] = this.getConstraints(item);
    const props: RelationshipClassProps = {
      ...this.getClassProps(item),
      source: this.getConstraintProps(source),
      target: this.getConstraintProps(target),
    };
    const strength = item.getAttribute("strength");
    const strengthDirection = item.getAttribute("strengthDirection");
    // Strength and direction stay texts here and are left out when the document doesn't give them.
    if (strength !== undefined) props.strength = strength;
    if (strengthDirection !== undefined) props.strengthDirection = strengthDirection;
    return props;
  }

  private getConstraints(item: XmlElement): [source: XmlElement, target: XmlElement] {
    // Source is looked for before Target, so when both are missing the error names Source. The
    // reading of the constraints' custom attributes goes through this method too.
    const find = (end: string): XmlElement =>
      findChild(item, end) ??
      this.fail(item, `The RelationshipClass ${this.itemName} is missing the required ${end} constraint tag.`);
    return [find("Source"), find("Target")];
  }

  private getConstraintProps(element: XmlElement): RelationshipConstraintProps {
    const props: RelationshipConstraintProps = {};
    const multiplicity = element.getAttribute("multiplicity");
    const roleLabel = element.getAttribute("roleLabel");
    const polymorphic = element.getAttribute("polymorphic");
    const abstractConstraint = element.getAttribute("abstractConstraint");
    if (multiplicity !== undefined) props.multiplicity = multiplicity;
    if (roleLabel !== undefined) props.roleLabel = roleLabel;
    // The text has to become a boolean, as JSON has it. Multiplicity stays a text such as
    // "(0..1)".
    if (polymorphic !== undefined) props.polymorphic = this.parseBoolean(element, polymorphic, "polymorphic");
    if (abstractConstraint !== undefined) props.abstractConstraint = this.getQualifiedTypeName(abstractConstraint);
    const classes = getElementChildrenByTagName(element, "Class").map((child) =>
      this.getQualifiedTypeName(
        child.getAttribute("class") ??
          this.fail(child, `A constraint class of ${this.itemName} is missing the required 'class' attribute.`),
      ),
    );
    // Without any class the key is left out; an empty list would say something else than no list.
    if (classes.length > 0) props.constraintClasses = classes;
    return props;
  }

  // Other items

  parseEnumeration(item: XmlElement): EnumerationProps {
    const type = this.requireAttribute(item, "backingTypeName", "Enumeration");
    // An enumeration is strict unless the document says otherwise: no attribute gives true, and
    // "false" gives false.
    const isStrict = item.getAttribute("isStrict");
    return {
      ...this.getSchemaItemProps(item),
      type,
      isStrict: isStrict === undefined || this.parseBoolean(item, isStrict, "isStrict"),
      enumerators: getElementChildrenByTagName(item, "EntoEnumerator").map((element) =>
        this.getEnumeratorProps(element, parsePrimitiveType(type) === PrimitiveType.Integer),
      ),
    };
  }

  /**
   * The backing type decides about the value: "1" becomes the number 1 for an enumeration of
   * integers and stays a text for others.
   */
  private getEnumeratorProps(element: XmlElement, isInt: boolean): EnumeratorProps {
    const type = "Enumerator of the Enumeration";
    const value = this.requireAttribute(element, "value", type);
    return {
      name: this.requireAttribute(element, "name", type),
      value: isInt ? this.parseNumber(element, value, "value", `${type} ${this.itemName}`) : value,
      ...this.getSchemaItemProps(element),
    };
  }

  parseKindOfQuantity(item: XmlElement): KindOfQuantityProps {
    const type = "KindOfQuantity";
    const relativeError = this.requireAttribute(item, "relativeError", type);
    const props: KindOfQuantityProps = {
      ...this.getSchemaItemProps(item),
      relativeError: this.parseNumber(item, relativeError, "relativeError", `${type} ${this.itemName}`),
      persistenceUnit: this.getQualifiedTypeName(this.requireAttribute(item, "persistenceUnit", type)),
    };
    // With the global flag, match returns all format strings. "f:A;f:B[u:FT|a;b]" gives two,
    // because the semicolon within the brackets doesn't separate. An empty attribute gives null,
    // and the key is then left out.
    const presentationUnits = item.getAttribute("presentationUnits")?.match(formatString);
    if (presentationUnits) props.presentationUnits = this.getQualifiedPresentationUnits(presentationUnits);
    return props;
  }

  /** Puts full names into format strings: "f:AmerFI(8)[u:FT|']" becomes "Formats.AmerFI(8)[Units.FT|']". */
  private getQualifiedPresentationUnits(formatStrings: readonly string[]): string[] {
    return formatStrings.map((formatString) => {
      // Splitting at either bracket turns "f:AmerFI(8)[u:FT|']" into "f:AmerFI(8)", "u:FT|'" and
      // an empty piece after the last bracket, which the filter removes. The parentheses stay with
      // the name of the format.
      const [format, ...units] = formatString.trim().split(/[[\]]/);
      const overrides = units
        .filter((unit) => unit !== "")
        .map((unit) => {
          // Only the part before the bar is a name. Slicing by its length keeps the bar and the
          // label: from "u:FT|'" the name is "u:FT" and "|'" is put back after the full name.
          // Without a bar there is nothing to put back, so "no label" and "empty label" remain
          // different.
          const [name] = unit.split("|", 1);
          return `[${this.getQualifiedTypeName(name)}${unit.slice(name.length)}]`;
        });
      return `${this.getQualifiedTypeName(format)}${overrides.join("")}`;
    });
  }

  parsePropertyCategory(item: XmlElement): PropertyCategoryProps {
    const type = "PropertyCategory";
    // The priority is read with parseWhole, while the relative error of a kind of quantity isn't.
    const priority = this.requireAttribute(item, "priority", type);
    return {
      ...this.getSchemaItemProps(item),
      priority: this.parseNumber(item, priority, "priority", `${type} ${this.itemName}`, parseWhole),
    };
  }

  parseUnit(item: XmlElement): UnitItemProps {
    const props: UnitItemProps = {
      ...this.getSchemaItemProps(item),
      phenomenon: this.getQualifiedTypeName(item.getAttribute("phenomenon") ?? ""),
      unitSystem: this.getQualifiedTypeName(item.getAttribute("unitSystem") ?? ""),
      definition: this.requireAttribute(item, "definition", "Unit"),
    };
    // Compared with undefined and not by truth, so an offset of 0 is kept.
    const offset = this.getOptionalFloatAttribute(item, "offset", "Unit");
    if (offset !== undefined) props.offset = offset;
    return { ...props, ...this.getFraction(item, "Unit") };
  }

  /**
   * Shared by units and constants. Spreading false adds no key, so an absent part is left out
   * altogether, and a numerator of 0 still counts as given.
   */
  private getFraction(item: XmlElement, type: string): { numerator?: number; denominator?: number } {
    const numerator = this.getOptionalFloatAttribute(item, "numerator", type);
    const denominator = this.getOptionalFloatAttribute(item, "denominator", type);
    return { ...(numerator !== undefined && { numerator }), ...(denominator !== undefined && { denominator }) };
  }

  parseInvertedUnit(item: XmlElement): InvertedUnitProps {
    const invertsUnit = this.requireAttribute(item, "invertsUnit", "InvertedUnit");
    const unitSystem = this.requireAttribute(item, "unitSystem", "InvertedUnit");
    return {
      ...this.getSchemaItemProps(item),
      invertsUnit: this.getQualifiedTypeName(invertsUnit),
      unitSystem: this.getQualifiedTypeName(unitSystem),
    };
  }

  parseConstant(item: XmlElement): ConstantProps {
    // A constant must state its phenomenon and definition. Unlike a unit it has no offset, only
    // the fraction.
    const phenomenon = this.requireAttribute(item, "phenomenon", "Constant");
    const definition = this.requireAttribute(item, "definition", "Constant");
    return {
      ...this.getSchemaItemProps(item),
      phenomenon: this.getQualifiedTypeName(phenomenon),
      definition,
      ...this.getFraction(item, "Constant"),
    };
  }

  parsePhenomenon(item: XmlElement): PhenomenonProps {
    return {
      ...this.getSchemaItemProps(item),
      definition: this.requireAttribute(item, "definition", "Phenomenon"),
    };
  }

  parseUnitSystem(item: XmlElement): SchemaItemProps {
    return this.getSchemaItemProps(item);
  }

  /** The attributes are the settings of the format, which checks them itself. */
  parseFormat(item: XmlElement): FormatItemProps {
    const settings: Record<string, unknown> = {};
    // All attributes are converted before the type is asked for, so a malformed number is reported
    // ahead of a missing type.
    for (const [name, value] of Object.entries(item.attributes))
      settings[name] = this.parseFormatSetting(item, name, value);
    // These three are taken out because they go by other names in JSON: the label and description
    // come from getSchemaItemProps, and the name travels with the item's entry. Whatever else the
    // element has goes on to the format, known or not.
    const { typeName, displayLabel, description, ...rest } = settings;
    const props: FormatItemProps = {
      ...this.getSchemaItemProps(item),
      ...rest,
      type: this.requireAttribute(item, "type", "Format"),
    };
    const composite = findChild(item, "Composite");
    if (composite !== undefined) props.composite = this.getCompositeProps(composite);
    return props;
  }

  private parseFormatSetting(item: XmlElement, name: string, value: string): unknown {
    // A setting is turned into a number, a boolean, a list of traits or a full unit name according
    // to its own name. One that fits none of these stays as text.
    if (formatNumbers.has(name)) return this.parseNumber(item, value, name, `Format ${this.itemName}`);
    if (name === "azimuthCounterClockwise") return this.parseBoolean(item, value, name);
    if (name === "formatTraits") return splitFormatTraits(value);
    // The cast is for the compiler, since includes on a list of literal types accepts only those
    // literals and the name can be any text.
    return (formatUnitSettings as readonly string[]).includes(name) ? this.getQualifiedTypeName(value) : value;
  }

  private getCompositeProps(element: XmlElement): FormatCompositeProps {
    // The units keep the order of the document. A unit without a label has no such key, while an
    // empty label is passed on as one.
    const props: FormatCompositeProps = {
      units: getElementChildrenByTagName(element, "Unit").map((unit) => {
        const name = this.getQualifiedTypeName(unit.textContent.trim());
        const label = unit.getAttribute("label");
        return label === undefined ? { name } : { name, label };
      }),
    };
    // An empty spacer is kept, as it differs from none given.
    const spacer = element.getAttribute("spacer");
    const includeZero = element.getAttribute("includeZero");
    if (spacer !== undefined) props.spacer = spacer;
    if (includeZero !== undefined) props.includeZero = this.parseBoolean(element, includeZero, "includeZero");
    return props;
  }

  // Properties

  getProperties(entoClass: XmlElement, classFullName: string): PropertyEntry<XmlElement>[] {
    const entries: PropertyEntry<XmlElement>[] = [];
    for (const element of entoClass.children) {
      // Looking up the kind and testing the pattern are separate steps so that three outcomes are
      // possible: a known property, a tag that resembles one and is refused, and anything else,
      // which is skipped. BaseClass falls in the last group; EntoPropertyX would fall in the
      // second.
      const kind = propertyKinds.get(element.tagName);
      if (kind === undefined && !propertyTag.test(element.tagName)) continue;
      // The name is required before the kind is judged, because the error about the kind mentions
      // it.
      const name =
        element.getAttribute("propertyName") ??
        this.fail(element, `An EntoProperty in ${classFullName} is missing the required 'propertyName' attribute.`);
      if (kind === undefined)
        this.fail(
          element,
          `The EntoProperty ${classFullName}.${name} has an invalid type. ${element.tagName} is not a valid EntoProperty type.`,
        );
      entries.push([name, kind, element]);
    }
    return entries;
  }

  private getPropertyName(element: XmlElement): string {
    // Also used for error messages, so a missing name gives an empty text here and no second
    // error.
    return `${this.itemName}.${element.getAttribute("propertyName") ?? ""}`;
  }

  private getPropertyProps(element: XmlElement): PrimitivePropertyProps {
    // Collects what the kinds of property have in common. Nothing is required at this stage; the
    // methods for the single kinds check what they need.
    const { propertyName, typeName, displayLabel, description, category, kindOfQuantity, readOnly, extendedTypeName } =
      element.attributes;
    const props: PrimitivePropertyProps = { name: propertyName };
    // Names of primitive types such as "double" stay as they are. Any other type name is taken for
    // that of an item and made full.
    if (typeName !== undefined)
      props.typeName = parsePrimitiveType(typeName) === undefined ? this.getQualifiedTypeName(typeName) : typeName;
    if (displayLabel !== undefined) props.label = displayLabel;
    if (description !== undefined) props.description = description;
    if (category !== undefined) props.category = this.getQualifiedTypeName(category);
    if (kindOfQuantity !== undefined) props.kindOfQuantity = this.getQualifiedTypeName(kindOfQuantity);
    if (readOnly !== undefined) props.isReadOnly = this.parseBoolean(element, readOnly, "readOnly");
    if (extendedTypeName !== undefined) props.extendedTypeName = extendedTypeName;
    // The limits and the priority share their names with the JSON form, so one loop can carry them
    // over. Absent ones are left out.
    for (const name of propertyNumbers) {
      const value = element.attributes[name];
      if (value !== undefined) props[name] = this.parsePropertyNumber(element, name, value);
    }
    return props;
  }

  /**
   * Reads fractions by default, as the limits of a value may have them. Counts of elements pass
   * parseWhole instead.
   */
  private parsePropertyNumber(element: XmlElement, name: string, value: string, parse = Number.parseFloat): number {
    return this.parseNumber(element, value, name, `EntoProperty ${this.getPropertyName(element)}`, parse);
  }

  private getPropertyMinAndMaxOccurs(element: XmlElement): { minOccurs?: number; maxOccurs?: number } {
    const occurs: { minOccurs?: number; maxOccurs?: number } = {};
    const minOccurs = element.getAttribute("minOccurs");
    const maxOccurs = element.getAttribute("maxOccurs");
    if (minOccurs) occurs.minOccurs = this.parsePropertyNumber(element, "minOccurs", minOccurs, parseWhole);
    // The word has to be caught before the number is parsed. It becomes the constant that the
    // property model uses for "no upper limit".
    if (maxOccurs === "unbounded") occurs.maxOccurs = unbounded;
    else if (maxOccurs !== undefined)
      occurs.maxOccurs = this.parsePropertyNumber(element, "maxOccurs", maxOccurs, parseWhole);
    return occurs;
  }

  parsePrimitiveProperty(element: XmlElement): Typed<PrimitivePropertyProps> {
    const props = this.getPropertyProps(element);
    // This check is what makes the cast below hold: from here on the type name is present.
    if (props.typeName === undefined)
      this.fail(
        element,
        `The EntoProperty ${this.getPropertyName(element)} is missing the required 'typeName' attribute.`,
      );
    return props as Typed<PrimitivePropertyProps>;
  }

  parseStructProperty(element: XmlElement): Typed<PropertyProps> {
    // A struct property has the same attributes as a primitive one; its type name just becomes the
    // full name of a class.
    return this.parsePrimitiveProperty(element);
  }

  parsePrimitiveArrayProperty(element: XmlElement): Typed<PrimitivePropertyProps> {
    // An array is read like a single value, with the bounds on its count added.
    return { ...this.parsePrimitiveProperty(element), ...this.getPropertyMinAndMaxOccurs(element) };
  }

  parseStructArrayProperty(element: XmlElement): Typed<PropertyProps> {
    return this.parsePrimitiveArrayProperty(element);
  }

  parseNavigationProperty(element: XmlElement): NavigationPropertyProps {
    const require = (name: string): string =>
      element.getAttribute(name) ??
      this.fail(
        element,
        `The EntoNavigationProperty ${this.getPropertyName(element)} is missing the required '${name}' property.`,
      );
    // A navigation property may do without a type name, since the relationship determines its
    // target. It therefore uses the common props and not parsePrimitiveProperty.
    const props = this.getPropertyProps(element);
    const [relationshipName, direction] = [require("relationshipName"), require("direction")];
    return { ...props, relationshipName: this.getQualifiedTypeName(relationshipName), direction };
  }

  // Custom attributes

  getSchemaCustomAttributeProviders(): Iterable<CustomAttributeProvider> | undefined {
    return this.getCustomAttributeProviders(this.root);
  }

  /** The mark that makes an entity class a mixin is none of its custom attributes. */
  getClassCustomAttributeProviders(entoClass: XmlElement): Iterable<CustomAttributeProvider> | undefined {
    return this.getCustomAttributeProviders(entoClass, mixinMark);
  }

  getPropertyCustomAttributeProviders(property: XmlElement): Iterable<CustomAttributeProvider> | undefined {
    return this.getCustomAttributeProviders(property);
  }

  getRelationshipConstraintCustomAttributeProviders(
    relationship: XmlElement,
  ): [source: Iterable<CustomAttributeProvider> | undefined, target: Iterable<CustomAttributeProvider> | undefined] {
    // Finds the ends in the same way as parseRelationshipClass, and returns the source first.
    const [source, target] = this.getConstraints(relationship);
    return [this.getCustomAttributeProviders(source), this.getCustomAttributeProviders(target)];
  }

  private getCustomAttributeProviders(
    container: XmlElement,
    excludedTag?: string,
  ): Iterable<CustomAttributeProvider> | undefined {
    // Works on an iterator, so a provider is made only when the caller gets to it, and a bad
    // namespace is reported at that moment. The result can be gone through once. Without the
    // element that holds custom attributes it is undefined.
    const instances = findChild(container, "EntoCustomAttributes")?.children.values();
    return instances
      ?.filter(({ tagName }) => tagName !== excludedTag)
      .map((instance) => this.getCustomAttributeProvider(instance));
  }

  private getCustomAttributeProvider(instance: XmlElement): CustomAttributeProvider {
    // An instance without a namespace, or with an empty one, belongs to the schema that is being
    // read. The version is used as the document has it, so a schema S of version 1.5 gives
    // "S.1.5".
    const schemaFullName = instance.getAttribute("xmlns") || `${this.schemaName}.${this.schemaVersion}`;
    if (!isSchemaFullNameValidForVersion(schemaFullName, this.specVersion))
      this.fail(
        instance,
        "Custom attribute namespaces must contain a valid 3.2 full schema name in the form <schemaName>.RR.ww.mm.",
      );
    // Only the part before the first dot is used: "T.01.00.03" with the tag Note gives "T.Note".
    // The version in the namespace doesn't take part in finding the class.
    const className = `${schemaFullName.split(".", 1)[0]}.${instance.tagName}`;
    return [
      className,
      (customAttributeClass) => {
        // This function runs later, when the class has been looked up, so the culprit is set in
        // here and not outside. On an error it stays set; only success clears it.
        this.culprit = instance;
        if (customAttributeClass === undefined)
          throw new EntoSchemaError(
            EntoSchemaStatus.ClassNotFound,
            `The class '${className}' of a custom attribute could not be found.`,
          );
        const customAttribute = addCAPropertyValues(customAttributeClass, instance.children);
        this.culprit = undefined;
        return customAttribute;
      },
    ];
  }
}

/** Before version 3.2 of the specification, schemas had no write version: "1.5" is 1.0.5 now. */
function toThreeNumbers(version: string): string {
  // Only a text of exactly two numbers matches, so "1.0.5" and anything malformed pass through
  // unchanged.
  return version.replace(/^(\d+)\.(\d+)$/, "$1.0.$2");
}

/**
 * Used both to recognise a mixin and to keep the mark out of the custom attributes, so the two
 * can't drift apart.
 */
const mixinMark = "IsMixin";

function findMixinMark(item: XmlElement): XmlElement | undefined {
  // Looks only at the direct children of the element for custom attributes, and compares the tag
  // with its case.
  return findChild(item, "EntoCustomAttributes")?.children.find(({ tagName }) => tagName === mixinMark);
}

/** Whether a schema's name has its version behind it: three numbers from version 3.2 of the specification on. */
function isSchemaFullNameValidForVersion(
  fullName: string,
  { readVersion = 0, writeVersion = 0 }: EntoSpecVersion = {},
): boolean {
  // The name itself counts as a part, hence four parts from 3.2 on and three before. "T.01.05"
  // passes for 3.1 and fails for 3.2. Only the number of parts is checked, not that they are
  // digits. An unknown version counts as 0, and a write version of NaN isn't at least 2, so both
  // get the older rule.
  const isFrom3_2 = readVersion > 3 || (readVersion === 3 && writeVersion >= 2);
  return fullName.split(".").length >= (isFrom3_2 ? 4 : 3);
}
