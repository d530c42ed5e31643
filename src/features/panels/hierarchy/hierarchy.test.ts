/*
 * Runs the hierarchy provider against a real backend and a sample model, from the definition of a
 * level through its query to the finished nodes. The tests share one connection, opened before the
 * first of them, and each makes its own provider, so that caches, filters and listeners don't
 * carry over. Expected numbers are either fixed properties of the sample model or counted by a
 * second query written by hand. Helpers build the definitions and walk down the tree by labels.
 */
import { afterAll, beforeAll, describe, expect, test, vi } from "vitest";
import { sampleModelName } from "#common/host/sampleModelName.ts";
import { QoEvent } from "#core/events/QoEvent.ts";
import { collect } from "#features/presentation/access/collect.ts";
import type { GenericInstanceFilter } from "#features/presentation/filter/GenericInstanceFilter.ts";
import { VarnixConnection } from "#frontend/connection/VarnixConnection.ts";
import { IpcApp } from "#frontend/services/IpcApp.ts";
import { BackendUnderTest } from "#testing/BackendUnderTest.ts";
import { createPredicateBasedHierarchyDefinition } from "./definition/createPredicateBasedHierarchyDefinition.ts";
import type { HierarchyDefinition, HierarchyNodesDefinition } from "./definition/HierarchyDefinition.ts";
import { createNodesQueryClauseFactory, type NodeSelectClauseProps } from "./definition/NodesQueryClauseFactory.ts";
import type { HierarchyNode } from "./HierarchyNode.ts";
import type { GetHierarchyNodesProps, HierarchyProvider } from "./HierarchyProvider.ts";
import {
  createVarnixHierarchyProvider,
  type VarnixHierarchyProviderProps,
} from "./provider/VarnixHierarchyProviderImpl.ts";
import { createVarnixAccess, type VarnixAccess } from "./VarnixAccess.ts";

const backend = new BackendUnderTest();
let model: VarnixConnection;
let access: VarnixAccess;

// The order is fixed: the frontend needs the channel of the started backend, the connection needs
// the frontend, and the access needs the connection.
beforeAll(async () => {
  await backend.start();
  IpcApp.startup(backend.ipc);
  model = await VarnixConnection.openSnapshot(sampleModelName);
  access = createVarnixAccess({ varnix: model });
});
afterAll(() => backend.dispose());

type Options = Partial<NodeSelectClauseProps>;

/** A query for nodes of a class; `where` may use the alias "this". */
async function select(
  fullClassName: string,
  where: string,
  options: Options = {},
  filter?: GenericInstanceFilter,
): Promise<HierarchyNodesDefinition> {
  // The options are spread last, so a test can replace even the default label, as the one for
  // equal labels does.
  const factory = createNodesQueryClauseFactory({ varnixAccess: access });
  const columns = await factory.createSelectClause({
    entoClassId: { selector: "this.EntoClassId" },
    entoInstanceId: { selector: "this.EntoInstanceId" },
    nodeLabel: { classAlias: "this", className: fullClassName },
    ...options,
  });
  const clauses = await factory.createFilterClauses({
    contentClass: { fullName: fullClassName, alias: "this" },
    filter,
  });
  // The condition is always followed by that of the filter, so a caller without one passes TRUE.
  // It is inserted without brackets, so an OR in it would need its own.
  return {
    fullClassName,
    query: { entosql: `SELECT ${columns} FROM ${clauses.from} this WHERE ${where} AND ${clauses.where}` },
  };
}

/** Physical models with their elements, and these with their parts. */
function createElementsDefinition(elementOptions?: Options, modelOptions?: Options): HierarchyDefinition {
  // The tree has models at the root, then the elements without a parent, then parts to any depth,
  // because the second predicate also matches the parts. Elements with a parent are kept out of
  // the model's level; otherwise they would show up there and again below their parent. Only the
  // level below a model takes an instance filter.
  return createPredicateBasedHierarchyDefinition({
    classHierarchyInspector: access,
    hierarchy: {
      rootNodes: async () => [await select("FundoCore.PhysicalModel", "TRUE", modelOptions)],
      childNodes: [
        {
          parentInstancesNodePredicate: "FundoCore.Model",
          definitions: async ({ parentNodeInstanceIds: [id], instanceFilter }) => [
            await select(
              "FundoCore.GeometricElement3d",
              `this.Model.Id=${id} AND this.Parent.Id IS NULL`,
              elementOptions,
              instanceFilter,
            ),
          ],
        },
        {
          parentInstancesNodePredicate: "FundoCore.Element",
          definitions: async ({ parentNodeInstanceIds: [id] }) => [
            await select("FundoCore.GeometricElement3d", `this.Parent.Id=${id}`, elementOptions),
          ],
        },
      ],
    },
  });
}

