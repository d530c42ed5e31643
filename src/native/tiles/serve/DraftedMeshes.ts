import { setImmediate } from "node:timers/promises";
import type { Id64String } from "#core/ids/Id64.ts";
import type { Range3d } from "#geometry/foundation/Range3d.ts";
import type { LargeElement } from "./readTileModel.ts";
import { toRange } from "./tileRange.ts";

/**
 * The large meshes of a model of which only drafts are there, which are enough for its first tile. All others wait until those
 * meshes are prepared that they show.
 */
export class DraftedMeshes {
  /** Settled when the drafts are there, or can't be made. */
  readonly drafts: Promise<unknown>;
  /** Tells threads whether `drafts` is settled: 1 when it is. */
  readonly draftCell = new Int32Array(new SharedArrayBuffer(4));
  /** Settled when threads have no more to do for the first tile than one of them can do; set while they have. */
  firstTile: Promise<unknown> | undefined;
  private readonly elements: readonly LargeElement[];
  private readonly prepare: (elementId: Id64String, priority: number) => Promise<unknown>;
  private readonly prepared = new Map<Id64String, Promise<unknown>>();

  /** @param prepare stores the meshes of an element */
  constructor(
    elements: readonly LargeElement[],
    drafts: Promise<unknown>,
    prepare: (elementId: Id64String, priority: number) => Promise<unknown>,
  ) {
    this.elements = elements;
    this.prepare = prepare;
    this.drafts = drafts.finally(() => {
      Atomics.store(this.draftCell, 0, 1);
      Atomics.notify(this.draftCell, 0);
    });
  }

  get areDrafted(): boolean {
    return this.draftCell[0] === 1;
  }

  /** Prepares the meshes that lie in a range, all at once. */
  async prepareWithin(range: Range3d, priority: number): Promise<void> {
    const met = this.elements.filter(({ box }) => range.intersectsRange(toRange(box)));
    await Promise.all(met.map(({ id }) => this.prepareOnce(id, priority)));
  }

  /**
   * Prepares all that nobody has waited for.
   * @param count how many at once: tiles that are asked for meanwhile need threads
   */
  async prepareRest(priority: number, count: number): Promise<void> {
    await this.drafts;
    // Callers that have waited for the model ask for its first tile now.
    await setImmediate();
    await this.firstTile;
    const rest = this.elements.values();
    const prepareNext = async () => {
      for (const { id } of rest) await this.prepareOnce(id, priority);
    };
    await Promise.all(Array.from({ length: count }, prepareNext));
  }

  private prepareOnce(id: Id64String, priority: number): Promise<unknown> {
    const known = this.prepared.get(id);
    if (known) return known;
    const started = this.prepare(id, priority);
    this.prepared.set(id, started);
    return started;
  }
}
