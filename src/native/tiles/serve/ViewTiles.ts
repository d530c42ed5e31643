import { ContentIdProvider } from "#common/tile/ContentIdProvider.ts";
import { computeChildTileProps, skipMultipliers } from "#common/tile/childTiles.ts";
import { estimateMaximumSize, findHidingDistance } from "#common/tile/crowdedTiles.ts";
import { findEyeSides, hiddenModifier, isTileHidden } from "#common/tile/hiddenTiles.ts";
import { defaultTileOptions } from "#common/tile/TileOptions.ts";
import { noNode, OutlineKind, rootNode, type TreeOutline } from "#common/tile/TreeOutline.ts";
import type { VxtlHeader } from "#common/tile/VxtlHeader.ts";
import { Range3d } from "#geometry/foundation/Range3d.ts";
import type { TileView } from "./TileView.ts";

/** A tile that a view may show. */
interface ViewTile {
  readonly contentId: string;
  readonly range: Range3d;
  /** Its number in the tree's outline. */
  readonly node: number;
  /** How large the view shows it, in pixels. */
  readonly size: number;
}

/** Finds the tiles that a page will ask for to show a view, as its `VarnixTile` does. */
export class ViewTiles {
  private readonly view: TileView;
  private readonly outline: TreeOutline;
  private readonly provider: ContentIdProvider;
  private readonly isDrawnBySoftware: boolean;
  private readonly is2d: boolean;
  private readonly root: Range3d;

  /** @param root the range of the tree */
  constructor(view: TileView, outline: TreeOutline, allowInstancing: boolean, is2d: boolean, root: Range3d) {
    this.view = view;
    this.outline = outline;
    this.provider = ContentIdProvider.create(allowInstancing, defaultTileOptions);
    this.isDrawnBySoftware = !allowInstancing;
    this.is2d = is2d;
    this.root = root;
  }

  createRoot(): ViewTile {
    const { provider, root, view } = this;
    return { contentId: provider.rootContentId, range: root, node: rootNode, size: view.measure(root, root) };
  }

  /** Whether the page asks for a tile, instead of only for those below it. */
  isWanted({ node, size, range }: ViewTile): boolean {
    if (node === rootNode || this.getKind(node) === OutlineKind.Unknown) return true;
    return size <= this.estimateMaximumSize(node, range);
  }

  /**
   * The tiles below one that the view shows, if that one isn't fine enough.
   * @param header of its content, when it was made
   */
  findChildren({ contentId, range, node, size }: ViewTile, header?: VxtlHeader): ViewTile[] {
    const kind = this.getKind(node);
    const maximumSize = header?.maximumSize ?? this.estimateMaximumSize(node, range);
    if (header?.isLeaf || size <= maximumSize) return [];
    const multiplier = header ? header.sizeMultiplier : kind === OutlineKind.Refined ? 1 : undefined;
    const parent = {
      contentId,
      range,
      isLeaf: false,
      sizeMultiplier: multiplier && skipMultipliers(multiplier, size / maximumSize),
      emptySubRangeMask:
        kind === OutlineKind.Divided ? this.outline.getEmptySubRangeMask(node) : header?.emptySubRangeMask,
    };
    const children = computeChildTileProps(parent, this.provider, { is2d: this.is2d }).children.map((child) => {
      const childRange = Range3d.fromJSON(child.range);
      const { depth, i, j, k } = this.provider.parse(child.contentId);
      const childNode = this.outline.findChild(node, i % 2, j % 2, k % 2);
      const contentRange = childNode === noNode ? childRange : this.outline.readContentRange(childNode, childRange);
      const modifier = this.isHidden(childNode, childRange, depth) ? hiddenModifier : 1;
      const childSize = this.view.measure(childRange, contentRange) / modifier;
      return { contentId: child.contentId, range: childRange, node: childNode, size: childSize };
    });
    return children.filter((child) => child.size > 0);
  }

  /** Whether crowds hide all of a tile. */
  private isHidden(node: number, range: Range3d, depth: number): boolean {
    if (node === noNode || this.is2d) return false;
    const { outline, root, view } = this;
    const [elementCount, wantedCount] = [outline.getElementCount(node), outline.getWantedCount(node)];
    const isDeep = range.distanceToPoint(view.viewpoint) > findHidingDistance(range, elementCount, wantedCount);
    return isDeep || isTileHidden(outline, root, range, depth, findEyeSides(range, view.viewpoint));
  }

  private getKind(node: number): OutlineKind {
    return node === noNode ? OutlineKind.Unknown : this.outline.getKind(node);
  }

  private estimateMaximumSize(node: number, range: Range3d): number {
    const { outline } = this;
    return estimateMaximumSize(
      range,
      outline.getElementCount(node),
      outline.getWantedCount(node),
      this.isDrawnBySoftware,
    );
  }
}
