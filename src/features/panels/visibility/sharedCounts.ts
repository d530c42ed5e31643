import { useEffect, useState } from "react";
import { registerTxnListeners } from "#features/presentation/access/registerTxnListeners.ts";
import type { BriefcaseConnection } from "#frontend/connection/BriefcaseConnection.ts";
import type { VarnixConnection } from "#frontend/connection/VarnixConnection.ts";
import { ContentCounts } from "./ContentCounts.ts";

const shared = new WeakMap<VarnixConnection, Map<string, Promise<ContentCounts>>>();

/** Returns the counts of a connection that all trees share, until the model changes. */
export function getContentCounts(varnix: VarnixConnection, elementClass: string): Promise<ContentCounts> {
  let ofVarnix = shared.get(varnix);
  if (!ofVarnix) {
    const created = new Map<string, Promise<ContentCounts>>();
    ofVarnix = created;
    shared.set(varnix, created);
    listenToChanges(varnix, () => created.clear());
  }
  let counts = ofVarnix.get(elementClass);
  if (!counts) {
    counts = ContentCounts.load(varnix, elementClass);
    ofVarnix.set(elementClass, counts);
    // The next one who asks tries again.
    counts.catch(() => ofVarnix.delete(elementClass));
  }
  return counts;
}

/** Returns another number after each change of a model. */
export function useModelVersion(varnix: VarnixConnection): number {
  const [version, setVersion] = useState(0);
  useEffect(() => listenToChanges(varnix, () => setVersion((last) => last + 1)), [varnix]);
  return version;
}

function listenToChanges(varnix: VarnixConnection, onChanged: () => void): () => void {
  return varnix.isBriefcaseConnection()
    ? registerTxnListeners((varnix as BriefcaseConnection).txns, onChanged)
    : () => {};
}
