/*
 * Adds one thing to what an EntoClass holds: the containers that attributes of this type may go
 * on, kept in `appliesTo`. Reading parses that value from text, and both the JSON and the XML
 * output turn it back into text with the same function. Each of the three lets the base class do
 * its part first.
 */
import {
  CustomAttributeContainerType,
  containerTypeToString,
  parseCustomAttributeContainerType,
  SchemaItemType,
} from "#schema/EntoObjects.ts";
import { EntoSchemaError, EntoSchemaStatus } from "#schema/EntoSchemaError.ts";
import type { CustomAttributeClassProps } from "#schema/json/SchemaProps.ts";
import type { XmlDocument, XmlElement } from "#schema/xml/XmlElement.ts";
import { EntoClass } from "./EntoClass.ts";

/** The type of custom attributes: which properties they have, and what they can be applied to. */
export class CustomAttributeClass extends EntoClass {
  static override get schemaItemType(): typeof SchemaItemType.CustomAttributeClass {
    return SchemaItemType.CustomAttributeClass;
  }

  readonly schemaItemType = SchemaItemType.CustomAttributeClass;
  appliesTo: CustomAttributeContainerType = CustomAttributeContainerType.Any;

  static isCustomAttributeClass(item: unknown): item is CustomAttributeClass {
    return EntoClass.isEntoClass(item) && item.schemaItemType === SchemaItemType.CustomAttributeClass;
  }

  override fromJSONSync(props: CustomAttributeClassProps): void {
    super.fromJSONSync(props);
    // A missing value takes the same path as an unknown one: the parser alone decides, and
    // `undefined` from it is an error. The throw comes before the assignment, so a failed read
    // keeps the former `appliesTo`, though what the base class took over stays.
    const appliesTo = parseCustomAttributeContainerType(props.appliesTo ?? "");
    if (appliesTo === undefined)
      throw new EntoSchemaError(
        EntoSchemaStatus.InvalidEntoJson,
        `The CustomAttributeClass ${this.fullName} has an invalid 'appliesTo' attribute, "${props.appliesTo ?? ""}".`,
      );
    this.appliesTo = appliesTo;
  }

  override toJSON(standalone = false, includeSchemaVersion = false): CustomAttributeClassProps {
    // Written in every case, even when it is still the default `Any`.
    return {
      ...super.toJSON(standalone, includeSchemaVersion),
      appliesTo: containerTypeToString(this.appliesTo),
    };
  }

  override async toXml(document: XmlDocument): Promise<XmlElement> {
    const element = await super.toXml(document);
    element.setAttribute("appliesTo", containerTypeToString(this.appliesTo));
    return element;
  }
}
