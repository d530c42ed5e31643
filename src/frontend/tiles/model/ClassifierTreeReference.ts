/*
 * Finds the tile tree for whichever classifier is active, and changes trees when that classifier
 * or the style's script changes. `createClassifierId` turns both into a tree id, and `treeOwner`
 * compares it with the id of the owner it holds. Nothing has to announce a change, because the id
 * is built again at each access.
 */
import type { SpatialClassifier } from "#common/display/SpatialClassifiers.ts";
import { BatchType } from "#common/render/BatchType.ts";
import type { RenderScheduleScriptReference } from "#common/schedule/RenderScheduleScript.ts";
import { Id64 } from "#core/ids/Id64.ts";
import { AppServices } from "#frontend/AppServices.ts";
import type { TileTreeOwner } from "#frontend/connection/TileTreeRegistry.ts";
import type { VarnixConnection } from "#frontend/connection/VarnixConnection.ts";
import { TileTreeReference } from "#frontend/tiles/TileTreeReference.ts";
import { getModelTreeOwner, type ModelTreeId, modelTreeSupplier } from "./modelTreeSupplier.ts";
import { getScriptInfoForTreeId } from "./scriptInfo.ts";
import type { VarnixTileTree } from "./VarnixTileTree.ts";

/** What a classifier's tree reads of a display style. */
export interface ClassifierStyle {
  /**
   * Its timeline and animation id become part of the tree id.
   */
  readonly scheduleScriptReference?: RenderScheduleScriptReference;
}

/** Returns the id of the tree of a classifier's model. Without a classifier it names no model, and there is no tree. */
export function createClassifierId(classifier: SpatialClassifier | undefined, style?: ClassifierStyle): ModelTreeId {
  const { tileAdmin } = AppServices;
  // The invalid id stands in for the missing classifier, so callers get a complete id in either
  // case: planar type, expansion 0.
  const modelId = classifier?.modelId ?? Id64.invalid;
  const script = getScriptInfoForTreeId(modelId, style?.scheduleScriptReference);
  return {
    modelId,
    is3d: true,
    isPlanProjection: false,
    timeline: script?.timeline,
    treeId: {
      type: classifier?.isVolumeClassifier ? BatchType.VolumeClassifier : BatchType.PlanarClassifier,
      expansion: classifier?.expand ?? 0,
      animationId: script?.animationId,
      disablePolyfaceDecimation: tileAdmin.disablePolyfaceDecimation,
    },
  };
}

/** A model that tells the parts of a reality model apart: the classifier that is in use at the time. */
export class ClassifierTreeReference extends TileTreeReference {
  /**
   * The container is kept, not the classifier active at construction; otherwise a later switch
   * would go unseen.
   */
  private readonly classifiers: { readonly active: SpatialClassifier | undefined };
  private readonly varnix: VarnixConnection;
  private readonly style: ClassifierStyle | undefined;
  /**
   * The owner for the last id asked for; undefined until the first access to `treeOwner`.
   */
  private owner: TileTreeOwner<VarnixTileTree, ModelTreeId> | undefined;

  constructor(
    classifiers: { readonly active: SpatialClassifier | undefined },
    varnix: VarnixConnection,
    style?: ClassifierStyle,
  ) {
    super();
    this.classifiers = classifiers;
    this.varnix = varnix;
    this.style = style;
  }

  get activeClassifier(): SpatialClassifier | undefined {
    return this.classifiers.active;
  }

  override get castsShadows(): boolean {
    return false;
  }

  override get treeOwner(): TileTreeOwner<VarnixTileTree, ModelTreeId> {
    // Ids are compared by content, since each call makes a new object. While they are equal the
    // same owner is returned; going from a planar to a volume classifier, for example, changes the
    // type and fetches another one.
    const id = createClassifierId(this.activeClassifier, this.style);
    if (!this.owner || modelTreeSupplier.compareTileTreeIds(this.owner.id, id) !== 0)
      this.owner = getModelTreeOwner(id, this.varnix);
    return this.owner;
  }
}
