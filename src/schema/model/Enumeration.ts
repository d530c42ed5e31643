/*
 * Models an enumeration whose values are all whole numbers or all strings, and reads and writes it
 * as JSON and writes it as XML. Enumerators enter through `addEnumerator`, which checks them
 * against the list so far and against `type`; reading JSON takes the same path. Both written forms
 * keep the order in which enumerators were added.
 */
import { PrimitiveType, parsePrimitiveType, primitiveTypeToString, SchemaItemType } from "#schema/EntoObjects.ts";
import { EntoSchemaError, EntoSchemaStatus } from "#schema/EntoSchemaError.ts";
import type { EnumerationProps, EnumeratorProps } from "#schema/json/SchemaProps.ts";
import type { Schema } from "#schema/Schema.ts";
import type { XmlDocument, XmlElement } from "#schema/xml/XmlElement.ts";
import { SchemaItem } from "./SchemaItem.ts";

export type Enumerator = Readonly<EnumeratorProps>;
export type EnumerationType = typeof PrimitiveType.Integer | typeof PrimitiveType.String;

/** A list of named values, all of them whole numbers or all of them texts. */
export class Enumeration extends SchemaItem {
  static override get schemaItemType(): typeof SchemaItemType.Enumeration {
    return SchemaItemType.Enumeration;
  }

  /**
   * The type stands on the instance as well as on the class: `isEnumeration` reads it from an
   * item, while the static getter serves code that has only the class.
   */
  readonly schemaItemType = SchemaItemType.Enumeration;
  /**
   * `addEnumerator` goes by the type at the moment of the call and does not look at earlier
   * entries again, so set it before adding any.
   */
  type: EnumerationType;
  /** Whether only the listed values are allowed. */
  isStrict: boolean;
  private readonly _enumerators: Enumerator[] = [];

  constructor(schema: Schema, name: string, type: EnumerationType = PrimitiveType.Integer, isStrict = true) {
    super(schema, name);
    this.type = type;
    this.isStrict = isStrict;
  }

  static isEnumeration(item: unknown): item is Enumeration {
    return SchemaItem.isSchemaItem(item) && item.schemaItemType === SchemaItemType.Enumeration;
  }

  get enumerators(): readonly Enumerator[] {
    return this._enumerators;
  }

  isInt(): boolean {
    return this.type === PrimitiveType.Integer;
  }

  isString(): boolean {
    return this.type === PrimitiveType.String;
  }

  /** Fails when an enumerator of that name, in any case, or of that value exists. */
  findDuplicateEnumerators(name: string, value: string | number): void {
    // Names are compared in lower case, so `tar` collides with `Tar`. Values are compared strictly
    // and as they are.
    const lowerCaseName = name.toLowerCase();
    for (const enumerator of this._enumerators) {
      if (enumerator.name.toLowerCase() === lowerCaseName) throw this.duplicate("name", name);
      if (enumerator.value === value) throw this.duplicate("value", value);
    }
  }

  private duplicate(attribute: string, culprit: string | number): EntoSchemaError {
    return new EntoSchemaError(
      EntoSchemaStatus.InvalidEntoJson,
      `The Enumeration ${this.name} has a duplicate Enumerator with ${attribute} '${culprit}'.`,
    );
  }

  /**
   * Every check comes before the push, so an enumerator that is refused leaves the list as it was.
   */
  addEnumerator(enumerator: Enumerator): void {
    this.findDuplicateEnumerators(enumerator.name, enumerator.value);
    // `Number.isInteger` converts nothing: in an integer enumeration both 1.5 and the text "1" are
    // refused, and in a string enumeration the number 1 is.
    const isRightType = this.isString() ? typeof enumerator.value === "string" : Number.isInteger(enumerator.value);
    if (!isRightType)
      throw new EntoSchemaError(
        EntoSchemaStatus.InvalidEntoJson,
        `The Enumerator ${enumerator.name} of the Enumeration ${this.name} has the value ${JSON.stringify(enumerator.value)}, which is not of the enumeration's type.`,
      );
    this._enumerators.push(enumerator);
  }

  override fromJSONSync(props: EnumerationProps): void {
    super.fromJSONSync(props);
    // The type has to be set before the enumerators are added, or string values would be tested
    // against the integer default. A missing `type` or `isStrict` keeps what the constructor set.
    if (props.type !== undefined) this.type = this.parseType(props.type);
    if (props.isStrict !== undefined) this.isStrict = props.isStrict;
    // An absent label or description gets no key at all, so the copies that `toJSON` makes have
    // none either. When one enumerator fails, those before it stay added.
    for (const { name, value, label, description } of props.enumerators ?? [])
      this.addEnumerator({
        name,
        value,
        ...(label !== undefined && { label }),
        ...(description !== undefined && { description }),
      });
  }

  private parseType(text: string): EnumerationType {
    const type = parsePrimitiveType(text);
    // Other primitive types, such as a double, are known to the parser but can't back an
    // enumeration, so they fail like unknown text.
    if (type !== PrimitiveType.Integer && type !== PrimitiveType.String)
      throw new EntoSchemaError(
        EntoSchemaStatus.InvalidEntoJson,
        `The Enumeration ${this.name} has an invalid 'type' attribute, "${text}": it should be "int" or "string".`,
      );
    return type;
  }

  /**
   * Each enumerator is copied, so changing the result does not reach the enumeration.
   */
  override toJSON(standalone = false, includeSchemaVersion = false): EnumerationProps {
    return {
      ...super.toJSON(standalone, includeSchemaVersion),
      type: this.isInt() ? "int" : "string",
      isStrict: this.isStrict,
      enumerators: this._enumerators.map((enumerator) => ({ ...enumerator })),
    };
  }

  override async toXml(document: XmlDocument): Promise<XmlElement> {
    const element = await super.toXml(document);
    element.setAttribute("backingTypeName", primitiveTypeToString(this.type));
    element.setAttribute("isStrict", String(this.isStrict));
    // Attributes are text, so the value 0 is written as "0". Labels and descriptions are tested
    // for `undefined` and not for being falsy, which keeps empty ones in the XML.
    for (const { name, value, label, description } of this._enumerators) {
      const child = element.appendChild(document.createElement("EntoEnumerator"));
      child.setAttribute("name", name);
      child.setAttribute("value", String(value));
      if (label !== undefined) child.setAttribute("displayLabel", label);
      if (description !== undefined) child.setAttribute("description", description);
    }
    return element;
  }
}
