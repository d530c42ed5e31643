import { AppServices } from "#frontend/AppServices.ts";
import type { RenderClipVolume } from "#frontend/render/RenderClipVolume.ts";
import { ClipVector } from "#geometry/clip/ClipVector.ts";
import type { ModelTreeView } from "./ModelTreeView.ts";
import { getModelCut } from "./modelAnimation.ts";

/** The clip that a view applies to one model: that of the model's clip group, with the cut of the animation. */
export class ModelClip {
  private group: { readonly json: unknown; readonly clip: ClipVector } | undefined;
  private cut: ClipVector | undefined;
  private volume: RenderClipVolume | undefined;

  /** Returns `undefined` if nothing cuts the model. The volume holds until the next call. */
  getVolume(view: ModelTreeView, modelId: string): RenderClipVolume | undefined {
    const json = view.details?.modelClipGroups.find(({ models }) => models?.includes(modelId))?.clip;
    const cut = getModelCut(view, modelId);
    if (json === this.group?.json && cut === this.cut) return this.volume;
    if (json !== this.group?.json)
      this.group = json === undefined ? undefined : { json, clip: ClipVector.fromJSON(json) };
    this.cut = cut;
    const clip = ClipVector.createCapture([...(this.group?.clip.clips ?? []), ...(cut?.clips ?? [])]);
    this.volume?.dispose();
    this.volume = clip.isValid ? AppServices.renderSystem.createClipVolume(clip) : undefined;
    return this.volume;
  }
}
