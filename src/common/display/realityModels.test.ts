/*
 * Checks that lists of classifiers and of reality models stay in step with the JSON container they
 * were made from, and how source keys are compared. The lists write into the container they are
 * given, so the tests change a list and then look at the container. Classifiers are matched by
 * content, whereas a reality model that has been replaced no longer counts as listed.
 */
import { describe, expect, test } from "vitest";
import { FeatureAppearance } from "#common/render/FeatureAppearance.ts";
import { ContextRealityModels, type ContextRealityModelsContainer } from "./ContextRealityModels.ts";
import {
  compareSourceKeys,
  RealityDataFormat,
  RealityDataProvider,
  RealityDataSourceKey,
} from "./RealityDataSourceKey.ts";
import { SpatialClassifier, SpatialClassifiers, type SpatialClassifiersContainer } from "./SpatialClassifiers.ts";

/**
 * Makes a new object on each call, so a match with a listed classifier can't rest on identity.
 */
const classifier = (name: string): SpatialClassifier =>
  new SpatialClassifier("0x5", name, { inside: 3, outside: 1 }, 2);

describe("SpatialClassifiers", () => {
  /** Three classifiers, all marked as in use. */
  function createSet(): { set: SpatialClassifiers; container: SpatialClassifiersContainer; getActive(): string[] } {
    const classifiers = ["a", "b", "c"].map((name) => ({ ...classifier(name).toJSON(), isActive: true }));
    const container: SpatialClassifiersContainer = { classifiers };
    // Reads the marks from the JSON rather than from the set, to catch the two drifting apart.
    const getActive = (): string[] =>
      (container.classifiers ?? []).filter((json) => json.isActive).map((json) => json.name ?? "");
    return { set: new SpatialClassifiers(container), container, getActive };
  }

  test("only the first one marked is in use", () => {
    const { set, getActive } = createSet();
    expect(set.active?.name).toBe("a");
    // Creating the set is enough to clear the surplus marks in the container.
    expect(getActive()).toEqual(["a"]);
  });

  test("an equivalent is taken into use, none, or what is unknown not at all", () => {
    const { set, getActive } = createSet();
    const listed = [...set][1];
    // The listed object is returned, not the equal copy that was passed in.
    expect(set.setActive(classifier("b"))).toBe(listed);
    // An unknown classifier changes nothing: the one in use stays and is returned.
    expect(set.setActive(classifier("x"))).toBe(listed);
    expect(getActive()).toEqual(["b"]);
    expect(set.setActive(undefined)).toBeUndefined();
    expect(getActive()).toEqual([]);
  });

  test("adds, replaces and removes in the JSON too", () => {
    const { set, container, getActive } = createSet();
    // Adding an equivalent makes no second entry but returns the listed one, here the active "a".
    expect(set.add(classifier("a"))).toBe(set.active);
    // The replacement takes over being in use, in the set as well as in the JSON.
    expect(set.replace(classifier("a"), classifier("d"))).toBe(true);
    expect([set.active?.name, ...getActive()]).toEqual(["d", "d"]);
    expect(set.replace(classifier("a"), classifier("e"))).toBe(false);
    for (const name of ["d", "b", "c"]) expect(set.delete(classifier(name))?.name).toBe(name);
    // When the last classifier goes, the list goes from the container too, instead of staying
    // behind empty.
    expect([set.active, container]).toEqual([undefined, {}]);
    set.add(classifier("f"));
    expect(container.classifiers).toEqual([classifier("f").toJSON()]);
  });
});

describe("ContextRealityModels", () => {
  test("changes go into the JSON, which keeps what others wrote", () => {
    const container: ContextRealityModelsContainer = {};
    const models = new ContextRealityModels(container);
    // `later` is a member this code doesn't know; it has to survive each change below.
    const props = { tilesetUrl: "u", name: "Site", later: 1 };
    const model = models.add(props);
    const changed: string[] = [];
    models.onAppearanceOverridesChanged.addListener((each) => changed.push(each.name));
    model.appearanceOverrides = FeatureAppearance.fromJSON({ weight: 3 });
    expect(container.contextRealityModels).toEqual([{ ...props, appearanceOverrides: { weight: 3 } }]);
    // The container got a copy, so setting the overrides has not touched the caller's object.
    expect(props).toEqual({ tilesetUrl: "u", name: "Site", later: 1 });

    // An `undefined` member means no change: the URL is still "u" afterwards.
    const updated = models.update(model, { tilesetUrl: undefined as never, name: "Plant" });
    // This model has been replaced, so setting it must neither raise the event nor touch the JSON.
    // Otherwise `changed` would hold a second "Site".
    model.appearanceOverrides = undefined;
    updated.appearanceOverrides = undefined;
    expect(container.contextRealityModels).toEqual([{ ...props, name: "Plant" }]);
    expect(changed).toEqual(["Site", "Plant"]);
    expect(() => models.replace(model, props)).toThrow("ContextRealityModel not present in list.");
  });

  test("listeners hear of a change before it is made", () => {
    const container: ContextRealityModelsContainer = { contextRealityModels: [{ tilesetUrl: "u" }] };
    // With `deferPopulating` the list stays empty, although the container has a model, until
    // `populate` is called.
    const models = new ContextRealityModels({ container, deferPopulating: true });
    expect(models.models).toHaveLength(0);
    models.populate();
    const counts: number[] = [];
    models.onChanged.addListener(() => counts.push(models.models.length));
    models.add({ tilesetUrl: "v" });
    // Iterates over a copy, because deleting shortens the list itself.
    for (const model of [...models.models]) expect(models.delete(model)).toBe(true);
    // Lengths before each change: 1 before the addition, then 2 and 1 before the deletions.
    // Listeners that ran afterwards would give 2, 1, 0.
    expect(counts).toEqual([1, 2, 1]);
    expect(container).toEqual({});
  });
});

test("source keys", () => {
  const { OrreryIonAsset, Pellora } = RealityDataProvider;
  const key = { provider: Pellora, format: RealityDataFormat.TPC, id: "i", daxelId: "d" };
  expect(RealityDataSourceKey.convertToString(key)).toBe("Pellora:TPC:i:d");
  // `daxelId` is part of the text form but doesn't count for equality.
  expect(RealityDataSourceKey.isEqual(key, { ...key, daxelId: "e" })).toBe(true);
  expect(RealityDataSourceKey.isEqual(key, { ...key, id: "j" })).toBe(false);
  const asset = { ...key, provider: OrreryIonAsset };
  // For this provider the id doesn't count either, and the comparison has to agree by returning 0.
  expect(RealityDataSourceKey.isEqual(asset, { ...asset, id: "j" })).toBe(true);
  expect(compareSourceKeys(asset, { ...asset, id: "j" })).toBe(0);
  expect(compareSourceKeys(key, { ...key, id: "j" })).toBeLessThan(0);
});
