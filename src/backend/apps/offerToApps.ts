import { registerHooks } from "node:module";

/** Makes a module of this process available to apps under a name: they get the same classes, not copies. */
export function offerToApps(name: string, module: URL): void {
  registerHooks({
    resolve: (specifier, context, nextResolve) =>
      specifier === name ? { url: module.href, shortCircuit: true } : nextResolve(specifier, context),
  });
}
