import { UnexpectedErrors } from "#core/errors/UnexpectedErrors.ts";
import { startProfileShellAhead } from "./startProfileShell.ts";

/**
 * The root process, from its first moment until the command line is handled. `prepare` runs while the browser starts, and
 * before anything else of the product does.
 */
export async function asyncLumaroMain(prepare?: () => Promise<void>): Promise<void> {
  if (Number.parseInt(process.versions.node, 10) < 24) {
    console.error(`Lumaro needs Node 24 or later, and this is ${process.version}. "npm start" brings its own.`);
    process.exit(1);
  }
  // What fails later, behind the user's back, mustn't take the window along.
  for (const event of ["uncaughtException", "unhandledRejection"]) {
    process.on(event, (error: unknown) => UnexpectedErrors.handle(error));
  }
  await startProfileShellAhead(process.argv.slice(2));
  await prepare?.();
  // All else is loaded while the browser starts.
  const { runCommandLine } = await import("./runCommandLine.ts");
  await runCommandLine();
}
