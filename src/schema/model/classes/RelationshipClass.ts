/*
 * Adds to the common class a strength, a direction and two constraints, one for each end. The
 * constraints are created with the class and live as long as it does; they reach the schema and
 * their full name through it. Reading here covers the strength and direction only, so the caller
 * has to pass the props of each end to `source` and `target` as well. Writing, in contrast, covers
 * both ends in one call.
 */
import {
  EntoClassModifier,
  parseStrength,
  parseStrengthDirection,
  RelationshipEnd,
  SchemaItemType,
  StrengthDirection,
  StrengthType,
  strengthDirectionToString,
  strengthToString,
} from "#schema/EntoObjects.ts";
import { EntoSchemaError, EntoSchemaStatus } from "#schema/EntoSchemaError.ts";
import type { RelationshipClassProps } from "#schema/json/SchemaProps.ts";
import type { Schema } from "#schema/Schema.ts";
import type { XmlDocument, XmlElement } from "#schema/xml/XmlElement.ts";
import { EntoClass } from "./EntoClass.ts";
import { RelationshipConstraint } from "./RelationshipConstraint.ts";

/** A class whose instances relate an instance at the source to one at the target. */
export class RelationshipClass extends EntoClass {
  static override get schemaItemType(): typeof SchemaItemType.RelationshipClass {
    return SchemaItemType.RelationshipClass;
  }

  readonly schemaItemType = SchemaItemType.RelationshipClass;
  /**
   * This default and the next one stay in force when the props leave the attribute out.
   */
  strength: StrengthType = StrengthType.Referencing;
  strengthDirection: StrengthDirection = StrengthDirection.Forward;
  readonly source: RelationshipConstraint;
  readonly target: RelationshipConstraint;

  constructor(schema: Schema, name: string, modifier: EntoClassModifier = EntoClassModifier.None) {
    super(schema, name, modifier);
    // The field defaults are already set at this point, as they are applied right after `super`
    // returns. The constraint just stores the reference to this class.
    this.source = new RelationshipConstraint(this, RelationshipEnd.Source);
    this.target = new RelationshipConstraint(this, RelationshipEnd.Target);
  }

  static isRelationshipClass(item: unknown): item is RelationshipClass {
    return EntoClass.isEntoClass(item) && item.schemaItemType === SchemaItemType.RelationshipClass;
  }

  /** Takes over what the props say, except for the constraints: `source` and `target` read their own. */
  override fromJSONSync(props: RelationshipClassProps): void {
    // Modifier and base class are taken over before the strength is parsed, so a bad strength
    // throws with those already changed.
    super.fromJSONSync(props);
    if (props.strength !== undefined) {
      const strength = parseStrength(props.strength);
      if (strength === undefined) throw this.invalid("strength", props.strength, EntoSchemaStatus.InvalidStrength);
      this.strength = strength;
    }
    if (props.strengthDirection !== undefined) {
      const direction = parseStrengthDirection(props.strengthDirection);
      // Compared with undefined instead of tested for truth, so that a falsy enum value would
      // still be accepted.
      if (direction === undefined)
        throw this.invalid("strengthDirection", props.strengthDirection, EntoSchemaStatus.InvalidStrengthDirection);
      this.strengthDirection = direction;
    }
  }

  /**
   * Returns the error and leaves the `throw` to the caller, which lets the compiler see that the
   * parsed value is defined afterwards.
   */
  private invalid(attribute: string, text: string, status: EntoSchemaStatus): EntoSchemaError {
    return new EntoSchemaError(
      status,
      `The RelationshipClass ${this.fullName} has an invalid '${attribute}' attribute, "${text}".`,
    );
  }

  /**
   * Here None is written too, whereas the general rule in EntoClass leaves it out.
   */
  protected override get writesModifier(): boolean {
    return true;
  }

  override toJSON(standalone = false, includeSchemaVersion = false): RelationshipClassProps {
    return {
      ...super.toJSON(standalone, includeSchemaVersion),
      strength: strengthToString(this.strength),
      strengthDirection: strengthDirectionToString(this.strengthDirection),
      source: this.source.toJSON(),
      target: this.target.toJSON(),
    };
  }

  override async toXml(document: XmlDocument): Promise<XmlElement> {
    const element = await super.toXml(document);
    element.setAttribute("strength", strengthToString(this.strength));
    element.setAttribute("strengthDirection", strengthDirectionToString(this.strengthDirection));
    // The ends follow the base class, properties and custom attributes that the inherited method
    // appended. Awaiting one after the other keeps source before target.
    element.appendChild(await this.source.toXml(document));
    element.appendChild(await this.target.toXml(document));
    return element;
  }
}
