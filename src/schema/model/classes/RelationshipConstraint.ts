/*
 * Describes one end of a relationship class and decides whether a given class may stand there. The
 * decision uses the end's own class list, or the same end of the base relationship as long as no
 * list exists. References to classes are held as delayed promises: their full names suffice for
 * JSON and for removal, and they are awaited only when classes must be compared. Reading replaces
 * single values but appends constraint classes.
 */
import { RelationshipEnd, relationshipEndToString, SchemaItemType } from "#schema/EntoObjects.ts";
import { EntoSchemaError, EntoSchemaStatus } from "#schema/EntoSchemaError.ts";
import type { RelationshipConstraintProps } from "#schema/json/SchemaProps.ts";
import {
  type CustomAttributeContainer,
  CustomAttributeOwner,
  serializeCustomAttributes,
} from "#schema/model/CustomAttributes.ts";
import { createItemReference } from "#schema/model/createItemReference.ts";
import { DelayedPromiseWithProps, referTo } from "#schema/model/DelayedPromiseWithProps.ts";
import { SchemaItem } from "#schema/model/SchemaItem.ts";
import type { Schema } from "#schema/Schema.ts";
import type { XmlDocument, XmlElement } from "#schema/xml/XmlElement.ts";
import { createCustomAttributesElement, createXmlTypedReference } from "#schema/xml/XmlSerializationUtils.ts";
import { EntityClass } from "./EntityClass.ts";
import { EntoClass } from "./EntoClass.ts";
import { Mixin } from "./Mixin.ts";
import type { RelationshipClass } from "./RelationshipClass.ts";
import { RelationshipMultiplicity } from "./RelationshipMultiplicity.ts";

/** What may stand at one end of a relationship: which classes, how many instances, in which role. */
export class RelationshipConstraint extends CustomAttributeOwner implements CustomAttributeContainer {
  readonly relationshipClass: RelationshipClass;
  readonly relationshipEnd: RelationshipEnd;
  /**
   * Holds until props with a multiplicity are read.
   */
  multiplicity = RelationshipMultiplicity.zeroOne;
  roleLabel?: string;
  /** Whether classes that derive from the constraint classes are allowed too. */
  polymorphic: boolean;
  /**
   * Counts as one more allowed class in `supportsClass`, but only once this end has a class list
   * of its own.
   */
  abstractConstraint?: DelayedPromiseWithProps<EntoClass>;
  /**
   * Undefined and empty differ: undefined defers to the base relationship, while a list emptied by
   * `removeClass` stays empty and no longer defers.
   */
  private _constraintClasses?: DelayedPromiseWithProps<EntoClass>[];

  constructor(relationshipClass: RelationshipClass, end: RelationshipEnd, roleLabel?: string, polymorphic = false) {
    super();
    this.relationshipClass = relationshipClass;
    this.relationshipEnd = end;
    this.roleLabel = roleLabel;
    this.polymorphic = polymorphic;
  }

  static isRelationshipConstraint(value: unknown): value is RelationshipConstraint {
    if (typeof value !== "object" || value === null) return false;
    const constraint = value as Partial<RelationshipConstraint>;
    // Judges by shape, not by `instanceof`. The four fields are set on every constructed
    // constraint; `polymorphic` may be false, hence the comparison with undefined. The optional
    // role label and abstract constraint are not asked for.
    return (
      constraint.polymorphic !== undefined &&
      constraint.multiplicity !== undefined &&
      constraint.relationshipEnd !== undefined &&
      constraint.relationshipClass !== undefined
    );
  }

  get isSource(): boolean {
    return this.relationshipEnd === RelationshipEnd.Source;
  }

  get schema(): Schema {
    return this.relationshipClass.schema;
  }

  /** "Schema.Relationship.Source". */
  get fullName(): string {
    return `${this.relationshipClass.fullName}.${relationshipEndToString(this.relationshipEnd)}`;
  }

  /** `undefined` before the first class is added: the constraint of the base relationship holds then. */
  get constraintClasses(): readonly DelayedPromiseWithProps<EntoClass>[] | undefined {
    return this._constraintClasses;
  }

  addClass(constraintClass: EntoClass | DelayedPromiseWithProps<EntoClass>): void {
    // The list comes into being with the first class, which ends the deferral to the base
    // relationship. Duplicates are not filtered out.
    this._constraintClasses ??= [];
    this._constraintClasses.push(
      constraintClass instanceof DelayedPromiseWithProps ? constraintClass : referTo(constraintClass),
    );
  }

  removeClass(constraintClass: EntoClass | DelayedPromiseWithProps<EntoClass>): void {
    // Classes and references both have a full name, so either form removes an entry added in the
    // other. Every entry of that name goes. Filtering makes a new array, so a list handed out
    // earlier by `constraintClasses` keeps its content.
    const { fullName } = constraintClass;
    this._constraintClasses = this._constraintClasses?.filter((present) => present.fullName !== fullName);
  }

