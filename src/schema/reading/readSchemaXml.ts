import type { SchemaContext } from "#schema/context/SchemaContext.ts";
import { Schema } from "#schema/Schema.ts";
import { parseXml } from "#schema/xml/parseXml.ts";
import { SchemaReadHelper } from "./SchemaReadHelper.ts";
import { XmlParser } from "./XmlParser.ts";

/**
 * Reads a schema from its XML form into a context, which has to find the schemas that it refers to at once.
 * Whatever is wrong is said with its line and column, and leaves the context as it was.
 */
export function readSchemaXml(text: string, context: SchemaContext): Schema {
  return new SchemaReadHelper(XmlParser, context).readSchemaSync(new Schema(context), parseXml(text));
}
