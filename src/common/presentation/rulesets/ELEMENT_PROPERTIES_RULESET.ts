import type { RelatedProperties, Ruleset } from "#common/presentation/Ruleset.ts";

/** What belongs to an element without being part of it: its aspects and its type. */
export const elementDetails: readonly RelatedProperties[] = [
  { path: [{ relationship: "FundoCore:ElementOwnsAspect", direction: "Forward" }] },
  { path: [{ relationship: "FundoCore:GeometricElement3dHasTypeDefinition", direction: "Backward" }] },
  { path: [{ relationship: "FundoCore:GeometricElement2dHasTypeDefinition", direction: "Backward" }] },
];

/** Everything that is known of instances. The backend knows it by its id. */
export const ELEMENT_PROPERTIES_RULESET: Ruleset = {
  id: "ElementProperties",
  rules: [
    {
      ruleType: "Content",
      specifications: [{ specType: "SelectedNodeInstances", relatedProperties: elementDetails }],
    },
  ],
};
