import { GrowableXYZArray } from "#geometry/arrays/GrowableXYZArray.ts";
import { FacetList } from "./FacetList.ts";
import { IndexedPolyface, Polyface } from "./IndexedPolyface.ts";
import type { PolyfaceVisitor } from "./PolyfaceVisitor.ts";
import type { PolyfaceSource } from "./polyfaceMeasures.ts";

/** The facets of a mesh or visitor, and a copy of the points that they name. */
export function listFacets(source: PolyfaceSource): [FacetList, GrowableXYZArray] {
  const mesh = source instanceof Polyface ? source : source.clientPolyface();
  const visitor = source instanceof Polyface ? source.createVisitor(0) : source;
  const points = mesh ? mesh.data.point.clone() : collectPoints(visitor);
  const facets =
    source instanceof IndexedPolyface ? FacetList.createFromMesh(source) : FacetList.createFromVisitor(visitor);
  return [facets, points];
}

/** The points of a visitor without a mesh, by the indices that it names. */
function collectPoints(visitor: PolyfaceVisitor): GrowableXYZArray {
  const points = new GrowableXYZArray();
  visitor.setNumWrap(0);
  visitor.reset();
  while (visitor.moveToNextFacet()) {
    for (let i = 0; i < visitor.numEdgesThisFacet; i++) {
      const index = visitor.clientPointIndex(i);
      if (index >= points.length) points.resize(index + 1, true);
      points.transferFromGrowableXYZArray(index, visitor.point, i);
    }
  }
  return points;
}
