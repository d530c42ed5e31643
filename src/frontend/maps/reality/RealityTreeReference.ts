/*
 * Connects one reality model of a view with its tile tree. The constructor settles the source key
 * and the model id; from these and the current mask an id is built, and the supplier hands out the
 * owner of the tree with that id. Most other members read the tree through that owner. Until the
 * tree has loaded they see undefined, and so answer false or nothing. On top of this come height
 * and draping for drawing, a twin that yields triangles, tooltips from the properties of features,
 * and attribution cards, for which the table of cards itself remembers what it already holds.
 */
import { PlanarClipMaskPriority } from "#common/display/PlanarClipMaskSettings.ts";
import { RealityDataProvider, type RealityDataSourceKey } from "#common/display/RealityDataSourceKey.ts";
import { RealityModelDisplaySettings } from "#common/display/RealityModelDisplaySettings.ts";
import { CompressedId64Set } from "#core/ids/CompressedId64Set.ts";
import { Id64, type Id64String } from "#core/ids/Id64.ts";
import { AppServices } from "#frontend/AppServices.ts";
import type { TileTreeOwner } from "#frontend/connection/TileTreeRegistry.ts";
import { createRecordOfJson } from "#frontend/property/createRecordOfJson.ts";
import { isPrimitiveValue } from "#frontend/property/PropertyValue.ts";
import { makeHTMLElement, makeLogoCard } from "#frontend/services/pageElements.ts";
import type { SceneContext } from "#frontend/tiles/SceneContext.ts";
import type { TileDrawArgParams } from "#frontend/tiles/TileDrawArgs.ts";
import type { TileGeometryCollector } from "#frontend/tiles/TileGeometryCollector.ts";
import type { TileTree } from "#frontend/tiles/TileTree.ts";
import type { TileHit } from "#frontend/tiles/TileTreeReference.ts";
import type { TileUser } from "#frontend/tiles/TileUser.ts";
import type { RealityModelReferenceProps } from "#frontend/view/mapServices.ts";
import type { Transform } from "#geometry/matrices/Transform.ts";
import { getCopyrights } from "./getCopyrights.ts";
import type { ProduceGeometry } from "./RealityContentLoader.ts";
import { RealityDataSource } from "./RealityDataSource.ts";
import type { RealityModelTileTree } from "./RealityModelTileTree.ts";
import { RealityReference } from "./RealityReference.ts";
import { type RealityTreeId, realityTreeSupplier } from "./RealityTreeSupplier.ts";
import { realityServices } from "./realityServices.ts";

const openStreetMapCopyright = "https://www.openstreetmap.org/copyright";

export interface RealityTreeReferenceProps extends RealityModelReferenceProps {
  /**
   * Left out for a reference that draws. It goes into the tree id, so trees for triangles and
   * trees for display are never shared.
   */
  readonly produceGeometry?: ProduceGeometry;
}

/** How one view draws a tileset. */
export class RealityTreeReference extends RealityReference {
  override readonly modelId: Id64String;
  readonly useCachedDecorations: boolean | undefined;
  /**
   * Only narrows the type of what the base constructor has stored. With standard class fields, a
   * plain declaration would set the property to undefined again after super() returns.
   */
  declare protected readonly props: RealityTreeReferenceProps;
  private readonly sourceKey: RealityDataSourceKey;
  /**
   * Kept between calls, and dropped by treeOwner once the mask names other models.
   */
  private owner: TileTreeOwner<RealityModelTileTree, RealityTreeId> | undefined;

