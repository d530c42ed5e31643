import { createHash } from "node:crypto";
import { join } from "node:path";
import { CloudSqlite, type ContainerProps, type VersionedDbProps } from "#backend/workspace/cloud/CloudSqlite.ts";
import { CloudSqliteError } from "#common/errors/CloudSqliteError.ts";
import { WorkspaceDbImpl, type WorkspaceDbProps } from "./WorkspaceDbImpl.ts";
import { fullIdOf, type WorkspaceCloudContainer } from "./workspaceCloud.ts";

/** Workspace databases that lie together: in a container of the cloud, or in a local folder. */
export class WorkspaceContainer {
  readonly cloudContainer: WorkspaceCloudContainer | undefined;
  /** Where the files of its databases go. */
  readonly filesDir: string;
  private readonly folder: string;
  private readonly dbs = new Map<string, WorkspaceDbImpl>();
  private isClosed = false;

  /** `cloudContainer` is connected, and this object's own use of it; without one, the container is a local folder. */
  constructor(props: ContainerProps, containerDir: string, cloudContainer?: WorkspaceCloudContainer) {
    const { containerId } = props;
    if (!/^[a-z\d][\w-]*$/i.test(containerId))
      CloudSqliteError.throwError("invalid-name", { message: `"${containerId}" is no id of a container` });
    const ownFolder = () => join(".cloud", createHash("sha1").update(fullIdOf(props)).digest("hex"));
    this.cloudContainer = cloudContainer;
    this.folder = join(containerDir, cloudContainer ? ownFolder() : containerId);
    this.filesDir = join(this.folder, "Files");
  }

  /** Finds the version of a database that is meant. */
  resolveDbFileName({ dbName, version, includePrerelease }: VersionedDbProps): string {
    const { cloudContainer } = this;
    if (!cloudContainer) return join(this.folder, `${dbName}.db`);
    const isPlain = version === undefined && cloudContainer.queryDatabases(dbName).length > 0;
    return isPlain ? dbName : CloudSqlite.querySemverMatch(cloudContainer, { dbName, version, includePrerelease });
  }

  addWorkspaceDb(db: WorkspaceDbImpl): void {
    this.dbs.set(db.dbFileName, db);
  }

  getWorkspaceDb(props: WorkspaceDbProps): WorkspaceDbImpl {
    const { dbName = "workspace-db" } = props;
    CloudSqlite.validateDbName(dbName);
    return this.dbs.get(this.resolveDbFileName({ ...props, dbName })) ?? new WorkspaceDbImpl(props, this);
  }

  /** A second call does nothing. */
  close(): void {
    if (this.isClosed) return;
    this.isClosed = true;
    for (const db of this.dbs.values()) db.close();
    this.dbs.clear();
    this.cloudContainer?.sharedDisconnect();
  }
}
