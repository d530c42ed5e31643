import type {
  DialogItem,
  DialogItemValue,
  DialogProperty,
  DialogPropertySyncItem,
} from "#frontend/property/DialogItem.ts";
import { Tool } from "./Tool.ts";
import { ToolServices } from "./ToolServices.ts";

type SettingValue = number | string | boolean | Date;
export type ToolSettingProperty = DialogProperty<SettingValue>;

/** The part of an interactive tool that has settings, which people change on the screen while the tool runs. */
export abstract class SettingsTool extends Tool {
  /** Keyed by name. `undefined` for a tool without settings, and before they are first asked for. */
  toolSettingProperties: Map<string, ToolSettingProperty> | undefined;

  /** Returns what the screen shows as the tool's settings; `undefined` for none. */
  supplyToolSettingsProperties(): DialogItem[] | undefined {
    return undefined;
  }

  /** Takes a value that people have entered. Resolves to whether the tool took it. */
  async applyToolSettingPropertyChange(_change: DialogPropertySyncItem): Promise<boolean> {
    return true;
  }

  /** Changes a setting to its next value, as a shortcut asks for. Resolves to whether there was one to change. */
  async bumpToolSetting(_settingIndex?: number): Promise<boolean> {
    return false;
  }

  /** Shows new values and states of settings on the screen. */
  syncToolSettingsProperties(items: readonly DialogPropertySyncItem[]): void {
    ToolServices.toolAdmin.onToolSettingsSync.raiseEvent(this.toolId, items);
  }

  /** Shows the settings again, for tools whose list of settings has changed. */
  reloadToolSettingsProperties(): void {
    ToolServices.toolAdmin.onToolSettingsReload.raiseEvent(this.toolId);
  }

  /** Keeps the settings, with the values that they had when the tool last ran. Later calls do nothing. */
  initializeToolSettingPropertyValues(properties: readonly ToolSettingProperty[]): void {
    if (this.toolSettingProperties) return;
    this.toolSettingProperties = new Map(properties.map((property) => [property.name, property]));
    for (const property of properties) this.restoreToolSettingPropertyValue(property);
  }

  /**
   * Stores a value that people have entered. That turns the setting's lock on, and a lock enables or disables what it
   * locks. Returns `false` when the value can't be stored.
   */
  changeToolSettingPropertyValue({ propertyName, value }: DialogPropertySyncItem): boolean {
    const property = this.getToolSettingPropertyByName(propertyName);
    if (!this.saveToolSettingPropertyValue(property, value)) return false;
    const lock = this.getToolSettingLockProperty(property);
    if (lock) {
      if (!lock.value) {
        this.saveToolSettingPropertyValue(lock, { value: true });
        this.syncToolSettingPropertyValue(lock);
      }
      return true;
    }
    const locked = this.getToolSettingPropertyLocked(property);
    if (locked && !this.getToolSettingLockProperty(locked)) this.syncToolSettingPropertyValue(locked, !property.value);
    return true;
  }

  getToolSettingPropertyByName(propertyName: string): ToolSettingProperty {
    const property = this.toolSettingProperties?.get(propertyName);
    if (property) return property;
    throw new Error(`The tool "${this.toolId}" has no setting "${propertyName}"`);
  }

  /** Returns the switch without which a setting can't be edited. */
  protected getToolSettingLockProperty(_property: ToolSettingProperty): ToolSettingProperty | undefined {
    return undefined;
  }

  /** Returns the setting that a switch belongs to. */
  protected getToolSettingPropertyLocked(_property: ToolSettingProperty): ToolSettingProperty | undefined {
    return undefined;
  }

  protected saveToolSettingPropertyValue(property: ToolSettingProperty, value: DialogItemValue): boolean {
    if (value.value === undefined || typeof value.value !== typeof property.value) return false;
    property.dialogItemValue = value;
    ToolServices.toolAdmin.toolSettingsState.saveToolSettingProperty(this.toolId, property.syncItem);
    return true;
  }

  /** Gives a setting the value that it had when the tool last ran. Returns whether there was one. */
  protected restoreToolSettingPropertyValue(property: ToolSettingProperty): boolean {
    const saved = ToolServices.toolAdmin.toolSettingsState.getInitialToolSettingValue(this.toolId, property.name);
    if (saved?.value === undefined) return false;
    property.dialogItemValue = saved;
    return true;
  }

  protected syncToolSettingPropertyValue(property: ToolSettingProperty, isDisabled?: boolean): void {
    if (isDisabled !== undefined) property.isDisabled = isDisabled;
    this.syncToolSettingsProperties([property.syncItem]);
  }
}
