import { hostState } from "#backend/state/hostState.ts";
import { CloudSqlite, type ContainerProps } from "#backend/workspace/cloud/CloudSqlite.ts";
import { DbAccess } from "#backend/workspace/cloud/DbAccess.ts";
import type { SettingsContainer } from "#common/host/Setting.ts";
import { SettingsPriority } from "./SettingsPriority.ts";
import type { SettingsSource } from "./WorkspaceImpl.ts";
import { WorkspaceSqliteDb } from "./WorkspaceSqliteDb.ts";

export const settingsWorkspaceDbName = "settings-db";
const containerType = "settings";

/** Changes the settings that the people of a project share. */
export class SettingsEditor extends DbAccess<WorkspaceSqliteDb> {
  private constructor(props: ContainerProps) {
    const { baseUri, containerId } = props;
    const tokenFn = () => CloudSqlite.requestToken({ baseUri, containerId, accessLevel: "write" });
    super({
      dbType: WorkspaceSqliteDb,
      props: { ...props, writeable: true, tokenFn },
      dbName: settingsWorkspaceDbName,
    });
  }

  /** Creates an editor for the settings of a project, which get a container if they have none yet. */
  static async constructForDaxel(daxelId: string): Promise<SettingsEditor> {
    const editor = await SettingsEditor.getForDaxel(daxelId);
    if (editor) return editor;
    const props = await DbAccess._createNewContainer({
      scope: { daxelId },
      metadata: { label: "Settings", containerType },
      dbType: WorkspaceSqliteDb,
      dbName: settingsWorkspaceDbName,
    });
    return new SettingsEditor(props);
  }

  /** `undefined` when the project has no settings of its own. */
  static async getForDaxel(daxelId: string): Promise<SettingsEditor | undefined> {
    const [props] = await queryContainers(daxelId);
    return props && new SettingsEditor(props);
  }

  /** Keeps a dictionary of settings, in place of the one with this name. Others see `user` meanwhile. */
  updateSettingsResource(name: string, settings: SettingsContainer, user?: string): Promise<void> {
    return this.withLockedDb({ operationName: "updateSettingsResource", user }, () =>
      this.db.updateSettingsResource(settings, name),
    );
  }

  /** Changes single settings of a dictionary, and leaves those of others as they are; `null` takes one away. */
  changeSettings(name: string, changes: SettingsContainer, user?: string): Promise<void> {
    return this.withLockedDb({ operationName: "changeSettings", user }, () =>
      this.db.changeSettings(changes, name, user),
    );
  }

  /** A dictionary that isn't there is no error. */
  removeString(name: string, user?: string): Promise<void> {
    return this.withLockedDb({ operationName: "removeString", user }, () => this.db.removeString(name));
  }
}

/** Where the settings of a project are; `undefined` when it has none of its own. */
export async function getDaxelSettingsSources(daxelId: string): Promise<SettingsSource[] | undefined> {
  const containers = await queryContainers(daxelId);
  if (containers.length === 0) return undefined;
  return containers.map((props) => ({ ...props, dbName: settingsWorkspaceDbName, priority: SettingsPriority.daxel }));
}

async function queryContainers(daxelId: string): Promise<ContainerProps[]> {
  const userToken = await hostState.getAccessToken();
  const places = await CloudSqlite.getBlobService().queryContainers({ daxelId, containerType, userToken });
  const containers = places.map(({ baseUri, containerId, provider }) => ({
    baseUri,
    containerId,
    storageType: provider,
  }));
  return containers.sort((a, b) => (a.containerId < b.containerId ? -1 : 1));
}
