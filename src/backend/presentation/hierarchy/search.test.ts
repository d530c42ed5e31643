/*
 * Checks the search for node paths against a slow but simple one: `search` asks the RPC for the
 * ways to a text, `walk` opens node after node and keeps what leads to a hit, and both give
 * outlines that must be equal. Random machines, connections, groupings and filters supply the
 * trees, which can have circles. Further tests cover shared ids, a fully connected graph, many
 * hits outside of the tree, and an instance that two specifications give.
 */
import { describe, expect, test } from "vitest";
import { withEditTxn } from "#backend/db/txn/withEditTxn.ts";
import { PresentationRpcImpl } from "#backend/presentation/PresentationRpcImpl.ts";
import { openOwnModel } from "#backend/presentation/testing/openOwnModel.ts";
import { openSample } from "#backend/sample/testing/openSample.ts";
import type { StandaloneDb } from "#backend/sync/StandaloneDb.ts";
import { Code } from "#common/element/Code.ts";
import type { NodePathElementProps, NodeProps } from "#common/presentation/NodeProps.ts";
import type { InstanceNodeSpecification, NodeGrouping, RelatedPath, Ruleset } from "#common/presentation/Ruleset.ts";
import { seededRandom } from "#geometry/testing/seededRandom.ts";

const rpc = new PresentationRpcImpl();
const machine = { schemaItemType: "EntityClass", baseClass: "Own.Machine" };
/**
 * Hall is declared on Machine alone, so pumps and valves have it by inheritance and a filter on it
 * works for all three classes.
 */
const items = {
  Machine: {
    schemaItemType: "EntityClass",
    baseClass: "FundoCore.InformationRecordElement",
    properties: [{ name: "Hall", type: "PrimitiveProperty", typeName: "string" }],
  },
  Pump: machine,
  Valve: machine,
};
/**
 * Polymorphic, so that it includes pumps and valves, both as roots and as the parent of the rule
 * for connected machines.
 */
const machines = { schemaName: "Own", classNames: ["Machine"], arePolymorphic: true };
const connected = {
  specType: "RelatedNodes",
  path: [{ relationship: "FundoCore:ElementRefersToElements", direction: "Forward" }],
} as const;

/** Machines of some classes, each with a label, and what each is connected to. */
function addMachines(
  db: StandaloneDb,
  added: readonly { readonly className: string; readonly label: string; readonly hall?: string }[],
  connections: readonly (readonly [from: number, to: number])[],
): void {
  withEditTxn(db, (txn) => {
    // The ids are in the order of `added`, because connections name machines by their position
    // there. A hall is passed on only where one is given.
    const ids = added.map(({ className, label, ...more }) => {
      const place = { model: "0x1", code: Code.createEmpty() };
      return txn.insertElement({ classFullName: `Own:${className}`, ...place, userLabel: label, ...more });
    });
    // Comes after all machines are inserted, since a connection may lead to a later one.
    for (const [from, to] of connections)
      txn.insertRelationship({
        classFullName: "FundoCore:ElementRefersToElements",
        sourceId: ids[from],
        targetId: ids[to],
      });
  });
}

/** `below` says how the machines that one is connected to are found, grouped and filtered. */
function createTree(
  roots: readonly InstanceNodeSpecification[],
  below: Pick<InstanceNodeSpecification, "groupBy" | "instanceFilter"> & { readonly path?: RelatedPath } = {},
): Ruleset {
  // The second rule applies to the machines that it gives as well, so the tree has no end where
  // connections form a circle. `below` is spread last, so its path replaces the direct one.
  return {
    id: "machines",
    rules: [
      { ruleType: "Nodes", specifications: roots },
      { ruleType: "Nodes", parent: machines, specifications: [{ ...connected, ...below }] },
    ],
  };
}

/**
 * The flag tells whether the node has children in the tree, not whether any were found: a hit with
 * nothing below it in the outline may still have true.
 */
type Outline = readonly [label: string, hasChildren: boolean, ...below: Outline[]];

function outline({ node, children }: NodePathElementProps): Outline {
  return [node.label.displayValue, node.hasChildren, ...children.map(outline)];
}

async function search(db: StandaloneDb, rulesetOrId: Ruleset, filterText: string): Promise<Outline[]> {
  const { result = [] } = await rpc.getFilteredNodePaths(db.getRpcProps(), { rulesetOrId, locale: "en", filterText });
  return result.map(outline);
}

