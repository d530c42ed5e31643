import { QoUiEvent } from "#core/events/QoUiEvent.ts";
import type { DialogItem, DialogPropertySyncItem } from "./DialogItem.ts";

/** The items that stand side by side. */
export type DialogRow = readonly DialogItem[];

/** Supplies the settings of a dialog or a tool, and takes what people change in them. */
export abstract class UiLayoutDataProvider {
  /** The provider has changed some values or disabled states itself. */
  readonly onSyncPropertiesChangeEvent = new QoUiEvent<{ readonly properties: readonly DialogPropertySyncItem[] }>();
  /** There are other items. */
  readonly onItemsReloadedEvent = new QoUiEvent();
  private loaded: readonly DialogItem[] | undefined;

  /** Returns the settings as they are now. */
  abstract supplyDialogItems(): readonly DialogItem[] | undefined;

  /** Called with each value that people commit. */
  applyUiPropertyChange(_change: DialogPropertySyncItem): void {}

  get items(): readonly DialogItem[] {
    this.loaded ??= this.supplyDialogItems() ?? [];
    return this.loaded;
  }

  /** The items by their places: rows from top to bottom, each from left to right. */
  get rows(): readonly DialogRow[] {
    const rows = Map.groupBy(this.items, ({ editorPosition }) => editorPosition.rowPriority);
    return [...rows]
      .sort(([first], [second]) => first - second)
      .map(([, row]) =>
        row.sort((first, second) => first.editorPosition.columnIndex - second.editorPosition.columnIndex),
      );
  }

  /** Asks for the items anew, and has them drawn again. */
  reloadDialogItems(): void {
    this.loaded = undefined;
    this.onItemsReloadedEvent.emit();
  }

  /** Tells what is shown of new values. */
  fireSyncPropertiesEvent(properties: readonly DialogPropertySyncItem[]): void {
    this.loaded = undefined;
    this.onSyncPropertiesChangeEvent.emit({ properties });
  }
}
