import { registerHooks } from "node:module";

/** Has a name that apps import mean a module of this process: the same classes, not copies. */
export function offerToApps(name: string, module: URL): void {
  registerHooks({
    resolve: (specifier, context, nextResolve) =>
      specifier === name ? { url: module.href, shortCircuit: true } : nextResolve(specifier, context),
  });
}