/** Searches by opening one node after the other. No instance is opened below itself. */
async function walk(db: StandaloneDb, rulesetOrId: Ruleset, text: string): Promise<Outline[]> {
  // `above` has only the ids on the way to this node, so a machine may come again on another way
  // but not below itself.
  const open = async (parent: NodeProps | undefined, above: readonly string[]): Promise<Outline[]> => {
    const request = { rulesetOrId, locale: "en", ...(parent && { parentKey: parent.key }) };
    const { result } = await rpc.getPagedNodes(db.getRpcProps(), request);
    const found: Outline[] = [];
    for (const node of result?.items ?? []) {
      // Groups name no instances, so they add nothing to the ids above.
      const ids = "instanceKeys" in node.key ? node.key.instanceKeys.map(({ id }) => id) : [];
      if (ids.some((id) => above.includes(id))) continue;
      // What is below has to be known first, because a node that is no hit itself stays when it
      // leads to one.
      const below = await open(node, [...above, ...ids]);
      const label = node.label.displayValue;
      // Nodes in a group by label have the label of the group.
      const isHit = node.key.type !== "label" && label.toLowerCase().includes(text);
      // The label is in lower case here but the text is taken as it is, so callers have to pass it
      // in lower case.
      if (below.length > 0 || isHit) found.push([label, node.hasChildren, ...below]);
    }
    return found;
  };
  return open(undefined, []);
}

