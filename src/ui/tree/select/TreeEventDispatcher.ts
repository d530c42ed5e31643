/*
 * Passes what happens on the rows of a tree to a selection manager, and turns the ids that come
 * back into streams of node items for the tree's events. The listeners set up in the constructor
 * make that link. A range may cover nodes that aren't loaded: its stream first gives what is
 * there, then loads the gaps in order and gives what they bring. Streams in progress are kept in
 * one shared set, so that a checkbox clicked meanwhile can pass its state on to nodes that arrive
 * later. Work begins when a stream is subscribed to, and the model is read at that time.
 */
import { concat, concatMap, defer, EMPTY, finalize, last, map, merge, type Observable, of, shareReplay } from "rxjs";
import type { TreeNodeLoader } from "#ui/tree/load/AbstractTreeNodeLoader.ts";
import { isTreeModelNode, type TreeModelNode, type TreeModelNodePlaceholder } from "#ui/tree/model/TreeModel.ts";
import type { CheckBoxState, TreeNodeItem } from "#ui/tree/model/TreeNodeItem.ts";
import type { VisibleTreeNodes } from "#ui/tree/model/visibleNodes.ts";
import type { TreeKeyEvent, TreeRowFocus } from "#ui/tree/rows/handleTreeKey.ts";
import type { CheckboxStateChange, SelectionChange, TreeEvents } from "./TreeEvents.ts";
import { isRangeSelection, type SelectionMode, type TreeSelection } from "./TreeSelection.ts";
import { type ClickModifiers, TreeSelectionManager } from "./TreeSelectionManager.ts";

export interface NodeClickEvent extends ClickModifiers {
  /** The number of clicks in a row. */
  readonly detail: number;
}

/** Turns what happens to the rows of a tree into its events. */
export class TreeEventDispatcher {
  private readonly treeEvents: TreeEvents;
  private readonly nodeLoader: TreeNodeLoader;
  private readonly getVisibleNodes: () => VisibleTreeNodes;
  private readonly selectionManager: TreeSelectionManager;
  /** The selections that are still loading nodes, or follow the pointer. */
  private readonly selections = new Set<Observable<{ readonly selectedNodeItems: readonly TreeNodeItem[] }>>();

  constructor(
    treeEvents: TreeEvents,
    nodeLoader: TreeNodeLoader,
    selectionMode: SelectionMode,
    getVisibleNodes: () => VisibleTreeNodes,
  ) {
    this.treeEvents = treeEvents;
    this.nodeLoader = nodeLoader;
    this.getVisibleNodes = getVisibleNodes;
    // The manager and this class share one source of visible nodes, so ids and ranges from the
    // manager are resolved against the same tree.
    this.selectionManager = new TreeSelectionManager(selectionMode, getVisibleNodes);
    this.selectionManager.onSelectionChanged.addListener(({ selectedNodes, deselectedNodes }) => {
      const modifications = this.track(this.collectSelectionChanges(selectedNodes, deselectedNodes));
      treeEvents.onSelectionModified?.({ modifications });
    });
    this.selectionManager.onSelectionReplaced.addListener(({ selectedNodes }) => {
      // A replacement has no list of deselected nodes: that all else goes is said by the event
      // itself.
      const changes = this.collectSelectionChanges(selectedNodes, []);
      const replacements = changes.pipe(map(({ selectedNodeItems }) => ({ selectedNodeItems })));
      treeEvents.onSelectionReplaced?.({ replacements: this.track(replacements) });
    });
    this.selectionManager.onDragSelection.addListener(({ selectionChanges }) => {
      // `concatMap` keeps the changes of a drag in order. A later one may take back what an
      // earlier one selected, so they mustn't overtake each other.
      const modifications = selectionChanges.pipe(
        concatMap((change) => this.collectSelectionChanges(change.selectedNodes, change.deselectedNodes)),
      );
      treeEvents.onSelectionModified?.({ modifications: this.track(modifications) });
    });
  }

  /** Notes a selection from its first subscriber on until it ends. */
  private track<T extends { readonly selectedNodeItems: readonly TreeNodeItem[] }>(
    source: Observable<T>,
  ): Observable<T> {
    // Sharing makes several subscribers use one run, so nodes aren't loaded once for each. Late
    // subscribers get the earlier batches replayed, which a checkbox click relies on. When the
    // last one leaves, the source is unsubscribed and `finalize` takes the stream out of the set;
    // without that, later checkbox clicks would still pick it up.
    const tracked: Observable<T> = defer(() => {
      this.selections.add(tracked);
      return source;
    }).pipe(
      finalize(() => this.selections.delete(tracked)),
      shareReplay({ refCount: true }),
    );
    return tracked;
  }

