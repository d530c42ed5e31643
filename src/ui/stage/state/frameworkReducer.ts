/*
 * Turns an action into a new framework state. The id is looked up among the session's fields
 * first, then among those of the look, and the field found takes the payload as it is, unchecked
 * at run time. Callers of `updateFrameworkState` are checked by the compiler instead, through the
 * payload type of each id.
 */
import {
  type ConfigurableUiState,
  type FrameworkState,
  initialFrameworkState,
  isFrameworkState,
  type SessionState,
} from "./FrameworkState.ts";

/** The ids of changes of the session: of the action that makes them, and of the sync UI event that tells of them. */
export const SessionStateActionId = {
  UpdateCursorMenu: "sessionstate:update-cursor-menu",
  SetVarnixConnection: "sessionstate:set-varnix-connection",
  SetNumItemsSelected: "sessionstate:set-num-items-selected",
  SetDefaultViewState: "sessionstate:set-default-view-state",
  SetAvailableSelectionScopes: "sessionstate:set-available-selection-scopes",
  SetSelectionScope: "sessionstate:set-selection-scope",
} as const;
/**
 * The union of the values above, so a new entry joins it by itself.
 */
export type SessionStateActionId = (typeof SessionStateActionId)[keyof typeof SessionStateActionId];

/** The ids of changes of how the user interface looks. */
export const ConfigurableUiActionId = {
  SetTheme: "configurableui:set-theme",
  SetWidgetOpacity: "configurableui:set-widget-opacity",
  SetToolbarOpacity: "configurableui:set-toolbar-opacity",
  SetViewOverlayDisplay: "configurableui:set-view-overlay-display",
  SetSnapMode: "configurableui:set-snap-mode",
} as const;
export type ConfigurableUiActionId = (typeof ConfigurableUiActionId)[keyof typeof ConfigurableUiActionId];

/** What each action carries. */
export interface FrameworkPayloads {
  /**
   * Read from the state's own type: when a field there changes its type, what
   * `updateFrameworkState` accepts for its id follows.
   */
  readonly [SessionStateActionId.UpdateCursorMenu]: SessionState["cursorMenuPayload"];
  readonly [SessionStateActionId.SetVarnixConnection]: SessionState["varnixConnection"];
  readonly [SessionStateActionId.SetNumItemsSelected]: SessionState["numItemsSelected"];
  readonly [SessionStateActionId.SetDefaultViewState]: SessionState["defaultViewState"];
  readonly [SessionStateActionId.SetAvailableSelectionScopes]: SessionState["availableSelectionScopes"];
  readonly [SessionStateActionId.SetSelectionScope]: SessionState["activeSelectionScope"];
  readonly [ConfigurableUiActionId.SetTheme]: ConfigurableUiState["theme"];
  readonly [ConfigurableUiActionId.SetWidgetOpacity]: ConfigurableUiState["widgetOpacity"];
  readonly [ConfigurableUiActionId.SetToolbarOpacity]: ConfigurableUiState["toolbarOpacity"];
  readonly [ConfigurableUiActionId.SetViewOverlayDisplay]: ConfigurableUiState["viewOverlayDisplay"];
  readonly [ConfigurableUiActionId.SetSnapMode]: ConfigurableUiState["snapMode"];
}

/** Where each payload goes. */
const sessionFields = new Map<string, keyof SessionState>([
  [SessionStateActionId.UpdateCursorMenu, "cursorMenuPayload"],
  [SessionStateActionId.SetVarnixConnection, "varnixConnection"],
  [SessionStateActionId.SetNumItemsSelected, "numItemsSelected"],
  [SessionStateActionId.SetDefaultViewState, "defaultViewState"],
  [SessionStateActionId.SetAvailableSelectionScopes, "availableSelectionScopes"],
  [SessionStateActionId.SetSelectionScope, "activeSelectionScope"],
]);
/**
 * An id that is in neither map still compiles, but its action leaves the state as it was, while
 * the sync UI event goes out all the same.
 */
const configurableUiFields = new Map<string, keyof ConfigurableUiState>([
  [ConfigurableUiActionId.SetTheme, "theme"],
  [ConfigurableUiActionId.SetWidgetOpacity, "widgetOpacity"],
  [ConfigurableUiActionId.SetToolbarOpacity, "toolbarOpacity"],
  [ConfigurableUiActionId.SetViewOverlayDisplay, "viewOverlayDisplay"],
  [ConfigurableUiActionId.SetSnapMode, "snapMode"],
]);

/** A change of a state container. */
export interface StateAction {
  /**
   * Any string, since a container passes the actions of an app's own reducers through here too.
   */
  readonly type: string;
  readonly payload?: unknown;
}

/** Returns the framework's state after an action. Those of others change nothing. Without a state it starts again. */
export function frameworkReducer(before: unknown, { type, payload }: StateAction): FrameworkState {
  // A container passes undefined on the first call, so this is also where its slice begins.
  const state = isFrameworkState(before) ? before : initialFrameworkState;
  const sessionField = sessionFields.get(type);
  // Copies only the path to the field: after a count of 2, the state and its `sessionState` are
  // new objects, but `configurableUiState` is the same one, so selectors of it redraw nothing. An
  // undefined payload is stored too, which is how a closed connection leaves the state.
  if (sessionField) return { ...state, sessionState: { ...state.sessionState, [sessionField]: payload } };
  const uiField = configurableUiFields.get(type);
  if (uiField) return { ...state, configurableUiState: { ...state.configurableUiState, [uiField]: payload } };
  // The same object, not a copy: zustand doesn't call listeners when the state is identical.
  return state;
}
