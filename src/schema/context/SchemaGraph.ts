import { EntoSchemaError, EntoSchemaStatus } from "#schema/EntoSchemaError.ts";
import type { Schema } from "#schema/Schema.ts";
import type { SchemaKey } from "#schema/SchemaKey.ts";
import type { SchemaContext } from "./SchemaContext.ts";
import type { SchemaInfo } from "./SchemaInfo.ts";

/** Which schema references which, starting from one of them. */
export class SchemaGraph {
  /** Each schema after those that were found to need it, by lower-case name. */
  private readonly schemas = new Map<string, SchemaInfo>();

  /** Follows the references through the context; what it does not know counts as without references. */
  static async generateGraph(schemaInfo: SchemaInfo, context: SchemaContext): Promise<SchemaGraph> {
    const graph = new SchemaGraph();
    graph.add(schemaInfo);
    for (const known of graph.schemas.values())
      for (const { schemaKey } of known.references) {
        if (graph.find(schemaKey) !== undefined) continue;
        const reference = await context.getSchemaInfo(schemaKey);
        if (reference !== undefined) graph.add(reference);
      }
    return graph;
  }

  static generateGraphSync(schema: Schema): SchemaGraph {
    const graph = new SchemaGraph();
    graph.add(schema);
    for (const known of graph.schemas.values())
      for (const reference of (known as Schema).references)
        if (graph.find(reference.schemaKey) === undefined) graph.add(reference);
    return graph;
  }

  /** Sorts schemas so that each comes after those that it references. */
  static buildDependencyOrderedSchemaInfoList<T extends SchemaInfo>(schemaInfos: readonly T[]): T[] {
    const graph = new SchemaGraph();
    for (const schemaInfo of schemaInfos) graph.add(schemaInfo);
    return graph.sort() as T[];
  }

  private add(schemaInfo: SchemaInfo): void {
    this.schemas.set(schemaInfo.schemaKey.name.toLowerCase(), schemaInfo);
  }

  private find(schemaKey: SchemaKey): SchemaInfo | undefined {
    return this.schemas.get(schemaKey.name.toLowerCase());
  }

  /** Fails with the names on the way round when a schema references itself, directly or through others. */
  throwIfCycles(): void {
    this.sort();
  }

  /** Every schema after those that it references. */
  private sort(): SchemaInfo[] {
    const sorted = new Set<SchemaInfo>();
    const path: SchemaInfo[] = [];
    const visit = (schemaInfo: SchemaInfo): void => {
      if (sorted.has(schemaInfo)) return;
      const start = path.indexOf(schemaInfo);
      if (start >= 0) throw createCycleError(path.slice(start));
      path.push(schemaInfo);
      for (const { schemaKey } of schemaInfo.references) {
        const reference = this.find(schemaKey);
        if (reference !== undefined) visit(reference);
      }
      path.pop();
      sorted.add(schemaInfo);
    };
    for (const schemaInfo of this.schemas.values()) visit(schemaInfo);
    return Array.from(sorted);
  }
}

/** Says which schemas lead round in a circle, each to the next and the last one to the first. */
export function createCycleError(cycle: readonly SchemaInfo[]): EntoSchemaError {
  const names = cycle.map(({ schemaKey }) => schemaKey.name);
  const links = names.map((name, index) => `${name} --> ${names[(index + 1) % names.length]}`);
  return new EntoSchemaError(
    EntoSchemaStatus.InvalidEntoJson,
    `Schema '${names[0]}' has reference cycles: '${links.join(", ")}'`,
  );
}