  constructor(props: RealityTreeReferenceProps) {
    super(props);
    const { rdSourceKey, url = "", displayStyle, varnix } = props;
    // Has to come before the model id, because createTreeId reads the source key.
    this.sourceKey = rdSourceKey ?? RealityDataSource.createKeyFromUrl(url, RealityDataProvider.Pellora);
    // A given id wins. Next comes the transient id of an existing tree that shows the same and
    // that no model of the style uses, so that tree can serve again. Only then is a new id drawn.
    // The invalid id merely fills the field, as the comparison behind this search leaves model ids
    // out.
    this.modelId =
      props.modelId ??
      realityTreeSupplier.findCompatibleContextRealityModelId(this.createTreeId(Id64.invalid), displayStyle) ??
      varnix.transientIds.getNext();
    this.useCachedDecorations = realityServices.sourceProviders?.find(this.sourceKey.provider)?.useCachedDecorations;
  }

  private createTreeId(modelId: Id64String): RealityTreeId {
    // The mask is asked for on every call, so the id follows its changes. Sorting makes the same
    // models give the same text in whatever order the mask lists them.
    const modelIds = this.props.getPlanarClipMask?.()?.modelIds;
    return {
      rdSourceKey: this.sourceKey,
      modelId,
      maskModelIds: modelIds && CompressedId64Set.sortAndCompress(modelIds),
      deduplicateVertices: false,
      produceGeometry: this.props.produceGeometry,
    };
  }

  override get treeOwner(): TileTreeOwner<RealityModelTileTree, RealityTreeId> {
    const id = this.createTreeId(this.modelId);
    // The models of a mask are a part of the tree's id, so another mask needs another tree.
    if (this.owner?.id.maskModelIds !== id.maskModelIds) this.owner = undefined;
    // Looked up only when no owner is kept. All other parts of the id stay fixed for the life of
    // the reference, which is why comparing the mask above is enough.
    this.owner ??= realityTreeSupplier.getOwner(id, this.props.varnix);
    return this.owner;
  }

  /** Whether the tiles cover the earth. */
  get isGlobal(): boolean {
    // False as long as the tree hasn't loaded, so the mask priority below and the height in
    // computeTransform can change once it has.
    return this.treeOwner.tileTree?.isContentUnbounded === true;
  }

  get hasUnknownTiles(): boolean {
    return this.treeOwner.tileTree?.loader.hasUnknownTiles === true;
  }

  get hasMissingTilesets(): boolean {
    return this.treeOwner.tileTree?.loader.hasMissingTilesets === true;
  }

  override get planarClipMaskPriority(): number {
    return this.isGlobal ? PlanarClipMaskPriority.GlobalRealityModel : PlanarClipMaskPriority.RealityModel;
  }

  override createDrawArgParams(context: SceneContext, tree?: TileTree): TileDrawArgParams | undefined {
    const params = super.createDrawArgParams(context, tree);
    const maximumScreenSpaceError = this.treeOwner.tileTree?.loader.props.maximumScreenSpaceError;
    // Stands after the spread, so the value of the tileset replaces one from the base class, even
    // when it is undefined.
    return params && { ...params, maximumScreenSpaceError };
  }

  /** A model of the whole earth lies as high as the map. */
  protected override computeTransform(tree: TileTree): Transform {
    const location = super.computeTransform(tree);
    const { varnix, displayStyle } = this.props;
    const bias = displayStyle.backgroundMapElevationBias;
    // With a bias of 30, the origin goes down by 30. Models that cover only a part of the earth
    // keep their height.
    if (this.isGlobal && varnix.isGeoLocated && bias !== undefined) location.origin.z -= bias;
    return location;
  }

  override addToScene(context: SceneContext): void {
    // The wish to be draped comes from the loader, so a model isn't registered for it before its
    // tree is there.
    const isDraped = this.treeOwner.tileTree?.loader.props.doDrapeBackgroundMap === true;
    if (isDraped && context.viewport.varnix.isGeoLocated) context.addBackgroundDrapedModel(this);
    super.addToScene(context);
  }

  // Geometry

  override collectTileGeometry(collector: TileGeometryCollector): void {
    // A reference made for display adds nothing; the twin from _createGeometryTreeReference has
    // the option set and passes this test.
    if (this.props.produceGeometry) this._collectTileGeometry(collector);
  }

