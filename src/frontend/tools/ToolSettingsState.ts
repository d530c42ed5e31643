/*
 * Remembers values in memory by tool id and then by property name, so equal property names of two
 * tools don't clash.
 */
import type { DialogItemValue, DialogPropertySyncItem } from "#frontend/property/DialogItem.ts";

/** Keeps the settings of tools from one run to the next. */
export class ToolSettingsState {
  private readonly values = new Map<string, Map<string, DialogItemValue>>();

  getInitialToolSettingValue(toolId: string, propertyName: string): DialogItemValue | undefined {
    return this.values.get(toolId)?.get(propertyName);
  }

  /** Returns the values that are known; `undefined` when none is. */
  getInitialToolSettingValues(toolId: string, propertyNames: readonly string[]): DialogPropertySyncItem[] | undefined {
    const items = propertyNames.flatMap((propertyName) => {
      const value = this.getInitialToolSettingValue(toolId, propertyName);
      // Names without a value are dropped: asking for "a" and "b" when only "b" was saved gives
      // one item.
      return value ? [{ propertyName, value }] : [];
    });
    return items.length > 0 ? items : undefined;
  }

  saveToolSettingProperty(toolId: string, { propertyName, value }: DialogPropertySyncItem): void {
    const values = this.values.get(toolId) ?? new Map<string, DialogItemValue>();
    this.values.set(toolId, values);
    // Stores a shallow copy, so that reassigning a field of the caller's object later doesn't
    // change the saved setting.
    values.set(propertyName, { ...value });
  }

  saveToolSettingProperties(toolId: string, items: readonly DialogPropertySyncItem[]): void {
    // When a name occurs twice, the later item wins.
    for (const item of items) this.saveToolSettingProperty(toolId, item);
  }
}
