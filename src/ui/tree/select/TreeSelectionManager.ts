/*
 * Decides from the mode, the modifier keys and the current nodes what a click, drag or key press
 * selects, and raises that as ids or a range. Whether a node is selected is read from the visible
 * nodes at each event, so the owner has to apply a change before the next event can build on it.
 * Clicks and keys meet in one private method, and drags compute their own differences. They share
 * the anchor, which a click, key or drag sets and a later Shift selection starts from.
 */
import { type Observable, Subject } from "rxjs";
import { QoUiEvent } from "#core/events/QoUiEvent.ts";
import { isTreeModelNode, type TreeModelNode } from "#ui/tree/model/TreeModel.ts";
import type { VisibleTreeNodes } from "#ui/tree/model/visibleNodes.ts";
import { handleTreeKey, type TreeKeyEvent, type TreeRowFocus } from "#ui/tree/rows/handleTreeKey.ts";
import { BatchSelectionOperation } from "./BatchSelectionOperation.ts";
import { SelectionMode, type TreeSelection, type TreeSelectionChange } from "./TreeSelection.ts";

export interface ClickModifiers {
  readonly ctrlKey: boolean;
  readonly metaKey: boolean;
  readonly shiftKey: boolean;
}

/** What keys do in a tree besides selecting. */
export interface TreeKeyActions {
  readonly focus: TreeRowFocus;
  onNodeExpanded(nodeId: string): void;
  onNodeCollapsed(nodeId: string): void;
  onNodeEditorActivated(nodeId: string): void;
}

/**
 * One press of a button. `changes` stays unset until a second node is reached, which tells a drag
 * from a click.
 */
interface Drag {
  readonly start: string;
  current: string;
  changes?: Subject<TreeSelectionChange>;
}

/** Turns clicks, drags and keys into changes of a selection, which it doesn't hold itself. */
export class TreeSelectionManager {
  readonly onSelectionChanged = new QoUiEvent<TreeSelectionChange>();
  /** Raised when all else gets deselected. */
  readonly onSelectionReplaced = new QoUiEvent<{ readonly selectedNodes: TreeSelection }>();
  /** Raised when the pointer is dragged onto a second node. The stream ends when the button is let go. */
  readonly onDragSelection = new QoUiEvent<{ readonly selectionChanges: Observable<TreeSelectionChange> }>();
  private readonly mode: SelectionMode;
  private readonly getVisibleNodes: () => VisibleTreeNodes;
  /** Where a selection with Shift begins. */
  private anchor: string | undefined;
  private drag: Drag | undefined;
  /** The node that a held key has reached. It is selected when the key is let go. */
  private reached: string | undefined;

  constructor(mode: SelectionMode, getVisibleNodes: () => VisibleTreeNodes) {
    this.mode = mode;
    this.getVisibleNodes = getVisibleNodes;
  }

  static getVisibleNodeAtIndex(nodes: VisibleTreeNodes, index: number): TreeModelNode | undefined {
    const node = nodes.getAtIndex(index);
    return isTreeModelNode(node) ? node : undefined;
  }

  // Clicks

  onNodeClicked(nodeId: string, { shiftKey, ctrlKey, metaKey }: ClickModifiers): void {
    this.select(nodeId, shiftKey, ctrlKey || metaKey);
  }

  /**
   * Without Shift or Ctrl, `Extended` replaces the selection even if the node is selected, since
   * others may be too. `Single` does nothing then, and `SingleAllowDeselect` deselects it.
   */
  private select(nodeId: string, isShiftDown: boolean, isCtrlDown: boolean): void {
    const nodes = this.getVisibleNodes();
    const node = nodes.getModel().getNode(nodeId);
    const { mode } = this;
    // A node that can't be selected doesn't become the anchor either.
    if (!node || node.isSelectionDisabled || mode === SelectionMode.None) return;
    const isOne = mode === SelectionMode.Single || mode === SelectionMode.SingleAllowDeselect;
    const { anchor } = this;
    // An anchor that is no longer visible can't bound a range, so the click is then treated as one
    // without Shift.
    if (isShiftDown && !isOne && anchor !== undefined && nodes.getIndexOfNode(anchor) >= 0) {
      const range = { from: anchor, to: nodeId };
      if (mode === SelectionMode.Multiple || isCtrlDown)
        this.onSelectionChanged.emit({ selectedNodes: range, deselectedNodes: [] });
      else this.onSelectionReplaced.emit({ selectedNodes: range });
      // The anchor stays where it was, so the next Shift click spans from the same node: "3",
      // Shift+"1", Shift+"0" ends as the range from 3 to 0.
      return;
    }
    this.anchor = nodeId;
    // The node is toggled by itself. It has become the anchor even if this deselects it.
    if (mode === SelectionMode.Multiple || (mode === SelectionMode.Extended && isCtrlDown)) {
      const [selectedNodes, deselectedNodes] = node.isSelected ? [[], [nodeId]] : [[nodeId], []];
      this.onSelectionChanged.emit({ selectedNodes, deselectedNodes });
    } else if (!node.isSelected || mode === SelectionMode.Extended)
      this.onSelectionReplaced.emit({ selectedNodes: [nodeId] });
    else if (mode === SelectionMode.SingleAllowDeselect)
      this.onSelectionChanged.emit({ selectedNodes: [], deselectedNodes: [nodeId] });
  }

  // Drags

