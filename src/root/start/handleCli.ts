/*
 * Turns the command line into one action: starting a profile, or running a nested command.
 * handleCli loads the texts, applies the environment options, builds the command tree and lets the
 * parser choose the action. A hook on the root prepares logging before that action, and networking
 * too when the action belongs to a nested command. The actions that start a profile report an
 * ExitStatus through a callback, and that status decides whether handleCli ends the process or
 * leaves it running.
 */
import { Command, CommanderError, InvalidArgumentError, Option } from "commander";
import { configLogger } from "#common/host/configLogger.ts";
import { getCommandName } from "#common/host/getCommandName.ts";
import { logCLIMessage } from "#root/cli/cliOutput.ts";
import { ExitStatus } from "#root/cli/ExitStatus.ts";
import { EnvOpts, handleEnvOptions, isLaunchUrl } from "#root/cli/environment.ts";
import { runInstallCommand } from "#root/cli/installCommand.ts";
import { type AdditionalCliArgs, validateAdditionalCliArgs } from "#root/cli/launchArguments.ts";
import { addMacUserPath } from "#root/cli/macUserPath.ts";
import { runNetworkDiagnosticsCommand } from "#root/cli/networkDiagnosticsCommand.ts";
import { runRemoveAppCommand } from "#root/cli/removeAppCommand.ts";
import { showCommandDialog } from "#root/cli/showCommandDialog.ts";
import { runUninstallCommand } from "#root/cli/uninstallCommand.ts";
import { runUpdateCommand } from "#root/cli/updateCommand.ts";
import { getLoggerLevels, getVerbosity, parseVerbosity } from "#root/cli/verbosity.ts";
import { DeveloperSupport } from "#root/developer/DeveloperSupport.ts";
import { isPackaged } from "#root/files/getLumaroVersion.ts";
import { postponeTrial } from "#root/files/installedVersions.ts";
import { knownLocalizationNamespaces, RootLocalization } from "#root/localization/RootLocalization.ts";
import { logVersion } from "#root/logging/logVersion.ts";
import { RootLogger } from "#root/logging/RootLogger.ts";
import { polyfillNetworkingModules } from "#root/network/PolyfillNetworking.ts";
import { QuitHandler } from "#root/quit/QuitHandler.ts";
import { Session } from "#shell/Session.ts";
import { type LaunchArgs, tryInitializeRootProcess } from "./initializeRootProcess.ts";
import { openMarketplace } from "./openMarketplace.ts";

interface StartOptions extends AdditionalCliArgs {
  readonly profile: string;
}

/** Runs what the command line asks for. Returns when that is done, or once the product runs. */
export async function handleCli(): Promise<void> {
  // The texts have to be there before createProgram runs, because it translates the descriptions
  // while it builds the tree.
  await RootLocalization.initializeSingleton();
  await RootLocalization.instance?.initialize(knownLocalizationNamespaces);
  handleEnvOptions();
  // Commands such as install or update never report a status, so this initial value is what ends
  // the process after them. Only a start that returns RUNNING keeps it alive.
  let status: ExitStatus = ExitStatus.COMPLETED;
  const program = createProgram((newStatus) => {
    status = newStatus;
  });
  try {
    await program.parseAsync();
  } catch (error) {
    // The parser has printed what is wrong, or the help that was asked for.
    if (error instanceof CommanderError) {
      // Help that was asked for arrives here as an error too, with exit code 0; a wrong option
      // comes with 1.
      postponeTrial();
      return QuitHandler.exitImmediately(error.exitCode);
    }
    // Failures of an action are left to runCommandLine, which shows them and ends the process with
    // 1.
    throw error;
  }
  // A command can report failure by setting process.exitCode; unset counts as 0.
  if (status === ExitStatus.COMPLETED) QuitHandler.exitImmediately(Number(process.exitCode ?? 0));
}

