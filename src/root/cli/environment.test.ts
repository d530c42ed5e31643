/*
 * Pins how the command line, a launch URL and the variable VRNX_URL_PREFIX settle the environment,
 * its prefix and the verbosity. The tables call the parsers with explicit arguments, while the
 * prefix tests go through `process.env` and `console.error`, which are put back after each test.
 */
import { afterEach, beforeAll, describe, expect, test, vi } from "vitest";
import { knownLocalizationNamespaces, RootLocalization } from "#root/localization/RootLocalization.ts";
import { parseUseEnvFromArgv, resolveEnvPrefix, setEnvPrefix } from "./environment.ts";
import { getVerbosity } from "./verbosity.ts";

// The complaints about bad values are translated texts, so the expected words exist only once the
// localization is loaded.
beforeAll(async () => {
  await RootLocalization.initializeSingleton();
  await RootLocalization.instance?.initialize(knownLocalizationNamespaces);
});

afterEach(() => {
  vi.unstubAllEnvs();
  vi.restoreAllMocks();
});

// A launch URL that parses decides alone, even when it names no environment; one that doesn't
// parse is null and leaves the decision to the option.
test.each([
  ["the option", ["--useEnv", "qa"], "qa"],
  ["an empty option", ["--useEnv="], undefined],
  ["the launch URL before the option", ["--useEnv=qa", "DAXEL-lumaro-dev://open?useEnv=dev"], "dev"],
  ["a launch URL without an environment", ["--useEnv=qa", "daxel-lumaro://open"], undefined],
  ["a malformed launch URL", ["--useEnv=qa", "daxel-lumaro://["], "qa"],
  ["nothing", ["--other", "x"], undefined],
])("the environment that %s asks for", (_, args, expected) => {
  expect(parseUseEnvFromArgv(["node", "main.js", ...args])).toBe(expected);
});

describe("the prefix of the cloud services", () => {
  test.each([
    ["production", "qa-", "", ""],
    ["dev", undefined, "dev-", ""],
    ["runtime", "dev-", "dev-", ""],
    ["runtime", "https://elsewhere/", "qa-", "VRNX_URL_PREFIX"],
    [undefined, undefined, undefined, ""],
    ["moon", "dev-", "dev-", 'Unknown environment "moon"'],
  ])("%s where the variable is %s: %s", (useEnv, variable, expected, problem) => {
    vi.stubEnv("VRNX_URL_PREFIX", variable);
    const print = vi.spyOn(console, "error").mockImplementation(() => {});
    // The same bad value gives the same prefix in silence; only the second call, with reporting
    // on, may print.
    expect(resolveEnvPrefix(useEnv, false)).toBe(expected);
    expect(print).not.toHaveBeenCalled();
    resolveEnvPrefix(useEnv, true);
    expect(print.mock.calls.join()).toContain(problem);
  });

  test("an empty one leaves the variable, and none removes it", () => {
    vi.stubEnv("VRNX_URL_PREFIX", "qa-");
    setEnvPrefix("");
    expect(process.env.VRNX_URL_PREFIX).toBe("qa-");
    setEnvPrefix(undefined);
    expect(process.env.VRNX_URL_PREFIX).toBeUndefined();
  });
});

// A bare `-v` has no number and means the highest level, 4, also when another option follows it;
// `-v 2` is taken as it is.
test.each([
  [[], undefined],
  [["-s"], 0],
  [["-v"], 4],
  [["-v", "2", "--profile", "x"], 2],
  [["--verbose=1"], 1],
  [["uninstall", "-v", "--quiet"], 4],
])("the verbosity of %j is %s", (args, expected) => {
  expect(getVerbosity(args)).toBe(expected);
});
