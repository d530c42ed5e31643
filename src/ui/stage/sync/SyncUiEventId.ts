/** The sync UI events that the framework itself dispatches. Apps may dispatch others of their own. */
export const SyncUiEventId = {
  /** Another content of the screen is the active one. */
  ActiveContentChanged: "activecontentchanged",
  /** Another viewport is the selected one. */
  ActiveViewportChanged: "activeviewportchanged",
  /** The selected viewport shows another view, or the same one in another way. */
  ViewStateChanged: "viewstatechanged",
  /** Other elements of the active model are selected. */
  SelectionSetChanged: "selectionsetchanged",
  /** The user's settings are loaded, or come from another storage. */
  UiStateStorageChanged: "uistatestoragechanged",
  /** The framework hides or shows itself by other rules. */
  ShowHideManagerSettingChange: "show-hide-setting-change",
} as const;
export type SyncUiEventId = (typeof SyncUiEventId)[keyof typeof SyncUiEventId];
