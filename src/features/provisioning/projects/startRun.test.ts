/*
 * Drives startRun with a service that gives the same final answer to every request, and reads the
 * outcome from what `onEnd` receives. The state of each case is also its project id, which keeps
 * the cases apart in the shared store of runs.
 */
import { expect, test, vi } from "vitest";
import type { Send } from "#clients/request/Send.ts";
import { ProvisioningServices } from "#features/provisioning/queries/ProvisioningServices.ts";
import { findRun, type ProjectRun } from "./projectRuns.ts";
import { startRun } from "./startRun.ts";

// Each row has the service's state, the state of the run and its steps. In the first, "bad" fails
// the run although the provision succeeded, and "good" runs all the same. In the others, "tidy"
// takes the place of both.
test.each([
  ["Succeeded", "failed", ["create-daxel:Succeeded", "bad:Failed", "good:Succeeded"]],
  ["Failed", "failed", ["create-daxel:Succeeded", "tidy:Succeeded"]],
  ["Terminated", "stopped", ["create-daxel:Succeeded", "tidy:Succeeded"]],
  ["lost its project", "stopped", ["create-daxel:Succeeded", "tidy:Succeeded"]],
])("what a screen wants done after a provision that has %s", async (state, ended, expected) => {
  const send: Send = async () =>
    state === "lost its project"
      ? Response.json({ error: { code: "NotFound", message: "Gone." } }, { status: 404 })
      : Response.json({ provisionId: "p", state, copyStatuses: [] });
  const services = new ProvisioningServices(send, { id: "ann", isAdministrator: true }, async () => []);
  const toStep = (id: string, run = async () => {}) => ({ id, name: id, run });
  const onEnd = vi.fn(async (_run: ProjectRun, _isProvisioned: boolean) => {});
  startRun(services, {
    projectId: state,
    provisionId: "p",
    name: "Quay",
    configurations: [],
    stepsAfterSuccess: [toStep("bad", () => Promise.reject(new Error("no"))), toStep("good")],
    stepsAfterFailure: [toStep("tidy")],
    onEnd,
  });
  // startRun returns nothing to wait for, so the call of `onEnd` is what tells that the run is
  // over.
  const [[run, isProvisioned]] = await vi.waitUntil(() => onEnd.mock.calls.length > 0 && onEnd.mock.calls);
  expect(run.steps.map(({ id, status }) => `${id}:${status}`)).toEqual(expected);
  expect([run.state, isProvisioned]).toEqual([ended, state === "Succeeded"]);
  // What has failed can still be read.
  expect(findRun(state)).toBeDefined();
});
