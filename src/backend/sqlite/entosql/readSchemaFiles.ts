import { readFileSync } from "node:fs";
import { VarnixError } from "#common/VarnixError.ts";
import { utf8ToString } from "#core/bytes/utf8ToString.ts";
import { VarnixStatus } from "#core/errors/VarnixStatus.ts";
import { SchemaContext } from "#schema/context/SchemaContext.ts";
import type { SchemaProps } from "#schema/json/SchemaProps.ts";
import { SchemaJsonLocater } from "#schema/locating/SchemaJsonLocater.ts";
import { readSchemaXml } from "#schema/reading/readSchemaXml.ts";
import { Schema } from "#schema/Schema.ts";
import { parseXml } from "#schema/xml/parseXml.ts";

/** Returns the document of a schema that is known already; `undefined` for others. */
type FindSchema = (schemaName: string) => SchemaProps | undefined;

/**
 * Reads schema documents, each as XML or JSON. They may refer to each other in any order, and to schemas that
 * `findKnown` has.
 */
export function readSchemaFiles(paths: readonly string[], findKnown: FindSchema): SchemaProps[] {
  /** Keyed by name in lower case. XML text is parsed, and JSON checked, when it is first asked for. */
  const documents = new Map<string, string | SchemaProps>();
  const done = new Map<string, SchemaProps>();
  for (const path of paths) {
    const { name, document } = readDocument(path);
    const key = name.toLowerCase();
    if (documents.has(key))
      throw new VarnixError(VarnixStatus.DuplicateName, `There is another ${name} than in ${path}`);
    documents.set(key, document);
  }
  const find: FindSchema = (schemaName) => {
    const key = schemaName.toLowerCase();
    const document = documents.get(key);
    if (document === undefined) return done.get(key) ?? findKnown(schemaName);
    // One that refers to itself by way of others is not to be found meanwhile.
    documents.delete(key);
    const context = new SchemaContext();
    context.addLocater(new SchemaJsonLocater(find));
    const isXml = typeof document === "string";
    const schema = isXml ? readSchemaXml(document, context) : Schema.fromJsonSync(document, context);
    const props = isXml ? schema.toJSON() : document;
    done.set(key, props);
    return props;
  };
  return [...documents.keys()].map(find).filter((schema) => schema !== undefined);
}

function readDocument(path: string): { readonly name: string; readonly document: string | SchemaProps } {
  const bytes = readFileSync(path);
  const text = bytes[0] === 0xff && bytes[1] === 0xfe ? bytes.toString("utf16le") : utf8ToString(bytes);
  if (text === undefined) throw new VarnixError(VarnixStatus.BadArg, `${path} is not saved as UTF-8`);
  try {
    if (/^\uFEFF?\s*</.test(text))
      return { name: parseXml(text).documentElement?.getAttribute("schemaName") ?? "", document: text };
    const document: SchemaProps = JSON.parse(text);
    return { name: String(document.name), document };
  } catch (error) {
    throw new VarnixError(
      VarnixStatus.BadArg,
      `${path} holds no schema: ${error instanceof Error ? error.message : ""}`,
    );
  }
}