  /** Begins a drag, which ends with the next release of a button in the window. */
  onNodeMouseDown(nodeId: string, view: Window = window): void {
    if (this.mode !== SelectionMode.Multiple && this.mode !== SelectionMode.Extended) return;
    const drag: Drag = { start: nodeId, current: nodeId };
    this.drag = drag;
    const finish = () => {
      drag.changes?.complete();
      // Another drag may have begun before this listener runs, and that one must not be dropped.
      if (this.drag === drag) this.drag = undefined;
    };
    // Capturing on the window hears the release even if an element below stops the event. `once`
    // removes the listener after it.
    view.addEventListener("mouseup", finish, { once: true, capture: true });
  }

  /** Extends the drag to a node. */
  onNodeMouseMove(nodeId: string): void {
    const { drag } = this;
    // The pointer sends many moves within one row, and they change nothing.
    if (!drag || drag.current === nodeId) return;
    const nodes = this.getVisibleNodes();
    const [start, before, now] = [drag.start, drag.current, nodeId].map((id) => nodes.getIndexOfNode(id));
    // An end that isn't visible has no place in the order. `current` is left alone, so the next
    // move covers the whole way from there.
    if (Math.min(start, before, now) < 0) return;
    // Not replacing lets opposite entries cancel out, so that a node which stays selected isn't
    // reported.
    const operation = new BatchSelectionOperation<string>(false, (a, b) => a === b);
    // The drag replaces the selection as it starts. With 0 and 1 selected and a start at 1,
    // selecting 1 and then deselecting 0 and 1 leaves just 0 to be deselected.
    if (!drag.changes) {
      operation.select(drag.start);
      operation.deselect(this.getSelectedNodes(nodes));
    }
    const isBetween = (index: number, end: number) => index >= Math.min(start, end) && index <= Math.max(start, end);
    // Nodes outside the way from the old to the new end can't have changed sides. With the start
    // at 1 and a move from 3 to 0, 0 comes in, 3 goes out, and 1 was inside both times, so it is
    // skipped.
    for (let index = Math.min(before, now); index <= Math.max(before, now); index++) {
      const node = TreeSelectionManager.getVisibleNodeAtIndex(nodes, index);
      if (!node || node.isSelectionDisabled || isBetween(index, before) === isBetween(index, now)) continue;
      if (isBetween(index, now)) operation.select(node.id);
      else operation.deselect(node.id);
    }
    drag.current = nodeId;
    // A Shift click after the drag goes on from where the drag began.
    this.anchor = drag.start;
    if (!drag.changes) {
      drag.changes = new Subject();
      // The stream must be announced before its first change is sent: a subject doesn't replay, so
      // a listener has to subscribe during this event to get it.
      this.onDragSelection.emit({ selectionChanges: drag.changes.asObservable() });
    }
    drag.changes.next({ selectedNodes: operation.selections, deselectedNodes: operation.deselections });
  }

  private getSelectedNodes(nodes: VisibleTreeNodes): string[] {
    return Array.from(nodes).flatMap((node) => (isTreeModelNode(node) && node.isSelected ? [node.id] : []));
  }

  // Keys

  /** Moves in the tree. What is reached gets selected, unless Ctrl is pressed or each node is chosen by itself. */
  onTreeKeyDown(event: TreeKeyEvent, actions: TreeKeyActions): void {
    const nodes = this.getVisibleNodes();
    const getNode = (index: number) => TreeSelectionManager.getVisibleNodeAtIndex(nodes, index);
    // Undefined while the focused row isn't loaded. Keys that need a node then do nothing.
    const focused = getNode(actions.focus.index);
    if (event.key === "F2" && focused) {
      actions.onNodeEditorActivated(focused.id);
      return;
    }
    const isCtrlDown = event.ctrlKey || event.metaKey;
    const rows = {
      count: nodes.getNumNodes(),
      getDepth: (index: number) => nodes.getAtIndex(index)?.depth ?? 0,
      getExpanded: (index: number) => {
        const node = getNode(index);
        // Undefined marks a row that can't be expanded. That takes a count of exactly 0; with
        // another value the row can still be opened.
        return node && node.numChildren !== 0 ? node.isExpanded : undefined;
      },
    };
    handleTreeKey(event, actions.focus, rows, {
      onToggle: (_index, isExpanded) => {
        if (!focused) return;
        if (isExpanded) actions.onNodeExpanded(focused.id);
        else actions.onNodeCollapsed(focused.id);
      },
      // Unlike a move, a press passes Ctrl on, so a node reached with Ctrl can then be added or
      // taken away by itself.
      onPress: () => focused && this.select(focused.id, event.shiftKey, isCtrlDown),
      onMove: (index) => {
        const node = getNode(index);
        // Only the focus moves here, and a later press can choose the node.
        if (!node || isCtrlDown || this.mode === SelectionMode.Multiple) return;
        // Each selection is followed by much else: none for the nodes that a held key only passes.
        if (event.repeat) this.reached = node.id;
        else this.select(node.id, event.shiftKey, false);
      },
    });
  }

  onTreeKeyUp(event: TreeKeyEvent, _actions: TreeKeyActions): void {
    const { reached } = this;
    // Cleared first, so that the release of another key doesn't select the node again. Without a
    // held key there is nothing to select.
    this.reached = undefined;
    if (reached !== undefined) this.select(reached, event.shiftKey, false);
  }
}
