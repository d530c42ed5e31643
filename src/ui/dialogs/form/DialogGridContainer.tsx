/*
 * Lays out the settings of a provider as rows of labels and editors. The rows come from the
 * provider through a subscription, so the grid is drawn again when its items are reloaded. Values
 * take another path: each label and editor follows its own setting.
 */
import { useCallback, useSyncExternalStore } from "react";
import type { DialogRow, UiLayoutDataProvider } from "#frontend/property/UiLayoutDataProvider.ts";
import { joinClasses } from "#ui/kit/foundation/joinClasses.ts";
import { DialogItemEditor, EditorLabel } from "./DialogItemEditor.tsx";

export interface DialogGridContainerProps {
  readonly uiDataProvider: UiLayoutDataProvider;
  readonly containerClassName?: string;
}

/** The settings of a provider, row by row. In a narrow place, each editor stands below its label. */
export function DialogGridContainer({ uiDataProvider, containerClassName }: DialogGridContainerProps) {
  // A row's key joins its property names, such as "width,height". Rows with the same names keep
  // their editors across a reload; other names mount a new row.
  return (
    <div className={joinClasses("uifw-dialog-grid", containerClassName)}>
      {useDialogRows(uiDataProvider).map((row) => (
        <div key={row.map(({ property }) => property.name).join()} className="uifw-dialog-row">
          {row.map((item) => (
            <div key={item.property.name} className="uifw-dialog-item">
              <span>
                <EditorLabel uiDataProvider={uiDataProvider} item={item} />
              </span>
              <DialogItemEditor uiDataProvider={uiDataProvider} item={item} />
            </div>
          ))}
        </div>
      ))}
    </div>
  );
}

/** Returns the settings that a provider has now. */
function useDialogRows(uiDataProvider: UiLayoutDataProvider): readonly DialogRow[] {
  // React subscribes again whenever this function changes, so it is kept for as long as the
  // provider stays the same.
  const subscribe = useCallback(
    (onChange: () => void) => uiDataProvider.onItemsReloadedEvent.addListener(onChange),
    [uiDataProvider],
  );
  // `rows` has to return the same array until the items change: React compares snapshots by
  // identity and would keep rendering if each read made a new one.
  return useSyncExternalStore(subscribe, () => uiDataProvider.rows);
}
