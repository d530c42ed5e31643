/*
 * Binds the `ViewDb` database type to cloud containers. One constant gives the type and database
 * name to opening, creating and emptying, so the three agree on where the views are.
 */
import type { VarnixDb } from "#backend/db/VarnixDb.ts";
import type { ContainerProps } from "#backend/workspace/cloud/CloudSqlite.ts";
import { type CreateContainerArgs, DbAccess } from "#backend/workspace/cloud/DbAccess.ts";
import { defaultViewGroupId, tableName, ViewDb } from "./ViewDb.ts";

const database = { dbType: ViewDb, dbName: ViewDb.defaultDbName } as const;

/** The shared views in one container. */
class CloudAccess extends DbAccess<ViewDb> {
  constructor(props: ContainerProps & { readonly varnix: VarnixDb }) {
    super({ ...database, props });
    this.db.varnix = props.varnix;
  }

  /** Makes a container without views. */
  static createNewContainer({ scope, metadata }: CreateContainerArgs): Promise<ContainerProps> {
    // The type comes after the spread, so it wins over a `containerType` in the caller's metadata.
    const typed = { ...metadata, containerType: "viewstore" };
    return DbAccess._createNewContainer({ scope, metadata: typed, ...database });
  }

  /** Empties a container. */
  static initializeDb(props: ContainerProps): Promise<void> {
    return DbAccess._initializeDb({ ...database, props });
  }
}

export const ViewStore = { ViewDb, CloudAccess, tableName, defaultViewGroupId } as const;
export type ViewStoreAccess = CloudAccess;
