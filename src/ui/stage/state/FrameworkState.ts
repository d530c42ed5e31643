import type { VarnixConnection } from "#frontend/connection/VarnixConnection.ts";
import type { ViewState } from "#frontend/view/ViewState.ts";
import type { CursorMenuItem } from "#ui/stage/items/CursorMenuItem.ts";

/** A menu at the pointer. */
export interface CursorMenuPayload {
  /** In pixels of the window that shows it. */
  readonly position: { readonly x: number; readonly y: number };
  readonly items: readonly CursorMenuItem[];
  /** The window of a panel; the main one unless given. */
  readonly childWindowId?: string;
}

/** A way to select: elements, whole assemblies and so on. */
export interface SelectionScope {
  readonly id: string;
  readonly label?: string;
}

/** What people have open and selected. */
export interface SessionState {
  readonly varnixConnection?: VarnixConnection;
  /** What views show that aren't given a view of their own. */
  readonly defaultViewState?: ViewState;
  readonly numItemsSelected: number;
  readonly availableSelectionScopes: readonly SelectionScope[];
  /** The id of the scope in use. */
  readonly activeSelectionScope?: string;
  readonly cursorMenuPayload?: CursorMenuPayload;
}

/** How the user interface looks. What is missing has a default where it is used. */
export interface ConfigurableUiState {
  readonly theme?: string;
  /** From 0 to 1. */
  readonly widgetOpacity?: number;
  /** From 0 to 1. */
  readonly toolbarOpacity?: number;
  readonly viewOverlayDisplay?: boolean;
  /** The active snap modes, as bits. */
  readonly snapMode?: number;
}

/** What the framework and all its elements share. */
export interface FrameworkState {
  readonly sessionState: SessionState;
  readonly configurableUiState: ConfigurableUiState;
}

export const initialFrameworkState: FrameworkState = {
  sessionState: { numItemsSelected: 0, availableSelectionScopes: [] },
  configurableUiState: {},
};

export function isFrameworkState(state: unknown): state is FrameworkState {
  return typeof state === "object" && state !== null && "sessionState" in state && "configurableUiState" in state;
}
