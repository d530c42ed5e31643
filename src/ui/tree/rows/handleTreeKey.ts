/** What a tree says of its rows, from top to bottom. */
export interface TreeRowStructure {
  readonly count: number;
  /** 0 for rows at the top. */
  getDepth(index: number): number;
  /** `undefined` for a row that has nothing below it. */
  getExpanded(index: number): boolean | undefined;
}

/** The row that the keyboard acts on. */
export interface TreeRowFocus {
  /** -1 for none. */
  readonly index: number;
  /** How many rows fit into the tree. */
  readonly pageSize: number;
  moveTo(index: number): void;
}

export interface TreeKeyEvent {
  readonly key: string;
  readonly altKey: boolean;
  readonly ctrlKey: boolean;
  readonly metaKey: boolean;
  readonly shiftKey: boolean;
  /** Whether the key is being held. */
  readonly repeat: boolean;
  preventDefault(): void;
}

export interface TreeKeyHandlers {
  onToggle(index: number, isExpanded: boolean): void;
  /** Called after the focus has moved. */
  onMove?(index: number): void;
  /** Enter and the space bar. */
  onPress?(index: number): void;
}

/**
 * Handles a key as all trees do: moves up and down, opens and closes rows, chooses one. Returns whether it was such a
 * key.
 */
export function handleTreeKey(
  event: TreeKeyEvent,
  focus: TreeRowFocus,
  rows: TreeRowStructure,
  handlers: TreeKeyHandlers,
): boolean {
  if (event.altKey || rows.count === 0) return false;
  const { index } = focus;
  const isExpanded = index < 0 ? undefined : rows.getExpanded(index);
  if (event.key === "Enter" || event.key === " ") handlers.onPress?.(index);
  else if (event.key === "ArrowRight" && isExpanded === false) handlers.onToggle(index, true);
  else if (event.key === "ArrowLeft" && isExpanded === true) handlers.onToggle(index, false);
  else {
    const target = findTarget(event.key, focus, rows);
    if (target === undefined) return false;
    const next = Math.max(0, Math.min(target, rows.count - 1));
    if (next !== index) {
      focus.moveTo(next);
      handlers.onMove?.(next);
    }
  }
  event.preventDefault();
  return true;
}

function findTarget(key: string, { index, pageSize }: TreeRowFocus, rows: TreeRowStructure): number | undefined {
  switch (key) {
    case "ArrowDown":
      return index + 1;
    case "ArrowUp":
      return index - 1;
    case "PageDown":
      return index + pageSize;
    case "PageUp":
      return index - pageSize;
    case "Home":
      return 0;
    case "End":
      return rows.count - 1;
    case "ArrowRight":
      return rows.getExpanded(index) ? index + 1 : index;
    case "ArrowLeft":
      return findParent(index, rows);
    default:
      return undefined;
  }
}

/** Returns the row itself when it stands at the top. */
function findParent(index: number, rows: TreeRowStructure): number {
  const depth = index < 0 ? 0 : rows.getDepth(index);
  let parent = index;
  while (parent > 0 && depth > 0 && rows.getDepth(parent) >= depth) parent--;
  return parent;
}