function createProvider(
  hierarchyDefinition: HierarchyDefinition,
  props?: Partial<VarnixHierarchyProviderProps>,
): HierarchyProvider {
  // The props come last, so a test can put its own access, with a limit or a spy, in place of the
  // shared one.
  return createVarnixHierarchyProvider({ varnixAccess: access, hierarchyDefinition, ...props });
}

const read = (provider: HierarchyProvider, props: GetHierarchyNodesProps = {}) => collect(provider.getNodes(props));
const labels = (nodes: readonly HierarchyNode[]) => nodes.map(({ label }) => label);

/** Goes down the tree by labels, and returns the nodes below the last one. */
async function readBelow(provider: HierarchyProvider, ...path: readonly string[]): Promise<HierarchyNode[]> {
  // Each step needs the nodes of the one before, since a level is read by passing its parent node.
  // Without a path the root nodes are returned. A label that isn't found fails with those that are
  // there, which shows what has changed in the sample.
  let nodes = await read(provider);
  for (const label of path) {
    const parentNode = nodes.find((node) => node.label === label);
    if (!parentNode) throw new Error(`No "${label}" among ${labels(nodes).join(", ")}`);
    nodes = await read(provider, { parentNode });
  }
  return nodes;
}

/** Spares the tests a query for each element. */
const withoutChildren: Options = { hasChildren: false };
/**
 * The query itself tells whether an element has parts, so the provider gets the answer along with
 * the node.
 */
const partsKnown: Options = {
  hasChildren: {
    selector: "EXISTS (SELECT 1 FROM FundoCore.GeometricElement3d c WHERE c.Parent.Id = this.EntoInstanceId)",
  },
};