  // Clicks

  onNodeClicked(nodeId: string, event: NodeClickEvent): void {
    // Read before the manager is told, since its events may change the selection at once.
    const wasSelected = this.getNode(nodeId)?.isSelected === true;
    // Taken out just to see whether they exist. The calls go through `treeEvents`, so that the
    // callbacks keep their `this`.
    const { onNodeDoubleClick, onDelayedNodeClick } = this.treeEvents;
    // Without a listener for double clicks, the second click counts as an ordinary one. So does a
    // third, whose `detail` is 3.
    const isDoubleClick = event.detail === 2 && onNodeDoubleClick !== undefined;
    if (isDoubleClick) this.treeEvents.onNodeDoubleClick?.({ nodeId });
    // A double click on a selected node must not reach the manager, which could deselect it. On
    // another node it selects as a single click would.
    if (!isDoubleClick || !wasSelected) this.selectionManager.onNodeClicked(nodeId, event);
    if (wasSelected && onDelayedNodeClick) this.treeEvents.onDelayedNodeClick?.({ nodeId });
  }

  onNodeExpanded(nodeId: string): void {
    this.treeEvents.onNodeExpanded?.({ nodeId });
  }

  onNodeCollapsed(nodeId: string): void {
    this.treeEvents.onNodeCollapsed?.({ nodeId });
  }

  onNodeEditorActivated(nodeId: string): void {
    this.treeEvents.onNodeEditorActivated?.({ nodeId });
  }

  onNodeMouseDown(nodeId: string, view?: Window): void {
    this.selectionManager.onNodeMouseDown(nodeId, view);
  }

  onNodeMouseMove(nodeId: string): void {
    this.selectionManager.onNodeMouseMove(nodeId);
  }

  onTreeKeyDown(event: TreeKeyEvent, focus: TreeRowFocus): void {
    this.selectionManager.onTreeKeyDown(event, this.getKeyActions(focus));
  }

  onTreeKeyUp(event: TreeKeyEvent, focus: TreeRowFocus): void {
    this.selectionManager.onTreeKeyUp(event, this.getKeyActions(focus));
  }

  /**
   * Keys that expand, collapse or edit come back through this dispatcher's own methods, so they
   * raise the same events as the pointer does.
   */
  private getKeyActions(focus: TreeRowFocus) {
    return {
      focus,
      onNodeExpanded: (nodeId: string) => this.onNodeExpanded(nodeId),
      onNodeCollapsed: (nodeId: string) => this.onNodeCollapsed(nodeId),
      onNodeEditorActivated: (nodeId: string) => this.onNodeEditorActivated(nodeId),
    };
  }

  /** A click on the checkbox of a selected node changes those of all selected ones. */
  onNodeCheckboxClicked(nodeId: string, newState: CheckBoxState): void {
    const clicked = this.getNode(nodeId);
    if (!clicked) return;
    // The clicked node comes first and is included whatever its state. The other selected ones are
    // added if theirs differs: with 1, 3, 8 and 9 selected and unchecked, a click on 3 gives 3, 1,
    // 8, 9.
    const changes: CheckboxStateChange[] = [{ nodeItem: clicked.item, newState }];
    if (clicked.isSelected) {
      for (const node of this.getVisibleNodes())
        if (isTreeModelNode(node) && node.isSelected && node.id !== nodeId && node.checkbox.state !== newState)
          changes.push({ nodeItem: node.item, newState });
    }
    const toChanges = (selection: Observable<{ readonly selectedNodeItems: readonly TreeNodeItem[] }>) =>
      selection.pipe(map(({ selectedNodeItems }) => selectedNodeItems.map((nodeItem) => ({ nodeItem, newState }))));
    // Takes the streams that are running at the moment of the click. Since they replay, nodes from
    // their earlier batches can come again after the first list.
    const further = clicked.isSelected ? merge(...Array.from(this.selections, toChanges)) : EMPTY;
    // The nodes known now are given at once, and those still loading follow. The stream ends when
    // the selections that it follows have ended.
    const stateChanges = concat(of(changes), further).pipe(shareReplay({ refCount: true }));
    this.treeEvents.onCheckboxStateChanged?.({ stateChanges });
  }

  // Selections

