import { onTestFailed, onTestFinished, test } from "vitest";
import { Team } from "./testing/Team.ts";

test.each([1, 2, 3, 4])("whatever happens to a team and its hub, nothing is lost: seed %i", async (seed) => {
  const team = new Team(seed);
  onTestFinished(() => team.dispose());
  onTestFailed(() => console.log(team.log.join("\n")));
  await team.start(["Ann", "Ben", "Cem"]);
  await team.work(100);
  await team.finish();
});