describe("levels", () => {
  test("are sorted as people count, and say whether anything is below", async () => {
    // The query says it of elements, but not of models.
    const provider = createProvider(createElementsDefinition(partsKnown));
    const models = await read(provider);
    expect(labels(models)).toEqual(["Envelope", "Interior", "Roof plant", "Services", "Structure", "Surroundings"]);
    const walls = await readBelow(provider, "Envelope");
    // From 2.2 to 2.9 there are eight walls before 2.10, hence the distance of 8. Sorted as plain
    // text, 2.10 would come before 2.2.
    expect(labels(walls).indexOf("Wall 2.2")).toBe(labels(walls).indexOf("Wall 2.10") - 8);
    const [wall] = walls.filter(({ label }) => label === "Wall 2.1");
    const [windowOfWall] = await read(provider, { parentNode: wall });
    // The model has true although its query leaves this open, so the provider has to find it out.
    // The window has false straight from the query.
    expect([models[0].children, wall.children, windowOfWall.children]).toEqual([true, true, false]);
    expect(windowOfWall.parentKeys).toEqual([models[0].key, wall.key]);
  });

  test("are read once, and again on demand", async () => {
    const createQueryReader = vi.fn(access.createQueryReader);
    // The models are said to have no children, so no further queries are needed to find out, and
    // the calls counted below are those for the root level alone.
    const provider = createProvider(createElementsDefinition({}, withoutChildren), {
      varnixAccess: { ...access, createQueryReader },
    });
    // The second read starts while the first is still running, and both have to share a single
    // query.
    const [first, second] = await Promise.all([read(provider), read(provider)]);
    expect(first).toEqual(second);
    expect(createQueryReader).toHaveBeenCalledTimes(1);
    await read(provider, { ignoreCache: true });
    await read(provider);
    // The forced read made the second query, and the plain read after it was served from that
    // result.
    expect(createQueryReader).toHaveBeenCalledTimes(2);
    createQueryReader.mockImplementationOnce(() => {
      throw new Error("The backend is busy");
    });
    await expect(read(provider, { ignoreCache: true })).rejects.toThrow("busy");
    // A failed read must not stick: the next one has to deliver the six models instead of the
    // error.
    expect(await read(provider)).toHaveLength(6);
  });

  test("that are too large fail, though their parents can be opened", async () => {
    // The limit equals the number of models, so the root level just passes, while the 63 elements
    // of the envelope exceed it.
    const provider = createProvider(createElementsDefinition(withoutChildren), {
      varnixAccess: createVarnixAccess({ varnix: model, hierarchyLevelSizeLimit: 6 }),
    });
    const [envelope, ...others] = await read(provider);
    expect(others).toHaveLength(5);
    // Finding out whether there are children must not fail on the limit, or the node couldn't be
    // shown at all.
    expect(envelope.children).toBe(true);
    // Without an argument the limit of the access applies, which is 6; a number given with the
    // request takes its place.
    const fail = (limit?: number) => read(provider, { parentNode: envelope, hierarchyLevelSizeLimit: limit });
    await expect(fail()).rejects.toMatchObject({ name: "RowsLimitExceededError", limit: 6 });
    await expect(fail(62)).rejects.toMatchObject({ limit: 62 });
    // The limit is the highest number allowed: 62 fails for 63 nodes, and 63 passes.
    expect(await fail(63)).toHaveLength(63);
    expect(await read(provider, { parentNode: envelope, hierarchyLevelSizeLimit: "unbounded" })).toHaveLength(63);
  });

  test("may have more nodes than others where their definition says so", async () => {
    // The access allows only 2 nodes, so reading six shows that the limit of the definition
    // prevails. With 5 the error has to name that limit, not the 2.
    const createLimited = (limit: number) =>
      createProvider(
        {
          defineHierarchyLevel: async () => [
            {
              ...(await select("FundoCore.PhysicalModel", "TRUE", withoutChildren)),
              limit,
            } as HierarchyNodesDefinition,
          ],
        },
        { varnixAccess: createVarnixAccess({ varnix: model, hierarchyLevelSizeLimit: 2 }) },
      );
    expect(await read(createLimited(6))).toHaveLength(6);
    await expect(read(createLimited(5))).rejects.toMatchObject({ limit: 5 });
  });

  test("end without nodes when the model changes meanwhile, and are read anew", async () => {
    const varnixChanged = new QoEvent();
    const provider = createProvider(createElementsDefinition({}, withoutChildren), { varnixChanged });
    const onChanged = vi.fn();
    provider.hierarchyChanged.addListener(onChanged);
    // Not awaited on purpose: the event has to arrive while the level is still being read. The
    // read then ends with an empty list rather than an error, and the listener is told once, so
    // that it can read again.
    const reading = read(provider);
    varnixChanged.raiseEvent();
    expect(await reading).toEqual([]);
    expect(onChanged).toHaveBeenCalledOnce();
    expect(await read(provider)).toHaveLength(6);
    provider[Symbol.dispose]();
    // After disposal the provider must no longer pass the event on, so the count stays at one.
    varnixChanged.raiseEvent();
    expect(onChanged).toHaveBeenCalledOnce();
  });

  test("leave out nodes without children, and show those of hidden ones in their place", async () => {
    const isWall = "this.EntoClassId IS (SampleBuilding.Wall)";
    const provider = createProvider({
      // The three root nodes cover the cases: one without children that disappears, one with
      // children that stays, and one that is hidden and gives way to its child.
      defineHierarchyLevel: async ({ parentNode }) => {
        if (!parentNode)
          return [
            { node: { key: "empty", label: "Empty", processingParams: { hideIfNoChildren: true } } },
            { node: { key: "walls", label: "Walls", processingParams: { hideIfNoChildren: true } } },
            { node: { key: "hidden", label: "Hidden", processingParams: { hideInHierarchy: true } } },
          ];
        // The walls and the slab are said to have no children, so only the generic nodes lead to
        // further levels. Nothing is returned for the empty one, and this is what hides it.
        if (parentNode.key.type !== "generic" || parentNode.key.id === "empty") return [];
        if (parentNode.key.id === "walls") return [await select("SampleBuilding.Part", isWall, withoutChildren)];
        return [await select("SampleBuilding.Slab", "this.UserLabel='Roof'", withoutChildren)];
      },
    });
    const nodes = await read(provider);
    // The slab takes part in the sorting of the root level, so it stands before the walls although
    // its hidden parent was defined last.
    expect(labels(nodes)).toEqual(["Roof", "Walls"]);
    // The path still holds the key of the hidden node, even though that node is never shown.
    expect(nodes[0].parentKeys).toMatchObject([{ type: "generic", id: "hidden" }]);
    expect(await collect(provider.getNodeInstanceKeys({ parentNode: nodes[1] }))).toHaveLength(48);
    // At the root only the slab is an instance. The generic node for the walls has no instance
    // key, and the 48 below it don't count for this level.
    expect(await collect(provider.getNodeInstanceKeys({}))).toHaveLength(1);
    // The node of another model has nothing here.
    const foreign: HierarchyNode = {
      ...nodes[1],
      key: { type: "generic", id: "walls", source: "other" },
    } as HierarchyNode;
    expect(await read(provider, { parentNode: foreign })).toEqual([]);
  });
});

