import type { BriefcaseTxns } from "./BriefcaseTxns.ts";
import type { VarnixConnection } from "./VarnixConnection.ts";

type GeometryListener = Parameters<BriefcaseTxns["onModelGeometryChanged"]["addListener"]>[0];

/** Calls a listener when geometry of a model has changed, if it can change. Returns what ends that. */
export function followGeometry(varnix: VarnixConnection, listener: GeometryListener): () => void {
  if (!varnix.isBriefcaseConnection()) return () => {};
  return varnix.txns.onModelGeometryChanged.addListener(listener);
}
