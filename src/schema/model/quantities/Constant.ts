/*
 * Writes a constant to JSON and XML and tells constants from other schema items; reading the props
 * is left to the base class. Both forms use the raw numerator and denominator fields and not the
 * getters, so a value that was never set is not written as the getters' default.
 */
import { SchemaItemType } from "#schema/EntoObjects.ts";
import type { ConstantProps } from "#schema/json/SchemaProps.ts";
import { SchemaItem } from "#schema/model/SchemaItem.ts";
import type { XmlDocument, XmlElement } from "#schema/xml/XmlElement.ts";
import { createXmlTypedReference } from "#schema/xml/XmlSerializationUtils.ts";
import { DefinedItem } from "./DefinedItem.ts";

/** A number that units are defined with, such as pi. */
export class Constant extends DefinedItem {
  static override get schemaItemType(): typeof SchemaItemType.Constant {
    return SchemaItemType.Constant;
  }

  readonly schemaItemType = SchemaItemType.Constant;

  static isConstant(item: unknown): item is Constant {
    return SchemaItem.isSchemaItem(item) && item.schemaItemType === SchemaItemType.Constant;
  }

  override toJSON(standalone = false, includeSchemaVersion = false): ConstantProps {
    // The spread comes first, so the phenomenon and definition given here win over base entries
    // with the same keys.
    const props: ConstantProps = {
      ...super.toJSON(standalone, includeSchemaVersion),
      phenomenon: this.phenomenon?.fullName ?? "",
      definition: this.definition,
    };
    // A numerator given as 1 is written and one left out is not, although `numerator` returns 1
    // for both.
    if (this._numerator !== undefined) props.numerator = this._numerator;
    if (this._denominator !== undefined) props.denominator = this._denominator;
    return props;
  }

  override async toXml(document: XmlDocument): Promise<XmlElement> {
    const element = await super.toXml(document);
    element.setAttribute("phenomenon", await createXmlTypedReference(this.schema, this.phenomenon));
    element.setAttribute("definition", this.definition);
    if (this._numerator !== undefined) element.setAttribute("numerator", String(this._numerator));
    if (this._denominator !== undefined) element.setAttribute("denominator", String(this._denominator));
    return element;
  }
}
