import { join } from "node:path";
import { hostState } from "#backend/state/hostState.ts";
import { CloudSqlite, type ContainerProps } from "#backend/workspace/cloud/CloudSqlite.ts";
import { WorkspaceError } from "#common/errors/WorkspaceError.ts";
import { isSettingsContainer } from "#common/host/Setting.ts";
import { VarnixError } from "#common/VarnixError.ts";
import { VarnixStatus } from "#core/errors/VarnixStatus.ts";
import { Logger } from "#core/logging/Logger.ts";
import type { SettingsDictionaryImpl } from "./SettingsDictionaryImpl.ts";
import type { SettingsImpl } from "./SettingsImpl.ts";
import { SettingsPriority } from "./SettingsPriority.ts";
import { WorkspaceContainer } from "./WorkspaceContainer.ts";
import type { WorkspaceDbImpl, WorkspaceDbProps } from "./WorkspaceDbImpl.ts";
import {
  fullIdOf,
  getWorkspaceCloudContainer,
  makeWorkspaceCloudCache,
  type WorkspaceCloudCache,
} from "./workspaceCloud.ts";

export interface WorkspaceOpts {
  /** Where local containers are; "Workspace" in the host's cache folder, unless given. */
  readonly containerDir?: string;
  /** Files with settings for the application. */
  readonly settingsFiles?: string | readonly string[];
}

/** A database that couldn't be loaded. */
export type WorkspaceDbLoadError = Error & { wsDbProps?: WorkspaceDbProps };

/** Names dictionaries of settings in a workspace database. */
export interface SettingsSource extends WorkspaceDbProps {
  /** The text that holds the dictionary; without a name, each text of the database is one. */
  readonly resourceName?: string;
  /** The priority of a project's settings, unless given. */
  readonly priority?: SettingsPriority;
}

export type WorkspaceDbFilter = (props: WorkspaceDbProps, dictionary: SettingsDictionaryImpl) => boolean;

export type GetWorkspaceDbsArgs = (
  | { readonly settingName: string; readonly filter?: WorkspaceDbFilter }
  | { readonly dbs: readonly WorkspaceDbProps[] }
) & { readonly problems?: WorkspaceDbLoadError[] };

export const Workspace = {
  /** Called with failures that don't stop loading, unless the caller collects them. */
  exceptionDiagnosticFn: (error: unknown): void => Logger.logException("Backend.Workspace", error),
};

/** Settings, and the databases with resources that they name. */
export class WorkspaceImpl {
  readonly settings: SettingsImpl;
  /** Where the settings come from that `loadSettingsDictionary` has added. */
  settingsSources: readonly SettingsSource[] | undefined;
  private readonly givenContainerDir: string | undefined;
  private readonly containers = new Map<string, Promise<WorkspaceContainer>>();

  constructor(settings: SettingsImpl, { containerDir, settingsFiles = [] }: WorkspaceOpts = {}) {
    this.settings = settings;
    this.givenContainerDir = containerDir;
    for (const path of [settingsFiles].flat()) settings.addFile(path, SettingsPriority.application);
  }

  get containerDir(): string {
    if (this.givenContainerDir) return this.givenContainerDir;
    if (hostState.configuration) return join(hostState.cacheDir, "Workspace");
    throw new VarnixError(VarnixStatus.BadRequest, "The workspace has no folder: the host doesn't run");
  }

  /** Fails as busy when another process uses the same profile. */
  getCloudCache(): WorkspaceCloudCache {
    return makeWorkspaceCloudCache({ cacheName: "workspace", cacheSize: "20G" });
  }

  /** `undefined` when the container isn't loaded yet. */
  findContainer(props: Pick<ContainerProps, "baseUri" | "containerId">): Promise<WorkspaceContainer> | undefined {
    return this.containers.get(fullIdOf(props));
  }

  /** The container for properties that give access to it. */
  getContainer(props: ContainerProps): Promise<WorkspaceContainer> {
    const known = this.findContainer(props);
    if (known) return known;
    const fullId = fullIdOf(props);
    const container = this.openContainer(props);
    this.containers.set(fullId, container);
    // The next one who asks tries again.
    container.catch(() => this.containers.delete(fullId));
    return container;
  }

  private async openContainer(props: ContainerProps): Promise<WorkspaceContainer> {
    if (props.baseUri === "") return new WorkspaceContainer(props, this.containerDir);
    const cloudContainer = getWorkspaceCloudContainer(props, this.getCloudCache());
    await cloudContainer.sharedConnect();
    return new WorkspaceContainer(props, this.containerDir, cloudContainer);
  }