describe("groups", () => {
  const options = (grouping: NodeSelectClauseProps["grouping"]): Options => ({ ...withoutChildren, grouping });

  test("hold the nodes of a class, also when these have to be read again", async () => {
    // The door is alone in its class, so it appears under its own label, "Entrance", between the
    // groups and not inside one.
    const grouping: NodeSelectClauseProps["grouping"] = { byClass: { hideIfOneGroupedNode: true } };
    const provider = createProvider(createElementsDefinition(options(grouping)));
    const groups = await readBelow(provider, "Envelope");
    // There is one door.
    expect(labels(groups)).toEqual(["Curtain wall", "Entrance", "Wall"]);
    const walls = await read(provider, { parentNode: groups[2] });
    expect(walls).toHaveLength(48);
    expect(walls[0].parentKeys.at(-1)).toEqual(groups[2].key);
    // A group has no query of its own, so a forced read has to go back to the level it was made
    // from and find the same nodes again.
    expect(await read(provider, { parentNode: groups[2], ignoreCache: true })).toEqual(walls);
    // A copy of the group is passed, so the provider can't rely on getting the very object it
    // handed out.
    expect(await read(provider, { parentNode: { ...groups[2] } })).toEqual(walls);
  });

  test("of base classes come first, then those within them", async () => {
    // Wall is listed before Part on purpose. Part has to come out on top all the same, because
    // Wall derives from it.
    const provider = createProvider(
      createElementsDefinition(
        options({
          byBaseClasses: { fullClassNames: ["SampleBuilding.Wall", "SampleBuilding.Part"], autoExpand: "always" },
          byClass: { hideIfNoSiblings: true },
        }),
      ),
    );
    // All elements of the envelope are building parts, so the first handler takes them all and
    // nothing is left beside its group.
    const [parts, ...others] = await readBelow(provider, "Envelope");
    expect([parts.label, parts.autoExpand, others]).toEqual(["Building part", true, []]);
    const inParts = await read(provider, { parentNode: parts });
    // Here the wall group comes from the base classes and the other two from grouping by class. As
    // they are siblings, hideIfNoSiblings doesn't remove any of them, and the single door keeps
    // its group.
    expect(labels(inParts)).toEqual(["Curtain wall", "Door", "Wall"]);
    // Wall is the last of the base classes and also the nodes' own class, so no further group lies
    // between it and the 48 walls.
    expect(await read(provider, { parentNode: inParts[2] })).toHaveLength(48);
  });

  test("follow the values of properties, by themselves and in ranges", async () => {
    const group = { propertyClassAlias: "this", propertyName: "Storey" };
    // Only the first range has a label. The other has to make one from its ends, and 2.5 checks
    // that these go through the formatter of the property.
    const ranges = [
      { fromValue: 0, toValue: 1, rangeLabel: "Low" },
      { fromValue: 2, toValue: 2.5 },
    ];
    const provider = createProvider({
      defineHierarchyLevel: async () => [
        await select(
          "SampleBuilding.Part",
          "this.EntoClassId IS (SampleBuilding.Wall, SampleBuilding.Slab)",
          options({
            byProperties: {
              propertiesClassName: "SampleBuilding.Part",
              propertyGroups: [
                { ...group, ranges },
                { ...group, propertyName: "CodeValue" },
              ],
            },
          }),
        ),
      ],
    });
    const groups = await read(provider);
    // The name "2 – 3" shows the formatted ends of the range from 2 to 2.5; matching still uses
    // the exact numbers. Storeys outside both ranges are under "Other".
    expect(labels(groups)).toEqual(["2 – 3", "Low", "Other"]);
    const inLow = await read(provider, { parentNode: groups[1] });
    expect(new Set(inLow.map(({ key }) => key.type))).toEqual(new Set(["property-grouping:value"]));
    // Inside the range the second property takes its turn. None of these parts has a code value,
    // so they share the group for missing values.
    expect(labels(inLow)).toEqual(["Not specified"]);
    // Reading through all the inner groups and counting what they hold shows that no node gets
    // lost or appears twice on the way. BETWEEN includes both ends, just as the ranges do.
    const nodes = (await Promise.all(inLow.map((parentNode) => read(provider, { parentNode })))).flat();
    const [{ count }] = await collect(
      access.createQueryReader({
        entosql: `SELECT count(*) AS count FROM SampleBuilding.Part this
          WHERE this.EntoClassId IS (SampleBuilding.Wall, SampleBuilding.Slab) AND this.Storey BETWEEN 0 AND 1`,
      }),
    );
    expect(nodes).toHaveLength(Number(count));
  });

  test("of equal labels are one group, or one node", async () => {
    // Cut to four characters, names such as "Wall 2.1" and "Wall 2.10" become equal. Only the
    // elements get this label; the models keep theirs, so the way through "Envelope" still works.
    const label: Options = { nodeLabel: { selector: "substr(this.UserLabel, 1, 4)" } };
    const read1 = async (byLabel: NonNullable<NodeSelectClauseProps["grouping"]>["byLabel"]) =>
      readBelow(createProvider(createElementsDefinition({ ...options({ byLabel }), ...label })), "Envelope");
    // Just one label starts with "Entr", so its group is hidden and the node itself takes the
    // place, as the key types below show.
    const groups = await read1({ hideIfOneGroupedNode: true });
    expect(labels(groups)).toEqual(["Entr", "Fron", "Para", "Wall"]);
    expect(groups.map(({ key }) => key.type)).toEqual([
      "instances",
      "label-grouping",
      "label-grouping",
      "label-grouping",
    ]);
    const merged = await read1({ action: "merge" });
    // Each merged node holds the keys of all its instances, and 1 + 14 + 4 + 44 makes the 63
    // elements of the level.
    expect(merged.map(({ key }) => key.type === "instances" && key.instanceKeys.length)).toEqual([1, 14, 4, 44]);
  });
});

