import type { BatchUse, DrawCommand } from "#frontend/webgl/graphics/RenderCommands.ts";
import type { CommandDrawer } from "./CommandDrawer.ts";
import type { PickedBatch } from "./PickBuffer.ts";

type Batches = Iterable<BatchUse>;

/** Numbers the features of a classifier, from 1 on, for the pixels that lie within them. */
export class ClassifierFeatures {
  /** In the order of their bases. */
  readonly batches: PickedBatch[] = [];
  numFeatures = 0;
  /** Whether any of the features stands out. */
  anyEmphasized = false;
  private readonly drawer: CommandDrawer;

  constructor(drawer: CommandDrawer) {
    this.drawer = drawer;
  }

  clear(): void {
    this.batches.length = 0;
    this.numFeatures = 0;
    this.anyEmphasized = false;
  }

  /** Takes the features of these batches in place of the ones before. */
  collect(batches: Batches): void {
    this.clear();
    for (const use of batches) {
      const { batch, branch } = use;
      this.batches.push({ base: this.numFeatures + 1, batch, branch });
      this.numFeatures += batch.features.numFeatures;
      const { anyHilited, anyFlashed, anyEmphasized } = this.drawer.getBatchLookup(use);
      this.anyEmphasized ||= anyHilited || anyFlashed || anyEmphasized;
    }
  }

  /** Returns what changes whenever a feature is drawn otherwise. */
  getVersion(batches: Batches): string {
    return Array.from(batches, (use) => this.drawer.getBatchLookup(use).version).join(",");
  }

  /** The number of a command's first feature. */
  readonly getBase = ({ batch }: DrawCommand): number =>
    this.batches.find((numbered) => numbered.batch === batch)?.base ?? 0;
}
