import type { Id64String } from "#core/ids/Id64.ts";
import type { Range3d } from "#geometry/foundation/Range3d.ts";
import type { LargeElement } from "./readTileModel.ts";
import { toRange } from "./tileRange.ts";

/**
 * The large meshes of a model of which only drafts are there, which are enough for its first tile. All others wait until those
 * meshes are prepared that they show.
 */
export class DraftedMeshes {
  private readonly elements: readonly LargeElement[];
  private readonly prepare: (elementId: Id64String, priority: number) => Promise<void>;
  private readonly prepared = new Map<Id64String, Promise<void>>();

  /** @param prepare stores the meshes of an element */
  constructor(elements: readonly LargeElement[], prepare: (elementId: Id64String, priority: number) => Promise<void>) {
    this.elements = elements;
    this.prepare = prepare;
  }

  /** Prepares the meshes that lie in a range, all at once. */
  async prepareWithin(range: Range3d, priority: number): Promise<void> {
    const met = this.elements.filter(({ box }) => range.intersectsRange(toRange(box)));
    await Promise.all(met.map(({ id }) => this.prepareOnce(id, priority)));
  }

  /** Prepares all that nobody has waited for, one after the other: tiles that are asked for meanwhile need threads. */
  async prepareRest(priority: number): Promise<void> {
    for (const { id } of this.elements) await this.prepareOnce(id, priority);
  }

  private prepareOnce(id: Id64String, priority: number): Promise<void> {
    const known = this.prepared.get(id);
    if (known) return known;
    const started = this.prepare(id, priority);
    this.prepared.set(id, started);
    return started;
  }
}