  /** Whether instances of the class may stand at this end. */
  async supportsClass(entoClass: EntoClass): Promise<boolean> {
    if (this._constraintClasses === undefined) {
      // Asks the same end one level up, which may defer again. If B derives from A and only A's
      // source lists Pump, B's source accepts Pump through A, with A's `polymorphic` flag deciding
      // about derived classes. Without a base relationship nothing is accepted. The cast is not
      // checked at run time: the base class has to be a relationship class.
      const base = (await this.relationshipClass.baseClass) as RelationshipClass | undefined;
      return base !== undefined && (this.isSource ? base.source : base.target).supportsClass(entoClass);
    }
    // Other kinds, such as struct classes, are turned down before any reference is awaited.
    if (!isConstraintClass(entoClass)) return false;
    const allowed = [...(this.abstractConstraint ? [this.abstractConstraint] : []), ...this._constraintClasses];
    // One match is enough, so references after it are not awaited.
    for (const reference of allowed) {
      const constraintClass = await reference;
      if (await RelationshipConstraint.classCompatibleWithConstraint(constraintClass, entoClass, this.polymorphic))
        return true;
    }
    return false;
  }

  static async classCompatibleWithConstraint(
    constraintClass: EntoClass,
    testClass: EntoClass,
    isPolymorphic: boolean,
  ): Promise<boolean> {
    // The same class fits whether or not the constraint is polymorphic; without the flag it is the
    // only one that does.
    if (SchemaItem.equalByKey(constraintClass, testClass)) return true;
    if (!isPolymorphic || !isConstraintClass(testClass)) return false;
    // A mixin does not derive from the entity class it applies to, so the question is turned
    // round. With a mixin for Element and a constraint on Pump, which derives from Element, the
    // mixin fits. With a mixin for Pump and a constraint on Element it does not.
    if (Mixin.isMixin(testClass) && EntityClass.isEntityClass(constraintClass))
      return testClass.applicableTo(constraintClass);
    // Mixins count as ancestors in this test, so an entity class that takes on a mixin fits a
    // constraint on that mixin.
    return testClass.is(constraintClass);
  }

  /** Takes over what the props say; custom attributes are added. */
  fromJSONSync(props: RelationshipConstraintProps): void {
    // Parsed first, so an invalid multiplicity throws before anything has changed. Comparing each
    // value with undefined lets `polymorphic: false` override an earlier true.
    if (props.multiplicity !== undefined) this.multiplicity = this.parseMultiplicity(props.multiplicity);
    if (props.roleLabel !== undefined) this.roleLabel = props.roleLabel;
    if (props.polymorphic !== undefined) this.polymorphic = props.polymorphic;
    if (props.abstractConstraint !== undefined) this.abstractConstraint = this.referToClass(props.abstractConstraint);
    for (const name of props.constraintClasses ?? []) this.addClass(this.referToClass(name));
  }

  async fromJSON(props: RelationshipConstraintProps): Promise<void> {
    this.fromJSONSync(props);
  }

  private parseMultiplicity(text: string): RelationshipMultiplicity {
    const multiplicity = RelationshipMultiplicity.fromString(text);
    if (multiplicity === undefined)
      throw new EntoSchemaError(
        EntoSchemaStatus.InvalidEntoJson,
        `The constraint ${this.fullName} has an invalid 'multiplicity' attribute, "${text}": "(0..1)" or "(1..*)" is expected.`,
      );
    return multiplicity;
  }

  /**
   * The filter is the general EntoClass because entity classes, mixins and relationship classes
   * may all be named.
   */
  private referToClass(fullName: string): DelayedPromiseWithProps<EntoClass> {
    return createItemReference(
      this.schema,
      fullName,
      EntoClass,
      () => `The constraint ${this.fullName} names a class ("${fullName}") that cannot be found.`,
    );
  }

  toJSON(): RelationshipConstraintProps {
    // Multiplicity and `polymorphic` are written even at their defaults; the other values appear
    // only when present.
    const props: RelationshipConstraintProps = { multiplicity: this.multiplicity.toString() };
    if (this.roleLabel !== undefined) props.roleLabel = this.roleLabel;
    props.polymorphic = this.polymorphic;
    if (this.abstractConstraint !== undefined) props.abstractConstraint = this.abstractConstraint.fullName;
    // An empty list is left out just like an undefined one.
    if (this._constraintClasses !== undefined && this._constraintClasses.length > 0)
      props.constraintClasses = this._constraintClasses.map(({ fullName }) => fullName);
    const customAttributes = serializeCustomAttributes(this.ownCustomAttributes);
    if (customAttributes !== undefined) props.customAttributes = customAttributes;
    return props;
  }

  /** A "Source" or "Target" element with one "Class" child per constraint class. */
  async toXml(document: XmlDocument): Promise<XmlElement> {
    const element = document.createElement(relationshipEndToString(this.relationshipEnd));
    element.setAttribute("multiplicity", this.multiplicity.toString());
    if (this.roleLabel !== undefined) element.setAttribute("roleLabel", this.roleLabel);
    element.setAttribute("polymorphic", String(this.polymorphic));
    if (this.abstractConstraint !== undefined)
      element.setAttribute("abstractConstraint", await createXmlTypedReference(this.schema, this.abstractConstraint));
    // Each reference is awaited before the next child is made, so the elements keep the order of
    // the list.
    for (const constraintClass of this._constraintClasses ?? []) {
      const child = element.appendChild(document.createElement("Class"));
      child.setAttribute("class", await createXmlTypedReference(this.schema, constraintClass));
    }
    if (this.ownCustomAttributes !== undefined)
      element.appendChild(await createCustomAttributesElement(this.ownCustomAttributes, document, this.schema));
    return element;
  }
}

function isConstraintClass(entoClass: EntoClass): boolean {
  // Compares the exact kind of the item, so each admissible kind has to be listed here.
  const type = entoClass.schemaItemType;
  return (
    type === SchemaItemType.EntityClass || type === SchemaItemType.Mixin || type === SchemaItemType.RelationshipClass
  );
}