  /** Returns a reference to the triangles of the same data. */
  _createGeometryTreeReference({ reprojectGeometry = false } = {}): RealityTreeReference {
    // Model id and source stay the same, but the other produceGeometry makes another tree id and
    // hence a tree of its own. The one on display isn't touched.
    return new RealityTreeReference({
      ...this.props,
      modelId: this.modelId,
      rdSourceKey: this.sourceKey,
      produceGeometry: reprojectGeometry ? "reproject" : "yes",
      // Display settings of the view are replaced by the defaults, so they have no say in the
      // triangles.
      getDisplaySettings: () => RealityModelDisplaySettings.defaults,
    });
  }

  // Texts

  override canSupplyToolTip(hit: TileHit): boolean {
    return super.canSupplyToolTip(hit) || this.findProperties(hit) !== undefined;
  }

  override async getToolTip(hit: TileHit): Promise<HTMLElement | string | undefined> {
    const fromClassifier = await super.getToolTip(hit);
    const properties = this.findProperties(hit);
    // The text of the base class goes before the properties of the feature; the two are never
    // mixed.
    if (fromClassifier || !properties) return fromClassifier;
    const element = makeHTMLElement("div");
    for (const [name, content] of Object.entries(properties)) {
      const { value } = createRecordOfJson(name, content);
      // Lists and nested objects get no line, nor do values whose display text is empty.
      if (isPrimitiveValue(value) && value.displayValue)
        makeHTMLElement("div", { parent: element, innerText: `${name}: ${value.displayValue}` });
    }
    return element;
  }

  /** Returns what the tileset says of the feature under the cursor. */
  private findProperties({ varnix, sourceId }: TileHit): Readonly<Record<string, unknown>> | undefined {
    const tree = this.treeOwner.tileTree;
    // Ids of features mean something only within their own connection, so a hit from another one
    // is turned away before the lookup.
    return tree?.varnix === varnix ? tree.batchTableProperties?.getFeatureProperties(sourceId) : undefined;
  }

  override async addAttributions(cards: HTMLTableElement, viewport: object): Promise<void> {
    this.addLogoCards(cards);
    // The card for OpenStreetMap has been dealt with by now, whatever the viewport is. The texts
    // below come from all tiles that the viewport has selected, not just from this tree, so one
    // card serves all references and the mark on the table keeps the next ones from repeating it.
    if (!isTileUser(viewport) || cards.dataset.realityCopyrights) return;
    // Tiles with "A;B" and "B;C" give "A · B · C". A semicolon at the end leaves an empty text,
    // which is dropped here.
    const copyrights = [...getCopyrights(viewport).keys()].filter((text) => text.trim() !== "");
    if (copyrights.length === 0) return;
    cards.dataset.realityCopyrights = "true";
    cards.append(makeLogoCard({ heading: this.name, notice: copyrights.join(" · ") }));
  }

  /** Adds a card for the buildings of OpenStreetMap, once. */
  addLogoCards(cards: HTMLTableElement): void {
    if (this.sourceKey.provider !== RealityDataProvider.OrreryIonAsset || cards.dataset.openStreetMapLogoCard) return;
    // The mark lies on the table, not on the reference, so several models from this provider share
    // one card, while a new table gets its own.
    cards.dataset.openStreetMapLogoCard = "true";
    const notice = makeHTMLElement("span", { innerText: "© " });
    const link = makeHTMLElement("a", { parent: notice, innerText: "OpenStreetMap" });
    Object.assign(link, { href: openStreetMapCopyright, target: "_blank", rel: "noreferrer" });
    const key = "VarnixJs:BackgroundMap.OpenStreetMapContributors";
    notice.append(` ${AppServices.localization.getLocalizedString(key)}`);
    cards.append(makeLogoCard({ heading: "OpenStreetMap", notice }));
  }
}

/**
 * The parameter is typed as a mere object, so the property that tile users carry decides.
 */
const isTileUser = (viewport: object): viewport is TileUser => "tileUserId" in viewport;
