/*
 * Plays out a simulated history of a three-member team once for each seed, and prints the team's
 * log only when a run fails.
 */
import { onTestFailed, onTestFinished, test } from "vitest";
import { Team } from "./testing/Team.ts";

test.each([1, 2, 13])("whatever happens to a team and its hub, nothing is lost: seed %i", async (seed) => {
  const team = new Team(seed);
  onTestFinished(() => team.dispose());
  onTestFailed(() => console.log(team.log.join("\n")));
  await team.start(["Ann", "Ben", "Cem"]);
  await team.work(80);
  await team.loseLastVersions();
  await team.finish();
});
