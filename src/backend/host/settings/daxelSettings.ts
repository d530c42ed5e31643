import { hostState } from "#backend/state/hostState.ts";
import { getDaxelSettingsSources, SettingsEditor } from "#backend/workspace/SettingsEditor.ts";
import {
  type SettingsSource,
  throwWorkspaceDbLoadErrors,
  type WorkspaceDbLoadError,
  WorkspaceImpl,
} from "#backend/workspace/WorkspaceImpl.ts";
import type { SettingsContainer } from "#common/host/Setting.ts";
import { DaxelWorkspaceSettings } from "./DaxelWorkspaceSettings.ts";

/**
 * A workspace with the settings of a project, or with those that `args` names. The caller closes it. Fails when any of
 * them can't be loaded.
 */
export async function getDaxelWorkspace(
  args: string | SettingsSource | readonly SettingsSource[],
): Promise<WorkspaceImpl> {
  const workspace = new WorkspaceImpl(new DaxelWorkspaceSettings());
  try {
    const found = typeof args === "string" ? await getDaxelSettingsSources(args) : args;
    if (!found) return workspace;
    const sources = [found].flat() as SettingsSource[];
    workspace.settingsSources = sources;
    const problems: WorkspaceDbLoadError[] = [];
    await workspace.loadSettingsDictionary(sources, problems);
    if (problems.length === 0) return workspace;
    const label = typeof args === "string" ? `Daxel '${args}'` : "the supplied settings workspace db properties";
    return throwWorkspaceDbLoadErrors(`attempting to load workspace settings for ${label}`, problems);
  } catch (error) {
    workspace.close();
    throw error;
  }
}

/** Keeps settings for the people of a project, in place of those of the same name. */
export async function saveSettingDictionary(daxelId: string, name: string, settings: SettingsContainer): Promise<void> {
  const editor = await SettingsEditor.constructForDaxel(daxelId);
  await editing(editor, () => editor.updateSettingsResource(name, settings, hostState.userMoniker));
}

/** Changes single settings of the people of a project; `null` takes one away. Others see `user` as the person who did it. */
export async function changeSettings(
  daxelId: string,
  name: string,
  changes: SettingsContainer,
  user?: string,
): Promise<void> {
  const editor = await SettingsEditor.constructForDaxel(daxelId);
  await editing(editor, () => editor.changeSettings(name, changes, user));
}

/** Does nothing when the project has no settings. */
export async function deleteSettingDictionary(daxelId: string, name: string): Promise<void> {
  const editor = await SettingsEditor.getForDaxel(daxelId);
  if (editor) await editing(editor, () => editor.removeString(name, hostState.userMoniker));
}

async function editing(editor: SettingsEditor, edit: () => Promise<void>): Promise<void> {
  try {
    await edit();
  } finally {
    await editor.close();
  }
}
