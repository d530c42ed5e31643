import { useEffect, useState } from "react";
import type { BaseDialogItem, DialogItemValue } from "#frontend/property/DialogItem.ts";
import type { UiLayoutDataProvider } from "#frontend/property/UiLayoutDataProvider.ts";

export interface DialogItemState {
  readonly value: DialogItemValue;
  readonly isDisabled: boolean;
  /** Tells the owner of the settings of a new value. */
  readonly change: (value: DialogItemValue) => void;
}

/** Follows one setting: what people make of it, and what its owner changes itself. */
export function useDialogItem(uiDataProvider: UiLayoutDataProvider, item: BaseDialogItem): DialogItemState {
  const read = () => ({ item, ...uiDataProvider.getCurrentState(item) });
  const [state, setState] = useState(read);
  // Another item brings its own value.
  const current = state.item === item ? state : read();
  if (current !== state) setState(current);
  const { name } = item.property;
  useEffect(
    () =>
      uiDataProvider.onSyncPropertiesChangeEvent.addListener(({ properties }) => {
        const synced = properties.find(({ propertyName }) => propertyName === name);
        if (synced)
          setState((before) => ({
            ...before,
            value: synced.value,
            isDisabled: synced.isDisabled ?? before.isDisabled,
          }));
      }),
    [uiDataProvider, name],
  );
  const change = (value: DialogItemValue) => {
    setState({ ...current, value });
    uiDataProvider.changeProperty({ propertyName: name, value });
  };
  return { value: current.value, isDisabled: current.isDisabled ?? false, change };
}
