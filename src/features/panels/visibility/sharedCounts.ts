/*
 * Loads counts once for a connection and an element class, and gives the same promise to whoever
 * asks until a transaction outdates them. Listeners on the connection collect the ids of changed
 * elements in each current entry and mark it as outdated. The next request replaces that entry,
 * and takes over the places of elements that didn't change.
 */
import { useEffect, useState } from "react";
import { CompressedId64Set } from "#core/ids/CompressedId64Set.ts";
import type { Id64String } from "#core/ids/Id64.ts";
import { registerTxnListeners } from "#features/presentation/access/registerTxnListeners.ts";
import type { BriefcaseConnection } from "#frontend/connection/BriefcaseConnection.ts";
import type { VarnixConnection } from "#frontend/connection/VarnixConnection.ts";
import { ContentCounts } from "./ContentCounts.ts";

interface SharedCounts {
  readonly counts: Promise<ContentCounts>;
  /** The elements that have changed since. */
  readonly changed: Set<Id64String>;
  /**
   * The outdated entry stays in the map, because the next load needs its places and its changed
   * ids.
   */
  isOutdated: boolean;
}

const shared = new WeakMap<VarnixConnection, Map<string, SharedCounts>>();

/** Returns the counts of a connection that all trees share, until the model changes. */
export function getContentCounts(varnix: VarnixConnection, elementClass: string): Promise<ContentCounts> {
  const ofVarnix = shared.get(varnix) ?? createShared(varnix);
  const before = ofVarnix.get(elementClass);
  if (before && !before.isOutdated) return before.counts;
  const counts = loadCounts(varnix, elementClass, before);
  // Entered while the counts still load, so that others share this load, and changes in the
  // meantime are noted here.
  const loading = { counts, changed: new Set<Id64String>(), isOutdated: false };
  ofVarnix.set(elementClass, loading);
  // The next one who asks tries again.
  counts.catch(() => {
    // A later request may have put another entry here, which must stay.
    if (ofVarnix.get(elementClass) === loading) ofVarnix.delete(elementClass);
  });
  return counts;
}

/**
 * Runs at the first request for a connection, so one set of listeners serves the entries of all
 * classes.
 */
function createShared(varnix: VarnixConnection): Map<string, SharedCounts> {
  const created = new Map<string, SharedCounts>();
  shared.set(varnix, created);
  if (varnix.isBriefcaseConnection())
    (varnix as BriefcaseConnection).txns.onElementsChanged.addListener(({ inserted, updated, deleted }) => {
      for (const { changed } of created.values())
        for (const ids of [inserted, updated, deleted])
          for (const id of CompressedId64Set.iterable(ids)) changed.add(id);
    });
  listenToChanges(varnix, () => {
    for (const entry of created.values()) entry.isOutdated = true;
  });
  return created;
}

/** Where very many hidden elements are takes long to find out, and a change moves few of them. */
async function loadCounts(
  varnix: VarnixConnection,
  elementClass: string,
  before: SharedCounts | undefined,
): Promise<ContentCounts> {
  const counts = await ContentCounts.load(varnix, elementClass);
  // An earlier load that failed leaves no places to adopt, but doesn't make this one fail.
  const earlier = await before?.counts.catch(() => undefined);
  if (before && earlier) counts.adoptPlaces(earlier, before.changed);
  return counts;
}

/** Returns another number after each change of a model. */
export function useModelVersion(varnix: VarnixConnection): number {
  const [version, setVersion] = useState(0);
  useEffect(() => listenToChanges(varnix, () => setVersion((last) => last + 1)), [varnix]);
  return version;
}

/**
 * For a connection that isn't a briefcase, nothing is listened to, and the returned function does
 * nothing.
 */
function listenToChanges(varnix: VarnixConnection, onChanged: () => void): () => void {
  return varnix.isBriefcaseConnection()
    ? registerTxnListeners((varnix as BriefcaseConnection).txns, onChanged)
    : () => {};
}
