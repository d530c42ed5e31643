import type { PropertyDescription } from "./PropertyDescription.ts";

/** The value of a setting. */
export interface DialogItemValue {
  value?: number | string | boolean | Date;
  displayValue?: string;
}

/** A new value of a setting, on its way from a tool to the screen or back. */
export interface DialogPropertySyncItem {
  readonly propertyName: string;
  readonly value: DialogItemValue;
  readonly isDisabled?: boolean;
}

export interface EditorPosition {
  /** Rows with lower numbers come first. */
  readonly rowPriority: number;
  readonly columnIndex: number;
}

export interface BaseDialogItem {
  readonly value: DialogItemValue;
  readonly property: PropertyDescription;
  readonly isDisabled?: boolean;
}

/** A setting in a dialog or in the settings of a tool. */
export interface DialogItem extends BaseDialogItem {
  readonly editorPosition: EditorPosition;
  /** A switch beside it, without which the setting can't be edited. */
  readonly lockProperty?: BaseDialogItem;
}

/** A setting with its value. */
export class DialogProperty<T extends number | string | boolean | Date> {
  readonly description: PropertyDescription;
  value: T;
  displayValue: string | undefined;
  isDisabled: boolean | undefined;

  constructor(description: PropertyDescription, value: T, displayValue?: string, isDisabled?: boolean) {
    this.description = description;
    this.value = value;
    this.displayValue = displayValue;
    this.isDisabled = isDisabled;
  }

  get name(): string {
    return this.description.name;
  }

  get dialogItemValue(): DialogItemValue {
    return { value: this.value, displayValue: this.displayValue };
  }

  set dialogItemValue({ value, displayValue }: DialogItemValue) {
    if (typeof value !== typeof this.value) return;
    this.value = value as T;
    this.displayValue = displayValue;
  }

  get syncItem(): DialogPropertySyncItem {
    return { propertyName: this.name, value: this.dialogItemValue, isDisabled: this.isDisabled };
  }

  toBaseDialogItem(): BaseDialogItem {
    return { value: this.dialogItemValue, property: this.description, isDisabled: this.isDisabled };
  }

  toDialogItem(editorPosition: EditorPosition, lockProperty?: BaseDialogItem): DialogItem {
    return { ...this.toBaseDialogItem(), editorPosition, lockProperty };
  }
}
