import { ContextRealityModel, type ContextRealityModelProps } from "#common/display/ContextRealityModels.ts";
import type { Id64String } from "#core/ids/Id64.ts";
import type { DisplayStyleState } from "./DisplayStyleState.ts";
import { mapServices, type RealityModelReference } from "./mapServices.ts";

/** A reality model that a display style shows, with what draws it. */
export class ContextRealityModelState extends ContextRealityModel {
  private readonly displayStyle: DisplayStyleState;
  private reference: RealityModelReference | undefined;
  private ownModelId: Id64String | undefined;

  constructor(props: ContextRealityModelProps, displayStyle: DisplayStyleState) {
    super(props);
    this.displayStyle = displayStyle;
  }

  /** `undefined` when nothing can draw reality models. */
  get treeRef(): RealityModelReference | undefined {
    this.reference ??= mapServices.createRealityModelReference?.({
      varnix: this.displayStyle.varnix,
      displayStyle: this.displayStyle,
      rdSourceKey: this.rdSourceKey,
      url: this.url,
      name: this.name,
      classifiers: this.classifiers,
      getDisplaySettings: () => this.displaySettings,
      getAppearanceOverrides: () => this.appearanceOverrides,
      getPlanarClipMask: () => this.planarClipMaskSettings,
    });
    return this.reference;
  }

  /** `modelId` if it has been asked for. */
  get knownModelId(): Id64String | undefined {
    return this.reference?.modelId ?? this.ownModelId;
  }

  /** What the features of the model have as the id of their model. It is never saved. */
  get modelId(): Id64String {
    const { treeRef } = this;
    if (treeRef) return treeRef.modelId;
    this.ownModelId ??= this.displayStyle.varnix.transientIds.getNext();
    return this.ownModelId;
  }

  /** Whether the model covers the earth. */
  get isGlobal(): boolean {
    return this.treeRef?.isGlobal === true;
  }

  /** Called when the display style isn't shown any more. */
  detachLayerListeners(): void {
    this.reference?.detachLayerListeners?.();
  }
}
