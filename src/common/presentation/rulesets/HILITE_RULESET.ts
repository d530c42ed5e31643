/*
 * Decides which models, sub-categories and elements light up for a set of keys. Each specification
 * takes the keys of one kind and either uses them as they are or follows a path from them, and
 * their results are added together. Results marked `isModel` or `isSubCategory` are those kinds;
 * results without a mark are elements.
 */
import type { ContentSpecification, RelatedPath, RelatedStep, Ruleset } from "#common/presentation/Ruleset.ts";

/**
 * Recursive steps may also be taken no times, so the element itself stays in the result along with
 * its children at any depth. The ruleset reads this constant while the module loads, so it has to
 * stand above it.
 */
const andAllBelow: RelatedStep = {
  relationship: "FundoCore:ElementOwnsChildElements",
  direction: "Forward",
  isRecursive: true,
};

/** What lights up in the views for instances: models, sub-categories and elements, told apart by their extended data. */
export const HILITE_RULESET: Ruleset = {
  id: "hilite",
  rules: [
    {
      ruleType: "Content",
      specifications: [
        { ...from("FundoCore", "Model"), specType: "SelectedNodeInstances", extendedData: { isModel: true } },
        {
          ...lead(from("FundoCore", "Subject"), [
            { relationship: "FundoCore:SubjectOwnsSubjects", direction: "Forward", isRecursive: true },
            { relationship: "FundoCore:SubjectOwnsPartitionElements", direction: "Forward" },
            { relationship: "FundoCore:ModelModelsElement", direction: "Backward" },
          ]),
          extendedData: { isModel: true },
        },
        {
          ...from("FundoCore", "SubCategory"),
          specType: "SelectedNodeInstances",
          extendedData: { isSubCategory: true },
        },
        {
          ...lead(from("FundoCore", "Category"), [
            { relationship: "FundoCore:CategoryOwnsSubCategories", direction: "Forward" },
          ]),
          extendedData: { isSubCategory: true },
        },
        lead(from("FundoCore", "GeometricElement"), [andAllBelow]),
        lead(from("FundoCore", "GroupInformationElement"), [
          { relationship: "FundoCore:ElementGroupsMembers", direction: "Forward" },
          andAllBelow,
        ]),
        lead(from("Functional", "FunctionalElement"), [
          andAllBelow,
          { relationship: "Functional:PhysicalElementFulfillsFunction", direction: "Backward" },
          andAllBelow,
        ]),
      ],
    },
  ],
};

/**
 * Derived classes count too, so naming a base class such as GeometricElement is enough.
 */
function from(schemaName: string, className: string): Pick<ContentSpecification, "onlyFrom"> {
  return { onlyFrom: { schemaName, classNames: [className], arePolymorphic: true } };
}

/**
 * Callers that need `extendedData` spread the result and add it.
 */
function lead(keys: Pick<ContentSpecification, "onlyFrom">, path: RelatedPath): ContentSpecification {
  return { ...keys, specType: "RelatedInstances", path };
}
