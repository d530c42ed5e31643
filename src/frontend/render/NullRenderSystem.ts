/*
 * Lets code ask for graphics and targets where nothing is to be drawn. Requests for graphics yield
 * `undefined`, which callers must accept, while both target methods return a new `NullTarget` at
 * each call.
 */
import { NullTarget } from "./NullTarget.ts";
import { RenderSystem } from "./RenderSystem.ts";

/** Makes no graphics, and targets that draw nothing. */
export class NullRenderSystem extends RenderSystem {
  override get isValid(): boolean {
    return false;
  }

  override createTarget(): NullTarget {
    return new NullTarget();
  }

  override createOffscreenTarget(): NullTarget {
    return new NullTarget();
  }

  override createGraphic(): undefined {}
  override createGraphicList(): undefined {}
  override createGraphicBranch(): undefined {}
  override createBatch(): undefined {}
  override createRenderGraphic(): undefined {}
  override createGraphicFromTemplate(): undefined {}
  override dispose(): void {}
}
