import { parseSchemaItemType, type SchemaItemType } from "#schema/EntoObjects.ts";
import type { SchemaItemProps, SchemaProps } from "#schema/json/SchemaProps.ts";
import {
  ClassParser,
  CustomAttributeClassParser,
  MixinParser,
  RelationshipClassParser,
  SchemaItemParser,
} from "./SchemaItemParser.ts";

/** The document of a schema as queries answer it: its items are a list. */
export type QueriedSchema = Omit<SchemaProps, "items"> & { readonly items?: readonly SchemaItemProps[] };

const classParser = new ClassParser();
const otherParser = new SchemaItemParser();
const itemParsers: Readonly<Partial<Record<SchemaItemType, { parse(item: SchemaItemProps): SchemaItemProps }>>> = {
  EntityClass: classParser,
  StructClass: classParser,
  Mixin: new MixinParser(),
  CustomAttributeClass: new CustomAttributeClassParser(),
  RelationshipClass: new RelationshipClassParser(),
};

/** Turns what queries over the schema tables answer into the JSON form that schemas are read from. */
export const SchemaParser = {
  parse({ items, ...schema }: QueriedSchema): SchemaProps {
    if (items === undefined) return schema;
    return { ...schema, items: keyByName(SchemaParser.parseSchemaItems(items)) };
  },

  parseSchemaItems(items: readonly SchemaItemProps[]): SchemaItemProps[] {
    return items.map((item) => {
      const type = parseSchemaItemType(item.schemaItemType ?? "");
      return ((type && itemParsers[type]) ?? otherParser).parse(item);
    });
  },
};

/** The items as a schema's document holds them. */
export function keyByName(items: readonly SchemaItemProps[]): Record<string, SchemaItemProps> {
  return Object.fromEntries(items.map(({ name, ...item }) => [name, item]));
}
