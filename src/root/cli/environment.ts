import { parseArgs } from "#root/files/parseArgs.ts";
import { RootLocalization } from "#root/localization/RootLocalization.ts";
import { logCLIException, logCLIMessage } from "./cliOutput.ts";

/** What the option `useEnv` takes, and the prefixes of the cloud services' host names that it means. */
export const EnvOpts = { production: "production", dev: "dev", qa: "qa", runtime: "runtime" } as const;

const launchUrlStart = /^daxel-lumaro(-dev)?:\/\//i;

export function isLaunchUrl(argument: string): boolean {
  return launchUrlStart.test(argument);
}

/** The environment that the launch URL asks for, else the command line. */
export function parseUseEnvFromArgv(args: readonly string[] = process.argv): string | undefined {
  const url = URL.parse(args.find(isLaunchUrl) ?? "");
  if (url) return url.searchParams.get("useEnv") || undefined;
  const { useEnv } = parseArgs({ args: [...args], options: { useEnv: { type: "string" } } }).values;
  return typeof useEnv === "string" && useEnv ? useEnv : undefined;
}

/** "" for production, "dev-", "qa-", or `undefined` when the environment has none. */
export function resolveEnvPrefix(useEnv: string | undefined, reportInvalidValue: boolean): string | undefined {
  switch (useEnv) {
    case EnvOpts.production:
      return "";
    case EnvOpts.dev:
      return "dev-";
    case EnvOpts.qa:
      return "qa-";
  }
  if (useEnv !== undefined && useEnv !== EnvOpts.runtime && reportInvalidValue)
    logCLIException(new Error(RootLocalization.translateCli("cli.general.unknownUseEnv", { useEnv })));
  // This build brings no prefix of its own, so its default is the one that it runs in.
  return validateEnvPrefix(process.env.VRNX_URL_PREFIX, reportInvalidValue);
}

/** An unknown prefix counts as "qa-". */
export function validateEnvPrefix(prefix: string | undefined, reportInvalidValue: boolean): string | undefined {
  if (prefix === undefined || ["", "dev-", "qa-"].includes(prefix)) return prefix;
  if (reportInvalidValue)
    logCLIMessage(RootLocalization.translateCli("cli.general.invalidUrlPrefix", { value: prefix }), "error");
  return "qa-";
}

export function setEnvPrefix(prefix: string | undefined): void {
  if (prefix === undefined) delete process.env.VRNX_URL_PREFIX;
  else if (prefix !== "") process.env.VRNX_URL_PREFIX = prefix;
}

/** Puts the requested environment in force, and tells about values that make no sense. */
export function handleEnvOptions(): void {
  setEnvPrefix(resolveEnvPrefix(parseUseEnvFromArgv(), true));
}
