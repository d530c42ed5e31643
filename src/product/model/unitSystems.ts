import type { UnitSystemKey } from "#quantity/format/FormatsProvider.ts";

/** Keyed by the user's preference. */
export const unitSystems: Readonly<Record<string, UnitSystemKey>> = {
  Metric: "metric",
  Imperial: "imperial",
  "US Survey": "usSurvey",
};
