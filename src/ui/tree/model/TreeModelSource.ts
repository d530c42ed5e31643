import { useCallback, useSyncExternalStore } from "react";
import { QoUiEvent } from "#core/events/QoUiEvent.ts";
import { MutableTreeModel } from "./MutableTreeModel.ts";
import type { TreeModel } from "./TreeModel.ts";

/** Holds the state of a tree, and tells of its changes. */
export class TreeModelSource {
  /** Raised with the new version after each change. */
  readonly onModelChanged = new QoUiEvent<{ readonly model: TreeModel }>();
  private model: MutableTreeModel;
  private isChanging = false;

  constructor(model = new MutableTreeModel()) {
    this.model = model;
  }

  getModel(): TreeModel {
    return this.model;
  }

  /**
   * Calls the callback, which changes the model and its nodes in place. What it holds may not be changed afterwards. A
   * change within another one is reported together with it.
   */
  modifyModel(callback: (model: MutableTreeModel) => void): void {
    if (this.isChanging) {
      callback(this.model);
      return;
    }
    this.isChanging = true;
    try {
      this.model.change(callback);
    } finally {
      this.isChanging = false;
      // What a callback that failed has done shows, too.
      this.model = new MutableTreeModel(this.model);
      this.onModelChanged.emit({ model: this.model });
    }
  }
}

/** Returns the model of a source, and draws the component again after each change. */
export function useTreeModel(modelSource: TreeModelSource): TreeModel {
  const subscribe = useCallback(
    (onChange: () => void) => modelSource.onModelChanged.addListener(onChange),
    [modelSource],
  );
  return useSyncExternalStore(subscribe, () => modelSource.getModel());
}
