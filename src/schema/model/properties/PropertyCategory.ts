/*
 * Adds a numeric priority to the common schema item and carries it through reading and both
 * written forms. Each of these methods lets the base class do its part first and then handles the
 * priority.
 */
import { SchemaItemType } from "#schema/EntoObjects.ts";
import type { PropertyCategoryProps } from "#schema/json/SchemaProps.ts";
import { SchemaItem } from "#schema/model/SchemaItem.ts";
import type { XmlDocument, XmlElement } from "#schema/xml/XmlElement.ts";

/** A group under which properties are shown together; a higher priority comes first. */
export class PropertyCategory extends SchemaItem {
  static override get schemaItemType(): typeof SchemaItemType.PropertyCategory {
    return SchemaItemType.PropertyCategory;
  }

  readonly schemaItemType = SchemaItemType.PropertyCategory;
  /**
   * Stays 0 until the props give another value. As it is a number from the start, both forms write
   * it even when the props had none.
   */
  priority = 0;

  override fromJSONSync(props: PropertyCategoryProps): void {
    super.fromJSONSync(props);
    if (props.priority !== undefined) this.priority = props.priority;
  }

  override toJSON(standalone = false, includeSchemaVersion = false): PropertyCategoryProps {
    return { ...super.toJSON(standalone, includeSchemaVersion), priority: this.priority };
  }

  override async toXml(document: XmlDocument): Promise<XmlElement> {
    const element = await super.toXml(document);
    element.setAttribute("priority", String(this.priority));
    return element;
  }
}
