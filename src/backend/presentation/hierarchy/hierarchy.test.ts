/*
 * Drives the presentation RPC end to end over the sample building and checks what the levels of a
 * tree contain, how they are paged, limited and filtered, and how searches lead to nodes. Each
 * test gets a database and helpers for one ruleset from openTree, while one RPC object serves them
 * all. A level is reached as a client would reach it: a node is found by its label, and its key is
 * passed on to read what is below.
 */
import { expect, test } from "vitest";
import { withEditTxn } from "#backend/db/txn/withEditTxn.ts";
import { PresentationRpcImpl } from "#backend/presentation/PresentationRpcImpl.ts";
import { buildingTree } from "#backend/presentation/testing/buildingTree.ts";
import { findPart, openSample } from "#backend/sample/testing/openSample.ts";
import { markLocalizationKey } from "#common/presentation/localizationKeys.ts";
import type { NodeKeyProps, NodePathElementProps, NodeProps } from "#common/presentation/NodeProps.ts";
import type { NodesRequest } from "#common/presentation/PresentationRequests.ts";
import { PresentationStatus } from "#common/presentation/PresentationStatus.ts";
import type { NodeGrouping, Ruleset } from "#common/presentation/Ruleset.ts";
import { CompressedId64Set } from "#core/ids/CompressedId64Set.ts";

/**
 * Groups without a value are expected under the marked key that readGroups puts into their label,
 * not under a translated text.
 */
const notSpecified = markLocalizationKey("RulesEngine:notSpecified");
/**
 * The order of the names has to match that of the variables: "false" gives `no` and "true" gives
 * `yes`.
 */
const [no, yes] = ["false", "true"].map((name) => markLocalizationKey(`UiComponents:general.${name}`));
const rpc = new PresentationRpcImpl();

/**
 * Calls that have no helper here take `model` and `base` directly, so that they ask about the same
 * tree as `readNodes` and `findNode`.
 */
function openTree(ruleset: Ruleset = buildingTree) {
  const db = openSample();
  const model = db.getRpcProps();
  const base = { rulesetOrId: ruleset, locale: "en" };
  // Without a parent key the request has none at all, which reads the root level. The options are
  // spread last, so they win over the base, and an answer without a result reads as an empty
  // level.
  const readNodes = async (parentKey?: NodeKeyProps, options: NodesRequest = {}) => {
    const response = await rpc.getPagedNodes(model, { ...base, ...(parentKey && { parentKey }), ...options });
    return response.result?.items ?? [];
  };
  // Looks at one level only and takes the first node with the label. It throws if there is none,
  // so that a test fails with the missing label and not later at an undefined key.
  const findNode = async (label: string, parentKey?: NodeKeyProps) => {
    const node = (await readNodes(parentKey)).find((entry) => entry.label.displayValue === label);
    if (!node) throw new Error(`No node "${label}"`);
    return node;
  };
  return { db, model, base, readNodes, findNode };
}

test("groups the parts of a model, and gives those of a group to other rulesets", async () => {
  const { model, readNodes, findNode } = openTree();
  const { key } = await findNode("Structure");
  // The check with `in` narrows the type of the key. A node that isn't a group would give false
  // instead of a count and fail the comparison.
  const groups = (await readNodes(key)).map((node) => [
    node.label.displayValue,
    "groupedInstancesCount" in node.key && node.key.groupedInstancesCount,
  ]);
  expect(groups).toEqual([
    ["Column", 96],
    ["Slab", 6],
  ]);

  const columns = await findNode("Column", key);
  // This ruleset knows nothing of the tree, and the request doesn't name the tree's ruleset. The
  // key of a node therefore has to be enough to find its instances.
  const grouped: Ruleset = {
    id: "grouped-instances",
    rules: [{ ruleType: "Content", specifications: [{ specType: "SelectedNodeInstances" }] }],
  };
  const readSelected = async (...nodes: readonly NodeProps[]) => {
    const keys = { instanceKeys: [], nodeKeys: nodes.map((node) => node.key) };
    return (await rpc.getContentInstanceKeys(model, { rulesetOrId: grouped, keys })).result;
  };
  const all = await readSelected(columns);
  // The ids of a class come as one compressed string, so they are counted through
  // CompressedId64Set and not by length.
  const [[className, ids]] = all?.items.instanceKeys ?? [];
  expect([all?.total, className]).toEqual([96, "SampleBuilding:Column"]);
  expect(CompressedId64Set.count(String(ids))).toBe(96);
  // Two single nodes chosen together have to give both of their instances, not just those of the
  // first.
  const [first, second] = await readNodes(columns.key);
  expect((await readSelected(first, second))?.total).toBe(2);
});

