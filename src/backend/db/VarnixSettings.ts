/*
 * Chains a model's setting entries in front of the application workspace's, so a reader that stops
 * at the first entry gets the model's value.
 */
import { hostState } from "#backend/state/hostState.ts";
import { type SettingEntry, SettingsImpl } from "#backend/workspace/SettingsImpl.ts";
import { SettingsPriority } from "#backend/workspace/SettingsPriority.ts";

/** The settings that hold for one model: its own, then those of the application. */
export class VarnixSettings extends SettingsImpl {
  protected override verifyPriority(priority: SettingsPriority): void {
    if (priority <= SettingsPriority.application)
      throw new Error("Use VarnixHost.appSettings to access settings of priority 'application' or lower");
  }

  override *getSettingEntries(settingName: string): Iterable<SettingEntry> {
    yield* super.getSettingEntries(settingName);
    // Without an application workspace the fallback is an empty list, since `yield*` throws on
    // undefined.
    yield* hostState.appWorkspace?.settings.getSettingEntries(settingName) ?? [];
  }
}
