/*
 * Limits which priorities a project's dictionaries may have, and looks settings up in the project
 * before the application.
 */
import { hostState } from "#backend/state/hostState.ts";
import { type SettingEntry, SettingsImpl } from "#backend/workspace/SettingsImpl.ts";
import { SettingsPriority } from "#backend/workspace/SettingsPriority.ts";
import { DaxelSettingsError } from "#common/errors/DaxelSettingsError.ts";

/** The settings of a project, then those of the application. */
export class DaxelWorkspaceSettings extends SettingsImpl {
  protected override verifyPriority(priority: SettingsPriority): void {
    // The lower bound is excluded and the upper one included: `application` itself fails, `daxel`
    // passes.
    if (priority > SettingsPriority.application && priority <= SettingsPriority.daxel) return;
    DaxelSettingsError.throwError("invalid-priority", {
      message: `Settings with priority ${priority} cannot be added to an Daxel workspace.`,
    });
  }

  override *getSettingEntries(settingName: string): Iterable<SettingEntry> {
    yield* super.getSettingEntries(settingName);
    // Coming second, these entries are reached only by callers that read past the project's own.
    yield* hostState.appWorkspace?.settings.getSettingEntries(settingName) ?? [];
  }
}
