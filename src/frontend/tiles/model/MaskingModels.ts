import { PlanarClipMaskMode, type PlanarClipMaskSettings } from "#common/display/PlanarClipMaskSettings.ts";
import { FeatureOverrides } from "#common/render/FeatureOverrides.ts";
import type { VarnixConnection } from "#frontend/connection/VarnixConnection.ts";
import type { PlanarClassificationSources } from "#frontend/tiles/PlanarClassification.ts";
import type { SceneContext } from "#frontend/tiles/SceneContext.ts";
import type { TileTreeReference } from "#frontend/tiles/TileTreeReference.ts";
import { Range3d } from "#geometry/foundation/Range3d.ts";
import { collectMaskRefs } from "./MaskTreeReference.ts";

/** Finds what cuts holes into a ground or a reality model. Its reference keeps this. */
export class MaskingModels {
  private readonly masked: TileTreeReference;
  private readonly varnix: VarnixConnection;
  /** The references that belong to the settings which name the models. */
  private known: { readonly settings: PlanarClipMaskSettings; readonly references: TileTreeReference[] } | undefined;

  constructor(masked: TileTreeReference, varnix: VarnixConnection) {
    this.masked = masked;
    this.varnix = varnix;
  }

  /** `undefined` when nothing does, and while the models aren't known. */
  find({ viewport }: SceneContext, settings?: PlanarClipMaskSettings): PlanarClassificationSources["mask"] {
    if (!settings?.isValid) return undefined;
    if (settings.mode === PlanarClipMaskMode.Priority) {
      const priority = settings.priority ?? this.masked.planarClipMaskPriority;
      const others = [...(viewport.getTileTreeRefs?.() ?? [])];
      const references = others.filter((other) => other !== this.masked && other.planarClipMaskPriority > priority);
      return { settings, references };
    }
    if (this.known?.settings !== settings) {
      const { varnix } = this;
      const modelIds = [...(settings.modelIds ?? [])];
      // They are loaded with the tree; until then there is no mask.
      if (varnix.models.filterLoaded(new Set(modelIds))) return undefined;
      this.known = { settings, references: [] };
      collectMaskRefs(
        varnix,
        modelIds,
        undefined,
        this.known.references,
        Range3d.createNull(),
        createOverrides(settings),
      );
    }
    return this.known;
  }
}

/** Returns what hides the parts of the models that don't mask; `undefined` if the whole models do. */
function createOverrides({ mode, elementIds, subCategoryIds }: PlanarClipMaskSettings): FeatureOverrides | undefined {
  const { IncludeSubCategories, IncludeElements, ExcludeElements } = PlanarClipMaskMode;
  const overrides = new FeatureOverrides();
  if (mode === IncludeSubCategories && subCategoryIds) {
    overrides.setVisibleSubCategories(subCategoryIds);
    return overrides;
  }
  if (!elementIds || (mode !== IncludeElements && mode !== ExcludeElements)) return undefined;
  overrides.ignoreSubCategory = true;
  overrides.isAlwaysDrawnExclusive = mode === IncludeElements;
  if (mode === IncludeElements) overrides.setAlwaysDrawn(elementIds);
  else overrides.setNeverDrawn(elementIds);
  return overrides;
}
