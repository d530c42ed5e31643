import { FillFlags } from "#common/render/FillFlags.ts";
import { FillDisplay } from "#common/symbology/GeometryParams.ts";
import { SubCategoryAppearance, type SubCategoryAppearanceProps } from "#common/symbology/SubCategoryAppearance.ts";
import type { VxtlMaterialProps } from "#common/tile/VxtlDocumentProps.ts";
import type { Id64String } from "#core/ids/Id64.ts";
import type { BodyOverlay, Look } from "#native/tiles/bodies/Body.ts";
import type { LineStyleLayer } from "#native/tiles/shapes/lineStyles.ts";
import { type IdPair, keyOfId, type Symbology } from "./TileBuilder.ts";

/** How the sub-categories of a model look, and what pieces of geometry look like in them. */
export class Appearances {
  private readonly bySubCategory = new Map<number | string, SubCategoryAppearance>();
  private readonly materials = new Map<Id64String, VxtlMaterialProps>();
  private readonly lineStyles = new Map<Id64String, number>();
  private readonly drawnStyles = new Map<Id64String, readonly LineStyleLayer[]>();
  private readonly symbologies: SymbologyMap = new WeakMap();
  private readonly unlit: SymbologyMap = new WeakMap();
  private readonly fills: SymbologyMap = new WeakMap();
  private readonly distinct = new Map<string, Symbology>();

  /** @param properties the JSON that the database has for a sub-category */
  add(subCategory: IdPair, properties: SubCategoryAppearanceProps): void {
    this.bySubCategory.set(keyOfId(subCategory), new SubCategoryAppearance(properties));
  }

  /** @param props how the surface reflects light, as tiles tell it */
  addMaterial(id: Id64String, props: VxtlMaterialProps): void {
    this.materials.set(id, props);
  }

  /** @param linePixels the pattern of the lines that have the style */
  addLineStyle(id: Id64String, linePixels: number): void {
    this.lineStyles.set(id, linePixels);
  }

  /** Adds a style that is more than a pattern of pixels. */
  addDrawnLineStyle(id: Id64String, layers: readonly LineStyleLayer[]): void {
    this.drawnStyles.set(id, layers);
  }

  /** What is drawn along the lines of a piece; `undefined` when they are simply lines. */
  findLineStyle({ style }: Look, subCategory: IdPair): readonly LineStyleLayer[] | undefined {
    if (this.drawnStyles.size === 0) return undefined;
    return this.drawnStyles.get(style ?? this.bySubCategory.get(keyOfId(subCategory))?.styleId ?? "");
  }

  /** Returns the sub-category that a piece of an element in a category is in. */
  static subCategoryOf(look: Look, category: IdPair): IdPair {
    // The default sub-category has the id after its category's.
    if (look.subCategory === undefined)
      return category.lower === 0xffffffff
        ? { lower: 0, upper: category.upper + 1 }
        : { lower: category.lower + 1, upper: category.upper };
    return toIdPair(look.subCategory);
  }

  /** @param isUnlit whether the piece has its colour from all sides */
  getSymbology(look: Look, subCategory: IdPair, isUnlit: boolean = false): Symbology {
    return this.find(isUnlit ? this.unlit : this.symbologies, look, subCategory, () => ({
      ...this.createSymbology(look, subCategory),
      // Texts and the like are seen in all views.
      ...(isUnlit && { isUnlit, fillFlags: FillFlags.Always }),
    }));
  }

  /** Like `getSymbology`, with the colours of what lies on the piece mixed into its own. */
  getMixedSymbology(look: Look, subCategory: IdPair, overlays: readonly BodyOverlay[]): Symbology {
    const symbology = this.getSymbology(look, subCategory);
    const colors = overlays.map((overlay) => this.getSymbology(overlay.look, subCategory).color);
    // Some may lie on others, and cover more than there is together.
    const covered = Math.max(
      overlays.reduce((sum, { share }) => sum + share, 0),
      1,
    );
    let color = symbology.color & 0xff000000;
    for (const shift of [0, 8, 16]) {
      const own = (symbology.color >>> shift) & 0xff;
      const change = overlays.reduce((sum, { share }, i) => sum + share * (((colors[i] >>> shift) & 0xff) - own), 0);
      color |= Math.round(own + change / covered) << shift;
    }
    return this.share({ ...symbology, color: color >>> 0 });
  }

