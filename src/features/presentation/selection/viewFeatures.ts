import { Key } from "#features/presentation/keys/Key.ts";
import { KeySet } from "#features/presentation/keys/KeySet.ts";
import type { VarnixConnection } from "#frontend/connection/VarnixConnection.ts";
import { findFeatureProperties } from "#frontend/maps/reality/findFeatureProperties.ts";
import { TRANSIENT_ELEMENT_CLASSNAME } from "./transientElements.ts";

export type FeatureProperties = Readonly<Record<string, unknown>>;

/** Returns what a tileset says of the feature with a key, such as a house. `undefined` for all other keys. */
export function findFeature(varnix: VarnixConnection, key: Key): FeatureProperties | undefined {
  const isTransient = Key.isInstanceKey(key) && key.className === TRANSIENT_ELEMENT_CLASSNAME;
  return isTransient ? findFeatureProperties(varnix, key.id) : undefined;
}

export function findFeatures(varnix: VarnixConnection, keys: KeySet): FeatureProperties[] {
  if (!keys.hasInstancesOf(TRANSIENT_ELEMENT_CLASSNAME)) return [];
  return [...keys].map((key) => findFeature(varnix, key)).filter((properties) => properties !== undefined);
}

/** Leaves out what tools draw, such as the outlines of clips: nothing is known of it. */
export function stripToolGraphics(varnix: VarnixConnection, keys: KeySet): KeySet {
  if (!keys.hasInstancesOf(TRANSIENT_ELEMENT_CLASSNAME)) return keys;
  const isKnown = (key: Key) =>
    !Key.isInstanceKey(key) || key.className !== TRANSIENT_ELEMENT_CLASSNAME || findFeature(varnix, key) !== undefined;
  return new KeySet().add(keys, isKnown);
}