describe("a search in a tree", () => {
  // The seed is in the title and determines all choices, so a failing case can be repeated.
  test.each([1, 2, 3, 4, 5, 6, 7, 8])("finds what opening all nodes finds (random machines %i)", async (seed) => {
    const random = seededRandom(seed);
    // Each call takes the next random number, so a pick added or moved changes what all later ones
    // choose for the same seed.
    const pick = <T>(values: readonly T[]): T => values[random.integer(0, values.length - 1)];
    const db = openOwnModel(items);
    const count = 6;
    // The label is independent of the class: a valve may be called "Pump 3". The text "pump" can
    // thus hit labels and class groups that don't belong together.
    const added = Array.from({ length: count }, (_, index) => ({
      className: pick(["Machine", "Pump", "Valve"]),
      label: `${pick(["Old", "New", "Pump"])} ${index}`,
      ...pick([{}, { hall: "North" }, { hall: "Old hall" }]),
    }));
    // All 36 ordered pairs of six machines. Without those from a machine to itself 30 remain, and
    // each is kept with a chance of one in four.
    const pairs = Array.from(added, (_, from) => Array.from(added, (__, to) => [from, to] as const)).flat();
    addMachines(
      db,
      added,
      pairs.filter(([from, to]) => from !== to && random.next() < 0.25),
    );
    // From no grouping to two levels of groups, since hits can be instances or groups at either
    // level.
    const groupings: NodeGrouping[][] = [
      [],
      [{ type: "class" }],
      [{ type: "label" }],
      [{ type: "property", property: "Hall" }],
      [{ type: "class" }, { type: "property", property: "Hall" }],
    ];
    const classes = { ...machines, classNames: [pick(["Machine", "Pump"])] };
    const filters = [{}, { instanceFilter: 'this.Hall = "North"' }];
    const root = { specType: "NodesOfClasses", classes, ...pick(filters), groupBy: pick(groupings) } as const;
    // With both specifications as roots, the same machine can be given twice, so the search has to
    // agree with the levels on where it appears.
    const others = { specType: "NodesOfClasses", classes: machines, groupBy: pick(groupings) } as const;
    // To the machines that are connected to the same ones, or directly.
    const [to] = connected.path;
    // The empty entry is there twice, so the direct connection is used in about two of three
    // cases. The other path goes to a target and back to all that lead to it, which includes the
    // machine it started from.
    const ways = [{}, {}, { path: [to, { ...to, direction: "Backward" }] as const }];
    const below = { groupBy: pick(groupings), ...pick(filters), ...pick(ways) };
    const tree = createTree(pick([[root], [root, others]]), below);
    // "old" can match a label or the hall "Old hall", which is a label only when grouped by hall.
    // "new 1" can match just the machine with index 1.
    for (const text of ["pump", "old", "new 1"])
      expect(await search(db, tree, text), text).toEqual(await walk(db, tree, text));

    // Below a fixed node and below each pump there is the same, whatever it is connected to.
    const pumps = { schemaName: "Own", classNames: ["Pump"] };
    const valves = { schemaName: "Own", classNames: ["Valve"] };
    const same: Ruleset = {
      id: "same",
      rules: [
        { ruleType: "Nodes", specifications: [{ specType: "FixedNode", nodeId: "all", label: "All" }] },
        {
          ruleType: "Nodes",
          parent: { nodeId: "all" },
          specifications: [{ specType: "NodesOfClasses", classes: pumps, groupBy: pick(groupings) }],
        },
        {
          ruleType: "Nodes",
          parent: pumps,
          specifications: [{ specType: "NodesOfClasses", classes: valves, groupBy: pick(groupings), ...pick(filters) }],
        },
      ],
    };
    // No machine has "valve" in its label, so this text can only hit a class group.
    for (const text of ["pump", "old", "valve"])
      expect(await search(db, same, text), text).toEqual(await walk(db, same, text));
  });

  test("finds a model and the element that it is of, which has its id, each in its own group", async () => {
    const classes = { schemaName: "FundoCore", classNames: ["PhysicalPartition", "PhysicalModel"] };
    // The code belongs to the partition, so its group is found by that value and the model has to
    // be found in another one.
    const groupBy = [{ type: "property", property: "CodeValue" }] as const;
    const tree = createTree([{ specType: "NodesOfClasses", classes, groupBy }]);
    const db = openSample();
    const found = await search(db, tree, "envelope");
    // Both have the same id, so a search that told instances apart by id alone would lose one of
    // them.
    expect(found).toHaveLength(2);
    expect(found).toEqual(await walk(db, tree, "envelope"));
  });

  // Twelve pumps that all lead to each other have 12! = 479,001,600 ways of full length alone.
  // Walking them is out of the question, so only the labels of the roots are checked.
  test("ends where everything is connected to everything", async () => {
    const db = openOwnModel(items);
    const added = Array.from({ length: 12 }, (_, index) => ({ className: "Pump", label: `Pump ${index}` }));
    const pairs = added.flatMap((_, from) => added.map((__, to) => [from, to] as const));
    addMachines(
      db,
      added,
      pairs.filter(([from, to]) => from !== to),
    );
    const tree = createTree([{ specType: "NodesOfClasses", classes: machines }]);
    // Each root stays, because it is "Pump 7" or leads there. The expected order, with "Pump 2"
    // before "Pump 10", is that of the level.
    expect((await search(db, tree, "pump 7")).map(([label]) => label)).toEqual(added.map(({ label }) => label));
  });

  test("finds a node whose text is also in a thousand instances outside of the tree", async () => {
    const db = openOwnModel(items);
    // None of these has a hall, so the filter of the root keeps them out although their labels
    // match. Hits that are cut off before the filter applies would lose the main pump.
    const others = Array.from({ length: 1001 }, (_, index) => ({ className: "Pump", label: `A pump ${index}` }));
    addMachines(db, [...others, { className: "Pump", label: "Main pump", hall: "North" }], []);
    const tree = createTree([{ specType: "NodesOfClasses", classes: machines, instanceFilter: 'this.Hall = "North"' }]);
    expect(await search(db, tree, "pump")).toEqual([["Main pump", false]]);
  });
});

test("an instance that two specifications give comes once", async () => {
  const db = openOwnModel(items);
  const labels = ["Pump", "Valve"];
  addMachines(
    db,
    labels.map((label) => ({ className: label, label })),
    [],
  );
  const pumps = { specType: "NodesOfClasses", classes: { schemaName: "Own", classNames: ["Pump"] } } as const;
  // The first specification gives the pump as an instance. The second covers pumps too, but has to
  // leave out what came before, so its only class group is that of the valve.
  const tree = createTree([pumps, { specType: "NodesOfClasses", classes: machines, groupBy: [{ type: "class" }] }]);
  const { result } = await rpc.getPagedNodes(db.getRpcProps(), { rulesetOrId: tree });
  expect(result?.items.map(({ key, label }) => [key.type, label.displayValue])).toEqual([
    ["instances", "Pump"],
    ["class", "Valve"],
  ]);
});