  /** The container for properties, with a token for reading if it takes one. */
  async getContainerAsync(props: WorkspaceDbProps | ContainerProps): Promise<WorkspaceContainer> {
    const { baseUri, containerId, storageType, isPublic, accessToken } = props;
    const place = { baseUri, containerId, storageType };
    if (accessToken || baseUri === "" || isPublic) return this.getContainer({ ...place, accessToken });
    const tokenFn = () => CloudSqlite.requestToken({ baseUri, containerId, accessLevel: "read" });
    return this.getContainer({ ...place, accessToken: await tokenFn(), tokenFn });
  }

  /** A database that is ready to be read. */
  async getWorkspaceDb(props: WorkspaceDbProps): Promise<WorkspaceDbImpl> {
    const container = await (this.findContainer(props) ?? this.getContainerAsync(props));
    const db = container.getWorkspaceDb(props);
    await db.load();
    return db;
  }

  /**
   * The databases that a setting names: those of the dictionary that wins or, where the schema of the setting says so,
   * of all dictionaries.
   */
  resolveWorkspaceDbSetting(settingName: string, filter: WorkspaceDbFilter = () => true): WorkspaceDbProps[] {
    const isCombined = hostState.settingsSchemas?.settingDefs.get(settingName)?.combineArray === true;
    const result: WorkspaceDbProps[] = [];
    for (const { value, dictionary } of this.settings.getSettingEntries(settingName)) {
      if (!Array.isArray(value)) throw new Error(`Setting ${settingName} of ${dictionary.props.name} is not an array`);
      result.push(...(value as WorkspaceDbProps[]).filter((props) => filter(props, dictionary)));
      if (!isCombined) break;
    }
    return result;
  }

  /** Loads databases, each once. One that can't be loaded is left out and told of in `problems`. */
  async getWorkspaceDbs(args: GetWorkspaceDbsArgs): Promise<WorkspaceDbImpl[]> {
    const list = "dbs" in args ? args.dbs : this.resolveWorkspaceDbSetting(args.settingName, args.filter);
    const result: WorkspaceDbImpl[] = [];
    for (const props of list)
      await collectProblem(props, args.problems, async () => {
        const db = await this.getWorkspaceDb(props);
        if (!result.some((other) => isSameDb(db, other))) result.push(db);
      });
    return result;
  }

  /**
   * Adds dictionaries from workspace databases to the settings. Those that can't be loaded are listed in `problems`.
   */
  async loadSettingsDictionary(
    sources: SettingsSource | readonly SettingsSource[],
    problems?: WorkspaceDbLoadError[],
  ): Promise<void> {
    for (const source of [sources].flat() as SettingsSource[])
      await collectProblem(source, problems, async () => {
        const db = await this.getWorkspaceDb(source);
        const names: string[] = [];
        if (source.resourceName !== undefined) names.push(source.resourceName);
        else db.queryResources({ callback: (found) => names.push(...found) });
        for (const name of names)
          await collectProblem(source, problems, async () => this.addSettingsResource(db, name, source.priority));
      });
  }

  private addSettingsResource(
    db: WorkspaceDbImpl,
    name: string,
    priority: SettingsPriority = SettingsPriority.daxel,
  ): void {
    const text =
      db.getString(name) ??
      WorkspaceError.throwError("no-resource", { message: `${db.dbName} has no settings "${name}"` });
    const settings: unknown = JSON.parse(text);
    if (!isSettingsContainer(settings)) throw new Error(`"${name}" of ${db.dbName} has no settings`);
    this.settings.addDictionary({ name, priority, source: join(db.container.filesDir, db.dbFileName) }, settings);
  }

  /** Lets go of all databases. */
  close(): void {
    for (const container of this.containers.values())
      container.then(
        (opened) => opened.close(),
        () => {},
      );
    this.containers.clear();
  }
}

/** Two workspaces have an object each for a database in a container that they share. */
function isSameDb(a: WorkspaceDbImpl, b: WorkspaceDbImpl): boolean {
  const { cloudContainer } = a.container;
  return (
    a === b || (!!cloudContainer && cloudContainer === b.container.cloudContainer && a.dbFileName === b.dbFileName)
  );
}

async function collectProblem(
  props: WorkspaceDbProps,
  problems: WorkspaceDbLoadError[] | undefined,
  load: () => Promise<void>,
): Promise<void> {
  try {
    await load();
  } catch (cause) {
    const error: WorkspaceDbLoadError = cause instanceof Error ? cause : new Error(String(cause));
    // The members of an error are logged with it.
    const { accessToken: _, ...shown } = props;
    error.wsDbProps = shown;
    if (problems) problems.push(error);
    else Workspace.exceptionDiagnosticFn(error);
  }
}

/** Makes one error of all that went wrong. `context` says what was being done. */
export function throwWorkspaceDbLoadErrors(context: string, problems: readonly WorkspaceDbLoadError[]): never {
  const lines = problems.map(({ message, wsDbProps }) => `${wsDbProps?.containerId ?? "?"}: ${message}`);
  return WorkspaceError.throwError("load-errors", { message: `Error ${context}:\n${lines.join("\n")}` });
}
