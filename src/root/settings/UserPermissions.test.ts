/*
 * Sends permission requests through `UserPermissions` with a real shared state file in a temporary
 * folder, while the test supplies the app's configuration and the user's answers. Recording the
 * questions shows whether an answer came from the file or from the user.
 */
import { mkdtempDisposable } from "node:fs/promises";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { afterEach, expect, test, vi } from "vitest";
import { UserPermissions } from "./UserPermissions.ts";

afterEach(() => {
  vi.unstubAllEnvs();
});

test("grants what the app has announced and the user agrees to, and asks once", async () => {
  await using folder = await mkdtempDisposable(join(tmpdir(), "lumaro-"));
  vi.stubEnv("LUMARO_IN_E2E_TESTS_TEMP_DIR", folder.path);
  const requestedPermissions = { geolocation: true, camera: true, microphone: true, notifications: false };
  const asked: string[] = [];
  // A new instance has no open questions, so it can know earlier answers only from the file.
  const createPermissions = () =>
    new UserPermissions({
      getProfile: () => ({ initOptions: { applicationConfig: { appId: "app", requestedPermissions } } }),
      askUser: async (permission) => {
        asked.push(permission);
        return permission !== "microphone";
      },
    });

  const permissions = createPermissions();
  // Neither request finds a stored answer, so both wait for the same promise in `questions` and
  // the user is asked once.
  const both = [permissions.handleRequest("geolocation"), permissions.handleRequest("geolocation")];
  expect(await Promise.all(both)).toEqual([true, true]);
  const answers: Record<string, boolean> = {};
  for (const request of [
    "geolocation",
    "media",
    "notifications",
    "clipboard-read",
    "midi",
    "constructor",
    "fullscreen",
  ]) {
    // "media" stands for camera and microphone: the first is granted, the second denied, so the
    // whole request fails though both answers are stored. The other refusals come without a
    // question, because the name is unknown or not announced as true.
    answers[request] = await createPermissions().handleRequest(request);
  }
  expect(answers).toEqual({
    geolocation: true,
    media: false,
    notifications: false,
    "clipboard-read": false,
    midi: false,
    constructor: false,
    fullscreen: true,
  });
  expect(asked).toEqual(["geolocation", "camera", "microphone"]);
  expect(await permissions.getStored()).toEqual({ geolocation: true, camera: true, microphone: false });

  // People take an answer back: they are asked again.
  await permissions.store({ geolocation: false, notifications: true });
  // The change to `notifications` is dropped, as the configuration has it as false; the other
  // answers survive the merge.
  expect(await permissions.getUserPermissions()).toEqual({ geolocation: false, camera: true, microphone: false });
  asked.length = 0;
  // Only a stored `true` spares the question; a stored `false` doesn't settle the matter.
  await permissions.handleRequest("geolocation");
  expect(asked).toEqual(["geolocation"]);
});

test("an app that has announced the microphone alone doesn't get to ask for the camera", async () => {
  await using folder = await mkdtempDisposable(join(tmpdir(), "lumaro-"));
  vi.stubEnv("LUMARO_IN_E2E_TESTS_TEMP_DIR", folder.path);
  const applicationConfig = { appId: "app", requestedPermissions: { microphone: true } };
  const askUser = vi.fn(async () => true);
  const permissions = new UserPermissions({ getProfile: () => ({ initOptions: { applicationConfig } }), askUser });
  // All parts of "media" must be announced before the first question, so the missing camera also
  // keeps the microphone from being asked for.
  expect(await permissions.handleRequest("media")).toBe(false);
  expect(askUser).not.toHaveBeenCalled();
});