describe("an instance filter", () => {
  const rule = { sourceAlias: "this", propertyTypeName: "double" } as const;
  const thickness = { ...rule, propertyName: "Thickness", operator: "greater" } as const;
  const propertyClassNames = ["SampleBuilding.Wall", "SampleBuilding.Slab"];

  // Each row gives a filter and a condition written by hand that should select the same elements.
  // FALSE stands for a filter that must find nothing: a class outside the content, or a text whose
  // wildcards have to be taken literally. In the last row the relationship is followed backwards,
  // from an element to its parent.
  test.each<[string, Partial<GenericInstanceFilter>, string]>([
    [
      "a property of two classes",
      { rules: { ...thickness, value: { rawValue: 0.2, displayValue: "" } } },
      "EntoInstanceId IN (SELECT EntoInstanceId FROM SampleBuilding.Wall WHERE Thickness>0.2 UNION SELECT EntoInstanceId FROM SampleBuilding.Slab WHERE Thickness>0.2)",
    ],
    [
      "two classes",
      { filteredClassNames: propertyClassNames },
      "EntoClassId IS (SampleBuilding.Wall, SampleBuilding.Slab)",
    ],
    ["a class beside the content", { filteredClassNames: ["FundoCore.Model"] }, "FALSE"],
    [
      "a text, as it is written",
      { rules: { ...rule, propertyName: "UserLabel", operator: "like", value: { rawValue: "_'%", displayValue: "" } } },
      "FALSE",
    ],
    [
      "what the element lies in",
      {
        rules: {
          operator: "or",
          rules: [
            {
              ...rule,
              sourceAlias: "wall",
              propertyName: "UserLabel",
              operator: "is-equal",
              value: { rawValue: "Wall 2.1", displayValue: "" },
            },
            { ...rule, propertyName: "UserLabel", operator: "is-equal", value: { rawValue: "Roof", displayValue: "" } },
          ],
        },
        relatedInstances: [
          {
            alias: "wall",
            path: [
              {
                sourceClassName: "FundoCore.Element",
                relationshipClassName: "FundoCore.ElementOwnsChildElements",
                targetClassName: "FundoCore.Element",
                isForwardRelationship: false,
              },
            ],
          },
        ],
      },
      "UserLabel='Roof' OR Parent.Id IN (SELECT EntoInstanceId FROM FundoCore.Element WHERE UserLabel='Wall 2.1')",
    ],
  ])("leaves the right ones by %s", async (_, filter, where) => {
    // A row names only what it is about. The defaults have no rules and no related instances, and
    // the spread overrides them.
    const complete = {
      rules: { operator: "and", rules: [] },
      propertyClassNames,
      relatedInstances: [],
      ...filter,
    } as const;
    const provider = createProvider({
      defineHierarchyLevel: async () => [
        await select("FundoCore.GeometricElement3d", "TRUE", withoutChildren, complete),
      ],
    });
    const entosql = `SELECT count(*) AS count FROM FundoCore.GeometricElement3d WHERE ${where}`;
    const [{ count }] = await collect(access.createQueryReader({ entosql }));
    expect(await read(provider)).toHaveLength(Number(count));
    // Two empty results would also agree, so each condition other than FALSE has to find something
    // for the comparison to mean anything.
    if (where !== "FALSE") expect(count).toBeGreaterThan(0);
  });

  // A bracket or a dot can't be part of a property name. The error has to come while the query is
  // being put together, so no provider is needed here.
  test.each(["Thickness] OR 1=1 --", "a.b"])("with the property %j is refused", async (propertyName) => {
    const filter = {
      rules: { ...thickness, sourceAlias: "x", propertyName },
      propertyClassNames,
      relatedInstances: [],
    };
    await expect(select("FundoCore.Element", "TRUE", {}, filter)).rejects.toThrow("can't be the name");
  });
});

