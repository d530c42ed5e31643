/*
 * Keeps account of the elements whose geometry changes on a connection between `enter` and `exit`.
 * `enter` ties the scope to the connection and has the backend start its reports;
 * `notifyGeometryChanged` merges each report into one record per model and passes the changed
 * records to listeners. `exit` announces the end, stops the reports and frees the connection for
 * another scope, while `dispose` only frees it and tells neither the backend nor the listeners.
 */
import { ElementGeometryChange } from "#common/element/ElementGeometryChange.ts";
import type { ModelGeometryChangesProps } from "#common/element/ModelGeometryChangesProps.ts";
import { DbOpcode } from "#core/database/DbOpcode.ts";
import { QoEvent } from "#core/events/QoEvent.ts";
import type { Id64String } from "#core/ids/Id64.ts";
import { IpcApp } from "#frontend/services/IpcApp.ts";
import { Range3d } from "#geometry/foundation/Range3d.ts";
import type { BriefcaseConnection } from "./BriefcaseConnection.ts";

/** What has changed in one model since the scope began: for each element its last change. */
export interface ModelGeometryChanges {
  readonly id: Id64String;
  geometryGuid: string;
  readonly range: Range3d;
  readonly elements: Map<Id64String, ElementGeometryChange>;
}

/**
 * While it lasts, the backend reports each element whose geometry changes, so that views can draw these apart from the
 * tiles of their models. A connection has one at a time.
 */
export class GraphicalEditingScope {
  /** Raised with each scope that begins. */
  static readonly onEnter = new QoEvent<(scope: GraphicalEditingScope) => void>();

  readonly onExiting = new QoEvent<(scope: GraphicalEditingScope) => void>();
  readonly onExited = new QoEvent<(scope: GraphicalEditingScope) => void>();
  readonly onGeometryChanges = new QoEvent<
    (changes: readonly ModelGeometryChanges[], scope: GraphicalEditingScope) => void
  >();
  readonly varnix: BriefcaseConnection;
  private readonly geometryChanges = new Map<Id64String, ModelGeometryChanges>();
  private isDisposed = false;

  private constructor(varnix: BriefcaseConnection) {
    this.varnix = varnix;
    // Set before the backend is asked, so a second `enter` is refused even while the first still
    // waits.
    varnix.editingScope = this;
  }

  static async enter(varnix: BriefcaseConnection): Promise<GraphicalEditingScope> {
    if (varnix.editingScope) throw new Error("Cannot create an editing scope for an Varnix that already has one");
    const scope = new GraphicalEditingScope(varnix);
    try {
      await trackGeometry(varnix, true);
    } catch (error) {
      // Otherwise the connection would keep a scope that never began, and later calls of `enter`
      // would throw.
      scope.dispose();
      throw error;
    }
    GraphicalEditingScope.onEnter.raiseEvent(scope);
    return scope;
  }

  async exit(): Promise<void> {
    if (this.isDisposed || this.varnix.editingScope !== this)
      throw new Error("Cannot exit editing scope after it is disconnected from the Varnix");
    // Set before listeners run, so that calling `exit` again from one of them, or while the
    // backend answers, throws.
    this.isDisposed = true;
    try {
      this.onExiting.raiseEvent(this);
    } finally {
      try {
        await trackGeometry(this.varnix, false);
      } finally {
        // Reached even when the backend couldn't stop. The connection still holds this scope here,
        // so a listener can't enter a new one yet.
        this.onExited.raiseEvent(this);
        this.dispose();
      }
    }
  }

  dispose(): void {
    this.isDisposed = true;
    if (this.varnix.editingScope === this) this.varnix.editingScope = undefined;
  }

  /** All that has changed since the scope began, by model. */
  get changes(): Iterable<ModelGeometryChanges> {
    return this.geometryChanges.values();
  }

  getGeometryChangesForModel(modelId: Id64String): ModelGeometryChanges | undefined {
    return this.geometryChanges.get(modelId);
  }

  /** Called with what the backend tells. */
  notifyGeometryChanged(models: readonly ModelGeometryChangesProps[]): void {
    const changed: ModelGeometryChanges[] = [];
    const deletedIds: Id64String[] = [];
    for (const model of models) {
      const elementChanges = [...ElementGeometryChange.iterator(model)];
      if (elementChanges.length === 0) continue;
      // A model's record is made once and then updated in place, so whoever holds it sees later
      // changes too. An element modified in one report and deleted in the next has one entry, the
      // deletion.
      const changes = this.geometryChanges.get(model.id) ?? {
        id: model.id,
        geometryGuid: model.geometryGuid,
        range: new Range3d(),
        elements: new Map<Id64String, ElementGeometryChange>(),
      };
      this.geometryChanges.set(model.id, changes);
      changes.geometryGuid = model.geometryGuid;
      changes.range.setFromJSON(model.range);
      for (const change of elementChanges) {
        changes.elements.set(change.id, change);
        if (change.type === DbOpcode.Delete) deletedIds.push(change.id);
      }
      changed.push(changes);
    }
    if (deletedIds.length > 0) {
      // Done before listeners hear of the changes. The hilited ids need their own call, since they
      // don't have to follow the selection.
      this.varnix.selectionSet.remove(deletedIds);
      this.varnix.hilited.elements.deleteIds(deletedIds);
    }
    if (changed.length > 0) this.onGeometryChanges.raiseEvent(changed, this);
  }
}

/** Starts or ends the backend's reports of changed geometry. */
async function trackGeometry({ key }: BriefcaseConnection, isWanted: boolean): Promise<void> {
  const isTracking = await IpcApp.appFunctionIpc.toggleGraphicalEditingScope(key, isWanted);
  // The answer tells whether changes are followed now: `true` after asking for `false` gives "is
  // still", `false` after asking for `true` gives "can't be".
  if (isTracking !== isWanted) throw new Error(`Changed geometry ${isTracking ? "is still" : "can't be"} followed`);
}
