import { SettingsImpl } from "#backend/workspace/SettingsImpl.ts";
import { SettingsPriority } from "#backend/workspace/SettingsPriority.ts";
import type { SettingsSchemasImpl } from "#backend/workspace/SettingsSchemasImpl.ts";

/** The settings of the application, which hold wherever no project and no model has others. */
export class ApplicationSettings extends SettingsImpl {
  private readonly schemas: SettingsSchemasImpl;
  private readonly removeListener: () => void;

  constructor(schemas: SettingsSchemasImpl) {
    super();
    this.schemas = schemas;
    this.removeListener = schemas.onSchemaChanged.addListener(() => this.updateDefaults());
    this.updateDefaults();
  }

  protected override verifyPriority(priority: SettingsPriority): void {
    if (priority > SettingsPriority.application) throw new Error("Use VarnixSettings");
  }

  /** Takes the defaults of the settings schemas for settings without a value. An empty default counts as none. */
  updateDefaults(): void {
    const defaults = Array.from(this.schemas.settingDefs, ([name, definition]) => [name, definition.default] as const);
    this.addDictionary({ name: "_default_", priority: 0 }, Object.fromEntries(defaults.filter(([, value]) => value)));
  }

  close(): void {
    this.removeListener();
  }
}