// Each row has the end of the title, the fields of the ruleset and a part of the expected message.
test.each<[string, object, string]>([
  ["has no rules", {}, "has no rules"],
  ["has a rule without specifications", { rules: [{ ruleType: "Nodes" }] }, "has no specifications"],
  [
    "has a specification that nobody knows",
    { rules: [{ ruleType: "Nodes", specifications: [{ specType: "AllNodes" }] }] },
    'the unknown specification "AllNodes"',
  ],
])("says what is wrong with a ruleset that %s", async (_, ruleset, message) => {
  // The cast is needed because these rulesets break the type on purpose, as one from a client
  // could.
  const { readNodes } = openTree({ id: "wrong", ...ruleset } as Ruleset);
  await expect(readNodes()).rejects.toThrow(message);
});

test("has below each fixed node what belongs there", async () => {
  const names = ["Slab", "Wall"];
  // The rule without a parent gives the fixed nodes "Slabs" and "Walls". For each name, another
  // rule has that nodeId as its parent, so that "Slabs" leads to the class group "Slab".
  const { readNodes, findNode } = openTree({
    id: "fixed",
    rules: [
      {
        ruleType: "Nodes",
        specifications: names.map((name) => ({ specType: "FixedNode", nodeId: name, label: `${name}s` })),
      },
      ...names.map((name) => ({
        ruleType: "Nodes" as const,
        parent: { nodeId: name },
        specifications: [
          {
            specType: "NodesOfClasses" as const,
            classes: { schemaName: "SampleBuilding", classNames: [name] },
            groupBy: [{ type: "class" as const }],
          },
        ],
      })),
    ],
  });
  for (const name of names) {
    const below = await readNodes((await findNode(`${name}s`)).key);
    // Comparing the whole level also shows that the rule for one fixed node doesn't apply below
    // the other.
    expect(below.map(({ label }) => label.displayValue)).toEqual([name]);
  }
});

test("puts numbers in labels into order, and each node on one page", async () => {
  const { findNode, readNodes } = openTree();
  const walls = await findNode("Wall", (await findNode("Envelope")).key);
  const labels = (await readNodes(walls.key)).map(({ label }) => label.displayValue);
  // As plain text "Wall 1.10" would come first, because "1" is before "2". Compared as numbers, 2
  // comes before 10.
  expect(labels.indexOf("Wall 1.2")).toBeLessThan(labels.indexOf("Wall 1.10"));
  const pages: string[] = [];
  // With `<=`, a number of labels that ten divides leads to one more request that starts at the
  // end: for 30 labels the starts are 0, 10, 20 and 30, and the last page has to be empty.
  for (let start = 0; start <= labels.length; start += 10) {
    const nodes = await readNodes(walls.key, { paging: { start, size: 10 } });
    pages.push(...nodes.map(({ label }) => label.displayValue));
  }
  expect(pages).toEqual(labels);
});

test("refuses a level that is too large, and filters it", async () => {
  const { model, base, findNode } = openTree();
  const { key: parentKey } = await findNode("Slab", (await findNode("Structure")).key);
  // There are six slabs, so a limit of five is just too small.
  await expect(rpc.getNodesCount(model, { ...base, parentKey, sizeLimit: 5 })).rejects.toMatchObject({
    errorNumber: PresentationStatus.ResultSetTooLarge,
  });
  const instanceFilter = { expression: "this.Storey > 2", selectClassName: "SampleBuilding:Part" };
  // The filter applies before the nodes are counted. It leaves two slabs, and a level with exactly
  // as many nodes as the limit is not refused.
  const { result } = await rpc.getNodesCount(model, { ...base, parentKey, instanceFilter, sizeLimit: 2 });
  expect(result, "as many as allowed").toBe(2);
});

