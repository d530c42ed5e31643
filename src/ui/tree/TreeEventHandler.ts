/*
 * Turns what people do in a tree into changes of its model, which is all that this code writes to.
 * Changes go through `modifyModel` and look nodes up by id there, so a node that is gone by then
 * is skipped. Selections and checkbox states arrive as streams, and each value is applied as it
 * comes. Selection streams live in `selecting`, which the next replacement ends; checkbox streams
 * and loads live in `subscriptions` until `dispose`.
 */
import { Subscription } from "rxjs";
import { UnexpectedErrors } from "#core/errors/UnexpectedErrors.ts";
import type { TreeNodeLoader } from "./load/AbstractTreeNodeLoader.ts";
import type { TreeModelNode } from "./model/TreeModel.ts";
import type { TreeModelSource } from "./model/TreeModelSource.ts";
import type {
  TreeCheckboxStateChangeEventArgs,
  TreeEvents,
  TreeNodeEventArgs,
  TreeSelectionModificationEventArgs,
  TreeSelectionReplacementEventArgs,
} from "./select/TreeEvents.ts";

export interface TreeEventHandlerParams {
  readonly modelSource: TreeModelSource;
  readonly nodeLoader: TreeNodeLoader;
  /** Gets a label that people have typed. Without it, labels can't be edited. */
  readonly editingParams?: {
    /**
     * Called once the editor is closed. The label in the model isn't touched here, so the receiver
     * has to see to it that the new one gets there.
     */
    readonly onNodeUpdated: (args: { readonly node: TreeModelNode; readonly newValue: string }) => void;
  };
}

/** Handles what people do in a tree: opens and closes nodes, selects, checks, edits labels. */
export class TreeEventHandler implements TreeEvents {
  protected readonly modelSource: TreeModelSource;
  protected readonly nodeLoader: TreeNodeLoader;
  private readonly editing: TreeEventHandlerParams["editingParams"];
  /** Ends with the handler. */
  private readonly subscriptions = new Subscription();
  /** Ends with the next selection. */
  private selecting = new Subscription();

  constructor({ modelSource, nodeLoader, editingParams }: TreeEventHandlerParams) {
    this.modelSource = modelSource;
    this.nodeLoader = nodeLoader;
    this.editing = editingParams;
  }

  /**
   * Ends loads that this handler waits for as well. A load that others have subscribed to goes on
   * for them.
   */
  dispose(): void {
    this.selecting.unsubscribe();
    this.subscriptions.unsubscribe();
  }

  onNodeExpanded({ nodeId }: TreeNodeEventArgs): void {
    this.setExpanded(nodeId, true);
    const node = this.modelSource.getModel().getNode(nodeId);
    // `undefined` means that nobody has asked for the children yet, while 0 is a known leaf.
    // Loading child 0 brings the number of children too; those still absent then are placeholders,
    // which load when they are drawn.
    if (node && node.numChildren === undefined)
      this.subscriptions.add(this.nodeLoader.loadNode(node, 0).subscribe({ error: reportError }));
  }

  onNodeCollapsed({ nodeId }: TreeNodeEventArgs): void {
    this.setExpanded(nodeId, false);
  }

  private setExpanded(nodeId: string, isExpanded: boolean): void {
    this.modelSource.modifyModel((model) => {
      const node = model.getNode(nodeId);
      if (node) node.isExpanded = isExpanded;
    });
  }

  /**
   * Adds to the running selection without ending it, so a replacement that still emits and this
   * modification both go on until the next replacement.
   */
  onSelectionModified({ modifications }: TreeSelectionModificationEventArgs): void {
    const subscription = modifications.subscribe({
      next: ({ selectedNodeItems, deselectedNodeItems }) =>
        this.modelSource.modifyModel((model) => {
          // Deselects first, so that an id in both lists ends up selected: with a and b deselected
          // and b selected, a is off and b is on.
          for (const [items, isSelected] of [
            [deselectedNodeItems, false],
            [selectedNodeItems, true],
          ] as const)
            for (const { id } of items) {
              const node = model.getNode(id);
              if (node) node.isSelected = isSelected;
            }
        }),
      error: reportError,
    });
    this.selecting.add(subscription);
  }

  /**
   * Only the first value clears the old selection; later ones add to it. With a and b selected,
   * the values [b, c] and [d] first turn a off and c on, then d on, which leaves b, c and d. Until
   * the first value comes, the old selection stays.
   */
  onSelectionReplaced({ replacements }: TreeSelectionReplacementEventArgs): void {
    this.selecting.unsubscribe();
    let isFirst = true;
    // A closed subscription ends at once whatever is added to it, hence a new one for each
    // replacement.
    this.selecting = new Subscription();
    const subscription = replacements.subscribe({
      next: ({ selectedNodeItems }) => {
        const selected = new Set(selectedNodeItems.map(({ id }) => id));
        const current = this.modelSource.getModel();
        const deselected = isFirst ? Array.from(current.iterateTreeModelNodes()).filter((node) => node.isSelected) : [];
        isFirst = false;
        this.modelSource.modifyModel((model) => {
          for (const { id } of deselected) {
            // What is selected again is left alone here rather than switched off and on.
            const node = selected.has(id) ? undefined : model.getNode(id);
            if (node) node.isSelected = false;
          }
          for (const id of selected) {
            const node = model.getNode(id);
            if (node) node.isSelected = true;
          }
        });
      },
      error: reportError,
    });
    this.selecting.add(subscription);
  }

  onCheckboxStateChanged({ stateChanges }: TreeCheckboxStateChangeEventArgs): void {
    // Kept apart from `selecting`, so that a new selection doesn't cut off checkbox changes that
    // are still coming.
    const subscription = stateChanges.subscribe({
      next: (changes) =>
        this.modelSource.modifyModel((model) => {
          for (const { nodeItem, newState } of changes) {
            const node = model.getNode(nodeItem.id);
            if (node) node.checkbox.state = newState;
          }
        }),
      error: reportError,
    });
    this.subscriptions.add(subscription);
  }

  onDelayedNodeClick({ nodeId }: TreeNodeEventArgs): void {
    this.onNodeEditorActivated({ nodeId });
  }

  onNodeEditorActivated({ nodeId }: TreeNodeEventArgs): void {
    const { editing } = this;
    if (!editing) return;
    const close = () =>
      this.modelSource.modifyModel((model) => {
        const node = model.getNode(nodeId);
        if (node) node.editingInfo = undefined;
      });
    this.modelSource.modifyModel((model) => {
      const edited = model.getNode(nodeId);
      if (!edited) return;
      // `TreeNodeRenderer` draws the editor in place of the label as long as this is set, and
      // hands it these two callbacks.
      edited.editingInfo = {
        onCommit: (node, newValue) => {
          // Closes before telling, so the editor is gone even if the receiver throws.
          close();
          editing.onNodeUpdated({ node, newValue });
        },
        onCancel: close,
      };
    });
  }
}

/**
 * Given to each subscription, as RxJS would otherwise throw a failure later, outside of any
 * caller. What a stream brought before it failed stays in the model.
 */
function reportError(error: unknown): void {
  UnexpectedErrors.handle(error);
}
