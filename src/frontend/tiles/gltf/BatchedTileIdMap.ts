import type { Id64String } from "#core/ids/Id64.ts";
import { isRecord } from "#core/json/isRecord.ts";
import type { VarnixConnection } from "#frontend/connection/VarnixConnection.ts";

/** Gives the features of batched tiles ids, as elements have them. Features with the same properties are one. */
export class BatchedTileIdMap {
  private readonly varnix: VarnixConnection;
  private readonly idsByProperties = new Map<string, Id64String>();
  private readonly propertiesById = new Map<Id64String, unknown>();

  constructor(varnix: VarnixConnection) {
    this.varnix = varnix;
  }

  /** Returns the id of the feature with these properties. */
  getBatchId(properties: unknown): Id64String {
    const key = JSON.stringify(properties);
    let id = this.idsByProperties.get(key);
    if (id === undefined) {
      id = this.varnix.transientIds.getNext();
      this.idsByProperties.set(key, id);
      this.propertiesById.set(id, properties);
    }
    return id;
  }

  /** Returns the properties of a feature; `undefined` if it isn't known or has none by name. */
  getFeatureProperties(id: Id64String): Readonly<Record<string, unknown>> | undefined {
    const properties = this.propertiesById.get(id);
    return isRecord(properties) ? properties : undefined;
  }

  *entries(): Iterable<{ id: Id64String; properties: Readonly<Record<string, unknown>> }> {
    for (const [id, properties] of this.propertiesById) if (isRecord(properties)) yield { id, properties };
  }
}