// Each row has the end of the title, the grouping and the labels of the first two roots. With two
// groupings the roots are those of the first, here the classes, and the storeys come below. Slabs
// have no FireRating, so they are in the group without a value, which comes last.
test.each<[string, NodeGrouping[], string[]]>([
  ["a number, within classes", [{ type: "class" }, { type: "property", property: "Storey" }], ["Slab", "Wall"]],
  ["what only walls have", [{ type: "property", property: "FireRating" }], ["90 minutes", notSpecified]],
  ["yes and no", [{ type: "property", property: "IsLoadBearing" }], [no, yes]],
  ["the instance that a property leads to", [{ type: "property", property: "Category" }], ["Structure", "Walls"]],
  ["the label", [{ type: "label" }], ["Foundation", "Parapet east"]],
])("groups by %s, with each instance in one group", async (_, groupBy, firstLabels) => {
  const classes = { schemaName: "SampleBuilding", classNames: ["Slab", "Wall"] };
  const specifications = [{ specType: "NodesOfClasses", classes, groupBy }] as const;
  const { db, readNodes } = openTree({ id: "groups", rules: [{ ruleType: "Nodes", specifications }] });
  const roots = await readNodes();
  // Only the first two are compared, since a grouping may give more roots, such as one for each
  // label.
  expect(roots.slice(0, 2).map(({ label }) => label.displayValue)).toEqual(firstLabels);

  const found: string[] = [];
  // Goes down through groups of any depth until a key names instances, and collects their ids.
  const collect = async ({ key }: NodeProps): Promise<void> => {
    if ("instanceKeys" in key) found.push(...key.instanceKeys.map(({ id }) => id));
    else for (const node of await readNodes(key)) await collect(node);
  };
  for (const node of roots) await collect(node);
  const where = "EntoClassId IS (SampleBuilding.Slab, SampleBuilding.Wall)";
  // Both lists are sorted because the tree is ordered by labels. An instance in two groups would
  // make the first list longer, and one in no group would make it shorter.
  expect(found.sort()).toEqual([...db.queryEntityIds({ from: "SampleBuilding.Part", where })].sort());
});

/** Labels of nodes, each with those below it. */
type Outline = [label: string, ...below: Outline[]];

/**
 * A node with nothing below becomes a list of its label alone, such as ["Structure"], so that
 * expected ways are easy to write down.
 */
function outline({ node, children }: NodePathElementProps): Outline {
  return [node.label.displayValue, ...children.map(outline)];
}

// One slab may be reached in two ways, through its class group and directly below "Lower storeys".
// Upper case has to find lower case, also for "Ü", and "%" and quotes, which can have a meaning in
// SQL, have to be found as plain text.
test.each<[string, Outline[]]>([
  [
    "slab 1",
    [
      ["Structure", ["Slab", ["Slab 1"]]],
      ["Lower storeys", ["Slab 1"]],
    ],
  ],
  ["STRUCT", [["Structure"]]],
  ["lower", [["Lower storeys"]]],
  ["ÜBER", [["Envelope", ["Wall", ['über 50 % "Rest"']]]]],
  ["%", [["Envelope", ["Wall", ['über 50 % "Rest"']]]]],
  ['"', [["Envelope", ["Wall", ['über 50 % "Rest"']]]]],
  ["nothing like this", []],
])("finds the ways to labels with %s", async (filterText, expected) => {
  const { db, model, base } = openTree();
  // This label is what the rows with "ÜBER", "%" and the quote look for.
  withEditTxn(db, (txn) => txn.updateElement({ id: findPart(db, "Wall 1.1"), userLabel: 'über 50 % "Rest"' }));
  const { result = [] } = await rpc.getFilteredNodePaths(model, { ...base, filterText });
  expect(result.map(outline)).toEqual(expected);
});

test("finds the way to an instance, with the nodes that the levels have", async () => {
  const { db, model, base, findNode } = openTree();
  // The key names the general class Element and not Slab, so the search can't rely on getting the
  // exact class of an instance.
  const keys = [{ className: "FundoCore:Element", id: findPart(db, "Slab 3") }];
  const { result = [] } = await rpc.getNodePaths(model, { ...base, keys });
  expect(result.map(outline)).toEqual([["Structure", ["Slab", ["Slab 3"]]]]);
  const structure = await findNode("Structure");
  // Whole nodes are compared, not just labels: a client can match a node on the way with the one
  // it has read from the level.
  expect(result[0].node).toEqual(structure);
  expect(result[0].children[0].node).toEqual(await findNode("Slab", structure.key));
});

test("describes the instances of a level for filters", async () => {
  const { model, base, findNode } = openTree();
  const { key: parentKey } = await findNode("Structure");
  const { result } = await rpc.getNodesDescriptor(model, { ...base, parentKey });
  // The classes are given by keys into `classesMap`, where their names are.
  const names = result?.selectClasses.map(({ selectClassInfo }) => result.classesMap[selectClassInfo].name);
  expect(names).toEqual(["SampleBuilding:Column", "SampleBuilding:Slab"]);
  const keys = { instanceKeys: [], nodeKeys: [] };
  // No keys are passed: the ruleset that comes with the descriptor has to say by itself which
  // instances the level has. They are the 96 columns and 6 slabs, 102 in all.
  const size = await rpc.getContentSetSize(model, { rulesetOrId: result?.ruleset ?? "", keys });
  expect(size.result).toBe(102);
});
