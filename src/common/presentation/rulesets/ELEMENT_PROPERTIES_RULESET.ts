import type { Ruleset } from "#common/presentation/Ruleset.ts";

/** Everything that is known of instances, with the aspects and the type of elements. The backend knows it by its id. */
export const ELEMENT_PROPERTIES_RULESET: Ruleset = {
  id: "ElementProperties",
  rules: [
    {
      ruleType: "Content",
      specifications: [
        {
          specType: "SelectedNodeInstances",
          relatedProperties: [
            { path: [{ relationship: "FundoCore:ElementOwnsAspect", direction: "Forward" }] },
            { path: [{ relationship: "FundoCore:GeometricElement3dHasTypeDefinition", direction: "Backward" }] },
            { path: [{ relationship: "FundoCore:GeometricElement2dHasTypeDefinition", direction: "Backward" }] },
          ],
        },
      ],
    },
  ],
};
