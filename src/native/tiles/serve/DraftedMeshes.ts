import { setImmediate } from "node:timers/promises";
import type { Id64String } from "#core/ids/Id64.ts";
import type { Range3d } from "#geometry/foundation/Range3d.ts";
import { hasLevels, type StreamWork } from "#native/tiles/bodies/StreamWork.ts";
import type { LargeElement } from "./readTileModel.ts";
import { toRange } from "./tileRange.ts";

/**
 * Stores the meshes of an element. Calls `onProgress` whenever threads begin to share some of the work on them, and
 * `getPriority` for each part of it.
 */
type PrepareMesh = (
  elementId: Id64String,
  getPriority: () => number,
  onProgress: (work: StreamWork) => void,
) => Promise<unknown>;

/** The meshes of an element from when they are wanted. */
interface Preparation {
  /** That of the most urgent tile that needs them. */
  priority: number;
  /** What tiles are made of until all is stored. */
  work?: StreamWork;
  isStored: boolean;
  /** Settled when any of these changes but the priority. */
  progress: PromiseWithResolvers<void>;
}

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
  private readonly prepare: PrepareMesh;
  private readonly preparations = new Map<Id64String, Preparation>();

  constructor(elements: readonly LargeElement[], drafts: Promise<unknown>, prepare: PrepareMesh) {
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

  /**
   * Prepares the meshes that lie in a range, all at once.
   * @param tolerance of the coarsest level of detail that is needed, see `hasLevels`
   * @returns the work on those that aren't stored yet, by their elements
   */
  async prepareWithin(range: Range3d, priority: number, tolerance: number): Promise<Map<Id64String, StreamWork>> {
    const works = new Map<Id64String, StreamWork>();
    const prepare = async ({ id }: LargeElement) => {
      const preparation = this.prepareOnce(id, priority);
      while (!preparation.isStored && !(preparation.work && hasLevels(preparation.work, tolerance)))
        await preparation.progress.promise;
      if (preparation.work) works.set(id, preparation.work);
    };
    await Promise.all(this.elements.filter(({ box }) => range.intersectsRange(toRange(box))).map(prepare));
    return works;
  }

  /** The work on the meshes of some elements, as far as it is begun and not stored yet. */
  findBegun(elementIds: readonly Id64String[]): [Id64String, StreamWork][] {
    return elementIds.flatMap((id) => {
      const work = this.preparations.get(id)?.work;
      return work ? [[id, work]] : [];
    });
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
      for (const { id } of rest) {
        const preparation = this.prepareOnce(id, priority);
        while (!preparation.isStored) await preparation.progress.promise;
      }
    };
    await Promise.all(Array.from({ length: count }, prepareNext));
  }

  private prepareOnce(id: Id64String, priority: number): Preparation {
    const known = this.preparations.get(id);
    if (known) {
      known.priority = Math.min(known.priority, priority);
      return known;
    }
    const preparation: Preparation = { priority, isStored: false, progress: Promise.withResolvers() };
    const note = (change: Partial<Preparation>) => {
      const { progress } = preparation;
      Object.assign(preparation, change, { progress: Promise.withResolvers() });
      progress.resolve();
    };
    this.preparations.set(id, preparation);
    this.prepare(
      id,
      () => preparation.priority,
      (work) => note({ work }),
    ).finally(() => note({ work: undefined, isStored: true }));
    return preparation;
  }
}
