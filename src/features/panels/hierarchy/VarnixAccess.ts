/*
 * Puts together, from one connection, the schema lookups, class inheritance checks and queries
 * that a tree works with. The inspector runs on the same schema provider that is spread into the
 * result, and the query executor is wrapped so that the limit given here applies to its queries.
 */
import { createVarnixKey } from "#features/presentation/access/createVarnixKey.ts";
import {
  createCachingEntoClassHierarchyInspector,
  type EntoClassHierarchyInspector,
} from "#features/presentation/access/EntoClassHierarchyInspector.ts";
import { createEntoSchemaProvider, type EntoSchemaProvider } from "#features/presentation/access/EntoSchemaProvider.ts";
import {
  createEntoSqlQueryExecutor,
  type EntoSqlQueryExecutor,
} from "#features/presentation/access/EntoSqlQueryExecutor.ts";
import type { VarnixConnection } from "#frontend/connection/VarnixConnection.ts";
import type { SchemaContext } from "#schema/context/SchemaContext.ts";
import { createLimitingEntoSqlQueryExecutor } from "./reading/createLimitingEntoSqlQueryExecutor.ts";

/** All that a tree needs of a model. Its queries have a limit. */
export interface VarnixAccess extends EntoSchemaProvider, EntoClassHierarchyInspector, EntoSqlQueryExecutor {
  readonly varnixKey: string;
}

export interface CreateVarnixAccessProps {
  readonly varnix: VarnixConnection;
  readonly getSchemaContext?: (varnix: VarnixConnection) => SchemaContext;
  /** How many nodes a level may have; 1000 unless given. */
  readonly hierarchyLevelSizeLimit?: number | "unbounded";
}

export function createVarnixAccess({
  varnix,
  getSchemaContext = ({ schemaContext }) => schemaContext,
  hierarchyLevelSizeLimit = 1000,
}: CreateVarnixAccessProps): VarnixAccess {
  // Handed over as a callback: this line itself doesn't ask for the schema context, the provider
  // decides when to.
  const schemaProvider = createEntoSchemaProvider(() => getSchemaContext(varnix));
  // Where two spread parts have a member of the same name, the later one wins, so their order
  // matters once a part gains members.
  return {
    varnixKey: createVarnixKey(varnix),
    ...schemaProvider,
    ...createCachingEntoClassHierarchyInspector({ schemaProvider, cacheSize: 100 }),
    ...createLimitingEntoSqlQueryExecutor(createEntoSqlQueryExecutor(varnix), hierarchyLevelSizeLimit),
  };
}