function createProgram(setStatus: (status: ExitStatus) => void): Command {
  const translate = RootLocalization.translateCli;
  // The root is a command with an action of its own. A first word that names no nested command is
  // therefore taken as launchUrl and goes through parseLaunchUrl. The folders of --loadLocalApp
  // run on to the next option, so a launch address has to stand before them.
  const program = new Command(getCommandName(isPackaged()))
    .description(translate("cli.start.description"))
    .argument("[launchUrl]", translate("cli.start.launchUrl"), parseLaunchUrl)
    .option("--profile <name>", translate("cli.start.profile"), parseProfileName, "default")
    .option("--daxelId <id>", translate("cli.start.daxelId"))
    .option("--app <id>", translate("cli.start.app"))
    .option("--loadLocalApp <folder...>", translate("cli.start.loadLocalApp"))
    // Read before the parser runs, and without its checks: an unknown environment is reported, and the start goes on.
    .addOption(
      new Option("--useEnv <environment>", `${translate("cli.start.useEnv")} ${Object.keys(EnvOpts).join(", ")}`),
    )
    .action(async (launchUrl: URL | undefined, options: StartOptions) => setStatus(await start(launchUrl, options)));

  program
    .command("install")
    .description(translate("cli.install.description"))
    .argument("<appPathOrId>", translate("cli.install.appPathOrId"))
    .option("-o, --overwrite", translate("cli.options.overwrite"), false)
    .option("--shortcut", translate("cli.options.shortcut"), false)
    .option("--ignore-lumaro-compatibility", translate("cli.options.ignoreLumaroCompatibility"), false)
    .action((appPathOrId: string, options) => runInstallCommand(appPathOrId, options, openMarketplace));
  program.command("update").description(translate("cli.update.description")).action(runUpdateCommand);
  const apps = program.command("apps").description(translate("cli.apps.description"));
  // Does the same as a start with --app, using the options of the root: "--profile work apps run
  // x" starts the profile "work" with the app "x". The argument replaces an --app given beside it.
  apps
    .command("run")
    .description(translate("cli.apps.run"))
    .argument("<appId>", translate("cli.apps.appId"))
    .action(async (app: string) => setStatus(await start(undefined, { ...program.opts<StartOptions>(), app })));
  apps
    .command("remove")
    .description(translate("cli.apps.remove"))
    .argument("<appId>", translate("cli.apps.appId"))
    .action(runRemoveAppCommand);

  // Like "apps", this has no action of its own: without a nested command the parser prints the
  // help and fails with a CommanderError.
  const developer = program.command("developer").description(translate("cli.developer.description"));
  const support = new DeveloperSupport({
    translate,
    showMessageBox: showCommandDialog,
    logCLIMessage,
    exit: QuitHandler.exitImmediately,
  });
  developer
    .command("enable")
    .description(translate("cli.developer.enable"))
    .action(() => support.enableSupport());
  developer
    .command("disable")
    .description(translate("cli.developer.disable"))
    .action(() => support.disableSupport());

  program
    .command("networkDiagnostics")
    .description(translate("cli.networkDiagnostics.description"))
    .action(runNetworkDiagnosticsCommand);
  program
    .command("uninstall")
    .description(translate("cli.uninstall.description"))
    .option("--quiet", translate("cli.uninstall.quiet"))
    .option("--passive", translate("cli.uninstall.passive"))
    .addOption(new Option("--ranByMachineWideInstaller").hideHelp())
    .action(runUninstallCommand);
  addMacUserPath(program);

  // Has to follow the last registration: it walks the commands that exist by now, and a later one
  // would lack these options.
  addCommonOptions(program);
  // A hook on the root also runs for nested commands, and `command` is the one whose action comes
  // next. Only the root has no parent, which is how a plain start is told from a command.
  // Arguments that the parser refuses never get this far.
  return program.hook("preAction", (_program, command) => {
    startLogging(command);
    if (command.parent) followProxies();
  });
}

/** Each command's help lists them. */
function addCommonOptions(command: Command): void {
  // exitOverride makes the parser throw instead of ending the process, which handleCli needs to
  // postpone the trial first. Each command gets its own, since the nested ones were created before
  // the root had any.
  command
    .option("-s, --silent", RootLocalization.translateCli("cli.options.silent"))
    .option("-v, --verbose [verbosity]", RootLocalization.translateCli("cli.options.verbose"), parseVerbosity)
    .helpOption("-h, --help", RootLocalization.translateCli("cli.options.help"))
    .exitOverride();
  for (const nested of command.commands) addCommonOptions(nested);
}

async function start(launchUrl: URL | undefined, options: StartOptions): Promise<ExitStatus> {
  const { profile, daxelId, app, loadLocalApp } = options;
  // A project in the launch address wins over --daxelId: an address with "daxelId=a" beside
  // "--daxelId b" opens a. The option counts only when the address lacks the parameter.
  const args: LaunchArgs = validateAdditionalCliArgs({
    profileName: profile,
    daxelId: launchUrl?.searchParams.get("daxelId") ?? daxelId,
    app,
    loadLocalApp,
    loggerLevels: getLoggerLevels(getVerbosity()),
  });
  // False means that another process has this profile; what follows only tells the user so.
  if (await tryInitializeRootProcess(args)) return ExitStatus.RUNNING;
  postponeTrial();
  logCLIMessage(RootLocalization.translateCli("cli.start.isRunning", { profile }));
  // The running profile takes over a project but no apps, as handleSecondStart reads nothing else.
  // The message names what was left out: the folders "a" and "b" become "a, b", and --app comes
  // before folders.
  const wanted = app ?? loadLocalApp?.join(", ");
  if (wanted) logCLIMessage(RootLocalization.translateCli("cli.start.isRunningWithoutApp", { app: wanted }));
  return ExitStatus.COMPLETED;
}

/** Commands log beside the profiles. */
function startLogging(command: Command): void {
  // A command says nothing of whether this version can open a window.
  if (command.parent) postponeTrial();
  const verbosity = getVerbosity();
  configLogger(getLoggerLevels(verbosity));
  // Commands share one log name, while a start logs under its profile. For a start,
  // initializeRootProcess logs the version once it has the profile to itself.
  RootLogger.initialize(command.parent ? "command" : command.opts<StartOptions>().profile, {
    echo: verbosity !== undefined,
  });
  // A second start of a running profile would only confuse its log.
  if (command.parent) logVersion();
}

/** Commands have no browser that knows the proxies. */
function followProxies(): void {
  const session = new Session();
  polyfillNetworkingModules("root", {}, { resolveProxyWithRequest: (url) => session.resolveProxy(url) });
}

/** The name is also that of a folder. */
function parseProfileName(name: string): string {
  // Words are joined by single spaces or dots, so a name can't begin or end with one: "my
  // profile.2" passes, while "..", "a/b" and "a  b" fail. 64 characters pass, 65 don't.
  if (/^[\w-]+([ .][\w-]+)*$/.test(name) && name.length <= 64) return name;
  throw new InvalidArgumentError("Use up to 64 letters, digits, dashes and underscores.");
}

function parseLaunchUrl(text: string): URL {
  // URL.parse gives null where the constructor would throw, so both ways to fail end in the same
  // message.
  const url = isLaunchUrl(text) ? URL.parse(text) : null;
  if (url) return url;
  throw new InvalidArgumentError("It is neither a command nor an address that starts the product.");
}
