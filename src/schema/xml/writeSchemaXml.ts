import type { Schema } from "#schema/Schema.ts";
import { XmlDocument } from "./XmlElement.ts";

/** The XML form of a schema, as a document of its own. */
export async function writeSchemaXml(schema: Schema): Promise<string> {
  const document = new XmlDocument();
  document.documentElement = await schema.toXml(document);
  return document.toString();
}
