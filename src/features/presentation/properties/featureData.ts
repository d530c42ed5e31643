import type { FeatureProperties } from "#features/presentation/selection/viewFeatures.ts";
import { AppServices } from "#frontend/AppServices.ts";
import { createRecordOfJson } from "#frontend/property/createRecordOfJson.ts";
import { PropertyRecord } from "#frontend/property/PropertyRecord.ts";
import type { PropertyData } from "#ui/property/grid/PropertyData.ts";

/** Returns what people call a feature of a tileset: its name or, without one, the first thing that is known of it. */
export function getFeatureLabel(properties: FeatureProperties): string {
  const entries = Object.entries(properties).filter(([, value]) => value !== null && value !== "");
  const [, label = ""] = entries.find(([name]) => /(^|\W|_)name$/i.test(name)) ?? entries.at(0) ?? [];
  return String(label);
}

/** Returns what features of tilesets have in common. What differs between them is marked. */
export function createFeatureData([first, ...others]: readonly FeatureProperties[]): PropertyData {
  const names = Object.keys(first).filter((name) => others.every((other) => name in other));
  const records = names.map((name) => {
    const text = JSON.stringify(first[name]);
    const isMerged = others.some((other) => JSON.stringify(other[name]) !== text);
    return Object.assign(createRecordOfJson(name, isMerged ? undefined : first[name]), { isMerged, isReadonly: true });
  });
  const label = AppServices.localization.getLocalizedString("RulesEngine:general");
  return {
    label: PropertyRecord.fromString(others.length > 0 ? "" : getFeatureLabel(first), "label"),
    categories: [{ name: "root", label, expand: true }],
    records: { root: records },
  };
}
