/*
 * Compares two lists of graphics in depth, so that equal contents count as the same even in new
 * wrappers. Lists, layers and branches call each other down to graphics that have to be the same
 * object.
 */
import type { GraphicList, RenderGraphic } from "#frontend/render/RenderGraphic.ts";
import { Branch, findGraphic, Layer } from "./Graphic.ts";

/** Returns whether two lists draw the same. Views make new branches around the same tiles each time they look. */
export function isSameList(a: GraphicList, b: GraphicList): boolean {
  // Order matters: the same graphics in another order are another list.
  return a.length === b.length && a.every((graphic, i) => isSameGraphic(graphic, b[i]));
}

function isSameGraphic(a: RenderGraphic, b: RenderGraphic): boolean {
  const one = findGraphic(a);
  const other = findGraphic(b);
  if (one === other) return true;
  if (one instanceof Layer && other instanceof Layer) {
    return one.layerId === other.layerId && isSameGraphic(one.graphic, other.graphic);
  }
  // Graphics of other kinds have already failed the test for being the same object.
  if (!(one instanceof Branch && other instanceof Branch)) return false;
  const { branch, transform, options } = one;
  return (
    branch.symbologyOverrides === other.branch.symbologyOverrides &&
    branch.animationId === other.branch.animationId &&
    branch.realityModelDisplaySettings === other.branch.realityModelDisplaySettings &&
    areSameRecords(branch.viewFlagOverrides, other.branch.viewFlagOverrides) &&
    areSameRecords(options, other.options) &&
    transform.isAlmostEqual(other.transform) &&
    isSameList(branch.entries, other.branch.entries)
  );
}

/**
 * Compares one level deep, whatever the order of keys: an equal but new object as a value makes a
 * difference.
 */
function areSameRecords(a: object, b: object): boolean {
  const values = new Map(Object.entries(a));
  const others = Object.entries(b);
  return values.size === others.length && others.every(([key, value]) => values.get(key) === value);
}