describe("a filtered tree", () => {
  // The model is named by a base class, though the root query selects physical models, so a path
  // has to match by derivation and not only by the exact class.
  const envelope = { className: "FundoCore.Model", id: "0x82" };
  const wall = { className: "SampleBuilding.Wall", id: "0x83" };
  const windowOfWall = { className: "FundoCore.Element", id: "0x84" };

  test("shows what lies on the paths, and all below their ends", async () => {
    const provider = createProvider(createElementsDefinition(partsKnown));
    const unfiltered = await read(provider);
    provider.setHierarchyFilter({ paths: [{ path: [envelope, wall], options: { autoExpand: true } }] });
    const [model1, ...others] = await read(provider);
    // The model lies on the way to the target and is expanded, and the other five models are gone.
    expect([model1.label, model1.autoExpand, others]).toEqual(["Envelope", true, []]);
    const [target, ...siblings] = await read(provider, { parentNode: model1 });
    // The expansion ends above the target: its ancestors open so that it can be seen, but it stays
    // closed itself.
    expect([target.filtering?.isFilterTarget, target.autoExpand, siblings]).toEqual([true, undefined, []]);
    const below = await read(provider, { parentNode: target });
    // Below the end of a path nothing is filtered out. The nodes there only carry the mark that a
    // target lies above them.
    expect(below.length).toBeGreaterThan(1);
    expect(below[0].filtering).toEqual({ hasFilterTargetAncestor: true });

    // An empty list of paths matches nothing and empties the tree, while no filter at all brings
    // back the full one.
    provider.setHierarchyFilter({ paths: [] });
    expect(await read(provider)).toEqual([]);
    provider.setHierarchyFilter();
    expect(await read(provider)).toEqual(unfiltered);
  });

  test("follows several paths through one node, and groups on the way", async () => {
    // The wall is the end of the first path and a step of the second, so its node has to serve
    // both: as a target, and on the way to the window.
    const provider = createProvider(createElementsDefinition({ ...partsKnown, grouping: { byClass: true } }), {
      filtering: {
        paths: [
          [envelope, wall],
          { path: [envelope, wall, windowOfWall], options: { autoExpand: { depthInHierarchy: 2 } } },
        ],
      },
    });
    const [model1] = await read(provider);
    const [walls] = await read(provider, { parentNode: model1 });
    // The class group isn't named in any path, yet it has to be there and open, or the target
    // below it would stay out of sight.
    expect([walls.label, walls.autoExpand]).toEqual(["Wall", true]);
    const [target] = await read(provider, { parentNode: walls });
    // Its depth is 2, as the group counts.
    expect([target.filtering?.isFilterTarget, target.autoExpand]).toEqual([true, undefined]);
    // The parts of the wall are grouped by class as well, so one more step is needed to reach the
    // window.
    const [windows] = await read(provider, { parentNode: target });
    const found = await read(provider, { parentNode: windows });
    // The second path marks just its own window. The others are there because the wall, as a
    // target, shows all that lies below it.
    expect(found.filter(({ filtering }) => filtering?.isFilterTarget)).toHaveLength(1);
    expect(found.length).toBeGreaterThan(1);
  });
});
