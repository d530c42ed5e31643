import { QoUiEvent } from "#core/events/QoUiEvent.ts";
import { type DialogButtonDef, DialogButtonType } from "./DialogButtonDef.ts";
import type { BaseDialogItem, DialogItem, DialogPropertySyncItem } from "./DialogItem.ts";

/** The items of one row, from left to right. */
export type DialogRow = readonly DialogItem[];

/** Gives a form its settings, and is notified of what people change in it. */
export class UiLayoutDataProvider {
  /** Raised when other settings are to be shown. */
  readonly onItemsReloadedEvent = new QoUiEvent();
  /** Raised when settings have other values, or can be changed or not. */
  readonly onSyncPropertiesChangeEvent = new QoUiEvent<{ readonly properties: readonly DialogPropertySyncItem[] }>();
  private loaded: readonly DialogItem[] | undefined;
  private loadedRows: readonly DialogRow[] | undefined;
  /** What settings have had since they were supplied, by their names. */
  private readonly changes = new Map<string, Omit<BaseDialogItem, "property">>();

  /** Returns what the form shows. */
  supplyDialogItems(): readonly DialogItem[] | undefined {
    return undefined;
  }

  /** Gets each value that people have changed. */
  applyUiPropertyChange(_change: DialogPropertySyncItem): void {}

  get items(): readonly DialogItem[] {
    this.loaded ??= this.supplyDialogItems() ?? [];
    return this.loaded;
  }

  get rows(): readonly DialogRow[] {
    this.loadedRows ??= layOutRows(this.items);
    return this.loadedRows;
  }

  /** Asks for the items again, and has them shown. */
  reloadDialogItems(): void {
    this.loaded = this.loadedRows = undefined;
    this.changes.clear();
    this.onItemsReloadedEvent.emit();
  }

  /** Returns what a setting has by now, for a form that opens later. */
  getCurrentState({ property, value, isDisabled }: BaseDialogItem): Omit<BaseDialogItem, "property"> {
    return { value, isDisabled, ...this.changes.get(property.name) };
  }

  /** Called by forms with each value that people have changed. */
  changeProperty(change: DialogPropertySyncItem): void {
    this.noteChange(change);
    this.applyUiPropertyChange(change);
  }

  private noteChange({ propertyName, value, isDisabled }: DialogPropertySyncItem): void {
    const before = this.changes.get(propertyName);
    this.changes.set(propertyName, { ...before, value, ...(isDisabled !== undefined && { isDisabled }) });
  }

  fireSyncPropertiesEvent(properties: readonly DialogPropertySyncItem[]): void {
    for (const change of properties) this.noteChange(change);
    this.onSyncPropertiesChangeEvent.emit({ properties });
  }
}

/** Gives a dialog its settings and its buttons. */
export class DialogLayoutDataProvider extends UiLayoutDataProvider {
  readonly onButtonsReloadedEvent = new QoUiEvent();

  supplyButtonData(): readonly DialogButtonDef[] {
    return [
      { type: DialogButtonType.OK, onClick: () => {} },
      { type: DialogButtonType.Cancel, onClick: () => {} },
    ];
  }

  fireDialogButtonsReloadEvent(): void {
    this.onButtonsReloadedEvent.emit();
  }
}

/** Returns the setting of this name, or with `isLock` the lock of this name; `undefined` if there is none. */
export function findDialogItem(
  { items }: Pick<UiLayoutDataProvider, "items">,
  propertyName: string,
  isLock = false,
): BaseDialogItem | undefined {
  if (!isLock) return items.find(({ property }) => property.name === propertyName);
  return items.find(({ lockProperty }) => lockProperty?.property.name === propertyName)?.lockProperty;
}

function layOutRows(items: readonly DialogItem[]): DialogRow[] {
  const byPriority = Map.groupBy(items, ({ editorPosition }) => editorPosition.rowPriority);
  return [...byPriority]
    .sort(([first], [second]) => first - second)
    .map(([, row]) => row.toSorted((a, b) => a.editorPosition.columnIndex - b.editorPosition.columnIndex));
}