  /** Turns ids into items. Nodes of a range that aren't loaded yet follow as they are. */
  collectSelectionChanges(selection: TreeSelection, deselection: readonly string[]): Observable<SelectionChange> {
    // Deferred, so that the nodes are looked up on subscription. Each subscription would repeat
    // the loading, which is why the constructor wraps the streams in `track`.
    return defer(() => {
      const deselectedNodeItems = this.getItems(deselection);
      // A plain list is complete at once: ids that aren't found are dropped, and nothing is loaded
      // for them.
      if (!isRangeSelection(selection)) return of({ selectedNodeItems: this.getItems(selection), deselectedNodeItems });
      const entries = Array.from(this.iterateNodesBetween(selection.from, selection.to));
      // A range can run over nodes that can't be selected, so they are taken out here.
      const selectedNodeItems = entries.flatMap((node) => (isSelectable(node) ? [node.item] : []));
      const missing = entries.filter((node) => !isTreeModelNode(node)) as TreeModelNodePlaceholder[];
      // What is deselected goes with the first batch, even if that selects nothing yet. Later
      // batches only add.
      return concat(of({ selectedNodeItems, deselectedNodeItems }), this.loadSelected(missing, 0));
    });
  }

  /** Loads the placeholders from `next` on. All that come with one load are selected at once. */
  private loadSelected(placeholders: readonly TreeModelNodePlaceholder[], next: number): Observable<SelectionChange> {
    const placeholder = placeholders.at(next);
    if (!placeholder) return EMPTY;
    // The model is fetched anew for each step, since the load before may have changed it.
    const model = this.nodeLoader.modelSource.getModel();
    const { parentId } = placeholder;
    const parent = parentId === undefined ? model.getRootNode() : model.getNode(parentId);
    // The parent is gone from the model, so this placeholder is skipped and the next one tried.
    if (!parent) return this.loadSelected(placeholders, next + 1);
    // `last` waits until the load has finished, so that the whole page is looked through and not
    // just its first part.
    return this.nodeLoader.loadNode(parent, placeholder.childIndex).pipe(
      last(),
      concatMap(() => {
        const selectedNodeItems: TreeNodeItem[] = [];
        let end = next;
        // Goes on to the first placeholder that is still missing. If 4 to 7 come with one page,
        // `end` runs from 0 to 4, and one load serves all four. A node that can't be selected is
        // passed over but doesn't stop the search.
        for (; end < placeholders.length; end++) {
          const node = this.getLoaded(placeholders[end]);
          if (!node) break;
          if (isSelectable(node)) selectedNodeItems.push(node.item);
        }
        // One that still isn't there is left out.
        const rest = defer(() => this.loadSelected(placeholders, Math.max(end, next + 1)));
        // A batch without nodes isn't passed on. `rest` is deferred, so the next load is prepared
        // after this batch has been delivered.
        return selectedNodeItems.length === 0 ? rest : concat(of({ selectedNodeItems, deselectedNodeItems: [] }), rest);
      }),
    );
  }

  /**
   * A placeholder is found again by its parent and its place there, since that is what identifies
   * it before its node is loaded.
   */
  private getLoaded({ parentId, childIndex }: TreeModelNodePlaceholder): TreeModelNode | undefined {
    const node = this.nodeLoader.modelSource.getModel().getNode(parentId, childIndex);
    return isTreeModelNode(node) ? node : undefined;
  }

  /** Visits what is visible from one node to another, in the order of the tree, with what isn't loaded. */
  *iterateNodesBetween(nodeId1: string, nodeId2: string): Iterable<TreeModelNode | TreeModelNodePlaceholder> {
    let isInside = false;
    for (const node of this.getVisibleNodes()) {
      const isEnd = isTreeModelNode(node) && (node.id === nodeId1 || node.id === nodeId2);
      if (isInside || isEnd) yield node;
      if (!isEnd) continue;
      // Reached at the second end, or at the first if both ids are the same. Otherwise this is the
      // first end and the range begins.
      if (isInside || nodeId1 === nodeId2) return;
      isInside = true;
    }
  }

  private getItems(nodeIds: readonly string[]): TreeNodeItem[] {
    // An id without a node adds nothing, so the result can be shorter than the list of ids.
    return nodeIds.flatMap((id) => this.getNode(id)?.item ?? []);
  }

  private getNode(nodeId: string): TreeModelNode | undefined {
    return this.getVisibleNodes().getModel().getNode(nodeId);
  }
}

function isSelectable(node: TreeModelNode | TreeModelNodePlaceholder): node is TreeModelNode {
  return isTreeModelNode(node) && !node.isSelectionDisabled;
}
