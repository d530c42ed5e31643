import { ColorDef } from "#common/symbology/ColorDef.ts";
import { SubCategoryAppearance, type SubCategoryAppearanceProps } from "#common/symbology/SubCategoryAppearance.ts";
import type { VxtlMaterialProps } from "#common/tile/VxtlDocumentProps.ts";
import type { Id64String } from "#core/ids/Id64.ts";
import type { Look } from "./Body.ts";
import { type IdPair, keyOfId, type Symbology } from "./TileBuilder.ts";

/** How the sub-categories of a model look, and what pieces of geometry look like in them. */
export class Appearances {
  private readonly bySubCategory = new Map<number | string, SubCategoryAppearance>();
  private readonly materials = new Map<Id64String, VxtlMaterialProps>();
  private readonly symbologies = new WeakMap<Look, Map<number | string, Symbology>>();
  private readonly distinct = new Map<string, Symbology>();

  /** @param properties the JSON that the database has for a sub-category */
  add(subCategory: IdPair, properties: SubCategoryAppearanceProps): void {
    this.bySubCategory.set(keyOfId(subCategory), new SubCategoryAppearance(properties));
  }

  /** @param props how the surface reflects light, as tiles tell it */
  addMaterial(id: Id64String, props: VxtlMaterialProps): void {
    this.materials.set(id, props);
  }

  /** Of an element in a category: the sub-category that a piece is in. */
  static subCategoryOf(look: Look, category: IdPair): IdPair {
    // The default sub-category has the id after its category's.
    if (look.subCategory === undefined)
      return category.lower === 0xffffffff
        ? { lower: 0, upper: category.upper + 1 }
        : { lower: category.lower + 1, upper: category.upper };
    return toIdPair(look.subCategory);
  }

  getSymbology(look: Look, subCategory: IdPair): Symbology {
    let ofLook = this.symbologies.get(look);
    if (!ofLook) {
      ofLook = new Map();
      this.symbologies.set(look, ofLook);
    }
    const key = keyOfId(subCategory);
    let symbology = ofLook.get(key);
    if (!symbology) {
      symbology = this.createSymbology(look, subCategory);
      ofLook.set(key, symbology);
    }
    return symbology;
  }

  /** Looks that say the same share one. */
  private createSymbology(look: Look, subCategory: IdPair): Symbology {
    const { color, transparency, weight, displayPriority = 0, material } = look;
    const appearance = this.bySubCategory.get(keyOfId(subCategory)) ?? SubCategoryAppearance.defaults;
    const base = color === undefined ? appearance.color : ColorDef.fromTbgr(color);
    // What shines through both shines through the whole.
    const opacity = (1 - transparency) * (1 - Math.min(Math.max(appearance.transparency, 0), 1));
    const alpha = Math.round(opacity * (255 - (base.tbgr >>> 24)));
    const materialId = material ?? appearance.materialId;
    const props = this.materials.get(materialId);
    const symbology: Symbology = {
      color: ((base.tbgr & 0xffffff) | ((255 - alpha) << 24)) >>> 0,
      width: weight ?? appearance.weight,
      linePixels: 0,
      priority: appearance.priority + displayPriority,
      subCategory: `0x${((BigInt(subCategory.upper) << 32n) + BigInt(subCategory.lower)).toString(16)}`,
      ...(props && { material: { id: materialId, props } }),
    };
    const text = JSON.stringify(symbology);
    const shared = this.distinct.get(text);
    if (!shared) this.distinct.set(text, symbology);
    return shared ?? symbology;
  }
}

/** 0 for what is no id. */
export function toIdPair(id: Id64String): IdPair {
  const value = /^0x[\da-f]{1,16}$/i.test(id) ? BigInt(id) : 0n;
  return { lower: Number(value & 0xffffffffn), upper: Number(value >> 32n) };
}
