/*
 * Models what units measure, as a schema item with a single value of its own, the definition. The
 * text passes unchanged from the props to the field and from there to JSON or XML; nothing here
 * parses it or looks up the phenomena it names.
 */
import { SchemaItemType } from "#schema/EntoObjects.ts";
import type { PhenomenonProps } from "#schema/json/SchemaProps.ts";
import { SchemaItem } from "#schema/model/SchemaItem.ts";
import type { XmlDocument, XmlElement } from "#schema/xml/XmlElement.ts";

/** What a unit measures, such as length; units of one phenomenon convert into each other. */
export class Phenomenon extends SchemaItem {
  static override get schemaItemType(): typeof SchemaItemType.Phenomenon {
    return SchemaItemType.Phenomenon;
  }

  readonly schemaItemType = SchemaItemType.Phenomenon;
  /** The phenomena that it is made of: "LENGTH*TIME(-1)". */
  definition = "";

  static isPhenomenon(item: unknown): item is Phenomenon {
    return SchemaItem.isSchemaItem(item) && item.schemaItemType === SchemaItemType.Phenomenon;
  }

  override fromJSONSync(props: PhenomenonProps): void {
    super.fromJSONSync(props);
    this.definition = props.definition;
  }

  /**
   * The definition comes after the spread, so it would win over a key of the same name from the
   * base class.
   */
  override toJSON(standalone = false, includeSchemaVersion = false): PhenomenonProps {
    return { ...super.toJSON(standalone, includeSchemaVersion), definition: this.definition };
  }

  override async toXml(document: XmlDocument): Promise<XmlElement> {
    const element = await super.toXml(document);
    element.setAttribute("definition", this.definition);
    return element;
  }
}
