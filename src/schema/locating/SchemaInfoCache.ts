import type { SchemaContext } from "#schema/context/SchemaContext.ts";
import type { SchemaInfo } from "#schema/context/SchemaInfo.ts";
import type { SchemaKey, SchemaMatchType } from "#schema/SchemaKey.ts";

/** What one locater knows of the schemas that it has, for each context that asks: loaded once, and kept as long as that. */
export class SchemaInfoCache {
  private readonly load: (context: SchemaContext) => Promise<Iterable<SchemaInfo>>;
  private readonly schemaInfos = new WeakMap<SchemaContext, Promise<SchemaInfo[]>>();

  constructor(load: (context: SchemaContext) => Promise<Iterable<SchemaInfo>>) {
    this.load = load;
  }

  getSchemasByContext(context: SchemaContext): Promise<readonly SchemaInfo[]> {
    let loading = this.schemaInfos.get(context);
    if (loading === undefined) {
      loading = this.load(context).then((schemaInfos) => Array.from(schemaInfos));
      this.schemaInfos.set(context, loading);
      // A list that could not be loaded is asked for again.
      loading.catch(() => this.schemaInfos.delete(context));
    }
    return loading;
  }

  async lookup(
    schemaKey: SchemaKey,
    matchType: SchemaMatchType,
    context: SchemaContext,
  ): Promise<SchemaInfo | undefined> {
    const schemaInfos = await this.getSchemasByContext(context);
    return schemaInfos.find((schemaInfo) => schemaKey.matches(schemaInfo.schemaKey, matchType));
  }

  /** Forgets the schema of that very name. */
  remove(schemaKey: SchemaKey, context: SchemaContext): void {
    this.schemaInfos.get(context)?.then(
      (schemaInfos) => {
        const index = schemaInfos.findIndex((schemaInfo) => schemaInfo.schemaKey.name === schemaKey.name);
        if (index >= 0) schemaInfos.splice(index, 1);
      },
      () => {},
    );
  }
}