  /** How an area is filled; `undefined` when only its outline is drawn. */
  getFill(look: Look, subCategory: IdPair): Symbology | undefined {
    if (!look.fill || look.fill.display === FillDisplay.Never) return undefined;
    return this.find(this.fills, look, subCategory, () => this.createFill(look, subCategory));
  }

  private find(looks: SymbologyMap, look: Look, subCategory: IdPair, create: () => Symbology): Symbology {
    let ofLook = looks.get(look);
    if (!ofLook) {
      ofLook = new Map();
      looks.set(look, ofLook);
    }
    const key = keyOfId(subCategory);
    let symbology = ofLook.get(key);
    if (!symbology) {
      symbology = this.share(create());
      ofLook.set(key, symbology);
    }
    return symbology;
  }

  private createFill(look: Look, subCategory: IdPair): Symbology {
    const { display = FillDisplay.ByView, color, transparency, backgroundFill } = look.fill ?? {};
    const appearance = this.bySubCategory.get(keyOfId(subCategory)) ?? SubCategoryAppearance.defaults;
    const base = this.createSymbology(look, subCategory);
    return {
      ...base,
      color: withTransparency(color ?? appearance.fillColor.tbgr, transparency ?? appearance.fillTransparency, 0),
      fillFlags: fillFlagsOf(display) | (backgroundFill ? FillFlags.Background : FillFlags.None),
      // Below the lines of the same element.
      priority: base.priority - 0.5,
    };
  }

  /** Looks that say the same have one symbology. */
  share(symbology: Symbology): Symbology {
    const text = JSON.stringify(symbology);
    const shared = this.distinct.get(text);
    if (!shared) this.distinct.set(text, symbology);
    return shared ?? symbology;
  }

  private createSymbology(look: Look, subCategory: IdPair): Symbology {
    const { color, transparency, weight, displayPriority = 0, material, style } = look;
    const appearance = this.bySubCategory.get(keyOfId(subCategory)) ?? SubCategoryAppearance.defaults;
    const materialId = material ?? appearance.materialId;
    const props = this.materials.get(materialId);
    return {
      color: withTransparency(color ?? appearance.color.tbgr, transparency, appearance.transparency),
      width: weight ?? appearance.weight,
      linePixels: this.lineStyles.get(style ?? appearance.styleId) ?? 0,
      fillFlags: FillFlags.None,
      priority: appearance.priority + displayPriority,
      subCategory: `0x${((BigInt(subCategory.upper) << 32n) + BigInt(subCategory.lower)).toString(16)}`,
      ...(props && { material: { id: materialId, props } }),
    };
  }
}

type SymbologyMap = WeakMap<Look, Map<number | string, Symbology>>;

/** What shines through both shines through the whole. Transparencies go from 0 to 1. */
function withTransparency(color: number, one: number, other: number): number {
  const opacityOf = (transparency: number) => 1 - Math.min(Math.max(transparency, 0), 1);
  const alpha = Math.round(opacityOf(one) * opacityOf(other) * (255 - (color >>> 24)));
  return ((color & 0xffffff) | ((255 - alpha) << 24)) >>> 0;
}

function fillFlagsOf(display: number): number {
  if (display === FillDisplay.Always) return FillFlags.Always;
  return display === FillDisplay.Blanking ? FillFlags.Always | FillFlags.Blanking : FillFlags.ByView;
}

/** 0 for anything that isn't an id. */
export function toIdPair(id: Id64String): IdPair {
  const value = /^0x[\da-f]{1,16}$/i.test(id) ? BigInt(id) : 0n;
  return { lower: Number(value & 0xffffffffn), upper: Number(value >> 32n) };
}
