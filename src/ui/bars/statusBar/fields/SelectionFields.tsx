/*
 * Fields that say how much is selected and choose what a click selects. The count comes either
 * from the framework's state or, through a hook, from the selection set of a connection. The scope
 * field takes its scopes, the active one and the handler from its props, and falls back to the
 * framework's state for each of them that is left out.
 */
import { useCallback, useSyncExternalStore } from "react";
import type { VarnixConnection } from "#frontend/connection/VarnixConnection.ts";
import { StatusBarField } from "#ui/bars/statusBar/StatusBarField.tsx";
import { SvgCursor } from "#ui/kit/icons/icons.tsx";
import { DropdownMenu } from "#ui/kit/overlay/DropdownMenu.tsx";
import { MenuItem } from "#ui/kit/overlay/MenuItem.tsx";
import { useTranslation } from "#ui/stage/frameworkTexts.ts";
import type { SelectionScope } from "#ui/stage/state/FrameworkState.ts";
import { SessionStateActionId } from "#ui/stage/state/frameworkReducer.ts";
import { updateFrameworkState, useFrameworkState } from "#ui/stage/state/frameworkStore.ts";

export interface SelectionCountFieldProps {
  readonly count: number;
  readonly className?: string;
}

/** Says how much is selected. */
export function SelectionCountField({ count, className }: SelectionCountFieldProps) {
  const { translate } = useTranslation();
  return (
    <StatusBarField className={className}>
      <SvgCursor />
      {translate("selectionCount", { count })}
    </StatusBarField>
  );
}

/** Says how many elements of the active model are selected. */
export function SelectionInfoField() {
  return <SelectionCountField count={useFrameworkState(({ sessionState }) => sessionState.numItemsSelected)} />;
}

/** Returns how many elements, models and sub-categories are selected together. */
export function useSelectionSetSize({ varnix }: { readonly varnix?: VarnixConnection }): number {
  // The function changes only with the connection, so React moves the listener to a new connection
  // and otherwise leaves it in place. Without a connection there is nothing to listen to, and an
  // empty function stands in for unsubscribing.
  const subscribe = useCallback(
    (onChange: () => void) => varnix?.selectionSet.onChanged.addListener(onChange) ?? (() => {}),
    [varnix],
  );
  // The snapshot is a number, so swapping one selected element for another, from size 1 to size 1,
  // causes no new render.
  return useSyncExternalStore(subscribe, () => varnix?.selectionSet.size ?? 0);
}

export interface SelectionScopeFieldProps {
  /** The id of the scope in use. Without scopes, the field shows those of the framework's state. */
  readonly activeScope?: string;
  readonly selectionScopes?: readonly SelectionScope[];
  /**
   * Takes the place of the update to the framework's state. A caller who also passes activeScope
   * has to pass the new id back for the field to show it.
   */
  readonly onChange?: (scopeId: string) => void;
}

/** Chooses whether a click selects an element, its assembly or something else around it. */
export function SelectionScopeField(props: SelectionScopeFieldProps) {
  const { translate } = useTranslation();
  const shared = useFrameworkState(({ sessionState }) => sessionState);
  // Defaults apply to undefined only: an empty list of scopes stays empty, and isn't replaced by
  // the shared one.
  const {
    selectionScopes = shared.availableSelectionScopes,
    activeScope = shared.activeSelectionScope,
    onChange = chooseScope,
  } = props;
  // An unknown id falls back to the first scope: with "a" and "b" on offer and "c" active, the
  // field shows "a". That is for display only and isn't written to the state.
  const active = selectionScopes.find(({ id }) => id === activeScope) ?? selectionScopes[0];
  // Only an empty list gets here.
  if (!active) return null;
  return (
    <DropdownMenu
      placement="top-start"
      aria-label={translate("selectionScope.label")}
      menuItems={selectionScopes.map(({ id, label }) => (
        <MenuItem key={id} role="menuitemradio" isSelected={id === active.id} onClick={() => onChange(id)}>
          {label ?? id}
        </MenuItem>
      ))}
    >
      <StatusBarField onClick={() => {}}>
        <span className="uifw-pale">{translate("selectionScope.label")}</span>
        {active.label ?? active.id}
      </StatusBarField>
    </DropdownMenu>
  );
}

function chooseScope(id: string): void {
  updateFrameworkState(SessionStateActionId.SetSelectionScope, id);
}
