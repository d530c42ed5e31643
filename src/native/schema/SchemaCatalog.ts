import { parseSchemaItemType, SchemaItemType } from "#schema/EntoObjects.ts";
import { EntoSchemaError, EntoSchemaStatus } from "#schema/EntoSchemaError.ts";
import type { ClassProps, EntityClassProps, SchemaItemProps, SchemaProps } from "#schema/json/SchemaProps.ts";

/** One item of a schema document. */
export interface CatalogItem<T extends SchemaItemProps = SchemaItemProps> {
  readonly schema: SchemaProps;
  readonly name: string;
  /** "Schema.Item". */
  readonly fullName: string;
  readonly type: SchemaItemType;
  readonly props: T;
}
export type CatalogClass = CatalogItem<ClassProps>;

const classTypes = new Set<SchemaItemType>([
  SchemaItemType.EntityClass,
  SchemaItemType.Mixin,
  SchemaItemType.StructClass,
  SchemaItemType.CustomAttributeClass,
  SchemaItemType.RelationshipClass,
]);

/** Schema documents by name and their items by full name, without regard to case: what an import works on. */
export class SchemaCatalog {
  private readonly schemas = new Map<string, SchemaProps>();
  private readonly items = new Map<string, CatalogItem>();

  /** Adds a schema; one of the same name is replaced, items and all. */
  add(schema: SchemaProps): void {
    const key = schema.name.toLowerCase();
    for (const item of this.itemsOf(key)) this.items.delete(item.fullName.toLowerCase());
    this.schemas.set(key, schema);
    for (const [name, props] of Object.entries(schema.items ?? {})) {
      const fullName = `${schema.name}.${name}`;
      const type = parseSchemaItemType(props.schemaItemType ?? "");
      if (type === undefined)
        throw new EntoSchemaError(
          EntoSchemaStatus.InvalidSchemaItemType,
          `${fullName} has the unknown item type "${props.schemaItemType}"`,
        );
      if (this.items.has(fullName.toLowerCase()))
        throw new EntoSchemaError(EntoSchemaStatus.DuplicateItem, `${fullName} is there twice`);
      this.items.set(fullName.toLowerCase(), { schema, name, fullName, type, props });
    }
  }

  findSchema(name: string): SchemaProps | undefined {
    return this.schemas.get(name.toLowerCase());
  }

  allSchemas(): Iterable<SchemaProps> {
    return this.schemas.values();
  }

  *itemsOf(schemaName: string): Iterable<CatalogItem> {
    const schema = this.findSchema(schemaName);
    for (const name of Object.keys(schema?.items ?? {})) {
      const item = this.find(`${schemaName}.${name}`);
      if (item) yield item;
    }
  }

  find(fullName: string): CatalogItem | undefined {
    return this.items.get(fullName.replace(":", ".").toLowerCase());
  }

  findClass(fullName: string): CatalogClass | undefined {
    const item = this.find(fullName);
    return item && isClass(item) ? item : undefined;
  }

  baseOf(item: CatalogClass): CatalogClass | undefined {
    return item.props.baseClass === undefined ? undefined : this.findClass(item.props.baseClass);
  }

  /** The class itself, then what it derives from, nearest first, without mixins. */
  *lineOf(item: CatalogClass): Iterable<CatalogClass> {
    for (let next: CatalogClass | undefined = item; next; next = this.baseOf(next)) yield next;
  }

  /** The mixins that a class itself takes on, each before the ones that it derives from. */
  *mixinsOf(item: CatalogClass): Iterable<CatalogClass> {
    for (const name of (item.props as EntityClassProps).mixins ?? []) {
      const mixin = this.findClass(name);
      if (mixin) yield* this.lineOf(mixin);
    }
  }

  derivesFrom(item: CatalogClass, ancestor: CatalogClass): boolean {
    for (const next of this.lineOf(item)) if (next === ancestor) return true;
    return false;
  }
}

export function isClass(item: CatalogItem): item is CatalogClass {
  return classTypes.has(item.type);
}
