import type { Ruleset } from "#common/presentation/Ruleset.ts";

/** Models below the subjects, and their elements by class; parts below the parts that they belong to. */
export const buildingTree: Ruleset = {
  id: "building",
  vars: [{ id: "storeys", type: "int[]", value: [1, 2] }],
  rules: [
    {
      ruleType: "Nodes",
      specifications: [
        {
          specType: "NodesOfClasses",
          classes: { schemaName: "FundoCore", classNames: ["PhysicalModel"] },
          node: { isExpanded: true },
        },
        { specType: "FixedNode", nodeId: "storeys", label: "Lower storeys" },
      ],
    },
    {
      ruleType: "Nodes",
      parent: { schemaName: "FundoCore", classNames: ["PhysicalModel"] },
      specifications: [
        {
          specType: "RelatedNodes",
          path: [{ relationship: "FundoCore:ModelContainsElements", direction: "Forward" }],
          groupBy: [{ type: "class" }],
        },
      ],
    },
    {
      ruleType: "Nodes",
      parent: { nodeId: "storeys" },
      specifications: [
        {
          specType: "NodesOfClasses",
          classes: { schemaName: "SampleBuilding", classNames: ["Slab"] },
          instanceFilter: 'this.Storey = Variable("storeys")',
        },
      ],
    },
  ],
};
